#include "engine/collection/long_texts.h"

#include <algorithm>
#include <numeric>

#include "base/text/case_folding.h"
#include "engine/storage/io/guarded.h"

using storage::check;

namespace collection {
namespace {

constexpr int32_t kMostTextsRead = 10'000;

}  // namespace

LongTexts::LongTexts(IStringIndex* index, ReadText readText) : index_(index), readText_(std::move(readText)) {
  std::vector<Run> runs;
  check(index_->findCutTexts(0, INT32_MAX, &runs));
  const auto add = [](int64_t sum, Run run) { return sum + run.second - run.first; };
  isActive_ = std::accumulate(runs.begin(), runs.end(), int64_t{0}, add) <= kMostTextsRead;
  hasRuns_ = !runs.empty();
}

const std::u16string& LongTexts::textOf(int32_t id) {
  const auto [entry, isNew] = texts_.try_emplace(id);
  if (isNew) entry->second = text::stripUpper(readText_(id));
  return entry->second;
}

std::vector<int32_t> LongTexts::readRun(Run run) const {
  int32_t count = run.second - run.first;
  std::vector<int32_t> ids(count);
  check(index_->readRecordIds(run.first, &count, ids.data()));
  ids.resize(count);
  return ids;
}

const std::vector<int32_t>& LongTexts::sortedRun(Run run) {
  std::vector<int32_t> ids = readRun(run);
  if (ids != lastRun_) {
    lastOrder_ = ids;
    std::ranges::stable_sort(lastOrder_, [this](int32_t left, int32_t right) { return textOf(left) < textOf(right); });
    lastRun_ = std::move(ids);
  }
  return lastOrder_;
}

void LongTexts::arrange(int32_t first, std::span<int32_t> ids) {
  if (!isActive_ || !hasRuns_) return;
  const auto end = static_cast<int32_t>(first + ids.size());
  std::vector<Run> runs;
  check(index_->findCutTexts(first, static_cast<int32_t>(ids.size()), &runs));
  for (const Run& run : runs) {
    const std::vector<int32_t>& order = sortedRun(run);
    if (std::ssize(order) != run.second - run.first) continue;
    for (int32_t at = std::max(first, run.first); at < std::min(end, run.second); ++at) {
      ids[at - first] = order[at - run.first];
    }
  }
}

int32_t LongTexts::placeOf(std::u16string_view text, int32_t id, int32_t position) {
  if (!isActive_ || text.size() < IStringIndex::kKeyLength) return position;
  hasRuns_ = true;  // maybe
  Run run;
  check(index_->findFirst(text, &run.first));
  check(index_->findLast(text, &run.second));
  ++run.second;
  const std::u16string folded = text::stripUpper(text);
  const auto isBefore = [&](int32_t other) {
    const auto order = other == id ? std::strong_ordering::equal : textOf(other) <=> folded;
    return order < 0 || (order == 0 && other < id);
  };
  return run.first + static_cast<int32_t>(std::ranges::count_if(readRun(run), isBefore));
}

void LongTexts::forget(int32_t id) {
  if (texts_.erase(id) > 0) lastRun_.clear();
}

}  // namespace collection
