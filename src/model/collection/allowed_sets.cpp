#include "model/collection/allowed_sets.h"

#include <atomic>

#include "interfaces/options/options_mgr.h"
#include "model/collection/catalog_entries.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/application_preferences.h"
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

bool AllowedSets::countNames(const Names& names, uint32_t* count) {
  if (names) *count = names->size();
  return names.has_value();
}

bool AllowedSets::nameAt(const Names& names, uint32_t index, CXString* name) {
  return names && names->getAt(static_cast<int32_t>(index), name);
}

bool AllowedSets::findName(const Names& names, const CXString& name, bool* exists) {
  *exists = names && names->contains(name);
  return names.has_value();
}

bool AllowedSets::getAdvancedState(bool* advanced) {
  CRefPtr<CApplicationPreferences> preferences;
  if (!CApplicationPreferences::createApplicationPreferences(session_, false, preferences.out())) return false;
  *advanced = preferences->getAssetHandlingSetState();
  return true;
}

bool AllowedSets::getAskState(const CXString& catalogName, bool* ask) {
  CRefPtr<CApplicationPreferences> preferences;
  if (!CApplicationPreferences::createApplicationPreferences(session_, false, preferences.out())) return false;
  *ask = preferences->getAssetHandlingSetState() ? preferences->getAskAssetHandlingSetAdvanced(catalogName)
                                                 : preferences->getAskAssetHandlingSetSimple();
  return true;
}

bool AllowedSets::checkAllowed(ICatalog* catalog, const CXString& handlingSet) {
  const Names names = handlingSets(catalog);
  return names && (names->contains(handlingSet) || reportError(ClassesError::kNoPermittedSet, handlingSet));
}

bool AllowedSets::getDefaultSet(int32_t kind, const CXString& catalogName, CXString* name) {
  const auto entries = listCatalogs(records_);
  if (!entries || !session_->getDefaultAssetHandlingSetForCatalogName(catalogName, name, kind)) return false;
  return std::ranges::all_of(*entries, [&](const CatalogEntry& entry) {
    CXString memberName;
    if (FAILED(entry.catalog->getCatalogName(&memberName))) return false;
    const bool concerned = catalogName.isEmpty() || catalogName == memberName;
    return !concerned || checkAllowed(entry.catalog, *name);
  });
}

bool AllowedSets::getDefaultSet(int32_t kind, ICatalog* catalog, CXString* name) {
  CXString catalogName;
  return (!catalog || SUCCEEDED(catalog->getCatalogName(&catalogName))) && getDefaultSet(kind, catalogName, name) &&
         checkAllowed(catalog, *name);
}
