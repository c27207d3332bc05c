#include "access/database/field_id_cache.h"

#include <algorithm>

#include "access/access_error.h"
#include "base/values/id_list_access.h"

void CFieldIDCache::setNewEntryFactor(int32_t factor) {
  const std::scoped_lock guard(lock_);
  newEntryFactor_ = factor;
}

void CFieldIDCache::setRenewalFactor(int32_t factor) {
  const std::scoped_lock guard(lock_);
  renewalFactor_ = factor;
}

HRESULT CFieldIDCache::getCount(int32_t* count) const {
  if (!count) return fail(AccessError::kBadArgument);
  const std::scoped_lock guard(lock_);
  *count = static_cast<int32_t>(entries_.size());
  return S_OK;
}

void CFieldIDCache::touchField(int32_t field) {
  const std::scoped_lock guard(lock_);
  if (std::ranges::find(entries_, field, &Entry::field) == entries_.end()) {
    entries_.push_back({field, std::ssize(entries_) * newEntryFactor_});
    return;
  }
  // The entry that moves into the place of a forgotten one is passed over this time.
  for (ptrdiff_t i = 0; i < std::ssize(entries_); ++i) {
    if (entries_[i].field == field) {
      entries_[i].counter = std::ssize(entries_) * renewalFactor_;
    } else if (--entries_[i].counter == 0) {
      entries_.erase(entries_.begin() + i);
    }
  }
}

HRESULT CFieldIDCache::addFields(IIDList* fields) {
  const auto ids = id_lists::read(fields);
  if (!ids) return E_FAIL;
  for (const int32_t field : *ids) touchField(field);
  return S_OK;
}

HRESULT CFieldIDCache::addCachedFields(IIDList* fields) const {
  if (!fields) return fail(AccessError::kBadArgument);
  const std::scoped_lock guard(lock_);
  return toResult(std::ranges::all_of(
      entries_, [&](const Entry& entry) { return SUCCEEDED(fields->addID(entry.field, nullptr, nullptr)); }));
}
