#include "model/session/pictara.h"

#include <cstdlib>

#include "base/com/registry.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/time/time_value.h"
#include "cataloging/workers/cataloger_manager.h"
#include "model/session/pictara_session.h"
#include "operations/server_files/file_chooser_dialog.h"
#include "services/databases/process_databases.h"

bool CPictara::g_bInited = false;
CInterfacePtr<IComponentsFactory> CPictara::g_pIComFac;
CInterfacePtr<IConnectionManager> CPictara::g_pIConnectionManager;
CInterfacePtr<IDBPersistenceMgr> CPictara::g_pIDBPersistenceMgr;
CInterfacePtr<IDBCommands> CPictara::g_pILocalDBMgrCommands;
CInterfacePtr<IDBCommands2> CPictara::g_pILocalDBMgrCommands2;
CInterfacePtr<IOptionsMgr> CPictara::g_pIOptionsMgr;
CCatalogerManager CPictara::g_catalogerManager;
osFileSpec CPictara::g_moduleSpec;
uint8_t CPictara::g_LanguageID = kLanguageNone;

namespace {

constexpr uint32_t kShutdownTimeoutMs = 5000;

/// Every object is reset before those that it was made from.
constexpr const char* kStopOrder[] = {
    // clang-format off
    "Asset", "AssetEnumeration", "AssetFormat", "AssetFormats", "AssetReferencePart", "AssetReference", "AssetStorage",
    "AssetStorages", "CatalogingOptions", "Categories", "Category", "DataStream", "Field", "Fields", "FieldDefinition",
    "FieldDefinitions", "FieldList", "FieldListEntry", "Group", "Groups", "Layout", "Preferences", "Records", "Record",
    "ServerCatalog", "ServerCatalogs", "Server", "StringEnum", "StringEnumList", "UserPermission", "UserPermissions",
    "OrvidPackage", "MultiCatalogCollection", "SuperCatalogCollection", "CatalogCollection", "Catalog", "GUID",
    "NativeModule", "NativeModules", "LastRecentlyUsedSettings", "PreferencesFieldDefinition", "PreferencesFieldList",
    "AssetAction", "CategoryViewSet", "RecordViewSet", "AssetHandlingSet", "AssetActions", "CategoryViewSets",
    "RecordViewSets", "AssetHandlingSets", "PreferencesAssetFormats", "PreferencesGeneralModules",
    "PreferencesAssetStorages", "PreferencesAssetProcessors", "PreferencesMetadataBridges", "ApplicationPreferences",
    "ModulePreferences", "NamedSets", "CollectionSets", "CollectionSet", "PictaraSession",
    // clang-format on
};

/// The string of each kind of token; 0 for none.
constexpr uint32_t kTokenStrings[] = {1100, 1101, 1102, 1103, 1104, 1105, 1106, 1107, 1108, 0,
                                      0,    1111, 1112, 1113, 1114, 1115, 1116, 30,   31,   26};

void stopObjects() {
  for (const char* className : kStopOrder) CObjectHeap::stop(className);
  CObjectHeap::stop(nullptr);
}

bool createFactory() {
  std::srand(oiuCurrentTime());
  CPictara::g_pIComFac = createInstance<IComponentsFactory>(CLSID_ComponentsFactory);
  return CPictara::g_pIComFac != nullptr;
}

bool startNetwork() {
  const auto& manager = CPictara::g_pIConnectionManager = createInstance<IConnectionManager>(CLSID_ConnectionManager);
  if (const auto versioned = manager.as<IConnectionManager2>()) {
    return SUCCEEDED(versioned->start(CLSID_NetworkProtoTCP, false, true, true, kCurrentProtocolVersion));
  }
  return manager && SUCCEEDED(manager->start(CLSID_NetworkProtoTCP, false, true, true));
}

bool chooseServerFile(IUnknown* fileManager, const CXString& title, CXString* path) {
  return CFileChooserDialog::dlgChooseFile(nullptr, queryInterface<IRemoteFileManager>(fileManager), title,
                                           remote_file::kAll, *path, path);
}

bool createDatabaseManagers() {
  const auto& persistence = CPictara::g_pIDBPersistenceMgr = createInstance<IDBPersistenceMgr>(CLSID_DBPersistenceMgr);
  if (!persistence || FAILED(persistence->setConnectionManager(CPictara::g_pIConnectionManager))) return false;
  setPersistenceManager(persistence);
  setServerFileChooser(chooseServerFile);
  CPictara::g_pILocalDBMgrCommands = createInstance<IDBCommands>(CLSID_DBManagerLocal);
  CPictara::g_pILocalDBMgrCommands2 = CPictara::g_pILocalDBMgrCommands.as<IDBCommands2>();
  return CPictara::g_pILocalDBMgrCommands2 != nullptr;
}

bool finishStart(bool started) {
  if (started) CObjectHeap::start();
  CPictara::g_bInited = started;
  uiuParseLocales();
  return started;
}

void releaseOptionsAndSession() {
  // Somebody may still hold the manager, which would otherwise store the last changes only when it goes.
  if (const auto store = CPictara::g_pIOptionsMgr.as<IOptionsMgr4>()) store->flush();
  CPictara::g_pIOptionsMgr.release();
  CPictaraSession::releaseLocalPictaraSession();
}

}  // namespace

bool CPictara::initModule() {
  if (g_bInited) return true;
  const bool started = createFactory() && startNetwork() &&
                       g_catalogerManager.initialize(u"PictaraTool", g_pIConnectionManager) && createDatabaseManagers();
  g_LanguageID = oiuGetModuleDefaultLanguage();
  return finishStart(started && SUCCEEDED(GetModuleFileSpec(&g_moduleSpec)));
}

bool CPictara::initModuleFromServer(IConnectionManager* connections) {
  if (g_bInited) return true;
  g_pIConnectionManager = connections;
  return finishStart(createFactory());
}

bool CPictara::exitModule() {
  if (!g_bInited) return true;
  stopObjects();
  releaseOptionsAndSession();
  g_catalogerManager.close();
  g_pILocalDBMgrCommands.release();
  g_pILocalDBMgrCommands2.release();
  setPersistenceManager(nullptr);
  setServerFileChooser(nullptr);
  g_pIDBPersistenceMgr.release();
  if (g_pIConnectionManager) g_pIConnectionManager->shutdown(kShutdownTimeoutMs);
  g_pIConnectionManager.release();
  g_pIComFac.release();
  g_bInited = false;
  return true;
}

bool CPictara::exitModuleFromServer() {
  releaseOptionsAndSession();
  g_pIConnectionManager.release();
  stopObjects();
  g_pIComFac.release();
  g_bInited = false;
  return true;
}

IComponentsFactory* CPictara::peekIComponentsFactory() {
  if (!g_pIComFac) g_pIComFac = createInstance<IComponentsFactory>(CLSID_ComponentsFactory);
  return g_pIComFac;
}

CPictaraSession* CPictara::peekLocalPictaraSession() { return CPictaraSession::peekLocalPictaraSession(); }

bool CPictara::PictaraAlloc(void** block, uint32_t size) {
  void* const allocated = std::malloc(std::max(size, 1u));
  if (allocated) *block = allocated;
  return allocated != nullptr;
}

bool CPictara::PictaraFree(void* block) {
  std::free(block);
  return true;
}

bool CPictara::findToken(int32_t kind, CXString& text) {
  if (kind < 0 || kind >= std::ssize(kTokenStrings) || kTokenStrings[kind] == 0) return false;
  text = moduleString(kTokenStrings[kind]);
  return true;
}
