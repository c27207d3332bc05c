#include "components/network/channel.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "base/error/error.h"
#include "base/util/scope_guard.h"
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

/// How long a peer may take no byte at all.
constexpr std::chrono::seconds kStallLimit{60};

void writeHeader(std::vector<uint8_t>& frame, uint32_t flags) {
  const uint32_t header = htonl(static_cast<uint32_t>(frame.size() - kHeaderSize) | flags);
  std::memcpy(frame.data(), &header, kHeaderSize);
}

std::vector<uint8_t> makeFrame(std::span<const uint8_t> body, bool compress) {
  std::vector<uint8_t> frame(kHeaderSize + body.size());
  uLongf packedSize = body.size() - body.size() / 8;  // Less of a gain is not worth the peer's time.
  if (compress && body.size() >= kCompressFrom &&
      ::compress2(frame.data() + kHeaderSize, &packedSize, body.data(), body.size(), Z_BEST_SPEED) == Z_OK) {
    frame.resize(kHeaderSize + packedSize);
    writeHeader(frame, kCompressedBit);
  } else {
    std::ranges::copy(body, frame.begin() + kHeaderSize);
    writeHeader(frame, 0);
  }
  return frame;
}

/// Grows with what really comes out, and gives up at the limit.
bool inflateBody(std::vector<uint8_t>* body, size_t limit) {
  z_stream stream{.next_in = body->data(), .avail_in = static_cast<uInt>(body->size())};
  if (inflateInit(&stream) != Z_OK) return fail(Error::kOutOfMemory);
  const ScopeGuard end([&] { inflateEnd(&stream); });

  std::vector<uint8_t> plain;
  int status = Z_OK;
  while (status == Z_OK && stream.total_out <= limit) {
    plain.resize(std::min(limit + 1, std::max(kBlockSize, 2 * plain.size())));
    stream.next_out = plain.data() + stream.total_out;
    stream.avail_out = plain.size() - stream.total_out;
    status = inflate(&stream, Z_NO_FLUSH);
  }
  if (stream.total_out > limit) return fail(NetworkError::kMessageTooLarge);
  if (status != Z_STREAM_END) return fail(NetworkError::kProtocolViolation);
  plain.resize(stream.total_out);
  *body = std::move(plain);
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
  socket_.enable(IPPROTO_TCP, TCP_NODELAY);
  socket_.enable(SOL_SOCKET, SO_KEEPALIVE);

  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  if (::getpeername(socket, reinterpret_cast<sockaddr*>(&peer), &size) == 0 && peer.sin_family == AF_INET) {
    peer_ = toEndpoint(peer);
    compress_ = ntohl(peer_.address) >> IN_CLASSA_NSHIFT != IN_LOOPBACKNET;
  }
  input_.resize(kBlockSize);
  state_ = State::kOpen;
  return S_OK;
}

HRESULT CChannel::send(std::span<const uint8_t> body) {
  if (body.size() > kMaxFrameSize) return fail(NetworkError::kMessageTooLarge);
  std::vector<uint8_t> frame = makeFrame(body, compress_);

  std::unique_lock guard(lock_);
  std::optional<size_t> written;
  if (state_ == State::kOpen && queuedBytes_ < kQueueLimit + largestQueued_) {
    written = queue_.empty() ? writeSome(socket_, frame) : 0;
  }
  if (!written) {
    if (state_ == State::kOpen) closeLocked();
    guard.unlock();
    return fail(NetworkError::kConnectionLost);
  }
  if (*written == frame.size()) return S_OK;

  frame.erase(frame.begin(), frame.begin() + *written);
  largestQueued_ = std::max(queue_.empty() ? 0 : largestQueued_, frame.size());
  queuedBytes_ += frame.size();
  queue_.push_back(std::move(frame));
  if (!writer_.joinable()) writer_ = std::jthread([this] { writeQueue(); });
  changed_.notify_all();
  return S_OK;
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
    queue_.pop_front();
    changed_.notify_all();
  }
  closeLocked();
  queue_.clear();
}

bool CChannel::writeAll(std::span<const uint8_t> bytes) {
  while (!bytes.empty()) {
    if (!socket_.waitFor(POLLOUT, Clock::now() + kStallLimit)) return false;
    const auto written = writeSome(socket_, bytes);
    if (!written) return false;
    bytes = bytes.subspan(*written);
  }
  return true;
}

HRESULT CChannel::receive(const FrameLimits& limits, std::vector<uint8_t>* body) {
  if (!read(kHeaderSize, limits.deadline, body)) return E_FAIL;
  uint32_t header = 0;
  std::memcpy(&header, body->data(), kHeaderSize);
  header = ntohl(header);

  const size_t size = header & ~kCompressedBit;
  if (size > limits.maxSize) return fail(NetworkError::kMessageTooLarge);
  if (!read(size, limits.deadline, body)) return E_FAIL;
  return toResult(!(header & kCompressedBit) || inflateBody(body, limits.maxSize));
}

// Memory is taken as the bytes arrive, not as the header promises them.
bool CChannel::read(size_t count, Deadline deadline, std::vector<uint8_t>* bytes) {
  bytes->clear();
  while (bytes->size() < count) {
    if (unread_.empty() && !fillInput(deadline)) return false;
    const auto taken = unread_.first(std::min(unread_.size(), count - bytes->size()));
    bytes->insert(bytes->end(), taken.begin(), taken.end());
    unread_ = unread_.subspan(taken.size());
  }
  return true;
}

bool CChannel::fillInput(Deadline deadline) {
  if (deadline != kNever && !socket_.waitFor(POLLIN, deadline)) return fail(NetworkError::kTimeout);
  ssize_t count = 0;
  do {
    count = ::recv(socket_.get(), input_.data(), input_.size(), 0);
  } while (count < 0 && errno == EINTR);
  if (count <= 0) return fail(count < 0 && errno == EAGAIN ? NetworkError::kTimeout : NetworkError::kConnectionLost);
  unread_ = std::span(input_).first(count);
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
