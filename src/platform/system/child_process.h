// What the ways of starting a program share.
#pragma once

#include <sys/wait.h>

#include <algorithm>

#include "platform/system/process.h"

namespace platform {

using Clock = std::chrono::steady_clock;

/// For poll.
inline int millisecondsUntil(Clock::time_point deadline) {
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
  return static_cast<int>(std::clamp<int64_t>(left, 0, INT32_MAX));
}

/// As the system calls want it: it ends with a null pointer, and points into `arguments`.
inline std::vector<char*> argumentVector(const Arguments& arguments) {
  std::vector<char*> vector;
  for (const std::string& argument : arguments) vector.push_back(const_cast<char*>(argument.c_str()));
  vector.push_back(nullptr);
  return vector;
}

/// 128 + signal for a program that was killed.
inline int exitStatus(int waitStatus) {
  constexpr int kKilledBase = 128;
  return WIFEXITED(waitStatus) ? WEXITSTATUS(waitStatus) : kKilledBase + WTERMSIG(waitStatus);
}

}  // namespace platform
