/*
 * Takes a message from the event loop and gives it to its window unless it is a key that is used
 * up on the way. Such a key may be kept until an operation ends, act on the MDI children, or
 * become a menu command, tried in that order. In the helpers true means that the key is used up
 * and must not be delivered as well.
 */
#include "framework/events/event_dispatcher.h"

#include "framework/app/environment.h"
#include "framework/app/event_pump.h"
#include "framework/commander/commander.h"
#include "framework/core/idler.h"
#include "framework/menus/menu_bar.h"
#include "framework/windows/desktop.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/kept_input.h"

namespace {

/// Ctrl+F4 closes the frame's current child; Ctrl+F6 and Ctrl+Tab go to the next one, with Shift to the previous.
bool translateMdiKey(const gui::Message& key) {
  const ZT_MDIMainWindow* frame = ZT_MDIMainWindow::Instance();
  // Shift is masked out before the comparison, so Ctrl and Ctrl+Shift pass, but Ctrl+Alt does not.
  if (!frame || !frame->GetShell()->isActive() || (key.keyState & ~gui::kShift) != gui::kControl) return false;
  ZT_Window* child = frame->GetActiveChild();
  if (!child || child->IsInputBlocked()) return false;
  if (key.value == gui::kVirtualF4) {
    // During an operation the child gets no kClose. The key goes to keepForLater instead, whose
    // answer decides whether it counts as used up.
    if (isInOperation()) return gui::keepForLater(key, isInOperation);
    child->GetPlatformWindow()->send({.code = gui::MessageCode::kClose});
    return true;
  }
  if (key.value != gui::kVirtualF6 && key.value != gui::kVirtualTab) return false;
  gui::activateNextMdiChild(*ZT_MDIMainWindow::GetMDIClientWindow(), (key.keyState & gui::kShift) != 0);
  return true;
}

bool translateAccelerator(const gui::Message& key) {
  gui::Widget* owner = ZT_Environment::GetMenubarPlatformWindow();
  const auto command = gui::findAccelerator(ZT_MenuBar::Instance()->GetAcceleratorTable(), key);
  // A key that is no accelerator goes on to its window as ordinary input.
  if (!owner || !command) return false;
  // The key of a disabled item is used up without effect, but an operation may be what has disabled it.
  owner->send({.code = gui::MessageCode::kInitMenu});
  // Read only after kInitMenu has been sent, so that whatever the owner changes in response
  // already counts.
  if (!ZT_MenuBar::Instance()->IsCommandDisabled(*command)) {
    owner->send({.code = gui::MessageCode::kCommand, .value = *command});
  } else if (isInOperation()) {
    gui::keepForLater(key, isInOperation);
  }
  return true;
}

/// Whether a dialog has got the keyboard that only shows how far an operation has come.
bool isForWindowBehind(const gui::Message& key) {
  // The target need not be a pane; the cast then gives null and the key is treated normally.
  auto* const target = dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetSafeCurrentTarget());
  ZT_Window* const window = target ? target->GetContainingWindow() : nullptr;
  return window && window->GetShell() && gui::isForWindowBehind(key, window->GetShell()->native());
}

bool translateKey(const gui::Message& message) {
  if (message.code != gui::MessageCode::kKeyDown && message.code != gui::MessageCode::kSysKeyDown) return false;
  // Must come before the accelerators, which would otherwise act on a key meant for the window
  // behind.
  if (isInOperation() && isForWindowBehind(message)) return gui::keepForLater(message, isInOperation);
  const ZT_E_MENU_BAR_STYLE style = ZT_Environment::GetMenuBarStyle();
  if (style == kMenuBarStyle_OwnerWindow) return false;
  // The MDI keys come first and so win over a menu accelerator with the same key.
  return (style == kMenuBarStyle_MDI && translateMdiKey(message)) || translateAccelerator(message);
}

}  // namespace

ZT_M_EventDispatcher* ZT_M_EventDispatcher::gCurrentEventHandler = nullptr;

ZT_M_EventDispatcher::ZT_M_EventDispatcher() { gCurrentEventHandler = this; }

ZT_M_EventDispatcher::~ZT_M_EventDispatcher() { gCurrentEventHandler = nullptr; }

void ZT_M_EventDispatcher::DoIdleTimeEvents(ZT_Event& event) {
  if (event.Message() != gui::MessageCode::kPaint) ZT_M_Idler::HandleIdlers(event);
}

void ZT_M_EventDispatcher::DispatchEvent_Win(ZT_Event& event) {
  gui::Message message;
  // Also records the position in sLastEventLocation, even when the key is used up below.
  event.ZTEventToWinMSG(message);
  if (!translateKey(message)) gui::deliverInput(message);
}

void ZT_M_EventDispatcher::HandleResumeEvent() { ZT_Desktop::Init(); }

void ZT_M_EventDispatcher::HandleSuspendEvent() {
  ZT_MenuBar::Init();
  ZT_Desktop::Init();
}

void ZT_M_EventDispatcher::UpdateMenus() {
  if (ZT_M_Commander::GetCurrentTarget()) ZT_M_Commander::UpdateMenus();
}
