#include "base/java/native_call.h"

#include <new>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/java/java_error.h"
#include "base/java/java_objects.h"
#include "base/java/java_vm.h"
#include "base/resources/module_resources.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "base/util/scope_guard.h"
#include "interfaces/errors/error_info.h"
#include "java/api.h"
#include "platform/com/interface_ptr.h"

namespace {

/// The natives under way, counted in parts so that threads do not wait for one counter.
class Gate {
 public:
  bool enter() {
    ++mine();
    return open_;
  }
  void leave() { --mine(); }
  void setOpen(bool open) { open_ = open; }
  bool isEmpty() const {
    int64_t sum = 0;
    for (const Counter& counter : counters_) sum += counter.value;
    return sum == 0;
  }

 private:
  struct alignas(64) Counter {
    std::atomic<int64_t> value = 0;
  };

  std::atomic<int64_t>& mine() {
    static std::atomic<uint32_t> threads = 0;
    thread_local const uint32_t index = threads++ % std::size(counters_);
    return counters_[index].value;
  }

  std::atomic<bool> open_ = true;
  Counter counters_[16];
};

Gate& gate() {
  static Gate& instance = *new Gate;
  return instance;
}

/// What a native found on its thread and leaves there again.
struct Surroundings {
  uerLSErrorData errors;
  SavedError pending;
};

thread_local std::vector<Surroundings> callers;
/// One for each native that is under way on the thread. Kept, since a new list takes as long as a short native.
thread_local std::vector<CInterfacePtr<IOrvidErrorList>> errorLists;

IOrvidErrorList* errorListForCall() {
  if (errorLists.size() < callers.size()) errorLists.emplace_back();
  auto& list = errorLists[callers.size() - 1];
  if (!list) list = createInstance<IOrvidErrorList>(CLSID_OrvidErrorList);
  return list;
}

/// The calls that came after the gate was closed. They have no surroundings.
thread_local int32_t refusedCalls = 0;

CInterfacePtr<IOrvidErrorInfo> takeFirstError() {
  CInterfacePtr<IOrvidErrorList> collected;
  if (uerIsCollectingErrors() && uerGetCollectedErrors(collected.out())) {
    int32_t count = 0;
    CInterfacePtr<IOrvidErrorInfo> first;
    if (SUCCEEDED(collected->getCount(&count)) && count > 0 &&
        SUCCEEDED(collected->getError(0, nullptr, first.out()))) {
      collected->clear();
      if (pendingErrorCode() == 0) return first;
    }
  }
  CInterfacePtr<IOrvidErrorInfo> pending;
  takePendingErrorInfo(pending.out());
  return pending;
}

bool throwException(JNIEnv* env, IOrvidErrorInfo* error) {
  CXString fullText = moduleString(JavaError::kUnknownFailure);
  CXString file, module, message, parameter;
  int32_t code = 0;
  int32_t systemCode = 0;
  int32_t line = 0;
  if (error) {
    error->setShown();
    error->getErrorCode(&code);
    error->getSystemErrorCode(&systemCode);
    error->getSourceFile(&file);
    error->getSourceLine(&line);
    error->getModuleName(&module);
    error->getMessage(&message);
    error->getMessageParameter(&parameter);
    error->getFullText(&fullText);
  }
  jstring texts[5] = {};
  const CXString* const sources[] = {&fullText, &file, &module, &message, &parameter};
  for (size_t i = 0; i < std::size(texts); ++i) {
    if (!to_jstring(env, *sources[i], &texts[i])) return false;
  }
  const auto exception =
      static_cast<jthrowable>(newJavaObject(env, java::PictaraException::registration, texts[0], code, systemCode,
                                            texts[1], line, texts[2], texts[3], texts[4]));
  return exception && env->Throw(exception) == 0;
}

}  // namespace

bool beginNativeCall() {
  if (!gate().enter()) {
    ++refusedCalls;
    return false;
  }
  initComNative(true);
  Surroundings& found = callers.emplace_back();
  uerGetLSErrorData(&found.errors);
  found.pending = SavedError::take();
  const uerLSErrorData own{.show = uerShow::kKeepPending, .collectedErrors = errorListForCall(), .collectingDepth = 1};
  uerSetLSErrorData(&own);
  return true;
}

bool endNativeCall(bool success, JNIEnv* env) {
  if (refusedCalls > 0) {
    --refusedCalls;
    gate().leave();
    const jclass type = env->FindClass("java/lang/IllegalStateException");
    return type && env->ThrowNew(type, "The program has ended") == 0;
  }
  bool told = true;
  if (!success && !env->ExceptionCheck()) told = throwException(env, takeFirstError());
  uerResetError_func();
  uerSetLSErrorData(&callers.back().errors);
  callers.back().pending.restore();
  callers.pop_back();
  gate().leave();
  return told;
}

bool stopNativeCalls(uint32_t milliseconds) {
  gate().setOpen(false);
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
  while (!gate().isEmpty()) {
    if (std::chrono::steady_clock::now() >= end) return false;
    constexpr uint32_t kPause = 5;
    if (isMainThread()) {
      waitAndRunMainThreadActions(kPause);
    } else {
      std::this_thread::sleep_for(std::chrono::milliseconds(kPause));
    }
  }
  return true;
}

void allowNativeCalls() { gate().setOpen(true); }

bool reportCaught(const std::exception& problem) {
  if (dynamic_cast<const std::bad_alloc*>(&problem)) return reportError(Error::kOutOfMemory);
  return reportError(JavaError::kJavaFailure, std::string_view(problem.what()));
}

bool callNativeInMainThread(const std::function<bool()>& work) {
  uerLSErrorData native;
  uerGetLSErrorData(&native);
  return callInMainThread([&] {
    uerLSErrorData own;
    uerGetLSErrorData(&own);
    uerSetLSErrorData(&native);
    const ScopeGuard restore([&own] { uerSetLSErrorData(&own); });
    try {
      return work();
    } catch (const std::exception& problem) {
      return reportCaught(problem);
    }
  });
}

bool hasCollectedErrors() {
  CInterfacePtr<IOrvidErrorList> errors;
  int32_t count = 0;
  return uerGetCollectedErrors(errors.out()) && SUCCEEDED(errors->getCount(&count)) && count > 0;
}

bool jniConvertJavaExceptionToPictaraError(JNIEnv* env) {
  const jthrowable exception = env->ExceptionOccurred();
  if (!exception) return true;
  env->ExceptionClear();
  const jclass type = env->GetObjectClass(exception);
  jobject text = nullptr;
  for (const char* name : {"getMessage", "toString"}) {
    const jmethodID method = text ? nullptr : env->GetMethodID(type, name, "()Ljava/lang/String;");
    if (method) text = env->CallObjectMethod(exception, method);
    env->ExceptionClear();  // thrown by the exception's own methods
  }
  CXString message;
  to_CXString(env, static_cast<jstring>(text), &message);
  for (const jobject local : {text, static_cast<jobject>(type), static_cast<jobject>(exception)}) {
    env->DeleteLocalRef(local);
  }
  return reportError(JavaError::kJavaFailure, message);
}
