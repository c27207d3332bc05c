// A program that is run for its output, and that neither outlives its limits nor this process.
#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <csignal>

#include "platform/system/child_process.h"
#include "platform/system/errno_keeper.h"
#include "platform/system/file.h"

namespace platform {
namespace {

using Clock = std::chrono::steady_clock;

constexpr size_t kMostMessages = 64 << 10;

struct Pipe {
  Pipe() {
    int ends[2] = {-1, -1};
    if (::pipe2(ends, O_CLOEXEC) != 0) return;
    reader = File(ends[0]);
    writer = File(ends[1]);
  }

  File reader;
  File writer;
};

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

/// A started program. Whatever is left of its group ends with this object.
class Program {
 public:
  explicit Program(pid_t id) : id_(id), end_(static_cast<int>(::syscall(SYS_pidfd_open, id, 0))) {}
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;
  ~Program() { finish(); }

  /// Becomes readable when the program has ended.
  int end() const { return end_.descriptor(); }

  int finish() {
    const ErrnoKeeper keeper;
    // Before the program is collected, so that its number is not taken by another.
    if (id_ > 0) ::kill(-id_, SIGKILL);
    if (id_ > 0) retryInterrupted([this] { return ::waitpid(id_, &status_, 0); });
    id_ = 0;
    return status_;
  }

 private:
  pid_t id_;
  int status_ = 0;
  const File end_;
};

/// A file without a name, so that the program may also seek in its input.
File inputFile(std::string_view input) {
  File file(::memfd_create("input", MFD_CLOEXEC));
  return file && file.write(input) && file.seek(0) ? std::move(file) : File();
}

/// One of the program's outputs.
struct Sink {
  File pipe;
  std::string& text;
  size_t limit;
  bool isCut = false;

  void receive() {
    std::array<char, 64 << 10> block;
    const ssize_t count = retryInterrupted([&] { return ::read(pipe.descriptor(), block.data(), block.size()); });
    if (count <= 0) {
      pipe = {};
      return;
    }
    const size_t kept = std::min<size_t>(count, limit - text.size());
    text.append(block.data(), kept);
    isCut |= kept < static_cast<size_t>(count);
  }
};

int millisecondsUntil(Clock::time_point deadline) {
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
  return static_cast<int>(std::clamp<int64_t>(left, 0, INT32_MAX));
}

/// Until the program has ended and its output is read. What it has started may live on and hold the pipes open.
bool collect(const Program& program, Sink& output, Sink& messages, Clock::time_point deadline) {
  for (bool hasEnded = false;;) {
    // A closed pipe has the descriptor -1, which poll passes over.
    pollfd events[] = {{output.pipe.descriptor(), POLLIN, 0},
                       {messages.pipe.descriptor(), POLLIN, 0},
                       {hasEnded ? -1 : program.end(), POLLIN, 0}};
    const int ready =
        retryInterrupted([&] { return ::poll(events, std::size(events), hasEnded ? 0 : millisecondsUntil(deadline)); });
    if (ready < 0) return false;
    if (ready == 0) return hasEnded || failWith(ETIMEDOUT);
    if (events[0].revents != 0) output.receive();
    if (events[1].revents != 0) messages.receive();
    if (output.isCut) return failWith(EFBIG);
    hasEnded |= events[2].revents != 0;
  }
}

}  // namespace

std::optional<ProgramOutput> runForOutput(const Arguments& arguments, const ProgramLimits& limits,
                                          std::string_view input) {
  const auto program = findProgram(arguments.empty() ? "" : arguments.front());
  const File stdinFile = inputFile(input);
  Pipe output;
  Pipe messages;
  Pipe lifeline;
  if (!program || !stdinFile || !output.writer || !messages.writer || !lifeline.writer) return std::nullopt;

  const auto vector = argumentVector(arguments);
  const auto deadline = Clock::now() + limits.time;
  Launch launch{
      program->c_str(),
      vector.data(),
      {stdinFile.descriptor(), output.writer.descriptor(), messages.writer.descriptor(), lifeline.reader.descriptor()},
      limits.memory};
  const pid_t child = launchProgram(launch);
  if (child < 0) return std::nullopt;
  Program running(child);
  output.writer = {};
  messages.writer = {};

  ProgramOutput result;
  Sink outputSink{std::move(output.reader), result.output, limits.output};
  Sink messageSink{std::move(messages.reader), result.messages, kMostMessages};
  if (!collect(running, outputSink, messageSink, deadline)) return std::nullopt;
  result.status = exitStatus(running.finish());
  return result;
}

}  // namespace platform
