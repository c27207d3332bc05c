// The roles of a users catalog at one moment. Each is read when a user who has it is looked up. Safe to call from any
// thread.
#pragma once

#include <mutex>
#include <unordered_map>

#include "access/users/permission_tree.h"
#include "access/users/role_properties.h"

class RoleBook {
 public:
  using Role = std::shared_ptr<const CRoleProperties>;

  /// Null, with an error, when the categories cannot be read.
  static std::shared_ptr<const RoleBook> load(IDatabase* users);

  const std::shared_ptr<const PermissionTree>& tree() const { return tree_; }
  /// In full. Null, with an error, when the role cannot be read.
  Role read(int32_t role) const;

 private:
  CInterfacePtr<IDatabase> users_;
  std::shared_ptr<const PermissionTree> tree_;
  RoleFields fields_;

  mutable std::mutex lock_;
  mutable std::unordered_map<int32_t, Role> read_;
};
