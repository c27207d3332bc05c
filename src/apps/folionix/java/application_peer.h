// The program as its extensions see it: what they ask of it, and what it tells them.
#pragma once

#include <jni.h>

#include <atomic>

#include "apps/folionix/java/window_peers.h"

class CApplication;
class CCatalogCollection;
class CServer;
class CXString;
struct ContextMenuPlace;

/// What an extension can ask of the program. Main thread only. Each answers false, with an error, when it fails;
/// objects come with a reference.
class CPictaraApplication final : public CObjectHeap {
 public:
  CPictaraApplication() : CObjectHeap("JPictaraApplication") {}
  void reset() override {}

  static bool getMenuBar(CUI_MenuBar** bar);
  static bool getToolbar(CPictaraToolbar** toolbar);
  static bool getRecordCollections(CRecordCollections** collections);
  /// Null, without an error, when no window is open.
  static bool getCurrentRecordCollection(CRecordCollection** collection);
  static bool newRecordCollection(const CXString& path, CRecordCollection** collection);
  static bool newRecordCollectionOnServer(CServer* server, CCatalogCollection* catalog, CRecordCollection** collection);
  static bool openCollection(const CXString& path, CRecordCollection** collection);
};

/// Tells the Java object of the program. For the thread that the event manager posts to. Each answers whether Java has
/// been told, and without an exception; that becomes the thread's error.
namespace JPictaraApplication {

/// Which events Java wants. The others are sent in any case.
inline std::atomic<bool> g_bUseCustomCatalogListener = false;
inline std::atomic<bool> g_bUseCustomCatalogingListener = false;
inline std::atomic<bool> g_bUseCustomContextMenuListener = false;
inline std::atomic<bool> g_bUseCustomFrontCollectionListener = false;
inline std::atomic<bool> g_bUseCustomRecordSelectionListener = false;
inline std::atomic<bool> g_bUseCustomCategorySelectionListener = false;

/// Makes the Java object.
bool initialize(JNIEnv* env);
/// As a local reference.
bool getJavaInstance(jobject* instance);

bool FireCatalogingStarted(int32_t threadID, CCatalogCollection& catalog);
bool FireCatalogingFinished(int32_t threadID);
/// The Java object that listens to what the thread catalogs, as a local reference; null when there is none.
jobject GetCatalogingProcess(JNIEnv* env, int32_t threadID);
bool FireCatalogOpened(int32_t windowID, int32_t catalogID);
bool FireCatalogClosed(int32_t windowID, int32_t catalogID);
bool FireContextMenuEvent(const Member& event, CUI_Menu& menu, const ContextMenuPlace& place);
bool FireFrontCollectionChanged();
bool FireRecordSelectionChanged(int32_t windowID, int32_t viewID);
bool FireCategorySelectionChanged(int32_t windowID, int32_t tabID);

// Events of which only the window's own Java objects are told. `event` is a method of their class.
bool FireRecordEvent(const Member& event, int32_t windowID, int32_t recordID, int32_t catalogID);
bool FireThumbnailClicked(int32_t windowID, int32_t viewID, int32_t recordID);
bool FireCategoryEvent(const Member& event, int32_t windowID, int32_t tabID, int32_t categoryID, int32_t catalogID);

/// The user has chosen a command that an extension has taken over.
bool FireHandleAction(CUI_MenuItem& item);
bool FireHandleAction(CToolbarButton& button);

}  // namespace JPictaraApplication
