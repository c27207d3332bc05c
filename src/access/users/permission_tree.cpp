#include "access/users/permission_tree.h"

#include <algorithm>

#include "access/access_error.h"
#include "access/users/role_tree.h"
#include "base/categories/keyword_pack.h"
#include "base/text/case_folding.h"
#include "base/values/pack_access.h"

namespace {

constexpr char16_t kSimpleMode[] = u"$SimpleMode";

KeywordListPtr readCategories(IDatabase* users) {
  const auto categories = queryInterface<IDBCategories>(users);
  CInterfacePtr<IPack> pack;
  if (!categories) fail(AccessError::kBadArgument);
  if (!categories || FAILED(categories->exportCategories(pack.out()))) return nullptr;
  const auto form = OwnedHandle::copyOf(packs::LockedBytes(pack).bytes());
  KeywordList* list = nullptr;
  return KeywordListPtr(form.get() && dkwPackToList(form.get(), &list) ? list : nullptr);
}

}  // namespace

std::shared_ptr<const PermissionTree> PermissionTree::load(IDatabase* users) {
  const KeywordListPtr categories = readCategories(users);
  if (!categories) return nullptr;
  const auto tree = std::make_shared<PermissionTree>();
  tree->nodes_[kTopLevelCategory];
  const int32_t count = dkwCountKeywords(categories.get(), false);
  dkwTraverse(categories.get(), false, 0, count,
              [&](const KeywordRecord& category, bool /*visible*/, std::u16string_view name) {
                Node& node = tree->nodes_[category.id];
                node.parent = category.parentID;
                node.name = name;
                tree->nodes_[category.parentID].kids.push_back(category.id);
                return true;
              });
  tree->roles_ = tree->find(kTopLevelCategory, role_node::kRoles);
  return tree;
}

const CXString& PermissionTree::nameOf(int32_t node) const {
  static const CXString kNone;
  const auto found = nodes_.find(node);
  return found == nodes_.end() ? kNone : found->second.name;
}

const PermissionTree::Kids& PermissionTree::kidsOf(int32_t node) const {
  static const Kids kNone;
  const auto found = nodes_.find(node);
  return found == nodes_.end() ? kNone : found->second.kids;
}

const PermissionTree::Kids& PermissionTree::kidsOf(int32_t parent, const CXString& name) const {
  static const Kids kNone;
  const auto node = find(parent, name);
  return node ? kidsOf(*node) : kNone;
}

std::optional<int32_t> PermissionTree::find(int32_t parent, const CXString& name, tStringComparisonMode mode) const {
  const Kids& kids = kidsOf(parent);
  const auto found = std::ranges::find_if(kids, [&](int32_t kid) { return nameOf(kid).equals(name, mode); });
  return found == kids.end() ? std::nullopt : std::optional(*found);
}

const PermissionTree::Kids& PermissionTree::roles() const {
  static const Kids kNone;
  return roles_ ? kidsOf(*roles_) : kNone;
}

std::optional<int32_t> PermissionTree::findRole(const CXString& name, tStringComparisonMode mode) const {
  return roles_ ? find(*roles_, name, mode) : std::nullopt;
}

bool PermissionTree::isRole(int32_t node) const {
  const auto found = nodes_.find(node);
  return roles_ && found != nodes_.end() && found->second.parent == *roles_;
}

const CXString& PermissionTree::keyNameOf(int32_t role) const {
  const Kids& own = kidsOf(role, role_node::kKey);
  return nameOf(own.empty() ? role : own.front());
}

/// Permissions do not tell names apart that differ only in case or accents.
std::optional<int32_t> PermissionTree::findRoleByKeyName(const CXString& name) const {
  const auto found =
      std::ranges::find_if(roles(), [&](int32_t role) { return text::compareStripUpper(keyNameOf(role), name) == 0; });
  return found == roles().end() ? std::nullopt : std::optional(*found);
}

bool PermissionTree::isFormer(const CXString& list, const CXString& name) const {
  const auto configuration = find(kTopLevelCategory, role_node::kConfiguration);
  return configuration && std::ranges::any_of(kidsOf(*configuration, list), [&](int32_t former) {
           return text::compareStripUpper(nameOf(former), name) == 0;
         });
}

std::optional<int32_t> PermissionTree::simpleModeMark() const {
  const auto configuration = find(kTopLevelCategory, role_node::kConfiguration);
  return configuration ? find(*configuration, kSimpleMode) : std::nullopt;
}
