/*
 * Works on runs of bits that may start and end inside a byte. Reading and writing up to 32 bits
 * goes through a window of the touched bytes, loaded as one big-endian number. Counting, searching
 * and copying split longer runs into pieces of at most 32 bits and use those two calls, while
 * filling uses them only for the ragged ends.
 */
#include "base/memory/bits.h"

#include <algorithm>
#include <bit>
#include <functional>

namespace {

constexpr size_t kWordBits = 32;

constexpr uint64_t lowBits(size_t count) { return (uint64_t{1} << count) - 1; }

/// The bytes that a run of at most 32 bits touches, as one number.
struct Window {
  // At most 5 bytes are touched, which fit the 64-bit value. For first 5 and count 6: begin 0, end
  // 2, shift 16 - 11 = 5. The fields are initialized in the order of their declaration, so `end`
  // must stay ahead of `shift`.
  Window(const uint8_t* bits, size_t first, size_t count)
      : begin(first / 8), end((first + count + 7) / 8), shift(end * 8 - first - count) {
    for (size_t i = begin; i < end; ++i) value = value << 8 | bits[i];
  }

  size_t begin;
  size_t end;
  size_t shift;  ///< The number of bits behind the run.
  uint64_t value = 0;
};

// The pattern must be all ones or all zeros, since each part takes its low bits. For first 5 and
// count 20: 3 head bits, 2 whole bytes from byte 1, and 1 tail bit at 24.
void fillBits(uint32_t pattern, uint8_t* bits, size_t first, size_t count) {
  const size_t head = std::min(count, (8 - first % 8) % 8);
  const size_t tail = (count - head) % 8;
  ummPutBits(pattern, bits, first, head);
  std::fill_n(bits + (first + head) / 8, (count - head) / 8, static_cast<uint8_t>(pattern));
  ummPutBits(pattern, bits, first + count - tail, tail);
}

size_t findBit(bool wanted, const uint8_t* bits, size_t first, size_t count) {
  const size_t end = first + count;
  for (size_t at = first; at < end; at += kWordBits) {
    const size_t width = std::min(kWordBits, end - at);
    // Flipping the piece when a 0 is wanted makes each match a 1.
    const uint64_t matches = ummGetBits(bits, at, width) ^ (wanted ? 0 : lowBits(width));
    // The highest 1 is the earliest match: for a piece at 4 of width 10 with bit width 7, the
    // answer is 4 + 10 - 7 = 7.
    if (matches) return at + width - std::bit_width(matches);
  }
  return end;
}

}  // namespace

uint32_t ummGetBits(const uint8_t* bits, size_t first, size_t count) {
  // An empty run touches no memory.
  if (count == 0) return 0;
  const Window window(bits, first, count);
  return static_cast<uint32_t>(window.value >> window.shift & lowBits(count));
}

void ummPutBits(uint32_t value, uint8_t* bits, size_t first, size_t count) {
  if (count == 0) return;
  const Window window(bits, first, count);
  // Bits of the value above the count are dropped, and the neighbours in the shared bytes are
  // written back as they were read.
  uint64_t merged = (window.value & ~(lowBits(count) << window.shift)) | (value & lowBits(count)) << window.shift;
  for (size_t i = window.end; i > window.begin; merged >>= 8) bits[--i] = static_cast<uint8_t>(merged);
}

void ummSetBits(uint8_t* bits, size_t first, size_t count) { fillBits(UINT32_MAX, bits, first, count); }
void ummClearBits(uint8_t* bits, size_t first, size_t count) { fillBits(0, bits, first, count); }

size_t ummCountBits(const uint8_t* bits, size_t first, size_t count) {
  size_t ones = 0;
  for (size_t done = 0; done < count; done += kWordBits) {
    ones += std::popcount(ummGetBits(bits, first + done, std::min(kWordBits, count - done)));
  }
  return ones;
}

void ummCopyBits(const uint8_t* source, size_t sourceBit, uint8_t* destination, size_t destinationBit, size_t count) {
  const uint8_t* from = source + sourceBit / 8;
  const uint8_t* to = destination + destinationBit / 8;
  // A destination ahead of the source is filled from the front, any other from the back, so no
  // piece overwrites source bits still to be read.
  const bool forwards = from == to ? destinationBit % 8 < sourceBit % 8 : std::less()(to, from);
  for (size_t done = 0; done < count; done += kWordBits) {
    const size_t width = std::min(kWordBits, count - done);
    // Going backwards, 70 bits are copied at offsets 38, 6 and 0, the last piece being 6 bits
    // wide.
    const size_t offset = forwards ? done : count - done - width;
    ummPutBits(ummGetBits(source, sourceBit + offset, width), destination, destinationBit + offset, width);
  }
}

size_t ummFind0inBits(const uint8_t* bits, size_t first, size_t count) { return findBit(false, bits, first, count); }
size_t ummFind1inBits(const uint8_t* bits, size_t first, size_t count) { return findBit(true, bits, first, count); }
