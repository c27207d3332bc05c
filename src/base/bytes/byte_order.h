// Byte spans, byte order, and unchecked loads and stores. Bytes from outside are read with `ByteReader`.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <span>
#include <type_traits>

using ByteSpan = std::span<const uint8_t>;
using MutableByteSpan = std::span<uint8_t>;

enum class ByteOrder { kLittle, kBig, kNative = std::endian::native == std::endian::little ? kLittle : kBig };

/// A number or an enum.
template <class T>
concept ByteOrdered = std::is_arithmetic_v<T> || std::is_enum_v<T>;

template <ByteOrdered T>
constexpr T byteSwapped(T value) {
  if constexpr (sizeof(T) == 1) {
    return value;
  } else if constexpr (sizeof(T) == 2) {
    return std::bit_cast<T>(__builtin_bswap16(std::bit_cast<uint16_t>(value)));
  } else if constexpr (sizeof(T) == 4) {
    return std::bit_cast<T>(__builtin_bswap32(std::bit_cast<uint32_t>(value)));
  } else {
    return std::bit_cast<T>(__builtin_bswap64(std::bit_cast<uint64_t>(value)));
  }
}

constexpr uint16_t swap16(uint16_t value) { return byteSwapped(value); }
constexpr uint32_t swap32(uint32_t value) { return byteSwapped(value); }
constexpr uint64_t swap64(uint64_t value) { return byteSwapped(value); }
constexpr double swapFloat64(double value) { return byteSwapped(value); }

/// Reads a value at any alignment.
template <ByteOrdered T>
T loadValue(const void* from, ByteOrder order = ByteOrder::kNative) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return order == ByteOrder::kNative ? value : byteSwapped(value);
}

template <ByteOrdered T>
void storeValue(void* to, T value, ByteOrder order = ByteOrder::kNative) {
  if (order != ByteOrder::kNative) value = byteSwapped(value);
  std::memcpy(to, &value, sizeof value);
}

/// Reverses every unit of `unitSize` bytes; false, with nothing changed, when the last one is not whole.
inline bool swapUnits(MutableByteSpan bytes, size_t unitSize) {
  if (bytes.size() % unitSize != 0) return false;
  for (auto unit = bytes.begin(); unit != bytes.end(); unit += unitSize) std::reverse(unit, unit + unitSize);
  return true;
}

inline bool swap32array(void* words, int32_t byteCount) {
  return byteCount >= 0 && swapUnits({static_cast<uint8_t*>(words), static_cast<size_t>(byteCount)}, 4);
}

/// The bytes of the elements of a string, vector, array or span.
template <class Range>
ByteSpan bytesOf(const Range& range) {
  return {reinterpret_cast<const uint8_t*>(std::data(range)), std::size(range) * sizeof(*std::data(range))};
}

/// The bytes of one plain value.
template <class T>
requires std::is_trivially_copyable_v<T> ByteSpan bytesOfValue(const T& value) {
  return {reinterpret_cast<const uint8_t*>(&value), sizeof value};
}
