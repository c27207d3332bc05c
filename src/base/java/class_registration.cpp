/*
 * Connects native code with Java classes in the VM. Each registration puts itself at the head of a
 * linked list when constructed; the free registerNativeMethods later walks that list, binds the
 * natives and looks up the member IDs. The IDs keep the order of called_, so a position in one
 * serves the other.
 */
#include "base/java/class_registration.h"

#include <algorithm>
#include <cstring>

namespace {

CJNIClassRegistration*& newestRegistration() {
  static CJNIClassRegistration* newest = nullptr;
  return newest;
}

void* findID(JNIEnv* env, jclass javaClass, const Member& member) {
  // In JNI a method's signature opens with a parenthesis, while a field's is a bare type such as
  // "I".
  if (member.signature[0] != '(') {
    return member.isStatic ? env->GetStaticFieldID(javaClass, member.name, member.signature)
                           : env->GetFieldID(javaClass, member.name, member.signature);
  }
  return member.isStatic ? env->GetStaticMethodID(javaClass, member.name, member.signature)
                         : env->GetMethodID(javaClass, member.name, member.signature);
}

}  // namespace

CJNIClassRegistration::CJNIClassRegistration(const char* className, std::span<const JavaMethod> natives,
                                             std::span<const Member> called)
    : className_(className), natives_(natives), called_(called), next_(std::exchange(newestRegistration(), this)) {}

const CJNIClassRegistration* CJNIClassRegistration::find(std::string_view className) {
  const CJNIClassRegistration* next = newestRegistration();
  while (next && className != next->className_) next = next->next_;
  return next;
}

void* CJNIClassRegistration::find(const Member& member) const {
  // Only the name is compared, which lets the constructor be asked for with an empty signature.
  const auto found = std::ranges::find_if(
      called_, [&member](const Member& known) { return std::strcmp(known.name, member.name) == 0; });
  return found == called_.end() || ids_.empty() ? nullptr : ids_[found - called_.begin()];
}

bool CJNIClassRegistration::registerNativeMethods(JNIEnv* env) {
  const jclass found = env->FindClass(className_);
  if (!found) return false;
  // FindClass gives a local reference, which ends with the native call; class_ is kept longer and
  // needs a global one.
  const auto global = static_cast<jclass>(env->NewGlobalRef(found));
  env->DeleteLocalRef(found);
  if (!global) return false;

  std::vector<JNINativeMethod> natives;
  natives.reserve(natives_.size());
  for (const JavaMethod& native : natives_) {
    natives.push_back(
        {const_cast<char*>(native.member.name), const_cast<char*>(native.member.signature), native.function()});
  }
  if (env->RegisterNatives(global, natives.data(), static_cast<jint>(natives.size())) != 0) return false;

  std::vector<void*> ids;
  for (const Member& member : called_) {
    ids.push_back(findID(env, global, member));
    // A failed lookup leaves a Java exception pending, under which no further lookup may run. The
    // free function clears it at the end.
    if (!ids.back()) return false;
  }
  // The IDs must be in place before find can return the constructor. Until all members are found,
  // the getters keep giving null.
  ids_ = std::move(ids);
  constructor_ = static_cast<jmethodID>(find({"<init>", "", false}));
  class_ = global;
  return true;
}

bool registerNativeMethods(JNIEnv* env) {
  bool registered = true;
  for (auto* next = newestRegistration(); next && registered; next = next->next_) {
    registered = next->registerNativeMethods(env);
  }
  env->ExceptionClear();
  return registered;
}
