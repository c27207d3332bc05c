/*
 * Builds the button's looks from pictures and carries a press through to its message. The
 * constructors and SetImage end with initButton, which picks the frames by the icon's width, so
 * the icon has to be loaded first. Mouse and keys meet in HandleClickSelf, which flips value_
 * silently, lets the pointer or the menu settle the outcome, and then broadcasts. The button may
 * be deleted while a tracker, a menu or a listener runs, so a weak reference to its platform
 * window is checked before its members are touched again.
 */
#include "ui/buttons/image_button.h"

#include "base/error/error.h"
#include "framework/events/event.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "framework/menus/menu.h"
#include "framework/mouse/mouse_tracker.h"
#include "framework/windows/window.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/input.h"

namespace {

constexpr ZT_Size kInitialSize(18, 18);
/// What the frame takes of the width and of the height.
constexpr int16_t kFrameRoom = 3;

// Icons up to 8 wide get class 10, those from 9 to 15 get 18, and those from 16 up get 24. The
// number becomes part of the frame's file name.
int32_t frameClassFor(int32_t iconWidth) {
  if (iconWidth <= 8) return 10;
  return iconWidth < 16 ? 18 : 24;
}

// Only the last dot counts: "a.b.png" becomes "a.bDisabled.png", while a name without a dot gets
// the word at its end.
CXString disabledNameOf(const CXString& name) {
  const int32_t dot = name.lastIndexOf(u'.');
  if (dot == CXString::kNotFound) return name + u"Disabled";
  return name.substring(0, dot) + u"Disabled" + name.substring(dot);
}

}  // namespace

CUI_ImageButton::CUI_ImageButton(ZT_View* superview, const ZT_Point& location, std::unique_ptr<CUI_Image> image)
    : ZT_View(superview, {location, kInitialSize}),
      ZT_M_Commander(superview ? superview->GetContainingWindow() : nullptr) {
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kButton);
  // No disabled variant is looked for here, so the same icon serves both states.
  if (image) disabledImage_ = image_ = *image;
  initButton();
}

CUI_ImageButton::CUI_ImageButton(ZT_View* superview, const ZT_Point& location, const CXString& name,
                                 const osFileSpec* module)
    : ZT_View(superview, {location, kInitialSize}),
      ZT_M_Commander(superview ? superview->GetContainingWindow() : nullptr) {
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kButton);
  CUI_ImageButton::SetImage(name, module);
}

CUI_ImageButton::~CUI_ImageButton() = default;

bool CUI_ImageButton::SetImage(const CXString& name, const osFileSpec* module) {
  const bool loaded = image_.initialize(name, module);
  {
    // Silenced just for the disabled variant, which may be missing; image_ then stands in for it.
    // The result tells of the main icon alone.
    const ErrorSilencer silence;
    if (!loaded || !disabledImage_.initialize(disabledNameOf(name), module)) disabledImage_ = image_;
  }
  initButton();
  DoRefresh();
  return loaded;
}

bool CUI_ImageButton::initButton() {
  const int32_t frameClass = frameClassFor(image_.getSize().Width());
  const auto load = [frameClass](CUI_Image& frame, const CXString& look) {
    return frame.initialize(CXString::formatted(u"W_ImageButton%d_%s.png", frameClass, look), baseLibraryModule());
  };
  const bool loaded = load(onFrame_, u"On") && load(offFrame_, u"Off");
  OnSetSize(onFrame_.getSize());
  return loaded;
}

void CUI_ImageButton::SetValue(bool value, bool broadcast) {
  if (std::exchange(value_, value) == value) return;
  DoRefresh();
  if (broadcast) BroadcastClick();
}

void CUI_ImageButton::BroadcastClick() {
  if (message_ != kSilent) BroadcastMessage(ZT_Message(this, kMessageType_Control, message_));
}

void CUI_ImageButton::AttachPopupMenu(ZT_Menu* menu) { popupMenu_ = menu; }

void CUI_ImageButton::DoPopupMenuClick(bool markLastChoice) {
  // Holds the menu while it is open, so that the mark can be taken off again even if the button
  // has gone by then.
  const ZT_Ref<ZT_Menu> menu = popupMenu_;
  if (!menu) return;
  ZT_Point where(0, Height());
  PortToGlobal(where);
  const auto marked = static_cast<int16_t>(markLastChoice ? popupValue_ : 0);
  const auto alive = GetPlatformWindow()->weak();
  menu->SetItemMark(marked, 0, true);
  const int16_t chosen = menu->DoPopup(GetContainingWindow(), where);
  menu->SetItemMark(marked, 0, false);
  // Zero means that nothing was chosen, which keeps the earlier choice.
  if (chosen != 0 && !alive.expired()) popupValue_ = chosen;
}

void CUI_ImageButton::EnableDisableButton(bool enable) {
  if (enable == IsEnabled()) return;
  if (enable) {
    Enable();
  } else {
    Disable();
  }
}

void CUI_ImageButton::Enable() {
  ZT_View::Enable();
  DoRefresh();
}

void CUI_ImageButton::Disable() {
  ZT_View::Disable();
  DoRefresh();
}

bool CUI_ImageButton::CanBecomeTarget() {
  return IsVisible() && IsEnabled() && (gui::currentKeyState() & gui::kLeftButton) == 0;
}

void CUI_ImageButton::ShowFocus(bool focused) {
  looksFocused_ = focused;
  SetFocus(focused);
  if (focused && GetPlatformWindow()) GetPlatformWindow()->setFocus();
  DoRefresh();
}

bool CUI_ImageButton::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key != gui::kKeySpace && key != gui::kKeyReturn) return ZT_M_Commander::OnKeyDown(key, event);
  const auto alive = GetPlatformWindow()->weak();
  ZT_Event click;
  ZT_Point point;
  pressedByKey_ = true;
  // With pressedByKey_ set no mouse is tracked, so the flipped value stands. A listener may delete
  // the button, hence the check before the flag is reset.
  HandleClickSelf(click, point, 0);
  if (!alive.expired()) pressedByKey_ = false;
  return true;
}

void CUI_ImageButton::OnDrawSelf(ZT_Region&) {
  ZT_Rect bounds = GetContentBounds();
  // Also tells the images on what they are drawn.
  GetCanvas()->SetBackgroundColor(theme::face());
  GetCanvas()->GetPlatformPort()->fill(bounds, {theme::face()});
  (value_ ? onFrame_ : offFrame_).Draw(GetCanvas(), bounds);
  if (value_) bounds.Offset(1, 1);

  const CUI_Image& icon = IsEnabled() ? image_ : disabledImage_;
  // For a 24 by 24 button and a 16 by 16 icon the room is 24 - 3 - 16 = 5, so the icon starts at 1
  // + 5 / 2 = 3, or at 4 while the button is on.
  const ZT_Size room = bounds.GetSize() - ZT_Size(kFrameRoom, kFrameRoom) - icon.getSize();
  icon.DrawAt(GetCanvas(), bounds.GetLeftTop() + ZT_Point(1 + room.Width() / 2, 1 + room.Height() / 2));
  if (looksFocused_) {
    GetCanvas()->GetPlatformPort()->frame(gui::Region(GetContentBounds()), {theme::focusFrame()}, 1);
  }
}

void CUI_ImageButton::HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t) {
  if (!IsEnabled()) return;
  const auto alive = GetPlatformWindow()->weak();
  const bool before = value_;
  // From off, a pointer inside gives true != false, so on; outside gives false != false, so off
  // again. A value equal to `before` after tracking therefore means that the press was abandoned.
  const auto follow = [this, before](ZT_Pane*, const ZT_Point& where, void*) {
    SetValue(GetContentBounds().Contains(where) != before, false);
  };
  SetValue(!before, false);
  if (!pressedByKey_) {
    ZT_MouseTracker tracker(this, follow);
    tracker.TrackMouse(point);
    if (alive.expired()) return;
    follow(this, tracker.GetLastMouseLocation(), nullptr);
  }
  if (value_ == before || message_ == kSilent) return;
  if (popupMenu_) {
    DoPopupMenuClick(true);
    if (alive.expired()) return;
    SetValue(false, false);
  }
  BroadcastClick();
}
