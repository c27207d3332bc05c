// The items of a multi-catalog collection in their order. Inserting, removing and finding one item take about the same
// time in a list of a million as in a small one. Safe to call from any thread; each call is one step.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"

template <>
struct std::hash<tRecordRec> {
  size_t operator()(const tRecordRec& item) const noexcept {
    return uint64_t{static_cast<uint32_t>(item.catalogID)} << 32 | static_cast<uint32_t>(item.recordID);
  }
};

class ItemList {
 public:
  using Items = std::vector<tRecordRec>;
  static constexpr int32_t kNotFound = -1;

  int32_t count() const;
  std::optional<tRecordRec> at(int32_t position) const;
  /// Cut to what exists.
  Items range(int32_t first, int32_t count) const;
  Items all() const;
  int32_t find(const tRecordRec& item);
  /// Differs after every change.
  uint64_t version() const;

  /// Answers where the item is now: a position outside the list is its end, and an item that is there stays.
  int32_t insert(int32_t position, const tRecordRec& item);
  /// Appends those that are not there yet, and answers them.
  Items appendNew(std::span<const tRecordRec> items);
  /// Answers where the item was.
  int32_t remove(const tRecordRec& item);
  /// The item ends up at `to`, or at the end.
  bool move(int32_t from, int32_t to);
  /// Changes the list as a whole, in linear time. `change` must not call the list; it is told the current version.
  void edit(const std::function<void(Items& items, uint64_t version)>& change);

 private:
  /// The list is a row of these, so that a change moves only its neighbours.
  struct Block {
    Items items;
    size_t number = 0;
  };
  struct Place {
    Block* block;
    int32_t offset;
  };

  /// Tells the block of an item. A catalog numbers its records densely, so neighbouring IDs share a page and a
  /// million items are entered without an allocation for each.
  class Directory {
   public:
    Block* find(const tRecordRec& item) const;
    Block*& operator[](const tRecordRec& item) { return pages_[pageOf(item)][item.recordID & kSlotMask]; }

   private:
    static constexpr int32_t kSlotMask = 0x7F;
    static tRecordRec pageOf(const tRecordRec& item) { return {item.catalogID, item.recordID & ~kSlotMask}; }

    std::unordered_map<tRecordRec, std::array<Block*, kSlotMask + 1>> pages_;
  };

  Items slice(int32_t first, int32_t count) const;
  Place placeAt(int32_t position) const;
  int32_t startOf(const Block& block) const;
  int32_t positionOf(const tRecordRec& item);
  void insertAt(int32_t position, const tRecordRec& item);
  void removeAt(int32_t position);
  void split(Block& block);
  void addToSize(const Block& block, int32_t difference);
  void renumberBlocks();
  bool isEntered(const Block& block) const { return block.number < enteredBlocks_; }
  void enter(const tRecordRec& item, Block& block);
  const Block* firstBlockWith(const tRecordRec& item);

  mutable std::mutex lock_;
  std::vector<std::unique_ptr<Block>> blocks_;
  /// A binary indexed tree over the sizes of the blocks.
  std::vector<int32_t> sizeSums_;
  /// Covers the first `enteredBlocks_` blocks. Each search enters a few more and scans the rest, so that none waits
  /// for all of them, and a list that is only shown pays nothing.
  Directory blockOf_;
  size_t enteredBlocks_ = 0;
  /// An item repeats only when its catalog is a member twice. The directory cannot tell that, so all is scanned.
  bool hasRepeats_ = false;
  int32_t count_ = 0;
  uint64_t version_ = 0;
};
