// Builds bytes for a file or a peer in a buffer of its own; the counterpart of `ByteReader`.
#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "base/bytes/byte_order.h"
#include "platform/com/guid.h"

class ByteWriter {
 public:
  explicit ByteWriter(ByteOrder order = ByteOrder::kLittle) : order_(order) {}

  size_t size() const { return bytes_.size(); }
  ByteSpan view() const { return bytes_; }
  std::vector<uint8_t> take() { return std::exchange(bytes_, {}); }
  void reserve(size_t size) { bytes_.reserve(size); }
  void clear() { bytes_.clear(); }
  ByteOrder order() const { return order_; }
  void setOrder(ByteOrder order) { order_ = order; }

  template <ByteOrdered T>
  ByteWriter& write(T value) {
    storeValue(extend(sizeof value), value, order_);
    return *this;
  }

  /// Overwrites what was written earlier, such as a length that was not known yet.
  template <ByteOrdered T>
  void patch(size_t position, T value) {
    bytes_.resize(std::max(size(), position + sizeof value));
    storeValue(bytes_.data() + position, value, order_);
  }

  ByteWriter& u8(uint8_t value) { return write(value); }
  ByteWriter& u16(uint16_t value) { return write(value); }
  ByteWriter& u32(uint32_t value) { return write(value); }
  ByteWriter& u64(uint64_t value) { return write(value); }
  ByteWriter& i8(int8_t value) { return write(value); }
  ByteWriter& i16(int16_t value) { return write(value); }
  ByteWriter& i32(int32_t value) { return write(value); }
  ByteWriter& i64(int64_t value) { return write(value); }
  ByteWriter& f32(float value) { return write(value); }
  ByteWriter& f64(double value) { return write(value); }

  /// The bytes must not be the writer's own.
  ByteWriter& bytes(ByteSpan data) {
    std::ranges::copy(data, extend(data.size()));
    return *this;
  }
  ByteWriter& text(std::string_view characters) { return bytes(bytesOf(characters)); }
  ByteWriter& utf16(std::u16string_view characters) {
    for (const char16_t unit : characters) write(unit);
    return *this;
  }
  ByteWriter& guid(const GUID& id) { return u32(id.Data1).u16(id.Data2).u16(id.Data3).bytes(id.Data4); }

  ByteWriter& zeros(size_t count) {
    extend(count);
    return *this;
  }
  ByteWriter& alignTo(size_t multiple) { return zeros((multiple - size() % multiple) % multiple); }

 private:
  uint8_t* extend(size_t count) {
    bytes_.resize(size() + count);
    return bytes_.data() + size() - count;
  }

  std::vector<uint8_t> bytes_;
  ByteOrder order_;
};
