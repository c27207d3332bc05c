/*
 * Turns mouse, key and menu input into a button's value, look and broadcasts. A press sets the
 * pushed look and opens the menu if there is one; a release inside the button broadcasts its
 * message. A choice from the menu is stored as the value and then goes through a made-up mouse
 * release, so that it ends like a click. Drawing computes the title and arrow areas afresh before
 * it paints. Target switches, menus and broadcasts may destroy the button, so the input handlers
 * keep a weak reference to its window and test it before they use members again.
 */
#include "framework/controls/button.h"

#include "framework/controls/control_support.h"
#include "framework/events/event.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/menus/menu.h"
#include "framework/windows/window.h"
#include "platform/gui/accessibility.h"

using gui::MessageCode;

namespace {

/// From the button's bottom right corner, inside the margin below.
constexpr ZT_Rect kLargeArrowDown(-13, -6, -5, -1);
// DrawPopupArrow shortens each line by two, so the long side must be twice the short side less one
// to end in a tip: 8 = 2 * (5 - 1) for the large arrows, 4 = 2 * (3 - 1) for the small ones.
constexpr ZT_Rect kLargeArrowRight(-9, -10, -4, -2);
constexpr ZT_Rect kSmallArrowDown(-9, -4, -5, -1);
constexpr ZT_Rect kSmallArrowRight(-7, -6, -4, -2);

// Unhandled keys and commands go to the superview if it is a commander, else to the window around
// it. Without a superview there is no super-commander.
ZT_M_Commander* commanderAbove(ZT_View* superview) {
  if (auto* commander = dynamic_cast<ZT_M_Commander*>(superview)) return commander;
  return superview ? superview->GetContainingWindow() : nullptr;
}

}  // namespace

ZT_Button::ZT_Button(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, int16_t titleJustification,
                     int16_t titleAlignment, int16_t titleInset, int16_t value, int16_t minimum, int16_t maximum)
    : ZT_Control(superview, info, title, value, minimum, maximum),
      ZT_M_Commander(commanderAbove(superview)),
      titleJustification_(titleJustification),
      titleAlignment_(titleAlignment),
      titleInset_(titleInset) {
  CreatePaneChildWindow();
  // The button filters its input itself, and never enables its window again.
  GetPlatformWindow()->setEnabled(true);
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kButton);
  if (!title.isEmpty()) controls::speakLabel(*this, title);
}

ZT_Button::~ZT_Button() = default;

// ---- State

void ZT_Button::SetIsPushed(bool pushed) {
  isPushed_ = pushed;
  DoRefresh();
}

void ZT_Button::SetButtonStyle(ZT_BUTTON_STYLE style) {
  style_ = style;
  DoRefresh();
}

void ZT_Button::SetTitle(const CXString& title) {
  ZT_Control::SetTitle(title);
  if (!title.isEmpty()) controls::speakLabel(*this, title);
  DoRefresh();
}

void ZT_Button::SetControlVal(int16_t value, bool broadcast) {
  // Comes before the base call, which may broadcast; a listener may destroy the button.
  DoRefresh();
  ZT_Control::SetControlVal(value, broadcast);
}

// The refresh comes last because DrawFocusFrame paints according to HasFocus.
void ZT_Button::SetTargetSelf() {
  SetFocus(true);
  GetPlatformWindow()->setFocus();
  DoRefresh();
}

void ZT_Button::StopBeingTargetSelf() {
  SetFocus(false);
  DoRefresh();
}

// ---- Mouse and keys

void ZT_Button::FollowMouse(bool over) {
  // Redraws only when the mouse has really entered or left, and only in the style whose look
  // depends on it.
  if (std::exchange(mouseOver_, over) != over && style_ == kButtonStyle_RollOver) DoRefresh();
}

int16_t ZT_Button::OnMouseDown(ZT_Point& point) {
  const auto window = GetPlatformWindow()->weak();
  const bool inside = GetLocalBounds().Contains(point);
  // Compared before SetIsPushed overwrites the old state, and kept in a local so that the return
  // below needs no member after the button is gone.
  const bool changes = inside != isPushed_;
  SetIsPushed(inside);
  // Switching the target may end an edit elsewhere that removes this button, hence the test of the
  // window before the menu.
  if (inside && takesTarget_) SwitchTarget(this);
  if (!window.expired() && HasPopupMenu()) DoPopupMenuClick(true);
  return changes ? kControlPart_Inside : kControlPart_None;
}

void ZT_Button::OnMouseUp(ZT_Point& point) {
  const auto window = GetPlatformWindow()->weak();
  SetIsPushed(false);
  // A release counts only after a press, and dragging out of the button before letting go cancels
  // the click.
  if (!pressed_ || !GetLocalBounds().Contains(point)) return;
  // A latching button stays on: further clicks set 1 again, and only other code sets it back to 0.
  // The value is broadcast before the message, and its listeners may destroy the button.
  if (style_ == kButtonStyle_Latching) SetControlVal(1, true);
  if (!window.expired() && GetMessage() != 0) Broadcast(kMessageType_Control, GetMessage());
}

void ZT_Button::OnControlClicked(int16_t) { DoPopupMenuClick(true); }

bool ZT_Button::OnKeyMessage(const gui::Message& message) {
  // The arrows move the target to another control even when this button is disabled, since the
  // enabled test comes later.
  if (const auto forwards = controls::arrowPointsForwards(message)) {
    controls::moveTarget(*this, *forwards);
    return true;
  }
  const bool clicks = message.key == gui::kKeyReturn || message.key == gui::kKeySpace;
  // Return and space act on the character message alone; their key-down goes on to ZT_Control, so
  // one stroke does not click twice.
  if (message.code != MessageCode::kChar || !clicks || !IsEnabled()) return false;
  const auto window = GetPlatformWindow()->weak();
  OnControlClicked(kControlPart_None);
  if (!window.expired()) Broadcast(kMessageType_Control, kButtonMessage_KeyPressed);
  return true;
}

// Mouse moves go directly to ZT_Pane, past ZT_Control.
gui::Result ZT_Button::HandleWinProcMessage(const gui::Message& message) {
  switch (message.code) {
    case MessageCode::kKeyDown:
    case MessageCode::kChar:
      return OnKeyMessage(message) ? 0 : ZT_Control::HandleWinProcMessage(message);
    case MessageCode::kMouseMove:
      return ZT_Pane::HandleWinProcMessage(message);
    // Not inside a drawing pass, as for other controls: a click may open a menu or run a dialog.
    case MessageCode::kLeftButtonDown:
    case MessageCode::kLeftDoubleClick:
      return On_WM_LBUTTONDOWN(message);
    case MessageCode::kLeftButtonUp:
      return On_WM_LBUTTONUP(message);
    default:
      return ZT_Control::HandleWinProcMessage(message);
  }
}

// ---- The menu

void ZT_Button::AttachPopupMenu(ZT_Menu* menu, int16_t arrowDown, int16_t largeArrow, bool enableAllItems) {
  popupMenu_ = menu;
  arrowDown_ = arrowDown != 0;
  largeArrow_ = largeArrow == 1;
  CalcPopupArea();
  // A null menu detaches the old one: the loop is skipped and CalcPopupArea has already emptied
  // the arrow area.
  for (int16_t item = 1; menu && enableAllItems && item <= menu->GetNumberItems(); ++item) menu->EnableMenuItem(item);
  DoRefresh();
}

void ZT_Button::DoPopupMenuClick(bool markCurrent) {
  // This reference keeps the menu alive if the button is destroyed while the menu is open, so the
  // mark can still be removed below.
  const ZT_Ref<ZT_Menu> menu = popupMenu_;
  if (!menu) return;
  const auto window = GetPlatformWindow()->weak();
  const auto marked = static_cast<int16_t>(markCurrent ? value_ : 0);
  // The bottom left corner for a menu that opens below, the top right corner for one that opens to
  // the side. It is converted because the popup wants global coordinates.
  ZT_Point anchor = arrowDown_ ? ZT_Point(0, Height()) : ZT_Point(Width(), 0);
  PortToGlobal(anchor);
  menu->SetItemMark(marked, 0, true);
  const int16_t chosen = menu->DoPopup(GetContainingWindow(), anchor);
  menu->SetItemMark(marked, 0, false);
  if (window.expired()) return;

  // The menu has taken the release of the mouse button.
  value_ = chosen;
  // OnMouseUp ignores a release without a press, and a menu opened from the keyboard had none.
  pressed_ = true;
  ReleaseMouse({.code = MessageCode::kLeftButtonUp});
}

gui::Result ZT_Button::On_WM_COMMAND(const gui::Message& message) {
  // Only messages without a source control are taken as menu choices; the command is then
  // translated into the item's number.
  if (message.source || !popupMenu_) return gui::kNotHandled;
  value_ = popupMenu_->GetItemFromCommand(message.value);
  return 0;
}

// ---- Layout and drawing

ZT_Size ZT_Button::GetBestSize() {
  // With a label 50 wide and the large arrow pointing down, the width is 50 + 8 + 12 = 70. The
  // arrow counts 0 until a menu is attached.
  return {controls::labelWidth(*this, GetTitle()) + PopupArrowWidth() + kPadding, kBestHeight};
}

int16_t ZT_Button::GetTitleWidth() {
  return static_cast<int16_t>(std::min(controls::labelWidth(*this, GetTitle()), Width() - 2 * kMargin));
}

void ZT_Button::CalcTitleArea() {
  const ZT_CanvasPrep drawing(this);
  const ZT_Size size(GetTitleWidth(), GetCanvas()->GetCurrentFont().lineHeight());
  // Top left is the default for values not matched below. In a button 80 wide, a title of 50 with
  // an inset of 4 starts at 4 + 3 = 7 on the left, at (80 - 50) / 2 = 15 centred, and at 80 - 4 -
  // 50 - 3 = 23 on the right. Centring ignores the inset.
  ZT_Point corner(kMargin, kMargin);
  if (titleJustification_ == kJustify_Left) corner.SetH(titleInset_ + kMargin);
  if (titleJustification_ == kJustify_Center) corner.SetH((Width() - size.Width()) / 2);
  if (titleJustification_ == kJustify_Right) corner.SetH(Width() - titleInset_ - size.Width() - kMargin);
  if (titleAlignment_ == kAlign_Center) corner.SetV((Height() - size.Height()) / 2);
  if (titleAlignment_ == kAlign_Bottom) corner.SetV(Height() - size.Height() - kMargin);
  titleArea_ = {corner, size};
}

void ZT_Button::CalcPopupArea() {
  const ZT_Rect down = largeArrow_ ? kLargeArrowDown : kSmallArrowDown;
  const ZT_Rect right = largeArrow_ ? kLargeArrowRight : kSmallArrowRight;
  // Moves the corner-relative rectangle into the button. At 80 by 20, the large down arrow goes
  // from (-13, -6, -5, -1) to (67, 11, 75, 16).
  popupArea_ = HasPopupMenu() ? (arrowDown_ ? down : right) + ZT_Point(Width(), Height() - kMargin) : ZT_ZERO_RECT;
}

void ZT_Button::OnDrawSelf(ZT_Region&) {
  // Both areas come first because the title and arrow are drawn from them, and the button's size
  // or title may have changed since the last pass.
  CalcTitleArea();
  CalcPopupArea();
  LooksPushed() ? DoDrawButtonOn() : DoDrawButtonOff();
  DrawTitle();
  DrawPopupArrow();
  DrawFocusFrame();
}

void ZT_Button::DoDrawButtonOn() { ZT_CanvasPrep(this).GetPlatformPort()->drawButton(GetLocalBounds(), true); }
void ZT_Button::DoDrawButtonOff() { ZT_CanvasPrep(this).GetPlatformPort()->drawButton(GetLocalBounds(), false); }

void ZT_Button::DrawTitle() {
  // GetTitleWidth caps the area at the button's width less both margins, so a longer label is the
  // sign that it needs an ellipsis.
  const bool isCut = controls::labelWidth(*this, GetTitle()) > titleArea_.Width();
  controls::drawLabel(*this, titleArea_, GetTitle(), {.singleLine = true, .endEllipsis = isCut});
}

void ZT_Button::DrawPopupArrow() {
  if (!HasPopupMenu()) return;
  const ZT_CanvasPrep drawing(this);
  const gui::Brush ink{controls::textColorOf(*this)};
  const gui::Rect area = popupArea_;
  // Builds the triangle from lines one pixel thick, each starting one further in and ending one
  // earlier. The large arrow has five lines of 9, 7, 5, 3 and 1 pixels, as rows when it points
  // down and as columns when it points right.
  for (int32_t k = 0; k < (arrowDown_ ? area.height() : area.width()); ++k) {
    const gui::Rect row{area.left + k, area.top + k, area.right - k + 1, area.top + k + 1};
    const gui::Rect column{area.left + k, area.top + k, area.left + k + 1, area.bottom - k + 1};
    drawing.GetPlatformPort()->fill(arrowDown_ ? row : column, ink);
  }
}

void ZT_Button::DrawFocusFrame() {
  if (!HasFocus()) return;
  ZT_Rect frame = GetLocalBounds();
  frame.Inset(kMargin, kMargin);
  ZT_CanvasPrep(this).GetPlatformPort()->drawFocusRect(frame);
}
