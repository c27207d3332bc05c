/*
 * Finds the packs of cached options that preferences objects read and change, starting from the
 * root pack of a session or, without one, of the process's options manager. User and shared
 * records are looked up below that root, and a null root makes each of these look-ups fail.
 * CBasePrefs ties a session reference to one pack: initializeBase drops the old pack and then
 * swaps the session, and setPack decides whether initialization succeeded.
 */
#include "services/preferences/base_prefs.h"

#include "base/config/common_preferences.h"
#include "base/security/thread_context.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/user_context.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "services/pack/ref_pack.h"
#include "services/utilities/identifiers.h"

using namespace option_key;
using prefs::PackPtr;

namespace {

// The bool of getRootOptionPack is dropped, so callers test the pointer for null.
PackPtr rootOf(CPictaraSession* session) {
  PackPtr root;
  getRootOptionPack(root.out(), session);
  return root;
}

}  // namespace

bool getOptionsUserName(CPictaraSession* session, CXString* name) {
  name->clear();
  CInterfacePtr<IUserInfo> user;
  if (session) {
    user = session->peekIUserInfo();
    if (!user || FAILED(user->getUserName(name))) return false;
    // A session's user may have an empty name; the one stored in the root pack then stands in, and
    // the call fails if that is missing too.
    return !name->isEmpty() || prefs::read(rootOf(session), kCurrentUserName, name);
  }
  if (!uscGetCurrentUserInfo(user.out())) {
    *name = getLocalUserName();
    return true;
  }
  if (FAILED(user->getUserName(name))) return false;
  if (name->isEmpty()) *name = CCommonPreferences::getGuestLoginName();
  return true;
}

bool getOptionsUserID(CPictaraSession* session, CXString* id) {
  if (session) return session->getUserUID(id);
  CInterfacePtr<IUserInfo> user;
  uscGetCurrentUserInfo(user.out());
  return getUserUID(user.as<IUserContext>(), id);
}

CInterfacePtr<IOptionsMgr> getOptionsManager(CPictaraSession* session) {
  return session ? CInterfacePtr(session->peekIOptionsMgr()) : CPictara::g_pIOptionsMgr;
}

bool getRootOptionPack(IPack** root, CPictaraSession* session) {
  if (session) return session->getOptionsPack(u"/", root);
  const auto manager = CPictara::g_pIOptionsMgr;
  CXString user;
  PackPtr options;
  // With a null session getOptionsUserName does not come back here through rootOf, so the two
  // cannot recurse. The caller gets a clone, not the pack that the manager gave.
  return manager && getOptionsUserName(nullptr, &user) &&
         SUCCEEDED(manager->getOptions(user, options.out(), nullptr)) && prefs::handOut(rpkClonePack(options), root);
}

bool findUserRecord(CPictaraSession* session, bool create, const CXString& userID, IPack** record) {
  const PackPtr root = rootOf(session);
  if (!root) return false;
  if (const FoundSet found = findSetInList(prefs::child(root, kUsers), kUserID, userID, kCompareIgnoreCase)) {
    return prefs::handOut(found.pack, record);
  }
  // The new record holds just the user ID. Without `create` it is null, which makes the call fail.
  const PackPtr fresh = create ? rpkNewRec() : nullptr;
  return fresh && packs::put(fresh, kUserID, userID) && prefs::handOut(fresh, record);
}

bool getUserRecordOfSession(CPictaraSession* session, bool create, IPack** record) {
  CXString id;
  return getOptionsUserID(session, &id) && findUserRecord(session, create, id, record);
}

bool getSharedSetsRecordOfSession(IPack** record, CPictaraSession* session, bool create) {
  const PackPtr root = rootOf(session);
  const PackPtr shared = prefs::child(root, kSharedSets);
  // The condition groups as (shared || !create), so a new record is made only when none is stored
  // and `create` is set.
  return root && prefs::handOut(shared || !create ? shared : rpkNewRec(), record);
}

bool CBasePrefs::initialize(CPictaraSession* session, bool child, IPack* pack) {
  initializeBase(session, child);
  return setPack(pack);
}

void CBasePrefs::initializeBase(CPictaraSession* session, bool child) {
  pack_.release();
  session_.reset(session, child);
}

void CBasePrefs::reset() { initializeBase(nullptr, false); }

bool CBasePrefs::setPack(IPack* pack) {
  pack_ = pack;
  return pack != nullptr;
}

bool CBasePrefs::storeUserRecord(IPack* record) {
  const CXString name = prefs::text(record, kUserName);
  // The list is made only for a record with a name, so a nameless one leaves the options
  // untouched.
  const PackPtr users = name.isEmpty() ? nullptr : prefs::ensureList(rootOf(session()), kUsers);
  if (!users) return false;
  const FoundSet old = findSetInList(users, kUserName, name, kCompareIgnoreCase);
  // A record that is in the list already is left in place, not deleted and appended again.
  if (old.pack.get() == record) return true;
  // Names match without regard to case, so "ANNA" replaces "Anna". The replacement goes to the end
  // of the list.
  return (!old || SUCCEEDED(users->listDeleteItem(old.index))) && SUCCEEDED(users->listAppendPack(record));
}
