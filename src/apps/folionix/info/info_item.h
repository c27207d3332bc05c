// One row of an information view: a field's name, and the editor of its value in all the shown items. There is a
// subclass for each kind of editor (see item_kinds.h). An edit lives in the row alone until it is saved, so giving it
// up leaves no trace. A row belongs to its contents. Main thread only.
#pragma once

#include <map>
#include <set>

#include "apps/folionix/info/shown_items.h"
#include "apps/folionix/records/view_fields.h"
#include "framework/commander/commander.h"
#include "framework/messages/listener.h"
#include "framework/panes/view.h"

class CInfoContents;
class CPrefsFieldDef;
namespace gui {
class Port;
}

/// Where an entered text goes when the shown items hold different ones.
enum class SaveMode { kBefore = 0, kAfter = 1, kReplace = 2 };

struct SaveRequest {
  SaveMode mode = SaveMode::kReplace;
  /// A save that was cut short has already been to this item.
  bool repeated = false;
  /// Others have changed the item's text since it was loaded, and keep theirs.
  bool besideOthers = false;
};

class CInfoItem : public ZT_View, public ZT_M_Commander, public ZT_M_Listener {
 public:
  static CInfoItem* Create(CInfoContents& contents, const tViewFieldInfo& field);
  ~CInfoItem() override { DeleteSubPanes(); }

  const tViewFieldInfo& GetField() const { return field_; }
  /// Null in a row that has only its label.
  ZT_Pane* GetEditor() const { return editor_; }
  bool IsReadOnly() const { return readOnly_; }
  bool IsMandatory() const { return mandatory_; }
  bool ValuesDiffer() const { return stored_.differs; }
  /// Whether any of the shown items has one, as far as they have been compared.
  bool HasValue() const {
    const CommonValue& seen = stored_.partial ? gathered_ : stored_;
    return seen.differs || seen.value;
  }

  // ---- Loading, in this order

  /// Looks the field up in the shown items' catalogs, and forgets what has been gathered.
  void BeginLoading();
  /// False once further items can make no difference.
  bool Gather(const ShownItem& item);
  /// Whether `Gather` takes an item that has only the values of the rows' own UIDs, as after `BeginLoading`.
  bool IsReadByValue() const;
  /// `readOnly` is what the user's rights to the shown items say.
  void RefreshAccess(bool readOnly);
  /// Whether what has been gathered is what was last loaded. Who edits before all has been loaded has not seen more.
  bool HoldsLoadedValue() const { return stored_.partial || gathered_ == stored_; }
  bool IsPartlyCompared() const { return stored_.partial; }
  /// Whether it may go on showing what has been loaded for the shown items, though they can't be read now.
  bool KeepsLoadedValue() const { return StaysWhileCompared() && (stored_.items > 0 || stored_.partial); }
  /// For an edit that began before all items had been compared: if none of them has a value, it replaces nothing. One
  /// that they have in common still counts as different, since the user hasn't seen it.
  void TakeEmptyValue() {
    if (!gathered_.differs && !gathered_.value) stored_ = gathered_;
  }
  /// Shows what has been gathered, in place of any edit. Unless that is `complete`, the items count as different, or
  /// what has been loaded for the same ones before stays.
  void LoadValue(bool complete);
  /// To be called when other items are shown.
  virtual void ForgetValue() { stored_ = {}; }

  // ---- Editing and saving

  virtual bool IsModified() const { return false; }
  /// Shows the stored value again.
  virtual void RevertDisplay() {}
  virtual bool IsEmpty() const { return false; }
  /// Whether its entry can be put before or after what the items hold.
  virtual bool JoinsTexts() const { return false; }
  /// Where the entry goes, if that is known without asking.
  virtual std::optional<SaveMode> OwnSaveMode() const { return std::nullopt; }
  /// What the user has answered for the save that follows.
  void ChooseSaveMode(SaveMode mode) { chosenMode_ = mode; }
  SaveMode GetSaveMode() const { return OwnSaveMode().value_or(chosenMode_); }
  bool AllHaveField() const;
  /// Whether the edit leaves no item a value, and may also come from taking back a slip: the row cannot show different
  /// values again.
  virtual bool ClearsAll() const { return false; }
  /// Asks before such an edit clears different values. Unless the user agrees, they stay.
  void ConfirmClearingAll();
  /// Asks the user about an entry that is no value of the field. False keeps it for correction.
  virtual bool CheckValue() { return true; }
  /// Whether somebody has deleted the field, so that an edit has nowhere to go.
  bool HasLostField() const;
  /// Whether the catalogs of some items lack the field, so that an edit passes these over.
  bool PassesOverSome() const { return uids_.size() < Items().catalogs().size(); }
  /// What others have entered in the item since it was loaded, if the edit would replace it and the user has not
  /// decided about that. `isInPassing` leaves out what he has been told of before.
  std::optional<CXString> FindOthersEntry(const ShownItem& item, bool isInPassing);
  /// The user's decision about what was found last, wherever it stands: the edit replaces it, or goes only to the other
  /// items.
  void ReplaceOthersEntry() { replaceable_.push_back(othersEntry_); }
  void LeaveOthersEntry() { left_.push_back(othersEntry_); }
  bool LeavesEntryOf(const ShownItem& item) const;
  /// Writes the edit to one of the shown items. An item whose catalog lacks the field is passed over. Storing the item
  /// then fails with `SaveError::kChangedByOthers` if others have changed the field since the item was fetched.
  bool SaveValue(const ShownItem& item, SaveRequest request);
  /// To be called after the edit has been written to all the items.
  void FinishSaving() {
    OnSaved(GetSaveMode());
    ForgetDecisions();
  }
  /// Gives up what has nowhere to go, since others have deleted it.
  virtual void DropDeletedParts() {}
  /// Whether a template's entry is for this field.
  bool IsFilledBy(const CPrefsFieldDef& entry) const;
  /// Takes the entry's value, if it is.
  void ApplyTemplate(const CPrefsFieldDef& entry);

  /// Cut, copy, paste, clear, and what can be done to a picture.
  virtual bool CanDo(int32_t /*command*/) const { return false; }
  virtual void Do(int32_t /*command*/) {}
  virtual bool IsPlaying() const { return false; }

  // ---- Place, focus and print

  void LayoutControls(int32_t top, int32_t width, int32_t labelWidth);
  bool IsTargetInside() const;
  /// What Tab stops at in the row, from left to right. The row itself stands for its editor.
  virtual std::vector<ZT_M_Commander*> GetTabStops() { return {this}; }
  bool CanBecomeTarget() override;

  int32_t PrintHeight(int32_t width) const;
  void PrintItem(gui::Port& port, const gui::Rect& area) const;
  /// What the editor shows. Pictures and the like have no text.
  virtual CXString PrintText() const { return {}; }

  void ListenForMessage(ZT_Message&) override {}
  bool DoContextMenu(const ZT_Point&, bool) override { return true; }

 protected:
  /// What the shown items have in common.
  struct CommonValue {
    bool operator==(const CommonValue&) const = default;

    size_t items = 0;
    /// That of the first item.
    std::optional<FieldValue> value{};
    bool differs = false;
    /// Of lists: the IDs that every item holds, and those that any holds.
    std::set<int32_t> inAll{};
    std::set<int32_t> inSome{};
    /// Not all items have been seen, so any ID may be in some.
    bool partial = false;
  };

  CInfoItem(CInfoContents& contents, const tViewFieldInfo& field);

  const ShownItems& Items() const;
  /// The field's UID in that catalog.
  std::optional<GUID> GetItemFieldUID(const ShownCatalog& catalog) const;
  /// For the field's number of lines.
  int32_t TextEditorHeight() const;
  int32_t OneLineEditorHeight() const;
  /// A place for a new control; LayoutControls gives it its real one.
  ZT_S_PaneInfo FirstPlace(int32_t height) const;
  /// The row becomes the editor's super-commander, and gives it the field's font.
  void SetEditor(ZT_Pane* editor, int32_t height);

  virtual void OnBeginLoading() {}
  virtual void OnSaved(SaveMode) { ForgetValue(); }
  /// Whether others' entries stay in some items, so that these hold different values after a save.
  bool LeavesSome() const { return !left_.empty(); }
  /// For a row that cannot show what several items hold. What it gives them all is easily meant for one, and theirs
  /// would be lost.
  bool ConfirmReplacingAll();
  /// Whether a value that may be outdated does no harm until the new one is known.
  virtual bool StaysWhileCompared() const { return false; }
  virtual std::optional<FieldValue> Read(const ShownItem& item, const GUID& uid) const;
  /// Whether what has been gathered is final.
  virtual bool IsSettled(const CommonValue& gathered) const { return gathered.differs; }
  virtual bool Write(const ShownItem&, const GUID& /*uid*/, const SaveRequest&) { return true; }
  /// Whether `Write` changes only a part of the value, and leaves what others have changed in it.
  virtual bool MergesEdits() const { return false; }
  virtual CXString DescribeValue(const FieldValue& value) const;
  /// Whether the edit comes to the same, so that nothing is lost by it.
  virtual bool IsAsEdited(const std::optional<FieldValue>& value) const;
  virtual void TakeTemplateValue(const CPrefsFieldDef&) {}
  /// Whether some of the items would lose something to the edit.
  virtual bool ReplacesOtherValues() const;
  virtual void ShowAccess();
  virtual void PlaceEditor(const ZT_Rect& area);

  virtual int32_t PrintValueHeight(int32_t width) const;
  virtual void PrintValue(gui::Port& port, const gui::Rect& area) const;

  void OnDrawSelf(ZT_Region& region) override;
  void SetTargetSelf() override;
  void OnSubPaneRemoved(ZT_Pane* pane) override {
    if (pane == editor_) editor_ = nullptr;
  }

  CInfoContents& contents_;
  const tViewFieldInfo field_;
  /// As last loaded: the reference for what counts as an edit.
  CommonValue stored_;

 private:
  void ForgetDecisions();

  ZT_Pane* editor_ = nullptr;
  /// By catalog ID; a catalog that lacks the field is missing.
  std::map<int32_t, GUID> uids_;
  CommonValue gathered_;
  /// What others have entered: the last one found, those that the user has been told of, those that may go, and those
  /// that stay. What a save that was cut short has stored itself may go, too.
  std::optional<FieldValue> othersEntry_;
  std::vector<std::optional<FieldValue>> toldEntries_;
  std::vector<std::optional<FieldValue>> replaceable_;
  std::vector<std::optional<FieldValue>> left_;
  SaveMode chosenMode_ = SaveMode::kReplace;
  int32_t labelWidth_ = 0;
  bool fieldReadOnly_ = true;
  bool readOnly_ = true;
  bool mandatory_ = false;
};

namespace info {

/// Shows or hides a pane, also while its window is not yet on screen.
void setShown(ZT_Pane& pane, bool shown);

/// What takes its value with a click leaves the keyboard where it is meanwhile, so that the arrows go on to the next
/// record in place of the next value.
bool isClicking();

}  // namespace info
