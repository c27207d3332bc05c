// Helpers for code that tells its reason for failing through `errno`.
#pragma once

#include <cerrno>

namespace platform {

/// Keeps clean-up from overwriting the reason of the failure that led to it.
class ErrnoKeeper {
 public:
  ErrnoKeeper() = default;
  ErrnoKeeper(const ErrnoKeeper&) = delete;
  ErrnoKeeper& operator=(const ErrnoKeeper&) = delete;
  ~ErrnoKeeper() { errno = saved_; }

 private:
  int saved_ = errno;
};

/// Always false.
inline bool failWith(int reason) {
  errno = reason;
  return false;
}

/// Repeats a system call that a signal interrupted.
template <typename Call>
auto retryInterrupted(Call call) {
  auto result = call();
  while (result < 0 && errno == EINTR) result = call();
  return result;
}

}  // namespace platform
