// What a CMultiCatalogCollection answers about asset handling sets and permission templates.
#include "model/collection/binding.h"
#include "services/preferences/application_preferences.h"
#include "services/sets/named_sets.h"

CRefPtr<CApplicationPreferences> CMultiCatalogCollection::applicationPreferences() {
  const auto binding = open();
  CRefPtr<CApplicationPreferences> preferences;
  if (binding) CApplicationPreferences::createApplicationPreferences(binding->session, false, preferences.out());
  return preferences;
}

bool CMultiCatalogCollection::AH_GetCount(ICatalog* catalog, uint32_t* count) {
  const auto binding = open();
  return binding && AllowedSets::countNames(binding->sets->handlingSets(catalog), count);
}

bool CMultiCatalogCollection::AH_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name) {
  const auto binding = open();
  return binding && AllowedSets::nameAt(binding->sets->handlingSets(catalog), index, name);
}

bool CMultiCatalogCollection::AH_SetExists(const CXString& name, ICatalog* catalog, bool* exists) {
  const auto binding = open();
  return binding && AllowedSets::findName(binding->sets->handlingSets(catalog), name, exists);
}

bool CMultiCatalogCollection::AH_GetState(bool* advanced) {
  const auto binding = open();
  return binding && binding->sets->getAdvancedState(advanced);
}

bool CMultiCatalogCollection::AH_GetAskState(const CXString& catalogName, bool* ask) {
  const auto binding = open();
  return binding && binding->sets->getAskState(catalogName, ask);
}

bool CMultiCatalogCollection::AH_GetDefaultSet(int32_t kind, const CXString& catalogName, CXString* name) {
  const auto binding = open();
  return binding && binding->sets->getDefaultSet(kind, catalogName, name);
}

bool CMultiCatalogCollection::AH_GetDefaultSet(int32_t kind, ICatalog* catalog, CXString* name) {
  const auto binding = open();
  return binding && binding->sets->getDefaultSet(kind, catalog, name);
}

bool CMultiCatalogCollection::PT_GetCount(ICatalog* catalog, uint32_t* count) {
  const auto binding = open();
  return binding && AllowedSets::countNames(binding->sets->permissionTemplates(catalog), count);
}

bool CMultiCatalogCollection::PT_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name) {
  const auto binding = open();
  return binding && AllowedSets::nameAt(binding->sets->permissionTemplates(catalog), index, name);
}

bool CMultiCatalogCollection::PT_SetExists(const CXString& name, ICatalog* catalog, bool* exists) {
  const auto binding = open();
  return binding && AllowedSets::findName(binding->sets->permissionTemplates(catalog), name, exists);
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
