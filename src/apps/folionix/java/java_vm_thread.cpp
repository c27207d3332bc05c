#include "apps/folionix/java/java_vm_thread.h"

#include <dlfcn.h>

#include <chrono>
#include <iostream>

#include "apps/folionix/java/application_peer.h"
#include "apps/folionix/java/java_texts.h"
#include "apps/folionix/java/select_jre.h"
#include "base/error/error_state.h"
#include "base/java/class_registration.h"
#include "base/java/java_event.h"
#include "base/java/java_frame.h"
#include "base/java/java_objects.h"
#include "base/java/native_call.h"
#include "base/system/system_paths.h"
#include "base/thread/main_thread.h"
#include "java/api.h"
#include "platform/system/file_system.h"
#include "ui/menus/menu_bar.h"

namespace {

using Clock = std::chrono::steady_clock;

/// How often a wait looks whether the VM has failed, which nothing announces.
constexpr std::chrono::milliseconds kPause{20};

/// The extensions that have started.
std::set<CXString> runningPlugIns() {
  const JavaFrame frame;
  JNIEnv* const env = frame.env();
  const CJNIClassRegistration& manager = java::PLXManager::registration;
  const jmethodID method = manager.getMethod(java::PLXManager::getRunning);
  std::vector<CXString> names;
  if (env && method) {
    const jobject array = env->CallStaticObjectMethod(manager.getClass(), method);
    if (jniConvertJavaExceptionToPictaraError(env)) to_CXStringList(env, static_cast<jobjectArray>(array), &names);
  }
  return {names.begin(), names.end()};
}

/// The natives that need no window. Loaded for good.
bool loadLibraryForJava() {
  const std::string library = platform::joinPath(getAppFolderPath().toUtf8(), "PictaraJavaClasses.so");
  return dlopen(library.c_str(), RTLD_NOW) != nullptr;
}

bool callMethod(const std::string& className, const std::string& method) {
  const JavaFrame frame;
  return frame.env() && (className.empty() || method.empty() || callJavaMethod(frame.env(), className, method));
}

}  // namespace

CJavaVM::CJavaVM(JavaVMConfig config) : CZthThread("Java"), config_(std::move(config)) {}

// ---- The thread

void CJavaVM::run() {
  const ErrorKeeper keep;
  const bool started = CreateVM() && StartExtensions();
  if (!started) {
    std::cerr << "The Java extensions did not start. " << takePendingErrorText().toUtf8() << '\n';
    actions_.close();
    calls_.Close();
  }
  serving_ = started;
  startupDone_ = true;
  postToMainThread([] {});  // ends its wait
  if (!started) return;
  actions_.run();
  serving_ = false;
  callMethod(config_.startClass, config_.stopMethod);
}

bool CJavaVM::CreateVM() {
  if (!canLoadJava(config_.libraryPath())) {
    const auto chosen = chooseJava();
    if (!chosen) return fail(JavaHostError::kNoJava);
    config_.path = *chosen;
  }
  return createJavaVM(config_);
}

bool CJavaVM::StartExtensions() {
  {
    const JavaFrame frame;
    if (!frame.env() || !loadLibraryForJava()) return fail(JavaHostError::kNoJava);
    if (!registerNativeMethods(frame.env())) return fail(JavaHostError::kOtherClasses);
    if (!JPictaraApplication::initialize(frame.env())) return false;
  }
  if (!callMethod(config_.startClass, config_.startMethod) || !calls_.start()) return false;
  std::set<CXString> plugIns = runningPlugIns();
  {
    const std::scoped_lock guard(lock_);
    plugIns_ = std::move(plugIns);
  }
  callInMainThread([] { return CUI_MenuBar::Instance()->cleanPLXItems(); });
  return true;
}

// ---- For the others

bool CJavaVM::HasFailed() const { return hasJavaVMEnded(); }

bool CJavaVM::IsStartupDone() const { return startupDone_ || HasFailed(); }

bool CJavaVM::HasPLX(const CXString& plugInClass) const {
  const std::scoped_lock guard(lock_);
  return plugIns_.contains(plugInClass);
}

bool CJavaVM::Stop(std::chrono::milliseconds patience) {
  const auto end = Clock::now() + patience;
  const auto waitFor = [&](auto&& hasEnded) {
    while (!hasEnded()) {
      if (HasFailed() || Clock::now() >= end) return false;
      waitAndRunMainThreadActions(kPause.count());
    }
    return true;
  };
  calls_.RequestStop();
  actions_.finish();
  const bool threadsEnded = waitFor([this] { return join(0) && calls_.join(0); });
  actions_.close();
  calls_.Close();
  return threadsEnded;
}
