// The panel that shows the found records of a collection, as thumbnails or as a list of details, between a search bar
// and a status strip. It carries out the commands on selected records, and broadcasts kMessageType_Selection when the
// selection changes, kMessageType_RecordViewLayout when GetLayout would answer something new, and
// kMessageType_RecordsMoved when records have joined, left or changed places. Main thread only.
#pragma once

#include <memory>
#include <optional>

#include "apps/folionix/records/collection_data.h"
#include "framework/commander/commander.h"
#include "framework/messages/broadcaster.h"
#include "interfaces/database/collection.h"
#include "platform/gui/event_loop.h"
#include "services/heap/identity.h"
#include "services/sets/view_sets.h"
#include "ui/views/base_view.h"

class CCollectionWindow;
class CInfoPane;
class CPrintView;
class COrvidPreviewView;
class CRecordBar;
class CRecordListView;
class CStatusItem;
class ZT_PopupMenu;
struct tPrintViewSet;

inline constexpr auto kMessageType_RecordViewLayout = static_cast<ZT_MESSAGE_TYPE>(27);
inline constexpr auto kMessageType_RecordsMoved = static_cast<ZT_MESSAGE_TYPE>(28);

class CRecordView : public CUI_BaseView, public ZT_M_Commander, public ZT_M_Broadcaster {
 public:
  /// `layout` is what GetLayout gave, or null.
  CRecordView(ZT_View* superview, ZT_M_Commander* superCommander, CMultiCatalogCollection* collection, IPack* layout);
  ~CRecordView() override;

  bool initialize() override;
  /// Lets go of the collection. The view is empty from then on.
  void finalize() override;
  bool GetLayout(IPack** layout) override;

  // ---- Between `initialize` and `finalize`
  CMultiCatalogCollection* GetCollection() const { return collection_.get(); }
  CCollectionData* GetCollectionData() const { return data_.get(); }
  CRecordListView* GetRecordList() const { return list_; }
  /// Null until the preview has been shown.
  COrvidPreviewView* GetPreviewView() const { return preview_; }
  /// Null until it has been shown.
  CInfoPane* GetInfoPane() const { return information_; }
  CStatusItem* GetStatusItem() const { return status_; }
  /// Gives the keyboard to the records.
  void FocusRecords();
  bool HasKeyboard() const { return FindCurrentTargetPane() != nullptr; }
  /// Shows the collection as it is now. The view does that by itself a moment after each change.
  void CatchUp();
  /// Shows the same collection after it has been given a new connection. Whoever has the keyboard keeps it.
  void GoOn(const std::vector<tRecordRec>& selected);
  /// Reads the records in sight anew, as after a category has been renamed.
  void Reload();

  /// No other view of this run has it.
  int32_t GetViewID() const { return viewID_; }
  tPreferredView GetViewKind() const { return viewKind_; }
  /// A kind that the view lacks means thumbnails. This and SwitchViewSet do nothing when the user keeps unsaved edits.
  void SetViewKind(tPreferredView kind);
  const CXString& GetCurrentViewSetName() const { return viewSetName_; }
  /// An unknown name stands for the default set.
  void SwitchViewSet(const CXString& name);

  /// `IAssetTagSuperCollection::kNoSortField` leaves the records as they stand from now on, and shows a saved
  /// collection in its own order.
  bool SortByField(const GUID& field);
  bool SetSortDirection(SortDirection direction);
  /// For records that have joined the end of sorted ones, as those of an added catalog do.
  void SortAgain();
  void UpdateSortIndicator();
  /// To be called when the user has taken records out of those that are shown, or added some.
  void NoteRelisted();
  /// Says in the status strip when other programs get fewer files than are selected.
  void ShowFileCount(int32_t files);

  /// Finds all records.
  bool FindRecords();
  bool FindRecords(const CListOf<tQueryRec>& queries);
  bool FindRecordsOfCategories(const CListOf<tQueryRec>& queries);
  /// Shows what `find` has the collection find.
  bool FindRecords(const std::function<bool()>& find);
  /// Replaces the found records by those with the typed words; no words find all.
  bool QuickSearch(const CXString& words);
  /// While its result is shown: goes back to what the window is for, a saved collection or else all records.
  void TakeBackQuickSearch();
  /// The words narrow what has been found, and whatever is found later. Records that are edited meanwhile stay as they
  /// are, shown or hidden, until somebody asks `anew`.
  bool ApplyLiveFilter(const CXString& words, bool anew = false);
  bool ClearLiveFilter() { return ApplyLiveFilter({}); }

  /// The records as they are shown now. `set` may be null.
  bool Print(bool preview, bool selectionOnly, const tPrintViewSet* set = nullptr);
  std::unique_ptr<CPrintView> MakePrintView(bool selectionOnly);

  /// Unlike the commander's two, these ask nobody else. False for a command that is not the view's.
  bool HandleCommand(int32_t command);
  bool UpdateCommandStatus(int32_t command, ZT_M_MenuEnabler* enabler);

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void ListenForMessage(ZT_Message& message) override;
  void OnSetSize(const ZT_Size& size) override;
  ZT_Size GetMinSize() override;

 protected:
  CRecordView(ZT_View* superview, ZT_M_Commander* superCommander, CMultiCatalogCollection* collection, IPack* layout,
              FourCC viewClass);

  /// Only that offers view sets and the information view, and counts the records that it has not found.
  virtual bool IsMainView() const { return true; }
  /// For the status strip.
  virtual CXString DescribeCounts(const CXString& counts) const { return counts; }
  void OnSubPaneRemoved(ZT_Pane* pane) override;

 private:
  struct CommandState {
    bool enabled = false;
    std::optional<bool> checked{};
  };

  struct Sorting {
    bool isByField(SortDirection wanted) const { return mode == SortMode::kByField && direction == wanted; }

    SortMode mode = SortMode::kUnsorted;
    /// What the user chose, even where it is not in force.
    std::optional<GUID> field;
    SortDirection direction = SortDirection::kAscending;
  };

  void CreatePanes();
  void PlacePanes();
  void RestoreLayout();
  void ApplyViewSet();
  void ListFields();
  void ShowPreview(bool show);
  /// `replaced` says that other records have been found.
  void PreviewSelection(bool replaced);
  void FollowOthers();
  void GatherChanges();
  bool CanShowInformation();
  void ShowInformation(bool show);
  void FocusInformation();
  bool MayLeaveInformation();
  void UpdateStatus();
  void OnSelectionChanged();
  void ReportClick();
  void OnLayoutChanged();
  void OnColumnClicked(const GUID& field);
  Sorting GetSorting() const;
  /// Keeps the selection.
  bool Reorder(const std::function<bool()>& change);
  bool Find(const std::function<bool()>& find);
  /// The same for what people look for, which a saved collection then shows whether it belongs there or not.
  bool FindAnew(const std::function<bool()>& find);
  void NoteLostResult();
  /// The window, if it is one on a saved collection and this its main view. Else null.
  CCollectionWindow* GetSavedWindow();

  /// Nothing for a command that is not the view's.
  std::optional<CommandState> StateOf(int32_t command) const;
  void Run(int32_t command);
  void RunOperation(int32_t command);

  CRefPtr<CMultiCatalogCollection> collection_;
  std::unique_ptr<CCollectionData> data_;
  CRecordBar* bar_ = nullptr;
  CRecordListView* list_ = nullptr;
  COrvidPreviewView* preview_ = nullptr;
  CInfoPane* information_ = nullptr;
  CStatusItem* status_ = nullptr;
  ZT_PopupMenu* viewSetPopup_ = nullptr;
  gui::Timer catchUpTimer_;
  /// What has been heard of, but not shown yet, and since when.
  RecordChanges waitingChanges_;
  std::optional<std::chrono::steady_clock::time_point> waitsSince_;

  const int32_t viewID_ = newSerialNumber();
  tPreferredView viewKind_ = tPreferredView::kThumbnails;
  CXString viewSetName_;
  std::vector<CXString> viewSetNames_;
  /// The catalogs that the shown fields were looked up in.
  std::vector<int32_t> catalogIDs_;
  int32_t reportedSelection_ = 0;
  bool showsQuickSearch_ = false;
  /// And not all records.
  bool showsCategories_ = false;
};
