/*
 * Keeps at most one help tip, from the wait before it until it leaves the screen. ShowToolTip
 * makes a window object whose timer starts at once; when the delay runs out, the desktop shows the
 * tip if the mouse is then over the pane. Destroying the object takes the tip down. The pane is
 * reached through a weak link to its platform window, so a tip may outlast its pane.
 */
#include "framework/tooltips/tool_tips_manager.h"

#include "framework/panes/pane.h"
#include "framework/tooltips/tool_tip_attachment.h"
#include "platform/gui/help_tip.h"
#include "platform/gui/input.h"

namespace {
constexpr std::chrono::seconds kTrackingDelay(1);
}

ZT_ToolTipsWindow::ZT_ToolTipsWindow(ZT_Pane& pane, const ZT_Point& where, CXString text, bool track)
    : text_(std::move(text)), where_(where), owner_(pane.GetPlatformWindow()->weak()), delay_([this] {
        if (IsMouseOverPane()) ShowAt(gui::mouseScreenPosition());
      }) {
  // Started in the body, when all the members that the callback uses have been built.
  delay_.startOnce(track ? kTrackingDelay : gui::helpTipDelay());
}

ZT_ToolTipsWindow::~ZT_ToolTipsWindow() {
  if (shown_) gui::hideHelpTip();
}

ZT_Pane* ZT_ToolTipsWindow::GetOwnerPane() const { return ZT_Pane::FromWindow(owner_.lock().get()); }

bool ZT_ToolTipsWindow::IsMouseOverPane() const {
  const ZT_Pane* pane = GetOwnerPane();
  if (!pane || !pane->IsVisible()) return false;
  ZT_Point mouse(gui::mouseScreenPosition());
  pane->GlobalToPort(mouse);
  return pane->GetVisibleBounds().Contains(mouse);
}

// A tip whose delay ran out with the mouse elsewhere was not shown and counts as over, as does one
// that has since left the screen. ShowToolTip can then start afresh for the same pane.
bool ZT_ToolTipsWindow::IsOver() const { return !delay_.isRunning() && !(shown_ && gui::isHelpTipShown()); }

void ZT_ToolTipsWindow::Show() { ShowAt(where_); }

void ZT_ToolTipsWindow::ShowAt(gui::Point where) {
  delay_.stop();
  if (owner_.expired()) return;
  gui::showHelpTip(*owner_.lock(), where, text_.trimmed());
  shown_ = true;
}

// ---- The manager

ZT_ToolTipsManager* ZT_ToolTipsManager::gInstance = nullptr;

ZT_ToolTipsManager::ZT_ToolTipsManager() {
  gInstance = this;
  ZT_Pane::SetToolTipFactory(&ZT_ToolTipAttachment::MakeFor);
}

ZT_ToolTipsManager::~ZT_ToolTipsManager() {
  // A later manager may have taken over gInstance, and its factory must stay.
  if (gInstance != this) return;
  gInstance = nullptr;
  ZT_Pane::SetToolTipFactory(nullptr);
}

ZT_ToolTipsWindow* ZT_ToolTipsManager::GetToolTipsWindow() const {
  return currentWindow_ && currentWindow_->GetOwnerPane() ? currentWindow_.get() : nullptr;
}

void ZT_ToolTipsManager::ShowToolTip(const CXString& text, const ZT_Point& where, uint32_t, ZT_Pane* pane, bool track) {
  if (!pane || !pane->GetPlatformWindow()) return;
  if (currentWindow_ && currentWindow_->GetOwnerPane() == pane && !currentWindow_->IsOver()) return;
  HideToolTip();
  currentWindow_ = std::make_unique<ZT_ToolTipsWindow>(*pane, where, text, track);
}

void ZT_ToolTipsManager::ShowTip() {
  if (currentWindow_) currentWindow_->Show();
}

void ZT_ToolTipsManager::DestroyToolTipIfMouseOutOfArea() {
  if (!currentWindow_ || currentWindow_->IsMouseOverPane()) return;
  // Has to come before HideToolTip, which destroys the object that names the pane.
  if (ZT_Pane::GetLastPaneWithMouse() == currentWindow_->GetOwnerPane()) ZT_Pane::ClearLastPaneWithMouse();
  HideToolTip();
}
