#include "model/collection/allowed_sets.h"

#include <atomic>

#include "interfaces/options/options_mgr.h"
#include "model/session/pictara_session.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/preferences.h"
#include "services/sets/named_sets.h"
#include "services/utilities/option_path.h"

class AllowedSets::Listener final : public ComObject<INotifyPrefsChanged> {
 public:
  HRESULT prefsChanged(const CXString& /*changedPath*/, const CXString& /*listenedPath*/) override {
    ++revision;
    return S_OK;
  }

  std::atomic<uint64_t> revision = 0;
};

AllowedSets::AllowedSets(CPictaraSession* session, IAssetTagSuperCollection* records)
    : session_(session), records_(records), listener_(makeObject<Listener>()) {}

AllowedSets::~AllowedSets() {
  const ErrorSilencer quiet;
  session_->removeAllPreferencesListenerEntries(listener_);
}

bool AllowedSets::listen() {
  CXString userID;
  if (!session_->getUserUID(&userID)) return false;
  for (const FourCC kind : {set_kind::kAssetHandling, set_kind::kPermissionTemplate}) {
    for (const CXString& owner : {optionsPathStep(option_key::kSharedSets), getUserOptionsPath(userID)}) {
      if (!session_->addPreferencesListener(owner + optionsPathStep(kind), listener_)) return false;
    }
  }
  return true;
}

AllowedSets::Names AllowedSets::allowedByRole(FourCC kind, ICatalog* catalog) const {
  CListOf<CXString> names;
  return CPermissionHelper::getAllowedSets(kind, session_, records_, catalog, &names) ? Names(names) : std::nullopt;
}

AllowedSets::Names AllowedSets::assure(FourCC kind, Cache& cache, ICatalog* catalog) {
  const std::scoped_lock guard(lock_);
  const uint64_t revision = listener_->revision;
  if (!cache.all || cache.revision != revision) {
    cache = {};
    CRefPtr<CPreferences> preferences;
    CListOf<CXString> all;
    if (!session_->getPreferences(preferences.out()) || !preferences->getSetNames(kind, SetScope::kAll, &all)) {
      return std::nullopt;
    }
    cache.all = std::move(all);
    cache.revision = revision;
  }
  // The answer for all catalogs is not kept, since they come and go.
  if (catalog && catalog == cache.catalog) return cache.allowed;

  Names allowed = allowedByRole(kind, catalog);
  if (!allowed) return std::nullopt;
  std::erase_if(allowed->items(), [&](const CXString& name) { return !cache.all->contains(name); });
  cache.catalog = catalog;
  cache.allowed = *allowed;
  return allowed;
}

AllowedSets::Names AllowedSets::handlingSets(ICatalog* catalog) {
  return assure(set_kind::kAssetHandling, handlingSets_, catalog);
}

AllowedSets::Names AllowedSets::permissionTemplates(ICatalog* catalog) {
  return assure(set_kind::kPermissionTemplate, permissionTemplates_, catalog);
}

bool AllowedSets::minimalSetsAvailable(ICatalog* catalog) {
  const auto any = [](const Names& names) { return names && !names->empty(); };
  return any(handlingSets(catalog)) && any(allowedByRole(set_kind::kRecordView, catalog)) &&
         any(allowedByRole(set_kind::kCategoryView, catalog));
}
