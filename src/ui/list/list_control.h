// The list box of dialogs: a frame around one list view, which it owns. Main thread only.
#pragma once

#include "ui/list/list_view.h"

class CUI_ListControl : public ZT_View, public ZT_M_Commander, public ZT_M_Broadcaster {
 public:
  /// From the outer edge to the list, on every side.
  static constexpr int16_t kInset = 3;

  CUI_ListControl(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, bool withHeader);
  ~CUI_ListControl() override { DeleteSubPanes(); }

  CUI_Listview* GetListview() const { return list_; }
  void AdaptColorToReadOnly(bool wasReadOnly, bool readOnly);
  /// The list asks these about what is dragged over it.
  virtual bool CanDrop(IDataObject*, const ZT_Point&, uint32_t* /*effect*/) { return false; }
  virtual void Drop(IDataObject*, const ZT_Point&) {}

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void OnSubPaneRemoved(ZT_Pane* pane) override;
  /// Hands the target on to the list.
  void SetTargetSelf() override;

 private:
  CUI_Listview* list_ = nullptr;
};
