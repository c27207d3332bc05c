/*
 * Refines an index's order among records whose keys are equal, by their whole folded texts and
 * then by ID. The index decides where such a run begins and ends; the order inside it is kept by
 * key in `runs_` and checked against the index when used. `arrange` corrects a range that was
 * read, and `placeOf` finds one record's position. Both rely on `forget` being called when a text
 * changes, because the checks compare IDs or counts and do not notice a new text under an old ID.
 */
#include "engine/collection/long_texts.h"

#include <algorithm>
#include <numeric>

#include "base/text/case_folding.h"

using query::IDSet;
using query::IndexRange;
using storage::check;

namespace collection {
namespace {

constexpr int32_t kMostTextsRead = 10'000;
/// Few texts agree so far, and those are read again.
constexpr size_t kStartLength = 1000;
constexpr size_t kMostMemory = size_t{4} << 20;
constexpr size_t kMemoryOfAnEntry = 80;
/// With more new records than a part of all, sorting anew takes less time.
constexpr size_t kPartAddedSingly = 16;

std::u16string keyOf(std::u16string_view text) { return text::stripUpper(text.substr(0, IStringIndex::kKeyLength)); }

}  // namespace

LongTexts::LongTexts(IStringIndex* index, ReadText readText) : index_(index), readText_(std::move(readText)) {
  std::vector<std::pair<int32_t, int32_t>> runs;
  check(index_->findCutTexts(0, INT32_MAX, &runs));
  const auto add = [](int64_t sum, const auto& run) { return sum + run.second - run.first; };
  // Decided once, for the object's lifetime. Each pair is a start and the position behind the end,
  // so 10 and 14 count as 4 texts.
  isActive_ = std::accumulate(runs.begin(), runs.end(), int64_t{0}, add) <= kMostTextsRead;
  hasRuns_ = !runs.empty();
}

// ---- The texts

std::u16string LongTexts::wholeTextOf(int32_t id) const { return text::stripUpper(readText_(id)); }

// The reference survives the adding of other entries, which `isBefore` needs, but not
// `limitMemory` or a `forget` of the same ID.
const std::u16string& LongTexts::startOf(int32_t id) {
  const auto [entry, isNew] = starts_.try_emplace(id);
  if (isNew) {
    entry->second = text::stripUpper(readText_(id).view().substr(0, kStartLength));
    memory_ += kMemoryOfAnEntry + entry->second.size() * sizeof(char16_t);
  }
  return entry->second;
}

// Drops all starts at once, so no reference from `startOf` may be in use. A start of 1000
// characters counts as 2080 bytes, which allows about 2016 of them.
void LongTexts::limitMemory() {
  if (memory_ <= kMostMemory) return;
  starts_ = {};
  memory_ = 0;
}

std::strong_ordering LongTexts::compare(std::u16string_view text, int32_t id) {
  const std::u16string& start = startOf(id);
  const auto order = text.substr(0, kStartLength) <=> start;
  // Whole texts are read only when the starts agree over their full 1000 characters, and they are
  // not kept.
  return order == 0 && start.size() == kStartLength ? text <=> wholeTextOf(id) : order;
}

bool LongTexts::isBefore(int32_t left, int32_t right) {
  const std::u16string& start = startOf(left);
  auto order = start <=> startOf(right);
  if (order == 0 && start.size() == kStartLength) order = wholeTextOf(left) <=> wholeTextOf(right);
  // The ID settles equal texts, which gives sorting and binary search a strict order.
  return order < 0 || (order == 0 && left < right);
}

void LongTexts::forget(std::u16string_view text, int32_t id) {
  if (text.size() < IStringIndex::kKeyLength) return;
  starts_.erase(id);
  const auto entry = runs_.find(keyOf(text));
  if (entry == runs_.end()) return;
  auto& [records, order] = entry->second;
  const auto place = std::ranges::lower_bound(records, id);
  if (place == records.end() || *place != id) return;
  // Taking the record out of both lists makes the next use see it as new and place it by its
  // present text.
  records.erase(place);
  order.erase(std::ranges::find(order, id));
  if (records.empty()) runs_.erase(entry);
}

// ---- The runs

std::u16string LongTexts::keyAt(int32_t position) const {
  struct : IndexEntryFilter {
    int32_t wantedCount() override { return 1; }
    bool accepts(int32_t) override { return true; }
  } first;
  std::u16string key;
  const auto take = [&](std::span<const IStringIndex::Entry> entries) {
    key = entries.front().text;
    return true;
  };
  bool done = false;
  check(index_->browseEntries(first, -1, take, &position, &done));
  return key;
}

void LongTexts::add(Run& run, int32_t id) {
  run.records.insert(std::ranges::lower_bound(run.records, id), id);
  const auto isAfter = [&](int32_t other) { return isBefore(other, id); };
  run.order.insert(std::ranges::partition_point(run.order, isAfter), id);
}

void LongTexts::bringUpToDate(Run& run, IndexRange range) {
  IDSet records(range.size());
  int32_t count = range.size();
  check(index_->readRecordIds(range.first, &count, records.data()));
  if (records == run.records) return;
  const IDSet come = query::differenceOf(records, run.records);
  // Of 160 records, up to 10 new ones are inserted singly; 11 cause a full sort.
  if (come.size() > records.size() / kPartAddedSingly) {
    run.order = records;
    run.records = std::move(records);
    std::ranges::sort(run.order, [this](int32_t left, int32_t right) { return isBefore(left, right); });
    return;
  }
  std::erase_if(run.order, [&](int32_t id) { return !std::ranges::binary_search(records, id); });
  run.records = query::intersectionOf(run.records, records);
  for (const int32_t id : come) add(run, id);
}

int32_t LongTexts::search(const Run& run, std::u16string_view text, int32_t id) {
  const std::vector<int32_t>& order = run.order;
  size_t first = 0;
  size_t last = order.size();
  while (first < last) {
    size_t middle = std::midpoint(first, last);
    // The record itself may be anywhere, and says nothing.
    if (order[middle] == id && ++middle == last) {
      --last;
      continue;
    }
    const auto comparison = compare(text, order[middle]);
    if (comparison < 0 || (comparison == 0 && id < order[middle])) {
      last = middle;
    } else {
      first = middle + 1;
    }
  }
  // The record must not count itself. With the order 5, 8, 3 and a text for 5 that now belongs
  // between 8 and 3, the search ends at 2, and 5 lies before that, so the answer is 1.
  const bool isOneOfThese =
      std::ranges::binary_search(run.records, id) && (first == order.size() || order[first] != id);
  const auto end = order.begin() + static_cast<ptrdiff_t>(first);
  return static_cast<int32_t>(first) - (isOneOfThese && std::find(order.begin(), end, id) != end ? 1 : 0);
}

void LongTexts::arrange(int32_t first, std::span<int32_t> ids) {
  if (!isActive_ || !hasRuns_) return;
  const auto end = static_cast<int32_t>(first + ids.size());
  std::vector<std::pair<int32_t, int32_t>> runs;
  check(index_->findCutTexts(first, static_cast<int32_t>(ids.size()), &runs));
  for (const auto& [start, behind] : runs) {
    Run& run = runs_[keyAt(start)];
    bringUpToDate(run, {start, behind});
    // A run can reach beyond the range on both sides. For a run from 8 to 12 and IDs from 10 on,
    // its places 2 and 3 go to the first two IDs.
    for (int32_t at = std::max(first, start); at < std::min(end, behind); ++at) ids[at - first] = run.order[at - start];
    limitMemory();
  }
}

int32_t LongTexts::placeOf(std::u16string_view text, int32_t id, Place place) {
  if (!isActive_ || text.size() < IStringIndex::kKeyLength) return place.position;
  hasRuns_ = true;  // maybe
  const IndexRange range = query::rangeBetween(index_, text, text);
  const int32_t others = range.size() - (place.found ? 1 : 0);
  if (others == 0) return range.first;
  Run& run = runs_[keyOf(text)];
  // A change is mostly the only one since the last question.
  const bool isNew = place.found && !std::ranges::binary_search(run.records, id);
  // If the run held 5 records and the index now has 6 with this one, only this one is inserted,
  // without reading the index's IDs.
  if (isNew && std::ssize(run.records) == others) {
    add(run, id);
  } else if (isNew || std::ssize(run.records) != range.size()) {
    bringUpToDate(run, range);
  }
  const int32_t position = range.first + search(run, text::stripUpper(text), id);
  limitMemory();
  return position;
}

}  // namespace collection
