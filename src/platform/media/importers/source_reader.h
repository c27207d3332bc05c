// Buffered, bounds-checked reading of a ByteSource. Reading past the end throws Failure.
#pragma once

#include <array>
#include <bit>
#include <vector>

#include "platform/media/byte_source.h"

namespace media {

class SourceReader {
 public:
  SourceReader(ByteSource& source, std::endian order, uint64_t position = 0)
      : source_(source), order_(order), position_(position) {}

  uint64_t position() const { return position_; }
  uint64_t remaining() const { return position_ < source_.size() ? source_.size() - position_ : 0; }
  /// Seeking and skipping may lead there; only reading fails.
  bool isPastEnd() const { return position_ > source_.size(); }
  void seek(uint64_t position) { position_ = position; }
  void skip(uint64_t count) { position_ += count; }

  uint8_t u8() {
    if (position_ - bufferStart_ >= bufferLength_) refill();
    return buffer_[position_++ - bufferStart_];
  }
  uint16_t u16() { return static_cast<uint16_t>(number(2)); }
  uint32_t u32() { return number(4); }
  void read(std::span<uint8_t> bytes);
  /// Allocates only after checking that the source holds that many bytes.
  std::vector<uint8_t> block(uint64_t count);

 private:
  uint32_t number(int byteCount);
  void refill();

  ByteSource& source_;
  std::endian order_;
  uint64_t position_;
  uint64_t bufferStart_ = 0;
  size_t bufferLength_ = 0;
  std::array<uint8_t, 4096> buffer_{};
};

}  // namespace media
