// The application object of the main program: its menus and tool bar, and the collection windows that it opens.
// Main thread only.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "apps/folionix/preview/asset_search.h"
#include "apps/folionix/shell/remembered.h"
#include "platform/gui/event_loop.h"
#include "services/heap/ref.h"
#include "ui/application/application.h"

class BackgroundLogOn;
class Reconnection;
class CCatalog;
class CCatalogCollection;
class CCollectionWindow;
class JavaExtensions;
class CServer;
class CollectionServers;
namespace shell {
class SingleInstance;
struct ServerLogin;
}  // namespace shell

class CApplication final : public CUI_Application {
 public:
  /// `paths` are opened at the start. `instance` may be null, and otherwise outlives the object.
  CApplication(std::vector<std::string> paths, shell::SingleInstance* instance);
  ~CApplication() override;

  /// Null in a process without one, such as the test of a single view.
  static CApplication* Instance() { return dynamic_cast<CApplication*>(gInstance); }

  // ---- Windows. Those that open something answer null, with the reason reported, when that fails.
  CCollectionWindow* CreateCollectionWindow();
  /// From the back to the front, without those that are closing.
  static std::vector<CCollectionWindow*> GetCollectionWindows();
  /// The one that goes on with that collection file. Null when none does.
  static CCollectionWindow* FindWindowOfFile(const CXString& path);
  /// Null when none is open.
  CCollectionWindow* GetFrontCollectionWindow() const;
  CCollectionWindow* FindCollectionWindow(int32_t windowID) const;
  CCollectionWindow* OpenWindowOn(const std::vector<CRefPtr<CCatalogCollection>>& catalogs);
  /// Without a target, a window that shows the catalog comes to the front, or else a new one opens.
  /// `asks` is for CCollectionWindow::AddCatalogCollection.
  CCollectionWindow* OpenLocalCatalog(const CXString& path, CCollectionWindow* target = nullptr, bool asks = true);
  /// `servers` are those that the program has logged on to already.
  CCollectionWindow* OpenCollectionFile(const CXString& path, const CollectionServers* servers = nullptr);
  /// In one window, by their IDs on the server.
  CCollectionWindow* OpenServedCatalogs(CServer& server, const std::vector<int32_t>& ids);
  /// Catalogs and collections are opened, exports imported, and folders cataloged into the default catalog.
  void OpenDocuments(const std::vector<std::string>& paths);
  /// Asks for a file, and opens the catalog made there. It has the fields of `pattern`, or else the default ones.
  void NewCatalog(const CCatalog* pattern = nullptr);
  void NoteRecentFile(const shell::Document& file);
  /// The user has worked there until now, however long ago he has opened it.
  void NoteClosed(const CCollectionWindow& window);

  void UpdateToolbarButtons();
  /// The front window's records, on the paper and within the margins of the set. From any thread, without waiting.
  static void PrintWithPrintSet(const CXString& setName, bool preview, bool selectionOnly);

  bool CallPLX(const CXString& plugInClass, const CXString& command, CXString* result, CXString* errorText) override;
  bool HasPLX(const CXString& plugInClass) override;
  /// While an extension has a dialog open, the main window takes no input. They are counted.
  void SetJavaModalState(bool open);
  void BuildMenus() override;
  void DoAppInit() override;
  void HandleStartupAction() override;
  void HandleAboutCommand() override;
  bool HandleQuitCommand() override;
  /// Somebody else asks the program to end, as when the computer is shut down. Open dialogs are cancelled. What can't
  /// be saved now may be later, as when a disk answers again, so the program tries that for a while.
  void EndSession(std::chrono::seconds patience = std::chrono::seconds(30));
  /// Saves what was typed, when the program can do nothing else any more.
  void SaveAtOnce();
  /// Nobody may be there to answer questions, so what was typed is saved without them.
  static bool IsEndingSession() {
    const CApplication* application = Instance();
    return application && application->endingSession_;
  }
  /// Whether the time is over in which edits might still have been saved.
  static bool GivesUpEdits() { return IsEndingSession() && Instance()->givesUpEdits_; }
  ZT_Rect GetInitialAppFrameRect() override;
  void SetInitialMainframeWindowPlacement(ZT_Window* frame) override;
  void HandleMDIFrameWinProcMessage(const gui::Message& message) override;
  void OnIdle() override;
  bool WantsErrorShown(int32_t code) override;
  /// A window is there, or closes, without its connection.
  void NoteCutOff() { lastCutOff_ = std::chrono::steady_clock::now(); }
  /// Local ones whose disk has failed during a change. Their files are whole, and their windows go on with them as soon
  /// as they can be read. Whether any was opened, as the user is told.
  bool ReopenBrokenOffCatalogs();
  /// What the user was doing has perhaps failed with the connection. He hears of it once there is one again.
  void NoteWorkWasCutOff() { workWasCutOff_ = true; }
  void UpdateToolbarStatus() override { UpdateToolbarButtons(); }
  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  void DispatchEvent_Win(ZT_Event& event) override;

 private:
  // application.cpp
  void StartExtensions();
  void FillRecentMenu();
  void OpenRecentFile(size_t index);
  void ShowToolbar(bool show);
  bool IsToolbarShown() const;
  void DoEngineIdleWork();
  void TellOfTroubleSaving();
  void FollowEndRequest();

  // application_documents.cpp
  CCollectionWindow* OpenDefaultCatalog();
  void OpenDocument(const std::string& path);
  void ReopenLastWindows();
  void ReopenFiles(const shell::Documents& files);
  void ReopenFilesThatAnswer();
  void RememberOpenWindows() const;
  void OpenWaitingDocuments();

  // application_servers.cpp
  void OpenFromServer();
  CCollectionWindow* OpenServed(const shell::Document& catalog);
  CCollectionWindow* OpenServed(CServer& server, const shell::Documents& catalogs);
  /// The one that a window has.
  CRefPtr<CServer> FindServer(const shell::ServerLogin& login) const;
  /// One log-on for each server and user. None holds up the program.
  void ReopenServedWindows(std::vector<shell::Documents> windows);
  /// Waits for its servers, if it has any, in the same way.
  void ReopenCollectionFile(const CXString& path);
  void FinishLogOns();
  static void OnUpdate(void* context, int32_t kind, intptr_t value);
  void LeaveClosedServers();
  /// Windows whose connection was cut go on with a new one, or else as the user decides.
  void RestoreConnections();
  /// What the user did while the windows stood still, until one showed that its connection is cut, comes after that.
  bool KeepForNewConnection(const gui::Message& input);
  std::vector<CCollectionWindow*> WindowsCutOffFrom(const CServer& server) const;
  /// `server` is the new connection, if there is one.
  void FinishReconnection(CServer& lost, const CRefPtr<CServer>& server, bool wasRefused);
  void FollowRights();

  shell::SingleInstance* const instance_;
  /// The command line, and then those of later starts. They wait while the user is in a dialog.
  std::deque<std::vector<std::string>> waitingDocuments_;
  std::unique_ptr<JavaExtensions> extensions_;
  bool quitWhenStarted_ = false;
  /// Until when the program tries to end, once somebody else has asked it to.
  std::optional<std::chrono::steady_clock::time_point> endingTime_;
  gui::Timer endRequest_{[this] { FollowEndRequest(); }};
  bool endingSession_ = false;
  bool givesUpEdits_ = false;
  /// Extensions that keep a dialog open.
  int32_t javaDialogs_ = 0;
  bool callingPLX_ = false;
  shell::Documents recentFiles_;
  shell::AwaitedWindows awaitedWindows_;
  /// Of a window whose disk was silent at the start.
  struct SilentFiles {
    shell::Documents files;
    AssetSearch search{[] {}};
  };
  std::vector<std::unique_ptr<SilentFiles>> silentFiles_;
  std::vector<std::unique_ptr<BackgroundLogOn>> logOns_;
  std::vector<std::unique_ptr<Reconnection>> reconnections_;
  /// When a window was last seen without its connection.
  std::chrono::steady_clock::time_point lastCutOff_;
  bool workWasCutOff_ = false;
  /// What the user is still to hear of catalogs that have closed: a title, or none, for each text.
  std::map<CXString, CXString> closeNotices_;
  /// The texts of edits that went with their catalogs.
  std::optional<CXString> lostEdits_;
  /// A server has changed what its user may do, and the windows have not followed yet.
  bool rightsHaveChanged_ = false;
  /// Whose changes can't be saved at the moment, as the user has heard.
  std::vector<CXString> troubledCatalogs_;
  gui::Timer moreIdleWork_{[this] { DoEngineIdleWork(); }};
  /// When the program found that a window has no connection, and the user may have seen that. It may have waited for an
  /// answer until then.
  std::optional<std::chrono::steady_clock::time_point> cutOffSince_;
  /// Whether some input waits, or has waited, for a new connection since then.
  bool hasKeptInput_ = false;
};
