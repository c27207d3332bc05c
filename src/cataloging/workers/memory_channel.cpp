#include "cataloging/workers/memory_channel.h"

#include <algorithm>
#include <array>

#include "cataloging/assets/asset_error.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr CMemoryChannel::Timeout kWatchInterval = 50ms;
constexpr CMemoryChannel::Timeout kRestingWatchInterval = 1s;
constexpr size_t kCapacity = 2040;

enum class State : uint32_t { kEmpty = 0, kDataPresent = 1, kAllTaken = 2 };

}  // namespace

struct CMemoryChannel::Block {
  State state;
  uint32_t count;
  std::array<uint8_t, kCapacity> data;

  size_t waiting() const { return std::min<size_t>(count, kCapacity); }
};

bool CMemoryChannel::initialize(PeerWatch peerIsAlive) {
  peerIsAlive_ = std::move(peerIsAlive);
  return mutex_.initialize() && memory_.initialize(sizeof(Block));
}

bool CMemoryChannel::initialize(int32_t mutexKey, int32_t memoryKey, PeerWatch peerIsAlive) {
  peerIsAlive_ = std::move(peerIsAlive);
  return mutex_.initialize(mutexKey) && memory_.initialize(memoryKey, sizeof(Block));
}

void CMemoryChannel::close() {
  memory_.close();
  mutex_.close();
}

bool CMemoryChannel::listen(Timeout timeout) { return write(std::array<uint8_t, 1>{}, timeout); }

bool CMemoryChannel::connect(Timeout timeout) {
  std::array<uint8_t, 1> greeting{};
  return read(greeting, timeout);
}

CMemoryChannel::Outcome CMemoryChannel::transfer(Timeout timeout, Timeout watchInterval,
                                                 const std::function<Step(Block&)>& step) {
  auto* const block = static_cast<Block*>(memory_.view());
  if (!block) return Outcome::kPeerGone;
  auto deadline = Clock::now() + timeout;
  bool peerGone = false;
  while (true) {
    const uint32_t seen = mutex_.changeCount();
    if (!mutex_.lock(timeout)) return Outcome::kPeerGone;
    const Step result = step(*block);
    mutex_.unlock();
    if (result != Step::kWaiting) {
      mutex_.announceChange();
      if (result == Step::kDone) return Outcome::kDone;
      deadline = Clock::now() + timeout;
      continue;
    }
    if (peerGone) return Outcome::kPeerGone;
    const auto left = std::chrono::ceil<Timeout>(deadline - Clock::now());
    if (left <= 0ms) return Outcome::kTimedOut;
    mutex_.waitForChange(seen, std::min(left, watchInterval));
    // One more look follows, as the peer may have done its part just before it ended.
    peerGone = mutex_.changeCount() == seen && !peerIsAlive_();
  }
}

bool CMemoryChannel::write(std::span<const uint8_t> bytes, Timeout timeout) {
  if (!usable_) return fail(AssetError::kChannelTimedOut);
  if (bytes.empty()) return true;
  bool inTransit = false;
  const Outcome outcome = transfer(timeout, kWatchInterval, [&](Block& block) {
    if (block.state == State::kEmpty && !inTransit) {
      const size_t count = std::min(bytes.size(), kCapacity);
      std::copy_n(bytes.begin(), count, block.data.begin());
      bytes = bytes.subspan(count);
      block.count = static_cast<uint32_t>(count);
      block.state = State::kDataPresent;
      inTransit = true;
      return Step::kProgressed;
    }
    if (block.state != State::kAllTaken || !inTransit) return Step::kWaiting;
    block.state = State::kEmpty;
    inTransit = false;
    return bytes.empty() ? Step::kDone : Step::kProgressed;
  });
  if (outcome != Outcome::kTimedOut) return outcome == Outcome::kDone;
  usable_ = false;
  return fail(AssetError::kChannelTimedOut);
}

bool CMemoryChannel::read(std::span<uint8_t> bytes, Timeout timeout) {
  if (bytes.empty()) return true;
  const Outcome outcome = transfer(timeout, kWatchInterval, [&](Block& block) {
    const size_t waiting = block.waiting();
    if (block.state != State::kDataPresent || waiting == 0) return Step::kWaiting;
    const size_t count = std::min(bytes.size(), waiting);
    const auto begin = block.data.begin();
    std::copy_n(begin, count, bytes.begin());
    // What has been taken is wiped, since passwords pass through here.
    std::fill(std::copy(begin + count, begin + waiting, begin), begin + waiting, 0);
    bytes = bytes.subspan(count);
    block.count = static_cast<uint32_t>(waiting - count);
    if (block.count == 0) block.state = State::kAllTaken;
    return bytes.empty() ? Step::kDone : Step::kProgressed;
  });
  if (outcome == Outcome::kTimedOut) return fail(AssetError::kChannelTimedOut);
  return outcome == Outcome::kDone;
}

bool CMemoryChannel::waitForData() {
  const auto look = [](Block& block) { return block.state == State::kDataPresent ? Step::kDone : Step::kWaiting; };
  Outcome outcome = transfer(1s, kWatchInterval, look);
  while (outcome == Outcome::kTimedOut) outcome = transfer(1h, kRestingWatchInterval, look);
  return outcome == Outcome::kDone;
}
