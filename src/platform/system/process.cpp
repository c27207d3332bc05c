/*
 * Finds programs, spawns them and makes sure that ended children are collected, so that none stays
 * behind as a zombie. startProgram() and runProgram() both go through spawn(), which resolves the
 * program first and applies SpawnSettings. runProgram() then blocks until the end, while
 * startProgram() waits at most for its patience and hands a child that still runs to
 * collectLater() or to a detached thread. A child must be collected in one place only, because its
 * process number may be reused afterwards.
 */
#include "platform/system/process.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <mutex>
#include <thread>

#include "platform/system/child_process.h"
#include "platform/system/errno_keeper.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"

namespace platform {
namespace {

// Empty parts in the middle are kept, but a separator at the end adds none: "a:b:" gives two
// parts.
std::vector<std::string> split(std::string_view text, char separator) {
  std::vector<std::string> parts;
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find(separator, start), text.size());
    parts.emplace_back(text.substr(start, end - start));
    start = end + 1;
  }
  return parts;
}

// Folders may carry the execute permission too, so they are ruled out separately.
bool isProgram(const std::string& path) { return ::access(path.c_str(), X_OK) == 0 && !isFolder(path); }

/// A child starts with default signals, no input and none of this process's files.
struct SpawnSettings {
  explicit SpawnSettings(bool ownSession) {
    ::posix_spawn_file_actions_init(&files);
    ::posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    ::posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    ::posix_spawnattr_init(&attributes);
    // Blocked and ignored signals would otherwise be inherited through the start.
    sigset_t signals;
    ::sigemptyset(&signals);
    ::posix_spawnattr_setsigmask(&attributes, &signals);
    ::sigfillset(&signals);
    ::posix_spawnattr_setsigdefault(&attributes, &signals);
    ::posix_spawnattr_setflags(&attributes,
                               POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | (ownSession ? POSIX_SPAWN_SETSID : 0));
  }
  SpawnSettings(const SpawnSettings&) = delete;
  ~SpawnSettings() {
    ::posix_spawnattr_destroy(&attributes);
    ::posix_spawn_file_actions_destroy(&files);
  }

  posix_spawn_file_actions_t files;
  posix_spawnattr_t attributes;
};

std::optional<pid_t> spawn(const Arguments& arguments, bool ownSession) {
  const auto program = findProgram(arguments.empty() ? "" : arguments.front());
  if (!program) return std::nullopt;
  const SpawnSettings settings(ownSession);
  pid_t child = 0;
  // posix_spawn returns its error instead of setting `errno`, so it is stored there for the
  // callers.
  errno = ::posix_spawn(&child, program->c_str(), &settings.files, &settings.attributes,
                        argumentVector(arguments).data(), environ);
  if (errno != 0) return std::nullopt;
  return child;
}

/// Programs that have nothing for what they were given need seconds to find that out on a busy computer.
constexpr std::chrono::seconds kLatestFailure{20};

/// The program's exit status, if it ends in time.
std::optional<int> endWithin(std::chrono::milliseconds patience, pid_t child) {
  const auto deadline = Clock::now() + patience;
  // A process descriptor becomes readable when the process ends, which lets poll wait for the end
  // with a time limit.
  const File end(static_cast<int>(::syscall(SYS_pidfd_open, child, 0)));
  pollfd waiting{end.descriptor(), POLLIN, 0};
  // The remaining time is computed anew after each interruption, so signals don't prolong the
  // wait.
  retryInterrupted([&] { return ::poll(&waiting, 1, millisecondsUntil(deadline)); });
  int status = 0;
  // This decides, not poll's answer: 0 means that the child still runs. On success the child is
  // collected, and its number must not be used again.
  if (::waitpid(child, &status, WNOHANG) != child) return std::nullopt;
  return exitStatus(status);
}

/// Nobody waits for started programs, so each start collects those that have ended.
void collectLater(pid_t child) {
  static std::mutex mutex;
  // A thread may still come here while the process ends.
  static auto& children = *new std::vector<pid_t>;
  const std::scoped_lock guard(mutex);
  // Drops those collected just now and those that waitpid no longer knows (-1); 0 means still
  // running.
  std::erase_if(children, [](pid_t earlier) { return ::waitpid(earlier, nullptr, WNOHANG) != 0; });
  children.push_back(child);
}

}  // namespace

std::optional<std::string> findProgram(const std::string& name) {
  if (name.find('/') != std::string::npos) {
    if (isProgram(name)) return name;
  } else if (!name.empty()) {
    const char* searchPath = std::getenv("PATH");
    for (const std::string& folder : split(searchPath ? searchPath : "/usr/bin:/bin", ':')) {
      std::string path = joinPath(folder, name);
      // An empty entry in PATH would mean the current folder, and is passed over.
      if (!folder.empty() && isProgram(path)) return path;
    }
  }
  errno = ENOENT;
  return std::nullopt;
}

bool startProgram(const Arguments& arguments, std::chrono::milliseconds patience, std::function<void()> whenFailed) {
  const auto child = spawn(arguments, true);
  if (!child) return false;
  // An end with status 0 within the patience counts as a successful start. Either way the child is
  // already collected here.
  if (const auto status = patience.count() > 0 ? endWithin(patience, *child) : std::nullopt) {
    if (*status != 0) errno = EOPNOTSUPP;
    return *status == 0;
  }
  if (!whenFailed) {
    collectLater(*child);
    return true;
  }
  // The thread takes copies, since it outlasts this call.
  std::thread([child = *child, whenFailed = std::move(whenFailed)] {
    const auto status = endWithin(kLatestFailure, child);
    if (!status) return collectLater(child);
    if (*status != 0) whenFailed();
  }).detach();
  return true;
}

// Stays in the session of this process, unlike started programs, and so keeps its terminal's
// signals.
std::optional<int> runProgram(const Arguments& arguments) {
  const auto child = spawn(arguments, false);
  int status = 0;
  if (!child || retryInterrupted([&] { return ::waitpid(*child, &status, 0); }) < 0) return std::nullopt;
  return exitStatus(status);
}

// The kernel ends each argument with a zero, so the last one leaves no empty part.
Arguments processArguments() { return split(readFile("/proc/self/cmdline").value_or(""), '\0'); }

}  // namespace platform
