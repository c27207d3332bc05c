// The categories of a users catalog, loaded once and changed in step with the catalog. A permission is granted by a
// category of its name; names are compared exactly. For one thread.
#pragma once

#include <optional>
#include <vector>

#include "base/categories/keyword_list.h"
#include "base/text/cxstring.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_categories.h"
#include "platform/com/interface_ptr.h"

namespace role_node {

inline constexpr char16_t kRoles[] = u"$Roles";
inline constexpr char16_t kConfiguration[] = u"$Configuration";
inline constexpr char16_t kOpenCatalogClientGroups[] = u"$OpenCatalogClientGroups";  ///< In the configuration.
inline constexpr char16_t kFormerUsers[] = u"$FormerUsers";  ///< There too; the IDs that users have had.
inline constexpr char16_t kFormerRoles[] = u"$FormerRoles";  ///< There too; the first names of renamed ones.

// In a role
inline constexpr char16_t kPermissions[] = u"$Permissions";  ///< Also in each of its catalogs.
inline constexpr char16_t kServerPermissions[] = u"$ServerPermissions";
inline constexpr char16_t kCatalogs[] = u"$Catalogs";
inline constexpr char16_t kKey[] = u"$Key";  ///< What its key names, once that is no longer the role's name.

}  // namespace role_node

class RoleTree {
 public:
  static std::optional<RoleTree> load(IDatabase* database);

  std::optional<int32_t> find(int32_t parent, const CXString& name) const;
  std::vector<int32_t> roles() const { return kidsOf(kTopLevelCategory, role_node::kRoles); }
  std::vector<int32_t> catalogsOf(int32_t role) const { return kidsOf(role, role_node::kCatalogs); }

  /// Finds or creates the node. Empty on failure.
  std::optional<int32_t> ensure(int32_t parent, const CXString& name);
  /// Adds the name to one of the lists of former ones, which `PermissionTree::isFormer` reads.
  bool noteFormer(const CXString& list, const CXString& name);
  bool deleteCategoryNode(int32_t node);
  bool moveCategoryNode(int32_t node, int32_t parent);

 private:
  RoleTree(IDBCategories* categories, KeywordList* tree) : categories_(categories), tree_(tree) {}

  /// The kids of the node `name` in `parent`; none without that node.
  std::vector<int32_t> kidsOf(int32_t parent, const CXString& name) const;
  std::optional<int32_t> createCategoryNode(int32_t parent, const CXString& name);

  CInterfacePtr<IDBCategories> categories_;
  KeywordListPtr tree_;
};
