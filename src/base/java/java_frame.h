// A visit of native code to Java: the thread is attached to the VM, and the Java objects that are made meanwhile are
// let go in the end.
#pragma once

#include "base/java/java_vm.h"

class JavaFrame {
 public:
  JavaFrame() {
    JNIEnv* env = nullptr;
    if (jniAttachCurrentThread(&env) && env->PushLocalFrame(kCapacity) == 0) env_ = env;
  }
  JavaFrame(const JavaFrame&) = delete;
  JavaFrame& operator=(const JavaFrame&) = delete;
  ~JavaFrame() {
    if (env_) env_->PopLocalFrame(nullptr);
  }

  /// Null when Java cannot be reached.
  JNIEnv* env() const { return env_; }

 private:
  static constexpr jint kCapacity = 16;

  JNIEnv* env_ = nullptr;
};
