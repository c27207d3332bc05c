// A program that runs beside this process, with files of the caller's choice, and that cannot outlive it.
#pragma once

#include <sys/types.h>

#include <array>

#include "platform/system/file.h"
#include "platform/system/process.h"

namespace platform {

struct Pipe {
  Pipe();

  File reader;
  File writer;
};

/// Whatever is left of the program's group ends with this object, and also with this process, even when that crashes.
class LaunchedProgram {
 public:
  /// The files become its descriptors 0, 1 and 2. `memory` limits the address space of each of its processes. Look at
  /// `operator bool`; a failure leaves its reason in `errno`.
  LaunchedProgram(const Arguments& arguments, const std::array<int, 3>& files, uint64_t memory);
  LaunchedProgram(const LaunchedProgram&) = delete;
  LaunchedProgram& operator=(const LaunchedProgram&) = delete;
  ~LaunchedProgram() { finish(); }

  explicit operator bool() const { return id_ > 0; }
  /// Becomes readable when the program has ended.
  int end() const { return end_.descriptor(); }
  /// Kills what still runs. Answers the status as the system gives it.
  int finish();

 private:
  const Pipe lifeline_;
  pid_t id_ = -1;
  int status_ = 0;
  File end_;
};

}  // namespace platform
