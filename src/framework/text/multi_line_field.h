// A scrolling text of many lines. Typing goes straight to the control, without filter, undo commands or broadcasts;
// only Escape and Tab are the framework's. Main thread only.
#pragma once

#include "framework/messages/listener.h"
#include "framework/text/text_field.h"

class ZT_TextField_MultiLine : public ZT_TextField_SingleLine, public ZT_M_Listener {
 public:
  /// Lines are wrapped unless there is a horizontal scroll bar.
  ZT_TextField_MultiLine(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                         bool horizontalScrollBar = false, bool verticalScrollBar = true, bool hasBorder = true,
                         int16_t borderMargin = 0, bool broadcastSelection = false);

  int16_t GetNumberLines() const { return static_cast<int16_t>(GetLineCount()); }
  /// How many lines the field shows; 0 when nobody has said.
  void SetInfoItemNumberOfLines(int32_t lines) { visibleLines_ = lines; }
  /// Shows the vertical scroll bar exactly when the text has more lines than that.
  void AdaptEditFieldScrollbar();
  void ScrollToTop() { SetSelection(0, 0); }

  void AddCharacter(uint16_t code, int32_t keyData = 0) override;
  void SetFocus(bool focus) override { MoveFocus(focus); }
  CXString TextToPaste() const override { return gui::clipboardText(); }
  bool WantsWheelScrolling() override { return GetLineCount() > visibleLines_; }
  ZT_Size GetMinSize() override { return {20, 20}; }
  ZT_Size GetBestSize() override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  void ListenForMessage(ZT_Message&) override {}

 protected:
  bool IgnoreKey(uint16_t code) override { return code == gui::kKeyEscape; }
  bool IsFieldExitKey(uint16_t code) override { return code == gui::kKeyTab; }
  void SetTargetSelf() override;

 private:
  int32_t visibleLines_ = 0;
};
