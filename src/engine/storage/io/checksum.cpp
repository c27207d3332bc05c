#include <array>

#include "engine/storage/io/bytes.h"

namespace storage {
namespace {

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
[[gnu::target("sse4.2")]] uint32_t extendByProcessor(uint32_t crc, Bytes bytes) {
  uint64_t wide = crc;
  const uint8_t* at = bytes.data();
  for (size_t words = bytes.size() / sizeof wide; words > 0; --words, at += sizeof wide) {
    wide = __builtin_ia32_crc32di(wide, load<uint64_t>(at));
  }
  return extendByTable(static_cast<uint32_t>(wide), bytes.last(bytes.size() % sizeof wide));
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
