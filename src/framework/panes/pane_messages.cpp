// How a pane turns the messages of its window into the framework's mouse, key and command calls.
// Any of those calls may delete the pane, so code that goes on after one checks the window first.
#include "base/util/scope_guard.h"
#include "framework/commander/commander.h"
#include "framework/commander/focus_text_item.h"
#include "framework/core/idler.h"
#include "framework/events/event.h"
#include "framework/menus/menu_bar.h"
#include "framework/panes/view.h"
#include "framework/text/text_field.h"
#include "platform/gui/color_change.h"
#include "platform/gui/cursor.h"

using gui::MessageCode;

namespace {

// Just inside the pane's top left corner. It is in the pane's coordinates, since DoContextMenu
// turns it into a global position.
constexpr ZT_Point kKeyboardMenuPoint(1, 1);

// On false the callers leave out their own handling of the event. The event travels as an address,
// which is good only for the length of the call.
bool passes(ZT_Pane& pane, ZT_E_ATTACHMENT_EVENT code, const ZT_Event& event) {
  return pane.DoEventAttachments(code, reinterpret_cast<intptr_t>(&event));
}

/// A click gives a self-drawn pane the keyboard. A control that has stayed the target, as it does after a click on a
/// label, needs it back for its caret and its cursor keys.
void returnFocusToTargetIn(const ZT_Window* window) {
  auto* target = dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetSafeCurrentTarget());
  if (!window || !target || !target->HasFocus() || target->GetContainingWindow() != window) return;
  gui::Widget* control = target->GetPlatformWindow();
  if (!control || control->isSelfDrawn()) return;
  control->setFocus();
  // A button press has cleared this in OnMouseMessage. It stays null if the target is no text
  // item.
  gFocusTextItem = dynamic_cast<ZT_M_FocusTextItem*>(target);
}

/// Hands what a control told its parent to the control's own pane.
gui::Result tellSource(const gui::Message& message, gui::Result (ZT_Pane::*handler)(const gui::Message&)) {
  ZT_Pane* source = ZT_Pane::FromWindow(message.source);
  return source ? (source->*handler)(message) : gui::kNotHandled;
}

/// A background that came from the theme changes with it.
void followTheme(ZT_Pane& pane) {
  // Kept because SetBackgroundColor turns the use of the colour on, which would cut off a pane
  // that follows its superview's background.
  const bool used = pane.UseBackgroundColor();
  const gui::Color before = pane.GetBackgroundColor();
  const gui::Color now = gui::backgroundAfterChange(before);
  if (now != before && (used || pane.GetPlatformWindow()->isSelfDrawn())) {
    pane.SetBackgroundColor(now);
    pane.SetUseBackgroundColor(used);
  }
  // Has a Qt control told its text colour again.
  if (const ZT_Ref<ZT_TextTrait> trait = pane.GetTextTrait()) pane.AttachTextTrait(trait.get());
  pane.GetPlatformWindow()->invalidate();
}

/// A wheel that turns sideways names no scroll bar, and scrolls the nearest view that can.
gui::Result passToSuperview(const ZT_Pane& pane, const gui::Message& message) {
  // Goes in through the superview's HandleWinProcMessage, so that its callback sees the message
  // first and a superview that cannot scroll may send it further up.
  return pane.GetSuperview() ? pane.GetSuperview()->HandleWinProcMessage(message) : gui::kNotHandled;
}

void reportMenuSelection(int32_t command) {
  if (const auto callback = ZT_MenuBar::Instance()->GetMenuSelectionTrackingCallback()) callback(command);
}

}  // namespace

ZT_Pane::MessageCallback ZT_Pane::SetWindowMessageCallback(MessageCallback callback) {
  return std::exchange(messageCallback_, std::move(callback));
}

std::optional<gui::Result> ZT_Pane::CallWindowMessageCallback(const gui::Message& message) {
  // A copy, since the callback may replace itself.
  const MessageCallback callback = messageCallback_;
  return callback ? callback(message) : std::nullopt;
}

// The message callback comes first, and an answer from it ends the matter. Superviews hear of keys
// next, and only then is the message routed. Either of the first two steps may delete the pane, so
// a weak pointer to the window is asked before the pane is used again.
gui::Result ZT_Pane::HandleWinProcMessage(const gui::Message& message) {
  if (!window_) return gui::kNotHandled;
  const auto window = window_->weak();
  if (const auto answer = CallWindowMessageCallback(message)) return *answer;
  if (!window.expired()) NotifySuperviewAltKey(message);
  return window.expired() ? 0 : RouteMessage(message);
}

gui::Result ZT_Pane::RouteMessage(const gui::Message& message) {
  switch (message.code) {
    case MessageCode::kPaint:
      return On_WM_PAINT(message);
    case MessageCode::kEraseBackground:
      return On_WM_ERASEBKGND(message);
    case MessageCode::kMouseMove:
    case MessageCode::kLeftButtonDown:
    case MessageCode::kLeftButtonUp:
    case MessageCode::kLeftDoubleClick:
      return OnMouseMessage(message);
    case MessageCode::kMouseWheel:
      return OnWheelMessage(message);
    case MessageCode::kContextMenu:
      return OnContextMenuMessage(message);
    case MessageCode::kKeyDown:
      // A key that types something comes again as a character.
      return keysGoToControl_ || message.isCharacter ? gui::Widget::passOn(message) : OfferKeyToTarget(message);
    case MessageCode::kSysKeyDown:
      // An access key, which Qt's text controls would type.
      return message.key > gui::kKeySpace && message.key < gui::kKeyLeft ? 0 : gui::Widget::passOn(message);
    case MessageCode::kChar:
      return std::exchange(swallowNextCharacter_, false) ? 0 : OfferKeyToTarget(message);
    case MessageCode::kCommand:
      return On_WM_COMMAND(message);
    case MessageCode::kNotify:
      return tellSource(message, &ZT_Pane::On_WM_NOTIFY);
    case MessageCode::kDrawItem:
      return tellSource(message, &ZT_Pane::On_WM_DRAWITEM);
    case MessageCode::kHorizontalScroll:
      return message.source ? tellSource(message, &ZT_Pane::On_HSCROLL) : passToSuperview(*this, message);
    case MessageCode::kVerticalScroll:
      return tellSource(message, &ZT_Pane::On_VSCROLL);
    case MessageCode::kHelp:
      if (ZT_M_Commander* target = ZT_M_Commander::gCurrentTarget) target->DoMenuCommand(kCmd_Help);
      return 0;
    case MessageCode::kMenuSelect:
      reportMenuSelection(message.value);
      return 0;
    case MessageCode::kMouseLeave:
      OnMouseLeftWindow();
      return 0;
    case MessageCode::kColorsChanged:
      followTheme(*this);
      return 0;
    case MessageCode::kTimer: {
      auto* idler = dynamic_cast<ZT_M_Idler*>(this);
      // A disabled or hidden idler gets no time; its timer message counts as not handled.
      return idler && IsEnabled() && IsVisible() ? idler->Handle_WM_TIMER(message) : gui::kNotHandled;
    }
    case MessageCode::kSizing:
      return gui::kNotHandled;
    default:
      return gui::Widget::passOn(message);
  }
}

gui::Result ZT_Pane::On_WM_COMMAND(const gui::Message& message) {
  // With a source the command comes from a control and goes to that control's pane. Without one it
  // is a menu command, which goes to the current target rather than to this pane, and an
  // attachment can stop it.
  if (message.source) return tellSource(message, &ZT_Pane::Handle_WM_COMMAND);
  ZT_M_Commander* target = ZT_M_Commander::gCurrentTarget;
  if (!target || !target->DoEventAttachments(kEvent_MenuCommand, message.value)) return gui::kNotHandled;
  return target->DoMenuCommand(message.value);
}

// ---- Keys

void ZT_Pane::NotifySuperviewAltKey(const gui::Message& message) {
  const bool isPlainKey = message.code == MessageCode::kKeyDown;
  // Plain keys climb only if the pane asks for it; of the other messages, only kSysKeyDown goes
  // on.
  if (isPlainKey ? !NotifiesSuperviewsOfKeys() : message.code != MessageCode::kSysKeyDown) return;
  const auto window = window_->weak();
  for (ZT_View* view = superview_; view; view = view->GetSuperview()) {
    const ZT_E_KEY_NOTICE notice = view->OnAltKeyPressedWnd(message);
    // The view may have deleted this pane, so the check comes before swallowNextCharacter_ is
    // written.
    if (window.expired()) return;
    if (notice == ZT_E_KEY_NOTICE::kIgnored) continue;
    swallowNextCharacter_ = isPlainKey && notice == ZT_E_KEY_NOTICE::kSwallowCharacter;
    return;
  }
}

gui::Result ZT_Pane::OfferKeyToTarget(const gui::Message& message) {
  // After a key that types nothing no character follows, so the flag that NotifySuperviewAltKey
  // set for this same press is used up here. A key that types leaves it for the kChar message.
  if (message.code == MessageCode::kKeyDown && std::exchange(swallowNextCharacter_, false)) return 0;
  gui::Message character = message;
  // The target gets the key as a character event, whether it came as kKeyDown or as kChar.
  character.code = MessageCode::kChar;
  ZT_M_Commander* target = ZT_M_Commander::gCurrentTarget;
  if (target && target->DoKeyDown(message.key, ZT_Event(character))) return 1;
  return gui::Widget::passOn(message);
}

// ---- Mouse

void ZT_Pane::BecomeTargetIfCommander() {
  if (auto* commander = dynamic_cast<ZT_M_Commander*>(this)) ZT_M_Commander::SwitchTarget(commander);
}

void ZT_Pane::RecordClick(const ZT_Event& event, const ZT_Point& point) {
  lastClickTime_ = event.When();
  lastClickPoint_ = point;
  sfLastPaneClicked = this;
}

gui::Result ZT_Pane::OnMouseMessage(const gui::Message& message) {
  const auto window = window_->weak();
  ZT_Event event(message);
  ZT_Point point(message.position);
  ZT_Event::sLastEventLocation = message.position;

  if (message.code == MessageCode::kMouseMove) {
    HandleMouseMove(event, point);
    // The origin is taken off the window position: the mouse at (30, 40) with an origin of (-10,
    // 0) gives (40, 40).
    if (!window.expired()) OnSetCursor(point - origin_);
    return gui::Widget::passOn(message);
  }
  if (message.code == MessageCode::kLeftButtonUp) {
    HandleMouseUp(event);
    return gui::Widget::passOn(message);
  }

  if (message.code == MessageCode::kLeftButtonDown) {
    ZT_TextField_SingleLine::ResetFocusItem(this);
    gFocusTextItem = nullptr;
  }
  if (!window.expired()) BecomeTargetIfCommander();
  // Switching the target may delete the pane, and the next line reads window_.
  if (window.expired()) return 0;
  if (window_->isSelfDrawn()) returnFocusToTargetIn(GetContainingWindow());
  if (message.code == MessageCode::kLeftButtonDown) {
    HandleMouseDown(event, point);
    return 0;
  }
  // A double click also counts as a click, so HandleClickSelf follows. RecordClick comes last, so
  // OnDoubleClick still finds the time and place of the click before.
  OnDoubleClick(event, point, message.keyState);
  if (!window.expired() && passes(*this, kEvent_MouseDown, event)) HandleClickSelf(event, point, message.keyState);
  if (!window.expired()) RecordClick(event, point);
  return 0;
}

void ZT_Pane::HandleMouseDown(ZT_Event& event, ZT_Point& point) {
  PrepareDraw();
  // Recorded before the attachments and the click handler run, since they may delete the pane.
  RecordClick(event, point);
  if (passes(*this, kEvent_MouseDown, event)) HandleClickSelf(event, point, event.GetPlatformMessage().keyState);
}

void ZT_Pane::HandleMouseMove(const ZT_Event& event, ZT_Point& point) {
  if (!passes(*this, kEvent_MouseMove, event)) return;
  ZT_Pane* previous = sfLastPaneWithMouse;
  if (previous == this) return OnMouseOn(point);
  // The attachment may have cleared sfLastPaneWithMouse, and then the previous pane is not called.
  // If the attachments let it pass, going from pane A to pane B gives A its OnMouseOut, then B its
  // OnMouseIn, and B gets OnMouseOn with the next move.
  if (previous && passes(*this, kEvent_MouseOut, event) && sfLastPaneWithMouse) previous->OnMouseOut();
  sfLastPaneWithMouse = this;
  if (passes(*this, kEvent_MouseIn, event)) OnMouseIn();
}

/// The mouse may go where no other pane sees it, which would leave this one in its hot look.
void ZT_Pane::OnMouseLeftWindow() {
  if (sfLastPaneWithMouse != this) return;
  // Cleared first, as OnMouseOut may delete the pane. A later move over the pane then counts as
  // entering it again.
  sfLastPaneWithMouse = nullptr;
  OnMouseOut();
}

void ZT_Pane::OnSetCursor(const ZT_Point&) { gui::showCursor(gui::Cursor::kArrow); }

gui::Result ZT_Pane::OnWheelMessage(const gui::Message& message) {
  ZT_Pane* scrolled = this;
  while (scrolled && !scrolled->WantsWheelScrolling()) scrolled = scrolled->superview_;
  if (!scrolled) return gui::Widget::passOn(message);

  const gui::Message step{.code = MessageCode::kVerticalScroll,
                          .window = message.window,
                          .scroll = message.value > 0 ? gui::ScrollCode::kLineUp : gui::ScrollCode::kLineDown};
  gui::Result answer = 0;
  // Whole notches count and the rest is dropped, but at least one step is made: two and a half
  // notches give 2 steps, half a notch gives 1.
  for (int32_t steps = std::max(std::abs(message.value) / gui::kWheelNotch, 1); steps > 0; --steps) {
    answer = scrolled->HandleWinProcMessage(step);
  }
  return answer;
}

// ---- Context menu

void ZT_Pane::AttachContextMenu(ZT_Menu* menu) { contextMenu_ = menu; }

gui::Result ZT_Pane::OnContextMenuMessage(const gui::Message& message) {
  if (!GetContainingWindow()) return gui::Widget::passOn(message);
  const auto window = window_->weak();
  window_->activateWindow();
  BecomeTargetIfCommander();
  const ZT_Point point = message.fromKeyboard ? kKeyboardMenuPoint : ZT_Point(message.position);
  // The order matters: activating the window or switching the target may have deleted the pane,
  // and then DoContextMenu must not be called. A pane without a menu lets the message pass on.
  if (window.expired() || DoContextMenu(point, message.fromKeyboard)) return 0;
  return gui::Widget::passOn(message);
}

bool ZT_Pane::DoContextMenu(const ZT_Point& point, bool) {
  ZT_Menu* menu = GetContextMenu(point);
  ZT_Window* window = GetContainingWindow();
  if (!menu || !window) return false;

  // Holds for the menu update and the popup call, and gets its old value back on return.
  const ScopedValue menuIsOpen(ZT_M_Commander::gAnyMenuOpened, true);
  ZT_M_Commander::UpdateMenu(menu);
  // PortToGlobal changes its argument, so it works on a copy of the point.
  ZT_Point where = point;
  PortToGlobal(where);
  // In force before the popup call, so that a menu loaded there makes no shortcuts.
  const ScopedValue noShortcuts(ZT_Menu::gCreateAcceleratorsWhileLoading, false);
  menu->DoContextPopup(window, where);
  return true;
}
