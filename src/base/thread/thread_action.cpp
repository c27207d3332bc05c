#include "base/thread/thread_action.h"

#include <memory>

#include "base/thread/main_thread_queue.h"

namespace {

class FunctionAction final : public CThreadAction {
 public:
  FunctionAction(std::function<bool()> work, bool waitFinished) : CThreadAction(waitFinished), work_(std::move(work)) {}

  bool run() override { return work_(); }

 private:
  std::function<bool()> work_;
};

}  // namespace

bool CThreadAction::doAction() {
  MainThreadQueue& queue = MainThreadQueue::instance();
  if (queue.menuLoopActive && !isMainThread()) uerSetShow_func(uerShow::kKeepPending);

  // An error that the running thread had before is not this action's. Its user has yet to be told of it.
  bool succeeded = false;
  const SavedError error = SavedError::of([&] { succeeded = run(); });
  if (!succeeded) error_ = error;
  succeeded_ = succeeded;

  if (autoDelete_) {
    delete this;
  } else {
    queue.finish(this);
  }
  return succeeded;
}

bool CThreadAction::executeInMainThreadInternal() {
  if (!waitFinished_) return MainThreadQueue::instance().post(this);
  if (isMainThread()) {
    doAction();
  } else {
    if (!MainThreadQueue::instance().post(this)) return false;
    waitFinished();
  }
  return takeResult();
}

void CThreadAction::waitFinished() {
  if (isMainThread()) {
    MainThreadQueue::instance().waitInMainThread(this);
  } else {
    MainThreadQueue::instance().waitInWorker(this);
  }
}

bool CThreadAction::takeResult() {
  error_.restore();
  return succeeded_;
}

bool CThreadAction::isDispatchEventRunning() { return MainThreadQueue::instance().isDispatching(); }

bool callInMainThread(std::function<bool()> work) {
  return FunctionAction(std::move(work), true).executeInMainThreadInternal();
}

bool postToMainThread(std::function<void()> work) {
  auto run = [work = std::move(work)] {
    work();
    return true;
  };
  auto action = std::make_unique<FunctionAction>(std::move(run), false);
  if (!action->executeInMainThreadInternal()) return false;
  static_cast<void>(action.release());
  return true;
}
