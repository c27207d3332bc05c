// The rows of an information view, and the items whose values they show. It loads, scrolls, moves the keyboard from row
// to row, saves, and follows what others change. Values are compared a few milliseconds at a time, so any number of
// items may be shown. It broadcasts kMessageType_Control when the shown items may have changed.
// The window's collection must stay open for as long as it exists. Main thread only.
#pragma once

#include <chrono>
#include <list>

#include "apps/folionix/info/category_change_watch.h"
#include "apps/folionix/info/info_item.h"
#include "apps/folionix/info/texts.h"
#include "framework/messages/broadcaster.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/press_watch.h"
#include "platform/gui/text_widget.h"
#include "services/preferences/module_preferences.h"

class CApplicationPreferences;
class ChangesTogether;
class CCollectionWindow;
class CPrefsFieldList;
class ZT_ScrollBar;

class CInfoContents final : public ZT_View, public ZT_M_Commander, public ZT_M_Listener, public ZT_M_Broadcaster {
 public:
  CInfoContents(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                CCollectionWindow& window, LayoutKind kind, int32_t labelWidth);
  ~CInfoContents() override;

  CCollectionWindow& GetCollectionWindow() const { return window_; }
  const CCollectionData& GetCollectionData() const { return data_; }
  const ShownItems& GetShownItems() const { return shown_; }
  /// Those that are in view or can be scrolled there.
  const std::vector<CInfoItem*>& GetRows() const { return placed_; }
  /// These two are null when there is none.
  CInfoItem* FindRow(const GUID& field) const;
  CInfoItem* FindFocusedRow() const;
  /// Empty when no catalog has the field.
  CXString GetFieldName(const GUID& field) const;
  CRefPtr<CApplicationPreferences> GetPreferences() const;
  tDisplayViewKind GetViewKind();

  // ---- What is shown. Both give up any edits.

  void RebuildItems(const CXString& viewSetName);
  void ShowItems(std::vector<tRecordRec> items);
  /// The window's collection has been given a new connection, on which these are the same items. Keeps the edits.
  void GoOn(std::vector<tRecordRec> items);
  /// Until then, what is typed goes nowhere. Edits stay.
  void CloseTexts();
  /// Whether the shown items' values are still being compared.
  bool IsLoading() const { return !gathering_.empty() || checksRights_; }
  /// Reads the values anew, except in the rows that have been edited, or with `textsStay` may be in a moment.
  void ReloadValues(bool textsStay = false);
  /// The contents do this by themselves a moment after a change.
  void ApplyPendingChanges();

  /// `follow` brings the contents up to date with the selection. It is called before a click reaches a row, whose text
  /// would otherwise go to what was selected before.
  void FollowBeforeInput(std::function<void()> follow) { follow_ = std::move(follow); }
  void PrepareForInput();

  // ---- Edits

  bool IsModified() const;
  /// Whether a mandatory field is empty.
  bool HasInvalidEdits() const;
  void ResetModified();
  /// Gives up the edits, and answers their texts. Nothing when there are none.
  std::optional<CXString> TakeEdits();
  void ApplyMetadataTemplate(const CPrefsFieldList& values);
  /// After a failure or a cancel the edits are still there. Asks first when others have changed the items meanwhile.
  bool SaveChanges();
  /// Lets the user save or discard any edits. False when they stay.
  bool ConfirmSaveChanges(info::Text question = info::Text::kAskSave);
  /// While the session ends, what can be saved is, and what can't be gives way.
  bool SavesUnasked() const;
  /// Saving, or waiting for the user's answer.
  bool IsBusy() const { return busy_; }
  /// While the user chooses or records something, in a list, a menu or a dialog, it is meant for the items that are
  /// shown now, so they stay.
  bool HoldsItems() const;
  /// While a command changes many records, their values would be read after each.
  static bool WaitsForRun();
  /// Whoever is in the middle of a sentence is asked nothing yet.
  bool IsBeingTyped() const;

  bool AnySoundPlaying() const;
  void PreviewShownItems();
  bool Print(bool preview);

  // ---- Layout, scrolling and keyboard

  int32_t GetLabelWidth() const { return labelWidth_; }
  void SetLabelWidth(int32_t width);
  void ScrollToRow(int32_t index);
  /// Also scrolls it into sight.
  void FocusRow(CInfoItem& row) { FocusStop(row, row); }

  void OnSetSize(const ZT_Size& size) override;
  bool WantsWheelScrolling() override { return lastFirstVisible_ > 0; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void ListenForMessage(ZT_Message& message) override;

 private:
  void SetTargetSelf() override;
  void OnDrawSelf(ZT_Region& region) override;
  void OnSubPaneRemoved(ZT_Pane* pane) override {
    std::erase(rows_, pane);
    std::erase(placed_, pane);
  }

  // info_contents.cpp
  void CreateRows();
  /// For the fields that a template fills, but the view set leaves out. They stay until the edits are saved or given
  /// up.
  void AddRowsFor(std::span<const CRefPtr<CPrefsFieldDef>> entries);
  void TakeItems(std::vector<tRecordRec> items);
  void StartLoading(std::vector<CInfoItem*> rows);
  void ContinueLoading();
  void GatherFor(std::chrono::milliseconds budget);
  void OnOutsideChange();
  void FollowChanges();
  /// False when there are no further ones.
  bool CollectChanges();
  /// Compares what is being edited when others may have changed it, but no list tells which items they have changed.
  void FindOutdatedEdits();
  bool EditsAreOutdated();
  /// Gathers the values of all items for these rows. False when one has gone, or it takes too long.
  bool GatherAll(const std::vector<CInfoItem*>& rows);
  /// Fields that seem to hold different values, since they were edited before all items had been compared, may be
  /// empty.
  void FindEmptyFields();
  bool VisitItems(const std::function<bool(const ShownItem&)>& visit) const;
  bool VisitValues(const std::vector<CInfoItem*>& rows, const std::function<bool(const ShownItem&)>& visit) const;
  bool IsShown(const std::vector<tRecordRec>& items) const;
  /// Edits that have no item left are told of.
  void DropDeleted(const std::vector<tRecordRec>& candidates);
  /// To be called before edits are saved, or asked about: those of items or fields that others have deleted have
  /// nowhere to go.
  void DropDeletedEdits();

  // info_contents_saving.cpp
  std::vector<CInfoItem*> ModifiedRows() const;
  static CXString TextsOf(std::span<CInfoItem* const> edited);
  bool StoreChanges();
  bool CheckAndStore();
  /// Where the texts go that would replace different ones. False when the user cancels.
  bool AskSaveModes() const;
  bool AskSaveMode(std::span<CInfoItem* const> rows) const;
  void TellOfItemsPassedOver(const std::vector<CInfoItem*>& edited) const;
  /// Asks about each edit that would replace what others have entered in the item meanwhile. False when one goes on
  /// being edited.
  bool SettleOthersEntries(const ShownItem& item, std::vector<CInfoItem*>* edited, bool* replaces, bool isInPassing);
  /// The same for all items, as far as there is time.
  bool SettleOthersEntries(bool* replaces, bool isInPassing);
  bool StoreItems();
  /// The one at that place, which may have gone. Begins again while others are quicker.
  bool StoreItemAt(size_t index, std::vector<CInfoItem*>* edited);
  bool StoreItem(const ShownItem& item, std::vector<CInfoItem*>* edited, bool repeated);
  /// Waits for the answers to what has been stored, and stores again what others have changed in between.
  bool FinishStoring(ChangesTogether& changes, std::vector<CInfoItem*>* edited);

  // info_contents_layout.cpp
  void Layout();
  /// What plug-ins read is shown only where an item has it, or must have it, or the list would consist of empty rows.
  /// Lays the rows out when others are shown than before.
  void PlaceRows();
  void HideValues();
  /// Whether the row stays as it is while the values can't be read.
  bool StaysInUse(const CInfoItem& row) const;
  /// The first row from which that one is still wholly in sight.
  int32_t FirstVisibleFor(int32_t lastRow) const;
  CInfoItem* FindFocusable(bool backwards) const;
  void FocusStop(CInfoItem& row, ZT_M_Commander& stop);

  CCollectionWindow& window_;
  CCollectionData data_;
  ShownItems shown_;
  std::optional<FieldValue> created_;  ///< When a single item was, as far as it has been loaded.
  std::list<CategoryChangeWatch> categoryWatches_;
  CXString viewSetName_;
  std::vector<CInfoItem*> rows_;
  std::vector<CInfoItem*> placed_;
  /// The fields have changed, and new rows wait until no edit would be lost.
  bool rowsOutdated_ = false;

  /// The rows that wait for more items, and the next item for them.
  std::vector<CInfoItem*> gathering_;
  size_t nextItem_ = 0;
  /// On a server the rights may differ from item to item.
  bool checksRights_ = false;
  bool readOnly_ = false;
  /// An item can't be read now. Until it has been, no row shows values, which would be taken for what it holds.
  bool isOutOfReach_ = false;
  /// The row that had the keyboard before it was hidden or made anew, and gets it back.
  std::optional<GUID> leftField_;
  /// The text of one that was made anew, and what was selected there.
  std::optional<std::pair<CXString, gui::TextRange>> leftText_;
  /// Which items the last save has stored, if it was cut short.
  std::unordered_set<tRecordRec> storedItems_;
  bool busy_ = false;

  ZT_ScrollBar* scrollBar_;
  int32_t labelWidth_;
  int32_t firstVisible_ = 0;
  int32_t lastFirstVisible_ = 0;
  int32_t rowsPerPage_ = 0;

  std::function<void()> follow_;
  const gui::PressWatch presses_{*GetPlatformWindow(), [this] {
                                   PrepareForInput();
                                   // Edits that are still there are what the user has chosen to go on with.
                                   return !IsModified();
                                 }};
  gui::Timer loadTimer_{[this] { ContinueLoading(); }};
  struct OutsideChanges {
    RecordChanges items;
    bool categories = false;
  };

  gui::Timer changeTimer_{[this] { FollowChanges(); }};
  bool changesWait_ = false;
  OutsideChanges changes_;
};
