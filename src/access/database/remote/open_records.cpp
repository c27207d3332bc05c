#include "access/database/remote/open_records.h"

#include <algorithm>

#include "access/remote/rights.h"

namespace {

CXString nameOf(IUserInfo* user) {
  CXString name;
  if (user) user->getUserName(&name);
  return name;
}

}  // namespace

bool OpenRecords::Shown::holds(int32_t id) const { return all || std::ranges::binary_search(ids, id); }

std::shared_ptr<const OpenRecords::Shown> OpenRecords::findRecent(IUserInfo* user) const {
  const auto rights = remote::presentRights(user);
  const std::scoped_lock guard(lock_);
  const auto known = found_.find(user);
  if (known == found_.end() || known->second.rights != rights) return nullptr;
  return Clock::now() - known->second.time < kMoment ? known->second.shown : nullptr;
}

std::optional<bool> OpenRecords::isShown(IUserInfo* user, int32_t id, const Find& search) {
  if (const auto recent = findRecent(user); recent && recent->holds(id)) return true;
  Found found{user, remote::presentRights(user), Clock::now(), nullptr};
  const std::shared_ptr<const Shown> shown = search();
  if (!shown) return std::nullopt;
  found.shown = shown;
  const std::scoped_lock guard(lock_);  // What was found earlier ends outside it.
  std::swap(found_[user], found);
  return shown->holds(id);
}

void OpenRecords::forget(IUserInfo* user) {
  const std::scoped_lock guard(lock_);
  found_.erase(user);
}

void OpenRecords::addOwn(IUserInfo* user, const CXString& tableName, int32_t id) {
  const Owner owner{nameOf(user), tableName};
  const std::scoped_lock guard(lock_);
  std::vector<int32_t>& ids = own_[owner];
  const auto place = std::ranges::lower_bound(ids, id);
  if (place == ids.end() || *place != id) ids.insert(place, id);
}

bool OpenRecords::isOwn(IUserInfo* user, const CXString& tableName, int32_t id) const {
  const Owner owner{nameOf(user), tableName};
  const std::scoped_lock guard(lock_);
  const auto known = own_.find(owner);
  return known != own_.end() && std::ranges::binary_search(known->second, id);
}
