#include "access/assets/remote/connector.h"

#include "access/assets/common/asset_error.h"
#include "access/assets/remote/block_coding.h"
#include "access/assets/remote/protocol.h"
#include "base/thread/asker_scope.h"

using namespace assets;

namespace {

constexpr size_t kCachedBlocks = 5;
constexpr size_t kMostPendingReads = 3;
constexpr int32_t kMostPendingWrites = 5;
constexpr std::chrono::milliseconds kAskerCheck{100};

}  // namespace

CConnector::CConnector(uint32_t readBlockSize)
    : readBlockSize_(readBlockSize), encoder_(newTightCodec()), decoder_(newZLibCodec()) {}

void CConnector::setTarget(CInterfacePtr<ITarget> target) {
  const Guard guard(lock_);
  std::swap(target_, target);
}

/// The failure is recorded without the lock, since that may show it.
template <class Condition>
bool CConnector::waitUntil(Guard& guard, Condition condition) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(kRequestTimeoutMs);
  const auto* const isWaiting = AskerScope::current();
  const auto isOver = [&] { return broken_ || condition(); };
  while (!changed_.wait_for(guard, kAskerCheck, isOver)) {
    if (std::chrono::steady_clock::now() >= deadline || (isWaiting && !(*isWaiting)())) break;
  }
  if (!broken_ && condition()) return true;
  broken_ = true;
  guard.unlock();
  return fail(AssetError::kConnectionBroken);
}

bool CConnector::post(int32_t code, IPack* pack) {
  const ErrorSilencer silence;
  if (!target_ || !pack || FAILED(target_->post(code, pack))) broken_ = true;
  return !broken_;
}

bool CConnector::requestBlock(uint32_t position, uint32_t length) {
  pendingReads_.push_back({position, length});
  return post(message::kReadCompressed, packs::record(key::kPosition, position, key::kSize, length));
}

bool CConnector::isOnItsWay(uint32_t position) const {
  return std::ranges::any_of(pendingReads_,
                             [&](const PendingRead& read) { return !read.stale && read.position == position; });
}

std::deque<CConnector::Block>::iterator CConnector::findBlock(uint32_t position) {
  return std::ranges::find(blocks_, position, &Block::position);
}

/// A short last block counts as a whole one, since a write behind it makes it longer.
void CConnector::forget(uint64_t from, uint64_t to) {
  const auto overlaps = [&](uint64_t position) { return position < to && from < position + readBlockSize_; };
  const auto isShort = [&](size_t length) { return length < readBlockSize_; };
  std::erase_if(blocks_, [&](const Block& block) { return overlaps(block.position) || isShort(block.bytes.size()); });
  for (PendingRead& read : pendingReads_) read.stale |= overlaps(read.position) || isShort(read.length);
}

bool CConnector::read(uint32_t position, std::span<uint8_t> block, uint32_t streamSize) {
  Guard guard(lock_);
  const auto hasArrived = [&] { return findBlock(position) != blocks_.end(); };
  const auto hasRoom = [&] { return pendingReads_.size() < kMostPendingReads; };
  if (!hasArrived() && !isOnItsWay(position)) {
    if (!waitUntil(guard, hasRoom)) return false;
    requestBlock(position, static_cast<uint32_t>(block.size()));
  }
  if (!waitUntil(guard, hasArrived)) return false;

  const auto found = findBlock(position);
  if (found->bytes.size() != block.size()) return false;
  std::ranges::copy(found->bytes, block.begin());
  std::rotate(found, found + 1, blocks_.end());

  for (size_t ahead = 1; ahead <= kMostPendingReads && hasRoom(); ++ahead) {
    const uint64_t next = position + ahead * readBlockSize_;
    if (next >= streamSize) break;
    const auto start = static_cast<uint32_t>(next);
    if (findBlock(start) == blocks_.end() && !isOnItsWay(start)) {
      requestBlock(start, std::min(readBlockSize_, streamSize - start));
    }
  }
  return true;
}

bool CConnector::write(uint32_t position, std::span<const uint8_t> bytes) {
  const auto request = packs::record(key::kPosition, position, key::kSize, static_cast<uint32_t>(bytes.size()));
  if (!request || !putCompressed(request, key::kData, bytes, encoder_)) return false;

  Guard guard(lock_);
  if (!waitUntil(guard, [&] { return pendingWrites_ < kMostPendingWrites; })) return false;
  forget(position, position + bytes.size());
  ++pendingWrites_;
  if (post(message::kWriteCompressed, request)) return true;
  guard.unlock();
  return fail(AssetError::kConnectionBroken);
}

bool CConnector::flush() {
  Guard guard(lock_);
  return waitUntil(guard, [&] { return pendingWrites_ == 0; });
}

bool CConnector::setSize(uint32_t size) {
  Guard guard(lock_);
  if (!waitUntil(guard, [&] { return pendingWrites_ == 0 && pendingReads_.empty(); })) return false;
  forget(size, UINT64_MAX);
  const auto target = target_;
  guard.unlock();
  return ask(target, message::kSetSize, packs::record(key::kSize, size)).succeeded;
}

bool CConnector::takeBlock(IPack* answer, bool compressed) {
  uint32_t position = 0;
  uint32_t size = 0;
  if (!packs::read(answer, key::kPosition, &position, key::kSize, &size)) return false;
  const auto pending = std::ranges::find(pendingReads_, position, &PendingRead::position);
  if (pending == pendingReads_.end()) return true;
  const PendingRead asked = *pending;
  pendingReads_.erase(pending);
  if (asked.stale) return true;
  if (size != asked.length) return false;

  std::vector<uint8_t> bytes(size);
  const auto length =
      compressed ? readCompressed(answer, key::kData, bytes, decoder_) : readPlain(answer, key::kData, bytes);
  if (length != size) return false;
  if (blocks_.size() == kCachedBlocks) blocks_.pop_front();
  blocks_.push_back({position, std::move(bytes)});
  return true;
}

HRESULT CConnector::handleMessage(IUserInfo*, int32_t code, IPack* request, ITarget*, IPack**, IMessageSink**) {
  const ErrorSilencer silence;
  const Guard guard(lock_);
  switch (code) {
    case message::kRead:
    case message::kReadCompressed:
      broken_ |= !takeBlock(request, code == message::kReadCompressed);
      break;
    case message::kWrite:
    case message::kWriteCompressed:
      pendingWrites_ = std::max(pendingWrites_ - 1, 0);
      break;
    case message::kTransferFailed:
    case kMessagePeerGone:
      broken_ = true;
      break;
  }
  changed_.notify_all();
  return code == kMessagePeerGone ? kSinkClosed : toResult(!broken_);
}
