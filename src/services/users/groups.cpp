#include "services/users/groups.h"

#include "operations/catalogs/database_groups.h"
#include "services/preferences/base_prefs.h"
#include "services/users/user_list.h"

namespace {

constexpr int32_t kBuiltInGroup = 0;

bool findGroup(IPack* groups, int32_t id, CXString* name, int32_t* index = nullptr) {
  return groups && (duGetDatabaseGroupNameByID(groups, id, name, index) || reportError(ClassesError::kGroupNotFound));
}

bool findGroup(IPack* groups, int32_t id, int32_t* index = nullptr) {
  CXString name;
  return findGroup(groups, id, &name, index);
}

}  // namespace

bool CGroup::initialize(CPictaraSession* session, CCatalog* catalog, int32_t id) {
  id_ = id;
  return CatalogBound::initialize(session, catalog);
}

bool CGroup::getID(int32_t* id) const {
  *id = id_;
  return catalog() != nullptr;
}

bool CGroup::getName(CXString* name) const { return findGroup(readGroups(), id_, name); }

bool CGroup::setName(const CXString& name) {
  const auto groups = readGroups();
  int32_t index = 0;
  return findGroup(groups, id_, &index) && duRenameDatabaseGroup(groups, index, name) && storeGroups(groups);
}

bool CGroups::countGroup(int32_t* count) const {
  const auto groups = readGroups();
  return groups && duCountDatabaseGroups(groups, count);
}

bool CGroups::getGroupIDFromIndex(int32_t index, int32_t* id) const {
  const auto groups = readGroups();
  int32_t count = 0;
  if (!groups || !duCountDatabaseGroups(groups, &count)) return false;
  if (index < 0 || index >= count) return fail(ClassesError::kBadIndex);
  return duGetIndDatabaseGroup(groups, index, nullptr, id);
}

bool CGroups::getGroupIDFromName(const CXString& name, int32_t* id) const {
  const auto groups = readGroups();
  return groups && (duGetDatabaseGroupIDByName(groups, name, id) || reportError(ClassesError::kGroupNotFound));
}

bool CGroups::getGroup(int32_t index, CGroup** group) const {
  int32_t id = 0;
  return getGroupIDFromIndex(index, &id) && getGroupByID(id, group);
}

bool CGroups::getGroup(const CXString& name, CGroup** group) const {
  int32_t id = 0;
  return getGroupIDFromName(name, &id) && getGroupByID(id, group);
}

bool CGroups::getGroupByID(int32_t id, CGroup** group) const {
  return findGroup(readGroups(), id) && prefs::create(group, session(), owner(), id);
}

bool CGroups::addGroup(const CXString& name, CGroup** group) {
  const auto groups = readGroups();
  int32_t id = 0;
  return groups && duAddDatabaseGroup(groups, name, &id) && storeGroups(groups) &&
         prefs::create(group, session(), owner(), id);
}

bool CGroups::removeGroup(int32_t index) {
  int32_t id = 0;
  return getGroupIDFromIndex(index, &id) && removeGroupByID(id);
}

bool CGroups::removeGroup(const CXString& name) {
  int32_t id = 0;
  return getGroupIDFromName(name, &id) && removeGroupByID(id);
}

bool CGroups::removeGroupByID(int32_t id) {
  const auto groups = readGroups();
  int32_t index = 0;
  if (!findGroup(groups, id, &index)) return false;
  // The users go first: IDs are used again, and whoever kept this one would join a later group.
  return id == kBuiltInGroup ||
         (duDeleteDatabaseGroup(groups, index) && removeGroupFromAllUsers(id) && storeGroups(groups));
}

bool CGroups::removeGroupFromAllUsers(int32_t id) {
  const auto open = catalog();
  CPctUserPerms users;
  if (!open || !users.readFromCatalog(open)) return false;
  bool moved = false;
  for (CUserPerms& user : users.entries()) {
    if (user.groupID != id) continue;
    user.groupID = kBuiltInGroup;
    moved = true;
  }
  return !moved || users.writeToCatalog(open);
}
