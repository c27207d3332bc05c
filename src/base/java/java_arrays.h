// Arrays of objects as vectors, for the types whose elements are converted one by one.
#pragma once

#include <array>
#include <string_view>

#include "base/java/java_values.h"

namespace jni {

/// A pack that is one of several.
template <>
struct Value<CInterfacePtr<IPack>> {
  using Java = jobject;
  static constexpr Type kType = Value<IPack*>::kType;
  static bool write(JNIEnv* env, CInterfacePtr<IPack> pack, jobject* result) {
    return Value<IPack*>::write(env, pack.detach(), result);
  }
};

template <class T>
inline constexpr auto kArrayDescriptor = [] {
  constexpr std::string_view element = Value<T>::kType.descriptor;
  std::array<char, element.size() + 2> text{'['};
  for (size_t i = 0; i < element.size(); ++i) text[i + 1] = element[i];
  return text;
}();

/// The class of the elements, by the descriptor that they have in a signature.
jclass findElementClass(JNIEnv* env, std::string_view descriptor);

/// An array that is null is a failure.
template <class T>
struct Value<std::vector<T>> {
  using Java = jobjectArray;
  using Held = std::vector<T>;
  static constexpr Type kType{kArrayDescriptor<T>.data()};

  static bool read(JNIEnv* env, jobjectArray array, Held* held) {
    if (!array) return fail(Error::kBadArgument);
    const jsize count = env->GetArrayLength(array);
    for (jsize i = 0; i < count; ++i) {
      const auto element = static_cast<typename Value<T>::Java>(env->GetObjectArrayElement(array, i));
      const bool success = Value<T>::read(env, element, &held->emplace_back());
      env->DeleteLocalRef(element);
      if (!success) return false;
    }
    return true;
  }

  static bool write(JNIEnv* env, const std::vector<T>& values, jobjectArray* result) {
    const jclass type = findElementClass(env, Value<T>::kType.descriptor);
    if (type) *result = env->NewObjectArray(static_cast<jsize>(values.size()), type, nullptr);
    env->DeleteLocalRef(type);
    if (!*result) return false;
    for (size_t i = 0; i < values.size(); ++i) {
      typename Value<T>::Java element = nullptr;
      if (!Value<T>::write(env, values[i], &element)) return false;
      env->SetObjectArrayElement(*result, static_cast<jsize>(i), element);
      env->DeleteLocalRef(element);
    }
    return true;
  }
};

}  // namespace jni
