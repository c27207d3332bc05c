// The encryption of a connection's frames in one direction: each takes the next number, so none can be left out,
// repeated or moved. For one thread at a time.
#pragma once

#include <sodium.h>

#include <array>
#include <cstdint>
#include <span>

namespace network {

using FrameKey = std::array<uint8_t, crypto_aead_chacha20poly1305_IETF_KEYBYTES>;

struct SessionKeys {
  SessionKeys() = default;
  SessionKeys(const SessionKeys&) = delete;
  SessionKeys& operator=(const SessionKeys&) = delete;
  ~SessionKeys() {
    sodium_memzero(receive.data(), receive.size());
    sodium_memzero(send.data(), send.size());
  }

  FrameKey receive{};
  FrameKey send{};
};

class FrameCipher {
 public:
  /// By which a sealed body is longer.
  static constexpr size_t kTagSize = crypto_aead_chacha20poly1305_IETF_ABYTES;

  explicit FrameCipher(const FrameKey& key) : key_(key) {}
  FrameCipher(const FrameCipher&) = delete;
  FrameCipher& operator=(const FrameCipher&) = delete;
  ~FrameCipher() { sodium_memzero(key_.data(), key_.size()); }

  /// In place; the last `kTagSize` bytes of `body` are room for the tag.
  void seal(std::span<const uint8_t> header, std::span<uint8_t> body);
  /// In place. False when the frame is not the peer's next one.
  bool open(std::span<const uint8_t> header, std::span<uint8_t> body);

 private:
  using Nonce = std::array<uint8_t, crypto_aead_chacha20poly1305_IETF_NPUBBYTES>;

  Nonce nextNonce();

  FrameKey key_;
  uint64_t frames_ = 0;
};

}  // namespace network
