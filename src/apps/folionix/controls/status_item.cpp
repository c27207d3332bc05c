/*
 * Draws a one-line text on a strip and lines up small controls from its right end. AddEntry adds
 * up the width they take, and drawing ends the text before them.
 */
#include "apps/folionix/controls/status_item.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/port.h"

namespace {

constexpr int32_t kTextMargin = 8;
constexpr int32_t kEntryGap = 2;

}  // namespace

CStatusItem::CStatusItem(ZT_View* superview, const ZT_S_PaneInfo& info) : ZT_View(superview, info) {
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kText);
}

void CStatusItem::SetText(const CXString& text) {
  if (std::exchange(text_, text) == text) return;
  // The text is only painted, so assistive programs learn it from here.
  gui::setAccessibleName(*GetPlatformWindow(), text);
  DoRefresh();
}

void CStatusItem::AddEntry(ZT_Pane* pane) {
  // Added first, so the sum is the distance from the right edge. In a strip 300 wide, a pane of 20
  // lands at 278 and a following one of 30 at 246.
  entriesWidth_ += pane->Width() + kEntryGap;
  // The extra 1 centers the pane in the space below the top line.
  pane->SetLocation({Width() - entriesWidth_, (Height() + 1 - pane->Height()) / 2}, true);
  pane->SetBindings({.top = true, .right = true});
}

void CStatusItem::OnDrawSelf(ZT_Region&) {
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  // Restores the port's font and colors afterwards.
  const gui::PortStateGuard state(port);
  port.fill(gui::Rect{0, 0, Width(), Height()}, {theme::face()});
  port.fill(gui::Rect{0, 0, Width(), 1}, {theme::line()});
  port.state().font = gui::Font();
  port.state().textColor = theme::text();
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.drawText({kTextMargin, 1, Width() - entriesWidth_ - kTextMargin, Height()}, text_.view(),
                {.singleLine = true, .centerVertically = true, .endEllipsis = true});
}
