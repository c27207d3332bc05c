#include "access/collections/record_id_cache.h"

#include <algorithm>
#include <ranges>

#include "access/remote/remote_error.h"
#include "interfaces/values/id_list.h"

HRESULT CRecordIDCache::lookupID(int32_t position, int32_t* id) {
  std::unique_lock guard(lock_);
  if (position < 0 || position >= totalCount_) {
    guard.unlock();
    return fail(RemoteError::kPastTheEnd);
  }
  const bool found = inWindow(position);
  if (id) *id = found ? ids_[position - windowFirst_] : -1;
  if (!found) requestedIndex_ = position;
  return found ? S_OK : S_FALSE;
}

bool CRecordIDCache::containsID(int32_t id) const {
  const std::scoped_lock guard(lock_);
  return std::ranges::find(ids_, id) != ids_.end();
}

std::optional<CRecordIDCache::Range> CRecordIDCache::chooseWindow() {
  const std::scoped_lock guard(lock_);
  const int32_t size = std::min(capacity_, kLargestWindow);
  if (size <= 0 || totalCount_ <= 0) return std::nullopt;
  if (requestedIndex_ < 0 || requestedIndex_ >= totalCount_) requestedIndex_ = totalCount_ - 1;
  if (inWindow(requestedIndex_)) return std::nullopt;

  int32_t first = requestedIndex_;
  if (requestedIndex_ == windowFirst_ - 1) {
    first = std::max(0, requestedIndex_ + 1 - size);
  } else if (requestedIndex_ != windowEnd()) {
    first = std::clamp(requestedIndex_ + 1 - size / 2, 0, requestedIndex_);
  }
  return Range{first, std::min(size, totalCount_ - first)};
}

void CRecordIDCache::storeWindow(int32_t first, std::span<const int32_t> ids) {
  const std::scoped_lock guard(lock_);
  const auto kept = ids.first(std::min<size_t>(ids.size(), capacity_));
  ids_.assign(kept.begin(), kept.end());
  windowFirst_ = first;
}

HRESULT CRecordIDCache::copyFirstIDs(IIDList* list) const {
  constexpr int32_t kMost = 10;
  if (!list) return fail(AccessError::kBadArgument);
  const std::scoped_lock guard(lock_);
  for (const int32_t id : ids_ | std::views::take(kMost)) {
    if (FAILED(list->addID(id, nullptr, nullptr))) return E_FAIL;
  }
  return S_OK;
}

void CRecordIDCache::clear() {
  const std::scoped_lock guard(lock_);
  ids_.clear();
  windowFirst_ = 0;
  requestedIndex_ = 0;
}

void CRecordIDCache::setCapacity(int32_t capacity) {
  const std::scoped_lock guard(lock_);
  capacity_ = std::max(0, capacity);
}

void CRecordIDCache::setTotalCount(int32_t count) {
  const std::scoped_lock guard(lock_);
  totalCount_ = count;
}

void CRecordIDCache::setRequestedIndex(int32_t position) {
  const std::scoped_lock guard(lock_);
  requestedIndex_ = position;
}

int32_t CRecordIDCache::getWindowCount() const {
  const std::scoped_lock guard(lock_);
  return static_cast<int32_t>(ids_.size());
}
