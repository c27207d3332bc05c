// What each of a user's roles permits in the catalogs. Plain values; their owner guards them.
#pragma once

#include <vector>

#include "access/users/named_string_id_list.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/values/query.h"

class CRolePermissions {
 public:
  CRolePermissions() = default;
  CRolePermissions(CXString roleID, const CNamedStringIDList& permissions)
      : roleID_(std::move(roleID)), permissions_(permissions.foldedIntoCatalogs()) {}

  const CXString& roleID() const { return roleID_; }

  /// In that catalog, or in all. What the role permits everywhere holds in the catalogs that it has.
  bool hasPermission(const CXString& permission, const CXString& catalog) const;
  bool canOpenCatalog(const CXString& catalog) const;
  /// All records or categories.
  bool canView(const CXString& catalog, LayoutKind kind) const;

  /// For a role that cannot view them all: those whose own permissions name the role or the user. Null otherwise.
  bool getViewRestriction(LayoutKind kind, const CXString& catalog, const CXString& userID, IQuery** query) const;

  bool readFromPack(IPack* pack);
  CInterfacePtr<IPack> toPack() const;

 private:
  CXString roleID_;
  CNamedStringIDList permissions_;
};

using CRolesPermissions = std::vector<CRolePermissions>;

/// Appends to what is there.
bool readRolesPermissions(IPack* list, CRolesPermissions* roles);
CInterfacePtr<IPack> packRolesPermissions(const CRolesPermissions& roles);
