#include "platform/system/launched_program.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <csignal>

#include "platform/system/child_process.h"
#include "platform/system/errno_keeper.h"

namespace platform {
namespace {

struct Launch {
  const char* program;
  char* const* arguments;
  /// What the program gets as its descriptors 0, 1, 2 and 3. The last is the end of a pipe that nobody writes to.
  std::array<int, 4> files;
  rlim_t memory;
  volatile int failure = 0;
};

/// When this process ends, however it does, the kernel closes the other end of the lifeline, and that sends this
/// signal to the program's whole group.
bool tieGroupTo(int lifeline) {
  return ::fcntl(lifeline, F_SETOWN, -::getpid()) == 0 && ::fcntl(lifeline, F_SETSIG, SIGKILL) == 0 &&
         ::fcntl(lifeline, F_SETFL, O_ASYNC) == 0;
}

bool placeFiles(std::array<int, 4> files) {
  constexpr int kOutOfTheWay = 10;
  for (int& file : files) {
    file = ::fcntl(file, F_DUPFD, kOutOfTheWay);
    if (file < 0) return false;
  }
  for (int target = 0; target < std::ssize(files); ++target) {
    if (::dup2(files[target], target) < 0) return false;
  }
  return ::close_range(std::ssize(files), ~0U, 0) == 0;
}

/// Runs in the child, which still shares the memory of the waiting parent: it makes system calls and nothing else.
[[noreturn]] void becomeProgram(Launch& launch) {
  struct sigaction standard {};
  for (int signal = 1; signal < NSIG; ++signal) ::sigaction(signal, &standard, nullptr);
  sigset_t none;
  ::sigemptyset(&none);
  ::sigprocmask(SIG_SETMASK, &none, nullptr);

  const rlimit memory{launch.memory, launch.memory};
  const rlimit noCore{0, 0};
  if (::setsid() >= 0 && tieGroupTo(launch.files.back()) && placeFiles(launch.files) &&
      ::setrlimit(RLIMIT_AS, &memory) == 0 && ::setrlimit(RLIMIT_CORE, &noCore) == 0) {
    ::execv(launch.program, launch.arguments);
  }
  launch.failure = errno;
  ::_exit(1);
}

/// Unlike posix_spawn this can limit the program before it starts; unlike fork it copies nothing.
pid_t launchProgram(Launch& launch) {
  sigset_t all;
  sigset_t before;
  ::sigfillset(&all);
  ::pthread_sigmask(SIG_SETMASK, &all, &before);
  const pid_t child = ::vfork();
  if (child == 0) becomeProgram(launch);
  const int reason = child < 0 ? errno : launch.failure;
  ::pthread_sigmask(SIG_SETMASK, &before, nullptr);
  if (child > 0 && reason != 0) ::waitpid(child, nullptr, 0);
  errno = reason;
  return reason == 0 ? child : -1;
}

}  // namespace

Pipe::Pipe() {
  int ends[2] = {-1, -1};
  if (::pipe2(ends, O_CLOEXEC) != 0) return;
  reader = File(ends[0]);
  writer = File(ends[1]);
}

LaunchedProgram::LaunchedProgram(const Arguments& arguments, const std::array<int, 3>& files, uint64_t memory) {
  const auto program = findProgram(arguments.empty() ? "" : arguments.front());
  if (!program || !lifeline_.writer) return;
  const auto vector = argumentVector(arguments);
  Launch launch{program->c_str(), vector.data(), {files[0], files[1], files[2], lifeline_.reader.descriptor()}, memory};
  id_ = launchProgram(launch);
  if (id_ > 0) end_ = File(static_cast<int>(::syscall(SYS_pidfd_open, id_, 0)));
}

int LaunchedProgram::finish() {
  const ErrnoKeeper keeper;
  // Before the program is collected, so that its number is not taken by another.
  if (id_ > 0) ::kill(-id_, SIGKILL);
  if (id_ > 0) retryInterrupted([this] { return ::waitpid(id_, &status_, 0); });
  id_ = 0;
  return status_;
}

}  // namespace platform
