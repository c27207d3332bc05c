#include "apps/folionix/java/call_plx.h"

#include <optional>

#include "apps/folionix/java/java_texts.h"
#include "base/java/java_event.h"
#include "base/java/java_frame.h"
#include "base/java/java_objects.h"
#include "base/resources/module_resources.h"
#include "java/api.h"

namespace {

struct Answer {
  CXString result;
  CXString errorText;
};

/// Never empty, as that would mean success: an exception without a message gives its name.
CXString takeExceptionText(JNIEnv* env) {
  const jthrowable exception = env->ExceptionOccurred();
  env->ExceptionDescribe();
  env->ExceptionClear();
  CXString text;
  for (const char* name : {"getMessage", "toString"}) {
    const jmethodID method = env->GetMethodID(env->GetObjectClass(exception), name, "()Ljava/lang/String;");
    const auto string = static_cast<jstring>(env->CallObjectMethod(exception, method));
    if (env->ExceptionCheck()) {
      env->ExceptionClear();
    } else if (to_CXString(env, string, &text) && !text.isEmpty()) {
      return text;
    }
  }
  return moduleString(JavaText::kNoAnswer);
}

Answer ask(const CXString& plugInClass, const CXString& command) {
  const JavaFrame frame;
  JNIEnv* const env = frame.env();
  const CJNIClassRegistration& manager = java::PLXManager::registration;
  const jmethodID method = manager.getMethod(java::PLXManager::callPLX);
  jstring className = nullptr;
  jstring text = nullptr;
  if (!env || !method) return {.errorText = moduleString(JavaText::kNoAnswer)};
  Answer answer;
  if (to_jstring(env, plugInClass, &className) && to_jstring(env, command, &text)) {
    text = static_cast<jstring>(env->CallStaticObjectMethod(manager.getClass(), method, className, text));
    if (!env->ExceptionCheck() && to_CXString(env, text, &answer.result)) return answer;
  }
  answer.errorText = env->ExceptionCheck() ? takeExceptionText(env) : moduleString(JavaText::kNoAnswer);
  return answer;
}

}  // namespace

/// What a caller waits for. The plug-in and the caller share it, as either may be done with it first.
class CCallPLXThread::Call final : public CThreadAction {
 public:
  Call() : CThreadAction(/*waitFinished=*/true) {}
  bool run() override { return answer_.has_value(); }

  /// Ends the wait. Only the first time counts.
  void finish(std::optional<Answer> answer) {
    if (finished_.exchange(true)) return;
    answer_ = std::move(answer);
    doAction();
  }
  /// After the wait.
  const std::optional<Answer>& answer() const { return answer_; }

 private:
  std::atomic<bool> finished_ = false;
  std::optional<Answer> answer_;
};

bool CCallPLXThread::CallPLX(const CXString& plugInClass, const CXString& command, CXString* result,
                             CXString* errorText) {
  const auto call = std::make_shared<Call>();
  {
    const std::scoped_lock guard(lock_);
    waiting_.push_back(call);
  }
  const bool posted =
      actions_.post(newJavaEvent([call, plugInClass, command] { call->finish(ask(plugInClass, command)); }));
  if (posted) call->waitFinished();
  {
    const std::scoped_lock guard(lock_);
    std::erase(waiting_, call);
  }
  if (!posted || !call->answer()) return false;
  if (call->answer()->errorText.isEmpty()) {
    *result = call->answer()->result;
  } else {
    *errorText = call->answer()->errorText;
  }
  return true;
}

void CCallPLXThread::ReleaseCallers() {
  std::unique_lock guard(lock_);
  const std::vector<std::shared_ptr<Call>> waiting = waiting_;
  guard.unlock();
  for (const auto& call : waiting) call->finish({});
}

void CCallPLXThread::Close() {
  actions_.close();
  ReleaseCallers();
}
