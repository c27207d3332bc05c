#include "access/users/administration/role_change.h"

#include <set>

#include "access/access_error.h"
#include "access/users/administration/names.h"
#include "access/users/permission_tree.h"
#include "access/users/user_error.h"
#include "base/error/error_state.h"
#include "base/values/value_objects.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/table_names.h"
#include "operations/operations_error.h"

using std::ranges::all_of;

namespace {

/// Scheduler jobs are shown and never changed here.
bool isChangedHere(const grant::Kind& kind) { return kind.key != set_kind::kSchedulerJob; }

std::vector<CXString> grantedNames(const CNamedStringIDList& list, const CXString* catalog) {
  std::vector<CXString> names;
  for (const auto& [name, id] : list.names()) {
    if (list.findName(name, catalog)) names.push_back(name);
  }
  return names;
}

bool contains(const std::vector<CXString>& names, const CXString& name) { return std::ranges::count(names, name) != 0; }

struct Conversion {
  static std::optional<Conversion> parse(const CXString& entry) {
    Conversion parts;
    if (CCachedProperties::parseConversionString(entry, &parts.name, &parts.module, &parts.parameter)) {
      return parts;
    }
    fail(AccessError::kBadArgument);
    return std::nullopt;
  }

  CXString name;
  CXString module;
  CXString parameter;
};

auto valuesOf(const CCatalogLiveQuery& query) {
  return std::tie(query.flags, query.categoryQuery, query.categoryQueryFlags, query.recordQuery,
                  query.recordQueryFlags);
}

const CCatalogLiveQuery& firstQuery(const CLiveQueries& queries, const CXString& catalog) {
  static const CCatalogLiveQuery kNone;
  const CCatalogLiveQueries* found = queries.findCatalog(catalog);
  return found && !found->all().empty() ? found->all().front() : kNone;
}

bool isInForce(const CCatalogLiveQuery& query) {
  return query.isInForce(LayoutKind::kCategories) || query.isInForce(LayoutKind::kRecords);
}

/// Some conditions can be read, and not be asked of the table: records have categories, and categories have none.
bool canBeAsked(IDatabase* catalog, LayoutKind kind, IQuery* query) {
  CInterfacePtr<ITable> table;
  const auto anyRecord = newIDList(std::array{1});
  if (!query) return true;
  if (FAILED(catalog->getTable(kind == LayoutKind::kCategories ? table_name::kCategories : table_name::kAssetRecords,
                               table.out()))) {
    return false;
  }
  const auto browsing = table.as<ITableBrowsing>();
  return browsing && SUCCEEDED(browsing->keepFound(query, anyRecord));
}

/// The catalog would be closed to the role's users. A category may still be made, or made again.
bool checkReadable(const CCatalogLiveQuery& filter, IDatabase* catalog) {
  return all_of(std::array{LayoutKind::kCategories, LayoutKind::kRecords}, [&](LayoutKind kind) {
    CInterfacePtr<IQuery> query;
    bool isRead = false;
    const auto failure = SavedError::of(
        [&] { isRead = filter.getQuery(catalog, kind, query.out()) && canBeAsked(catalog, kind, query); });
    if (isRead || failure.code() == static_cast<int32_t>(DataError::kQueryItemNotFound)) return true;
    failure.report();
    return false;
  });
}

}  // namespace

RoleChange::RoleChange(RoleTree& tree, const PermissionTree& before, const RoleFields& fields, int32_t role,
                       const CRoleProperties& stored, const CRoleProperties& wanted)
    : tree_(tree), fields_(fields), role_(role), stored_(stored), wanted_(wanted) {
  for (const int32_t catalog : before.kidsOf(role, role_node::kCatalogs)) catalogs_[before.nameOf(catalog)] = catalog;
}

const CNamedStringIDList& RoleChange::listOf(const CRoleProperties& role, const grant::Kind& kind) const {
  static const CNamedStringIDList kNothing;
  const auto found = role.grants.find(kind.key);
  return found == role.grants.end() ? kNothing : found->second;
}

bool RoleChange::check(const FindCatalog& findCatalog) const {
  for (const grant::Kind& kind : grant::kKinds) {
    for (const auto& [name, id] : listOf(wanted_, kind).names()) {
      const auto conversion = kind.key == grant::kConversions ? Conversion::parse(name) : Conversion{.name = name};
      if (!conversion || !checkName(conversion->name) || !checkText(name)) return false;
    }
    for (const auto& [catalog, ids] : listOf(wanted_, kind).catalogs()) {
      if (!checkName(catalog)) return false;
    }
  }
  for (const auto& [catalog, queries] : wanted_.liveQueries.all()) {
    const CCatalogLiveQuery& query = firstQuery(wanted_.liveQueries, catalog);
    if (!checkName(catalog) || !checkText(query.categoryQuery) || !checkText(query.recordQuery)) return false;
    if (!checkFilter(catalog, query, findCatalog)) return false;
  }
  return all_of(wanted_.catalogs(), checkName);
}

bool RoleChange::checkFilter(const CXString& catalog, const CCatalogLiveQuery& wanted,
                             const FindCatalog& findCatalog) const {
  const CCatalogLiveQuery& stored = firstQuery(stored_.liveQueries, catalog);
  if (valuesOf(wanted) == valuesOf(stored)) return true;
  if (const auto open = findCatalog ? findCatalog(catalog) : nullptr; open && !checkReadable(wanted, open))
    return false;
  // It may hide a category whose new name only the present filter knows.
  const auto node = catalogs_.find(catalog);
  if (node == catalogs_.end()) return true;
  CCatalogLiveQuery present;
  if (!fields_.readQuery(node->second, &present)) return false;
  return valuesOf(present) == valuesOf(stored) || valuesOf(present) == valuesOf(wanted) ||
         reportError(UserError::kFilterChanged, catalog);
}

bool RoleChange::apply() {
  // At no time a filter is missing, also for who is at work or after a crash: it comes before what it limits, and goes
  // after that.
  if (!changeFilters(true)) return false;
  for (const grant::Kind& kind : grant::kKinds) {
    if (!isChangedHere(kind)) continue;
    if (!changeEntries(kind, nullptr)) return false;
    if (!kind.perCatalog) continue;
    std::set<CXString, CCachedProperties::IgnoringCase> catalogs;
    for (const CRoleProperties* role : {&stored_, &wanted_}) {
      for (const auto& [catalog, ids] : listOf(*role, kind).catalogs()) catalogs.insert(catalog);
    }
    if (!all_of(catalogs, [&](const CXString& catalog) { return changeEntries(kind, &catalog); })) return false;
  }
  return changeFilters(false) && changeCatalogs();
}

// ---- Entries

bool RoleChange::changeEntries(const grant::Kind& kind, const CXString* catalog) {
  const Names stored = grantedNames(listOf(stored_, kind), catalog);
  const Names wanted = grantedNames(listOf(wanted_, kind), catalog);
  if (stored == wanted || (catalog && hasLost(*catalog))) return true;
  const auto owner = catalog ? ensureCatalog(*catalog) : std::optional(role_);
  const auto parent = owner ? tree_.ensure(*owner, kind.node) : std::nullopt;
  return parent &&
         all_of(wanted,
                [&](const CXString& entry) { return contains(stored, entry) || addEntry(kind, *parent, entry); }) &&
         all_of(stored, [&](const CXString& entry) {
           return contains(wanted, entry) || removeEntry(kind, *parent, entry, wanted);
         });
}

/// A conversion that has changed keeps its category.
bool RoleChange::addEntry(const grant::Kind& kind, int32_t parent, const CXString& entry) {
  if (kind.key != grant::kConversions) return tree_.ensure(parent, entry).has_value();
  const auto conversion = Conversion::parse(entry);
  const auto node = conversion ? tree_.ensure(parent, conversion->name) : std::nullopt;
  const auto change = newRecord();
  if (!node || !change) return false;
  if (!fields_.convertModule || !fields_.convertParameter) return fail(AccessError::kFieldNotFound);
  return RoleFields::putText(change, fields_.convertModule, conversion->module) &&
         RoleFields::putText(change, fields_.convertParameter, conversion->parameter) &&
         SUCCEEDED(fields_.categories->updateRecord(*node, change));
}

bool RoleChange::removeEntry(const grant::Kind& kind, int32_t parent, const CXString& entry, const Names& wanted) {
  CXString name = entry;
  if (kind.key == grant::kConversions) {
    const auto nameOf = [](const CXString& text) { return text.substring(0, text.indexOf(u'\t')); };
    name = nameOf(entry);
    if (std::ranges::any_of(wanted, [&](const CXString& other) { return nameOf(other) == name; })) return true;
  }
  const auto node = tree_.find(parent, name);
  return !node || tree_.deleteCategoryNode(*node);
}

// ---- Catalogs

std::optional<int32_t> RoleChange::ensureCatalog(const CXString& name) {
  if (const auto known = catalogs_.find(name); known != catalogs_.end()) return known->second;
  const auto catalogs = tree_.ensure(role_, role_node::kCatalogs);
  // Outside of the catalogs it grants nothing yet.
  const auto created = catalogs ? tree_.ensure(role_, name) : std::nullopt;
  if (!created || !fields_.storeQuery(*created, firstQuery(wanted_.liveQueries, name)) ||
      !tree_.moveCategoryNode(*created, *catalogs)) {
    return std::nullopt;
  }
  catalogs_[name] = *created;
  return created;
}

bool RoleChange::changeFilters(bool inForce) {
  std::set<CXString, CCachedProperties::IgnoringCase> catalogs;
  for (const CRoleProperties* role : {&stored_, &wanted_}) {
    for (const auto& [catalog, queries] : role->liveQueries.all()) catalogs.insert(catalog);
  }
  return all_of(catalogs, [&](const CXString& catalog) {
    const CCatalogLiveQuery& query = firstQuery(wanted_.liveQueries, catalog);
    const bool goes = stored_.hasCatalog(catalog) && !wanted_.hasCatalog(catalog);
    if (isInForce(query) != inForce || goes || hasLost(catalog) ||
        valuesOf(query) == valuesOf(firstQuery(stored_.liveQueries, catalog))) {
      return true;
    }
    const auto known = catalogs_.find(catalog);
    return known == catalogs_.end() ? ensureCatalog(catalog).has_value() : fields_.storeQuery(known->second, query);
  });
}

bool RoleChange::changeCatalogs() {
  if (!tree_.ensure(role_, role_node::kCatalogs) ||
      !all_of(wanted_.catalogs(), [&](const CXString& name) { return hasLost(name) || ensureCatalog(name); })) {
    return false;
  }
  return all_of(stored_.catalogs(), [&](const CXString& name) {
    const auto node = catalogs_.find(name);
    return wanted_.hasCatalog(name) || node == catalogs_.end() || tree_.deleteCategoryNode(node->second);
  });
}
