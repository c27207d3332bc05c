/*
 * Counts the bytes that large pictures hold at once, and lets a thread wait until its own fit.
 */
#include "platform/media/importers/decoding_room.h"

#include <condition_variable>
#include <mutex>

namespace media {
namespace {

constexpr uint64_t kSmallPicture = 16 << 20;
constexpr uint64_t kWholeRoom = 512 << 20;

std::mutex g_lock;
std::condition_variable g_hasLeft;
uint64_t g_taken = 0;

}  // namespace

DecodingRoom::DecodingRoom(uint64_t bytes) : bytes_(bytes < kSmallPicture ? 0 : bytes) {
  if (bytes_ == 0) return;
  std::unique_lock guard(g_lock);
  // With 400 MiB taken, 200 more have to wait; a picture of 600 passes once nothing is taken.
  g_hasLeft.wait(guard, [this] { return g_taken == 0 || g_taken + bytes_ <= kWholeRoom; });
  g_taken += bytes_;
}

DecodingRoom::~DecodingRoom() {
  if (bytes_ == 0) return;
  {
    const std::scoped_lock guard(g_lock);
    g_taken -= bytes_;
  }
  g_hasLeft.notify_all();
}

}  // namespace media
