// Starting other programs, always by argument vector and never through a shell. The first
// argument is the program, looked up in PATH when it has no slash. Safe to call from any thread.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

class File;

using Arguments = std::vector<std::string>;

/// The program's path, when it is there and may be run.
std::optional<std::string> findProgram(const std::string& name);

/// Starts the program without waiting for its end. It may outlive this process. One that fails within `patience` counts
/// as not started, and EOPNOTSUPP is the reason in `errno`. One that fails soon after that has `whenFailed` called, on
/// a thread of its own.
bool startProgram(const Arguments& arguments, std::chrono::milliseconds patience = {},
                  std::function<void()> whenFailed = {});

/// Runs the program to its end. Answers its exit status (128 + signal when it was killed), or
/// nothing when it could not be started.
std::optional<int> runProgram(const Arguments& arguments);

struct ProgramLimits {
  std::chrono::milliseconds time = std::chrono::seconds(10);
  /// Address space of each of its processes, in bytes.
  uint64_t memory = uint64_t{2} << 30;
  /// Of the standard output, in bytes.
  size_t output = size_t{64} << 20;
};

struct ProgramOutput {
  int status = 0;  ///< As `runProgram` answers it.
  std::string output;
  std::string messages;  ///< The beginning of its standard error.
};

/// Runs the program for what it writes, with `input` as its standard input. Nothing, with the reason in `errno`, when
/// it could not be started, took too long (ETIMEDOUT) or wrote too much (EFBIG). Whatever it has started itself ends
/// with it, and all of it ends with this process, even when that crashes.
std::optional<ProgramOutput> runForOutput(const Arguments& arguments, const ProgramLimits& limits = {},
                                          std::string_view input = {});
/// The same with a file, which a program that wants a path finds at `kInputPath`.
std::optional<ProgramOutput> runForOutput(const Arguments& arguments, const ProgramLimits& limits, const File& input);
inline constexpr char kInputPath[] = "/proc/self/fd/0";

/// The arguments that this process was started with.
Arguments processArguments();

}  // namespace platform
