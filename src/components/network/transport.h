// The classes below the connection manager: names, the TCP protocol, and channels that carry frames.
#pragma once

#include <chrono>
#include <cstdint>
#include <span>
#include <vector>

#include "components/network/host_cache.h"
#include "platform/com/unknown.h"

inline constexpr CLSID CLSID_Channel = "8B695050-2AC4-11D2-83CF-008048E85C63"_guid;
inline constexpr CLSID CLSID_Network = "2E698650-2AF2-11D2-83D0-008048E85C63"_guid;

namespace network {

class FrameShare;
struct SessionKeys;

using Clock = std::chrono::steady_clock;
using Deadline = Clock::time_point;
inline constexpr Deadline kNever = Deadline::max();

struct Endpoint {
  HostAddress address = 0;
  uint16_t port = 0;

  auto operator<=>(const Endpoint&) const = default;
};

/// What a channel accepts of its peer.
struct FrameLimits {
  size_t maxSize = 0;  ///< Also after decompression.
  Deadline deadline = kNever;
  FrameShare* memory = nullptr;  ///< Where the frame's bytes are booked; null for small frames.
};

}  // namespace network

/// A connected socket that carries frames. One thread receives; any thread may send or close.
struct IChannel : IUnknown {
  static constexpr IID kIID = "3D5A7C10-92E4-4B6F-8A31-C07F2E9B5D64"_guid;

  /// Takes the socket over.
  virtual HRESULT attach(int socket) = 0;
  /// Never blocks: what the socket does not take is queued. A peer that lets the queue overflow is cut off, and so is
  /// one that takes nothing for long, or for a short time while the queues of all channels hold too much.
  virtual HRESULT send(std::span<const uint8_t> body) = 0;
  virtual HRESULT receive(const network::FrameLimits& limits, std::vector<uint8_t>* body) = 0;
  /// Ends the channel at once, and with it a `receive` that is waiting.
  virtual HRESULT close() = 0;
};

struct IChannel2 : IUnknown {
  static constexpr IID kIID = "3D5A7C11-92E4-4B6F-8A31-C07F2E9B5D64"_guid;

  /// Takes no more frames, and ends the channel when those queued are written or the peer has stopped taking them.
  virtual HRESULT closeWhenSent() = 0;
  /// S_OK when a whole frame is here by the deadline, so that `receive` will not wait for the peer. Large frames never
  /// are. For the thread that receives.
  virtual HRESULT waitForFrame(network::Deadline deadline) = 0;
  /// Waits until the queue is short enough for a sender that can wait.
  virtual HRESULT waitForRoom(network::Deadline deadline) = 0;
  /// From now on `receive` fails after that long without a byte.
  virtual HRESULT setIdleTimeout(std::chrono::seconds timeout) = 0;
  virtual HRESULT getPeer(network::Endpoint* peer) = 0;
  /// How long ago the peer last sent a byte, or took one that had to wait.
  virtual HRESULT getSilence(std::chrono::milliseconds* silence) = 0;
  /// Every later frame is encrypted, in both directions. Call it before another thread receives, or sends more than the
  /// last frame.
  virtual HRESULT startEncryption(const network::SessionKeys& keys) = 0;
};

/// The name service, behind the host-name cache.
struct INetwork : IUnknown {
  static constexpr IID kIID = "3D5A7C12-92E4-4B6F-8A31-C07F2E9B5D64"_guid;

  /// All fail without an error.
  virtual HRESULT findAddress(const CXString& host, HostAddress* address) = 0;
  /// Asks anew, for a host that is not, or no longer, at the address that is remembered.
  virtual HRESULT findPresentAddress(const CXString& host, HostAddress* address) = 0;
  virtual HRESULT findOwnAddress(HostAddress* address) = 0;
  /// The dotted text for an address without a name.
  virtual HRESULT findName(HostAddress address, CXString* name) = 0;
};

struct INetworkProtoTCP : IUnknown {
  static constexpr IID kIID = "3D5A7C13-92E4-4B6F-8A31-C07F2E9B5D64"_guid;

  virtual HRESULT connect(const network::Endpoint& server, network::Deadline deadline, IChannel** channel) = 0;
  virtual HRESULT listen(uint16_t port) = 0;
  /// Waits for a client; fails only after `stopListening`.
  virtual HRESULT accept(IChannel** channel) = 0;
  virtual HRESULT stopListening() = 0;
};

struct ISetup : IUnknown {
  static constexpr IID kIID = "3D5A7C14-92E4-4B6F-8A31-C07F2E9B5D64"_guid;

  /// Lets the user change the protocol's settings; fails when the dialog is cancelled.
  virtual HRESULT showSetup() = 0;
};
