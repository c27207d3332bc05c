// Reads a data stream bit by bit, the highest bit of each byte first, and finds the start codes of MPEG streams. It
// has a buffer of its own, so the position of the stream means nothing to it. Behind the end there are zeros to peek
// at; reading them fails the reader for good, so a parser reads a whole structure and asks `ok()` once.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/bytes/byte_order.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

class StreamBits {
 public:
  explicit StreamBits(IDataStream* stream, uint64_t start = 0);

  bool ok() const { return ok_; }
  /// For a parser that finds the content wrong. Always false.
  bool invalidate() { return ok_ = false; }

  uint64_t size() const { return size_; }
  /// Of the byte that holds the next bit.
  uint64_t position() const { return bufferStart_ + bit_ / 8; }
  bool atEnd() const { return position() >= size_; }
  /// Also makes a failed reader good again.
  void seek(uint64_t position) {
    ok_ = true;
    moveTo(position);
  }

  /// These two take counts from 0 to 32.
  uint32_t PeekBits(uint32_t count) {
    if (bit_ / 8 + sizeof(uint64_t) > buffered_) refill();
    const auto word = loadValue<uint64_t>(buffer_.data() + bit_ / 8, ByteOrder::kBig) << bit_ % 8;
    return count == 0 ? 0 : static_cast<uint32_t>(word >> (64 - count));
  }
  uint32_t ReadBits(uint32_t count) {
    const uint32_t bits = PeekBits(count);
    skipBits(count);
    return ok_ ? bits : 0;
  }
  bool readFlag() { return ReadBits(1) != 0; }
  int32_t readSigned(uint32_t count);
  void skipBits(uint64_t count);
  /// From the next whole byte on, as many as there are.
  std::string readText(uint64_t count);

  uint32_t bitsToByte() const { return static_cast<uint32_t>(-bit_ % 8); }
  void AlignToByte() { skipBits(bitsToByte()); }

  /// Goes to the next bytes 00 00 01 before `limit` and answers the byte behind them; nothing, and the end, when there
  /// are none.
  std::optional<uint8_t> SkipToNextStartCode(uint64_t limit = UINT64_MAX);
  /// The same for the code with this last byte.
  bool FindStartCode(uint8_t code, uint64_t limit = UINT64_MAX);

 private:
  void moveTo(uint64_t position);
  void refill();

  const CInterfacePtr<IDataStream> stream_;
  uint64_t size_ = 0;
  std::vector<uint8_t> buffer_;  ///< With zeros behind what is buffered.
  uint64_t bufferStart_ = 0;
  uint64_t buffered_ = 0;
  uint64_t bit_ = 0;  ///< Counted from the start of the buffer.
  bool ok_ = true;
};
