#include "components/network/channel.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <climits>
#include <cstring>

#include "base/bytes/byte_order.h"
#include "base/config/common_preferences.h"
#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "components/network/backlog.h"
#include "interfaces/network/target.h"

using namespace network;

namespace {

constexpr size_t kHeaderSize = 4;
constexpr uint32_t kCompressedBit = 1u << 31;
constexpr size_t kCompressFrom = 1024;
constexpr size_t kBlockSize = 64 << 10;

/// A frame is taken while less than this waits beside the largest one, which alone is no sign of a slow peer.
constexpr size_t kQueueLimit = 64 << 20;
constexpr size_t kRoomyQueue = 4 << 20;

/// While the queues of all channels together hold more, a peer that takes nothing is soon cut off.
constexpr size_t kCrowdedQueues = 512 << 20;
constexpr std::chrono::seconds kStallLimitWhenCrowded{2};
constexpr std::chrono::seconds kStallCheck{1};
std::atomic<size_t> queuedByAll = 0;

/// When a silent line is tested, and how often.
constexpr int kSilenceBeforeTestSeconds = 60;
constexpr int kTestIntervalSeconds = 15;

constexpr size_t kSampleFrom = 16 << 10;
constexpr size_t kSampleSize = 4 << 10;

/// Inflated data take memory in such pieces.
constexpr size_t kPortion = 1 << 20;

/// The body may be followed by room for its tag, which counts.
void writeHeader(std::vector<uint8_t>& frame, uint32_t flags) {
  const uint32_t header = htonl(static_cast<uint32_t>(frame.size() - kHeaderSize) | flags);
  std::memcpy(frame.data(), &header, kHeaderSize);
}

uint32_t headerAt(std::span<const uint8_t> bytes) { return loadValue<uint32_t>(bytes.data(), ByteOrder::kBig); }

/// Nothing when there is less of a gain than the peer's time is worth.
std::optional<size_t> deflateInto(std::span<uint8_t> room, std::span<const uint8_t> plain) {
  uLongf size = plain.size() - plain.size() / 8;
  if (::compress2(room.data(), &size, plain.data(), plain.size(), Z_BEST_SPEED) != Z_OK) return std::nullopt;
  return size;
}

/// Pictures, which are most of what is sent, do not shrink. A piece from the middle tells, past any metadata.
bool isWorthDeflating(std::span<const uint8_t> body) {
  if (body.size() < kSampleFrom) return body.size() >= kCompressFrom;
  std::array<uint8_t, kSampleSize> room;
  return deflateInto(room, body.subspan(body.size() / 2, kSampleSize)).has_value();
}

std::vector<uint8_t> makeFrame(std::span<const uint8_t> body, bool compress, size_t tagSize) {
  std::vector<uint8_t> frame(kHeaderSize + body.size() + tagSize);
  const auto packedSize =
      compress && isWorthDeflating(body) ? deflateInto(std::span(frame).subspan(kHeaderSize), body) : std::nullopt;
  if (packedSize) {
    frame.resize(kHeaderSize + *packedSize + tagSize);
    writeHeader(frame, kCompressedBit);
  } else {
    std::ranges::copy(body, frame.begin() + kHeaderSize);
    writeHeader(frame, 0);
  }
  return frame;
}

std::vector<uint8_t> join(std::vector<std::vector<uint8_t>> portions, size_t size) {
  if (portions.size() == 1) {
    portions[0].resize(size);
    return std::move(portions[0]);
  }
  std::vector<uint8_t> whole;
  whole.reserve(size);
  for (std::vector<uint8_t>& portion : portions) {
    const size_t count = std::min(portion.size(), size - whole.size());
    whole.insert(whole.end(), portion.begin(), portion.begin() + count);
    portion = {};
  }
  return whole;
}

/// Takes memory for what really comes out, and gives up at the limit.
bool inflateBody(std::vector<uint8_t>* body, const FrameLimits& limits) {
  z_stream stream{.next_in = body->data(), .avail_in = static_cast<uInt>(body->size())};
  if (inflateInit(&stream) != Z_OK) return fail(Error::kOutOfMemory);
  const ScopeGuard end([&] { inflateEnd(&stream); });

  std::vector<std::vector<uint8_t>> portions;
  int status = Z_OK;
  while (status == Z_OK && stream.total_out <= limits.maxSize) {
    // The first piece holds most frames whole.
    const size_t wanted = portions.empty() ? std::max(kBlockSize, 4 * body->size()) : kPortion;
    const size_t size = std::min({wanted, kPortion, limits.maxSize + 1 - stream.total_out});
    if (limits.memory && !limits.memory->grow(size)) return false;
    auto& portion = portions.emplace_back(size);
    stream.next_out = portion.data();
    stream.avail_out = size;
    while (status == Z_OK && stream.avail_out > 0) status = inflate(&stream, Z_NO_FLUSH);
  }
  if (stream.total_out > limits.maxSize) return fail(NetworkError::kMessageTooLarge);
  if (status != Z_STREAM_END) return fail(NetworkError::kProtocolViolation);
  if (limits.memory) limits.memory->shrink(body->size() + stream.avail_out);
  *body = join(std::move(portions), stream.total_out);
  return true;
}

/// The number of bytes that the socket takes at once; nothing when it has failed.
std::optional<size_t> writeSome(const Socket& socket, std::span<const uint8_t> bytes) {
  const ssize_t written = ::send(socket.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
  if (written < 0 && errno != EAGAIN && errno != EINTR) return std::nullopt;
  return std::max<ssize_t>(written, 0);
}

}  // namespace

HRESULT CChannel::attach(int socket) {
  if (socket_ || socket < 0) return fail(Error::kBadArgument);
  socket_ = Socket(socket);
  stallLimit_ = std::chrono::seconds(CCommonPreferences::getSendToClientTimeout());

  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  if (::getpeername(socket, reinterpret_cast<sockaddr*>(&peer), &size) == 0 && peer.sin_family == AF_INET) {
    peer_ = toEndpoint(peer);
    compress_ = !isLoopback(peer_.address);
    setLineTimeouts();
  }
  input_.resize(kBlockSize);
  state_ = State::kOpen;
  return S_OK;
}

/// So that a peer whose machine or line has gone is noticed within minutes.
void CChannel::setLineTimeouts() {
  socket_.enable(IPPROTO_TCP, TCP_NODELAY);
  socket_.enable(SOL_SOCKET, SO_KEEPALIVE);
  socket_.set(IPPROTO_TCP, TCP_KEEPIDLE, kSilenceBeforeTestSeconds);
  socket_.set(IPPROTO_TCP, TCP_KEEPINTVL, kTestIntervalSeconds);
  const auto milliseconds = std::min<int64_t>(std::chrono::milliseconds(stallLimit_).count(), INT_MAX);
  socket_.set(IPPROTO_TCP, TCP_USER_TIMEOUT, static_cast<int>(milliseconds));
}

HRESULT CChannel::send(std::span<const uint8_t> body) {
  if (body.size() > kMaxFrameSize) return fail(NetworkError::kMessageTooLarge);
  const bool encrypts = encrypts_;
  std::vector<uint8_t> frame = makeFrame(body, compress_, encrypts ? FrameCipher::kTagSize : 0);

  const std::scoped_lock inOrder(sendOrder_);
  if (encrypts) sending_->seal(std::span(frame).first(kHeaderSize), std::span(frame).subspan(kHeaderSize));
  std::unique_lock guard(lock_);
  std::optional<size_t> written;
  if (state_ == State::kOpen && queuedBytes_ < kQueueLimit + largestQueued_) {
    written = queue_.empty() ? writeSome(socket_, frame) : 0;
  }
  if (written && (*written == frame.size() || queueRest(std::move(frame), *written))) return S_OK;
  if (state_ == State::kOpen) closeLocked();
  guard.unlock();
  return fail(NetworkError::kConnectionLost);
}

bool CChannel::queueRest(std::vector<uint8_t> frame, size_t written) {
  try {
    if (!writer_.joinable()) writer_ = std::jthread([this] { writeQueue(); });
    frame.erase(frame.begin(), frame.begin() + written);
    const size_t size = frame.size();
    queue_.push_back(std::move(frame));
    largestQueued_ = std::max(queue_.size() == 1 ? 0 : largestQueued_, size);
    queuedBytes_ += size;
    queuedByAll += size;
  } catch (const std::exception&) {
    return false;  // There is no thread or no memory, and the peer has got half a frame.
  }
  changed_.notify_all();
  return true;
}

void CChannel::writeQueue() {
  std::unique_lock guard(lock_);
  while (true) {
    changed_.wait(guard, [&] { return state_ != State::kOpen || !queue_.empty(); });
    if (state_ == State::kClosed || queue_.empty()) break;

    const std::span<const uint8_t> frame = queue_.front();
    guard.unlock();
    const bool written = writeAll(frame);
    guard.lock();
    if (!written) break;
    queuedBytes_ -= frame.size();
    queuedByAll -= frame.size();
    queue_.pop_front();
    changed_.notify_all();
  }
  closeLocked();
  queue_.clear();
  queuedByAll -= std::exchange(queuedBytes_, 0);
}

bool CChannel::writeAll(std::span<const uint8_t> bytes) {
  while (!bytes.empty()) {
    if (!waitForPeer()) return false;
    const auto written = writeSome(socket_, bytes);
    if (!written) return false;
    if (*written > 0) lastSign_ = Clock::now();
    bytes = bytes.subspan(*written);
  }
  return true;
}

/// A peer that has been told to go has less time.
bool CChannel::waitForPeer() {
  const auto start = Clock::now();
  while (!socket_.waitFor(POLLOUT, Clock::now() + kStallCheck)) {
    auto limit = stallLimit_;
    if (queuedByAll > kCrowdedQueues) limit = std::min(limit, kStallLimitWhenCrowded);
    if (state_ != State::kOpen) {
      limit = std::min(limit, std::chrono::seconds(CCommonPreferences::getDelayAfterDisconnectTimeout()));
    }
    if (Clock::now() - start >= limit) return false;
  }
  return true;
}

HRESULT CChannel::receive(const FrameLimits& limits, std::vector<uint8_t>* body) {
  if (!read(kHeaderSize, limits.deadline, std::chrono::seconds::max(), body)) return E_FAIL;
  std::array<uint8_t, kHeaderSize> headerBytes;
  std::ranges::copy(*body, headerBytes.begin());
  const uint32_t header = headerAt(headerBytes);

  const size_t size = header & ~kCompressedBit;
  if (size > limits.maxSize + (receiving_ ? FrameCipher::kTagSize : 0)) return fail(NetworkError::kMessageTooLarge);
  if (!readBody(size, limits, body)) return E_FAIL;
  if (receiving_) {
    if (!receiving_->open(headerBytes, *body)) return fail(NetworkError::kProtocolViolation);
    body->resize(size - FrameCipher::kTagSize);
    if (limits.memory) limits.memory->shrink(FrameCipher::kTagSize);
  }
  return toResult(!(header & kCompressedBit) || inflateBody(body, limits));
}

bool CChannel::readBody(size_t size, const FrameLimits& limits, std::vector<uint8_t>* body) {
  if (limits.memory && !limits.memory->grow(size)) return false;
  return read(size, limits.deadline, stallLimit_, body);
}

// Memory is taken as the bytes arrive, not as the header promises them.
bool CChannel::read(size_t count, Deadline deadline, std::chrono::seconds silence, std::vector<uint8_t>* bytes) {
  bytes->clear();
  while (bytes->size() < count) {
    if (unread_.empty()) {
      const bool limited = silence != std::chrono::seconds::max();
      if (!fillInput(limited ? std::min(deadline, Clock::now() + silence) : deadline)) return false;
    }
    const auto taken = unread_.first(std::min(unread_.size(), count - bytes->size()));
    bytes->insert(bytes->end(), taken.begin(), taken.end());
    unread_ = unread_.subspan(taken.size());
  }
  return true;
}

/// There must be room behind the unread bytes.
bool CChannel::fillInput(Deadline deadline) {
  if (deadline != kNever && !socket_.waitFor(POLLIN, deadline)) return fail(NetworkError::kTimeout);
  std::ranges::copy(unread_, input_.begin());
  unread_ = std::span(input_).first(unread_.size());
  const std::span room = std::span(input_).subspan(unread_.size());
  ssize_t count = 0;
  do {
    count = ::recv(socket_.get(), room.data(), room.size(), 0);
  } while (count < 0 && errno == EINTR);
  if (count <= 0) return fail(count < 0 && errno == EAGAIN ? NetworkError::kTimeout : NetworkError::kConnectionLost);
  unread_ = std::span(input_).first(unread_.size() + count);
  lastSign_ = Clock::now();
  return true;
}

HRESULT CChannel::close() {
  const std::scoped_lock guard(lock_);
  closeLocked();
  return S_OK;
}

void CChannel::closeLocked() {
  state_ = State::kClosed;
  socket_.shutDown();
  changed_.notify_all();
}

HRESULT CChannel::closeWhenSent() {
  const std::scoped_lock guard(lock_);
  if (queue_.empty()) closeLocked();
  if (state_ == State::kOpen) state_ = State::kClosing;
  return S_OK;
}

HRESULT CChannel::waitForFrame(Deadline deadline) {
  const ErrorSilencer itMayComeLater;
  while (true) {
    if (unread_.size() >= kHeaderSize) {
      const size_t size = kHeaderSize + (headerAt(unread_) & ~kCompressedBit);
      if (size <= unread_.size()) return S_OK;
      if (size > input_.size()) return S_FALSE;
    }
    if (!fillInput(deadline)) return S_FALSE;
  }
}

HRESULT CChannel::waitForRoom(Deadline deadline) {
  std::unique_lock guard(lock_);
  if (changed_.wait_until(guard, deadline, [&] { return state_ != State::kOpen || queuedBytes_ < kRoomyQueue; })) {
    return S_OK;
  }
  guard.unlock();
  return fail(NetworkError::kTimeout);
}

HRESULT CChannel::setIdleTimeout(std::chrono::seconds timeout) {
  const timeval limit{.tv_sec = timeout.count()};
  return toResult(::setsockopt(socket_.get(), SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit) == 0);
}

HRESULT CChannel::getPeer(Endpoint* peer) {
  *peer = peer_;
  return S_OK;
}

HRESULT CChannel::getSilence(std::chrono::milliseconds* silence) {
  *silence = std::chrono::floor<std::chrono::milliseconds>(Clock::now() - lastSign_.load());
  return S_OK;
}

HRESULT CChannel::startEncryption(const SessionKeys& keys) {
  receiving_.emplace(keys.receive);
  sending_.emplace(keys.send);
  encrypts_ = true;
  return S_OK;
}
