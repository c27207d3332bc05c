// Lets writers in while something is read that takes long.
#pragma once

#include <chrono>
#include <functional>

#include "platform/com/interface_ptr.h"

struct IPhysicalFile;

namespace storage {

/// While one lives, its thread may let go of the container between two portions of its work. Who has begun to read
/// around it without saying so here keeps the access. One can be inside another, for a part of the same work.
class [[nodiscard]] GivingWay {
 public:
  /// `accesses` is how many times the thread has begun to read for this, at least those since the outer one.
  /// `prepare` runs before the access is let go for the first time, and `isReady` whenever it is there again: if it
  /// fails, so does the work.
  GivingWay(IPhysicalFile* file, int32_t accesses, std::function<bool()> isReady, std::function<void()> prepare = {});
  GivingWay(const GivingWay&) = delete;
  GivingWay& operator=(const GivingWay&) = delete;
  ~GivingWay();

  /// To be called where nothing is at hand that a change would make wrong, such as a position in an index. Returns with
  /// the access that there was.
  static void toWriters();
  /// Whether that would let somebody in.
  static bool isDue();

 private:
  using Clock = std::chrono::steady_clock;

  static thread_local GivingWay* current_;

  GivingWay* const outer_;
  const CInterfacePtr<IPhysicalFile> file_;
  const int32_t accesses_;  ///< With those of the outer ones.
  const std::function<bool()> isReady_;
  std::function<void()> prepare_;
  Clock::time_point readsSince_;
};

}  // namespace storage
