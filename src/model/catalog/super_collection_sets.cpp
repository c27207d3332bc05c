// What the user of a super collection may do, and with which sets.
#include "interfaces/options/option_keys.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/super_collection.h"
#include "model/collection/allowed_sets.h"
#include "model/collection/catalog_entries.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/application_preferences.h"
#include "services/users/user_context.h"

namespace {

using Names = AllowedSets::Names;

Names handlingSets(AllowedSets* sets, ICatalog* catalog) { return sets ? sets->handlingSets(catalog) : Names(); }

Names templates(AllowedSets* sets, ICatalog* catalog) { return sets ? sets->permissionTemplates(catalog) : Names(); }

bool countNames(const Names& names, uint32_t* count) {
  if (names) *count = names->count();
  return names.has_value();
}

bool nameAt(const Names& names, uint32_t index, CXString* name) {
  return names && names->getAt(static_cast<int32_t>(index), name);
}

bool lookUp(const Names& names, const CXString& name, bool* exists) {
  *exists = names && names->contains(name);
  return names.has_value();
}

bool checkAllowed(const Names& names, const CXString& name) {
  return names && (names->contains(name) || reportError(ClassesError::kNoPermittedSet, name));
}

CRefPtr<CApplicationPreferences> preferencesOf(CPictaraSession* session) {
  CRefPtr<CApplicationPreferences> preferences;
  if (session) CApplicationPreferences::createApplicationPreferences(session, false, preferences.out());
  return preferences;
}

}  // namespace

bool CSuperCollection::hasPermission(const CXString& permission, ICatalog* catalog) const {
  const CUserContext* user = session_ ? session_->peekUserContext() : nullptr;
  return user && user->hasPermission(permission, catalog);
}

bool CSuperCollection::hasPermission(const CXString& permission, int32_t index) const {
  return index >= 0 && index < std::ssize(members_) &&
         hasPermission(permission, members_[index].collection->peekICatalog());
}

bool CSuperCollection::minimalSetsAvailable(ICatalog* catalog) {
  const Names sets = handlingSets(sets_.get(), catalog);
  CListOf<CXString> views;
  return sets && !sets->empty() &&
         CPermissionHelper::getAllowedSets(set_kind::kRecordView, session_, records_, catalog, &views) &&
         !views.empty();
}

bool CSuperCollection::AH_GetState(bool* advanced) {
  const auto preferences = preferencesOf(session_);
  if (preferences) *advanced = preferences->getAssetHandlingSetState();
  return preferences != nullptr;
}

bool CSuperCollection::AH_GetAskState(const CXString& catalogName, bool* ask) {
  const auto preferences = preferencesOf(session_);
  if (!preferences) return false;
  *ask = preferences->getAssetHandlingSetState() ? preferences->getAskAssetHandlingSetAdvanced(catalogName)
                                                 : preferences->getAskAssetHandlingSetSimple();
  return true;
}

bool CSuperCollection::AH_GetDefaultSet(int32_t kind, const CXString& catalogName, CXString* name) {
  const auto entries = records_ ? listCatalogs(records_) : std::nullopt;
  if (!entries || !session_->getDefaultAssetHandlingSetForCatalogName(catalogName, name, kind)) return false;
  return std::ranges::all_of(*entries, [&](const CatalogEntry& entry) {
    CXString memberName;
    if (FAILED(entry.catalog->getCatalogName(&memberName))) return false;
    const bool concerned = catalogName.isEmpty() || catalogName == memberName;
    return !concerned || checkAllowed(sets_->handlingSets(entry.catalog), *name);
  });
}

bool CSuperCollection::AH_GetDefaultSet(int32_t kind, ICatalog* catalog, CXString* name) {
  CXString catalogName;
  return (!catalog || SUCCEEDED(catalog->getCatalogName(&catalogName))) && AH_GetDefaultSet(kind, catalogName, name) &&
         checkAllowed(sets_->handlingSets(catalog), *name);
}

bool CSuperCollection::AH_GetCount(ICatalog* catalog, uint32_t* count) {
  return countNames(handlingSets(sets_.get(), catalog), count);
}

bool CSuperCollection::AH_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name) {
  return nameAt(handlingSets(sets_.get(), catalog), index, name);
}

bool CSuperCollection::AH_SetExists(const CXString& name, ICatalog* catalog, bool* exists) {
  return lookUp(handlingSets(sets_.get(), catalog), name, exists);
}

bool CSuperCollection::PT_GetCount(ICatalog* catalog, uint32_t* count) {
  return countNames(templates(sets_.get(), catalog), count);
}

bool CSuperCollection::PT_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name) {
  return nameAt(templates(sets_.get(), catalog), index, name);
}

bool CSuperCollection::PT_SetExists(const CXString& name, ICatalog* catalog, bool* exists) {
  return lookUp(templates(sets_.get(), catalog), name, exists);
}
