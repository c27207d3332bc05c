// What extensions can ask of the program.
#include "apps/folionix/java/application_peer.h"
#include "apps/folionix/java/event_manager.h"
#include "apps/folionix/java/in_turn.h"
#include "apps/folionix/java/java_texts.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/java/native.h"
#include "base/system/desktop.h"
#include "framework/commander/commands.h"
#include "java/peers.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/server/server.h"

namespace {

/// The records of a window that has been opened; null stands for a failure that has been reported.
bool handOutRecords(const CCollectionWindow* window, CRecordCollection** collection) {
  if (!window) return false;
  return SUCCEEDED(
      makeObject<CRecordCollection>(window->GetWindowID(), JavaHost::kFirstRecordView).handOut(collection));
}

}  // namespace

bool CPictaraApplication::getMenuBar(CUI_MenuBar** bar) {
  *bar = CUI_MenuBar::Instance();
  (*bar)->AddRef();
  return true;
}

bool CPictaraApplication::getToolbar(CPictaraToolbar** toolbar) {
  return SUCCEEDED(makeObject<CPictaraToolbar>().handOut(toolbar));
}

bool CPictaraApplication::getRecordCollections(CRecordCollections** collections) {
  return SUCCEEDED(makeObject<CRecordCollections>().handOut(collections));
}

bool CPictaraApplication::getCurrentRecordCollection(CRecordCollection** collection) {
  const CCollectionWindow* window = CApplication::Instance()->GetFrontCollectionWindow();
  if (!window) return true;
  return SUCCEEDED(makeObject<CRecordCollection>(window->GetWindowID(), window->GetCurrentRecordView()->GetViewID())
                       .handOut(collection));
}

bool CPictaraApplication::newRecordCollection(const CXString& path, CRecordCollection** collection) {
  return handOutRecords(CApplication::Instance()->OpenLocalCatalog(path), collection);
}

bool CPictaraApplication::newRecordCollectionOnServer(CServer* server, CCatalogCollection* catalog,
                                                      CRecordCollection** collection) {
  CRefPtr<CMultiCatalogCollection> records;
  CRefPtr<CCatalogCollection> opened;
  int32_t id = 0;
  if (!catalog->getCatalogID(&id) || !server->newMultiCatalogCollection(records.out()) ||
      !server->openCatalogByID(id, nullptr, opened.out()) || !records->addCatalogCollection(opened)) {
    return false;
  }
  CCollectionWindow* window = CApplication::Instance()->CreateCollectionWindow();
  return handOutRecords(window->OpenCollection(records, nullptr) ? window : nullptr, collection);
}

bool CPictaraApplication::openCollection(const CXString& path, CRecordCollection** collection) {
  return handOutRecords(CApplication::Instance()->OpenCollectionFile(path), collection);
}

// ---- The natives

namespace {

using java::Application;
using java::PLXManager;

/// For events that Java wants or does not want.
template <std::atomic<bool>& wanted>
void want(bool on) {
  wanted = on;
}

/// The program closes as if the user had closed its window, and the caller does not wait for that.
void quit() {
  postToMainThread([] { doInTurn([] { CApplication::Instance()->DoMenuCommand(kCmd_Quit); }); });
}

constexpr JavaMethod kApplicationNatives[] = {
    {Application::finalizeNative, finalizeNative},
    {Application::getMenuBar1, mainNative<&CPictaraApplication::getMenuBar>()},
    {Application::getToolbar1, mainNative<&CPictaraApplication::getToolbar>()},
    {Application::getCurrentRecordCollection, mainNative<&CPictaraApplication::getCurrentRecordCollection>()},
    {Application::getRecordCollections1, mainNative<&CPictaraApplication::getRecordCollections>()},
    {Application::hashCode, native([] { return identityHash(0); })},
    {Application::newRecordCollection, mainNative<&CPictaraApplication::newRecordCollection>()},
    {Application::newRecordCollection1, mainNative<&CPictaraApplication::newRecordCollectionOnServer>()},
    {Application::openCollectionN, mainNative<&CPictaraApplication::openCollection>()},
    {Application::showHelp1, native([](const CXString& helpFolder, const CXString& topic) {
       return CApplicationMgr().ShowHelpEnv(helpFolder, topic);
     })},
    {Application::quit, native<&quit>()},
    {Application::setModal1, mainNative([](bool open) { CApplication::Instance()->SetJavaModalState(open); })},
    {Application::catalogClosedOver, mainNative([](int32_t catalogID, CRecordCollection* records) {
       return CJavaEventManager::CatalogClosedOver(records->GetWindowID(), catalogID);
     })},
    {Application::printOrPreviewPrintSet1, native<&CApplication::PrintWithPrintSet>()},
    {Application::useCustomCatalogListenerN, native<&want<JPictaraApplication::g_bUseCustomCatalogListener>>()},
    {Application::useCustomCatalogingListener, native<&want<JPictaraApplication::g_bUseCustomCatalogingListener>>()},
    {Application::useCustomContextMenuListenerN, native<&want<JPictaraApplication::g_bUseCustomContextMenuListener>>()},
    {Application::useCustomFrontCollectionListenerN,
     native<&want<JPictaraApplication::g_bUseCustomFrontCollectionListener>>()},
    {Application::useCustomRecordSelectionListenerN,
     native<&want<JPictaraApplication::g_bUseCustomRecordSelectionListener>>()},
    {Application::useCustomCategorySelectionListenerN,
     native<&want<JPictaraApplication::g_bUseCustomCategorySelectionListener>>()},
};

constexpr JavaMethod kManagerNatives[] = {
    {PLXManager::setInitedN, native([] {})},
};

}  // namespace

CJNIClassRegistration java::Application::registration = javaClass<java::Application, kApplicationNatives>();
CJNIClassRegistration java::PLXManager::registration = javaClass<java::PLXManager, kManagerNatives>();
