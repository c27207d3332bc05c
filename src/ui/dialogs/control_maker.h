// Makes the controls for a dialog's laid-out items. Main thread only.
#pragma once

#include "ui/dialogs/dialog.h"
#include "ui/dialogs/dialog_layout.h"

class ZT_TabGroup;

namespace dialogs {

/// What takes the keys for an item's control, or null.
ZT_M_Commander* keyboardTargetOf(const tDialogItemRec& item);

class ControlMaker {
 public:
  using RadioGroups = std::vector<std::unique_ptr<ZT_RadioButtonGroup>>;

  /// The dialog has its window. Picture buttons look into `pictureModule`, everything else into `module`.
  ControlMaker(CUI_Dialog& dialog, const osFileSpec& module, const osFileSpec& pictureModule, RadioGroups& radioGroups);

  /// For the items of the window, or of one page of a tabbed view.
  void CreateDialogItems(Items items, ZT_TabbedView* view = nullptr, int32_t page = tDialogItemRec::kNoPage);

  /// Tells screen readers which label belongs to which field, and which title to which choice. For all items at once.
  static void NameControls(Items items);

 private:
  using Item = tDialogItemRec;

  ZT_Pane* MakeControl(Item& item, Items subItems);
  ZT_Pane* MakeButton(const Item& item);
  ZT_Pane* MakeEdit(const Item& item);
  ZT_Pane* MakePopup(const Item& item, Items entries);
  ZT_Pane* MakeList(const Item& item, Items columns);
  ZT_Pane* MakeIcon(const Item& item);
  ZT_Pane* MakeGroupBox(const Item& item);
  void MakeTabs(ZT_TabbedView& view, Items tabs);
  void Prepare(const Item& item, ZT_Pane& pane);
  template <class Control>
  Control* Numbered(const Item& item, Control* control);
  ZT_View* ParentOf(const Item& item) const;

  CUI_Dialog& dialog_;
  const osFileSpec& module_;
  const osFileSpec& pictureModule_;
  RadioGroups& radioGroups_;
  /// Nested radio groups, the current one last.
  std::vector<ZT_RadioButtonGroup*> openGroups_;
  ZT_TabGroup* tabOrder_;  ///< Belongs to the window.
};

}  // namespace dialogs
