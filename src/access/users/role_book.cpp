#include "access/users/role_book.h"

#include "interfaces/database/database.h"

std::shared_ptr<const RoleBook> RoleBook::load(IDatabase* users) {
  const auto book = std::make_shared<RoleBook>();
  const auto fields = RoleFields::load(users);
  book->users_ = users;
  book->tree_ = fields ? PermissionTree::load(users) : nullptr;
  if (!book->tree_) return nullptr;
  book->fields_ = *fields;
  return book;
}

RoleBook::Role RoleBook::read(int32_t role) const {
  {
    const std::scoped_lock guard(lock_);
    if (const auto found = read_.find(role); found != read_.end()) return found->second;
  }
  const auto properties = std::make_shared<CRoleProperties>();
  if (!properties->load(*tree_, fields_, role, users_, true)) return nullptr;
  const std::scoped_lock guard(lock_);
  return read_.try_emplace(role, properties).first->second;
}

std::shared_ptr<const RoleGrants> RoleBook::grantsOf(const std::vector<int32_t>& categories) const {
  {
    const std::scoped_lock guard(lock_);
    if (const auto found = together_.find(categories); found != together_.end()) return found->second;
  }
  CUserProperties all;
  for (const int32_t category : categories) {
    if (!tree_->isRole(category)) continue;
    const Role role = read(category);
    if (!role) return nullptr;
    all.merge(*role);
  }
  const auto grants = RoleGrants::of(all);
  if (!grants) return nullptr;
  const std::scoped_lock guard(lock_);
  return together_.try_emplace(categories, grants).first->second;
}
