// What a served catalog has worked out about each of its users. Safe to call from any thread.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "access/remote/rights.h"
#include "access/server_modules/table_transactions.h"
#include "interfaces/database/collection.h"
#include "interfaces/network/user_info.h"

/// What the user sees of the categories, and who must approve the user's changes to them.
struct UserView {
  UserView() = default;
  ~UserView();
  UserView(const UserView&) = delete;
  UserView& operator=(const UserView&) = delete;

  /// The visible categories and their ancestors, which follow the catalog. Null for a user who sees all of them.
  CInterfacePtr<ICollection> categories;
  /// Null without modules that follow the category table.
  CInterfacePtr<CTableTransactions> categoryChecks;
};

using UserViewPtr = std::shared_ptr<const UserView>;

/// Keeps a value for each user until the user's rights change. An empty value is a failure, and not kept. No lock is
/// held while a value is made or ends.
template <class Value>
class PerUser {
 public:
  template <class Make>
  Value get(IUserInfo* user, const Make& make) {
    const auto rights = remote::presentRights(user);
    {
      const std::scoped_lock guard(lock_);
      const auto known = entries_.find(user);
      if (known != entries_.end() && known->second.rights == rights) return known->second.value;
    }
    Entry made{rights, make()};
    if (!made.value) return made.value;
    const Value value = made.value;
    const std::scoped_lock guard(lock_);
    std::swap(entries_[user], made);
    return value;
  }

  /// The one that was put last, also when the user's rights have changed since; else an empty one.
  Value latest(IUserInfo* user) {
    const std::scoped_lock guard(lock_);
    const auto known = entries_.find(user);
    return known == entries_.end() ? Value() : known->second.value;
  }

  /// In place of the one that is kept.
  void put(IUserInfo* user, Value value) {
    Entry made{remote::presentRights(user), std::move(value)};
    const std::scoped_lock guard(lock_);
    std::swap(entries_[user], made);
  }

  void forget(IUserInfo* user) {
    typename Entries::node_type gone;
    const std::scoped_lock guard(lock_);
    gone = entries_.extract(user);
  }

  void forgetAll() {
    Entries gone;
    const std::scoped_lock guard(lock_);
    std::swap(gone, entries_);
  }

 private:
  struct Entry {
    std::shared_ptr<const UserRights> rights;
    Value value{};
  };
  using Entries = std::map<CInterfacePtr<IUserInfo>, Entry>;

  std::mutex lock_;
  Entries entries_;
};
