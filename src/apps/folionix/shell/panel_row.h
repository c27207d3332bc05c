// The panels of a collection window, side by side. The record view takes up a change of the window's width, and the
// small views lie one above the other in a column at the right. Main thread only.
#pragma once

#include <map>

#include "ui/views/split_view.h"

class CPanelRow final : public CUI_SplitView {
 public:
  CPanelRow(ZT_View* superview, const ZT_Size& size);

  /// Null while it would be empty.
  CUI_SplitView* FindColumn() const;
  /// The column goes away with its last panel.
  CUI_SplitView& AssureColumn();
  /// Takes the room for a panel that has been added, or hands out that of one that has gone, at the record view.
  void FitRecordView();
  /// Takes the sizes from what `GetLayout` gave, once the row has its own.
  void RestoreSizes(IPack* record);

  void OnSetSize(const ZT_Size& size) override;

 protected:
  /// Not what a narrow window has left of it.
  int32_t SavedWidth(CUI_BaseView& panel) const override;

 private:
  /// Of all panels but the record view.
  using Widths = std::map<CUI_BaseView*, int32_t>;

  Widths SideWidths() const;
  Widths WantedWidths() const;
  void Fit(Widths wanted);

  /// A narrow window or a further panel squeezes the side panels; they get their widths back unless the user has
  /// changed them since.
  Widths wanted_;
  Widths granted_;
};
