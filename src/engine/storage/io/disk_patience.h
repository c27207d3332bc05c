// A disk that fails for a moment, as a network drive that sleeps. Readers get its failures at once. But where a step
// that is broken off would cost everything that has not been saved, reading waits some seconds for the disk.
#pragma once

#include <chrono>
#include <thread>

#include "engine/storage/io/storage_error.h"

namespace storage {

/// While one lives, the thread is in such a step.
class DiskPatience {
 public:
  DiskPatience() { ++depth_; }
  DiskPatience(const DiskPatience&) = delete;
  DiskPatience& operator=(const DiskPatience&) = delete;
  ~DiskPatience() { --depth_; }

  template <typename Read>
  static void read(Read read) {
    using std::chrono::milliseconds;
    constexpr milliseconds kPauses[] = {milliseconds(0), milliseconds(100), milliseconds(400), milliseconds(1000),
                                        milliseconds(2000)};
    if (depth_ == 0) return read();
    for (const milliseconds pause : kPauses) {
      try {
        return read();
      } catch (const StorageError& error) {
        if (error.fault() != Fault::kReadFailed) throw;
      }
      std::this_thread::sleep_for(pause);
    }
    read();
  }

 private:
  static inline thread_local int depth_ = 0;
};

}  // namespace storage
