// Sizes, byte spans and fixed-width numbers as the container stores them.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>

namespace storage {

using Bytes = std::span<const uint8_t>;
using MutableBytes = std::span<uint8_t>;

/// The unit in which a container hands out space.
inline constexpr uint32_t kPageSize = 32768;
/// The unit of caching and journalling, and the size of a B-tree node.
inline constexpr uint32_t kBlockSize = 4096;
inline constexpr uint32_t kBlocksPerPage = kPageSize / kBlockSize;

constexpr uint64_t divideUp(uint64_t value, uint64_t unit) { return (value + unit - 1) / unit; }

template <typename T>
T reversed(T value) {
  if constexpr (sizeof(T) == 2) return std::bit_cast<T>(__builtin_bswap16(std::bit_cast<uint16_t>(value)));
  if constexpr (sizeof(T) == 4) return std::bit_cast<T>(__builtin_bswap32(std::bit_cast<uint32_t>(value)));
  if constexpr (sizeof(T) == 8) return std::bit_cast<T>(__builtin_bswap64(std::bit_cast<uint64_t>(value)));
  return value;
}

template <typename T>
T load(const uint8_t* from, std::endian order = std::endian::little) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return order == std::endian::native ? value : reversed(value);
}

template <typename T>
void store(uint8_t* to, T value, std::endian order = std::endian::little) {
  if (order != std::endian::native) value = reversed(value);
  std::memcpy(to, &value, sizeof value);
}

inline constexpr std::endian kForeignOrder =
    std::endian::native == std::endian::little ? std::endian::big : std::endian::little;

/// Cuts a byte range at multiples of `unit` and calls `visit(unit number, offset in the unit, piece)` for each piece.
template <typename Byte, typename Visit>
void forEachPiece(uint64_t offset, std::span<Byte> bytes, uint32_t unit, Visit visit) {
  while (!bytes.empty()) {
    const auto inner = static_cast<uint32_t>(offset % unit);
    const size_t length = std::min<size_t>(bytes.size(), unit - inner);
    visit(static_cast<uint32_t>(offset / unit), inner, bytes.first(length));
    offset += length;
    bytes = bytes.subspan(length);
  }
}

/// CRC-32C; `seed` continues an earlier result.
uint32_t checksum(Bytes bytes, uint32_t seed = 0);

}  // namespace storage
