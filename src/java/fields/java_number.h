// What any Java object answers when it is asked for a number, such as the box of a primitive type.
#pragma once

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

template <class T>
std::optional<T> toNumber(JNIEnv* env, jobject object) {
  const auto ask = [&](const char* name, const char* signature, auto call, auto result) -> std::optional<T> {
    if (!callForValue(env, object, name, signature, call, &result)) return std::nullopt;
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
