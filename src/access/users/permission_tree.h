// The categories of a users catalog, as they were at one moment: below "$Roles" one category for each role, and below
// that what the role grants (see grants.h). Never changes, so threads may share one. Changes go through `RoleTree`.
#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "base/text/cxstring.h"

struct IDatabase;

class PermissionTree {
 public:
  using Kids = std::vector<int32_t>;

  /// Null, with an error, when the categories cannot be read.
  static std::shared_ptr<const PermissionTree> load(IDatabase* users);

  bool contains(int32_t node) const { return nodes_.contains(node); }
  const CXString& nameOf(int32_t node) const;
  /// In tree order. None for an unknown node.
  const Kids& kidsOf(int32_t node) const;
  const Kids& kidsOf(int32_t parent, const CXString& name) const;
  std::optional<int32_t> find(int32_t parent, const CXString& name, tStringComparisonMode mode = kCompareExact) const;

  const Kids& roles() const;
  std::optional<int32_t> findRole(const CXString& name, tStringComparisonMode mode = kCompareExact) const;
  bool isRole(int32_t node) const;
  /// What the permissions of records and categories know the role by. It stays when the role is renamed.
  const CXString& keyNameOf(int32_t role) const;
  std::optional<int32_t> findRoleByKeyName(const CXString& name) const;
  /// Whether a deleted user or role had the name. It stays in the permissions of records and categories, which must be
  /// nobody else's. `list` is `role_node::kFormerUsers` or `kFormerRoles`.
  bool isFormer(const CXString& list, const CXString& name) const;
  /// Every user then has a role of the same name, and no other counts.
  bool isSimpleMode() const { return simpleModeMark().has_value(); }
  /// The category whose presence means that.
  std::optional<int32_t> simpleModeMark() const;

 private:
  struct Node {
    int32_t parent = 0;
    CXString name;
    Kids kids;
  };

  std::unordered_map<int32_t, Node> nodes_;
  std::optional<int32_t> roles_;
};
