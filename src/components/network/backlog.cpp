#include "components/network/backlog.h"

#include "base/error/error.h"

namespace network {
namespace {

using namespace std::chrono_literals;

/// While this much of one connection waits to be handled, its peer is read from only for a reply.
constexpr size_t kBacklogLimit = 64 << 20;
/// A peer that sends this much in place of the reply is cut off. One frame of the largest size is no sign of that.
constexpr size_t kBacklogWithoutReply = 384 << 20;

/// For all connections. It has room for the largest frame, compressed and plain.
constexpr size_t kMemoryLimit = 512 << 20;
constexpr size_t kAlwaysGranted = 256 << 10;
constexpr auto kPatience = 10s;

/// Never destroyed, since threads may outlast the process's static objects.
ByteCount& allConnections() {
  static auto* const count = new ByteCount;
  return *count;
}

}  // namespace

bool Backlog::waitForRoom() {
  const auto mayRead = [this] { return bytes_.value() < kBacklogLimit || expectedReplies_ > 0; };
  return bytes_.waitUntil(kNever, mayRead) && bytes_.value() < kBacklogWithoutReply;
}

bool FrameShare::grow(size_t bytes) {
  if (backlog_->bytes_.value() + bytes <= kAlwaysGranted) {
    allConnections().add(bytes);
  } else if (!allConnections().waitUntil(Clock::now() + kPatience,
                                         [&] { return allConnections().addWithin(bytes, kMemoryLimit); })) {
    return fail(Error::kOutOfMemory);
  }
  backlog_->bytes_.add(bytes);
  bytes_ += bytes;
  return true;
}

void FrameShare::shrink(size_t bytes) {
  if (bytes == 0) return;
  bytes_ -= bytes;
  backlog_->bytes_.remove(bytes);
  allConnections().remove(bytes);
}

}  // namespace network
