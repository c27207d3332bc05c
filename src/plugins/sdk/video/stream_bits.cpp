/*
 * Holds one stretch of the stream in a buffer and counts bits from its start. Moving within the
 * stretch only changes the bit count; moving elsewhere empties the buffer, and the next peek loads
 * it at the new place. Text reads and searches therefore call PeekBits(0) before they touch the
 * buffer directly. A failed read of the stream is taken as its end.
 */
#include "plugins/sdk/video/stream_bits.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"

namespace {

constexpr size_t kBufferBytes = 1 << 16;
/// The bytes 00 00 01 and the one that tells the code.
constexpr uint64_t kStartCodeBytes = 4;

}  // namespace

// The 8 spare bytes let PeekBits load a whole word even behind the last buffered byte. A null
// stream counts as empty.
StreamBits::StreamBits(IDataStream* stream, uint64_t start)
    : stream_(stream), size_(stream ? streams::size(stream).value_or(0) : 0), buffer_(kBufferBytes + sizeof(uint64_t)) {
  seek(start);
}

void StreamBits::moveTo(uint64_t position) {
  position = std::min(position, size_);
  if (position < bufferStart_ || position > bufferStart_ + buffered_) {
    bufferStart_ = position;
    buffered_ = 0;
  }
  bit_ = (position - bufferStart_) * 8;
}

void StreamBits::refill() {
  const bool holdsEnd = buffered_ > 0 && bufferStart_ + buffered_ >= size_;
  if (holdsEnd && bit_ / 8 <= buffered_) return;
  // position() needs the old `bit_`, so this comes before the remainder is taken.
  bufferStart_ = position();
  buffered_ = std::min<uint64_t>(kBufferBytes, size_ - bufferStart_);
  bit_ %= 8;
  const ErrorSilencer silence;
  if (buffered_ > 0 && !streams::readAt(stream_, bufferStart_, {buffer_.data(), buffered_})) {
    size_ = bufferStart_;
    buffered_ = bit_ = 0;
  }
  std::fill_n(buffer_.begin() + static_cast<ptrdiff_t>(buffered_), sizeof(uint64_t), uint8_t{0});
}

void StreamBits::skipBits(uint64_t count) {
  const uint64_t left = (size_ - bufferStart_) * 8 - bit_;
  if (count > left) ok_ = false;
  bit_ += std::min(count, left);
}

std::string StreamBits::readText(uint64_t count) {
  std::string text;
  moveTo(position() + (bit_ % 8 != 0));
  while (text.size() < count && ok_ && !atEnd()) {
    PeekBits(0);
    const uint64_t part = std::min(count - text.size(), buffered_ - bit_ / 8);
    text.append(reinterpret_cast<const char*>(buffer_.data() + bit_ / 8), part);
    skipBits(part * 8);
  }
  if (text.size() < count) ok_ = false;
  return text;
}

int32_t StreamBits::readSigned(uint32_t count) {
  // The five bits 11110 move up by 27 and come back as -2. The count must be at least 1, as a
  // shift by 32 is undefined.
  const uint32_t shift = 32 - count;
  return static_cast<int32_t>(ReadBits(count) << shift) >> shift;
}

std::optional<uint8_t> StreamBits::SkipToNextStartCode(uint64_t limit) {
  limit = std::min(limit, size_);
  moveTo(position() + (bit_ % 8 != 0));
  while (position() + kStartCodeBytes <= limit) {
    PeekBits(0);
    // A failed refill shortens the stream, so its size is compared again.
    if (position() + kStartCodeBytes > size_) break;
    const uint8_t* const first = buffer_.data() + bit_ / 8;
    const uint8_t* const end = buffer_.data() + std::min(buffered_, limit - bufferStart_);
    // The byte 01 is rare, so it is what to look for.
    const uint8_t* mark = first + 2;
    while (mark + 1 < end) {
      mark = static_cast<const uint8_t*>(std::memchr(mark, 1, static_cast<size_t>(end - mark - 1)));
      if (!mark) break;
      if (mark[-1] == 0 && mark[-2] == 0) {
        bit_ = static_cast<uint64_t>(mark - 2 - buffer_.data()) * 8;
        return mark[1];
      }
      ++mark;
    }
    // A code may begin with the last three bytes.
    if (bufferStart_ + buffered_ >= limit) break;
    // From a buffer that ends at 65536 the search goes on at 65533.
    moveTo(bufferStart_ + buffered_ - (kStartCodeBytes - 1));
  }
  moveTo(size_);
  return std::nullopt;
}

bool StreamBits::FindStartCode(uint8_t code, uint64_t limit) {
  while (const auto found = SkipToNextStartCode(limit)) {
    if (*found == code) return true;
    // The code byte itself is not skipped, since a 00 there may begin the next start code.
    skipBits(8 * (kStartCodeBytes - 1));
  }
  return false;
}
