#include "base/java/java_vm.h"

#include <dlfcn.h>

#include "base/com/orvid_com.h"
#include "base/java/class_registration.h"
#include "base/java/java_error.h"
#include "base/java/native_call.h"

namespace {

std::atomic<JavaVM*> processVM = nullptr;
std::atomic<bool> startIsForHost = false;
std::atomic<bool> ended = false;

std::mutex startLock;
std::optional<JavaVMConfig> startedConfig;  ///< Guarded by the lock, until `jniStopJavaVM`.

/// Detaches its thread from the VM when that ends.
struct Attachment {
  ~Attachment() {
    if (attached && !ended) processVM.load()->DetachCurrentThread();
  }
  bool attached = false;
};

/// What the thread that creates or halts a VM tells the one that asked for it.
struct Request {
  std::mutex lock;
  std::condition_variable changed;
  std::optional<bool> succeeded;

  void finish(bool success) {
    {
      const std::scoped_lock guard(lock);
      if (!succeeded) succeeded = success;
    }
    changed.notify_all();
  }
  bool wait() {
    std::unique_lock guard(lock);
    changed.wait(guard, [this] { return succeeded.has_value(); });
    return *succeeded;
  }
  void wait(std::chrono::milliseconds patience) {
    std::unique_lock guard(lock);
    changed.wait_for(guard, patience, [this] { return succeeded.has_value(); });
  }
};

/// The latest. Each is kept for ever, since a VM that fails or halts keeps its thread.
std::atomic<Request*> request = nullptr;

thread_local bool createsVM = false;

/// The VM calls this instead of ending the process. Returning would be the end, so its thread stays here.
[[noreturn]] void parkThread() {
  ended = true;
  if (Request* waited = request) waited->finish(false);
  for (;;) pause();
}
void handleExit(jint) { parkThread(); }

/// A VM that cannot start calls this, and so does one that has written its report on a crash. Then the process has to
/// end.
void handleAbort() {
  if (createsVM) parkThread();
  ended = true;
}

/// Called when the process ends, before the VM's library gives up what its threads go on using.
void haltVM() {
  constexpr std::chrono::seconds kPatience{2};
  if (ended) return;
  auto& halt = *new Request;
  request = &halt;
  std::thread([&halt] {
    JNIEnv* env = nullptr;
    if (jniAttachCurrentThread(&env)) {
      const jclass type = env->FindClass("java/lang/Runtime");
      const jmethodID getRuntime = env->GetStaticMethodID(type, "getRuntime", "()Ljava/lang/Runtime;");
      const jmethodID haltMethod = env->GetMethodID(type, "halt", "(I)V");
      const jobject runtime = env->CallStaticObjectMethod(type, getRuntime);
      if (!env->ExceptionCheck()) env->CallVoidMethod(runtime, haltMethod, EXIT_SUCCESS);
    }
    halt.finish(false);
  }).detach();
  halt.wait(kPatience);
}

bool create(const JavaVMConfig& config) {
  using CreateVM = jint(JNICALL*)(JavaVM**, void**, void*);
  void* library = dlopen(config.libraryPath().c_str(), RTLD_NOW);
  const auto createVM = library ? reinterpret_cast<CreateVM>(dlsym(library, "JNI_CreateJavaVM")) : nullptr;
  if (!createVM) return false;

  std::vector<JavaVMOption> options;
  const auto add = [&options](const char* text, void* extra = nullptr) {
    options.push_back({const_cast<char*>(text), extra});
  };
  for (const std::string& argument : config.arguments) add(argument.c_str());
  add("-Xrs");  // signals are the program's
  add("exit", reinterpret_cast<void*>(handleExit));
  add("abort", reinterpret_cast<void*>(handleAbort));

  JavaVMInitArgs arguments{.version = config.version,
                           .nOptions = static_cast<jint>(options.size()),
                           .options = options.data(),
                           .ignoreUnrecognized = config.ignoreUnrecognized};
  JavaVM* vm = nullptr;
  void* env = nullptr;
  if (createVM(&vm, &env, &arguments) != JNI_OK) {
    arguments.version = JNI_VERSION_1_2;
    if (createVM(&vm, &env, &arguments) != JNI_OK) return false;
  }
  vm->DetachCurrentThread();
  std::atexit(haltVM);
  return jniSetJavaVM(vm);
}

bool startFromConfiguration() {
  const std::scoped_lock guard(startLock);
  if (processVM) return true;
  const auto config = JavaVMConfig::read();
  JNIEnv* env = nullptr;
  if (!config || !createJavaVM(*config) || !jniAttachCurrentThread(&env) || !registerNativeMethods(env)) return false;
  const bool hasStart = !config->startClass.empty() && !config->startMethod.empty();
  if (hasStart && !callJavaMethod(env, config->startClass, config->startMethod)) return false;
  startedConfig = config;
  return true;
}

thread_local long threadInited = 0;

}  // namespace

bool jniSetJavaVM(JavaVM* vm) {
  processVM = vm;
  return true;
}

bool jniGetJavaVM(JavaVM** vm) {
  const bool started = processVM || (!startIsForHost && jniStartJavaVM());
  *vm = processVM;
  return started;
}

bool jniAttachCurrentThread(JNIEnv** env) {
  thread_local Attachment attachment;
  JavaVM* vm = nullptr;
  if (!jniGetJavaVM(&vm) || !vm || ended) return false;
  void* found = nullptr;
  if (vm->GetEnv(&found, JNI_VERSION_1_4) != JNI_OK) {
    // As a daemon it never keeps a Java program from ending.
    if (vm->AttachCurrentThreadAsDaemon(&found, nullptr) != JNI_OK) return false;
    attachment.attached = true;
  }
  *env = static_cast<JNIEnv*>(found);
  return true;
}

void jniLeaveStartToHost() { startIsForHost = true; }

bool jniStartJavaVM() { return startFromConfiguration(); }

bool jniStopJavaVM() {
  std::optional<JavaVMConfig> config;
  {
    const std::scoped_lock guard(startLock);
    config = std::exchange(startedConfig, std::nullopt);
  }
  JNIEnv* env = nullptr;
  if (config && !config->startClass.empty() && !config->stopMethod.empty() && jniAttachCurrentThread(&env)) {
    callJavaMethod(env, config->startClass, config->stopMethod);
  }
  return true;
}

bool createJavaVM(const JavaVMConfig& config) {
  // On a thread of its own, which a VM that fails may keep for ever.
  auto& attempt = *new Request;
  request = &attempt;
  std::thread([&attempt, config] {
    createsVM = true;
    attempt.finish(create(config));
  }).detach();
  return attempt.wait() || fail(JavaError::kNoJava);
}

bool hasJavaVMEnded() { return ended; }

bool callJavaMethod(JNIEnv* env, const std::string& className, const std::string& method) {
  const jclass type = env->FindClass(className.c_str());
  const jmethodID id = type ? env->GetStaticMethodID(type, method.c_str(), "()V") : nullptr;
  if (id) env->CallStaticVoidMethod(type, id);
  env->DeleteLocalRef(type);
  return jniConvertJavaExceptionToPictaraError(env) && id;
}

bool initComNative(bool) {
  if (!threadInited) threadInited = comGetFramework() != nullptr;
  return threadInited != 0;
}
long isThreadInited() { return threadInited; }
void setThreadInited(long value) { threadInited = value; }
