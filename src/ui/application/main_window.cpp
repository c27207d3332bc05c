/*
 * Handles the messages of the main window and of its client area, and fits the bars around that
 * area. A message first updates the window's own state, such as the flags for resizing and open
 * menus, then goes to the application's hook and last to the framework. A timer sends the window a
 * message every half second, which drives the application's idle work. `IsMenuOpen` and
 * `PostOpenDocuments` are made for calls from other threads; the rest belongs to the main thread.
 */
#include "ui/application/main_window.h"

#include <atomic>

#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "framework/menus/menu_bar.h"
#include "framework/tooltips/tool_tips_manager.h"
#include "ui/application/application.h"
#include "ui/application/status_bar.h"
#include "ui/menus/menu.h"
#include "ui/toolbar/toolbar.h"

using gui::MessageCode;

namespace {

constexpr int32_t kTickTimer = 1000;
constexpr std::chrono::milliseconds kTickPeriod{500};

// Atomic, because the main thread sets it while other threads ask through `IsMenuOpen`.
std::atomic<bool> menuOpen = false;

// A bar that has not been made counts as hidden.
bool isShown(const ZT_Pane* bar) { return bar && bar->GetVisibleState() != kTriState_Off; }

}  // namespace

CUI_MDIMainWindow::CUI_MDIMainWindow(ZT_M_Commander* superCommander, const ZT_Point& location, const ZT_Size& size,
                                     const CXString& title, CUI_Application* application)
    : ZT_MDIMainWindow(superCommander, location, size, title),
      application_(application),
      previousSize_(GetSize()),
      ticks_([this] { GetPlatformWindow()->send({.code = MessageCode::kTimer, .value = kTickTimer}); }) {
  // The window is passed along because `MakeMainWindow` registers it only after this constructor
  // has returned.
  application_->SetInitialMainframeWindowPlacement(this);
  ticks_.start(kTickPeriod);
  g_hStartupMutex = {};
}

CUI_MDIMainWindow::~CUI_MDIMainWindow() {
  // Comes first, since a tick sends a message to the window that is being taken down.
  ticks_.stop();
  m_bMainframeResizing = m_bMainframeGettingSmaller = m_bMainframeGettingSmallerX = false;
  // It outlives the window, and would stay true if the window went while a menu was open.
  menuOpen = false;
}

// False on the main thread even while a menu is open.
bool CUI_MDIMainWindow::IsMenuOpen() { return menuOpen && !isMainThread(); }

bool CUI_MDIMainWindow::PostOpenDocuments(int32_t key) {
  return postToMainThread([key] {
    // Looked up when the call is carried out, not when it is posted: the application may have gone
    // by then, and the key is dropped.
    if (CUI_Application* application = CUI_Application::Instance()) application->DoOpenDocumentsViaIPC(key);
  });
}

// ---- The bars

void CUI_MDIMainWindow::SetBars(CUI_Toolbar* toolbar, CUI_Statusbar* statusbar) {
  // Only notes the bars, which stay the caller's. `AdaptMDIClientWinToMainframe` must follow to
  // make room for them.
  toolbar_ = toolbar;
  statusbar_ = statusbar;
}

bool CUI_MDIMainWindow::HasDockedToolbar() const { return isShown(toolbar_) && toolbar_->IsDocked(); }

// A bar that is hidden, missing or, for the toolbar, not docked has height 0, so the client area
// gets its space.
void CUI_MDIMainWindow::GetEffectiveBarHeights(int32_t* toolbar, int32_t* statusbar) const {
  *toolbar = HasDockedToolbar() ? toolbar_->Height() : 0;
  *statusbar = isShown(statusbar_) ? statusbar_->Height() : 0;
}

void CUI_MDIMainWindow::AdaptMDIClientWinToMainframe() {
  m_bAdaptedMDIClientWinToMainframe = true;
  int32_t top = 0;
  int32_t bottom = 0;
  GetEffectiveBarHeights(&top, &bottom);
  SetClientInsets(static_cast<int16_t>(top), static_cast<int16_t>(bottom));
  // Told even while hidden, unlike the toolbar, which is stretched only when docked so that a
  // floating one keeps its width.
  if (statusbar_) statusbar_->FollowFrame(GetSize());
  if (HasDockedToolbar()) toolbar_->SetSize({GetSize().Width(), toolbar_->Height()});
}

// ---- Messages

gui::Result CUI_MDIMainWindow::HandleMDIFrameWinProcMessage(const gui::Message& message) {
  // Cases that break go on to the application and the framework. Only the maximizing that is taken
  // back ends here.
  switch (message.code) {
    case MessageCode::kSize:
      // Minimizing is passed over so that `previousSize_` keeps the size from before, and
      // restoring that size counts as no change.
      if (!IsWindowMinimized()) OnFrameSized();
      break;
    case MessageCode::kColorsChanged:
      OnColorsChanged();
      break;
    case MessageCode::kStateChange:
      // The window manager does not ask beforehand, so maximizing is taken back.
      if (!IsWindowMaximized() || !application_->IsPaletteMode()) break;
      // Must precede the command, whose handler should find a normal window. A state change that
      // this causes passes by, as the window is not maximized then.
      SetWindowState(gui::WindowState::kNormal);
      DoMenuCommand(kCmd_LeavePaletteMode);
      return 0;
    case MessageCode::kTimer:
      application_->OnIdle();
      if (auto* toolTips = ZT_ToolTipsManager::Instance()) toolTips->DestroyToolTipIfMouseOutOfArea();
      break;
    case MessageCode::kMenuPopup:
      OnMenuPopup(message.menu);
      break;
    case MessageCode::kEnterMenuLoop:
      menuOpen = true;
      break;
    case MessageCode::kExitMenuLoop:
      // Set by `OnMenuPopup`, and cleared when the whole menu loop ends, not when that one menu
      // closes.
      gAdministrationMenuOpened = false;
      menuOpen = false;
      break;
    case MessageCode::kSizing:
      // Holds from the first step of a drag until `kExitSizeMove`; a change of size by the program
      // alone does not set it.
      m_bMainframeResizing = true;
      break;
    case MessageCode::kExitSizeMove:
      m_bForceNextDrawTreeView = m_bForceNextDrawListView = true;
      m_bMainframeResizing = false;
      break;
    default:
      break;
  }
  application_->HandleMDIFrameWinProcMessage(message);
  return ZT_MDIMainWindow::HandleMDIFrameWinProcMessage(message);
}

gui::Result CUI_MDIMainWindow::HandleMDIClientWinProcMessage(const gui::Message& message) {
  if (message.code == MessageCode::kMove || message.code == MessageCode::kSize) {
    // When the top or left border is dragged, everything moves and must be drawn anew.
    const gui::Point corner = GetMDIClientWindow()->toScreen({});
    // The exchange stands first so that the corner is stored even when no drag is going on.
    // Otherwise the next drag would compare with an old position.
    if (std::exchange(clientPosition_, corner) != corner && m_bMainframeResizing) {
      m_bMainframeGettingSmaller = m_bMainframeGettingSmallerX = false;
    }
  }
  return ZT_MDIMainWindow::HandleMDIClientWinProcMessage(message);
}

void CUI_MDIMainWindow::OnFrameSized() {
  const ZT_Size size(GetShell()->contentSize());
  const ZT_Size change = size - std::exchange(previousSize_, size);
  // No change counts as smaller too. From 800 x 600 to 700 x 600 both flags become true; to 700 x
  // 650 only the one for the width does.
  m_bMainframeGettingSmallerX = change.Width() <= 0;
  m_bMainframeGettingSmaller = m_bMainframeGettingSmallerX && change.Height() <= 0;
  if (m_bAdaptedMDIClientWinToMainframe) AdaptMDIClientWinToMainframe();
}

void CUI_MDIMainWindow::OnColorsChanged() {
  // Colors may change before `SetBars` has been called.
  if (!toolbar_) return;
  // The status is updated after loading so that it reaches the new buttons, and the toolbar is
  // shown after both.
  toolbar_->LoadButtons();
  application_->UpdateToolbarStatus();
  toolbar_->SuperviewShow();
  ClearLastPrepareDrawPane();
}

void CUI_MDIMainWindow::OnMenuPopup(const gui::Menu* handle) {
  const ZT_Ref menu(ZT_MenuBar::Instance()->GetMenuFromPlatformHandle(handle));
  // The menu bar does not know this handle, so there is nothing to prepare.
  if (!menu) return;
  if (auto* own = dynamic_cast<CUI_ZTMenu*>(menu.get())) own->doMenuOpenedCallback();
  if (menu->GetMenuID() != kAdministrationMenuID) return;
  // Set before the update, so that `UpdateMenus` can already tell that this menu is opening.
  gAdministrationMenuOpened = true;
  UpdateMenus();
}
