// For a thread that makes many changes in a row to a container which saves at once: they are saved together, with the
// thread's next write access after them.
#pragma once

#include <utility>

struct IPhysicalFile;

namespace storage {

/// While one lives, the thread's changes may wait. Those of other threads are saved as always, and these with them.
class SavingLater {
 public:
  explicit SavingLater(const IPhysicalFile* file) : outer_(std::exchange(current_, file)) {}
  SavingLater(const SavingLater&) = delete;
  SavingLater& operator=(const SavingLater&) = delete;
  ~SavingLater() { current_ = outer_; }

  static bool isUnderWay(const IPhysicalFile* file) { return current_ == file; }

 private:
  static inline thread_local const IPhysicalFile* current_ = nullptr;

  const IPhysicalFile* const outer_;
};

}  // namespace storage
