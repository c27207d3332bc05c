// Frames over a connected socket. A sender writes directly while the socket takes its bytes; a writer thread, started
// when that first fails, writes the rest.
#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

#include "components/network/frame_cipher.h"
#include "components/network/socket.h"
#include "platform/com/com_object.h"

namespace network {

inline constexpr size_t kMaxFrameSize = 256 << 20;

}  // namespace network

class CChannel final : public ComObject<IChannel, IChannel2> {
 public:
  HRESULT attach(int socket) override;
  HRESULT send(std::span<const uint8_t> body) override;
  HRESULT receive(const network::FrameLimits& limits, std::vector<uint8_t>* body) override;
  HRESULT close() override;

  HRESULT closeWhenSent() override;
  HRESULT waitForFrame(network::Deadline deadline) override;
  HRESULT waitForRoom(network::Deadline deadline) override;
  HRESULT setIdleTimeout(std::chrono::seconds timeout) override;
  HRESULT getPeer(network::Endpoint* peer) override;
  HRESULT getSilence(std::chrono::milliseconds* silence) override;
  HRESULT startEncryption(const network::SessionKeys& keys) override;

 private:
  enum class State { kOpen, kClosing, kClosed };

  ~CChannel() override { close(); }

  void closeLocked();
  void setLineTimeouts();
  bool queueRest(std::vector<uint8_t> frame, size_t written);
  void writeQueue();
  bool writeAll(std::span<const uint8_t> bytes);
  bool waitForPeer();
  bool readBody(size_t size, const network::FrameLimits& limits, std::vector<uint8_t>* body);
  bool read(size_t count, network::Deadline deadline, std::chrono::seconds silence, std::vector<uint8_t>* bytes);
  bool fillInput(network::Deadline deadline);

  network::Socket socket_;
  network::Endpoint peer_;
  bool compress_ = false;
  std::chrono::seconds stallLimit_{};  ///< How long the peer may take no byte, or stop within a frame.

  std::atomic<network::Clock::time_point> lastSign_ = network::Clock::now();  ///< Of the peer's being there.

  std::vector<uint8_t> input_;
  std::span<const uint8_t> unread_;  ///< Of `input_`.

  std::optional<network::FrameCipher> receiving_;
  std::mutex sendOrder_;  ///< Frames are written in the order in which they are sealed. Taken before `lock_`.
  std::optional<network::FrameCipher> sending_;
  std::atomic<bool> encrypts_ = false;  ///< Set behind `sending_`, as the last frame may come at any time.

  std::mutex lock_;
  std::condition_variable changed_;
  std::atomic<State> state_ = State::kClosed;
  std::deque<std::vector<uint8_t>> queue_;  ///< The writer leaves a frame here until it is written.
  size_t queuedBytes_ = 0;
  size_t largestQueued_ = 0;  ///< Since the queue was last empty.
  std::jthread writer_;
};
