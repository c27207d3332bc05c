// The query texts that limit which records and categories of a catalog a role shows to its users. Plain values; the
// owner guards them. Catalog names are compared without case, as in a role's permissions.
#pragma once

#include <map>
#include <span>
#include <vector>

#include "interfaces/catalog/table_layout.h"
#include "interfaces/values/pack.h"
#include "interfaces/values/query.h"
#include "services/users/cached_properties.h"

struct CategoryRename;
struct IDatabase;

/// That of one role for one catalog.
struct CCatalogLiveQuery {
  bool isInForce(LayoutKind kind) const;
  /// Null when the query is not in force.
  bool getQuery(IDatabase* database, LayoutKind kind, IQuery** query) const;
  /// Lets the queries go on to mean a category that has got another name. True when one of them has changed.
  bool followRename(IDatabase* database, const CategoryRename& rename);
  /// Lets the queries go on to mean the fields and list entries that they name, whatever happens to their names. True
  /// when one of them has changed.
  bool keepNames(IDatabase* database);
  /// Whether the query for records can still be read once these categories, in order, have gone.
  bool outlives(IDatabase* database, std::span<const int32_t> categories) const;

  int32_t flags = 0;  ///< `live_filtering_flag`s
  CXString categoryQuery;
  int32_t categoryQueryFlags = 0;  ///< `parse_flag`s
  CXString recordQuery;
  int32_t recordQueryFlags = 0;
  CXString roleID;
};

/// Those of all roles for one catalog.
class CCatalogLiveQueries {
 public:
  void append(CCatalogLiveQuery query) { queries_.push_back(std::move(query)); }
  const std::vector<CCatalogLiveQuery>& all() const { return queries_; }

  /// Null when the role has none.
  const CCatalogLiveQuery* find(const CXString& roleID) const;
  bool isRestricted(LayoutKind kind, const CXString* roleID) const;

 private:
  std::vector<CCatalogLiveQuery> queries_;
};

class CLiveQueries {
 public:
  void removeAll() { catalogs_.clear(); }
  void addQuery(const CXString& catalog, CCatalogLiveQuery query) { catalogs_[catalog].append(std::move(query)); }
  void merge(const CLiveQueries& source);

  const std::map<CXString, CCatalogLiveQueries, CCachedProperties::IgnoringCase>& all() const { return catalogs_; }
  /// Null when no role has a query for the catalog.
  const CCatalogLiveQueries* findCatalog(const CXString& catalog) const;
  /// Without a role, whether every role that has a query for the catalog is restricted. No catalog means the first.
  bool isRestricted(const CXString* catalog, LayoutKind kind, const CXString* roleID = nullptr) const;

  /// How many seconds from that moment on the queries mean the same, which may count from today or from now. Nothing
  /// when they always do.
  std::optional<uint32_t> secondsUnchanged(uint32_t localTime) const;

  /// What is read replaces the queries. A role that is being administered travels without role IDs.
  bool readFromPack(IPack* list, bool withRoleIDs);
  CInterfacePtr<IPack> toPack() const;

 private:
  std::map<CXString, CCatalogLiveQueries, CCachedProperties::IgnoringCase> catalogs_;
};
