/*
 * Flattens the category tree into numbered rows and translates between positions in the full walk
 * and in the visible one. The constructor of Rows walks the tree once, noting for each row where
 * its subtree ends, and then covers the rows below every closed category in a CoveredRanges. What
 * stays uncovered is the visible walk, so opening or closing a category adds or removes one range
 * and leaves the entries alone. That balance holds only if noteOpened is called exactly once for
 * each change of `isOpen`.
 */
#include "base/categories/keyword_rows.h"

#include <bit>

namespace keywords {

// ---- CoveredRanges

CoveredRanges::CoveredRanges(int32_t size)
    : size_(size), leaves_(static_cast<int32_t>(std::bit_ceil<uint32_t>(size))), parts_(2 * size_t(leaves_)) {}

// The level follows from the highest bit of the part number: with 8 leaves, part 1 is 8 wide and
// part 5 is 8 >> 2 = 2.
int32_t CoveredRanges::widthOf(int32_t part) const { return leaves_ >> (std::bit_width<uint32_t>(part) - 1); }

// A range on the part itself covers it whole, whatever its halves say. A leaf has no halves to add
// up.
void CoveredRanges::recount(int32_t part) {
  const int32_t below = part < leaves_ ? parts_[2 * part].covered + parts_[2 * part + 1].covered : 0;
  parts_[part].covered = parts_[part].ranges > 0 ? widthOf(part) : below;
}

// Splits the range into the largest parts that fit. With 8 leaves, positions 1 to 3 become leaf 9
// and part 5, which is positions 2 and 3. Taking a range away must use the same bounds as adding
// it, so that the same parts are counted down.
void CoveredRanges::cover(int32_t first, int32_t end, int32_t change) {
  if (first >= end) return;
  const auto apply = [&](int32_t part) {
    parts_[part].ranges += change;
    recount(part);
  };
  for (int32_t left = first + leaves_, right = end + leaves_; left < right; left /= 2, right /= 2) {
    if (left % 2 == 1) apply(left++);
    if (right % 2 == 1) apply(--right);
  }
  // Sums above the changed parts are now stale. They all lie above the first or the last position,
  // so two climbs from the bottom refresh them.
  for (int32_t left = (first + leaves_) / 2, right = (end - 1 + leaves_) / 2; left > 0; left /= 2, right /= 2) {
    recount(left);
    recount(right);
  }
}

// Starts from the position and subtracts what is covered in every left half that it passes on the
// way up. With 1 to 3 covered, position 5 loses the 3 in part 2 and gets rank 2, after the free
// positions 0 and 4.
std::optional<int32_t> CoveredRanges::rankOf(int32_t position) const {
  int32_t rank = position;
  for (int32_t part = position + leaves_; part > 0; part /= 2) {
    if (parts_[part].ranges > 0) return std::nullopt;
    if (part > 1 && part % 2 == 1) rank -= parts_[part - 1].covered;
  }
  return rank;
}

// The reverse of rankOf: goes down from the whole, and steps to the right half when the left has
// too few free positions. Padding up to the power of two counts as free here, which is why the
// rank must be below countFree.
int32_t CoveredRanges::positionOf(int32_t rank) const {
  int32_t part = 1;
  while (part < leaves_) {
    part *= 2;
    if (const int32_t free = widthOf(part) - parts_[part].covered; rank >= free) {
      rank -= free;
      ++part;
    }
  }
  return part - leaves_;
}

// ---- Rows

Rows::Rows(Node& root) : entries_(walk(root)), closed_(static_cast<int32_t>(entries_.size())) {
  for (int32_t row = 0; row < std::ssize(entries_); ++row) {
    // Ranges may nest. When an outer category is opened, the range of a closed one inside it
    // remains and keeps its rows covered.
    if (entries_[row].end > row + 1 && !entries_[row].node->isOpen()) closed_.cover(row + 1, entries_[row].end, 1);
  }
}

// `levels` holds the siblings still to come at each depth, and `entered` the rows whose kids are
// being walked. A level that runs out fixes the end of its category: A with kids B and C, then D,
// gives rows 0 to 3, and A ends at 3. Top-level rows have depth 1.
std::vector<Rows::Entry> Rows::walk(Node& root) {
  std::vector<Entry> entries;
  std::vector<std::span<Node* const>> levels{root.kids.sorted()};
  std::vector<int32_t> entered;
  while (!levels.front().empty() || !entered.empty()) {
    const auto row = static_cast<int32_t>(entries.size());
    if (levels.back().empty()) {
      entries[entered.back()].end = row;
      entered.pop_back();
      levels.pop_back();
      continue;
    }
    Node* node = levels.back().front();
    levels.back() = levels.back().subspan(1);
    node->fullRow = row;
    entries.push_back({node, static_cast<int32_t>(levels.size()), row + 1});
    if (node->has(kwHidden) || !node->has(kwHasKids)) continue;
    entered.push_back(row);
    levels.push_back(node->kids.sorted());
  }
  return entries;
}

void Rows::noteOpened(const Node& node) {
  // `isOpen` has its new value already, so an open node now means taking its range away.
  if (holds(node)) closed_.cover(node.fullRow + 1, entries_[node.fullRow].end, node.isOpen() ? -1 : 1);
}

std::optional<int32_t> Rows::rowOf(const Node& node, bool visibleOnly) const {
  if (!holds(node)) return std::nullopt;
  return visibleOnly ? closed_.rankOf(node.fullRow) : node.fullRow;
}

std::vector<Rows::Row> Rows::slice(bool visibleOnly, int32_t first, int32_t count) const {
  std::vector<Row> rows;
  if (first < 0 || first >= (visibleOnly ? countVisible() : std::ssize(entries_))) return rows;
  int32_t position = visibleOnly ? closed_.positionOf(first) : first;

  // The rows before this one lie below a category that is not expanded.
  int32_t collapsedUntil = 0;
  const auto pass = [&](const Node& node) {
    if (!node.has(kwExpanded)) collapsedUntil = std::max(collapsedUntil, entries_[node.fullRow].end);
  };
  if (!visibleOnly) {
    // A full walk may start in the middle of a collapsed subtree, whose ancestors the loop below
    // will not meet.
    for (const Node* above = entries_[position].node->parent; above->id != 0; above = above->parent) pass(*above);
  }
  while (position < std::ssize(entries_) && std::ssize(rows) < count) {
    const Entry& entry = entries_[position];
    rows.push_back({entry.node->id, entry.depth, position >= collapsedUntil});
    pass(*entry.node);
    // The visible walk jumps over everything below a closed category; the full one goes row by
    // row.
    position = visibleOnly && !entry.node->isOpen() ? entry.end : position + 1;
  }
  return rows;
}

}  // namespace keywords
