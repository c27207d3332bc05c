// How a Java class is known to native code. The build makes java/api.h from the Java classes: a struct for each, with
// its members and a `registration`, which the file that holds the class's natives defines.
#pragma once

#include <jni.h>

#include <array>
#include <atomic>
#include <span>
#include <string_view>
#include <vector>

/// A method, constructor or field of a Java class.
struct Member {
  const char* name;
  const char* signature;
  bool isStatic;
};

/// A native of a Java class, with a way to the function behind it.
struct JavaMethod {
  /// `candidates` comes from `native` (base/java/native.h), and must fit the Java method.
  template <class Candidates>
  consteval JavaMethod(const Member& method, const Candidates& candidates)
      : member(method), function(candidates.choose(method)) {}

  Member member;
  void* (*function)();
};

/// A Java class in the VM. It exists from when its module is loaded, and is filled in once, as the VM starts; from then
/// on any thread may ask it.
class CJNIClassRegistration {
 public:
  CJNIClassRegistration(const char* className, std::span<const JavaMethod> natives, std::span<const Member> called);
  CJNIClassRegistration(const CJNIClassRegistration&) = delete;
  CJNIClassRegistration& operator=(const CJNIClassRegistration&) = delete;

  /// For a class whose registration may lie in another module. Null when that is not loaded.
  static const CJNIClassRegistration* find(std::string_view className);

  const char* name() const { return className_; }
  /// Null before registration, as are the IDs below.
  jclass getClass() const { return class_; }
  jmethodID getConstructorMid() const { return constructor_; }
  /// Of a member that is no native, by its name in java/api.h.
  jmethodID getMethod(const Member& method) const { return static_cast<jmethodID>(find(method)); }
  jfieldID getField(const Member& field) const { return static_cast<jfieldID>(find(field)); }

  /// False when the VM's class lacks a member, or cannot be found.
  bool registerNativeMethods(JNIEnv* env);

 private:
  friend bool registerNativeMethods(JNIEnv* env);

  void* find(const Member& member) const;

  const char* className_;
  std::span<const JavaMethod> natives_;
  std::span<const Member> called_;
  jclass class_ = nullptr;
  jmethodID constructor_ = nullptr;
  std::vector<void*> ids_;  ///< A `jmethodID` or `jfieldID` for each member of `called_`.
  CJNIClassRegistration* next_;
};

/// Registers all classes of the modules that are loaded. Stops at the first that fails.
bool registerNativeMethods(JNIEnv* env);

/// That of a class of java/api.h, whichever module it lies in.
template <class Class>
const CJNIClassRegistration* registrationOf() {
  static std::atomic<const CJNIClassRegistration*> known = nullptr;
  const CJNIClassRegistration* found = known;
  if (!found) known = found = CJNIClassRegistration::find(Class::kClass);
  return found;
}

template <class... Classes>
struct ClassList {};

template <class Class>
consteval bool hasAllNatives(std::span<const JavaMethod> natives) {
  for (const Member& needed : Class::kNativeMembers) {
    bool found = false;
    for (const JavaMethod& native : natives) found = found || std::string_view(native.member.name) == needed.name;
    if (!found) return false;
  }
  return natives.size() == Class::kNativeMembers.size();
}

/// The registration of a class of java/api.h; `natives` is an array of `JavaMethod`.
template <class Class, const auto& natives>
CJNIClassRegistration javaClass() {
  static_assert(hasAllNatives<Class>(natives), "A native of the Java class is missing here, or is here twice");
  return {Class::kClass, natives, Class::kCalledMembers};
}
template <class Class>
CJNIClassRegistration javaClass() {
  static_assert(Class::kNativeMembers.empty(), "The Java class has natives");
  return {Class::kClass, {}, Class::kCalledMembers};
}
