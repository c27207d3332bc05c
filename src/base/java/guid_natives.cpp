/*
 * Fills a Java GUID object with a newly generated identifier, through the field IDs that the
 * class's registration holds.
 */
#include "base/java/java_error.h"
#include "base/java/native.h"

namespace {

bool fillWithNewID(jni::This& object) {
  using Class = java::GUID;
  const CJNIClassRegistration& type = Class::registration;
  JNIEnv* env = object.env();
  const auto tail = static_cast<jbyteArray>(env->GetObjectField(object.object(), type.getField(Class::m_data4)));
  const GUID id = GUID::generate();
  // The object must bring its own byte array of the right length. This is tested before the first
  // write, so a failure leaves the fields unchanged.
  if (!tail || env->GetArrayLength(tail) != static_cast<jsize>(id.Data4.size())) return fail(JavaError::kNoIdentifier);
  // Java's integers are signed, so wider types keep the parts positive: 0xFFFF in Data2 arrives as
  // 65535.
  env->SetLongField(object.object(), type.getField(Class::m_data1), id.Data1);
  env->SetIntField(object.object(), type.getField(Class::m_data2), id.Data2);
  env->SetIntField(object.object(), type.getField(Class::m_data3), id.Data3);
  env->SetByteArrayRegion(tail, 0, static_cast<jsize>(id.Data4.size()),
                          reinterpret_cast<const jbyte*>(id.Data4.data()));
  return true;
}

constexpr JavaMethod kNatives[] = {
    {java::GUID::initNative, native<fillWithNewID>()},
};

}  // namespace

CJNIClassRegistration java::GUID::registration = javaClass<java::GUID, kNatives>();
