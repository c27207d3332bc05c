#include "base/java/java_values.h"

#include "base/java/native.h"
#include "interfaces/values/pack.h"
#include "java/api.h"

CJNIClassRegistration java::NativeObject::registration = javaClass<java::NativeObject>();
constexpr JavaMethod kPeerNatives[] = {
    {java::PeerReference::release, native([](const std::vector<int32_t>& peers) {
       for (const PeerHandle peer : peers) ::dropPeer(peer);
     })},
};
CJNIClassRegistration java::PeerReference::registration = javaClass<java::PeerReference, kPeerNatives>();
CJNIClassRegistration java::PictaraException::registration = javaClass<java::PictaraException>();
CJNIClassRegistration java::UserContextData::registration = javaClass<java::UserContextData>();
CJNIClassRegistration java::JPack::registration = javaClass<java::JPack>();

namespace {

/// Every object with a peer inherits the field.
jfieldID peerField() {
  static const jfieldID field = java::NativeObject::registration.getField(java::NativeObject::m_native);
  return field;
}

}  // namespace

PeerHandle peerHandleOf(JNIEnv* env, jobject object) { return env->GetIntField(object, peerField()); }

namespace jni {

bool Value<IPack*>::write(JNIEnv* env, IPack* value, jobject* result) {
  const auto owner = CInterfacePtr<IPack>::adopt(value);
  return !value || to_JPack(env, value, result);
}

bool Value<Handle>::read(JNIEnv* env, jintArray value, Held* held) {
  std::vector<int32_t> values;
  if (!to_int32List(env, value, &values)) return false;
  *held = OwnedHandle::copyOf(bytesOf(values));
  return held->get() != nullptr;
}

bool Value<Handle>::write(JNIEnv* env, Handle value, jintArray* result) {
  const OwnedHandle owner(value);
  return to_jintArray(env, handleItems<int32_t>(value), result);
}

bool This::setHandle(PeerHandle handle) {
  const PeerHandle earlier = peerHandleOf(env_, object_);
  const bool told = tellHandle(handle);
  ::dropPeer(earlier);
  return told;
}

bool This::tellHandle(PeerHandle handle) {
  static const jmethodID method = java::NativeObject::registration.getMethod(java::NativeObject::setPeer);
  env_->CallVoidMethod(object_, method, jint{handle});
  return !env_->ExceptionCheck();
}

bool This::dropPeer() {
  const PeerHandle handle = peerHandleOf(env_, object_);
  return tellHandle(0) && (::dropPeer(handle) || fail(Error::kNotInitialized));
}

}  // namespace jni
