// Starting other programs, always by argument vector and never through a shell. The first
// argument is the program, looked up in PATH when it has no slash. Safe to call from any thread.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform {

using Arguments = std::vector<std::string>;

/// The program's path, when it is there and may be run.
std::optional<std::string> findProgram(const std::string& name);

/// Starts the program without waiting. It may outlive this process.
bool startProgram(const Arguments& arguments);

/// Runs the program to its end. Answers its exit status (128 + signal when it was killed), or
/// nothing when it could not be started.
std::optional<int> runProgram(const Arguments& arguments);

/// The arguments that this process was started with.
Arguments processArguments();

}  // namespace platform
