// Lets work end early when nobody waits for it any more, deep in code that knows nothing of who has asked for it.
#pragma once

#include <functional>

/// While it lives, its thread works for somebody.
class [[nodiscard]] AskerScope {
 public:
  using IsWaiting = std::function<bool()>;

  /// `isWaiting` is asked often, and must outlive the scope. Null for work that is done to its end, whoever asked.
  explicit AskerScope(const IsWaiting* isWaiting);
  AskerScope(const AskerScope&) = delete;
  AskerScope& operator=(const AskerScope&) = delete;
  ~AskerScope();

  /// Null outside of any scope.
  static const IsWaiting* current();

 private:
  const IsWaiting* const outer_;
};
