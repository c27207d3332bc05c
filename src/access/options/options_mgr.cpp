#include "access/options/options_mgr.h"

#include <algorithm>

#include "access/access_error.h"
#include "access/options/option_files.h"
#include "access/options/set_list.h"
#include "base/file/path.h"
#include "base/file/plain_name.h"
#include "base/settings/prefs.h"
#include "base/system/log_on.h"
#include "base/values/pack_access.h"
#include "platform/system/file_system.h"
#include "services/utilities/option_path.h"

using options::Owner;

namespace {

constexpr char kWriteThroughPreference[] = "{20EF4C55-5544-4cf9-A0CC-9A5F3786EDD9}";
constexpr std::chrono::seconds kIdleSaveInterval(10);

const options::Kind* requireKind(FourCC code) {
  const options::Kind* kind = options::findKind(code);
  if (!kind) fail(AccessError::kBadArgument);
  return kind;
}

/// None, with an error, unless the pack is sound.
Pack checkedCopy(IPack* pack) { return Pack::fromBytes(packs::LockedBytes(pack).bytes()); }

/// Fetched options as they are kept beside the machine's own ones, of which they replace only namesakes. Collections
/// have their files on the server.
Pack joinedOptions(PackView own, PackView fetched) {
  Pack joined = Pack::copyOf(fetched);
  for (const options::Kind& kind : options::kKinds) {
    options::SetList sets(own, kind);
    const PackView incoming = kind.code == set_kind::kCollection ? PackView() : fetched[kind.code];
    if (!sets.mergeSetLists(incoming, SetMergeMode::kReplace) || !sets.storeIn(joined)) return {};
  }
  return joined;
}

options::Scope scopeFor(bool shared) { return shared ? options::Scope::kShared : options::Scope::kOwn; }

}  // namespace

COptionsMgr::COptionsMgr() : writeThrough_(CPrefs().getPrefBool(kWriteThroughPreference, false)) {}

void COptionsMgr::finalRelease() {
  const ErrorSilencer silence;
  store_.saveAllDirtyUsers();
}

bool COptionsMgr::storeFetchedOptions(IPack* options) {
  using namespace option_key;
  Pack local = checkedCopy(options);
  const auto remoteKey = local.view().getString(kCurrentUserID);
  if (!remoteKey) return fail(AccessError::kBadArgument);

  const Caller caller = Caller::local();
  options::OptionStore store;
  const Pack own = store.getOptions(caller);
  if (!own) return false;
  Pack users = Pack::list();
  for (const PackItem& entry : local.view()[kUsers]) {
    if (entry.value.getString(kUserID) != remoteKey) continue;
    Pack user = joinedOptions((*own.view()[kUsers].begin()).value, entry.value);
    if (!user.putString(kUserID, caller.key()) || !users.appendPack(user)) return false;
  }
  const PackView shared = local.view()[kSharedSets];
  return (!shared || local.putPack(kSharedSets, joinedOptions(own.view()[kSharedSets], shared))) &&
         local.putPack(kUsers, users) && store.putOptionsPack(caller, local);
}

// ---- Whole options

HRESULT COptionsMgr::getOptions(const CXString& /*userName*/, IPack** options, uint32_t* changeCounter) {
  const auto caller = Caller::ofThread();
  const Pack pack = caller ? store_.getOptions(*caller) : Pack();
  if (!pack) return E_FAIL;
  if (changeCounter) *changeCounter = pack.view().getLong(option_key::kChangeCounter).value_or(0);
  return newPack(pack.bytes()).handOut(options);
}

HRESULT COptionsMgr::putOptions(const CXString& /*userName*/, IPack* options) {
  return toResult(putOptionsFor(Caller::local(), options));
}

bool COptionsMgr::putOptionsFor(const Caller& caller, IPack* options) {
  const Pack pack = checkedCopy(options);
  if (!pack) return false;
  const bool stored = store_.putOptionsPack(caller, pack);
  listeners_.notify(u"/");
  return stored;
}

HRESULT COptionsMgr::setLRU(const CXString& /*userName*/, IPack* recentValues) {
  return toResult(store_.setLRU(Caller::local(), checkedCopy(recentValues)));
}

HRESULT COptionsMgr::hasChangedSince(const CXString& /*userName*/, uint32_t changeCounter, bool* changed) {
  *changed = changeCounter == kOptionsNeverRead || changeCounter < store_.changeCounter();
  return S_OK;
}

HRESULT COptionsMgr::flush() { return toResult(store_.saveAllDirtyUsers()); }

HRESULT COptionsMgr::onIdle(bool* moreWork) {
  const Clock::time_point now = Clock::now();
  if (now < nextIdleSave_.load()) return S_OK;
  const ErrorSilencer silence;
  if (store_.saveOneDirtyUser()) {
    nextIdleSave_ = now + kIdleSaveInterval;
    *moreWork = true;
  }
  return S_OK;
}

// ---- Paths

HRESULT COptionsMgr::getOptionAtPath(const CXString& path, IPack** value) {
  const auto caller = Caller::ofThread();
  return caller ? store_.getOptionAtPath(*caller, path).handOut(value) : E_FAIL;
}

HRESULT COptionsMgr::setOptionAtPath(const CXString& path, IPack* value) {
  const auto caller = Caller::ofThread();
  return toResult(caller && setAtPathFor(*caller, path, value));
}

HRESULT COptionsMgr::getUserOptionAtPath(const CXString& /*userName*/, const CXString& path, IPack** value) {
  return getOptionAtPath(path, value);
}

HRESULT COptionsMgr::setUserOptionAtPath(const CXString& /*userName*/, const CXString& path, IPack* value) {
  return setOptionAtPath(path, value);
}

bool COptionsMgr::setAtPathFor(const Caller& caller, const CXString& path, IPack* value) {
  if (!store_.setOptionAtPath(caller, path, value)) return false;
  const bool saved = !writeThrough_ || store_.saveAllDirtyUsers();
  listeners_.notify(path);
  return saved;
}

// ---- Named sets

HRESULT COptionsMgr::copySet(const CXString& /*userName*/, FourCC kind, const CXString& source, const CXString& newName,
                             bool shared) {
  return toResult(copySetFor(Caller::local(), kind, source, newName, shared));
}

HRESULT COptionsMgr::newSet(const CXString& /*userName*/, FourCC kind, const CXString& name, bool shared, IPack* set) {
  return toResult(newSetFor(Caller::local(), kind, name, shared, set));
}

HRESULT COptionsMgr::renameSet(const CXString& /*userName*/, FourCC kind, const CXString& oldName,
                               const CXString& newName) {
  return toResult(renameSetFor(Caller::local(), kind, oldName, newName));
}

HRESULT COptionsMgr::deleteSet(const CXString& /*userName*/, FourCC kind, const CXString& name) {
  return toResult(deleteSetFor(Caller::local(), kind, name));
}

bool COptionsMgr::copySetFor(const Caller& caller, FourCC kind, const CXString& source, const CXString& name,
                             bool shared) {
  const options::Kind* known = requireKind(kind);
  if (!known || !store_.copySet(caller, *known, source, name, scopeFor(shared))) return false;
  announceSets(caller, kind, scopeFor(shared));
  return true;
}

bool COptionsMgr::newSetFor(const Caller& caller, FourCC kind, const CXString& name, bool shared, IPack* set) {
  const Pack pack = set && packs::kind(set) == 0 ? Pack::record() : checkedCopy(set);
  const options::Kind* known = requireKind(kind);
  if (!pack || !known || !store_.newSet(caller, *known, name, scopeFor(shared), pack)) return false;
  announceSets(caller, kind, scopeFor(shared));
  return true;
}

bool COptionsMgr::renameSetFor(const Caller& caller, FourCC kind, const CXString& oldName, const CXString& name) {
  Scope scope = Scope::kOwn;
  const options::Kind* known = requireKind(kind);
  if (!known || !store_.renameSet(caller, *known, oldName, name, &scope)) return false;
  const auto host = host_.get();
  if (host && caller.isRemote() && scope == Scope::kShared) host->renameSettingsSetName(kind, oldName, name);
  announceSets(caller, kind, scope);
  return true;
}

bool COptionsMgr::deleteSetFor(const Caller& caller, FourCC kind, const CXString& name) {
  Scope scope = Scope::kOwn;
  const options::Kind* known = requireKind(kind);
  if (!known || !store_.deleteSet(caller, *known, name, &scope)) return false;
  const auto host = host_.get();
  if (host && caller.isRemote() && scope == Scope::kShared) host->removeSettingsSetName(kind, name);
  announceSets(caller, kind, scope);
  return true;
}

void COptionsMgr::announceSets(const Caller& caller, FourCC kind, Scope scope) {
  const CXString owner =
      scope == Scope::kShared ? optionsPathStep(option_key::kSharedSets) : getUserOptionsPath(caller.key());
  listeners_.notify(owner + optionsPathStep(kind));
}

HRESULT COptionsMgr::importSettingsSetsFromFolder(const CXString& folder, SetMergeMode mode) {
  const std::string path = nativePath(folder);
  if (platform::isMissing(path)) return S_OK;
  return toResult(importFor(Caller::local(), options::loadFolder(path, options::FileOrigin::kForeign), mode));
}

HRESULT COptionsMgr::importSettingsSets(IPack* sets, SetMergeMode mode) {
  return toResult(importFor(Caller::local(), checkedCopy(sets), mode));
}

bool COptionsMgr::importFor(const Caller& caller, PackView sets, SetMergeMode mode) {
  if (!sets || !store_.importSettingsSets(caller, sets, mode)) return false;
  listeners_.notify(optionsPathStep(option_key::kSharedSets));
  return true;
}

// ---- Users, roles and their folders

HRESULT COptionsMgr::removeUser(const CXString& userName) { return toResult(store_.removeUser(userName)); }

HRESULT COptionsMgr::copyUserOptions(const CXString& sourceKey, const CXString& newKey) {
  return toResult(store_.copyUserOptions(sourceKey, newKey));
}

HRESULT COptionsMgr::getOptionsFileRef(const CXString& userKey, const CXString& fileName, bool shared,
                                       IFileRef** file) {
  if (!fileName.isEmpty() && !isPlainFileName(fileName)) return fail(AccessError::kBadArgument);
  const auto folder = shared ? options::sharedFolder() : store_.prepareUserFolder(userKey);
  if (!folder || !options::createFolder(*folder)) return E_FAIL;
  return newFileRef(fileName.isEmpty() ? *folder : platform::joinPath(*folder, fileName.toUtf8())).handOut(file);
}

HRESULT COptionsMgr::createRoleFolder(const CXString& roleKey) {
  const auto folder = options::folderOf(Owner::kRole, roleKey);
  return toResult(folder && options::createFolder(*folder));
}

HRESULT COptionsMgr::deleteRoleFolder(const CXString& roleKey) {
  const auto folder = options::folderOf(Owner::kRole, roleKey);
  if (!folder) return E_FAIL;
  const auto names = platform::listFolder(*folder);
  const auto isHidden = [](const std::string& name) { return name.starts_with('.'); };
  if (names && std::ranges::all_of(*names, isHidden)) platform::removeTree(*folder);
  return S_OK;
}

HRESULT COptionsMgr::renameRoleFolder(const CXString& oldKey, const CXString& newKey) {
  const ErrorSilencer silence;
  const auto oldFolder = options::folderOf(Owner::kRole, oldKey);
  const auto newFolder = options::folderOf(Owner::kRole, newKey);
  if (oldFolder && newFolder) platform::movePath(*oldFolder, *newFolder, platform::Existing::kKeep);
  return S_OK;
}

HRESULT COptionsMgr::logIn(const CXString& userName, const CXString& password, bool* administrator) {
  return toResult(secCheckPassword(userName, password, administrator));
}

// ---- Listeners

HRESULT COptionsMgr::addListener(const CXString& path, INotifyPrefsChanged* listener) {
  return toResult(listeners_.addListener(path, listener));
}

HRESULT COptionsMgr::removeListener(const CXString& path, INotifyPrefsChanged* listener) {
  const bool removed = listeners_.removeListener(path, listener);
  listeners_.purgeEmpty();
  return toResult(removed);
}

HRESULT COptionsMgr::removeListenerEverywhere(INotifyPrefsChanged* listener) {
  listeners_.removeListenerEverywhere(listener);
  listeners_.purgeEmpty();
  return S_OK;
}

HRESULT COptionsMgr::setHost(IOptionsHost* host) {
  host_.set(host);
  return S_OK;
}
