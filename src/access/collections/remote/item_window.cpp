#include "access/collections/remote/item_window.h"

#include <algorithm>

uint64_t ItemWindow::resets() const {
  const std::scoped_lock guard(lock_);
  return resets_;
}

void ItemWindow::reset(std::optional<int32_t> count) {
  const std::scoped_lock guard(lock_);
  ++resets_;
  items_.clear();
  count_ = count;
}

void ItemWindow::store(uint64_t resetsBefore, int32_t first, std::vector<tRecordRec> items) {
  const std::scoped_lock guard(lock_);
  if (resets_ != resetsBefore) return;
  first_ = first;
  items_ = std::move(items);
}

void ItemWindow::storeCount(uint64_t resetsBefore, int32_t count) {
  const std::scoped_lock guard(lock_);
  if (resets_ == resetsBefore) count_ = count;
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

std::optional<int32_t> ItemWindow::positionOf(const tRecordRec& item) const {
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find(items_, item);
  return found == items_.end() ? std::nullopt : std::optional(first_ + static_cast<int32_t>(found - items_.begin()));
}
