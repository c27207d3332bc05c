// The AES block cipher of FIPS 197, with keys of 128, 192 or 256 bits. A context serves one direction and never
// changes, so threads may share it.
#pragma once

#include <array>
#include <cstdint>

#include "base/bytes/byte_order.h"

using AESBlock = std::array<uint8_t, 16>;

class AESContext {
 public:
  enum class Direction { kEncrypt, kDecrypt };

  /// Unusable when the key has another length.
  AESContext(Direction direction, ByteSpan key);

  bool isReady() const { return rounds_ > 0; }
  AESBlock operator()(const AESBlock& block) const {
    return direction_ == Direction::kEncrypt ? encrypt(block) : decrypt(block);
  }

 private:
  using Column = uint32_t;
  using State = std::array<Column, 4>;

  void expand(ByteSpan key);
  AESBlock encrypt(const AESBlock& block) const;
  AESBlock decrypt(const AESBlock& block) const;

  Direction direction_;
  int32_t rounds_ = 0;
  std::array<Column, 60> keys_{};
};
