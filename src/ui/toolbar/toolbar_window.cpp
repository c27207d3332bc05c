/*
 * Passes what happens to a floating tool bar window on to the tool bar behind it.
 * HandleWinProcMessage offers each message to the window's callback, then turns activation,
 * closing, dragging and moving into calls on this class or its base. CanDock judges the window's
 * position against the dock window, and ReDock has the tool bar take the floating window down. The
 * tool bar pointer may be null, which counts as docked, so the methods test it before use.
 */
#include "ui/toolbar/toolbar_window.h"

#include "ui/toolbar/toolbar.h"
#include "ui/toolbar/toolbar_button_pane.h"

using gui::MessageCode;

CUI_ToolbarWindow::CUI_ToolbarWindow(ZT_M_Commander* superCommander, const ZT_S_WindowProperty& property,
                                     const CXString& title, CUI_Toolbar* toolbar)
    : ZT_DockingWindow(superCommander, property, title), toolbar_(toolbar) {
  // The tool bar must not be null here, although later methods accept a null one.
  SetBackgroundColor(toolbar->GetBackgroundColor());
}

CUI_ToolbarWindow::~CUI_ToolbarWindow() {
  if (toolbar_) toolbar_->leaveFloatingWindow();
}

void CUI_ToolbarWindow::SetOwnerToolbarParentWindow(gui::Widget* window) {
  // Held weakly, so once the dock window is gone, lock() in CanDock gives null and docking is
  // refused.
  dockWindow_ = window ? window->weak() : std::weak_ptr<gui::Widget>();
}

void CUI_ToolbarWindow::Show() {
  ZT_DockingWindow::Show();
  ActivateTopRegularWindow();
}

void CUI_ToolbarWindow::ShowHideFloatingWindow(bool applicationActive) {
  if (applicationActive) {
    // Only a window that deactivation hid comes back; one that was already hidden stays so. The
    // exchange clears the mark even when there is no tool bar.
    if (std::exchange(hiddenWithApplication_, false) && toolbar_) Show();
  } else if (IsVisible()) {
    hiddenWithApplication_ = true;
    Hide();
  }
}

void CUI_ToolbarWindow::HandleButtonMouseUp(CUI_ToolbarButtonPane* pane) {
  if (toolbar_) toolbar_->OnHandleToolbarCommand(pane->getButton()->command);
}

bool CUI_ToolbarWindow::CanDock() const {
  const auto dock = dockWindow_.lock();
  if (!toolbar_ || !toolbar_->IsDockable() || !dock) return false;
  // Only the vertical distance between the two tops counts. For a tool bar 30 high, 0 to 30 can
  // dock, while -1 and 31 cannot.
  const int32_t below = GetPlatformWindow()->toScreen({}).y - dock->toScreen({}).y;
  return below >= 0 && below <= toolbar_->Height();
}

void CUI_ToolbarWindow::ReDock() {
  if (toolbar_) toolbar_->DestroyToolbarWindow();
}

gui::Result CUI_ToolbarWindow::HandleWinProcMessage(const gui::Message& message) {
  if (const auto answer = CallWindowMessageCallback(message)) return *answer;
  switch (message.code) {
    case MessageCode::kActivateApp:
      ShowHideFloatingWindow(message.value != 0);
      return 0;
    case MessageCode::kActivate:
      // The document window stays the active one.
      return 0;
    case MessageCode::kClose:
      return DoMenuCommand(kCmd_ToggleToolbar);
    case MessageCode::kLeftButtonDown:
      DragFloatWindow(ZT_Point(message.screenPosition) - GetWindowLocation());
      return 0;
    case MessageCode::kMove:
      // The window manager moves the window by its title.
      HandleCommonWinProcMessages(message);
      DockIfArrived();
      return 0;
    default:
      return HandleCommonWinProcMessages(message);
  }
}
