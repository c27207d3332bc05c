// What a server has found out about one of its users: who that is, the values of the user's record, and everything that
// the user's roles grant. Never changes, so threads may share one.
#pragma once

#include <memory>

#include "access/users/role_grants.h"

/// The keys of the pack in which it travels, besides those of `grant`.
namespace user_context_key {

inline constexpr FourCC kFieldDefinitions = "FDef"_fcc;
inline constexpr FourCC kFieldValues = "FVal"_fcc;  ///< Under the keys of the definitions.
inline constexpr FourCC kLoginName = "LNam"_fcc;
inline constexpr FourCC kFlags = "UFlg"_fcc;
inline constexpr FourCC kUserKey = "UsID"_fcc;
inline constexpr FourCC kRoleNames = "Rols"_fcc;
inline constexpr FourCC kRoleKeys = "RlID"_fcc;
inline constexpr FourCC kLiveQueries = "LQer"_fcc;
inline constexpr FourCC kRolesPermissions = "RlPm"_fcc;

// In the definition of a field
inline constexpr FourCC kFieldGUID = "GUID"_fcc;
inline constexpr FourCC kFieldType = "Type"_fcc;
inline constexpr FourCC kFieldFlags = "Flag"_fcc;
inline constexpr FourCC kFieldNames = "Name"_fcc;       ///< By language.
inline constexpr FourCC kFieldValueNames = "VNam"_fcc;  ///< By value ID and language.
inline constexpr FourCC kFieldValueKind = "VInt"_fcc;

}  // namespace user_context_key

struct UserRights {
  /// Null, with an error, for a damaged pack. With `roles` it holds all but what they grant.
  static std::shared_ptr<const UserRights> fromPack(IPack* pack, std::shared_ptr<const RoleGrants> roles = nullptr);
  /// The whole, as it travels.
  Pack toPack() const;
  /// Somebody without a name, who may do nothing.
  static std::shared_ptr<const UserRights> nobody();

  bool isAdministrator() const;
  /// An administrator may do everything. What is granted everywhere holds in the catalogs that the user has.
  bool hasServerPermission(const CXString& permission) const;
  bool hasCatalogPermission(const CXString& permission, const CXString& catalog) const;

  const CCachedProperties& granted(FourCC kind) const;
  PackView definitions() const { return pack.view()[user_context_key::kFieldDefinitions]; }
  PackView values() const { return pack.view()[user_context_key::kFieldValues]; }

  /// Never null. Shared by the users who have the same roles.
  std::shared_ptr<const RoleGrants> roles = std::make_shared<const RoleGrants>();
  /// All that the pack of `roles` has not.
  Pack pack;
  CXString loginName;
  CXString userKey;
  uint32_t flags = 0;
  std::vector<CXString> roleNames;
  std::vector<CXString> roleKeys;
  /// Of nobody whose connection was made with a password that an administrator has replaced. He may log on again.
  bool hasOldPassword = false;
};
