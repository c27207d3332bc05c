// Brings what a role grants in line with what an administrator has sent: creates and deletes only what differs. For one
// thread, which holds the authenticator's `changeLock`.
#pragma once

#include <functional>

#include "access/users/grants.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"

class RoleChange {
 public:
  /// Answers an open catalog by its name, or null.
  using FindCatalog = std::function<CInterfacePtr<IDatabase>(const CXString& name)>;

  /// The four must outlive the object. `stored` is what the role grants now, or did when the
  /// administrator read it: what others have changed since then stays.
  RoleChange(RoleTree& tree, const PermissionTree& before, const RoleFields& fields, int32_t role,
             const CRoleProperties& stored, const CRoleProperties& wanted);

  /// False, with an error, when an entry cannot be stored as it is, or a catalog that is open can't read its filter.
  /// Changes nothing. `findCatalog` may be empty.
  bool check(const FindCatalog& findCatalog) const;
  /// Stops at the first failure.
  bool apply();

 private:
  using Names = std::vector<CXString>;

  /// Of the role itself, or of one of its catalogs.
  bool changeEntries(const grant::Kind& kind, const CXString* catalog);
  bool addEntry(const grant::Kind& kind, int32_t parent, const CXString& entry);
  bool removeEntry(const grant::Kind& kind, int32_t parent, const CXString& entry, const Names& wanted);
  bool checkFilter(const CXString& catalog, const CCatalogLiveQuery& wanted, const FindCatalog& findCatalog) const;
  /// Those that hide something once they are changed, or the others.
  bool changeFilters(bool inForce);
  bool changeCatalogs();

  std::optional<int32_t> ensureCatalog(const CXString& name);
  /// Whether somebody has taken the catalog from the role since the administrator read it.
  bool hasLost(const CXString& catalog) const { return stored_.hasCatalog(catalog) && !catalogs_.contains(catalog); }
  const CNamedStringIDList& listOf(const CRoleProperties& role, const grant::Kind& kind) const;

  RoleTree& tree_;
  const RoleFields& fields_;
  const int32_t role_;
  const CRoleProperties& stored_;
  const CRoleProperties& wanted_;
  std::map<CXString, int32_t, CCachedProperties::IgnoringCase> catalogs_;
};
