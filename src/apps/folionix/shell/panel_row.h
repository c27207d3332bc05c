// The panels of a collection window, side by side. The record view takes up a change of the window's width, and the
// small views lie one above the other in a column at the right. Main thread only.
#pragma once

#include <vector>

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

  void OnSetSize(const ZT_Size& size) override;

 private:
  /// Of all panels but the record view.
  std::vector<int32_t> SideWidths() const;

  /// A narrow window squeezes the side panels; they get their widths back unless the user has changed them since.
  std::vector<int32_t> wantedWidths_;
  std::vector<int32_t> grantedWidths_;
};
