// Lets a long operation be cancelled while it is inside code that knows nothing of it, such as a plug-in.
#pragma once

#include <stop_token>

/// While it lives, `currentCancelToken` answers its token on this thread.
class [[nodiscard]] CancelScope {
 public:
  explicit CancelScope(std::stop_token token);
  CancelScope(const CancelScope&) = delete;
  CancelScope& operator=(const CancelScope&) = delete;
  ~CancelScope();

 private:
  std::stop_token outer_;
};

/// For whatever takes longer than a second. Never set outside of a scope. It says nothing of the thread's own end: see
/// `CZthThread::currentStopToken`.
std::stop_token currentCancelToken();
