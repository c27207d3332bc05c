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
#include <unordered_map>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/network/user_info.h"
#include "platform/com/interface_ptr.h"

struct UserRights;

class OpenRecords {
 public:
  /// Whether the user's roles show the record now; nothing on failure.
  using Ask = std::function<std::optional<bool>()>;

  /// What was shown a moment ago counts too, so that several changes of a record go through although the first hides
  /// it. A change of the user's rights holds at once. Nothing on failure.
  std::optional<bool> isShown(IUserInfo* user, int32_t id, const Ask& ask);
  /// The connection has ended. What its user has added stays open to the user's other connections.
  void forget(IUserInfo* user);

  void addOwn(IUserInfo* user, const CXString& tableName, int32_t id);
  bool isOwn(IUserInfo* user, const CXString& tableName, int32_t id) const;

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::seconds kMoment{1};

  struct Recent {
    CInterfacePtr<IUserInfo> user;
    std::shared_ptr<const UserRights> rights;
    std::unordered_map<int32_t, Clock::time_point> shown;
    size_t sweepSize = 0;
  };
  using Owner = std::pair<CXString, CXString>;  ///< The user's key and the table's name.

  mutable std::mutex lock_;
  std::map<IUserInfo*, Recent> recent_;
  std::map<Owner, std::vector<int32_t>> own_;
};
