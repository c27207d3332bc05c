// Which records of a served catalog a user may change: those that the user's roles show, and those that the user has
// added since the catalog was opened, which may lie elsewhere while they are being cataloged. Safe to call from any
// thread.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/network/user_info.h"
#include "platform/com/interface_ptr.h"

struct UserRights;

class OpenRecords {
 public:
  struct Shown {
    bool holds(int32_t id) const;

    bool all = false;
    std::vector<int32_t> ids;  ///< Ascending.
  };
  /// Finds what the user's roles show; null on failure.
  using Find = std::function<std::shared_ptr<const Shown>()>;

  /// What was shown a moment ago counts too: the user's change may have crossed the one that hid the record. Thus many
  /// changes in a row cost one search. A change of the user's rights holds at once. Nothing on failure.
  std::optional<bool> isShown(IUserInfo* user, int32_t id, const Find& search);
  /// The connection has ended. What its user has added stays open to the user's other connections.
  void forget(IUserInfo* user);

  void addOwn(IUserInfo* user, const CXString& tableName, int32_t id);
  bool isOwn(IUserInfo* user, const CXString& tableName, int32_t id) const;

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::seconds kMoment{1};

  struct Found {
    CInterfacePtr<IUserInfo> user;
    std::shared_ptr<const UserRights> rights;
    Clock::time_point time;
    std::shared_ptr<const Shown> shown;
  };
  using Owner = std::pair<CXString, CXString>;  ///< The user's name and that of the table.

  /// Null when too much time has passed.
  std::shared_ptr<const Shown> findRecent(IUserInfo* user) const;

  mutable std::mutex lock_;
  std::map<IUserInfo*, Found> found_;
  std::map<Owner, std::vector<int32_t>> own_;
};
