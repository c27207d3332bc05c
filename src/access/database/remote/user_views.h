// What each user of a served catalog may see of its categories, and who must approve that user's changes to them.
// Safe to call from any thread.
#pragma once

#include <mutex>
#include <vector>

#include "access/server_modules/table_transactions.h"
#include "interfaces/database/collection.h"
#include "interfaces/network/user_info.h"

struct UserView {
  /// The visible categories and their ancestors, which follow the catalog. Null for a user who sees all of them.
  CInterfacePtr<ICollection> categories;
  /// Null without modules that follow the category table.
  CInterfacePtr<CTableTransactions> categoryChecks;
};

class UserViews {
 public:
  /// Asks `make`, which answers an optional view, for a user who has none yet.
  template <class Make>
  std::optional<UserView> get(IUserInfo* user, const Make& make) {
    if (auto known = find(user)) return known;
    const std::optional<UserView> made = make();
    return made ? add(user, *made) : made;
  }

  void forget(IUserInfo* user);
  void forgetAll();

 private:
  struct Entry {
    CInterfacePtr<IUserInfo> user;
    UserView view;
  };

  std::optional<UserView> find(IUserInfo* user) const;
  /// Answers the one that another thread has added meanwhile, if any.
  UserView add(IUserInfo* user, const UserView& view);
  static void close(const UserView& view);

  mutable std::mutex lock_;
  std::vector<Entry> entries_;
};
