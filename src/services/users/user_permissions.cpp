/*
 * Edits a catalog's user list by reading all of it, changing one item and storing the whole list
 * again. A CUserPermission holds a name instead of an index or a pack, so it looks its entry up
 * anew for a change and notices when that is gone. CUserPermissions finds, adds and removes
 * entries, and hands out such objects. Inside, an empty name means the guest, whose entry is the
 * one at index 0; names from callers go through findShown, which turns the guest's shown name into
 * the empty one.
 */
#include "services/users/user_permissions.h"

#include "model/session/pictara_session.h"
#include "operations/catalogs/database_groups.h"
#include "operations/query/query_strings.h"
#include "services/preferences/base_prefs.h"

using namespace user_entry_key;
using prefs::PackPtr;

// Lets setFilter serve both filters. The type of the parser is taken from the record function, so
// the category function must have the same signature.
struct CUserPermission::FilterKind {
  FourCC textKey;
  FourCC queryKey;
  decltype(&duCreateIQueryFromRecordQueryString) parse;
};

namespace {

constexpr int32_t kGuestIndex = 0;
// Makes 0x8003. Both prohibition bits are clear, so a new user may also transfer assets and delete
// records, but may not modify categories.
constexpr int32_t kNewUserRights = user_right::kOpenCatalog | user_right::kModifyRecords | user_right::kNewEntry;

// These two bits forbid when set, while the others allow. getRight and setRight turn them round,
// so that callers deal only in what a user may do.
bool isProhibition(int32_t bit) { return bit == user_right::kNoTransfer || bit == user_right::kNoDeleting; }

// The guest is taken by position, whatever name the first item bears.
FoundSet findStored(IPack* users, const CXString& storedName) {
  if (!storedName.isEmpty()) return findSetInList(users, kName, storedName, kCompareIgnoreCase);
  PackPtr guest = prefs::itemAt(users, kGuestIndex);
  return guest ? FoundSet{std::move(guest), kGuestIndex} : FoundSet();
}

FoundSet findShown(IPack* users, const CXString& name) {
  return findStored(users, name == guestEntryName() ? CXString() : name);
}

/// For an entry that must be there. Whoever read the list has told why it is missing.
FoundSet required(FoundSet entry, IPack* users, const CXString& name) {
  if (!entry && users) reportError(ClassesError::kNameNotFound, name);
  return entry;
}

}  // namespace

bool CUserPermission::initialize(CPictaraSession* session, CCatalog* catalog, int32_t index) {
  if (!CatalogBound::initialize(session, catalog)) return false;
  const PackPtr entry = prefs::itemAt(readUsers(), index);
  // From here on the entry is followed by name, so later shifts of the index do no harm. An
  // unnamed entry after the first is refused, because an empty name_ would make this object act on
  // the guest.
  name_ = index == kGuestIndex ? CXString() : prefs::text(entry, kName);
  return (entry && (index == kGuestIndex || !name_.isEmpty())) || fail(ClassesError::kBadIndex);
}

PackPtr CUserPermission::readEntry() const {
  const PackPtr users = readUsers();
  return required(findStored(users, name_), users, name_).pack;
}

// The changed pack goes back to the index it came from, which keeps the order and thereby the
// guest's place at 0. The list is stored last, so a failing step before that stores nothing.
bool CUserPermission::changeEntry(const std::function<bool(IPack*)>& change) {
  const PackPtr users = readUsers();
  const FoundSet entry = required(findStored(users, name_), users, name_);
  return entry && change(entry.pack) && SUCCEEDED(users->listDeleteItem(entry.index)) &&
         SUCCEEDED(users->listInsertPack(entry.index, entry.pack)) && storeUsers(users);
}

bool CUserPermission::getName(CXString* name) const {
  *name = name_.isEmpty() ? guestEntryName() : name_;
  // The name is filled in even if the entry has been removed; only the result tells.
  return readEntry() != nullptr;
}

// A change of case alone, such as from ann to Ann, skips the search for duplicates, which would
// find this very entry. An empty name is refused as existing, since findShown takes it for the
// guest.
bool CUserPermission::setName(const CXString& name) {
  const PackPtr users = readUsers();
  if (!users) return false;
  if (name_.isEmpty()) return fail(ClassesError::kGuestEntryIsFixed);
  // Entries are found by name, so a second one of a name could never be reached.
  if (!name.equals(name_, kCompareIgnoreCase) && findShown(users, name)) return fail(ClassesError::kUserEntryExists);
  if (!changeEntry([&](IPack* entry) { return packs::put(entry, kName, name); })) return false;
  // Must follow the change, because changeEntry still looks for the old name.
  name_ = name;
  return true;
}

// With rights 0x8013, bit 0x01 is set and allows, so opening gives true. Bit 0x10 is set too but
// forbids, so deleting gives false.
bool CUserPermission::getRight(int32_t bit, bool* may) const {
  int32_t rights = 0;
  const bool known = prefs::read(readEntry(), kRights, &rights);
  *may = ((rights & bit) != 0) != isProhibition(bit);
  return known;
}

bool CUserPermission::setRight(int32_t bit, bool may) {
  // Forbidding deletion has may false and a prohibition bit, which differ, so the bit is set:
  // 0x8003 becomes 0x8013. Allowing it again clears the bit. The other bits stay as they are.
  return changeEntry([&](IPack* entry) {
    int32_t rights = 0;
    return packs::read(entry, kRights, &rights) &&
           packs::put(entry, kRights, may != isProhibition(bit) ? rights | bit : rights & ~bit);
  });
}

bool CUserPermission::getGroupID(int32_t* id) const {
  const PackPtr entry = readEntry();
  *id = prefs::number(entry, kGroup);
  return entry != nullptr;
}

bool CUserPermission::setGroupID(int32_t id) {
  // The group is looked up before the user list is touched, so an unknown ID changes nothing.
  const PackPtr groups = readGroups();
  CXString name;
  return groups && (duGetDatabaseGroupNameByID(groups, id, &name) || reportError(ClassesError::kGroupNotFound)) &&
         changeEntry([&](IPack* entry) { return packs::put(entry, kGroup, id); });
}

bool CUserPermission::getText(FourCC key, CXString* text) const {
  const PackPtr entry = readEntry();
  return entry && packs::readIfPresent(entry, key, text);
}

bool CUserPermission::setHTMLTemplate(const CXString& name) {
  return changeEntry([&](IPack* entry) { return packs::put(entry, kTemplate, name); });
}

bool CUserPermission::setRecordFilter(const CXString& query) {
  return setFilter({kRecordFilter, kRecordQuery, duCreateIQueryFromRecordQueryString}, query);
}

bool CUserPermission::setCategoryFilter(const CXString& query) {
  return setFilter({kCategoryFilter, kCategoryQuery, duCreateIQueryFromCategoryQueryString}, query);
}

bool CUserPermission::setFilter(const FilterKind& kind, const CXString& text) {
  if (text.isEmpty()) {
    // Text and query go in one change, so neither is left without the other. A key that is not
    // there counts as removed, and clearing a filter twice succeeds.
    return changeEntry([&](IPack* entry) {
      const auto remove = [&](FourCC key) { return !packs::has(entry, key) || SUCCEEDED(entry->recDeleteItem(key)); };
      return remove(kind.textKey) && remove(kind.queryKey);
    });
  }
  const auto open = catalog();
  CAppEnv* environment = nullptr;
  CInterfacePtr<IQuery> query;
  if (!open || !session() || !session()->getDefaultAppEnvByCatalogName({}, &environment) ||
      !kind.parse(environment, open, nullptr, text, query.out()))
    return false;
  // The query is parsed and saved before changeEntry runs, so a failure up to here leaves the
  // former text and query in place. Both are then put together, to describe the same filter.
  const PackPtr saved = packs::save(query);
  return saved &&
         changeEntry([&](IPack* entry) { return packs::put(entry, kind.textKey, text, kind.queryKey, saved); });
}

bool CUserPermissions::countUserPermission(int32_t* count) const {
  const PackPtr users = readUsers();
  *count = prefs::countOf(users);
  return users != nullptr;
}

bool CUserPermissions::getUserPermission(int32_t index, CUserPermission** entry) const {
  // The index is not checked here; CUserPermission::initialize refuses a bad one.
  return catalog() && prefs::create(entry, session(), owner(), index);
}

bool CUserPermissions::getUserPermission(const CXString& name, CUserPermission** entry) const {
  const PackPtr users = readUsers();
  const FoundSet found = required(findShown(users, name), users, name);
  return found && getUserPermission(found.index, entry);
}

bool CUserPermissions::addUserPermission(const CXString& name, CUserPermission** entry) {
  const PackPtr users = readUsers();
  // The count before appending is the index that the new entry gets: with the guest and two users
  // it is 3.
  const int32_t index = prefs::countOf(users);
  // The first entry would be taken for the guest's.
  if (index == kGuestIndex) return false;
  if (findShown(users, name)) return fail(ClassesError::kUserEntryExists);
  const PackPtr added = packs::record(kName, name, kRights, kNewUserRights);
  return added && SUCCEEDED(users->listAppendPack(added)) && storeUsers(users) && getUserPermission(index, entry);
}

bool CUserPermissions::removeUserPermission(int32_t index) {
  const PackPtr users = readUsers();
  // An unreadable list is ruled out first, so that it is not reported as an attempt on the guest.
  if (users && index == kGuestIndex) return fail(ClassesError::kGuestEntryIsFixed);
  return users && SUCCEEDED(users->listDeleteItem(index)) && storeUsers(users);
}

bool CUserPermissions::removeUserPermission(const CXString& name) {
  const PackPtr users = readUsers();
  // The guest's shown name leads to index 0, which the overload below refuses.
  const FoundSet found = required(findShown(users, name), users, name);
  return found && removeUserPermission(found.index);
}
