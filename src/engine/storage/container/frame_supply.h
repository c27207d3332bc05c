// Memory for the frames of a cache. A large catalog that has just been opened fills thousands of frames, and a page
// fault for each costs more than reading its block, so they come in huge pages. Safe to call from any thread.
#pragma once

#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace storage {

struct CacheFrame;

class FrameSupply {
 public:
  /// The frame lives as long as the supply.
  CacheFrame* newFrame();

 private:
  struct Free {
    void operator()(CacheFrame* frames) const;
  };

  std::span<CacheFrame> allocate();

  std::mutex lock_;
  std::vector<std::unique_ptr<CacheFrame, Free>> allocations_;
  std::span<CacheFrame> unused_;
};

}  // namespace storage
