/*
 * Keeps the bits in blocks of consecutive rows and finds a row's block by binary search over the
 * first rows. Inserting and removing shift bits within one block, then correct the starts of the
 * blocks behind it through `resize`. A full block is split and an emptied one erased, so the
 * blocks stay in order and without gaps.
 */
#include "services/values/row_bits.h"

#include <algorithm>

RowBits::RowBits(int32_t rows) {
  // Runs once even for no rows, which gives the sole empty block. Blocks begin half full to leave
  // room: 10000 rows make blocks of 4096, 4096 and 1808.
  int32_t start = 0;
  do {
    blocks_.push_back({start, std::min(kCapacity / 2, rows - start), {}});
    start = blocks_.back().end();
  } while (start < rows);
}

size_t RowBits::blockOf(int32_t row) const {
  // The last block that starts at or before the row. The position behind the last row therefore
  // belongs to the last block, which `insert` needs for appending.
  return std::ranges::upper_bound(blocks_, row, {}, &Block::start) - blocks_.begin() - 1;
}

void RowBits::resize(size_t block, int32_t difference) {
  blocks_[block].size += difference;
  while (++block < blocks_.size()) blocks_[block].start += difference;
}

bool RowBits::test(int32_t row) const {
  const Block& block = blocks_[blockOf(row)];
  return block.bits[row - block.start];
}

int32_t RowBits::countSet() const {
  size_t count = 0;
  for (const Block& block : blocks_) count += block.bits.count();
  return static_cast<int32_t>(count);
}

int32_t RowBits::findSet(int32_t row) const {
  for (size_t number = blockOf(row); number < blocks_.size(); ++number) {
    const Block& block = blocks_[number];
    // Skips a clear block at once; `row` is then the next block's start, so the test works there
    // too.
    if (row == block.start && block.bits.none()) row = block.end();
    for (; row < block.end(); ++row) {
      if (block.bits[row - block.start]) return row;
    }
  }
  return row;
}

void RowBits::assign(int32_t begin, int32_t end, bool value) {
  for (size_t number = blockOf(begin); begin < end; ++number) {
    Block& block = blocks_[number];
    for (; begin < std::min(end, block.end()); ++begin) block.bits[begin - block.start] = value;
  }
}

void RowBits::insert(int32_t row, bool value) {
  const size_t number = blockOf(row);
  Block& block = blocks_[number];
  const int32_t offset = row - block.start;
  // Shifting down and up again clears the bits before `offset`, and the XOR then takes the rest
  // out of the block. No bit is lost at the top, because a block is never full before an
  // insertion.
  const Bits behind = block.bits >> offset << offset;
  block.bits = (block.bits ^ behind) | behind << 1;
  block.bits[offset] = value;
  resize(number, 1);
  if (block.size < kCapacity) return;

  constexpr int32_t kHalf = kCapacity / 2;
  // Copied before the lower half is cut. Inserting it into the vector may move the blocks, so
  // `block` must not be used afterwards.
  const Block upper{block.start + kHalf, kHalf, block.bits >> kHalf};
  block.bits ^= upper.bits << kHalf;
  block.size = kHalf;
  blocks_.insert(blocks_.begin() + number + 1, upper);
}

void RowBits::remove(int32_t row) {
  const size_t number = blockOf(row);
  Block& block = blocks_[number];
  const int32_t offset = row - block.start;
  // Must be cleared first, or the shift would carry the removed row's bit into the row before it.
  block.bits[offset] = false;
  const Bits behind = block.bits >> offset << offset;
  block.bits = (block.bits ^ behind) | behind >> 1;
  resize(number, -1);
  if (block.size == 0 && blocks_.size() > 1) blocks_.erase(blocks_.begin() + number);
}

void RowBits::follow(RowStep step) {
  bool value = false;
  if (step.from >= 0 && step.from < blocks_.back().end()) {
    value = test(step.from);
    remove(step.from);
  }
  // Checked after the removal, so `to` counts in the list without the moved row.
  if (step.to >= 0 && step.to <= blocks_.back().end()) insert(step.to, value);
}
