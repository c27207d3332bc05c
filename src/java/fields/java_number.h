// What any Java object answers when it is asked for a number, such as the box of a primitive type.
#pragma once

#include <cmath>
#include <concepts>
#include <limits>
#include <optional>

#include "base/error/error.h"
#include "base/java/native_call.h"

/// Calls a method that the object's class may lack, which is a failure.
template <class T>
bool callForValue(JNIEnv* env, jobject object, const char* name, const char* signature,
                  T (JNIEnv::*call)(jobject, jmethodID, ...), T* result) {
  const jclass type = env->GetObjectClass(object);
  const jmethodID method = env->GetMethodID(type, name, signature);
  env->DeleteLocalRef(type);
  if (!method) {
    env->ExceptionClear();
    return fail(Error::kBadArgument);
  }
  *result = (env->*call)(object, method);
  return jniConvertJavaExceptionToPictaraError(env);
}

/// Whether `asked`, of which `value` is the whole part, fits into its type. A large one loses its last digits here.
template <std::integral T>
bool isWholePartOf(T value, double asked) {
  const auto known = static_cast<double>(value);
  return std::abs(std::trunc(asked) - known) <= std::abs(known) * std::numeric_limits<double>::epsilon();
}

/// Refuses a number that is out of range.
template <class T>
std::optional<T> toNumber(JNIEnv* env, jobject object) {
  const auto ask = [&](const char* name, const char* signature, auto call, auto result) -> std::optional<T> {
    if (!callForValue(env, object, name, signature, call, &result)) return std::nullopt;
    if constexpr (std::is_same_v<T, int32_t> || std::is_same_v<T, int64_t>) {
      jdouble asked = 0;
      const auto askExactly = [&] {
        const ErrorSilencer mayLackIt;
        return callForValue(env, object, "doubleValue", "()D", &JNIEnv::CallDoubleMethod, &asked);
      };
      if (askExactly() && !isWholePartOf<T>(result, asked)) return reportError(Error::kBadArgument), std::nullopt;
    }
    return static_cast<T>(result);
  };
  if constexpr (std::is_same_v<T, bool>) {
    return ask("booleanValue", "()Z", &JNIEnv::CallBooleanMethod, jboolean{});
  } else if constexpr (std::is_same_v<T, int32_t>) {
    return ask("intValue", "()I", &JNIEnv::CallIntMethod, jint{});
  } else if constexpr (std::is_same_v<T, int64_t>) {
    return ask("longValue", "()J", &JNIEnv::CallLongMethod, jlong{});
  } else {
    return ask("doubleValue", "()D", &JNIEnv::CallDoubleMethod, jdouble{});
  }
}
