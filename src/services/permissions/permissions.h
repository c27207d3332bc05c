// Reads and transforms the pack that says which users and roles may do what with one record or category, or the same
// pack as a template. A permission that it does not list is held by nobody. One thread at a time.
#pragma once

#include "base/containers/list_of.h"
#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

struct IUserContext;

namespace permission_key {
/// Texts under numbers: "P:" and a permission's name, or the unique ID of a user or role.
inline constexpr FourCC kNames = "Name"_fcc;
/// Under the number of a permission, the numbers of those who hold it.
inline constexpr FourCC kGrants = "Perm"_fcc;
inline constexpr FourCC kTemplateGrants = "-Per"_fcc;

/// Whether a category's new children get the following two in place of its own.
inline constexpr FourCC kUseChildPermissions = "UseC"_fcc;
inline constexpr FourCC kChildNames = "CNam"_fcc;
inline constexpr FourCC kChildGrants = "CPer"_fcc;
}  // namespace permission_key

/// In a template, the user who applies it.
inline constexpr char16_t kCurrentUserPlaceholder[] =
    u"U:{a6d9de9d-afbb-4790-bce6-fb31517dff94}:{e0e895ce-bde7-4ce2-9fd3-1ad349358623}";

class CPermissions {
 public:
  CPermissions() = default;
  explicit CPermissions(IPack* pack) { initialize(pack); }

  /// Shares a component pack, and copies an in-process one.
  bool initialize(IPack* pack);
  IPack* peekIPermissionsPack() const { return pack_; }

  /// Directly, or through one of the user's roles.
  bool hasPermission(IUserContext* user, const CXString& permission) const;
  bool currentUserHasPermission(const CXString& permission) const;
  /// Whether that user or role itself is listed.
  bool hasPermission(const CXString& principalID, const CXString& permission) const;
  bool getPermissionUsersAndRoles(const CXString& permission, CListOf<CXString>* principalIDs) const;

  bool getInitialChildCategoryPermissions(bool* hasPermissions, IPack** permissions) const;

  /// A copy in which the placeholder has become the user with that unique ID.
  bool replaceCurrentUserPlaceholder(const CXString& userID, IPack** permissions) const;
  /// The pack to store when this one is applied as a template. Fails for any `otherTemplate` but null.
  bool applyTemplateToPermissions(const CPermissions* otherTemplate, IPack** permissions) const;

 private:
  CInterfacePtr<IPack> pack_;
};
