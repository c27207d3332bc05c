/*
 * Combines sets of record IDs and ranges of index entries while a query is evaluated. toSet
 * establishes the order that the union, intersection and difference depend on, as these merge
 * their inputs in one pass. Ranges are narrowed or inverted as positions first, and recordsIn then
 * reads the IDs at those positions and makes a set of them.
 */
#include "engine/query/id_set.h"

#include <algorithm>
#include <numeric>

#include "engine/storage/index/sort_distinct.h"
#include "engine/storage/index_interfaces.h"

using storage::check;

namespace query {

IDSet toSet(std::vector<int32_t> ids) {
  storage::sortDistinct(ids);
  return ids;
}

IDSet unionOf(IDSet left, IDSet right) {
  if (left.empty()) return right;
  IDSet result;
  std::ranges::set_union(left, right, std::back_inserter(result));
  return result;
}

IDSet intersectionOf(const IDSet& left, const IDSet& right) {
  IDSet result;
  std::ranges::set_intersection(left, right, std::back_inserter(result));
  return result;
}

IDSet differenceOf(const IDSet& left, const IDSet& right) {
  IDSet result;
  std::ranges::set_difference(left, right, std::back_inserter(result));
  return result;
}

Ranges overlapOf(const Ranges& left, const Ranges& right) {
  Ranges overlap;
  for (const IndexRange& one : left) {
    for (const IndexRange& other : right) {
      // Entries 0 to before 10 and 5 to before 20 share 5 to before 10. A part of a range with one
      // key has one key too.
      const IndexRange common{std::max(one.first, other.first), std::min(one.end, other.end),
                              one.hasOneKey || other.hasOneKey};
      if (common.size() > 0) overlap.push_back(common);
    }
  }
  return overlap;
}

Ranges gapsBetween(ISortedIndex* index, const Ranges& ranges) {
  Ranges gaps{wholeIndex(index)};
  for (const IndexRange& range : ranges) {
    // Cuts the last gap short and opens a new one behind the range. Of 100 entries, 10 to before
    // 20 and 50 to before 60 leave 0 to 10, 20 to 50 and 60 to 100. The ranges must ascend for
    // this.
    if (range.size() > 0) gaps.push_back({range.end, std::exchange(gaps.back().end, range.first)});
  }
  return gaps;
}

IndexRange wholeIndex(ISortedIndex* index) {
  IndexRange range;
  check(index->count(&range.end));
  return range;
}

IDSet recordsIn(ISortedIndex* index, const std::vector<IndexRange>& ranges) {
  std::vector<int32_t> ids;
  for (const IndexRange& range : ranges) {
    int32_t count = range.size();
    if (count == 0) continue;
    const size_t start = ids.size();
    ids.resize(start + count);
    // `count` goes in as the number wanted and comes back as the number read, to which the list is
    // then cut.
    check(index->readRecordIds(range.first, &count, &ids[start]));
    ids.resize(start + count);
  }
  return toSet(std::move(ids));
}

// Halves the range at each step, which works only while the IDs ascend, thus within one key.
bool holdsRecord(ISortedIndex* index, IndexRange range, int32_t id) {
  while (range.size() > 0) {
    const int32_t middle = std::midpoint(range.first, range.end);
    int32_t count = 1;
    int32_t found = 0;
    check(index->readRecordIds(middle, &count, &found));
    storage::require(count == 1, storage::Fault::kInconsistent);
    if (found == id) return true;
    (found < id ? range.first : range.end) = found < id ? middle + 1 : middle;
  }
  return false;
}

}  // namespace query
