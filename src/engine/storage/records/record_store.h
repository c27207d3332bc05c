// Records as bytes under their IDs: a block file, an index from IDs to blocks, and an index of the free and the
// recoverable blocks. Both indexes can be made again from the blocks.
// Reads may run side by side; a change needs a Container::Change and the store to itself. Failures are thrown, and a
// full disk shows before a change begins.
#pragma once

#include "engine/storage/btree/btree.h"
#include "engine/storage/records/block_file.h"

namespace storage {

class RecordStore {
 public:
  /// Called once for each live record; false asks to stop.
  using Progress = std::function<bool()>;
  struct Recovered {
    int32_t id;
    std::vector<int32_t> relatedIDs;
  };

  /// What the ID index of a store tells about it.
  struct IndexNote {
    int32_t owner;  ///< The store's logical file.
    uint64_t end;
    uint64_t liveBytes;
  };
  /// From a tree's first block, which may lie anywhere.
  static std::optional<IndexNote> readIndexNote(Bytes block);

  static RecordStore create(LogicalFile file);
  static RecordStore open(LogicalFile file);
  /// Makes a sound store of whatever intact blocks the file holds.
  static RecordStore rebuild(LogicalFile file, const Progress& progress);
  /// Whether two indexes name the file as their owner.
  static bool isStore(LogicalFile file);
  /// Deletes the logical files of the indexes, as far as they can be recognised.
  static void deleteIndexes(LogicalFile file);

  /// Reads every block: whether all are intact, and the indexes list just the live ones, the recoverable ones and what
  /// lies free between them.
  bool agreesWithBlocks() const;

  uint32_t count() const { return ids_.count(); }
  KeySet::Place find(int32_t id) const;
  std::optional<int32_t> firstIDFrom(int32_t id) const;
  void readIDs(uint32_t position, uint32_t limit, const std::function<void(int32_t)>& take) const;
  std::vector<uint8_t> read(int32_t id) const;
  /// Nothing for a record that is missing or damaged.
  std::optional<std::vector<uint8_t>> readIfSound(int32_t id) const;

  /// Changes meet damage in the blocks without a failure: they leave the space of such a block to a repair.
  bool hasFoundDamage() const { return damageFound_; }

  int32_t newID();
  /// Answers the highest ID that is not new any more.
  int32_t continueBehind(int32_t id);
  int32_t lastID() const { return header_.lastID; }
  void add(int32_t id, Bytes data);
  void replace(int32_t id, Bytes data);
  void remove(int32_t id);
  void removeRecoverably(int32_t id, std::span<const int32_t> relatedIDs);
  std::optional<Recovered> recoverOne();
  uint32_t recoverableCount() const;

  bool isMarkedAsChanging() const { return (header_.flags & BlockFile::Header::kChanging) != 0; }
  void markAsChanging(bool changing);
  uint64_t liveBytes() const { return liveBytes_; }
  uint64_t reclaimableBytes() const { return end_ - BlockFile::kFirstBlock - liveBytes_; }

  /// Gives up the recoverable records, moves up to `mostBytes` of records down over the gaps, and shortens the file
  /// when none are left. Whether it has finished. The store is whole after each such portion.
  bool compact(uint64_t mostBytes, const Progress& progress);

 private:
  RecordStore(BlockFile blocks, const BlockFile::Header& header, BTree ids, BTree space);
  static RecordStore withEmptyIndexes(LogicalFile file, BlockFile::Header header);
  void indexBlocks(const Progress& progress);
  void clearTail();
  void save();

  std::optional<uint64_t> offsetOf(int32_t id) const;
  Block blockAt(uint64_t offset, BlockState state, int32_t id) const;
  Block liveBlock(int32_t id) const;
  std::optional<Block> soundBlockAt(uint64_t offset, BlockState state, int32_t id) const;
  std::vector<uint8_t> dataOf(const Block& block) const;
  /// Cuts them off the data of a recoverable block; nothing when they are damaged.
  std::optional<std::vector<int32_t>> takeRelatedIDs(std::vector<uint8_t>& data) const;
  void reserveFor(size_t length);
  uint64_t place(BlockState state, int32_t id, Bytes data);
  void addLive(int32_t id, Bytes data);
  void dropLive(int32_t id, uint64_t offset);

  uint64_t allocate(uint64_t size);
  void release(uint64_t offset, uint64_t size);
  void listGap(uint64_t offset, uint64_t size);
  void unlistGap(uint64_t offset, uint64_t size);
  void releaseRecoverable();
  /// The next block behind a gap, which must hold a record that can be read; `next` skips the gaps on the way.
  std::optional<Block> blockBehindGap(uint64_t& next);

  BlockFile blocks_;
  BlockFile::Header header_;
  BTree ids_;
  BTree space_;
  uint64_t end_ = BlockFile::kFirstBlock;
  uint64_t liveBytes_ = 0;
  bool damageFound_ = false;
};

}  // namespace storage
