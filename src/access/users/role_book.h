// The roles of a users catalog at one moment. Each is read when a user who has it is looked up, and what several grant
// is put together once for all users who have just these. Safe to call from any thread.
#pragma once

#include <map>
#include <mutex>
#include <unordered_map>

#include "access/users/permission_tree.h"
#include "access/users/role_grants.h"
#include "access/users/role_properties.h"

class RoleBook {
 public:
  /// Null, with an error, when the categories cannot be read.
  static std::shared_ptr<const RoleBook> load(IDatabase* users);

  const std::shared_ptr<const PermissionTree>& tree() const { return tree_; }
  /// What these categories grant together, as far as they are roles. Null, with an error, when one cannot be read.
  std::shared_ptr<const RoleGrants> grantsOf(const std::vector<int32_t>& categories) const;

 private:
  using Role = std::shared_ptr<const CRoleProperties>;

  /// In full.
  Role read(int32_t role) const;

  CInterfacePtr<IDatabase> users_;
  std::shared_ptr<const PermissionTree> tree_;
  RoleFields fields_;

  mutable std::mutex lock_;
  mutable std::unordered_map<int32_t, Role> read_;
  mutable std::map<std::vector<int32_t>, std::shared_ptr<const RoleGrants>> together_;
};
