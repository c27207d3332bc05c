#include "access/database/remote/user_views.h"

#include <algorithm>

#include "base/error/error.h"

std::optional<UserView> UserViews::find(IUserInfo* user) const {
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find(entries_, user, [](const Entry& entry) { return entry.user.get(); });
  return found == entries_.end() ? std::nullopt : std::optional(found->view);
}

UserView UserViews::add(IUserInfo* user, const UserView& view) {
  UserView earlier;
  {
    const std::scoped_lock guard(lock_);
    const auto found = std::ranges::find(entries_, user, [](const Entry& entry) { return entry.user.get(); });
    if (found == entries_.end()) {
      entries_.push_back({user, view});
      return view;
    }
    earlier = found->view;
  }
  close(view);
  return earlier;
}

void UserViews::forget(IUserInfo* user) {
  std::vector<Entry> gone;
  {
    const std::scoped_lock guard(lock_);
    const auto kept = std::ranges::partition(entries_, [&](const Entry& entry) { return entry.user != user; });
    gone.assign(std::move_iterator(kept.begin()), std::move_iterator(kept.end()));
    entries_.erase(kept.begin(), kept.end());
  }
  for (const Entry& entry : gone) close(entry.view);
}

void UserViews::forgetAll() {
  std::vector<Entry> gone;
  {
    const std::scoped_lock guard(lock_);
    std::swap(gone, entries_);
  }
  for (const Entry& entry : gone) close(entry.view);
}

void UserViews::close(const UserView& view) {
  const ErrorSilencer theCatalogMayBeClosed;
  if (view.categories) view.categories->close();
  if (view.categoryChecks) view.categoryChecks->close();
}
