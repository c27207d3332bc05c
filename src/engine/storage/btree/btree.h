// A B+-tree of keys in one logical file. Branches count the keys below each child, so positions cost no more than
// keys do. Threads and failures are as for every KeySet. A full disk shows before a change begins, never within it.
#pragma once

#include <optional>

#include "engine/storage/btree/key_set.h"
#include "engine/storage/btree/node.h"
#include "engine/storage/container/logical_file.h"

namespace storage {

class BTree final : public KeySet {
 public:
  /// Numbers that the tree keeps for its user.
  using Notes = std::array<uint64_t, 3>;

  /// Replaces whatever the file holds by an empty tree.
  static BTree create(LogicalFile file);
  static BTree open(LogicalFile file);
  /// For a search through the pages of a container: whether a block is an intact node, and what a tree's first one
  /// notes.
  static bool isNode(Bytes block);
  static std::optional<Notes> notesIn(Bytes block);

  uint32_t count() const override { return count_; }
  Place find(Bytes key) const override;
  Place insert(Bytes key) override;
  Place remove(Bytes key) override;
  void insertSorted(const KeyList& keys) override;
  /// The keys are in ascending order; those that are missing change nothing.
  void removeSorted(const KeyList& keys);
  void scan(uint32_t position, uint32_t limit, const Visitor& visit) const override;

  /// The key at a position; none beyond the end.
  std::optional<Key> at(uint32_t position) const;
  /// The first key that is not below `key`.
  std::optional<Key> firstFrom(Bytes key) const;
  /// Claims the space that so many insertions can need.
  void reserve(uint32_t insertions);

  const LogicalFile& file() const { return file_; }
  const Notes& notes() const { return notes_; }
  /// While a tree is partial, since some of its changes are kept elsewhere, programs that don't know of those take it
  /// for damaged. They would miss keys, and bring back others.
  void setNotes(const Notes& notes, bool isPartial = false);

 private:
  struct Step {
    PinnedBlock block;
    uint32_t number = 0;
    uint32_t index = 0;
    Node node() const { return Node(block.data()); }
  };
  /// The way from the root to a place in a leaf, by level: the leaf comes first.
  struct Path {
    std::array<Step, Node::kMaxLevel + 1> steps;
    Place place{0, false};
  };

  explicit BTree(LogicalFile file) : file_(file) {}
  PinnedBlock pin(uint32_t number, Access access) const;
  PinnedBlock pinNode(uint32_t number, uint32_t level, Access access) const;
  Path descend(Bytes key, Access access) const;
  void scanNode(uint32_t number, uint32_t level, uint32_t skip, uint32_t& limit, const Visitor& visit) const;

  void addToCounts(Path& path, int32_t change);
  void insertAt(Path& path, uint32_t level, Bytes key, Child child);
  size_t chooseSplit(const Path& path, const NodeEntries& entries) const;
  void split(Path& path, const NodeEntries& entries);
  void linkSibling(Path& path, uint32_t level, Child left, Child right, Bytes bound);
  static std::optional<Bytes> boundAbove(const Path& path, uint32_t rootLevel);
  size_t fillLeaf(Path& path, const KeyList& keys, size_t next);
  size_t appendLeaf(Path& path, const KeyList& keys, size_t next);
  void tidyAfterRemoval(Path& path, bool wasSparse);
  void dropEmptyNodes(Path& path);
  void mergeWithNeighbour(Path& path);
  void shortenTree();

  Step allocateNode();
  void freeNode(Step& step);
  void writeHeader();

  LogicalFile file_;
  uint32_t root_ = 0;
  uint32_t rootLevel_ = 0;
  uint32_t count_ = 0;
  uint32_t nodesUsed_ = 0;
  uint32_t firstFreeNode_ = 0;
  uint64_t nodesReserved_ = 0;
  Notes notes_{};
  bool isPartial_ = false;
};

}  // namespace storage
