// The strip at the foot of a panel: a text, and small controls at its right end. Main thread only.
#pragma once

#include "apps/folionix/controls/text_room.h"
#include "framework/panes/view.h"

class CStatusItem : public ZT_View {
 public:
  static int16_t UsualHeight() { return roomForText(22); }

  CStatusItem(ZT_View* superview, const ZT_S_PaneInfo& info);
  ~CStatusItem() override { DeleteSubPanes(); }

  const CXString& GetText() const { return text_; }
  void SetText(const CXString& text);
  /// Puts one of its sub-panes to the left of the entries that are there.
  void AddEntry(ZT_Pane* pane);

 protected:
  void OnDrawSelf(ZT_Region& region) override;

 private:
  CXString text_;
  int32_t entriesWidth_ = 0;
};
