// Values of the system as Java objects, and back. For threads that are attached to the VM.
//
// Each function answers false when it fails, with an error or a pending Java exception. Java objects that they make are
// local references.
#pragma once

#include <jni.h>

#include <cstdint>
#include <span>
#include <vector>

#include "base/bytes/byte_order.h"
#include "base/java/class_registration.h"
#include "base/text/cxstring.h"
#include "platform/com/guid.h"

struct IPack;

// ---- References

bool jniNewGlobalRef(JNIEnv* env, jobject object, jobject* reference);
void jniDeleteGlobalRef(JNIEnv* env, jobject reference);

// ---- New objects

/// Null when it fails.
jobject newJavaObject(JNIEnv* env, jclass type, jmethodID constructor, const jvalue* arguments);

inline jvalue asJavaValue(jboolean value) { return {.z = value}; }
inline jvalue asJavaValue(jint value) { return {.i = value}; }
inline jvalue asJavaValue(jlong value) { return {.j = value}; }
inline jvalue asJavaValue(jfloat value) { return {.f = value}; }
inline jvalue asJavaValue(jdouble value) { return {.d = value}; }
inline jvalue asJavaValue(jobject value) { return {.l = value}; }

template <class... Arguments>
jobject newJavaObject(JNIEnv* env, const CJNIClassRegistration& type, Arguments... arguments) {
  const jvalue values[] = {asJavaValue(arguments)..., jvalue{}};
  return newJavaObject(env, type.getClass(), type.getConstructorMid(), values);
}

/// For an object that Java is about to make itself.
void countNewJavaObject();

/// After so many new objects the VM is asked to collect garbage, so that the peers of the old ones are released. 0 for
/// never.
bool setAutomaticGarbageCollection(uint32_t objects);

/// The class of a primitive type's box, or of an array.
enum class JavaClass {
  kBoolean,
  kBooleans,
  kByte,
  kBytes,
  kCharacter,
  kCharacters,
  kShort,
  kShorts,
  kInteger,
  kIntegers,
  kLong,
  kLongs,
  kFloat,
  kFloats,
  kDouble,
  kDoubles,
  kString,
  kStrings
};
bool getJavaClass(JavaClass index, jclass* type);

bool to_jBoolean(JNIEnv* env, bool value, jobject* object);
bool to_jInteger(JNIEnv* env, int32_t value, jobject* object);
bool to_jLong(JNIEnv* env, int64_t value, jobject* object);
bool to_jDouble(JNIEnv* env, double value, jobject* object);

// ---- Texts. A line feed in Java is a carriage return here.

/// Null leaves the text as it is.
bool to_CXString(JNIEnv* env, jstring string, CXString* text);
bool to_jstring(JNIEnv* env, const CXString& text, jstring* string);

/// For XML, whose declaration names the encoding that the text has on each side.
bool to_xml_CXString(JNIEnv* env, jstring string, CXString* text);
bool to_xml_jstring(JNIEnv* env, const CXString& text, jstring* string);

/// Appends to the list. An array or an element that is null is a failure.
bool to_CXStringList(JNIEnv* env, jobjectArray array, std::vector<CXString>* texts);
bool newJavaStringArray(JNIEnv* env, int32_t count, jobjectArray* array);
bool to_jStringArray(JNIEnv* env, std::span<const CXString> texts, jobjectArray* array);

// ---- Numbers and bytes

/// Null gives none.
bool to_int32List(JNIEnv* env, jintArray array, std::vector<int32_t>* values);
bool to_jintArray(JNIEnv* env, std::span<const int32_t> values, jintArray* array);

struct Int32Pair {
  int32_t first;
  int32_t second;
};
/// Null, or an odd number of values, is a failure.
bool to_int32RecordList(JNIEnv* env, jintArray array, std::vector<Int32Pair>* pairs);

/// Null gives none.
bool to_bytes(JNIEnv* env, jbyteArray array, std::vector<uint8_t>* bytes);
bool to_jbyteArray(JNIEnv* env, ByteSpan bytes, jbyteArray* array);

// ---- Other values

/// Seconds since 1970.
bool to_jdate(JNIEnv* env, uint32_t seconds, jobject* date);
/// A date that does not fit is a failure.
bool to_date(JNIEnv* env, jobject date, uint32_t* seconds);

bool to_jGUID(JNIEnv* env, const GUID& id, jobject* object);
bool to_GUID(JNIEnv* env, jobject object, GUID* id);

/// The bytes of a pack, the most significant first.
bool to_packBytes(JNIEnv* env, IPack* pack, jbyteArray* array);
bool to_IPack(JNIEnv* env, jbyteArray array, IPack** pack);

/// A `JPack` holds such bytes.
bool to_JPack(JNIEnv* env, IPack* pack, jobject* object);
bool to_IPack(JNIEnv* env, jobject object, IPack** pack);
bool to_jUserContextData(JNIEnv* env, IPack* pack, jobject* object);
