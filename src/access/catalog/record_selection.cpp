#include "access/catalog/record_selection.h"

#include <algorithm>
#include <ranges>

#include "access/catalog/catalog_object_error.h"
#include "platform/com/answer.h"

namespace {

constexpr int64_t kBitsPerByte = 8;
constexpr uint8_t kFirstBit = 0x80;

/// Where a row is then.
int32_t rowAfter(RowStep step, int32_t row) {
  if (row == step.from) return step.to;
  if (step.from != RowStep::kNowhere && step.from < row) --row;
  return step.to != RowStep::kNowhere && step.to <= row ? row + 1 : row;
}

int32_t bytesFor(int32_t rows) { return static_cast<int32_t>((rows + kBitsPerByte - 1) / kBitsPerByte); }

}  // namespace

bool RecordSelection::exists() const { return exists_ || reportError(CatalogObjectError::kNoSelection); }

/// The first from `position` on, or else the count.
int32_t RecordSelection::nextSelected(int32_t position) const { return bits_ ? bits_->findSet(position) : count_; }

HRESULT RecordSelection::setSelection(bool selected, int32_t first, int32_t count) {
  const std::scoped_lock guard(lock_);
  if (!exists()) return E_FAIL;
  const int32_t begin = std::max(first, 0);
  const int64_t end = std::min<int64_t>(int64_t{first} + count, count_);
  if (begin >= end || (!selected && !bits_)) return S_OK;
  if (!bits_) bits_.emplace(count_);
  bits_->assign(begin, static_cast<int32_t>(end), selected);
  return S_OK;
}

HRESULT RecordSelection::selectAll(bool selected) {
  const std::scoped_lock guard(lock_);
  bits_.reset();
  return setSelection(selected, 0, count_);
}

HRESULT RecordSelection::isSelected(int32_t element, bool* selected) {
  const std::scoped_lock guard(lock_);
  return exists() ? answer(selected, bits_ && holdsRow(element) && bits_->test(element)) : E_FAIL;
}

HRESULT RecordSelection::getNextSelect(int32_t* element, bool* found) {
  const std::scoped_lock guard(lock_);
  if (!exists() || !allGiven(element)) return E_FAIL;
  if (*element < -1 || *element >= count_ - 1) return answer(found, false);
  *element = nextSelected(*element + 1);
  return answer(found, *element < count_);
}

HRESULT RecordSelection::countSelected(int32_t* count) {
  const std::scoped_lock guard(lock_);
  return exists() ? answer(count, bits_ ? bits_->countSet() : 0) : E_FAIL;
}

HRESULT RecordSelection::getSelectionBits(uint8_t* buffer, int32_t size) {
  const std::scoped_lock guard(lock_);
  if (!exists()) return E_FAIL;
  const int32_t wanted = std::clamp(size, 0, bytesFor(count_));
  if (wanted > 0 && !allGiven(buffer)) return E_FAIL;
  std::fill_n(buffer, wanted, 0);
  for (int32_t row = nextSelected(0); row < count_ && row / kBitsPerByte < wanted; row = nextSelected(row + 1)) {
    buffer[row / kBitsPerByte] |= kFirstBit >> row % kBitsPerByte;
  }
  return S_OK;
}

// The rows follow the records, so callers may not change them.
HRESULT RecordSelection::addElems(int32_t, int32_t) { return fail(CatalogObjectError::kNotSupported); }
HRESULT RecordSelection::deleteElem(int32_t) { return fail(CatalogObjectError::kNotSupported); }
HRESULT RecordSelection::moveElem(int32_t, int32_t) { return fail(CatalogObjectError::kNotSupported); }

int32_t RecordSelection::rowCount() const {
  const std::scoped_lock guard(lock_);
  return count_;
}

void RecordSelection::resetRows(int32_t count, uint64_t state) {
  const std::scoped_lock guard(lock_);
  exists_ = true;
  history_.startAnew(state);
  count_ = std::max(count, 0);
  bits_.reset();
}

void RecordSelection::insertRow(int32_t position) {
  const std::scoped_lock guard(lock_);
  if (position < 0 || position > count_) return;
  if (bits_) bits_->insert(position, false);
  ++count_;
}

void RecordSelection::deleteRow(int32_t position) {
  const std::scoped_lock guard(lock_);
  if (!holdsRow(position)) return;
  if (bits_) bits_->remove(position);
  --count_;
}

void RecordSelection::moveRow(int32_t from, int32_t to) {
  const std::scoped_lock guard(lock_);
  if (!bits_ || !holdsRow(from) || !holdsRow(to)) return;
  const bool selected = bits_->test(from);
  bits_->remove(from);
  bits_->insert(to, selected);
}

void RecordSelection::reverseRows() {
  const std::scoped_lock guard(lock_);
  if (!bits_) return;
  RowBits reversed(count_);
  for (int32_t row = nextSelected(0); row < count_; row = nextSelected(row + 1)) {
    reversed.assign(count_ - 1 - row, count_ - row, true);
  }
  bits_ = std::move(reversed);
}

void RecordSelection::followRows(const RowChanges& changes) {
  const std::scoped_lock guard(lock_);
  if (changes.state < history_.state()) return;
  const uint64_t missing = changes.state - history_.state();
  const bool isKnown = changes.steps.size() >= missing;
  int32_t count = count_;
  for (const RowStep step : isKnown ? std::span(changes.steps).last(missing) : std::span<const RowStep>()) {
    count += (step.to != RowStep::kNowhere) - (step.from != RowStep::kNowhere);
    if (bits_) bits_->follow(step);
  }
  if (!isKnown || count != changes.count) return resetRows(changes.count, changes.state);
  history_.catchUp(changes);
  count_ = count;
}

bool RecordSelection::selectRows(uint64_t state, std::span<const RowRange> rows) {
  const std::scoped_lock guard(lock_);
  if (state != history_.state()) return false;
  for (const RowRange range : rows) setSelection(true, range.first, range.count);
  return true;
}

uint64_t RecordSelection::rowState() const {
  const std::scoped_lock guard(lock_);
  return history_.state();
}

void RecordSelection::selectRowsOf(uint64_t state, bool selected, RowRange rows) {
  const std::scoped_lock guard(lock_);
  if (!history_.reachesBackTo(state)) return;
  for (const RowRange range : ::followRows({&rows, 1}, history_.since(state), count_)) {
    setSelection(selected, range.first, range.count);
  }
}

bool RecordSelection::isRowSelected(uint64_t state, int32_t row) const {
  const std::scoped_lock guard(lock_);
  if (!bits_ || row < 0 || !history_.reachesBackTo(state)) return false;
  for (const RowStep step : history_.since(state)) {
    row = rowAfter(step, row);
    if (row == RowStep::kNowhere) return false;
  }
  return holdsRow(row) && bits_->test(row);
}

std::optional<int32_t> RecordSelection::nextSelectedRow(uint64_t state, int32_t row) const {
  const std::scoped_lock guard(lock_);
  if (!bits_ || row < 0 || !history_.reachesBackTo(state)) return std::nullopt;
  const std::vector<RowStep> steps = history_.since(state);
  int32_t count = count_;
  std::optional<RowBits> earlier;
  if (!steps.empty()) earlier = bits_;
  for (const RowStep step : std::views::reverse(steps)) {
    earlier->follow({step.to, step.from});
    count += (step.to == RowStep::kNowhere) - (step.from == RowStep::kNowhere);
  }
  if (row >= count) return std::nullopt;
  const RowBits& bits = earlier ? *earlier : *bits_;
  const int32_t next = bits.findSet(row);
  return next < count ? std::optional(next) : std::nullopt;
}

RecordSelection::SelectedRows RecordSelection::selectedRows(int32_t limit) const {
  const std::scoped_lock guard(lock_);
  std::vector<int32_t> rows;
  for (int32_t row = nextSelected(0); row < count_ && limit > 0; row = nextSelected(row + 1), --limit) {
    rows.push_back(row);
  }
  return {history_.state(), rangesOf(rows)};
}
