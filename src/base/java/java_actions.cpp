#include "base/java/java_actions.h"

#include <utility>

bool JavaActions::post(std::unique_ptr<CThreadAction> action) {
  const std::scoped_lock guard(mutex_);
  if (closed_) return false;
  actions_.push_back(action.release());
  changed_.notify_one();
  return true;
}

void JavaActions::run() {
  while (CThreadAction* action = waitForNext()) action->doAction();
}

CThreadAction* JavaActions::waitForNext() {
  std::unique_lock guard(mutex_);
  changed_.wait(guard, [this] { return !actions_.empty() || finishing_ || closed_; });
  if (actions_.empty()) return nullptr;
  CThreadAction* action = actions_.front();
  actions_.pop_front();
  return action;
}

void JavaActions::finish() {
  const std::scoped_lock guard(mutex_);
  finishing_ = true;
  changed_.notify_all();
}

void JavaActions::close() {
  std::unique_lock guard(mutex_);
  closed_ = true;
  const std::deque<CThreadAction*> left = std::exchange(actions_, {});
  changed_.notify_all();
  guard.unlock();
  // Outside the lock, as an action may release whatever it holds.
  for (const CThreadAction* action : left) delete action;
}

JavaActions& javaEvents() {
  static JavaActions& instance = *new JavaActions;  // a listener may hang in it beyond the end of the program
  return instance;
}
