// A window on a collection: a split view of panels, of which the record view is always one. It holds the collection
// and closes it last. Commands that it does not know go to its panels. Main thread only.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "apps/folionix/shell/command_line.h"
#include "apps/folionix/shell/document.h"
#include "base/containers/list_of.h"
#include "framework/messages/broadcaster.h"
#include "framework/messages/listener.h"
#include "framework/windows/window.h"
#include "interfaces/values/pack.h"
#include "model/files/collection_spec.h"
#include "platform/gui/event_loop.h"
#include "services/heap/ref.h"

class CatalogingJob;
class CCatalog;
class CCatalogCollection;
class CCategoryView;
class CCollectionData;
class CFindWindow;
class CMultiCatalogCollection;
class CPanelRow;
class CPictaraSession;
class CRecordView;
class CRelatedRecordsView;
class CServer;
class CUI_BaseView;
class CUI_SplitView;
class ClosingWatch;
class SavedCollection;
class tAutoSyncRec;
enum class LayoutKind : int32_t;
enum class tModificationUsage : int32_t;
struct CatalogingOrder;
struct IAssetAccessCollection;
struct ICatalog;
struct IDataStream;
struct RecordChanges;
struct RecordUpdate;
struct tRecordRec;

/// What a collection window tells its listeners.
inline constexpr auto kMessageType_RecordSelection = static_cast<ZT_MESSAGE_TYPE>(25);
inline constexpr auto kMessageType_CategorySelection = static_cast<ZT_MESSAGE_TYPE>(26);

class CCollectionWindow final : public ZT_Window, public ZT_M_Broadcaster, public ZT_M_Listener {
 public:
  static constexpr int32_t kNoCategory = -1;
  using MiniViewMaker = std::function<CUI_BaseView*(ZT_View* superview, const ZT_Size& size)>;

  explicit CCollectionWindow(ZT_M_Commander* superCommander);
  ~CCollectionWindow() override;

  /// The window that a pane lies in; null when that is of another kind.
  static CCollectionWindow* Containing(ZT_Pane* pane) {
    return dynamic_cast<CCollectionWindow*>(pane->GetContainingWindow());
  }

  /// Builds the panels and shows the window. `spec` may be null. A window that fails closes itself.
  bool OpenCollection(CMultiCatalogCollection* collection, const CCollectionSpec* spec);
  bool IsCollectionOpen() const { return opened_; }
  /// No other window of this run has it.
  int32_t GetWindowID() const { return windowID_; }
  /// A second window with the same found records and layout, but no collection file. Null when that fails.
  CCollectionWindow* DuplicateWindow() { return OpenCopy({}); }
  bool GetCollectionSpec(CCollectionSpec* spec);
  /// Has the layout saved soon, and the file of a saved collection with it.
  void MarkChanged();
  /// Now, if there is anything to save.
  void SaveLayout();

  /// Valid from the moment that the first panel is made.
  CMultiCatalogCollection* GetCollection() const { return collection_.get(); }
  CPictaraSession* GetSession() const;
  CRecordView* GetFirstRecordView() const { return recordView_; }
  /// The one that has the keyboard, or had it last. Not to be kept: the related records may be switched off.
  CRecordView* GetCurrentRecordView() const;
  /// Null while they are switched off.
  CRelatedRecordsView* FindRelatedRecordsView() const;
  /// Those of the current record view, with the catalog IDs of the window's collection.
  std::vector<tRecordRec> GetSelectedRecords(size_t limit = SIZE_MAX) const;
  /// The same records, shown by one of the window's views, with the catalog IDs of the window's collection.
  std::vector<tRecordRec> WithOwnIDs(const CCollectionData& shown, std::vector<tRecordRec> records) const;
  /// Null while it is switched off.
  CCategoryView* GetCategoryView() const { return categoryView_; }
  /// For the factory; the caller gives the view its place. Null when the window has one already.
  CCategoryView* MakeCategoryView(ZT_View* superview, IPack* layout);
  void ShowCategoryPane(bool show);
  void ShowAllCategories();
  /// Makes the window when it is not open. Null when that fails.
  CFindWindow* ShowFindWindow(LayoutKind table);
  /// Null until the collection is open.
  tAutoSyncRec* GetAutoSync() const { return autoSync_.get(); }
  /// Its panels lie side by side.
  CUI_SplitView* GetSplitView() const;
  /// Removes the small view with that ID, or else has one made, with that ID, and adds it to the column at the right.
  void ToggleMiniView(const GUID& id, const MiniViewMaker& make);
  /// Null while it is switched off.
  CUI_BaseView* FindMiniView(const GUID& id) const;
  /// Deletes a panel other than the record view, which gets its room.
  void RemovePanel(CUI_BaseView* panel);

  /// The names of the record view sets, or else of the category view sets.
  CListOf<CXString> GetViewSetNames(bool ofRecords) const;

  // ---- Catalogs
  int32_t CountCatalogs() const;
  CRefPtr<CCatalog> GetCatalogAt(int32_t index, int32_t* catalogID = nullptr) const;
  /// A saved collection gets all records of a catalog that is new to it, unless `asks` and the user says no.
  bool AddCatalogCollection(CCatalogCollection* catalog, bool asks = true);
  /// Lets extensions object first. The window closes with its last catalog.
  void CloseCatalog(int32_t catalogID);
  void RemoveCatalog(int32_t catalogID);
  /// `path` is that of a Document.
  bool HasCatalog(const CXString& path) const;
  /// With the rights of that server's user.
  bool ShowsServedCatalogs(CServer& server, const std::vector<int32_t>& ids) const;
  /// Also before its catalogs have been told of their server's end. Asks the server.
  bool HasLostCatalogs() const;
  /// The one that neither side has left, but whose connection has been cut. The window waits until `GoOnWith` gives it
  /// a new one. Null while there is a connection.
  CRefPtr<CServer> GetCutOffServer() const;
  bool IsCutOff() const;
  /// In the title.
  void ShowCutOff();
  /// Before anything reads what has just been selected, as the connection may be cut meanwhile.
  void NoteSelection();
  /// Whether these were selected when the connection was cut.
  bool HadSelected(const std::vector<tRecordRec>& records) const;
  /// What has been entered is saved with the next connection. Nothing waits for that, so the user can write on.
  void SaveOnceBack() { savesOnceBack_ = true; }
  bool TakeRequestToSave() { return savesOnceBack_ && !IsCutOff() && std::exchange(savesOnceBack_, false); }
  /// To be called after anything that shows or selects other records. Should the connection have been cut meanwhile,
  /// what the user does next is meant for them, and must not go to those that come back: the information takes nothing
  /// until then, and shows that.
  void NoteLostResult();
  /// To be called when the user has clicked among the records. Without a connection that selects none, as beside them.
  void NoteClick();
  /// While it selects what was selected when the connection was cut.
  bool BringsSelectionBack() const { return bringsSelectionBack_; }
  bool IsResultLost() const { return isResultLost_; }
  /// Shows the same catalogs on another connection, with what the user has found, selected and entered. False when one
  /// of them is not there. With `lostEdits` those leave the window, and the texts of any edits in them are added there.
  bool GoOnWith(CServer& server, std::optional<CXString>* lostEdits = nullptr);
  /// Before these files of its local catalogs close only to be opened anew. Until then it counts as cut off.
  void PrepareReopening(const std::vector<CXString>& closing);
  /// Those of `PrepareReopening`, until it goes on with them.
  const std::vector<CXString>& GetAwaitedFiles() const { return awaitedFiles_; }
  /// Shows the same files as before, as `GoOnWith` does. False when one of them can't be opened. If its disk has failed
  /// again, the window still awaits them.
  bool GoOnWithFiles();
  /// Closes without a question, and without the server.
  void Abandon();
  /// Whether one of the catalogs has closed since the last call.
  bool HearsOfClosing() const;
  /// Those that have closed by themselves. Asks nothing, as nothing of them can be saved, but adds the texts of any
  /// edits to `lostEdits`. True when one was no server's, so that the user is to be told of it.
  bool LeaveClosedCatalogs(std::optional<CXString>* lostEdits);
  /// Shows what the user may do now. The menus and the tool bar are the caller's.
  void FollowRights();
  bool IsSavedCollection() const { return !collectionFile_.isEmpty(); }
  /// Takes the new name of a saved collection's file, so that people's changes go there and not into a second file.
  void FollowRenamedFile();
  void SetCollectionFile(const CXString& path);
  /// The next two are for a saved collection. The first shows what belongs to it, in its order; the second puts only
  /// the shown records in that order.
  bool ShowSavedRecords();
  bool ArrangeAsSaved();
  /// To be called with what has changed in the catalogs and among the shown records. A saved collection that holds all
  /// of a catalog shows its new records as well, but these don't belong to it.
  void LeaveOutNew(const RecordChanges& changes);
  /// People look for records, and may mean these.
  void ForgetNew();
  /// `find` adds to what is shown. Where that is a saved collection, the user says whether the records join it.
  bool AddToShown(const std::function<bool()>& find);
  /// After people have put records in an order by hand. Tells them in time that only a saved collection keeps it.
  void NoteArranged();
  /// After people have taken records out of those of a category, or added some. Tells them that this files nothing.
  void NoteRelisted();
  /// Writes what is shown. A window on a saved collection goes on with the new one, unless that is only a copy.
  bool SaveCollectionAs(const CXString& path, bool isCopy = false);
  /// What to open to get this window again: its collection file, or else its catalogs.
  shell::Documents GetDocuments() const;
  /// The same without references.
  std::vector<CXString> GetFiles() const;
  /// The saved collection's name, or the catalogs' names joined by " + ".
  CXString GetCollectionTitle() const;

  /// Catalogs files and folders on a worker thread, after any that are waiting.
  void CatalogPaths(std::vector<CXString> paths, int32_t categoryID = kNoCategory, bool joinsCollection = true);
  /// The same for what people choose from the menu, which is for the catalog first. They say whether it also joins a
  /// saved collection.
  void CatalogChosen(std::vector<CXString> paths);
  /// The same for assets, into one catalog. After a true answer `whenDone` is called at the end of the run, unless the
  /// window is closed before.
  bool CatalogAssetCollection(IAssetAccessCollection* assets, const CXString& setName, const CXString& templateName,
                              int32_t catalogID, int32_t categoryID, std::function<void()> whenDone = {});
  /// Replaces a name that the catalog does not know by its only one, its default or the user's choice. False for a
  /// cancel. `setName` may be null.
  bool ResolveHandlingSetAndTemplate(ICatalog* catalog, CXString* setName, CXString* templateName);
  /// Opens the program's own documents among them and catalogs the rest, from the event loop.
  void DropFiles(const std::vector<std::string>& paths);
  /// Asks, from the event loop, whether to import these records of another catalog, which are known by `ids`.
  /// `exported` is empty when they could not be read.
  void DropRecords(std::vector<uint8_t> ids, std::vector<uint8_t> exported, int32_t count);
  /// Brings records up to date with their assets, in the same way and after the same jobs. `whenDone` may be empty.
  void UpdateRecords(const std::vector<tRecordRec>& records, const RecordUpdate& how,
                     std::function<void()> whenDone = {});
  bool IsCataloging() const { return !jobs_.empty(); }
  /// Or another window does so in one of the same catalogs.
  bool AreCatalogsBusy() const;
  void Import(shell::DocumentKind kind, const CXString& path, bool joinsCollection = true);
  /// The same for a file that people choose from the menu.
  void ImportChosen(shell::DocumentKind kind, const CXString& path);
  /// Has records that this window has brought into one of its catalogs join a saved collection.
  void TakeIn(int32_t catalogID, const std::vector<int32_t>& recordIDs);

  void BringToFront();
  void Activate() override;
  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  /// Asks about unsaved changes and running jobs, and about what can't be saved.
  bool ConfirmClosing();
  /// The window stays open after all, and saves everything again.
  void ForgetAcceptedLosses() { acceptedLosses_.clear(); }
  void StopCataloging();
  bool OKToCloseWindow() override;
  void CleanupWindowContent() override;
  gui::Result On_WM_DROPFILES(const gui::Message& message) override;
  void ListenForMessage(ZT_Message& message) override;
  void GenericDoThis(tDoThis what) override;

 private:
  // collection_window.cpp
  /// A duplicate that goes on with a collection file, which is this window's own or has just been saved from it. The
  /// path may be empty.
  CCollectionWindow* OpenCopy(const CXString& collectionFile);
  void ListenForClosing();
  bool BuildPanels(IPack* layout);
  void Place(IPack* layout);
  CInterfacePtr<IPack> GetLayout();
  void KeepRoomForPanels();
  void OnPanelsChanged();
  void SaveTreeState(IPack* layout) const;
  void RestoreTreeState(IPack* layout);
  void FollowCollectionFile(const CatalogIDList& catalogIDs);
  void JoinCollection(int32_t catalogID, bool asks);
  void SaveCollectionFile();
  void SaveInPassing();
  /// Why what belongs to a saved collection is not in its file. Nothing when it is.
  std::optional<CXString> SaveOrExplain();
  bool SaveBeforeClosing();
  void UpdateTitle();
  void CloseCollection();

  // collection_window_categories.cpp
  void AddNewCategoryView();
  void OnCatalogsChanged();

  // collection_window_commands.cpp
  /// Nothing for a command that is not the window's own.
  std::optional<bool> CanDo(int32_t command) const;
  void Do(int32_t command);
  bool HasWritableCatalog() const;
  /// As CCollectionData does.
  bool Allows(const CXString& permission) const;
  /// Asks when there are several. Nothing for a cancel.
  std::optional<int32_t> ChooseCatalog(tModificationUsage usage);
  std::optional<int32_t> ChooseWritableCatalog(tModificationUsage usage);
  void Maintain(int32_t command);
  void RecoverRecords(int32_t catalogIndex);
  void SaveCollection();

  // collection_window_servers.cpp
  /// Null in a window that shows files.
  CRefPtr<CServer> GetServer() const;
  std::vector<int32_t> GetServedIDs() const;
  void AddServedCatalogs();
  /// Back-ups, copies and empty copies, which the server makes on its disks.
  void CopyServedCatalog(int32_t command, CCatalog* catalog);

  // collection_window_reconnecting.cpp
  struct ServedState;
  shell::Documents GetCatalogDocuments() const;
  void NoteServedState();
  void NoteState();
  void NoteTreeState();
  /// All that was shown, of catalogs that have been opened anew. Answers their new IDs by the former ones.
  std::map<int32_t, int32_t> ShowAgain(const std::shared_ptr<ServedState>& state,
                                       const std::function<void()>& renewRelatedRecords);
  /// The saved collection as it is now, unless people look at something else there, such as a search.
  void ShowWhatOthersSaved();

  // collection_window_exchange.cpp
  void ImportInto(int32_t catalogID, shell::DocumentKind kind, IDataStream* stream, bool joinsCollection = true);
  void AddToFound(int32_t catalogID, const std::vector<int32_t>& recordIDs);
  void CopyRecordsIn(std::span<const uint8_t> exported, int32_t count);
  void Export(shell::DocumentKind kind);

  // collection_window_views.cpp
  /// `layout` may be null for these two.
  CRelatedRecordsView* AddRelatedRecordsView(IPack* layout);
  void ShowRelatedRecords(IPack* layout);
  void ToggleRelatedRecords();
  void RenewRelatedRecords();

  // collection_window_finding.cpp
  std::optional<bool> CanDoFindCommand(int32_t command) const;
  void DoFindCommand(int32_t command);
  void CloseFindWindows();

  // collection_window_cataloging.cpp
  bool MayJoinCollection() const;
  bool QueueJob(int32_t catalogID, CatalogingOrder order);
  void CatalogPathsInto(int32_t catalogID, std::vector<CXString> paths, int32_t categoryID,
                        bool joinsCollection = true);
  void StartNextJob();
  /// With a new connection, where the catalogs have other IDs.
  void StartJobsAnew(const std::map<int32_t, int32_t>& newIDs);
  void OnJobDone();

  const int32_t windowID_;
  CRefPtr<CMultiCatalogCollection> collection_;
  CXString collectionFile_;
  /// Null in a window on catalogs.
  std::unique_ptr<SavedCollection> saved_;
  /// Other records are shown since new ones were last left out.
  bool haveShownChanged_ = false;
  gui::Timer newRecordsTimer_;
  CPanelRow* splitView_ = nullptr;
  CRecordView* recordView_ = nullptr;
  CCategoryView* categoryView_ = nullptr;
  /// The first one is running.
  std::deque<std::unique_ptr<CatalogingJob>> jobs_;
  std::map<LayoutKind, std::weak_ptr<ZT_Window>> findWindows_;
  std::unique_ptr<tAutoSyncRec> autoSync_;
  gui::Timer layoutSaver_{[this] { SaveInPassing(); }};
  const CInterfacePtr<ClosingWatch> closings_;
  /// For a window whose connection is cut: what it shows, as last noted. Null in one that shows files, unless they are
  /// being opened anew.
  std::shared_ptr<const ServedState> servedState_;
  std::vector<CXString> awaitedFiles_;
  /// The found records are still those of `servedState_`.
  bool foundIsNoted_ = false;
  CInterfacePtr<IPack> treeState_;
  gui::Timer stateNoter_{[this] { NoteServedState(); }};
  CRefPtr<CServer> formerServer_;
  bool opened_ = false;
  /// Since the file of a saved collection was written.
  bool changed_ = false;
  /// The user has heard that the file can't be saved at the moment.
  bool toldOfFailure_ = false;
  bool toldThatOrderPasses_ = false;
  bool toldThatCategoriesStay_ = false;
  /// The files that may close without their last changes.
  std::vector<CXString> acceptedLosses_;
  /// The server of all its catalogs has closed.
  bool lost_ = false;
  mutable bool relatedRecordsAreCurrent_ = false;
  /// What has been selected since `servedState_` was noted. Empty when that is not known.
  std::optional<std::vector<tRecordRec>> newSelection_;
  /// Until there is a new connection.
  bool isResultLost_ = false;
  bool bringsSelectionBack_ = false;
  bool savesOnceBack_ = false;
};
