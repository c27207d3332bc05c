/*
 * Converts between the stored list of a catalog and CUserPerms values. Reading appends one entry
 * for each item, in the stored order, and writing builds a fresh list from all entries. The guest
 * is known by its place alone: the first item gets the shown guest name when read and an empty
 * name when written. Code that edits the entries in between must therefore keep the guest's first.
 */
#include "services/users/user_list.h"

#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/catalog.h"

using namespace user_entry_key;

namespace {

constexpr int32_t kGuestNameString = 24;

// Only the rights are required. A missing optional key leaves the member's default, such as group
// 0 or a null query pack.
bool readEntry(IPack* item, CUserPerms* entry) {
  using packs::readIfPresent;
  return packs::read(item, kRights, &entry->permissions) && readIfPresent(item, kGroup, &entry->groupID) &&
         readIfPresent(item, kRecordFilter, &entry->recordQuery) &&
         readIfPresent(item, kRecordQuery, &entry->recordQueryPack) &&
         readIfPresent(item, kCategoryFilter, &entry->categoryQuery) &&
         readIfPresent(item, kCategoryQuery, &entry->categoryQueryPack) &&
         readIfPresent(item, kTemplate, &entry->templateName);
}

CInterfacePtr<IPack> packOf(const CUserPerms& entry, const CXString& name) {
  const auto item =
      packs::record(kName, name, kRights, entry.permissions, kGroup, entry.groupID, kRecordFilter, entry.recordQuery);
  // A null query is left out, so the record has no such key.
  const auto putQuery = [&](FourCC key, IPack* query) { return !query || packs::put(item, key, query); };
  const bool complete =
      item && putQuery(kRecordQuery, entry.recordQueryPack) && packs::put(item, kCategoryFilter, entry.categoryQuery) &&
      putQuery(kCategoryQuery, entry.categoryQueryPack) && packs::put(item, kTemplate, entry.templateName);
  return complete ? item : nullptr;
}

}  // namespace

CXString guestEntryName() { return moduleString(kGuestNameString); }

bool CPctUserPerms::readFromCatalog(ICatalog* catalog) {
  CInterfacePtr<IPack> list;
  if (FAILED(catalog->getUserPermissions(list.out()))) return false;
  for (int32_t index = 0, count = packs::count(list); index < count; ++index) {
    CInterfacePtr<IPack> item;
    CUserPerms entry;
    if (index == 0) entry.userName = guestEntryName();
    // The first item's name is not read, so it may lack one. A bad item ends the reading, with the
    // entries before it already appended.
    if (FAILED(list->listGetPack(index, item.out())) || (index > 0 && !packs::read(item, kName, &entry.userName)) ||
        !readEntry(item, &entry))
      return false;
    append(std::move(entry));
  }
  return true;
}

bool CPctUserPerms::writeToCatalog(ICatalog* catalog) const {
  const auto list = newListPack();
  for (const CUserPerms& entry : entries_) {
    const auto item = packOf(entry, &entry == entries_.data() ? CXString() : entry.userName);
    if (!item || FAILED(list->listAppendPack(item))) return false;
  }
  return SUCCEEDED(catalog->setUserPermissions(list));
}
