// What every native does around its work: it collects errors instead of showing them, and turns a failure into a
// `PictaraException`. Natives run on any thread of the VM, and nest when they call back into Java.
#pragma once

#include <jni.h>

#include <cstdint>
#include <exception>
#include <functional>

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

/// Runs the work of a native on the main thread and waits for it. What goes wrong there is collected for the native
/// too.
bool callNativeInMainThread(const std::function<bool()>& work);

/// Whether the native's work has collected errors, though it may have gone on.
bool hasCollectedErrors();

/// Makes a pending Java exception the thread's error; false when there was one.
bool jniConvertJavaExceptionToPictaraError(JNIEnv* env);
