// What every native does around its work: it collects errors instead of showing them, and turns a failure into a
// `PictaraException`. Natives run on any thread of the VM, and nest when they call back into Java.
#pragma once

#include <jni.h>

#include <cstdint>
#include <exception>

/// False, and the native must do no work, after `stopNativeCalls`. Each call is matched by one of `endNativeCall`.
bool beginNativeCall();

/// Throws the Java exception when the work has failed; false when that was not possible.
bool endNativeCall(bool success, JNIEnv* env);

/// From then on natives fail without touching anything. Waits that long for those under way, and says whether all have
/// ended. On the main thread it runs the actions that they wait for.
bool stopNativeCalls(uint32_t milliseconds);
void allowNativeCalls();

/// Reports that C++ code threw. Always false.
bool reportCaught(const std::exception& problem);

/// Runs `work`, which answers whether it succeeded, as the body of a native.
template <class Work>
bool callNative(JNIEnv* env, const Work& work) {
  bool success = false;
  if (beginNativeCall()) {
    try {
      success = work();
    } catch (const std::exception& problem) {
      reportCaught(problem);
    }
  }
  endNativeCall(success, env);
  return success;
}

/// Makes a pending Java exception the thread's error; false when there was one.
bool jniConvertJavaExceptionToPictaraError(JNIEnv* env);
