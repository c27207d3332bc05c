// Shows and edits the fields of the records or categories that are selected in a collection window: a header above the
// contents. It follows the selection and carries out the commands; a CInfoSubView, CInfoPane or CInfoWindow holds it.
// Main thread only.
#pragma once

#include "apps/folionix/info/info_contents.h"

class CInfoHeader;
class CTreeView;

class CInfoView final : public ZT_View, public ZT_M_Commander, public ZT_M_Listener {
 public:
  enum class WithoutSelection { kNothing, kFirstItem };

  /// It shows nothing until it is told to.
  CInfoView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, CCollectionWindow& window,
            LayoutKind kind, const CXString& viewSetName, int32_t labelWidth);
  ~CInfoView() override;

  /// All that serve the window, in its panels and in windows of their own.
  static std::vector<CInfoView*> ViewsOf(const CCollectionWindow& window);
  /// Those of all windows that hold unsaved edits.
  static std::vector<CInfoView*> EditedViews();

  CInfoContents& GetContents() const { return *contents_; }
  const ShownItems& GetShownItems() const { return contents_->GetShownItems(); }
  /// Empty for a window without its category pane.
  static std::vector<tRecordRec> SelectionOf(const CCollectionWindow& window, LayoutKind kind);

  /// Without items it shows the first record or category there is.
  void ShowRecords(std::vector<tRecordRec> items);
  /// Without `force`, only if the user's preferences want it. Unsaved edits that the user keeps stay shown, and their
  /// items are selected again.
  void SyncToSelection(bool force, WithoutSelection otherwise = WithoutSelection::kNothing);

  const CXString& GetViewSetName() const { return viewSetName_; }
  /// False when the user keeps unsaved edits, or they cannot be saved.
  bool SwitchViewSet(const CXString& name);

  CXString BuildTitle() const;

  /// Nothing for a command that is not the view's.
  std::optional<bool> CanDo(int32_t command) const;
  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  void ListenForMessage(ZT_Message& message) override;

 private:
  void SetTargetSelf() override { SwitchTarget(contents_); }
  void SelectShownItems();
  bool IsInOwnWindow() const;
  /// Null for a window without its category pane.
  CTreeView* Tree() const;

  // info_view_commands.cpp
  void Do(int32_t command);
  /// The row that an edit or picture command is for, if any.
  CInfoItem* RowFor(int32_t command) const;
  int32_t CountItems() const;
  std::optional<tRecordRec> ItemAt(int32_t position) const;
  std::optional<int32_t> PositionOf(const tRecordRec& item) const;
  /// Nothing where the command leads nowhere.
  std::optional<int32_t> GoToPosition(int32_t command) const;
  std::optional<tRecordRec> FindItem(int32_t command) const;
  void GoTo(int32_t command);

  CCollectionWindow& window_;
  CInfoHeader* header_;
  CInfoContents* contents_;
  CXString viewSetName_;
  /// What was selected when the user last kept unsaved edits.
  std::optional<std::vector<tRecordRec>> keptSelection_;
};
