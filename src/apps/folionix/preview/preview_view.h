// The preview of one record of a record view, under a tool bar with which the user steps through the others. It fills a
// preview window, or stands in for the record view's list. Its contents take turns: a movie view that accepts the
// asset, or else the picture. It passes on their kMessageType_PreviewChanged. Main thread only.
#pragma once

#include <chrono>

#include "apps/folionix/preview/asset_search.h"
#include "apps/folionix/preview/preview_content.h"
#include "apps/folionix/preview/preview_loader.h"
#include "apps/folionix/records/record_changes.h"
#include "apps/folionix/records/record_place.h"
#include "cataloging/assets/audio_field.h"
#include "framework/core/idler.h"
#include "framework/graphics/theme.h"
#include "framework/menus/menu.h"
#include "framework/messages/listener.h"
#include "operations/selection/selected_record.h"
#include "platform/gui/event_loop.h"

struct FetchedAsset;
class CPreviewPixmapScrollView;
class CPreviewPixmapView;
class CPreviewWindow;
class CRecordView;
class CUI_Toolbar;
class ZT_PopupMenu;

class COrvidPreviewView final : public ZT_View,
                                public ZT_M_Commander,
                                public ZT_M_Listener,
                                public ZT_M_Broadcaster,
                                public ZT_M_Idler,
                                public PreviewHost {
 public:
  static constexpr int16_t kToolbarHeight = 37;
  static constexpr int32_t kReload = -1;

  /// `recordView` must stay initialized for as long as the view lives.
  COrvidPreviewView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                    CRecordView& recordView);
  ~COrvidPreviewView() override;

  // ---- Records
  /// Shows the record, or why it has no preview. Nothing empties the view. While the record's disk is silent or a large
  /// picture is being decoded, the view says so, and the rest follows from the event loop.
  bool LoadPreview(const std::optional<tRecordRec>& record, bool fit = true);
  /// Has the record loaded from the event loop, unless another one is asked for before that. In a record view it is
  /// selected at once, so that whatever the user does next is meant for it.
  void SetPendingRecord(const tRecordRec& record);
  /// `command` is one of the four that step, or kReload. A window takes the selection along, for what the user does
  /// once he has closed it.
  void GoToRecord(int32_t command, bool wrap = false);
  /// Selects the record that is shown, if the last step has left the selection at one with an unsaved caption. Answers
  /// whether it has.
  bool SelectForWriting();
  /// To the next one, which the user has not asked for.
  void GoOnByClock();
  /// Back to the former one, if the user can't have meant the next.
  void StopClock();
  /// For a record that has left the collection.
  void GoToSuccessor();
  /// The window's catalogs have been opened anew, on another connection to their server, and `record` is the one that
  /// was shown.
  void GoOn(const std::optional<tRecordRec>& record);
  /// The pending record, or else the loaded one.
  const std::optional<tRecordRec>& GetRecord() const { return record_; }
  bool IsLoadPending() const { return loadTimer_.isRunning(); }
  /// Or for the picture that it has sent.
  bool IsWaitingForDisk() const { return search_.isRunning() || loader_.isRunning(); }

  // ---- The content
  CXString GetTitle() const;
  ZT_Size GetPreferredSize() const;
  void FitContent();
  CPreviewPixmapView& GetPixmapView() const;
  /// In full screen a movie is shown as its picture.
  void EnterFullScreenContent(ZT_Pane* stage);
  void LeaveFullScreenContent();
  bool IsFullScreen() const { return fullScreen_; }
  /// False when the wheel is left for scrolling.
  bool OnWheel(int32_t delta);
  ZT_Ref<ZT_Menu> MakeContextMenu() const;
  /// Enables the buttons whose commands `commander` can carry out.
  static void UpdateButtons(CUI_Toolbar& toolbar, ZT_M_Commander& commander);

  CCollectionData& GetData() const;
  const CXString& GetViewSetName() const { return viewSetName_; }
  void SwitchViewSet(const CXString& name);

  tPreviewPreferencesRec GetPreviewPreferences() const override;
  gui::Color GetPreviewBackground() const override { return background_; }
  ZT_Size GetAvailableSize() const override;
  bool IsInPreviewWindow() const override { return window_ != nullptr; }

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void ListenForMessage(ZT_Message& message) override;
  void OnSetSize(const ZT_Size& size) override;
  ZT_Menu* GetContextMenu(const ZT_Point& point) override;

 protected:
  void SetTargetSelf() override;
  void OnIdleSelf(ZT_Event& event) override;
  void OnSubPaneRemoved(ZT_Pane* pane) override;

 private:
  struct Opening {
    SelectedRecord source{};
    CInterfacePtr<IAsset> asset{};
    std::shared_ptr<FetchedAsset> fetched{};
    bool fit = true;
    int32_t page = 0;
    /// The user has been asked for a password, if it takes one.
    bool isRepeated = false;
  };
  /// What the record says of the picture.
  struct PictureState {
    uint32_t modified = 0;
    int32_t rotation = 0;
  };

  // preview_view.cpp
  void CreateToolbar();
  void CreateContents();
  void ApplyViewSet();
  void OnViewSetChosen();
  void LoadPendingRecord();
  /// Gets what `opening_` needs, and shows it.
  bool Fetch();
  bool Open(Opening& opening);
  bool ShowOpened(bool found);
  void TakeLoaded(LoadedPicture loaded);
  bool ShowLoaded(LoadedPicture loaded);
  /// With what `opened` has of the picture, unless its movie is shown. Else the view says why it shows none.
  bool Finish(Opening opened, bool isMovie);
  void ShowWaiting();
  bool ShowMovie(const Opening& opened);
  bool ShowMovie(const SelectedRecord& source);
  void ShowContent(PreviewMovieContent* movie);
  void PlaySound(const SelectedRecord& source);
  void FindNext();
  void ReadNextAhead();
  RecordPlace::Neighbours FindNeighbours() const;
  /// The one that stands where the record was, or at a distance from there. Nothing without any.
  std::optional<tRecordRec> FindSuccessor(int32_t distance, bool wrap) const;
  void GoToSuccessorAfterMenu();
  /// Where a command of `GoToRecord` leads.
  std::optional<tRecordRec> FindRecord(int32_t command, bool wrap) const;
  void Watch();
  void CatchUp();
  ZT_M_Commander& ContentCommander() const;

  // preview_view_commands.cpp
  /// Nothing for a command that is not the view's.
  std::optional<bool> CanDo(int32_t command) const;
  void DoOnRecord(int32_t command);
  void SaveDescription();
  /// The one that the user has judged: after a step by the clock he needs a moment for the next.
  const std::optional<tRecordRec>& GetJudgedRecord() const;
  /// Selects the shown record, unless others than the `former` one have been selected beside the window, or a caption
  /// is being written there: whoever looks at the neighbours meanwhile goes on with it. The first step after it has
  /// been saved takes the selection along again, or the next caption would go to the same record.
  void SelectAfter(const std::optional<tRecordRec>& former);

  CRecordView& recordView_;
  CPreviewWindow* const window_;
  CUI_Toolbar* toolbar_ = nullptr;
  ZT_PopupMenu* viewSetPopup_ = nullptr;
  CPreviewPixmapScrollView* pixmapScrollView_ = nullptr;
  std::vector<PreviewMovieContent*> movieViews_;
  /// Null while the picture is shown.
  PreviewMovieContent* movie_ = nullptr;

  CXString viewSetName_;
  ThemedColor background_ = gui::SystemColor::kButtonFace;
  std::optional<tRecordRec> record_;
  std::optional<tRecordRec> loadedRecord_;
  RecordPlace place_;
  /// The last one that could be seen before the clock went on, and since when the next one can be, or why it can't.
  /// Until the next step.
  std::optional<tRecordRec> beforeClock_;
  std::optional<std::chrono::steady_clock::time_point> seenSince_;
  /// The selected record that the last steps have left behind with its unsaved caption.
  std::optional<tRecordRec> described_;
  /// Nothing has been written since.
  bool hasGoneOn_ = false;
  /// 1 or -1, the way that the user last went.
  int32_t direction_ = 1;
  uint64_t seenOptions_ = 0;
  bool mayModify_ = false;
  bool fullScreen_ = false;
  /// The content has been offered the command in hand.
  bool offeringCommand_ = false;
  CAudioField audio_;
  std::chrono::steady_clock::time_point lastLoad_;
  gui::Timer loadTimer_{[this] { LoadPendingRecord(); }};
  gui::Timer readAheadTimer_{[this] { FindNext(); }};
  gui::Timer successorTimer_{[this] { GoToSuccessorAfterMenu(); }};
  /// While its disk is asked for it, and its picture decoded.
  Opening opening_;
  AssetSearch search_{[this] {
    ShowOpened(true);
    UpdateMenus();
  }};
  PreviewLoader loader_{[this](LoadedPicture loaded) { TakeLoaded(std::move(loaded)); }};
  /// What is shown, if it came from a server.
  std::shared_ptr<FetchedAsset> fetched_;
  std::vector<Opening> next_;
  /// Which of them are plain files. Others would keep the user waiting.
  std::shared_ptr<std::vector<bool>> areNextFiles_;
  AssetSearch nextSearch_{[this] { ReadNextAhead(); }};
  PictureState shownState_;
  const CInterfacePtr<RecordWatcher> watcher_ = makeObject<RecordWatcher>();
  gui::Timer catchUpTimer_{[this] { CatchUp(); }};
};
