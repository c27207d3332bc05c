#include "engine/query/id_set.h"

#include <algorithm>
#include <bit>
#include <numeric>

#include "engine/storage/index_interfaces.h"

using storage::check;

namespace query {
namespace {

constexpr int64_t kWordBits = 64;
/// A bitmap beats sorting until it has about this many words for each ID.
constexpr int64_t kMaxWordsPerID = 16;

void sortThroughBitmap(std::vector<int32_t>& ids, int64_t lowest, size_t words) {
  std::vector<uint64_t> bitmap(words);
  for (const int32_t id : ids) bitmap[(id - lowest) / kWordBits] |= uint64_t{1} << (id - lowest) % kWordBits;
  ids.clear();
  for (size_t word = 0; word < words; ++word) {
    for (uint64_t bits = bitmap[word]; bits != 0; bits &= bits - 1) {
      ids.push_back(static_cast<int32_t>(lowest + word * kWordBits + std::countr_zero(bits)));
    }
  }
}

}  // namespace

IDSet toSet(std::vector<int32_t> ids) {
  if (std::ranges::adjacent_find(ids, std::greater_equal()) == ids.end()) return ids;
  const auto [lowest, highest] = std::ranges::minmax(ids);
  const int64_t words = (int64_t{highest} - lowest) / kWordBits + 1;
  if (words <= kMaxWordsPerID * std::ssize(ids)) {
    sortThroughBitmap(ids, lowest, words);
  } else {
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
  }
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
    check(index->readRecordIds(range.first, &count, &ids[start]));
    ids.resize(start + count);
  }
  return toSet(std::move(ids));
}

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
