/*
 * Computes CRC-32C with the processor's instruction where SSE4.2 is present, else with a table;
 * both give the same result. checksum() inverts the seed on entry and the state on exit, so
 * passing an earlier result as seed continues it, while the helpers work on the bare state.
 */
#include <array>

#include "engine/storage/io/bytes.h"

namespace storage {
namespace {

// Each entry is the effect of eight shifts on one byte: 128 reaches the lowest bit after seven, so
// its entry is the polynomial itself.
constexpr std::array<uint32_t, 256> kTable = [] {
  constexpr uint32_t kCastagnoli = 0x82F63B78;
  std::array<uint32_t, 256> table{};
  for (uint32_t byte = 0; byte < table.size(); ++byte) {
    uint32_t crc = byte;
    for (int bit = 0; bit < 8; ++bit) crc = (crc >> 1) ^ ((crc & 1) != 0 ? kCastagnoli : 0);
    table[byte] = crc;
  }
  return table;
}();

uint32_t extendByTable(uint32_t crc, Bytes bytes) {
  for (const uint8_t byte : bytes) crc = kTable[(crc ^ byte) & 0xFF] ^ (crc >> 8);
  return crc;
}

#ifdef __x86_64__
// The instruction takes three cycles but can start in every one, so three lanes run side by side and are then joined.
constexpr size_t kLane = 1360;

/// What a lane of zeros makes of each byte of a state.
using LaneShift = std::array<std::array<uint32_t, 256>, sizeof(uint32_t)>;

// CRC steps are linear under XOR, so only single bits need the long run over zeros: entry 6 is
// entry 4 XOR entry 2.
LaneShift makeLaneShift() {
  constexpr std::array<uint8_t, kLane> kZeros{};
  LaneShift shift{};
  for (size_t byte = 0; byte < shift.size(); ++byte) {
    for (uint32_t bit = 1; bit < shift[byte].size(); bit *= 2) {
      const uint32_t shifted = extendByTable(bit << (8 * byte), kZeros);
      for (uint32_t lower = 0; lower < bit; ++lower) shift[byte][bit + lower] = shifted ^ shift[byte][lower];
    }
  }
  return shift;
}

// The state must fit in 32 bits, since the last index is not masked.
uint64_t shiftByLane(uint64_t crc) {
  static const LaneShift shift = makeLaneShift();
  return shift[0][crc & 0xFF] ^ shift[1][crc >> 8 & 0xFF] ^ shift[2][crc >> 16 & 0xFF] ^ shift[3][crc >> 24];
}

[[gnu::target("sse4.2")]] uint32_t extendByProcessor(uint32_t crc, Bytes bytes) {
  uint64_t first = crc;
  // A block of 4096 bytes takes one round of 4080 and two single steps.
  for (; bytes.size() >= 3 * kLane; bytes = bytes.subspan(3 * kLane)) {
    uint64_t second = 0;
    uint64_t third = 0;
    for (const uint8_t *at = bytes.data(), *end = at + kLane; at != end; at += sizeof first) {
      first = __builtin_ia32_crc32di(first, load<uint64_t>(at));
      second = __builtin_ia32_crc32di(second, load<uint64_t>(at + kLane));
      third = __builtin_ia32_crc32di(third, load<uint64_t>(at + 2 * kLane));
    }
    // Moving a state past a lane of zeros makes room for the next lane, which started from 0.
    first = shiftByLane(shiftByLane(first) ^ second) ^ third;
  }
  for (; bytes.size() >= sizeof first; bytes = bytes.subspan(sizeof first)) {
    first = __builtin_ia32_crc32di(first, load<uint64_t>(bytes.data()));
  }
  return extendByTable(static_cast<uint32_t>(first), bytes);
}
#endif

}  // namespace

uint32_t checksum(Bytes bytes, uint32_t seed) {
#ifdef __x86_64__
  if (__builtin_cpu_supports("sse4.2")) return ~extendByProcessor(~seed, bytes);
#endif
  return ~extendByTable(~seed, bytes);
}

}  // namespace storage
