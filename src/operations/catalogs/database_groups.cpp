#include "operations/catalogs/database_groups.h"

#include <algorithm>

#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "operations/operations_error.h"

namespace {

constexpr FourCC kID = "GrID"_fcc;
constexpr FourCC kName = "GrNm"_fcc;
constexpr int32_t kBuiltInGroupName = 29;

struct Group {
  int32_t id;
  CXString name;
};

/// Empty only on failure, as the built-in group is always there.
std::vector<Group> readGroups(IPack* pack) {
  if (!pack) {
    fail(Error::kBadArgument);
    return {};
  }
  std::vector<Group> groups{{0, moduleString(kBuiltInGroupName)}};
  const packs::LockedBytes locked(pack);
  for (const PackItem& item : locked.view()) {
    groups.push_back({item.value.getLong(kID).value_or(0), item.value.getString(kName).value_or(u"")});
  }
  return groups;
}

template <class Test>
bool findGroup(IPack* pack, CXString* name, int32_t* id, int32_t* index, Test matches) {
  const auto groups = readGroups(pack);
  for (int32_t i = 0; i < std::ssize(groups); ++i) {
    if (!matches(i, groups[i])) continue;
    if (name) *name = groups[i].name;
    if (id) *id = groups[i].id;
    if (index) *index = i;
    return true;
  }
  return false;
}

bool checkNameIsFree(const std::vector<Group>& groups, const CXString& name) {
  if (std::ranges::count(groups, name, &Group::name) > 0) return fail(DataError::kGroupNameTaken, name);
  return !groups.empty();
}

}  // namespace

bool duGetDatabaseGroups(IDatabase* database, IPack** groups) {
  const auto store = queryInterface<IGroups>(database);
  return store && SUCCEEDED(store->getGroups(groups));
}

bool duSetDatabaseGroups(IDatabase* database, IPack* groups) {
  if (!groups) return fail(Error::kBadArgument);
  const auto store = queryInterface<IGroups>(database);
  return store && SUCCEEDED(store->setGroups(groups));
}

bool duCountDatabaseGroups(IPack* groups, int32_t* count) {
  if (!groups) return fail(Error::kBadArgument);
  if (count) *count = packs::count(groups) + 1;
  return true;
}

bool duGetIndDatabaseGroup(IPack* groups, int32_t index, CXString* name, int32_t* id) {
  return findGroup(groups, name, id, nullptr, [&](int32_t place, const Group&) { return place == index; });
}

bool duGetDatabaseGroupNameByID(IPack* groups, int32_t id, CXString* name, int32_t* index) {
  return findGroup(groups, name, nullptr, index, [&](int32_t, const Group& group) { return group.id == id; });
}

bool duGetDatabaseGroupIDByName(IPack* groups, const CXString& name, int32_t* id, int32_t* index) {
  return findGroup(groups, nullptr, id, index,
                   [&](int32_t, const Group& group) { return group.name.equals(name, kCompareIgnoreCase); });
}

bool duAddDatabaseGroup(IPack* pack, const CXString& name, int32_t* id) {
  const auto groups = readGroups(pack);
  if (!checkNameIsFree(groups, name)) return false;
  const int32_t newID = std::ranges::max(groups, {}, &Group::id).id + 1;
  const auto group = packs::record(kID, newID, kName, name);
  if (!group || FAILED(pack->listAppendPack(group))) return false;
  if (id) *id = newID;
  return true;
}

bool duDeleteDatabaseGroup(IPack* groups, int32_t index) {
  if (!groups) return fail(Error::kBadArgument);
  return index == 0 || SUCCEEDED(groups->listDeleteItem(index - 1));
}

bool duRenameDatabaseGroup(IPack* groups, int32_t index, const CXString& name) {
  if (groups && index == 0) return fail(DataError::kNotPermitted);
  CInterfacePtr<IPack> group;
  return checkNameIsFree(readGroups(groups), name) && SUCCEEDED(groups->listGetPack(index - 1, group.out())) &&
         packs::put(group, kName, name) && SUCCEEDED(groups->listInsertPack(index - 1, group)) &&
         SUCCEEDED(groups->listDeleteItem(index));
}
