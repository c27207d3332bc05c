/*
 * Serves short reads byte by byte from a buffer and passes longer ones straight to the source,
 * both advancing the same position; a read that falls short throws.
 */
#include "platform/media/importers/source_reader.h"

#include "platform/media/importers/failure.h"

namespace media {

void SourceReader::read(std::span<uint8_t> bytes) {
  constexpr size_t kWorthOwnRead = 256;
  if (bytes.size() < kWorthOwnRead) {
    for (uint8_t& byte : bytes) byte = u8();
    return;
  }
  require(source_.readAt(position_, bytes) == bytes.size());
  position_ += bytes.size();
}

std::vector<uint8_t> SourceReader::block(uint64_t count) {
  require(count <= remaining());
  require(count <= kMaxBlockBytes, Status::kTooLarge);
  std::vector<uint8_t> bytes(count);
  read(bytes);
  return bytes;
}

uint32_t SourceReader::number(int byteCount) {
  uint32_t value = 0;
  for (int index = 0; index < byteCount; ++index) {
    // The bytes 12 34 give 0x3412 in little-endian order and 0x1234 in big-endian order.
    const int place = order_ == std::endian::little ? index : byteCount - 1 - index;
    value |= uint32_t{u8()} << (8 * place);
  }
  return value;
}

void SourceReader::refill() {
  bufferStart_ = position_;
  bufferLength_ = source_.readAt(position_, buffer_);
  // Nothing at this position means the end was reached.
  require(bufferLength_ != 0);
}

}  // namespace media
