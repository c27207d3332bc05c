#include "access/collections/remote/item_window.h"

#include <algorithm>

uint64_t ItemWindow::resets() const {
  const std::scoped_lock guard(lock_);
  return resets_;
}

void ItemWindow::clear() {
  ++resets_;
  items_.clear();
}

void ItemWindow::reset() {
  const std::scoped_lock guard(lock_);
  clear();
  count_.reset();
}

void ItemWindow::follow(const RowChanges& changes) {
  {
    const std::scoped_lock guard(lock_);
    clear();
  }
  learn(changes);
}

void ItemWindow::follow(std::optional<RowStep> step, std::optional<int32_t> count) {
  const std::scoped_lock guard(lock_);
  clear();
  step ? history_.add(*step) : history_.startAnew();
  count_ = count;
}

void ItemWindow::learn(const RowChanges& changes) {
  const std::scoped_lock guard(lock_);
  // A notice may have been overtaken by an answer.
  if (changes.state < history_.state()) return;
  history_.catchUp(changes);
  count_ = changes.count;
}

void ItemWindow::store(uint64_t resetsBefore, int32_t first, std::vector<tRecordRec> items,
                       std::optional<uint64_t> state) {
  const std::scoped_lock guard(lock_);
  if (resets_ != resetsBefore) return;
  first_ = first;
  items_ = std::move(items);
  itemsState_ = state.value_or(history_.state());
}

void ItemWindow::storeCount(uint64_t resetsBefore, int32_t count) {
  const std::scoped_lock guard(lock_);
  if (resets_ == resetsBefore) count_ = count;
}

std::optional<RowChanges> ItemWindow::changesSince(uint64_t state) const {
  const std::scoped_lock guard(lock_);
  if (!count_ || history_.state() < state) return std::nullopt;
  return RowChanges{history_.state(), *count_, history_.since(state)};
}

uint64_t ItemWindow::state() const {
  const std::scoped_lock guard(lock_);
  return history_.state();
}

std::optional<std::vector<RowRange>> ItemWindow::rowsNow(uint64_t state, const std::vector<RowRange>& rows) const {
  const std::scoped_lock guard(lock_);
  if (!count_ || !history_.reachesBackTo(state)) return std::nullopt;
  return followRows(rows, history_.since(state), *count_);
}

std::optional<std::vector<tRecordRec>> ItemWindow::itemsOf(uint64_t state, const std::vector<RowRange>& rows) const {
  const std::scoped_lock guard(lock_);
  if (state != itemsState_) return std::nullopt;
  std::vector<tRecordRec> found;
  for (const RowRange range : rows) {
    const int64_t start = int64_t{range.first} - first_;
    if (start < 0 || start + range.count > std::ssize(items_)) return std::nullopt;
    found.insert(found.end(), items_.begin() + start, items_.begin() + start + range.count);
  }
  return found;
}

std::optional<int32_t> ItemWindow::count() const {
  const std::scoped_lock guard(lock_);
  return count_;
}

std::optional<std::vector<tRecordRec>> ItemWindow::find(int32_t first, int32_t count) const {
  const std::scoped_lock guard(lock_);
  const int64_t start = int64_t{first} - first_;
  if (start < 0 || count < 0 || start + count > std::ssize(items_)) return std::nullopt;
  return std::vector<tRecordRec>(items_.begin() + start, items_.begin() + start + count);
}

std::optional<int32_t> ItemWindow::positionOf(const tRecordRec& item, uint64_t* state) const {
  const std::scoped_lock guard(lock_);
  if (state) *state = itemsState_;
  const auto found = std::ranges::find(items_, item);
  return found == items_.end() ? std::nullopt : std::optional(first_ + static_cast<int32_t>(found - items_.begin()));
}
