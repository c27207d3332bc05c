#include "base/product/product_info.h"
#include "cataloging/modules/native_module.h"
#include "cataloging/modules/native_modules.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "java/peers.h"
#include "model/catalog/catalog.h"
#include "model/record/field_list.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/pack/orvid_package.h"
#include "services/preferences/preferences.h"

namespace {

/// Of the session's default asset handling set.
bool getModules(CPictaraSession* session, CNativeModules** result) {
  const auto modules = makeObject<CNativeModules>();
  return modules->initialize(session, {}) && SUCCEEDED(modules.handOut(result));
}

template <LayoutKind table>
bool getAvailableFields(CPictaraSession* session, CFieldList** result) {
  const auto fields = makeObject<CFieldList>();
  return fields->initialize(session, nullptr, CFieldList::Mode::kModuleFields, table, nullptr) &&
         SUCCEEDED(fields.handOut(result));
}

/// Both write the list into the Java object that they are given.
bool updateFormats(CPictaraSession* session, COrvidPackage* formats, bool addNew, COrvidPackage* modulePreferences) {
  CRefPtr<CPreferences> preferences;
  CInterfacePtr<IPack> list;
  CInterfacePtr<IPack> ofModules;
  return session->getPreferences(preferences.out()) && formats->getData(list.out()) &&
         modulePreferences->getData(ofModules.out()) && preferences->updateAssetFormatList(list, addNew, ofModules) &&
         formats->initializeFromPack(list);
}
bool getFormats(CPictaraSession* session, COrvidPackage* formats, COrvidPackage* modulePreferences) {
  CRefPtr<CPreferences> preferences;
  CInterfacePtr<IPack> list;
  CInterfacePtr<IPack> ofModules;
  return session->getPreferences(preferences.out()) && modulePreferences->getData(ofModules.out()) &&
         preferences->getAvailableAssetFormats(ofModules, list.out()) && formats->initializeFromPack(list);
}

constexpr JavaMethod kRegistryNatives[] = {
    {java::ModuleRegistry::getNativeModules, native<getModules>()},
    {java::ModuleRegistry::getAvailableRecordFields, native<getAvailableFields<LayoutKind::kRecords>>()},
    {java::ModuleRegistry::getAvailableCategoryFields, native<getAvailableFields<LayoutKind::kCategories>>()},
    {java::ModuleRegistry::updateAssetFormatsList, native<updateFormats>()},
    {java::ModuleRegistry::getAvailableAssetFormats, native<getFormats>()},
};

// ---- The database engine of a catalog

CInterfacePtr<IDatabase> databaseOf(CCatalog* catalog) {
  const CInterfacePtr<ICatalog> open = catalog->peekICatalog();
  CInterfacePtr<IDatabase> database;
  if (!open) reportError(ClassesError::kNotOpen);
  return open && SUCCEEDED(open->getDatabase(database.out())) ? database : nullptr;
}

bool hasEngineDialog(CCatalog* catalog, bool* result) {
  const auto database = databaseOf(catalog);
  return database && SUCCEEDED(database->hasPropertiesDialog(result));
}

bool showEngineDialog(CCatalog* catalog) {
  constexpr intptr_t kNoOwner = 0;
  const auto database = databaseOf(catalog);
  return database && (!updGetProductHasUI() || SUCCEEDED(database->showPropertiesDialog(kNoOwner)));
}

constexpr JavaMethod kEngineNatives[] = {
    {java::DBEngineModule::hasPreferencesDialog, native<hasEngineDialog>()},
    {java::DBEngineModule::showPreferencesDialog, mainNative<showEngineDialog>()},
};

}  // namespace

CJNIClassRegistration java::ModuleRegistry::registration = javaClass<java::ModuleRegistry, kRegistryNatives>();
CJNIClassRegistration java::DBEngineModule::registration = javaClass<java::DBEngineModule, kEngineNatives>();
