#include "base/java/java_objects.h"

#include <algorithm>
#include <utility>

#include "base/java/java_error.h"
#include "base/java/java_vm.h"
#include "base/pack/pack.h"
#include "base/pack/pack_swap.h"
#include "base/values/pack_access.h"
#include "java/api.h"

namespace {

/// The objects made since the start, and since the last collection.
std::atomic<uint32_t> newObjects = 0;
std::atomic<uint32_t> collectionThreshold = 1000;

/// An old VM may lack neither method, a future one may lack the second.
void collectGarbage(JNIEnv* env) {
  const jclass system = env->FindClass("java/lang/System");
  for (const char* name : {"gc", "runFinalization"}) {
    const jmethodID method = system ? env->GetStaticMethodID(system, name, "()V") : nullptr;
    if (method) env->CallStaticVoidMethod(system, method);
    env->ExceptionClear();
  }
  env->DeleteLocalRef(system);
}

constexpr Member kNewBoolean{"<init>", "(Z)V", false};
constexpr Member kNewByte{"<init>", "(B)V", false};
constexpr Member kNewCharacter{"<init>", "(C)V", false};
constexpr Member kNewShort{"<init>", "(S)V", false};
constexpr Member kNewInteger{"<init>", "(I)V", false};
constexpr Member kNewLong{"<init>", "(J)V", false};
constexpr Member kNewFloat{"<init>", "(F)V", false};
constexpr Member kNewDouble{"<init>", "(D)V", false};

CJNIClassRegistration javaClasses[] = {
    {"java/lang/Boolean", {}, {&kNewBoolean, 1}},
    {"[Z", {}, {}},
    {"java/lang/Byte", {}, {&kNewByte, 1}},
    {"[B", {}, {}},
    {"java/lang/Character", {}, {&kNewCharacter, 1}},
    {"[C", {}, {}},
    {"java/lang/Short", {}, {&kNewShort, 1}},
    {"[S", {}, {}},
    {"java/lang/Integer", {}, {&kNewInteger, 1}},
    {"[I", {}, {}},
    {"java/lang/Long", {}, {&kNewLong, 1}},
    {"[J", {}, {}},
    {"java/lang/Float", {}, {&kNewFloat, 1}},
    {"[F", {}, {}},
    {"java/lang/Double", {}, {&kNewDouble, 1}},
    {"[D", {}, {}},
    {"java/lang/String", {}, {}},
    {"[Ljava/lang/String;", {}, {}},
};

const CJNIClassRegistration& registrationOf(JavaClass index) { return javaClasses[static_cast<size_t>(index)]; }

constexpr Member kDateMembers[] = {{"<init>", "(J)V", false}, {"getTime", "()J", false}};
CJNIClassRegistration dateClass{"java/util/Date", {}, kDateMembers};

template <class T>
bool box(JNIEnv* env, JavaClass type, T value, jobject* object) {
  *object = newJavaObject(env, registrationOf(type), value);
  return *object != nullptr;
}

/// Looked up once, as identifiers pass in a great many calls.
struct GUIDFields {
  static const GUIDFields& get() {
    static const GUIDFields fields;
    return fields;
  }

  const jfieldID data1 = java::GUID::registration.getField(java::GUID::m_data1);
  const jfieldID data2 = java::GUID::registration.getField(java::GUID::m_data2);
  const jfieldID data3 = java::GUID::registration.getField(java::GUID::m_data3);
  const jfieldID data4 = java::GUID::registration.getField(java::GUID::m_data4);
};

/// One carriage return each, also for the two units of texts from other systems.
void useOwnLineEnds(std::u16string* text) {
  char16_t previous = 0;
  auto end = text->begin();
  for (const char16_t unit : *text) {
    if (std::exchange(previous, unit) != u'\r' || unit != u'\n') *end++ = unit == u'\n' ? u'\r' : unit;
  }
  text->erase(end, text->end());
}

/// Changes the name of the encoding in an XML declaration.
void renameEncoding(CXString* text, const CXString& from, const CXString& to) {
  const int32_t position = text->indexOf(from);
  if (position <= 0 || position > text->indexOf(u'>')) return;
  *text = text->substring(0, position) + to + text->substring(position + from.length());
}

}  // namespace

bool jniNewGlobalRef(JNIEnv* env, jobject object, jobject* reference) {
  *reference = env->NewGlobalRef(object);
  return *reference || fail(JavaError::kJavaFailure, "NewGlobalRef");
}

void jniDeleteGlobalRef(JNIEnv* env, jobject reference) { env->DeleteGlobalRef(reference); }

jobject newJavaObject(JNIEnv* env, jclass type, jmethodID constructor, const jvalue* arguments) {
  if (!type || !constructor) return nullptr;
  const jobject object = env->NewObjectA(type, constructor, arguments);
  if (object) countNewJavaObject();
  return object;
}

void countNewJavaObject() {
  const uint32_t threshold = collectionThreshold;
  if (++newObjects <= threshold || threshold == 0) return;
  newObjects = 0;
  JNIEnv* env = nullptr;
  if (jniAttachCurrentThread(&env)) collectGarbage(env);
}

bool setAutomaticGarbageCollection(uint32_t objects) {
  collectionThreshold = objects;
  return true;
}

bool getJavaClass(JavaClass index, jclass* type) {
  *type = registrationOf(index).getClass();
  return *type != nullptr;
}

bool to_jBoolean(JNIEnv* env, bool value, jobject* object) {
  return box(env, JavaClass::kBoolean, static_cast<jboolean>(value), object);
}
bool to_jInteger(JNIEnv* env, int32_t value, jobject* object) { return box(env, JavaClass::kInteger, value, object); }
bool to_jLong(JNIEnv* env, int64_t value, jobject* object) { return box(env, JavaClass::kLong, jlong{value}, object); }
bool to_jDouble(JNIEnv* env, double value, jobject* object) { return box(env, JavaClass::kDouble, value, object); }

bool to_CXString(JNIEnv* env, jstring string, CXString* text) {
  if (!string) return true;
  std::u16string units(env->GetStringLength(string), u'\0');
  env->GetStringRegion(string, 0, static_cast<jsize>(units.size()), reinterpret_cast<jchar*>(units.data()));
  useOwnLineEnds(&units);
  *text = CXString(std::move(units));
  return true;
}

bool to_jstring(JNIEnv* env, const CXString& text, jstring* string) {
  std::u16string_view units = text.view();
  std::u16string changed;
  if (units.find(u'\r') != units.npos) {
    changed = units;
    std::ranges::replace(changed, u'\r', u'\n');
    units = changed;
  }
  *string = env->NewString(reinterpret_cast<const jchar*>(units.data()), static_cast<jsize>(units.size()));
  return *string != nullptr;
}

bool to_xml_CXString(JNIEnv* env, jstring string, CXString* text) {
  if (!to_CXString(env, string, text)) return false;
  renameEncoding(text, u"UTF-8", u"UTF-16");
  return true;
}

bool to_xml_jstring(JNIEnv* env, const CXString& text, jstring* string) {
  CXString copy = text;
  renameEncoding(&copy, u"UTF-16", u"UTF-8");
  return to_jstring(env, copy, string);
}

bool to_CXStringList(JNIEnv* env, jobjectArray array, std::vector<CXString>* texts) {
  if (!array) return fail(Error::kBadArgument);
  const jsize count = env->GetArrayLength(array);
  for (jsize i = 0; i < count; ++i) {
    const auto string = static_cast<jstring>(env->GetObjectArrayElement(array, i));
    if (!string) return fail(Error::kBadArgument);
    if (!to_CXString(env, string, &texts->emplace_back())) return false;
    env->DeleteLocalRef(string);
  }
  return true;
}

bool newJavaStringArray(JNIEnv* env, int32_t count, jobjectArray* array) {
  *array = env->NewObjectArray(count, registrationOf(JavaClass::kString).getClass(), nullptr);
  return *array != nullptr;
}

bool to_jStringArray(JNIEnv* env, std::span<const CXString> texts, jobjectArray* array) {
  if (!newJavaStringArray(env, static_cast<int32_t>(texts.size()), array)) return false;
  for (size_t i = 0; i < texts.size(); ++i) {
    jstring string = nullptr;
    if (!to_jstring(env, texts[i], &string)) return false;
    env->SetObjectArrayElement(*array, static_cast<jsize>(i), string);
    env->DeleteLocalRef(string);
  }
  return true;
}

bool to_int32List(JNIEnv* env, jintArray array, std::vector<int32_t>* values) {
  values->resize(array ? env->GetArrayLength(array) : 0);
  if (array) env->GetIntArrayRegion(array, 0, static_cast<jsize>(values->size()), values->data());
  return true;
}

bool to_jintArray(JNIEnv* env, std::span<const int32_t> values, jintArray* array) {
  *array = env->NewIntArray(static_cast<jsize>(values.size()));
  if (!*array) return false;
  env->SetIntArrayRegion(*array, 0, static_cast<jsize>(values.size()), values.data());
  return true;
}

bool to_int32RecordList(JNIEnv* env, jintArray array, std::vector<Int32Pair>* pairs) {
  pairs->clear();
  std::vector<int32_t> values;
  if (!array || !to_int32List(env, array, &values) || values.size() % 2 != 0) return fail(Error::kBadArgument);
  for (size_t i = 0; i < values.size(); i += 2) pairs->push_back({values[i], values[i + 1]});
  return true;
}

bool to_bytes(JNIEnv* env, jbyteArray array, std::vector<uint8_t>* bytes) {
  bytes->resize(array ? env->GetArrayLength(array) : 0);
  if (array) {
    env->GetByteArrayRegion(array, 0, static_cast<jsize>(bytes->size()), reinterpret_cast<jbyte*>(bytes->data()));
  }
  return true;
}

bool to_jbyteArray(JNIEnv* env, ByteSpan bytes, jbyteArray* array) {
  *array = env->NewByteArray(static_cast<jsize>(bytes.size()));
  if (!*array) return false;
  env->SetByteArrayRegion(*array, 0, static_cast<jsize>(bytes.size()), reinterpret_cast<const jbyte*>(bytes.data()));
  return true;
}

bool to_jdate(JNIEnv* env, uint32_t seconds, jobject* date) {
  *date = newJavaObject(env, dateClass, jlong{seconds} * 1000);
  return *date != nullptr;
}

bool to_date(JNIEnv* env, jobject date, uint32_t* seconds) {
  if (!date) return fail(Error::kBadArgument);
  const jlong milliseconds = env->CallLongMethod(date, dateClass.getMethod(kDateMembers[1]));
  constexpr jlong kEnd = (jlong{UINT32_MAX} + 1) * 1000 - 500;
  if (env->ExceptionCheck() || milliseconds < 0 || milliseconds >= kEnd) return fail(Error::kBadArgument);
  *seconds = static_cast<uint32_t>((milliseconds + 500) / 1000);
  return true;
}

bool to_jGUID(JNIEnv* env, const GUID& id, jobject* object) {
  const auto& tail = id.Data4;
  const auto at = [&tail](size_t index) { return jint{tail[index]}; };
  *object = newJavaObject(env, java::GUID::registration, jlong{id.Data1}, jint{id.Data2}, jint{id.Data3}, at(0), at(1),
                          at(2), at(3), at(4), at(5), at(6), at(7));
  return *object != nullptr;
}

bool to_GUID(JNIEnv* env, jobject object, GUID* id) {
  if (!object) return fail(JavaError::kNoIdentifier);
  const GUIDFields& fields = GUIDFields::get();
  const auto tail = static_cast<jbyteArray>(env->GetObjectField(object, fields.data4));
  if (!tail || env->GetArrayLength(tail) < static_cast<jsize>(id->Data4.size())) return fail(JavaError::kNoIdentifier);
  id->Data1 = static_cast<uint32_t>(env->GetLongField(object, fields.data1));
  id->Data2 = static_cast<uint16_t>(env->GetIntField(object, fields.data2));
  id->Data3 = static_cast<uint16_t>(env->GetIntField(object, fields.data3));
  env->GetByteArrayRegion(tail, 0, static_cast<jsize>(id->Data4.size()), reinterpret_cast<jbyte*>(id->Data4.data()));
  env->DeleteLocalRef(tail);
  return true;
}

bool to_packBytes(JNIEnv* env, IPack* pack, jbyteArray* array) {
  const packs::LockedBytes source(pack);
  const ByteSpan bytes = source.bytes();
  *array = bytes.empty() ? nullptr : env->NewByteArray(static_cast<jsize>(bytes.size()));
  if (!*array) return false;
  // Swapped where Java has them, as a pack of many records is large.
  const auto data = static_cast<uint8_t*>(env->GetPrimitiveArrayCritical(*array, nullptr));
  if (!data) return false;
  std::ranges::copy(bytes, data);
  const bool isSound = swapPackBytes({data, bytes.size()}, false);
  env->ReleasePrimitiveArrayCritical(*array, data, 0);
  return isSound;
}

bool to_IPack(JNIEnv* env, jbyteArray array, IPack** pack) {
  std::vector<uint8_t> bytes;
  if (!array || !to_bytes(env, array, &bytes)) return fail(Error::kBadArgument);
  const Pack copy = Pack::fromBytes(bytes);
  return copy && SUCCEEDED(newPack(copy.bytes()).handOut(pack));
}

bool to_JPack(JNIEnv* env, IPack* pack, jobject* object) {
  jbyteArray bytes = nullptr;
  if (!to_packBytes(env, pack, &bytes)) return false;
  *object = newJavaObject(env, java::JPack::registration, static_cast<jobject>(bytes));
  env->DeleteLocalRef(bytes);
  return *object != nullptr;
}

bool to_IPack(JNIEnv* env, jobject object, IPack** pack) {
  using Class = java::JPack;
  if (!object) return fail(Error::kBadArgument);
  const auto data = static_cast<jbyteArray>(env->GetObjectField(object, Class::registration.getField(Class::coreData)));
  const bool success = to_IPack(env, data, pack);
  env->DeleteLocalRef(data);
  return success;
}

bool to_jUserContextData(JNIEnv* env, IPack* pack, jobject* object) {
  jobject data = nullptr;
  if (!to_JPack(env, pack, &data)) return false;
  *object = newJavaObject(env, java::UserContextData::registration, data);
  env->DeleteLocalRef(data);
  return *object != nullptr;
}
