// The rows of a keyword list's two walks. It is made for one shape of the tree, and must be made anew when that
// changes; opening or closing a category costs only the logarithm of their number.
#pragma once

#include <optional>
#include <vector>

#include "base/categories/keyword_node.h"

namespace keywords {

/// Positions, and how many of them lie in none of a changing set of ranges.
class CoveredRanges {
 public:
  explicit CoveredRanges(int32_t size);

  /// `change` is 1 to add the range, and -1 to take one away that has been added.
  void cover(int32_t first, int32_t end, int32_t change);
  int32_t countFree() const { return size_ - parts_[1].covered; }
  /// How many free positions come before this one; nothing when it is covered.
  std::optional<int32_t> rankOf(int32_t position) const;
  /// `rank` is below countFree.
  int32_t positionOf(int32_t rank) const;

 private:
  /// Part 1 is all positions, and parts 2n and 2n + 1 are the halves of part n.
  struct Part {
    int32_t ranges = 0;  ///< Those that hold this part, but not the one above it.
    int32_t covered = 0;
  };

  void recount(int32_t part);
  int32_t widthOf(int32_t part) const;

  const int32_t size_;
  const int32_t leaves_;
  std::vector<Part> parts_;
};

class Rows {
 public:
  struct Row {
    int32_t id;
    int32_t depth;
    /// All its ancestors are expanded.
    bool visible;
  };

  explicit Rows(Node& root);

  /// Call it when `isOpen` of a node has changed and nothing else has.
  void noteOpened(const Node& node);

  int32_t countVisible() const { return closed_.countFree(); }
  /// Nothing when the walk does not come by the node.
  std::optional<int32_t> rowOf(const Node& node, bool visibleOnly) const;
  /// Of a node that has a row.
  int32_t depthOf(const Node& node) const { return entries_[node.fullRow].depth; }
  /// Those of the rows that there are.
  std::vector<Row> slice(bool visibleOnly, int32_t first, int32_t count) const;

 private:
  struct Entry {
    const Node* node;
    int32_t depth;
    /// The row after the last one below it.
    int32_t end;
  };

  static std::vector<Entry> walk(Node& root);
  bool holds(const Node& node) const {
    return node.fullRow < std::ssize(entries_) && entries_[node.fullRow].node == &node;
  }

  /// The full walk. The visible one is what lies below no closed category.
  const std::vector<Entry> entries_;
  CoveredRanges closed_;
};

}  // namespace keywords
