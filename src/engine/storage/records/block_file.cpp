#include "engine/storage/records/block_file.h"

#include <numeric>

namespace storage {
namespace {

/// The file's header and a block's header are both five 32-bit words.
using Words = std::array<uint32_t, 5>;

Words readWords(const LogicalFile& file, uint64_t offset) {
  std::array<uint8_t, sizeof(Words)> bytes;
  file.read(offset, bytes);
  Words words;
  for (size_t i = 0; i < words.size(); ++i) {
    words[i] = load<uint32_t>(&bytes[i * sizeof(uint32_t)], file.container().byteOrder());
  }
  return words;
}

void writeWords(const LogicalFile& file, uint64_t offset, const Words& words) {
  std::array<uint8_t, sizeof(Words)> bytes;
  for (size_t i = 0; i < words.size(); ++i) store(&bytes[i * sizeof(uint32_t)], words[i], file.container().byteOrder());
  file.write(offset, bytes);
}

}  // namespace

BlockFile::Header BlockFile::readHeader() const { return std::bit_cast<Header>(readWords(file_, 0)); }

void BlockFile::writeHeader(const Header& header) const { writeWords(file_, 0, std::bit_cast<Words>(header)); }

std::optional<Block> BlockFile::blockAt(uint64_t offset) const {
  const uint64_t size = file_.size();
  if (offset >= size || size - offset < Block::kHeaderSize) return std::nullopt;
  const auto [self, flags, sum, id, length] = readWords(file_, offset);
  auto state = static_cast<BlockState>(flags & static_cast<uint32_t>(BlockState::kRecoverable));
  if (state != BlockState::kFree && state != BlockState::kRecoverable) state = BlockState::kLive;
  const Block block{offset, state, sum, static_cast<int32_t>(id), length};
  if (self != static_cast<uint32_t>(offset) || length > kLargestLength || block.end() > size) return std::nullopt;
  if (state != BlockState::kFree && length == 0) return std::nullopt;
  return block;
}

std::optional<Block> BlockFile::nextBlock(uint64_t offset) const {
  if (const auto block = blockAt(offset)) return block;
  std::vector<uint8_t> window(kPageSize);
  const std::endian order = byteOrder();
  for (const uint64_t size = file_.size(); offset + Block::kHeaderSize <= size;) {
    window.resize(std::min<uint64_t>(window.size(), size - offset));
    file_.read(offset, window);
    for (size_t at = 0; at + sizeof(uint32_t) <= window.size(); ++at, ++offset) {
      if (load<uint32_t>(&window[at], order) != static_cast<uint32_t>(offset)) continue;
      if (const auto block = blockAt(offset)) return block;
    }
  }
  return std::nullopt;
}

uint32_t BlockFile::checksumOf(bool isCurrentFormat, int32_t id, Bytes data) {
  return isCurrentFormat ? checksum(data, static_cast<uint32_t>(id)) : std::accumulate(data.begin(), data.end(), 0U);
}

uint32_t BlockFile::checksumOf(int32_t id, Bytes data) const {
  return checksumOf(file_.container().version() >= kCurrentFormatVersion, id, data);
}

std::optional<std::vector<uint8_t>> BlockFile::readData(const Block& block) const {
  std::vector<uint8_t> data(block.length);
  file_.read(block.offset + Block::kHeaderSize, data);
  if (checksumOf(block.id, data) != block.checksum) return std::nullopt;
  return data;
}

void BlockFile::writeBlockHeader(const Block& block) const {
  writeWords(file_, block.offset,
             {static_cast<uint32_t>(block.offset), static_cast<uint32_t>(block.state), block.checksum,
              static_cast<uint32_t>(block.id), block.length});
}

void BlockFile::write(uint64_t offset, BlockState state, int32_t id, Bytes data) const {
  writeBlockHeader({offset, state, checksumOf(id, data), id, static_cast<uint32_t>(data.size())});
  file_.write(offset + Block::kHeaderSize, data);
}

void BlockFile::forget(uint64_t offset) const { file_.fillWithZeros(offset, sizeof(uint32_t)); }

void BlockFile::markFree(uint64_t offset, uint64_t size) const {
  while (size > 0) {
    const uint64_t piece = size > kLargestLength ? kLargestLength / 2 : size;
    writeBlockHeader({offset, BlockState::kFree, 0, 0, static_cast<uint32_t>(piece - Block::kHeaderSize)});
    offset += piece;
    size -= piece;
  }
}

}  // namespace storage
