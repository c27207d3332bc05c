#include "base/security/scrambler.h"

#include <bitset>
#include <string_view>
#include <vector>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/error/error.h"

namespace {

constexpr size_t kPlainGroupSize = 9;
constexpr size_t kScrambledGroupSize = 10;
constexpr uint8_t kShiftMultiplier = 0x6B;

constexpr size_t kBlockBits = 76;
using Block = std::bitset<kBlockBits>;
constexpr uint32_t kMask = 0xA6D3519E;
constexpr std::array<size_t, 4> kParityGroups = {6, 14, 10, 8};

/// None has a factor in common with 76.
constexpr std::array<size_t, 3> kMultipliers = {23, 45, 7};

constexpr unsigned kLettersStart = 11;
constexpr unsigned kLettersModulus = 58;
constexpr char kReplacementLetter = 'q';

Block readBlock(const uint8_t* bytes, size_t count) {
  Block block;
  for (size_t i = 0; i < count; ++i) block |= Block(bytes[i]) << 8 * i;
  return block;
}

void writeBlock(const Block& block, uint8_t* bytes, size_t count) {
  for (size_t i = 0; i < count; ++i) bytes[i] = static_cast<uint8_t>((block >> 8 * i & Block(0xFF)).to_ulong());
}

Block masked(const Block& block) { return block ^ Block(kMask) ^ Block(kMask) << 32 ^ Block(kMask) << 64; }

/// Each bit becomes the parity of the others in its group. All groups are even, so this undoes itself.
Block mixedByParity(Block block, size_t groupLength) {
  for (size_t first = 0; first < kBlockBits; first += groupLength) {
    const Block group = ~Block() >> (kBlockBits - groupLength) << first;
    if ((block & group).count() % 2 != 0) block ^= group;
  }
  return block;
}

Block permuted(const Block& block, size_t multiplier) {
  Block result;
  for (size_t i = 0; i < kBlockBits; ++i) result[i * multiplier % kBlockBits] = block[i];
  return result;
}

Block unpermuted(const Block& block, size_t multiplier) {
  Block result;
  for (size_t i = 0; i < kBlockBits; ++i) result[i] = block[i * multiplier % kBlockBits];
  return result;
}

/// The first byte carries the multiplier that undoes the shift, and stays as it is.
void shiftBytes(MutableByteSpan bytes, int32_t key, uint8_t multiplier) {
  for (size_t i = 1; i < bytes.size(); ++i) bytes[i] -= static_cast<uint8_t>((key + i) * multiplier);
}

}  // namespace

void uakEncode9Bytes(const uint8_t* plain, uint8_t* scrambled) {
  Block block = masked(readBlock(plain, kPlainGroupSize));
  for (size_t round = 0; round < kMultipliers.size(); ++round) {
    block = permuted(mixedByParity(block, kParityGroups[round]), kMultipliers[round]);
  }
  writeBlock(mixedByParity(block, kParityGroups.back()), scrambled, kScrambledGroupSize);
}

void uakDecode9Bytes(const uint8_t* scrambled, uint8_t* plain) {
  Block block = mixedByParity(readBlock(scrambled, kScrambledGroupSize), kParityGroups.back());
  for (size_t round = kMultipliers.size(); round-- > 0;) {
    block = mixedByParity(unpermuted(block, kMultipliers[round]), kParityGroups[round]);
  }
  writeBlock(masked(block), plain, kPlainGroupSize);
}

bool uscEncryptText(int32_t key, const void* text, int32_t length, Handle scrambled) {
  if (length < 0) return fail(Error::kBadArgument);
  ByteWriter writer;
  writer.u8(static_cast<uint8_t>(-kShiftMultiplier)).i32(length);
  writer.bytes(ByteSpan(static_cast<const uint8_t*>(text), length)).alignTo(kPlainGroupSize);
  std::vector<uint8_t> plain = writer.take();
  shiftBytes(plain, key, kShiftMultiplier);

  const size_t groups = plain.size() / kPlainGroupSize;
  if (!ommResizeHdl(scrambled, groups * kScrambledGroupSize)) return false;
  for (size_t i = 0; i < groups; ++i) {
    uakEncode9Bytes(&plain[i * kPlainGroupSize], scrambled->data + i * kScrambledGroupSize);
  }
  return true;
}

bool uscDecryptText(int32_t key, ConstHandle scrambled, void* buffer, int32_t* length) {
  const size_t groups = ommGetHdlSize(scrambled) / kScrambledGroupSize;
  std::vector<uint8_t> plain(groups * kPlainGroupSize);
  for (size_t i = 0; i < groups; ++i) {
    uakDecode9Bytes(scrambled->data + i * kScrambledGroupSize, &plain[i * kPlainGroupSize]);
  }

  ByteReader reader(plain);
  shiftBytes(plain, key, reader.u8());
  const int32_t textLength = reader.i32();
  if (textLength < 0 || textLength > *length || !reader.has(textLength)) return fail(Error::kBadArgument);
  *length = textLength;
  return reader.readInto(MutableByteSpan(static_cast<uint8_t*>(buffer), textLength));
}

bool uscEncryptPassword(const char* password, char* letters, int32_t capacityBytes) {
  const std::string_view bytes(password);
  if (std::ssize(bytes) >= capacityBytes) return false;
  unsigned code = kLettersStart;
  for (const char byte : bytes) {
    code = 'A' + (code + static_cast<uint8_t>(byte)) % kLettersModulus;
    const bool isLetter = code <= 'Z' || code >= 'a';
    *letters++ = isLetter ? static_cast<char>(code) : kReplacementLetter;
  }
  *letters = '\0';
  return true;
}
