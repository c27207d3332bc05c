// The life of a window: making, showing, activating, commands and closing.
#include "framework/windows/window.h"

#include <unordered_set>

#include "base/thread/thread_action.h"
#include "base/util/scope_guard.h"
#include "framework/app/application.h"
#include "framework/controls/control.h"
#include "framework/controls/default_button.h"
#include "framework/events/main_loop.h"
#include "framework/menus/menu_bar.h"
#include "framework/windows/desktop.h"
#include "framework/windows/tab_group.h"
#include "framework/windows/window_menu_manager.h"
#include "platform/gui/system_colors.h"

namespace {

constexpr int16_t kLargestEdge = 32000;

std::unordered_set<ZT_Window*>& liveWindows() {
  static auto* const windows = new std::unordered_set<ZT_Window*>;
  return *windows;
}

uint64_t nextFrontOrder() {
  static uint64_t order = 0;
  return ++order;
}

ZT_S_WindowProperty propertyFor(const ZT_Point& location, const ZT_Size& size) {
  ZT_S_WindowProperty property;
  property.location = location;
  property.size = size;
  return property;
}

class CDoCloseLaterAction final : public CThreadAction {
 public:
  explicit CDoCloseLaterAction(std::weak_ptr<ZT_Window> window) : window_(std::move(window)) {}

  bool run() override {
    // Its owner may have deleted the window meanwhile.
    if (ZT_Window* window = window_.lock().get()) window->DoCloseLaterAction();
    return true;
  }

 private:
  std::weak_ptr<ZT_Window> window_;
};

}  // namespace

bool ZT_Window::gCalledFromDestructor = false;

ZT_Window::ZT_Window(ZT_M_Commander* superCommander, const ZT_S_WindowProperty& property, const CXString& title,
                     bool createNow, ZT_Window* parent)
    : ZT_View(ZT_ZERO_POINT, property.size), ZT_M_Commander(superCommander), property_(property) {
  Init(title, createNow, parent);
}

ZT_Window::ZT_Window(ZT_M_Commander* superCommander, const ZT_Point& location, const ZT_Size& size,
                     const CXString& title, bool createNow, ZT_Window* parent)
    : ZT_Window(superCommander, propertyFor(location, size), title, createNow, parent) {}

ZT_Window::ZT_Window() : ZT_Window(GetDefaultCommander(), ZT_S_WindowProperty(), CXString(), false) {}

void ZT_Window::Init(const CXString& title, bool createNow, ZT_Window* parent) {
  liveWindows().insert(this);
  activeState_ = kTriState_Off;
  savableLocation_ = property_.location;
  property_.maxSize.Set(std::min(property_.maxSize.Width(), kLargestEdge),
                        std::min(property_.maxSize.Height(), kLargestEdge));
  SetBindings(kZT_BindAllEdges);
  SetPaneID(property_.paneID);
  const bool modal = property_.layer == kWindowLayer_Modal;
  SetBackgroundColor(gui::systemColor(modal ? gui::SystemColor::kButtonFace : gui::SystemColor::kWindow));
  latentTarget_ = this;
  if (!createNow) return;

  CreatePlatformWindow(property_, title, parent);
  ZT_WindowMenuMgr* windowMenu = ZT_WindowMenuMgr::Instance();
  if (windowMenu && property_.layer == kWindowLayer_Regular) windowMenu->AddDocumentWindow(this);
  if (property_.initialState != gui::WindowState::kNormal) SetWindowState(property_.initialState);
  if (property_.initiallyVisible) Show();
}

void ZT_Window::CreatePlatformWindow(const ZT_S_WindowProperty& property, const CXString& title, ZT_Window* parent) {
  framework::connectMainLoop();
  ZT_Desktop* desktop = ZT_Desktop::Instance();
  CreatePaneChildWindow(nullptr, ZT_ZERO_POINT, size_);
  AdoptShell(desktop->CreatePlatformWindow(this, property, parent), title);
  desktop->AddZTWindowMapping(this, GetPlatformWindow());
  if (property.positioning > kPositioning_None) desktop->PosWindow(this, property.positioning);
}

void ZT_Window::AdoptShell(std::unique_ptr<gui::WindowShell> shell, const CXString& title) {
  shell_ = std::move(shell);
  frontOrder_ = nextFrontOrder();
  shell_->setTitle(title.view());
  shell_->setContentLimits(property_.minSize, property_.maxSize);
  shell_->setContentSize(size_);
  shell_->move(savableLocation_);
}

ZT_Window::~ZT_Window() {
  closing_ = true;
  beingDestroyed_ = true;
  latentTarget_ = nullptr;
  self_.reset();
  {
    const ScopedValue inDestructor(gCalledFromDestructor, true);
    ClearLastPrepareDrawPane();
    ZT_View::Hide();
    HandOverTarget();
    DeleteSubPanes();
  }
  LeaveDesktop();
  delete tabGroup_;
  liveWindows().erase(this);
}

void ZT_Window::HandOverTarget() {
  ZT_M_Commander* superCommander = GetSafeSuperCommander();
  const ZT_Desktop* desktop = ZT_Desktop::PeekInstance();
  // A window that finishes closing behind a dialog must not take the keys away from it.
  const bool behindDialog = desktop && desktop->ModalWindowOpen() && property_.layer != kWindowLayer_Modal;
  if (behindDialog && !HoldsCurrentTarget()) return;

  if (superCommander == gTopCommander) {
    ZT_Window* front = desktop ? desktop->GetTopRegularWindow() : nullptr;
    SwitchTarget(front && !front->closing_ ? front : superCommander);
  } else if (clearTargetOnDestroy_) {
    gCurrentTarget = nullptr;
  } else {
    SwitchTarget(superCommander);
  }
}

void ZT_Window::LeaveDesktop() {
  ZT_WindowMenuMgr* windowMenu = ZT_WindowMenuMgr::Instance();
  if (windowMenu && !notInWindowMenu_) windowMenu->RemoveDocumentWindow(this);
  if (ZT_Desktop* desktop = ZT_Desktop::PeekInstance()) {
    desktop->RemoveRegularWindowFromList(this);
    desktop->RemoveModalWindowFromList(this);
    desktop->RemoveFloatingWindowFromList(this);
    desktop->RemoveZTWindowMapping(GetPlatformWindow());
  }
  shell_.reset();
}

ZT_Window* ZT_Window::GetParentWindow() const { return parentWindow_.lock().get(); }

void ZT_Window::SetParentWindow(ZT_Window* parent) { parentWindow_ = parent ? parent->self_ : nullptr; }

// ---- Title

std::string ZT_Window::GetTitle() const { return GetTitle_Unicode().toUtf8(); }

CXString ZT_Window::GetTitle_Unicode() const { return shell_ ? CXString(shell_->title()) : CXString(); }

void ZT_Window::SetTitle(const std::string& title) {
  if (shell_) shell_->setTitle(CXString(title).view());
}

void ZT_Window::SetTitle_Unicode(const CXString& title) {
  if (shell_ && !closing_) shell_->setTitle(title.view());
}

// ---- Showing and activating

void ZT_Window::Show() {
  visibleState_ = kTriState_On;
  ZT_View::Show();
  ZT_Desktop::Instance()->ShowZTWindow(this);
  ShowSelf();
  BringToTop();
}

void ZT_Window::Hide() {
  ZT_View::Hide();
  Deactivate();
}

void ZT_Window::ShowSelf() {
  visibleState_ = kTriState_On;
  if (shell_) shell_->setVisible(true);
}

void ZT_Window::HideSelf() {
  if (shell_) shell_->setVisible(false);
}

bool ZT_Window::IsVisible() const { return !gCalledFromDestructor && shell_ && shell_->isVisible(); }

void ZT_Window::Select() {
  if (!shell_) return;
  const ZT_Window* front = ZT_Desktop::Instance()->GetTopRegularWindow();
  // The frame shows all of its children maximized, or none. Windows beside it have a state of their own.
  const bool followMaximized =
      front && front->IsWindowMaximized() && front->shell_->isMdiChild() && shell_->isMdiChild() && property_.zoomable;
  if (!IsVisible()) Show();
  if (followMaximized) {
    SetWindowState(gui::WindowState::kMaximized);
  } else if (IsWindowMinimized()) {
    SetWindowState(gui::WindowState::kNormal);
  }
  BringToTop();
  shell_->activate();
  Activate();
}

void ZT_Window::BringToTop() {
  frontOrder_ = nextFrontOrder();
  if (shell_) shell_->raise();
}

void ZT_Window::Suspend() {
  if (property_.hideOnSuspend) {
    Hide();
  } else if (IsActive()) {
    Deactivate();
  }
}

void ZT_Window::Resume() {
  if (property_.hideOnSuspend) Show();
}

void ZT_Window::Activate() {
  if (closing_ || (IsActive() && !IsRegularFloatWindow())) return;
  activeState_ = kTriState_On;
  frontOrder_ = nextFrontOrder();
  if (shell_ && !shell_->isActive() && !IsInputBlocked()) shell_->activate();
  ZT_View::Activate();
  if (!IsInputBlocked()) RestoreTarget();
  if (gCurrentTarget) UpdateMenus();
}

void ZT_Window::RestoreTarget() {
  SwitchTarget(latentTarget_ ? latentTarget_ : this);
  // Some controls don't take the keyboard while the mouse is pressed, or have been disabled meanwhile.
  if (!HoldsCurrentTarget()) SwitchTarget(this);
}

void ZT_Window::Deactivate() {
  if (!latentTarget_) latentTarget_ = this;
  if (HoldsCurrentTarget()) SwitchTarget(GetSuperCommander());
  ZT_View::Deactivate();
}

bool ZT_Window::HoldsCurrentTarget() const {
  auto* pane = dynamic_cast<ZT_Pane*>(GetSafeCurrentTarget());
  return pane && pane->GetContainingWindow() == this;
}

void ZT_Window::ActivateTopRegularWindow() {
  if (ZT_Window* front = ZT_Desktop::Instance()->GetTopRegularWindow()) front->Activate();
}

gui::WindowState ZT_Window::GetWindowState() const { return shell_ ? shell_->state() : gui::WindowState::kNormal; }

void ZT_Window::SetWindowState(gui::WindowState state) {
  if (shell_) shell_->setState(state);
}

void ZT_Window::SetInputBlocked(bool blocked) {
  if (shell_) shell_->setInputBlocked(blocked);
}

bool ZT_Window::IsInputBlocked() const { return shell_ && shell_->isInputBlocked(); }

bool ZT_Window::IsRegularFloatWindow() const {
  return property_.kind == kWindowKind_Palette && property_.layer == kWindowLayer_Regular;
}

// ---- Target and commands

void ZT_Window::SetTargetSelf() {
  if (closing_) return;
  if (latentTarget_) {
    SwitchTarget(latentTarget_);
  } else if (tabGroup_) {
    tabGroup_->SwitchToFirstTarget();
  }
}

void ZT_Window::ForgetLatentTarget(const ZT_M_Commander* commander) {
  for (ZT_Window* window : liveWindows()) {
    if (window->latentTarget_ == commander) window->latentTarget_ = nullptr;
  }
}

void ZT_Window::AttachTabGroup(ZT_TabGroup* group) {
  tabGroup_ = group;
  if (group) group->SetWindow(this);
}

int16_t ZT_Window::DoMenuCommand(int32_t command) {
  if (command != kCmd_Close) return ZT_M_Commander::DoMenuCommand(command);
  DoClose();
  if (ZT_Application* application = ZT_Application::Instance()) {
    UpdateMenus();
    application->UpdateToolbarStatus();
  }
  return kCommandHandled;
}

void ZT_Window::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (command != kCmd_Close) {
    ZT_M_Commander::UpdateMenuStatus(command, enabler);
  } else if (property_.hasCloseBox || property_.layer != kWindowLayer_Modal) {
    ZT_MenuBar::Instance()->EnableMenuCommand(kCmd_Close);
  }
}

bool ZT_Window::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (IsEnabled() && !event.IsCtrlKeyDown()) {
    if (OfferKeyToButtons(key)) return true;
    if (key == gui::kKeyTab && tabGroup_) return tabGroup_->OnTabKey(key, event);
  }
  return ZT_M_Commander::OnKeyDown(key, event);
}

/// The two buttons are the process's, and may be those of a window that the user is not working in.
bool ZT_Window::OfferKeyToButtons(uint16_t key) {
  const auto own = [this](ZT_Control* button) {
    return button && button->GetContainingWindow() == this ? button : nullptr;
  };
  if (key == gui::kKeySpace || key == gui::kKeyReturn) {
    ZT_Control* const button = own(ZT_DefaultButton::GetButton());
    return button && button->HandleDefaultKey();
  }
  ZT_Control* const button = key == gui::kKeyEscape ? own(ZT_DefaultButton::GetCancelButton()) : nullptr;
  return button && button->HandleCancelKey();
}

// ---- Closing

bool ZT_Window::DoClose() {
  if (closing_ && CThreadAction::isDispatchEventRunning()) return false;
  if (!OKToCloseWindow()) return false;
  if (std::exchange(closeInProgress_, true)) return true;
  const bool filledFrame = IsWindowMaximized() && shell_->isMdiChild() && IsVisible();
  Hide();
  // Only one child of the frame is maximized at a time, so the next one has lost that state to this one.
  ZT_Window* next = filledFrame ? ZT_Desktop::Instance()->GetTopRegularWindow() : nullptr;
  if (next && next->property_.zoomable && !next->IsWindowMinimized()) {
    next->Select();
    next->SetWindowState(gui::WindowState::kMaximized);
  }
  CleanupWindowContent();
  return true;
}

void ZT_Window::CleanupWindowContentFinished() { framework::postAction(std::make_unique<CDoCloseLaterAction>(self_)); }

void ZT_Window::DoCloseLaterAction() {
  {
    const std::scoped_lock guard(lock_);
    closeAwaitsRelease_ = refCount_ > 0;
    if (closeAwaitsRelease_) return;
  }
  closing_ = true;
  ZT_Desktop::Instance()->RemoveRegularWindowFromList(this);
  // Taken first, since the super-commander may delete a window that does not delete itself.
  const bool deleteNow = deleteOnClose_;
  ZT_M_Commander* superCommander = GetSafeSuperCommander();
  if (superCommander && superCommander->AllowSubcommanderRemoval(this) && deleteNow) delete this;
}

int32_t ZT_Window::AddRef() {
  const std::scoped_lock guard(lock_);
  return ++refCount_;
}

int32_t ZT_Window::Release() {
  const std::scoped_lock guard(lock_);
  // Posted under the lock, which the action needs before it can delete the window.
  if (--refCount_ <= 0 && std::exchange(closeAwaitsRelease_, false)) CleanupWindowContentFinished();
  return refCount_;
}
