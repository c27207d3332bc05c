// Whom an operation on the options is for, and what that user may see and change. The `check` forms report a refusal.
#pragma once

#include <optional>

#include "access/options/option_kinds.h"
#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "interfaces/users/user_context.h"
#include "platform/com/interface_ptr.h"

namespace options {

struct Role {
  CXString key;
  CXString name;
};

class Caller {
 public:
  /// The process's own user, who may do everything.
  static Caller local();
  /// Of a connection's user information, which must have a user context.
  static std::optional<Caller> of(IUnknown* userInfo);
  /// The calling thread's user, else the local one.
  static std::optional<Caller> ofThread();

  const CXString& key() const { return key_; }
  const CXString& name() const { return name_; }
  std::vector<Role> roles() const;
  bool isRemote() const { return context_ != nullptr; }
  bool isRestricted() const { return context_ && !(flags_ & kUserIsAdministrator); }
  bool isGuest() const { return flags_ & kUserIsGuest; }

  bool may(const Kind& kind, const CXString& setName, SetOperation operation) const;
  bool check(const Kind& kind, const CXString& setName, SetOperation operation) const;
  /// For an item of a group of the application's preferences.
  bool checkPreference(FourCC group, FourCC item) const;
  bool checkPreferencesChange(PackView before, PackView after) const;

  /// The shared options without the sets that the user may not see.
  Pack visiblePart(PackView shared) const;

  /// Checks everything in which the two differ. Shared sets that the user cannot see are put back into `after`.
  bool checkSharedChange(PackView before, Pack& after) const;
  bool checkOwnChange(PackView before, PackView after) const;

 private:
  bool restoreHiddenSets(const Kind& kind, PackView before, Pack& after) const;
  bool checkListChange(const Kind& kind, PackView before, PackView after, bool shared) const;

  CXString key_;
  CXString name_;
  CInterfacePtr<IUserContext> context_;
  uint32_t flags_ = 0;
};

}  // namespace options
