// Sets of record IDs while a query is evaluated, and where they come from. Failures are thrown (see guarded.h).
#pragma once

#include <cstdint>
#include <vector>

#include "engine/storage/io/guarded.h"

struct ISortedIndex;

namespace query {

/// Ascending, without repeats.
using IDSet = std::vector<int32_t>;

/// The entries of an index from `first` to before `end`.
struct IndexRange {
  int32_t size() const { return end > first ? end - first : 0; }

  int32_t first = 0;
  int32_t end = 0;
  bool hasOneKey = false;  ///< So the record IDs ascend.
};

IDSet toSet(std::vector<int32_t> ids);
IDSet unionOf(IDSet left, IDSet right);
IDSet intersectionOf(const IDSet& left, const IDSet& right);
IDSet differenceOf(const IDSet& left, const IDSet& right);

/// Ascending, without overlaps.
using Ranges = std::vector<IndexRange>;

Ranges overlapOf(const Ranges& left, const Ranges& right);
Ranges gapsBetween(ISortedIndex* index, const Ranges& ranges);
IndexRange wholeIndex(ISortedIndex* index);
IDSet recordsIn(ISortedIndex* index, const std::vector<IndexRange>& ranges);
/// A search, for a range with one key.
bool holdsRecord(ISortedIndex* index, IndexRange range, int32_t id);

/// The entries with keys from `low` to `high`.
template <typename Index, typename Key>
IndexRange rangeBetween(Index* index, const Key& low, const Key& high) {
  IndexRange range;
  storage::check(index->findFirst(low, &range.first));
  storage::check(index->findLast(high, &range.end));
  ++range.end;
  range.hasOneKey = low == high;
  return range;
}

}  // namespace query
