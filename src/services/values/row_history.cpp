/*
 * Numbers the states of a list and keeps the latest steps between them, so that rows known from an
 * earlier state can be found in the present one. Each step raises the state by one. `followRows`
 * marks the rows in a `RowBits`, replays the steps on it and reads off where the marks are.
 */
#include "services/values/row_history.h"

#include <algorithm>

#include "services/values/row_bits.h"

namespace {

/// Enough for a line that stands still for half a minute while others catalog.
constexpr size_t kMostSteps = 4096;

}  // namespace

void RowHistory::add(RowStep step) {
  ++state_;
  steps_.push_back(step);
  // Only the oldest goes: the last step kept must be the one that led to `state_`, since `since`
  // counts back from there.
  if (steps_.size() > kMostSteps) steps_.pop_front();
}

void RowHistory::startAnew(uint64_t state) {
  state_ = state;
  steps_.clear();
}

void RowHistory::catchUp(const RowChanges& changes) {
  if (changes.state <= state_) return;
  // Some steps between are unknown. From state 10 to 20 with only four steps told, the history
  // starts anew at 16 and the four lead to 20.
  if (changes.steps.size() < changes.state - state_) startAnew(changes.state - changes.steps.size());
  // Leaves out what is known here already: at state 10, five steps that end at state 12 add only
  // the last two.
  for (const RowStep step : std::span(changes.steps).last(changes.state - state_)) add(step);
}

std::vector<RowStep> RowHistory::since(uint64_t state) const {
  const size_t passed = state >= state_ ? 0 : std::min<uint64_t>(state_ - state, steps_.size());
  return {steps_.end() - static_cast<ptrdiff_t>(passed), steps_.end()};
}

std::vector<RowRange> rangesOf(std::span<const int32_t> rows) {
  std::vector<RowRange> ranges;
  for (const int32_t row : rows) {
    if (!ranges.empty() && ranges.back().first + ranges.back().count == row) {
      ++ranges.back().count;
    } else if (ranges.empty() || ranges.back().first + ranges.back().count < row) {
      ranges.push_back({row, 1});
    }
  }
  return ranges;
}

std::vector<RowRange> followRows(std::span<const RowRange> rows, std::span<const RowStep> steps, int32_t count) {
  int32_t before = count;
  // Reckons back to the earlier row count: a row that went adds one, a row that came takes one
  // off. Moves change nothing.
  for (const RowStep step : steps) before += (step.to == RowStep::kNowhere) - (step.from == RowStep::kNowhere);
  // A client of a server may have named any rows.
  std::vector<RowRange> present;
  for (const RowRange range : rows) {
    const int32_t first = std::max(range.first, 0);
    // Added in 64 bits, because a large first row and count would overflow 32.
    const int64_t end = std::min<int64_t>(int64_t{range.first} + range.count, before);
    if (first < end) present.push_back({first, static_cast<int32_t>(end - first)});
  }
  if (steps.empty()) return present;
  RowBits marked(std::max(before, 0));
  for (const RowRange range : present) marked.assign(range.first, range.first + range.count, true);
  for (const RowStep step : steps) marked.follow(step);

  std::vector<int32_t> now;
  for (int32_t row = marked.findSet(0); row < count; row = marked.findSet(row + 1)) now.push_back(row);
  return rangesOf(now);
}
