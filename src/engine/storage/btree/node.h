// A view of one B-tree node in a cached block. The layout is in docs/catalog-format.md.
// A leaf holds keys without the prefix that they share. An entry of a branch holds a child, the number of keys below
// that child and a lower bound for them, which in the first entry is empty.
#pragma once

#include "engine/storage/btree/key.h"

namespace storage {

struct Child {
  uint32_t node = 0;
  uint32_t keys = 0;
};

/// The entries of a node, taken out to be split, merged or packed anew.
struct NodeEntries {
  uint8_t level = 0;
  KeyList keys;
  std::vector<Child> children;  ///< Empty for a leaf.

  /// Whether the entries from `first` to before `end` fit into one node.
  bool fit(size_t first, size_t end) const;
  /// The number of keys in or below them.
  uint32_t weight(size_t first, size_t end) const;
  size_t prefixSize(size_t first, size_t end) const;

  /// For a leaf: adds the ascending keys from `next` on, each once, while all fit into one node. Returns the first
  /// left.
  size_t addWhileFitting(const KeyList& source, size_t next);
};

class Node {
 public:
  static constexpr uint8_t kMaxLevel = 15;

  explicit Node(uint8_t* block) : block_(block) {}
  /// Whether every entry of a block lies inside it; also true for the header and for free nodes, which have none.
  static bool isWellFormed(const uint8_t* block);

  uint8_t level() const { return block_[kLevelAt]; }
  bool isLeaf() const { return level() == 0; }
  uint32_t size() const { return load<uint16_t>(block_ + kCountAt); }
  Bytes prefix() const { return {block_ + kBlockSize - block_[kPrefixSizeAt], block_[kPrefixSizeAt]}; }
  Bytes suffix(uint32_t index) const {
    const uint8_t* cell = block_ + load<uint16_t>(slot(index));
    return {cell + 1, *cell};
  }
  Child child(uint32_t index) const {
    return {load<uint32_t>(slot(index) + kChildAt), load<uint32_t>(slot(index) + kKeysAt)};
  }
  void setChild(uint32_t index, Child child);
  bool isSparse() const;

  /// The first entry that is not below `key`; `exact` tells whether it is equal.
  uint32_t lowerBound(Bytes key, bool& exact) const;
  /// The number of keys below the children before `index`.
  uint32_t keysBefore(uint32_t index) const;

  /// False when there is no room for the key even if the node is packed anew.
  bool mayTake(Bytes key) const;
  /// False when the key lacks the node's prefix or there is no room without packing the node anew.
  bool tryInsert(uint32_t index, Bytes key, Child child = {});
  /// When the first entry of a branch goes, the next one loses its bound.
  void erase(uint32_t index);
  void appendTo(NodeEntries& entries) const;
  void assign(const NodeEntries& entries, size_t first, size_t end);

  /// A block that is no node of the tree but has its checksum and passes isWellFormed().
  void makeBlank();
  uint8_t* payload() const { return block_ + kSlotsAt; }
  bool isBlank() const { return level() == kBlankLevel; }

 private:
  friend struct NodeEntries;
  static constexpr uint8_t kBlankLevel = 0xFF;
  static constexpr size_t kLevelAt = 4, kPrefixSizeAt = 5, kCountAt = 6, kCellsAt = 8, kLiveBytesAt = 10, kSlotsAt = 12;
  static constexpr size_t kChildAt = 2, kKeysAt = 6;
  static constexpr size_t kLeafSlotSize = 2, kBranchSlotSize = 10;

  size_t slotSize() const { return isLeaf() ? kLeafSlotSize : kBranchSlotSize; }
  uint8_t* slot(uint32_t index) const { return block_ + kSlotsAt + index * slotSize(); }
  size_t field(size_t at) const { return load<uint16_t>(block_ + at); }
  void setField(size_t at, size_t value) { store(block_ + at, static_cast<uint16_t>(value)); }

  uint8_t* block_;
};

}  // namespace storage
