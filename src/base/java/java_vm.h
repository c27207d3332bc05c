// The one Java VM of the process. It is made here from the configuration, or elsewhere and handed in, and lives as long
// as the process.
#pragma once

#include <jni.h>

#include "base/java/vm_config.h"

/// Makes the VM that was created elsewhere the process's own.
bool jniSetJavaVM(JavaVM* vm);

/// Without a VM, this and `jniAttachCurrentThread` start one, unless `jniLeaveStartToHost` was called.
bool jniGetJavaVM(JavaVM** vm);

/// Attaches the calling thread until it ends. Does nothing for one that is attached.
bool jniAttachCurrentThread(JNIEnv** env);

/// For a program that starts the VM when it sees fit.
void jniLeaveStartToHost();

/// Creates the VM that the configuration asks for, registers the natives, and calls the configured start method.
bool jniStartJavaVM();
/// Calls the configured stop method, once.
bool jniStopJavaVM();

/// Creates a VM and makes it the process's own. The calling thread is not attached to it. On failure it reports
/// `JavaError::kNoJava`; a VM that would end the process, as for bad arguments, only fails.
bool createJavaVM(const JavaVMConfig& config);

/// Whether the VM has tried to end the process. Java code no longer runs then, and a call into it may never return.
bool hasJavaVMEnded();

/// Calls a static method without arguments or result. An exception becomes the thread's error.
bool callJavaMethod(JNIEnv* env, const std::string& className, const std::string& method);

/// Components need no set-up for a thread, so these only remember that it was asked for.
bool initComNative(bool multithreaded);
long isThreadInited();
void setThreadInited(long value);
inline bool initNativeCalls() { return true; }
