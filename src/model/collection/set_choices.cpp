// What a CMultiCatalogCollection answers about asset handling sets and permission templates.
#include "model/collection/binding.h"
#include "model/collection/catalog_entries.h"
#include "model/record/records_error.h"
#include "services/preferences/application_preferences.h"
#include "services/sets/named_sets.h"

namespace {

bool countNames(const AllowedSets::Names& names, uint32_t* count) {
  if (names) *count = names->size();
  return names.has_value();
}

bool nameAt(const AllowedSets::Names& names, uint32_t index, CXString* name) {
  return names && names->getAt(static_cast<int32_t>(index), name);
}

bool findName(const AllowedSets::Names& names, const CXString& name, bool* exists) {
  if (names) *exists = names->contains(name);
  return names.has_value();
}

bool checkAllowed(const AllowedSets::Names& names, const CXString& name) {
  return names && (names->contains(name) || reportError(RecordsError::kSetNotAllowed, name));
}

}  // namespace

CRefPtr<CApplicationPreferences> CMultiCatalogCollection::applicationPreferences() {
  const auto binding = open();
  CRefPtr<CApplicationPreferences> preferences;
  if (binding) CApplicationPreferences::createApplicationPreferences(binding->session, false, preferences.out());
  return preferences;
}

bool CMultiCatalogCollection::AH_GetCount(ICatalog* catalog, uint32_t* count) {
  const auto binding = open();
  return binding && countNames(binding->sets->handlingSets(catalog), count);
}

bool CMultiCatalogCollection::AH_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name) {
  const auto binding = open();
  return binding && nameAt(binding->sets->handlingSets(catalog), index, name);
}

bool CMultiCatalogCollection::AH_SetExists(const CXString& name, ICatalog* catalog, bool* exists) {
  const auto binding = open();
  return binding && findName(binding->sets->handlingSets(catalog), name, exists);
}

bool CMultiCatalogCollection::AH_GetState(bool* advanced) {
  const auto preferences = applicationPreferences();
  if (preferences) *advanced = preferences->getAssetHandlingSetState();
  return preferences;
}

bool CMultiCatalogCollection::AH_GetAskState(const CXString& catalogName, bool* ask) {
  const auto preferences = applicationPreferences();
  if (!preferences) return false;
  *ask = preferences->getAssetHandlingSetState() ? preferences->getAskAssetHandlingSetAdvanced(catalogName)
                                                 : preferences->getAskAssetHandlingSetSimple();
  return true;
}

bool CMultiCatalogCollection::AH_GetDefaultSet(int32_t kind, const CXString& catalogName, CXString* name) {
  const auto binding = open();
  const auto preferences = binding ? applicationPreferences() : nullptr;
  const auto entries = preferences ? listCatalogs(binding->records) : std::nullopt;
  if (!entries) return false;
  const auto purpose = static_cast<DefaultSetKind>(kind);
  *name = preferences->getAssetHandlingSetState()
              ? preferences->getDefaultAssetHandlingSetNameAdvanced(purpose, catalogName)
              : preferences->getDefaultAssetHandlingSetNameSimple(purpose);

  return std::ranges::all_of(*entries, [&](const CatalogEntry& entry) {
    CXString memberName;
    if (FAILED(entry.catalog->getCatalogName(&memberName))) return false;
    const bool concerned = catalogName.isEmpty() || catalogName == memberName;
    return !concerned || checkAllowed(binding->sets->handlingSets(entry.catalog), *name);
  });
}

bool CMultiCatalogCollection::AH_GetDefaultSet(int32_t kind, ICatalog* catalog, CXString* name) {
  const auto binding = open();
  CXString catalogName;
  return binding && (!catalog || SUCCEEDED(catalog->getCatalogName(&catalogName))) &&
         AH_GetDefaultSet(kind, catalogName, name) && checkAllowed(binding->sets->handlingSets(catalog), *name);
}

bool CMultiCatalogCollection::PT_GetCount(ICatalog* catalog, uint32_t* count) {
  const auto binding = open();
  return binding && countNames(binding->sets->permissionTemplates(catalog), count);
}

bool CMultiCatalogCollection::PT_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name) {
  const auto binding = open();
  return binding && nameAt(binding->sets->permissionTemplates(catalog), index, name);
}

bool CMultiCatalogCollection::PT_SetExists(const CXString& name, ICatalog* catalog, bool* exists) {
  const auto binding = open();
  return binding && findName(binding->sets->permissionTemplates(catalog), name, exists);
}

bool CMultiCatalogCollection::PT_GetDefaultSet(ICatalog* catalog, CXString* name) {
  const auto binding = open();
  CRefPtr<CNamedSets> templates;
  if (!binding || !binding->sets->permissionTemplates(catalog) ||
      !CNamedSets::createNamedSets(binding->session, false, set_kind::kPermissionTemplate, templates.out())) {
    return false;
  }
  *name = templates->getDefaultSetName();
  return true;
}
