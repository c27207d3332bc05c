// A session's copy of the user's options, and how it is kept current.
#include "base/error/error.h"
#include "base/settings/prefs.h"
#include "base/values/pack_access.h"
#include "interfaces/options/option_keys.h"
#include "interfaces/options/options_mgr.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/pack/ref_pack.h"
#include "services/preferences/options_generation.h"
#include "services/preferences/preferences.h"
#include "services/utilities/option_path.h"

namespace {

/// A general setting that code below the sessions reads from the plain preferences.
constexpr FourCC kMirroredSetting = "DACl"_fcc;
constexpr char kMirrorPreference[] = "{DF77F946-E1DA-47f0-870D-2E59AA8B49E7}";

bool covers(const CXString& outer, const CXString& inner) { return inner.view().starts_with(outer.view()); }

bool concernsHandlingSets(const CXString& path) {
  const CXString step = optionsPathStep(set_kind::kAssetHandling);
  return path.endsWith(step) || path.indexOf(step + u'/', 1) != CXString::kNotFound;
}

CInterfacePtr<IPack> loadPath(IOptionsMgr* manager, const CXString& path) {
  CInterfacePtr<IPack> value;
  if (const auto scoped = queryInterface<IOptionsMgr3>(manager)) {
    scoped->getUserOptionAtPath({}, path, value.out());
  } else if (const auto plain = queryInterface<IOptionsMgr2>(manager)) {
    plain->getOptionAtPath(path, value.out());
  }
  return value;
}

/// What has been stored already is no change by the user.
bool replaceUnmarked(IPack* options, const CXString& path, IPack* value) {
  const auto marks = queryInterface<IRefPack>(options);
  bool modified = true;
  if (marks) marks->isModified(&modified);
  if (!setOptionsPackByPath(options, path, value)) return false;
  if (!modified) marks->setModified(false);
  return true;
}

}  // namespace

CInterfacePtr<IPack> CPictaraSession::currentOptions_locked() {
  if (!open_) return nullptr;
  if (temporaryOptions_) return temporaryOptions_;
  if (!options_ && !loadOptionsPack_locked()) return nullptr;
  applyPreferenceUpdates_locked();
  return options_;
}

bool CPictaraSession::loadOptionsPack_locked() {
  {
    const std::scoped_lock guard(pendingLock_);
    pendingPaths_.clear();
  }
  const auto manager = optionsMgr_.get();
  CInterfacePtr<IPack> stored;
  if (!manager || FAILED(manager->getOptions({}, stored.out(), &changeCount_)) || !stored) return false;
  options_ = rpkClonePack(stored);
  if (options_) mirrorGeneralSettings_locked({});
  return options_ != nullptr;
}

void CPictaraSession::mirrorGeneralSettings_locked(const CXString& changedPath) {
  const ErrorSilencer silence;
  CXString id;
  if (!getUserUID(&id)) return;
  const CXString path = getApplicationOptionsPath(id) + optionsPathStep(option_key::kGeneralGroup);
  CInterfacePtr<IPack> general;
  if (!covers(changedPath, path) || !getOptionsPackByPath(options_, path, general.out())) return;
  const auto value = packs::find<uint32_t>(general, kMirroredSetting);
  const CPrefs prefs;
  if (value && prefs.getPrefInteger(kMirrorPreference, ~*value) != *value) {
    prefs.setPrefInteger(kMirrorPreference, *value);
  }
}

bool CPictaraSession::getPreferences(CPreferences** preferences) { return getPreferences(preferences, false); }

bool CPictaraSession::getPreferences(CPreferences** preferences, bool childReference) {
  const std::scoped_lock guard(lock_);
  auto created = makeObject<CPreferences>();
  return currentOptions_locked() && created->initialize(this, childReference) &&
         giveRef(std::move(created), preferences);
}

bool CPictaraSession::getOptionsPack(const CXString& path, IPack** pack) {
  const std::scoped_lock guard(lock_);
  const auto options = currentOptions_locked();
  return options && getOptionsPackByPath(options, path, pack);
}

bool CPictaraSession::saveOptionsPack(const CXString& path, IPack* pack) {
  if (!open_) return false;
  if (!pack) return true;
  const auto manager = optionsMgr_.get();
  if (const auto scoped = manager.as<IOptionsMgr3>()) {
    return SUCCEEDED(scoped->setUserOptionAtPath({}, path.isEmpty() ? CXString(u"/") : path, pack));
  }
  const auto plain = manager.as<IOptionsMgr2>();
  return plain && SUCCEEDED(plain->setOptionAtPath(path, pack));
}

bool CPictaraSession::setTempOptionsPack(IPack* pack) {
  const std::scoped_lock guard(lock_);
  if (temporaryOptions_ || !pack) return false;
  temporaryOptions_ = pack;
  return true;
}

bool CPictaraSession::resetOptionsPack() {
  const std::scoped_lock guard(lock_);
  if (!std::exchange(temporaryOptions_, nullptr)) return false;
  // Other threads may have read values of the temporary pack, and keep them until the next change.
  noteOptionsChanged();
  return true;
}

bool CPictaraSession::isTempOptionsPackSet() {
  const std::scoped_lock guard(lock_);
  return open_ && temporaryOptions_;
}

bool CPictaraSession::preferencesHaveChanged(uint32_t& changeCount) {
  const std::scoped_lock guard(lock_);
  return currentOptions_locked() && std::exchange(changeCount, changeCount_) != changeCount_;
}

bool CPictaraSession::wasUserOptionsChanged(uint32_t changeCount) {
  const auto manager = optionsMgr_.get();
  bool changed = false;
  return manager && SUCCEEDED(manager->hasChangedSince({}, changeCount, &changed)) && changed;
}

bool CPictaraSession::addPreferencesListener(const CXString& path, INotifyPrefsChanged* listener) {
  const auto source = optionsMgr_.get().as<INotifyOptionsMgr>();
  return open_ && source && SUCCEEDED(source->addListener(path, listener));
}

bool CPictaraSession::removePreferencesListener(const CXString& path, INotifyPrefsChanged* listener) {
  const auto source = optionsMgr_.get().as<INotifyOptionsMgr>();
  return open_ && source && SUCCEEDED(source->removeListener(path, listener));
}

bool CPictaraSession::removeAllPreferencesListenerEntries(INotifyPrefsChanged* listener) {
  const auto source = optionsMgr_.get().as<INotifyOptionsMgr>();
  return source && SUCCEEDED(source->removeListenerEverywhere(listener));
}

void CPictaraSession::preferencesChangedProc(const CXString& path) {
  if (!open_) return;
  {
    const std::scoped_lock guard(pendingLock_);
    if (std::ranges::none_of(pendingPaths_, [&](const CXString& pending) { return covers(pending, path); })) {
      std::erase_if(pendingPaths_, [&](const CXString& pending) { return covers(path, pending); });
      pendingPaths_.push_back(path);
    }
  }
  if (!deliversOnMainThread_) return;
  const std::scoped_lock guard(lock_);
  applyPreferenceUpdates_locked();
}

void CPictaraSession::applyPreferenceUpdates_locked() {
  if (!options_) return;
  std::vector<CXString> paths;
  {
    const std::scoped_lock guard(pendingLock_);
    paths.swap(pendingPaths_);
  }
  bool reloaded = false;
  for (const CXString& path : paths) reloaded = reloadPrefsPath_locked(path) || reloaded;
  if (reloaded) ++changeCount_;
}

bool CPictaraSession::reloadPrefsPath_locked(const CXString& path) {
  const ErrorSilencer silence;
  const auto value = loadPath(optionsMgr_.get(), path);
  if (!value || !replaceUnmarked(options_, path, value)) return false;
  noteOptionsChanged();
  if (concernsHandlingSets(path)) {
    for (const auto& [name, env] : environments_) reloadModules(*env);
  }
  mirrorGeneralSettings_locked(path);
  return true;
}
