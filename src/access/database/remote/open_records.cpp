#include "access/database/remote/open_records.h"

#include <algorithm>

#include "access/remote/rights.h"
#include "access/users/user_rights.h"

namespace {

/// The user's key, since somebody else may get the name.
CXString ownerOf(IUserInfo* user) {
  if (const auto rights = remote::presentRights(user); rights && !rights->userKey.isEmpty()) return rights->userKey;
  CXString name;
  if (user) user->getUserName(&name);
  return name;
}

}  // namespace

std::optional<bool> OpenRecords::isShown(IUserInfo* user, int32_t id, const Ask& ask) {
  const auto rights = remote::presentRights(user);
  const std::optional<bool> isShownNow = ask();
  if (!isShownNow) return std::nullopt;

  const auto now = Clock::now();
  const auto isOld = [&](const auto& entry) { return now - entry.second >= kMoment; };
  const std::scoped_lock guard(lock_);
  Recent& recent = recent_[user];
  if (!recent.user || recent.rights != rights) recent = {user, rights};
  if (!*isShownNow) {
    const auto known = recent.shown.find(id);
    return known != recent.shown.end() && !isOld(*known);
  }
  recent.shown[id] = now;
  if (recent.shown.size() > recent.sweepSize) {
    std::erase_if(recent.shown, isOld);
    recent.sweepSize = 2 * recent.shown.size();
  }
  return true;
}

void OpenRecords::forget(IUserInfo* user) {
  const std::scoped_lock guard(lock_);
  recent_.erase(user);
}

void OpenRecords::addOwn(IUserInfo* user, const CXString& tableName, int32_t id) {
  const Owner owner{ownerOf(user), tableName};
  const std::scoped_lock guard(lock_);
  std::vector<int32_t>& ids = own_[owner];
  const auto place = std::ranges::lower_bound(ids, id);
  if (place == ids.end() || *place != id) ids.insert(place, id);
}

bool OpenRecords::isOwn(IUserInfo* user, const CXString& tableName, int32_t id) const {
  const Owner owner{ownerOf(user), tableName};
  const std::scoped_lock guard(lock_);
  const auto known = own_.find(owner);
  return known != own_.end() && std::ranges::binary_search(known->second, id);
}
