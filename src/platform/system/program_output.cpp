// A program that is run for its output, and that neither outlives its limits nor this process.
#include <poll.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>

#include "platform/system/child_process.h"
#include "platform/system/errno_keeper.h"
#include "platform/system/launched_program.h"

namespace platform {
namespace {

constexpr size_t kMostMessages = 64 << 10;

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

/// Until the program has ended and its output is read. What it has started may live on and hold the pipes open.
bool collect(const LaunchedProgram& program, Sink& output, Sink& messages, Clock::time_point deadline) {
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
  return runForOutput(arguments, limits, inputFile(input));
}

std::optional<ProgramOutput> runForOutput(const Arguments& arguments, const ProgramLimits& limits, const File& input) {
  Pipe output;
  Pipe messages;
  if (!input || !output.writer || !messages.writer) return std::nullopt;

  const auto deadline = Clock::now() + limits.time;
  LaunchedProgram running(arguments, {input.descriptor(), output.writer.descriptor(), messages.writer.descriptor()},
                          limits.memory);
  if (!running) return std::nullopt;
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
