#include "model/record/field.h"

#include "java/fields/java_number.h"
#include "java/fields/string_list_text.h"
#include "java/peers.h"
#include "model/categories/category.h"
#include "model/fields/field_definition.h"
#include "model/record/fields.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"

namespace {

// ---- To Java

bool toObject(JNIEnv* env, const CXString& text, jobject* object) {
  return to_jstring(env, text, reinterpret_cast<jstring*>(object));
}
bool toObject(JNIEnv* env, bool value, jobject* object) { return to_jBoolean(env, value, object); }
bool toObject(JNIEnv* env, int32_t value, jobject* object) { return to_jInteger(env, value, object); }
bool toObject(JNIEnv* env, int64_t value, jobject* object) { return to_jLong(env, value, object); }
bool toObject(JNIEnv* env, double value, jobject* object) { return to_jDouble(env, value, object); }
bool toObject(JNIEnv* env, DateValue date, jobject* object) { return to_jdate(env, date.seconds, object); }
bool toObject(JNIEnv* env, const BytesValue& bytes, jobject* object) {
  return to_jbyteArray(env, bytes, reinterpret_cast<jbyteArray*>(object));
}
/// One ID is a number.
bool toObject(JNIEnv* env, const StringListValue& ids, jobject* object) {
  if (ids.empty()) return true;
  if (ids.size() == 1) return to_jInteger(env, ids[0], object);
  return to_jintArray(env, ids, reinterpret_cast<jintArray*>(object));
}

bool isEmptyStringList(CField& field) {
  BaseType type{};
  bool hasValue = true;
  return field.getFieldType(&type) && type == BaseType::kStringList && field.getHasValue(&hasValue) && !hasValue;
}

/// Null only for a string list without an entry. Nothing is asked before the value itself, since most fields have one.
bool getValue(CField& field, jobject* object) {
  JNIEnv* env = nullptr;
  FieldValue value;
  if (!jniAttachCurrentThread(&env)) return false;
  if (!field.getValue(&value)) return isEmptyStringList(field);
  return std::visit([&](const auto& found) { return toObject(env, found, object); }, value);
}

// ---- From Java. What is not accepted is reported.

std::nullopt_t refuse() {
  reportError(Error::kBadArgument);
  return std::nullopt;
}

bool isA(JNIEnv* env, jobject object, JavaClass expected) {
  jclass type = nullptr;
  return getJavaClass(expected, &type) && env->IsInstanceOf(object, type);
}

/// Its text would only name its type.
bool isArray(JNIEnv* env, jobject object) {
  const jclass type = env->GetObjectClass(object);
  jboolean array = JNI_FALSE;
  const bool known = callForValue(env, type, "isArray", "()Z", &JNIEnv::CallBooleanMethod, &array);
  env->DeleteLocalRef(type);
  return known && array;
}

std::optional<FieldValue> toText(JNIEnv* env, jobject object) {
  if (isArray(env, object)) return refuse();
  if (!isA(env, object, JavaClass::kString) &&
      !callForValue(env, object, "toString", "()Ljava/lang/String;", &JNIEnv::CallObjectMethod, &object)) {
    return std::nullopt;
  }
  CXString text;
  if (!object || !to_CXString(env, static_cast<jstring>(object), &text)) return refuse();
  return text;
}

std::optional<FieldValue> toDate(JNIEnv* env, jobject object) {
  const jclass type = env->FindClass("java/util/Date");
  DateValue date;
  if (!type || !env->IsInstanceOf(object, type)) return refuse();
  if (!to_date(env, object, &date.seconds)) return std::nullopt;
  return date;
}

std::optional<FieldValue> toBytes(JNIEnv* env, jobject object) {
  BytesValue bytes;
  if (!isA(env, object, JavaClass::kBytes) || !to_bytes(env, static_cast<jbyteArray>(object), &bytes)) {
    return refuse();
  }
  return bytes;
}

/// From texts, which must be in the list, or from IDs as they are.
std::optional<FieldValue> toStringList(JNIEnv* env, CField& field, jobject object) {
  StringListValue ids;
  std::vector<CXString> texts;
  if (isA(env, object, JavaClass::kIntegers)) {
    if (!to_int32List(env, static_cast<jintArray>(object), &ids)) return std::nullopt;
    return ids;
  }
  if (isA(env, object, JavaClass::kString)) {
    if (!to_CXString(env, static_cast<jstring>(object), &texts.emplace_back())) return std::nullopt;
  } else if (isA(env, object, JavaClass::kStrings)) {
    if (!to_CXStringList(env, static_cast<jobjectArray>(object), &texts)) return std::nullopt;
  } else {
    const auto id = toNumber<int32_t>(env, object);
    if (!id) return std::nullopt;
    return StringListValue{*id};
  }
  if (!findStringIDs(field, texts, &ids)) return std::nullopt;
  return ids;
}

std::optional<FieldValue> toValue(JNIEnv* env, CField& field, BaseType type, jobject object) {
  switch (type) {
    case BaseType::kString:
      return toText(env, object);
    case BaseType::kBool:
      return toNumber<bool>(env, object);
    case BaseType::kInteger:
      return toNumber<int32_t>(env, object);
    case BaseType::kReal:
      return toNumber<double>(env, object);
    case BaseType::kInt64:
      return toNumber<int64_t>(env, object);
    case BaseType::kDate:
      return toDate(env, object);
    case BaseType::kStringList:
      return toStringList(env, field, object);
    default:
      return toBytes(env, object);
  }
}

/// Null clears the value. A type that has no form in Java keeps its value.
bool setValue(CField& field, jobject object) {
  if (!object) return field.clearValue();
  JNIEnv* env = nullptr;
  BaseType type{};
  if (!jniAttachCurrentThread(&env) || !field.getFieldType(&type)) return false;
  if (!emptyValueOf(type)) return true;
  const auto value = toValue(env, field, type, object);
  return value && field.setValue(*value);
}

using Field = java::Field;
constexpr JavaMethod kFieldNatives[] = {
    {Field::finalizeNative, finalizeNative},
    {Field::getPictaraSession, native<&CField::getPictaraSession>()},
    {Field::getFieldUID, native<&CField::getFieldUID>()},
    {Field::getHasValue, native<&CField::getHasValue>()},
    {Field::clearValue, native<&CField::clearValue>()},
    {Field::getValue, native<getValue>()},
    {Field::setValue, native<setValue>()},
    {Field::isEqual, native<&CField::equals>()},
    {Field::hashCode, native<&CField::hashCode>()},
    {Field::getParent, native<getJavaParent<CField, CFields>>()},
    {Field::getFieldDefinition1, native<&CField::getFieldDefinition>()},
};

template <class Key>
bool getField(CFields& fields, const Key& key, CField** field) {
  return fields.getField(key, field);
}
template <class ID>
bool getFieldByID(CFields& fields, const ID& id, CField** field) {
  return fields.getFieldByID(id, field);
}

bool openFieldByID(CFields& fields, const GUID& id, PeerHandle* handle) {
  CField* field = nullptr;
  return fields.getFieldByID(id, &field) && openPeer(field, handle);
}

using Fields = java::Fields;
constexpr JavaMethod kFieldsNatives[] = {
    {Fields::finalizeNative, finalizeNative},
    {Fields::getPictaraSession, native<&CFields::getPictaraSession>()},
    {Fields::countFields, native<&CFields::countField>()},
    {Fields::getField, native<getField<int32_t>>()},
    {Fields::getField1, native<getField<CXString>>()},
    {Fields::getFieldByID, native<getFieldByID<int32_t>>()},
    {Fields::openFieldByID, native<openFieldByID>()},
    {Fields::isEqual, native<&CFields::equals>()},
    {Fields::hashCode, native<&CFields::hashCode>()},
    {Fields::getParent, native<getJavaParent<CFields, CRecord, CCategory>>()},
};

}  // namespace

CJNIClassRegistration java::Field::registration = javaClass<java::Field, kFieldNatives>();
CJNIClassRegistration java::Fields::registration = javaClass<java::Fields, kFieldsNatives>();
