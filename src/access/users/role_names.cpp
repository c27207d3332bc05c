/*
 * Keeps the roles in step when catalogs, their categories or named sets of settings are renamed,
 * copied or removed. The methods that alter roles pair a finder, which lists the nodes of one
 * role, with a change for each node, and changeRoles() applies the two to all roles. Filters take
 * a longer way: changeFilters() reads and alters the stored queries in memory, and then has
 * changeRoles() store those that changed.
 */
#include <map>

#include "access/users/as_server.h"
#include "access/users/authenticator.h"
#include "access/users/grants.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"
#include "base/util/scope_guard.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/users/permission_names.h"
#include "operations/query/category_rename.h"

/// Changes, in every role, the categories that `find` names, and announces the roles in which it did. The changes take
/// effect together: a catalog must not close for the users of one role while another already knows its new name.
bool CAuthenticator::changeRoles(const NodeFinder& find, const std::function<bool(IDBCategories*, int32_t)>& change) {
  const AsServer server;
  // copyFilters() and changeFilters() already hold this lock when they get here, so it has to be
  // one that the same thread can take again.
  const std::scoped_lock guard(changeLock_);
  const auto roles = tree();
  const auto categories = users().as<IDBCategories>();
  if (!roles || !categories) return false;
  bool failed = false;
  std::vector<CXString> changed;
  {
    // The guard lowers the counter at the end of this block however it is left, so it is down
    // again before the roles are dropped and the listeners called.
    ++changesTogether_;
    const ScopeGuard done([this] { --changesTogether_; });
    for (const int32_t role : roles->roles()) {
      bool anyChanged = false;
      // The result of the change picks the flag to set. A node that fails does not stop the rest,
      // so the method can return false although other roles were changed and are announced.
      for (const int32_t node : find(*roles, role)) (change(categories, node) ? anyChanged : failed) = true;
      if (anyChanged) changed.push_back(roles->nameOf(role));
    }
  }
  dropRoles();
  for (const CXString& role : changed) listeners_.notify(&INotifyAuthenticator::roleUpdated, role);
  return !failed;
}

namespace {

// The mode applies to the name alone. A parent that does not exist gives the same empty result as
// a name that is not found below it.
std::optional<int32_t> findBelow(const PermissionTree& tree, int32_t owner, const char16_t* parent,
                                 const CXString& name, tStringComparisonMode mode) {
  const auto node = tree.find(owner, parent);
  return node ? tree.find(*node, name, mode) : std::nullopt;
}

// Gives one node at most for a role, and ignores case. The name is captured by value, so the
// finder can outlive the argument.
auto catalogNamed(const CXString& name) {
  return [=](const PermissionTree& tree, int32_t role) {
    const auto node = findBelow(tree, role, role_node::kCatalogs, name, kCompareIgnoreCase);
    return node ? std::vector{*node} : std::vector<int32_t>();
  };
}

/// A role grants a set in all of its catalogs, or in some.
auto setNamed(const grant::Kind& kind, const CXString& name) {
  return [=](const PermissionTree& tree, int32_t role) {
    // The role itself counts as one more owner, so a set that it grants in two catalogs and also
    // directly yields three nodes.
    std::vector<int32_t> owners = tree.kidsOf(role, role_node::kCatalogs);
    owners.push_back(role);
    std::vector<int32_t> nodes;
    for (const int32_t owner : owners) {
      if (const auto node = findBelow(tree, owner, kind.node, name, kCompareExact)) nodes.push_back(*node);
    }
    return nodes;
  };
}

auto renameTo(const CXString& name) {
  return [=](IDBCategories* categories, int32_t node) { return SUCCEEDED(categories->renameCategory(node, name)); };
}

}  // namespace

// An empty result means that the roles could not be read, which a caller must not take for "no".
std::optional<bool> CAuthenticator::isCatalogNamed(const CXString& name) {
  const AsServer server;
  const auto roles = tree();
  const auto find = catalogNamed(name);
  if (!roles) return std::nullopt;
  return std::ranges::any_of(roles->roles(), [&](int32_t role) { return !find(*roles, role).empty(); });
}

bool CAuthenticator::renameCatalog(const CXString& oldName, const CXString& newName) {
  changeRoles(catalogNamed(oldName), renameTo(newName));
  return true;
}

// A role that can access all catalogs would open the copy without the filter that it has for the
// first catalog. Such a role therefore gets a node of its own for the copy, with the same filter.
// Roles that already have a node for the copy keep what they have.
bool CAuthenticator::copyFilters(const CXString& original, const CXString& copy) {
  const AsServer server;
  const std::scoped_lock guard(changeLock_);
  const auto roles = tree();
  const auto fields = roles ? RoleFields::load(users()) : std::nullopt;
  if (!fields) return false;
  std::map<int32_t, CCatalogLiveQuery> filters;  // By the category for the role's catalogs.
  for (const int32_t role : roles->roles()) {
    const bool opensAll =
        findBelow(*roles, role, role_node::kServerPermissions, permission::kCanAccessAllCatalogs, kCompareExact)
            .has_value();
    if (!opensAll || !catalogNamed(copy)(*roles, role).empty()) continue;
    for (const int32_t node : catalogNamed(original)(*roles, role)) {
      CCatalogLiveQuery filter;
      if (!fields->readQuery(node, &filter)) return false;
      // Without flags there is no filter to carry over. The key is the parent of the role's
      // catalogs, which must exist because a catalog was just found below it.
      if (filter.flags != 0) filters[roles->find(role, role_node::kCatalogs).value()] = filter;
    }
  }
  // Finds the parent and not the node of a catalog, since the change creates the new node below
  // it.
  const auto findFiltered = [&](const PermissionTree& tree, int32_t role) {
    const auto catalogs = tree.find(role, role_node::kCatalogs);
    return catalogs && filters.contains(*catalogs) ? std::vector{*catalogs} : std::vector<int32_t>();
  };
  return filters.empty() || changeRoles(findFiltered, [&](IDBCategories* categories, int32_t catalogs) {
           int32_t node = 0;
           return SUCCEEDED(categories->createCategory(catalogs, copy, &node)) &&
                  fields->storeQuery(node, filters[catalogs]);
         });
}

bool CAuthenticator::followCategory(IDatabase* catalog, const CategoryRename& rename) {
  const bool isElsewhere = rename.newPath != rename.oldPath;
  bool hidesRecords = false;
  // Looks at each filter even if the two paths are equal: then no query is rewritten, but those in
  // force for records are still noted, so that the rights are announced as changed.
  const bool followed = changeFilters(catalog, [&](CCatalogLiveQuery* filter) {
    hidesRecords |= filter->isInForce(LayoutKind::kRecords);
    return isElsewhere && filter->followRename(catalog, rename);
  });
  // Lists stay open, and hear of no change of the records that have moved below a hidden category, or lost a shown one.
  if (hidesRecords) rightsHaveChanged();
  return followed;
}

bool CAuthenticator::keepFilterNames(IDatabase* catalog) {
  return changeFilters(catalog, [&](CCatalogLiveQuery* filter) { return filter->keepNames(catalog); });
}

// Works in two passes. All queries are read and altered before the first is stored, so one that
// cannot be read ends the call with the roles untouched. The callback returns whether its query
// needs storing.
bool CAuthenticator::changeFilters(IDatabase* catalog, const std::function<bool(CCatalogLiveQuery*)>& change) {
  const AsServer server;
  CXString name;
  if (FAILED(catalog->getCatalogName(&name))) return false;
  const std::scoped_lock guard(changeLock_);
  const auto roles = tree();
  if (!roles) return false;
  const auto find = catalogNamed(name);
  // Success without loading the fields: a catalog that no role names has no filters.
  if (std::ranges::all_of(roles->roles(), [&](int32_t role) { return find(*roles, role).empty(); })) return true;
  const auto fields = RoleFields::load(users());
  if (!fields) return false;
  std::map<int32_t, CCatalogLiveQuery> changed;
  for (const int32_t role : roles->roles()) {
    for (const int32_t node : find(*roles, role)) {
      CCatalogLiveQuery query;
      if (!fields->readQuery(node, &query)) return false;
      if (change(&query)) changed[node] = query;
    }
  }
  // Searches again in the tree that changeRoles() passes in, and narrows the result to the altered
  // nodes, so that roles whose filters stayed the same are not announced.
  const auto findChanged = [&](const PermissionTree& tree, int32_t role) {
    auto nodes = find(tree, role);
    std::erase_if(nodes, [&](int32_t node) { return !changed.contains(node); });
    return nodes;
  };
  return changed.empty() || changeRoles(findChanged, [&](IDBCategories*, int32_t node) {
           return fields->storeQuery(node, changed[node]);
         });
}

// A kind that is not a set counts as done, because roles hold no names for it to change.
bool CAuthenticator::renameSettingsSetName(FourCC kind, const CXString& oldName, const CXString& newName) {
  const grant::Kind* known = grant::isSetKind(kind) ? grant::findKind(kind) : nullptr;
  return !known || changeRoles(setNamed(*known, oldName), renameTo(newName));
}

bool CAuthenticator::removeSettingsSetName(FourCC kind, const CXString& name) {
  const grant::Kind* known = grant::isSetKind(kind) ? grant::findKind(kind) : nullptr;
  return !known || changeRoles(setNamed(*known, name), [](IDBCategories* categories, int32_t node) {
    return SUCCEEDED(categories->deleteCategory(node));
  });
}
