/*
 * Routes the keys and wheel of a many-line text between the control and the single-line base
 * class. Ordinary typing is passed on to the control once there is room for it, and the rest goes
 * to the base class. The line count compared with visibleLines_ decides about both the wheel and
 * the vertical bar.
 */
#include "framework/text/multi_line_field.h"

ZT_TextField_MultiLine::ZT_TextField_MultiLine(ZT_View* superview, ZT_M_Commander* superCommander,
                                               const ZT_S_PaneInfo& info, bool horizontalScrollBar,
                                               bool verticalScrollBar, bool hasBorder, int16_t borderMargin,
                                               bool broadcastSelection)
    : ZT_TextField_SingleLine(superview, superCommander, info,
                              {.multiLine = true,
                               .border = hasBorder,
                               .margin = borderMargin,
                               .horizontalScrollBar = horizontalScrollBar,
                               .verticalScrollBar = verticalScrollBar},
                              broadcastSelection, true) {}

void ZT_TextField_MultiLine::AdaptEditFieldScrollbar() {
  // With 0 lines given there is nothing to compare with, so the bar stays as it is.
  if (visibleLines_ != 0) Editor().showVerticalScrollBar(WantsWheelScrolling());
}

void ZT_TextField_MultiLine::AddCharacter(uint16_t code, int32_t keyData) {
  if (code != gui::kKeyReturn) return ZT_TextField_SingleLine::AddCharacter(code, keyData);
  // A line break is stored as a single \r and counts as one character against the limit.
  if (!IsReadOnly() && HasRoomForCharacter()) InsertText_Unicode(u"\r");
}

ZT_Size ZT_TextField_MultiLine::GetBestSize() {
  const int32_t focusFrame = HasFocus() ? 5 : 0;
  // Capped because the number of lines could take the height beyond 16 bits.
  return {Width() + focusFrame, std::min(GetLineCount() * GetLineHeight() + focusFrame, int32_t{INT16_MAX})};
}

void ZT_TextField_MultiLine::SetTargetSelf() {
  StartIdling();
  if (IsCurrentTarget() && WantsFocusOnTargetSwitch()) SetFocus(true);
}

gui::Result ZT_TextField_MultiLine::HandleWinProcMessage(const gui::Message& message) {
  if (message.code == gui::MessageCode::kMouseWheel && WantsWheelScrolling()) return gui::Widget::passOn(message);
  const bool isTyping = message.code == gui::MessageCode::kChar && !IgnoreKey(message.key) &&
                        !IsFieldExitKey(message.key) && !gui::editActionOf(message);
  if (!isTyping) return ZT_TextField_SingleLine::HandleWinProcMessage(message);
  const bool addsText = message.key >= gui::kKeySpace || message.key == gui::kKeyReturn;
  // Control characters such as backspace add nothing and pass even when the text is full. A
  // character without room ends here with 0, after HasRoomForCharacter has called OnTextToLarge.
  return !addsText || HasRoomForCharacter() ? gui::Widget::passOn(message) : 0;
}
