// What one role, or all roles of a user together, grant. Plain values; their owner guards them.
#pragma once

#include <map>

#include "access/users/live_queries.h"
#include "access/users/named_string_id_list.h"
#include "access/users/role_permissions.h"
#include "base/pack/pack.h"
#include "interfaces/database/table.h"

class PermissionTree;
struct IDatabase;
struct IRecord;

/// The fields in which categories below a role keep more than their name; a catalog may lack any of them.
struct RoleFields {
  static std::optional<RoleFields> load(IDatabase* users);
  /// A category's values in these fields.
  CInterfacePtr<IRecord> read(int32_t category) const;
  std::vector<int32_t> ids() const;
  /// Those of a role's category for a catalog. A missing value leaves that of `*query` alone.
  bool readQuery(int32_t category, CCatalogLiveQuery* query) const;
  bool storeQuery(int32_t category, const CCatalogLiveQuery& query) const;
  /// An empty text is no value.
  static bool putText(IRecord* change, std::optional<int32_t> field, const CXString& text);

  CInterfacePtr<ITable> categories;
  std::optional<int32_t> convertModule;
  std::optional<int32_t> convertParameter;
  std::optional<int32_t> categoryQuery;
  std::optional<int32_t> recordQuery;
  std::optional<int32_t> queryFlags;
  std::optional<int32_t> categoryQueryFlags;
  std::optional<int32_t> recordQueryFlags;
};

class CUserProperties {
 public:
  /// By the keys of `grant::kKinds`.
  std::map<FourCC, CNamedStringIDList> grants;
  CLiveQueries liveQueries;
  CRolesPermissions rolesPermissions;

  /// Adds all that a role grants.
  void merge(const CUserProperties& role);
  /// Puts every kind under its key, with the queries and the permissions of each role.
  bool putInto(Pack& userContext) const;
};

class CRoleProperties final : public CUserProperties {
 public:
  /// `full` adds what follows from access to all catalogs and from the administration of users. Without it the role is
  /// read as it is administered. `users` is the users catalog.
  bool load(const PermissionTree& tree, const RoleFields& fields, int32_t role, IDatabase* users, bool full);
  /// From the form in which roles are administered.
  bool readFromPack(IPack* pack);

  const CXString& roleID() const { return roleID_; }
  /// In the order of the tree or the pack.
  const std::vector<CXString>& catalogs() const { return catalogs_; }
  bool hasCatalog(const CXString& catalog) const;

 private:
  bool loadKind(const PermissionTree& tree, const RoleFields& fields, int32_t owner, FourCC kind,
                const CXString* catalog);
  bool loadLiveQuery(const RoleFields& fields, int32_t node, const CXString& catalog);
  void grantEverywhere();
  bool grantUserAdministration(IDatabase* users);

  CXString roleID_;
  std::vector<CXString> catalogs_;
};
