#include "components/network/frame_cipher.h"

#include "base/bytes/byte_order.h"

namespace network {

FrameCipher::Nonce FrameCipher::nextNonce() {
  Nonce nonce{};
  storeValue(nonce.data(), frames_++, ByteOrder::kLittle);
  return nonce;
}

void FrameCipher::seal(std::span<const uint8_t> header, std::span<uint8_t> body) {
  const Nonce nonce = nextNonce();
  crypto_aead_chacha20poly1305_ietf_encrypt(body.data(), nullptr, body.data(), body.size() - kTagSize, header.data(),
                                            header.size(), nullptr, nonce.data(), key_.data());
}

bool FrameCipher::open(std::span<const uint8_t> header, std::span<uint8_t> body) {
  if (body.size() < kTagSize) return false;
  const Nonce nonce = nextNonce();
  return crypto_aead_chacha20poly1305_ietf_decrypt(body.data(), nullptr, nullptr, body.data(), body.size(),
                                                   header.data(), header.size(), nonce.data(), key_.data()) == 0;
}

}  // namespace network
