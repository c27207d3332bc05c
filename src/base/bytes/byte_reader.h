// The bounds-checked reader for bytes from a file or a peer. It borrows the bytes.
//
// A read past the end gives zero or nothing and fails the reader for good, so a parser reads a whole structure and
// asks `ok()` once. It reports no error itself.
#pragma once

#include <string>
#include <string_view>

#include "base/bytes/byte_order.h"
#include "platform/com/guid.h"

class ByteReader {
 public:
  ByteReader() = default;
  explicit ByteReader(ByteSpan bytes, ByteOrder order = ByteOrder::kLittle) : bytes_(bytes), order_(order) {}

  bool ok() const { return ok_; }
  bool atEnd() const { return remaining() == 0; }
  size_t size() const { return bytes_.size(); }
  size_t position() const { return position_; }
  size_t remaining() const { return bytes_.size() - position_; }
  ByteSpan rest() const { return bytes_.subspan(position_); }
  ByteOrder order() const { return order_; }
  void setOrder(ByteOrder order) { order_ = order; }

  /// Whether `count` items are left. Ask before allocating for a count that was read.
  bool has(uint64_t count, size_t itemSize = 1) const { return ok_ && count <= remaining() / itemSize; }

  /// For a parser that finds the content wrong. Always false.
  bool invalidate() {
    ok_ = false;
    position_ = bytes_.size();
    return false;
  }

  bool seek(uint64_t position) {
    if (!ok_ || position > bytes_.size()) return invalidate();
    position_ = position;
    return true;
  }
  bool skip(uint64_t count) { return has(count) ? seek(position_ + count) : invalidate(); }
  bool alignTo(size_t multiple) { return skip((multiple - position_ % multiple) % multiple); }

  template <ByteOrdered T>
  T read() {
    return skip(sizeof(T)) ? loadValue<T>(bytes_.data() + position_ - sizeof(T), order_) : T{};
  }
  template <ByteOrdered T>
  T peek() const {
    return ByteReader(*this).read<T>();
  }

  uint8_t u8() { return read<uint8_t>(); }
  uint16_t u16() { return read<uint16_t>(); }
  uint32_t u32() { return read<uint32_t>(); }
  uint64_t u64() { return read<uint64_t>(); }
  int8_t i8() { return read<int8_t>(); }
  int16_t i16() { return read<int16_t>(); }
  int32_t i32() { return read<int32_t>(); }
  int64_t i64() { return read<int64_t>(); }
  float f32() { return read<float>(); }
  double f64() { return read<double>(); }

  ByteSpan bytes(uint64_t count) { return skip(count) ? bytes_.subspan(position_ - count, count) : ByteSpan(); }

  bool readInto(MutableByteSpan destination) {
    std::ranges::copy(bytes(destination.size()), destination.begin());
    return ok_;
  }

  std::string_view text(uint64_t count) {
    const ByteSpan found = bytes(count);
    return {reinterpret_cast<const char*>(found.data()), found.size()};
  }

  /// The text up to a zero byte, which must be there and is skipped.
  std::string_view zeroTerminatedText() {
    const ByteSpan left = rest();
    const std::string_view found = text(std::ranges::find(left, 0) - left.begin());
    return skip(1) ? found : std::string_view();
  }

  std::u16string utf16(uint64_t units) {
    if (!has(units, sizeof(char16_t))) invalidate();
    std::u16string found(ok_ ? units : 0, u'\0');
    for (char16_t& unit : found) unit = read<char16_t>();
    return found;
  }

  GUID guid() {
    GUID id{u32(), u16(), u16()};
    return readInto(id.Data4) ? id : GUID{};
  }

  /// Skips `expected` if it comes next; otherwise changes nothing.
  bool consume(std::string_view expected) {
    return ByteReader(*this).text(expected.size()) == expected && skip(expected.size());
  }

  /// A reader of the next `count` bytes, which this one skips.
  ByteReader subReader(uint64_t count) {
    ByteReader part(bytes(count), order_);
    part.ok_ = ok_;
    return part;
  }

  /// A reader of a range counted from the start. When that is not there, only the new reader has failed.
  ByteReader readerAt(uint64_t offset, uint64_t count) const {
    ByteReader whole(bytes_, order_);
    whole.seek(offset);
    return whole.subReader(count);
  }

 private:
  ByteSpan bytes_;
  size_t position_ = 0;
  ByteOrder order_ = ByteOrder::kLittle;
  bool ok_ = true;
};
