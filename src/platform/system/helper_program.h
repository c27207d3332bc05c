// A program that stays: it answers each line that it gets with one line, until it is no longer needed.
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/launched_program.h"

namespace platform {

/// One thread uses it at a time. What the program has started itself ends with it, and all of it with this process.
class HelperProgram {
 public:
  /// `memory` limits the address space of each of its processes, in bytes.
  HelperProgram(const Arguments& arguments, uint64_t memory) : HelperProgram(arguments, memory, Ends()) {}

  explicit operator bool() const { return static_cast<bool>(program_); }

  /// The line must not hold a line break. Nothing, with the reason in `errno`, when the program has ended (EPIPE) or
  /// takes longer than the limit (ETIMEDOUT). It is then of no further use.
  std::optional<std::string> ask(std::string_view line, std::chrono::milliseconds limit);

 private:
  /// Of a connection that serves the program as its standard input and output.
  struct Ends {
    Ends();

    File ours;
    File theirs;
  };

  HelperProgram(const Arguments& arguments, uint64_t memory, Ends ends);

  File connection_;
  LaunchedProgram program_;
  std::string received_;
};

}  // namespace platform
