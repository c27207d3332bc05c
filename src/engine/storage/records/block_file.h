// The logical file of a record store as a chain of blocks, each with its own position and checksum, so that the
// records can be found again without any index. The layout is in docs/catalog-format.md. It keeps no state.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/storage/container/logical_file.h"

namespace storage {

enum class BlockState : uint32_t {
  kLive = 0,
  kFree = 1,
  kRecoverable = 3,  ///< Deleted, but kept: the record, then related IDs, then their number.
};

struct Block {
  static constexpr uint32_t kHeaderSize = 20;

  uint64_t offset = 0;
  BlockState state = BlockState::kFree;
  uint32_t checksum = 0;
  int32_t id = 0;
  uint32_t length = 0;

  uint64_t size() const { return uint64_t{kHeaderSize} + length; }
  uint64_t end() const { return offset + size(); }
};

class BlockFile {
 public:
  /// The five numbers in front of the first block.
  struct Header {
    static constexpr uint32_t kChanging = 0x80000000;

    uint32_t flags = 0;
    int32_t lastID = 0;
    uint32_t recordCount = 0;
    int32_t idIndexFile = 0;
    int32_t spaceIndexFile = 0;
  };
  static constexpr uint64_t kFirstBlock = 20;
  static constexpr uint32_t kLargestLength = uint32_t{1} << 30;

  explicit BlockFile(LogicalFile file) : file_(file) {}
  const LogicalFile& file() const { return file_; }
  std::endian byteOrder() const { return file_.container().byteOrder(); }

  Header readHeader() const;
  void writeHeader(const Header& header) const;

  /// The block that begins at `offset`; none when there is no plausible header.
  std::optional<Block> blockAt(uint64_t offset) const;
  /// The first block at or after `offset`, searched byte by byte.
  std::optional<Block> nextBlock(uint64_t offset) const;
  /// None when the data fail their checksum.
  std::optional<std::vector<uint8_t>> readData(const Block& block) const;

  /// Of the data in a block; version 11 has a weaker one.
  static uint32_t checksumOf(bool isCurrentFormat, int32_t id, Bytes data);

  void write(uint64_t offset, BlockState state, int32_t id, Bytes data) const;
  /// Makes a block unrecognisable whose space cannot be told.
  void forget(uint64_t offset) const;
  /// Covers `size` bytes, which are none or at least a header's, with free blocks.
  void markFree(uint64_t offset, uint64_t size) const;

 private:
  uint32_t checksumOf(int32_t id, Bytes data) const;
  void writeBlockHeader(const Block& block) const;

  LogicalFile file_;
};

}  // namespace storage
