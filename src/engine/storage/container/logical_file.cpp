/*
 * Maps byte ranges of a logical file onto blocks that the container pins. Reads and writes are cut
 * at block boundaries, and write() lengthens the file before it pins a block. Moving and
 * zero-filling go through read() and write() in pieces of one page, so they need no room for the
 * whole range in memory.
 */
#include "engine/storage/container/logical_file.h"

#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

constexpr uint64_t kLargestSize = uint64_t{1} << 41;
constexpr uint64_t kGrowthShare = 8;
constexpr uint64_t kLargestSpare = uint64_t{8} << 20;

}  // namespace

void LogicalFile::growTo(uint64_t bytes) const {
  require(bytes < kLargestSize, Fault::kContainerTooLarge);
  if (bytes > size()) setPages(static_cast<int32_t>(divideUp(bytes, kPageSize)));
}

// A file of 16 MB that needs one byte more gets 2 MB of spare room, one of 1 GB gets 8 MB, and
// neither more than an eighth of the container's room to grow.
void LogicalFile::reserve(uint64_t bytes) const {
  const uint64_t present = size();
  if (bytes <= present) return;
  try {
    const uint64_t others = container_->roomToGrow() / kGrowthShare;
    growTo(std::max(bytes, present + std::min({present / kGrowthShare, kLargestSpare, others})));
  } catch (const StorageError& error) {
    if (!isLackOfRoom(error.fault())) throw;
    // The spare room may be what did not fit, so the bare need gets its own attempt.
    growTo(bytes);
  }
}

void LogicalFile::read(uint64_t offset, MutableBytes bytes) const {
  // Subtracting from the limit avoids the sum of offset and size, which could overflow.
  require(offset < kLargestSize && bytes.size() < kLargestSize - offset, Fault::kDamaged);
  forEachPiece(offset, bytes, kBlockSize, [&](uint32_t block, uint32_t inner, MutableBytes piece) {
    std::memcpy(piece.data(), container_->pin(number_, block, Access::kRead).data() + inner, piece.size());
  });
}

void LogicalFile::write(uint64_t offset, Bytes bytes) const {
  growTo(offset + bytes.size());
  forEachPiece(offset, bytes, kBlockSize, [&](uint32_t block, uint32_t inner, Bytes piece) {
    const Access access = piece.size() == kBlockSize ? Access::kOverwrite : Access::kWrite;
    std::memcpy(container_->pin(number_, block, access).data() + inner, piece.data(), piece.size());
  });
}

void LogicalFile::move(uint64_t offset, uint64_t length, int64_t distance) const {
  if (length == 0 || distance == 0) return;
  require(static_cast<int64_t>(offset) + distance >= 0 && offset + length <= size(), Fault::kBadArgument);
  growTo(offset + length + distance);
  std::array<uint8_t, kPageSize> buffer;
  for (uint64_t done = 0; done < length;) {
    const MutableBytes piece = MutableBytes(buffer).first(std::min<uint64_t>(buffer.size(), length - done));
    // The ranges may overlap: a move towards the end starts with the last piece, a move towards
    // the beginning with the first, so no piece is overwritten before it is read.
    const uint64_t from = distance < 0 ? offset + done : offset + length - done - piece.size();
    read(from, piece);
    write(from + distance, piece);
    done += piece.size();
  }
}

void LogicalFile::fillWithZeros(uint64_t offset, uint64_t length) const {
  static constexpr std::array<uint8_t, kPageSize> kZeros{};
  for (uint64_t done = 0; done < length; done += kZeros.size()) {
    write(offset + done, Bytes(kZeros).first(std::min<uint64_t>(kZeros.size(), length - done)));
  }
}

}  // namespace storage
