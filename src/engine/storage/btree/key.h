// Keys of an ordered set: short byte strings that sort as memcmp does, a prefix first. Values are encoded so that
// this order is their natural one, whatever the byte order of the container or the machine.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "engine/storage/io/bytes.h"

namespace storage {

inline constexpr size_t kMaxKeySize = 160;

inline int compareKeys(Bytes left, Bytes right) {
  const size_t common = std::min(left.size(), right.size());
  for (size_t i = 0; i < common; ++i) {  // keys differ early, where a call of memcmp would cost more than it saves
    if (left[i] != right[i]) return left[i] - right[i];
  }
  return static_cast<int>(left.size()) - static_cast<int>(right.size());
}

inline size_t commonPrefix(Bytes left, Bytes right) {
  return std::mismatch(left.begin(), left.end(), right.begin(), right.end()).first - left.begin();
}

inline bool startsWith(Bytes key, Bytes prefix) { return commonPrefix(key, prefix) == prefix.size(); }

/// The unsigned number that sorts as `value` does.
template <typename T>
auto toOrdered(T value) {
  using Bits = std::conditional_t<sizeof(T) == 8, uint64_t, std::conditional_t<sizeof(T) == 4, uint32_t, uint8_t>>;
  constexpr Bits kSign = Bits{1} << (8 * sizeof(T) - 1);
  if constexpr (std::is_floating_point_v<T>) {
    const auto bits = std::bit_cast<Bits>(value + 0.0);  // the sum turns -0 into 0
    return (bits & kSign) != 0 ? ~bits : bits | kSign;
  } else {
    return static_cast<Bits>(static_cast<Bits>(value) ^ (std::is_signed_v<T> ? kSign : 0));
  }
}

/// The number that Key::add() put at `offset`.
template <typename T>
T numberAt(Bytes key, size_t offset) {
  using Bits = decltype(toOrdered(T{}));
  constexpr Bits kSign = Bits{1} << (8 * sizeof(T) - 1);
  if (offset > key.size() || key.size() - offset < sizeof(T)) return T{};
  const auto bits = load<Bits>(&key[offset], std::endian::big);
  if constexpr (std::is_floating_point_v<T>) {
    return std::bit_cast<T>((bits & kSign) != 0 ? bits ^ kSign : ~bits);
  } else {
    return static_cast<T>(bits ^ (std::is_signed_v<T> ? kSign : 0));
  }
}

class Key {
 public:
  Key() {}  // leaves the bytes as they are: keys are made by the million
  explicit Key(Bytes bytes) { addBytes(bytes); }

  template <typename T>
  Key& add(T number) {
    store(&bytes_[size_], toOrdered(number), std::endian::big);
    size_ += sizeof number;
    return *this;
  }
  Key& addBytes(Bytes bytes) {
    std::copy(bytes.begin(), bytes.end(), bytes_.data() + size_);
    size_ += bytes.size();
    return *this;
  }
  void truncate(size_t size) { size_ = size; }

  Bytes bytes() const { return {bytes_.data(), size_}; }
  operator Bytes() const { return bytes(); }

 private:
  std::array<uint8_t, kMaxKeySize> bytes_;
  size_t size_ = 0;
};

template <typename... Numbers>
Key makeKey(Numbers... numbers) {
  Key key;
  (key.add(numbers), ...);
  return key;
}

/// Many keys in little memory.
class KeyList {
 public:
  size_t size() const { return places_.size(); }
  bool empty() const { return places_.empty(); }
  Bytes operator[](size_t index) const { return keyAt(places_[index]); }

  void add(Bytes key) { insert(size(), key); }
  void insert(size_t index, Bytes key) {
    places_.insert(places_.begin() + index, {static_cast<uint32_t>(bytes_.size()), static_cast<uint32_t>(key.size())});
    bytes_.insert(bytes_.end(), key.begin(), key.end());
  }
  void sort() {
    const auto less = [this](Place left, Place right) { return compareKeys(keyAt(left), keyAt(right)) < 0; };
    if (!std::ranges::is_sorted(places_, less)) std::ranges::sort(places_, less);
  }

 private:
  struct Place {
    uint32_t offset;
    uint32_t size;
  };
  Bytes keyAt(Place place) const { return {bytes_.data() + place.offset, place.size}; }

  std::vector<uint8_t> bytes_;
  std::vector<Place> places_;
};

}  // namespace storage
