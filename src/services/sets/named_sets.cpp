/*
 * Finds and changes the sets of one kind, held as packs in a user list and a shared list that
 * `initialize` takes from the options records. Changes keep one order: the options manager stores
 * first, then the list here is brought in line, then `noteOptionsChanged` is called. Most go
 * through `askManager`, while `replaceSet` writes the record to an options path through
 * `storeSet`. Creating, copying, renaming and deleting look at the list again after the manager
 * has answered, because it may already show the change.
 */
#include "services/sets/named_sets.h"

#include "services/classes_error.h"
#include "services/pack/ref_pack.h"
#include "services/preferences/options_generation.h"
#include "services/utilities/option_path.h"

using namespace option_key;
using prefs::PackPtr;

namespace {

int32_t countIf(SetScope scope, SetScope part, IPack* list) {
  return scope == part || scope == SetScope::kAll ? prefs::countOf(list) : 0;
}

// A pack of kind 0 becomes an empty record. Otherwise the set is cloned, so that writing a name or
// clearing the default mark does not touch the original.
PackPtr copyOfSet(IPack* set) { return packs::kind(set) == 0 ? rpkNewRec() : rpkClonePack(set); }

// Returns true so that it can close a chain of conditions, and is reached only when the steps
// before it succeeded.
bool changed() {
  noteOptionsChanged();
  return true;
}

}  // namespace

bool CPrefsSetList::initialize(CPictaraSession* session, bool child, FourCC kind) {
  initializeBase(session, child);
  kind_ = kind;
  PackPtr user;
  PackPtr shared;
  getUserRecord(false, user.out());
  getSharedSetsRecord(false, shared.out());
  userSets_ = prefs::ensureList(user, kind);
  sharedSets_ = prefs::ensureList(shared, kind);
  // A missing user or shared record is accepted and leaves that list null. It is a failure when a
  // record is there but gives no list.
  return (!user || userSets_) && (!shared || sharedSets_);
}

void CPrefsSetList::reset() {
  userSets_.release();
  sharedSets_.release();
  CBasePrefs::reset();
}

FoundSet CPrefsSetList::findIn(IPack* list, const CXString& name) {
  return findSetInList(list, kSetName, name, kCompareExact);
}

int32_t CPrefsSetList::countSets(SetScope scope) const {
  return countIf(scope, SetScope::kUser, userSets_) + countIf(scope, SetScope::kShared, sharedSets_);
}

bool CPrefsSetList::getIndSetName(int32_t index, CXString* name, SetScope scope) const {
  if (index >= countSets(scope)) return false;
  // Indexes run through the user's sets and then the shared ones. With 3 user and 2 shared sets,
  // index 3 is the first shared set under kAll; under kShared `own` is 0, so that set has index 0.
  const int32_t own = countIf(scope, SetScope::kUser, userSets_);
  return prefs::read(index < own ? prefs::itemAt(userSets_, index) : prefs::itemAt(sharedSets_, index - own), kSetName,
                     name);
}

bool CPrefsSetList::findSetPack(const CXString& name, IPack** set, bool* shared) const {
  if (name.isEmpty()) return false;
  for (const bool inShared : {false, true}) {
    const FoundSet found = findIn(listOf(inShared), name);
    if (!found) continue;
    if (shared) *shared = inShared;
    return prefs::handOut(found.pack, set);
  }
  return fail(ClassesError::kNameNotFound, name);
}

bool CPrefsSetList::getDefaultSetPack(IPack** set) const {
  // If several sets are marked, the first in the list wins.
  for (const PackPtr& candidate : prefs::items(sharedSets_)) {
    if (prefs::flag(candidate, kIsDefault)) return prefs::handOut(candidate, set);
  }
  return false;
}

CXString CPrefsSetList::getDefaultSetName() const {
  PackPtr set;
  getDefaultSetPack(set.out());
  return prefs::text(set, kSetName);
}

bool CPrefsSetList::createDefaultSetPack(IPack** set) const {
  const PackPtr record = rpkNewRec();
  return packs::put(record, kSetName, CXString()) && prefs::handOut(record, set);
}

// By the time this returns, a listener or another thread may have made the session reload the lists, which then show
// the change already.
template <class Method, class... Args>
bool CPrefsSetList::askManager(Method method, const Args&... args) const {
  const auto manager = getOptionsManager(session());
  CXString user;
  // The manager's methods passed in here all begin with the user name and the kind, and `args`
  // follow. Without a manager or a user name the change fails before anything is stored.
  return manager && getOptionsUserName(session(), &user) && SUCCEEDED((manager.get()->*method)(user, kind_, args...));
}

bool CPrefsSetList::appendSet(IPack* set, const CXString& name, bool shared) {
  IPack* const list = listOf(shared);
  // After such a reload the set is already listed, and appending it would show it twice.
  if (findIn(list, name)) return changed();
  return list && set && packs::put(set, kSetName, name) && SUCCEEDED(list->listAppendPack(set)) && changed();
}

bool CPrefsSetList::createSet(const CXString& name, bool shared, IPack* set) {
  const PackPtr record = copyOfSet(set);
  // The mark is cleared because the pack may come from a default set, and a second marked set
  // would make the default depend on list order.
  return record && packs::put(record, kIsDefault, 0) && askManager(&IOptionsMgr::newSet, name, shared, record) &&
         appendSet(record, name, shared);
}

bool CPrefsSetList::copySet(const CXString& source, const CXString& newName, bool shared) {
  PackPtr original;
  if (!askManager(&IOptionsMgr::copySet, source, newName, shared) || !findSetPack(source, original.out())) return false;
  const PackPtr copy = copyOfSet(original);
  if (packs::has(copy, kIsDefault) && !packs::put(copy, kIsDefault, 0)) return false;
  return appendSet(copy, newName, shared);
}

bool CPrefsSetList::renameSet(const CXString& oldName, const CXString& newName) {
  if (oldName == newName) return true;
  if (!askManager(&IOptionsMgr::renameSet, oldName, newName)) return false;
  // After a reload the new name is listed and the old one is gone, so searching for the old one
  // would report an unknown name.
  if (isUserSet(newName) || isSharedSet(newName)) return changed();
  PackPtr set;
  return findSetPack(oldName, set.out()) && packs::put(set, kSetName, newName) && changed();
}

bool CPrefsSetList::deleteSet(const CXString& name) {
  const ErrorSilencer silence;
  // The list is chosen before the manager is asked. After a reload the user's set would no longer
  // be found, and a shared set of the same name would be taken out of the view in its place.
  IPack* const list = listOf(!isUserSet(name));
  if (!askManager(&IOptionsMgr::deleteSet, name)) return false;
  if (const FoundSet found = findIn(list, name)) list->listDeleteItem(found.index);
  return changed();
}

bool CPrefsSetList::replaceSet(const CXString& name, IPack* set) {
  const bool shared = !isUserSet(name);
  const FoundSet old = findIn(listOf(shared), name);
  // An unknown name leaves the record null and ends the call below, so this never creates a set.
  const PackPtr record = old ? copyOfSet(set) : nullptr;
  if (!record || !packs::put(record, kSetName, name) || !storeSet(name, shared, record)) return false;
  const auto bytes = packs::bytes(record);
  // The new contents go into the pack that is already listed, so the set keeps its index.
  return SUCCEEDED(old.pack->setData(bytes.data(), static_cast<int32_t>(bytes.size()))) && changed();
}

// Writes the whole record at a path made of the user's or shared root, the kind and a selector for
// the name, which ends in `/[SNam]:[Web]` for a set called Web. Escaping keeps characters with a
// meaning in paths part of the name.
bool CPrefsSetList::storeSet(const CXString& name, bool shared, IPack* set) const {
  const auto manager = getOptionsManager(session()).as<IOptionsMgr3>();
  CXString userID;
  if (!manager || !getOptionsUserID(session(), &userID)) return false;
  // A selector prefers the set whose name matches exactly.
  const CXString path = (shared ? optionsPathStep(kSharedSets) : getUserOptionsPath(userID)) + optionsPathStep(kind_) +
                        u"/[SNam]:[" + escapeOptionsPathPart(name) + u"]";
  if (FAILED(manager->setUserOptionAtPath({}, path, set))) return false;
  // Like the other changes to sets, this one must outlast a crash.
  const auto files = manager.as<IOptionsMgr4>();
  // A manager without this interface cannot be asked to flush, and the change then counts as
  // stored.
  return !files || SUCCEEDED(files->flush());
}
