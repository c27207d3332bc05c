#include "access/options/caller.h"

#include <algorithm>
#include <map>

#include "access/access_error.h"
#include "access/options/set_list.h"
#include "base/security/thread_context.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/permission_names.h"
#include "services/utilities/identifiers.h"
#include "services/utilities/pack_comparison.h"

namespace options {
namespace {

using namespace option_key;

constexpr FourCC kAssetHandlingChoices[] = {"AHSA"_fcc, "AHSC"_fcc, "AHSS"_fcc};
constexpr FourCC kPrintSetChoice = "PRSC"_fcc;

/// Null when none is needed.
const char16_t* permissionFor(FourCC group, FourCC item) {
  if (group == kDisplayGroup) return permission::kModifyUserSettingsDisplay;
  if (group == kSearchGroup) return permission::kModifyUserSettingsSearch;
  if (group != kGeneralGroup) return nullptr;
  if (std::ranges::count(kAssetHandlingChoices, item) > 0) return permission::kModifyUserSettingsAssetHandling;
  return item == kPrintSetChoice ? permission::kModifyUserSettingsPrint : permission::kModifyUserSettingsGeneral;
}

struct Versions {
  std::vector<PackView> before;
  std::vector<PackView> after;
};

/// Entries whose names could be taken for the application's.
std::vector<PackView> applicationEntries(PackView options) {
  std::vector<PackView> entries;
  for (const PackItem& entry : options[set_kind::kModulePreferences]) {
    const CXString id = entry.value.getString(kModuleID).value_or(u"");
    if (id.equals(kApplicationModuleID, kCompareIgnoreCase)) entries.push_back(entry.value);
  }
  return entries;
}

}  // namespace

Caller Caller::local() {
  Caller caller;
  caller.name_ = getLocalUserName();
  caller.key_ = getUserUIDByName(caller.name_);
  return caller;
}

std::optional<Caller> Caller::of(IUnknown* userInfo) {
  Caller caller;
  caller.context_ = queryInterface<IUserContext>(userInfo);
  if (caller.context_ && getUserUID(caller.context_, &caller.key_) && !caller.key_.isEmpty() &&
      SUCCEEDED(caller.context_->getLoginName(&caller.name_)) &&
      SUCCEEDED(caller.context_->getUserFlags(&caller.flags_))) {
    return caller;
  }
  fail(AccessError::kNotAllowed, u"no user is logged on");
  return std::nullopt;
}

std::optional<Caller> Caller::ofThread() {
  CInterfacePtr<IUserInfo> user;
  return uscGetCurrentUserInfo(user.out()) ? of(user) : local();
}

std::vector<Role> Caller::roles() const {
  const auto user = context_.as<IUserContext2>();
  int32_t count = 0;
  if (!user || FAILED(user->countRoles(&count))) return {};
  std::vector<Role> roles;
  for (int32_t index = 0; index < count; ++index) {
    Role role;
    if (SUCCEEDED(user->getIndRoleUniqueID(index, &role.key)) && SUCCEEDED(user->getIndRoleName(index, &role.name))) {
      roles.push_back(std::move(role));
    }
  }
  return roles;
}

bool Caller::may(const Kind& kind, const CXString& setName, SetOperation operation) const {
  if (!kind.checked || !isRestricted()) return true;
  bool allowed = false;
  const auto rights = context_.as<IUserContext2>();
  return rights && SUCCEEDED(rights->checkSetOperation(kind.code, setName, operation, &allowed)) && allowed;
}

bool Caller::check(const Kind& kind, const CXString& setName, SetOperation operation) const {
  return may(kind, setName, operation) || reportError(AccessError::kNotAllowed, setName);
}

bool Caller::checkPreference(FourCC group, FourCC item) const {
  const char16_t* permission = permissionFor(group, item);
  if (!permission || !isRestricted()) return true;
  bool granted = false;
  return (SUCCEEDED(context_->hasServerPermission(permission, &granted)) && granted) ||
         reportError(AccessError::kNotAllowed, permission);
}

bool Caller::checkPreferencesChange(PackView before, PackView after) const {
  const auto checkItemsOf = [&](FourCC group, PackView one, PackView other) {
    for (const PackItem& item : one[group]) {
      if (!isSamePack(item.value, other[group][item.key]) && !checkPreference(group, item.key)) return false;
    }
    return true;
  };
  return std::ranges::all_of(std::array{kDisplayGroup, kGeneralGroup, kSearchGroup}, [&](FourCC group) {
    return checkItemsOf(group, before, after) && checkItemsOf(group, after, before);
  });
}

Pack Caller::visiblePart(PackView shared) const {
  Pack visible = Pack::copyOf(shared);
  if (!isRestricted()) return visible;
  for (const Kind& kind : kKinds) {
    if (!kind.checked || !shared.has(kind.code)) continue;
    SetList sets(shared, kind);
    sets.removeIf([&](const CXString& name) { return !may(kind, name, SetOperation::kView); });
    if (!sets.storeIn(visible)) return {};
  }
  return visible;
}

bool Caller::checkSharedChange(PackView before, Pack& after) const {
  return !isRestricted() || std::ranges::all_of(kKinds, [&](const Kind& kind) {
    return restoreHiddenSets(kind, before, after) && checkListChange(kind, before, after, true);
  });
}

bool Caller::checkOwnChange(PackView before, PackView after) const {
  if (!isRestricted()) return true;
  Versions application{applicationEntries(before), applicationEntries(after)};
  const size_t count = std::max(application.before.size(), application.after.size());
  application.before.resize(count);
  application.after.resize(count);
  const auto checkEntry = [&](PackView old, PackView changed) { return checkPreferencesChange(old, changed); };
  return std::ranges::equal(application.before, application.after, checkEntry) &&
         std::ranges::all_of(kKinds, [&](const Kind& kind) { return checkListChange(kind, before, after, false); });
}

bool Caller::restoreHiddenSets(const Kind& kind, PackView before, Pack& after) const {
  if (!kind.checked || isSamePack(before[kind.code], after.view()[kind.code])) return true;
  SetList sets(after, kind);
  for (const PackItem& set : before[kind.code]) {
    const auto name = set.value.getString(kSetName);
    if (name && !sets.find(*name) && !may(kind, *name, SetOperation::kView)) sets.append(set.value);
  }
  return sets.storeIn(after);
}

bool Caller::checkListChange(const Kind& kind, PackView before, PackView after, bool shared) const {
  std::map<CXString, Versions> sets;
  for (const PackItem& set : before[kind.code]) {
    sets[set.value.getString(kSetName).value_or(u"")].before.push_back(set.value);
  }
  for (const PackItem& set : after[kind.code]) {
    sets[set.value.getString(kSetName).value_or(u"")].after.push_back(set.value);
  }
  for (const auto& [name, versions] : sets) {
    if (std::ranges::equal(versions.before, versions.after, isSamePack)) continue;
    SetOperation operation = shared ? SetOperation::kModifyShared : SetOperation::kManageOwn;
    if (shared && versions.before.empty()) operation = SetOperation::kCreateShared;
    if (shared && versions.after.empty()) operation = SetOperation::kDeleteShared;
    if (!check(kind, name, operation)) return false;
  }
  return true;
}

}  // namespace options
