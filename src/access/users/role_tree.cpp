#include "access/users/role_tree.h"

#include "access/database/database_error.h"
#include "base/categories/keyword_pack.h"
#include "base/values/pack_access.h"

std::optional<RoleTree> RoleTree::load(IDatabase* database) {
  const auto categories = queryInterface<IDBCategories>(database);
  if (!categories) reportError(DatabaseError::kMissingInterface);
  CInterfacePtr<IPack> pack;
  if (!categories || FAILED(categories->exportCategories(pack.out()))) return std::nullopt;
  const auto form = OwnedHandle::copyOf(packs::LockedBytes(pack).bytes());
  KeywordList* tree = nullptr;
  if (!form.get() || !dkwPackToList(form.get(), &tree)) return std::nullopt;
  return RoleTree(categories, tree);
}

std::optional<int32_t> RoleTree::find(int32_t parent, const CXString& name) const {
  int32_t node = 0;
  return dkwGetNamedKid(tree_.get(), parent, name, &node) ? std::optional(node) : std::nullopt;
}

std::vector<int32_t> RoleTree::kidsOf(int32_t parent, const CXString& name) const {
  const auto node = find(parent, name);
  std::vector<int32_t> kids(node ? dkwCountKids(tree_.get(), *node) : 0);
  for (int32_t i = 0; i < std::ssize(kids); ++i) dkwGetIndKid(tree_.get(), *node, i, &kids[i]);
  return kids;
}

std::optional<int32_t> RoleTree::ensure(int32_t parent, const CXString& name) {
  const auto node = find(parent, name);
  return node ? node : createCategoryNode(parent, name);
}

bool RoleTree::noteFormer(const CXString& list, const CXString& name) {
  const auto configuration = ensure(kTopLevelCategory, role_node::kConfiguration);
  const auto former = configuration ? ensure(*configuration, list) : std::nullopt;
  return former && ensure(*former, name);
}

std::optional<int32_t> RoleTree::createCategoryNode(int32_t parent, const CXString& name) {
  int32_t node = 0;
  const bool created =
      SUCCEEDED(categories_->createCategory(parent, name, &node)) && dkwNewKeyword(tree_.get(), parent, node, name, 0);
  return created ? std::optional(node) : std::nullopt;
}

bool RoleTree::deleteCategoryNode(int32_t node) {
  return SUCCEEDED(categories_->deleteCategory(node)) && dkwDeleteKeywordRecursive(tree_.get(), node);
}

bool RoleTree::moveCategoryNode(int32_t node, int32_t parent) {
  return dkwSetParent(tree_.get(), node, parent) && SUCCEEDED(categories_->moveCategory(node, parent));
}
