#include <map>

#include "access/users/as_server.h"
#include "access/users/authenticator.h"
#include "access/users/grants.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"
#include "base/util/scope_guard.h"
#include "interfaces/database/db_categories.h"
#include "operations/query/category_rename.h"

/// Changes, in every role, the category that `find` names, and announces the roles in which it did. The changes take
/// effect together: a catalog must not close for the users of one role while another already knows its new name.
bool CAuthenticator::changeRoles(const NodeFinder& find, const std::function<bool(IDBCategories*, int32_t)>& change) {
  const AsServer server;
  const std::scoped_lock guard(changeLock_);
  const auto roles = tree();
  const auto categories = users().as<IDBCategories>();
  if (!roles || !categories) return false;
  bool allChanged = true;
  std::vector<CXString> changed;
  {
    ++changesTogether_;
    const ScopeGuard done([this] { --changesTogether_; });
    for (const int32_t role : roles->roles()) {
      const auto node = find(*roles, role);
      if (!node) continue;
      if (change(categories, *node)) {
        changed.push_back(roles->nameOf(role));
      } else {
        allChanged = false;
      }
    }
  }
  dropRoles();
  for (const CXString& role : changed) listeners_.notify(&INotifyAuthenticator::roleUpdated, role);
  return allChanged;
}

namespace {

auto childOf(const char16_t* parent, const CXString& name, tStringComparisonMode mode = kCompareExact) {
  return [=](const PermissionTree& tree, int32_t role) -> std::optional<int32_t> {
    const auto node = tree.find(role, parent);
    return node ? tree.find(*node, name, mode) : std::nullopt;
  };
}

auto renameTo(const CXString& name) {
  return [=](IDBCategories* categories, int32_t node) { return SUCCEEDED(categories->renameCategory(node, name)); };
}

}  // namespace

std::optional<bool> CAuthenticator::isCatalogNamed(const CXString& name) {
  const AsServer server;
  const auto roles = tree();
  const auto find = childOf(role_node::kCatalogs, name, kCompareIgnoreCase);
  if (!roles) return std::nullopt;
  return std::ranges::any_of(roles->roles(), [&](int32_t role) { return find(*roles, role).has_value(); });
}

bool CAuthenticator::renameCatalog(const CXString& oldName, const CXString& newName) {
  changeRoles(childOf(role_node::kCatalogs, oldName, kCompareIgnoreCase), renameTo(newName));
  return true;
}

bool CAuthenticator::followCategory(IDatabase* catalog, const CategoryRename& rename) {
  const AsServer server;
  CXString name;
  if (FAILED(catalog->getCatalogName(&name))) return false;
  const std::scoped_lock guard(changeLock_);
  const auto roles = tree();
  const auto fields = roles ? RoleFields::load(users()) : std::nullopt;
  if (!fields) return false;
  const auto find = childOf(role_node::kCatalogs, name, kCompareIgnoreCase);
  std::map<int32_t, CCatalogLiveQuery> changed;
  for (const int32_t role : roles->roles()) {
    const auto node = find(*roles, role);
    CCatalogLiveQuery query;
    if (node && !fields->readQuery(*node, &query)) return false;
    if (node && query.followRename(catalog, rename)) changed[*node] = query;
  }
  const auto findChanged = [&](const PermissionTree& tree, int32_t role) {
    const auto node = find(tree, role);
    return node && changed.contains(*node) ? node : std::nullopt;
  };
  return changed.empty() || changeRoles(findChanged, [&](IDBCategories*, int32_t node) {
           return fields->storeQuery(node, changed[node]);
         });
}

bool CAuthenticator::renameSettingsSetName(FourCC kind, const CXString& oldName, const CXString& newName) {
  const grant::Kind* known = grant::isSetKind(kind) ? grant::findKind(kind) : nullptr;
  return !known || changeRoles(childOf(known->node, oldName), renameTo(newName));
}

bool CAuthenticator::removeSettingsSetName(FourCC kind, const CXString& name) {
  const grant::Kind* known = grant::isSetKind(kind) ? grant::findKind(kind) : nullptr;
  return !known || changeRoles(childOf(known->node, name), [](IDBCategories* categories, int32_t node) {
    return SUCCEEDED(categories->deleteCategory(node));
  });
}
