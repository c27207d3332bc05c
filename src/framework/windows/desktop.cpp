#include "framework/windows/desktop.h"

#include <algorithm>

#include "framework/app/application.h"
#include "framework/app/environment.h"
#include "framework/windows/mdi_main_window.h"

namespace {

bool isMdiProgram() { return ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_MDI; }

template <class Predicate>
ZT_Window* frontmost(const ZT_Desktop::WindowList& windows, Predicate counts) {
  ZT_Window* front = nullptr;
  for (ZT_Window* window : windows) {
    if (!window->GetShell() || !window->GetShell()->isVisible() || !counts(*window)) continue;
    if (!front || window->GetFrontOrder() > front->GetFrontOrder()) front = window;
  }
  return front;
}

/// For walks in which a window may open a dialog, during which others come and go.
std::vector<std::weak_ptr<ZT_Window>> snapshotOf(const ZT_Desktop::WindowList& windows) {
  std::vector<std::weak_ptr<ZT_Window>> snapshot;
  for (const ZT_Window* window : windows) snapshot.push_back(window->GetWeakPointer());
  return snapshot;
}

}  // namespace

ZT_Desktop* ZT_Desktop::gInstance = nullptr;

ZT_Desktop::ZT_Desktop() { gInstance = this; }

ZT_Desktop::~ZT_Desktop() { gInstance = nullptr; }

void ZT_Desktop::Init() {
  if (!gInstance) new ZT_Desktop;
}

ZT_Desktop* ZT_Desktop::Instance() {
  Init();
  return gInstance;
}

// ---- The windows

void ZT_Desktop::AddZTWindowMapping(ZT_Window* window, const gui::Widget* handle) {
  windowMap_.emplace(handle, window);
  const ZT_E_WINDOW_LAYER layer = window->GetWindowProperty().layer;
  if (layer == kWindowLayer_Regular) AddRegularWindowToList(window);
  if (layer == kWindowLayer_Floating) AddFloatingWindowToList(window);
  if (layer == kWindowLayer_Modal) AddModalWindowToList(window);
}

ZT_Window* ZT_Desktop::GetZTWinFromPlfrmWin(const gui::Widget* handle) const {
  const auto found = windowMap_.find(handle);
  return found == windowMap_.end() ? nullptr : found->second;
}

void ZT_Desktop::RemoveRegularWindowFromList(ZT_Window* window) {
  if (std::erase(regularList_, window) == 0 || !regularList_.empty()) return;
  if (ZT_Application* application = ZT_Application::Instance()) application->ContinueQuitting();
}

ZT_Window* ZT_Desktop::GetTopRegularWindow() const {
  const bool childrenOnly = isMdiProgram() && ZT_MDIMainWindow::Instance();
  return frontmost(regularList_,
                   [=](const ZT_Window& window) { return !childrenOnly || window.GetShell()->isMdiChild(); });
}

ZT_Window* ZT_Desktop::GetTopRegularFloatWindow() const {
  if (!isMdiProgram()) return nullptr;
  return frontmost(regularList_, [](const ZT_Window& window) { return window.IsRegularFloatWindow(); });
}

// ---- Making and showing

std::unique_ptr<gui::WindowShell> ZT_Desktop::CreatePlatformWindow(ZT_Window* window,
                                                                   const ZT_S_WindowProperty& property,
                                                                   ZT_Window* parent) {
  if (isMdiProgram() && property.layer == kWindowLayer_Regular && property.kind == kWindowKind_Document) {
    if (auto child = CreateMDIChildWindow_Win(window, property)) return child;
  }
  return CreateWindow_Win(window, property, parent);
}

std::unique_ptr<gui::WindowShell> ZT_Desktop::CreateMDIChildWindow_Win(ZT_Window* window,
                                                                       const ZT_S_WindowProperty& property) {
  gui::Widget* client = ZT_MDIMainWindow::GetMDIClientWindow();
  if (!client) return nullptr;
  return gui::WindowShell::makeMdiChild(*window->GetPlatformWindow(), property.GetShellStyle(), *client);
}

std::unique_ptr<gui::WindowShell> ZT_Desktop::CreateWindow_Win(ZT_Window* window, const ZT_S_WindowProperty& property,
                                                               ZT_Window* parent) {
  const ZT_Window* owner = ZT_MDIMainWindow::Instance();
  if (property.IsDialogKind()) {
    if (parent) owner = parent;
    // A dialog that opens from another must not get behind it.
    const ZT_Window* outer = modalScopes_.empty() ? nullptr : modalScopes_.back()->GetWindow();
    if (outer && property.layer == kWindowLayer_Modal) owner = outer;
  }
  return gui::WindowShell::makeTopLevel(*window->GetPlatformWindow(), property.GetShellStyle(),
                                        owner ? owner->GetShell() : nullptr);
}

void ZT_Desktop::ShowZTWindow(ZT_Window* window) {
  if (!window || !window->GetShell()) return;
  window->GetShell()->setVisible(true);
  window->Activate();
}

void ZT_Desktop::HideZTWindow(ZT_Window* window) {
  if (window && window->GetShell()) window->GetShell()->setVisible(false);
}

// ---- All windows at once

bool ZT_Desktop::DoCloseAllWindows(int16_t layers) {
  if ((layers & kWindowLayer_Modal) && ModalWindowOpen()) return false;
  for (const auto& entry : snapshotOf(layers & kWindowLayer_Regular ? regularList_ : WindowList())) {
    ZT_Window* window = entry.lock().get();
    if (window && !window->DoClose() && (entry.expired() || !window->IsCloseInProgress())) return false;
  }
  bool allClosed = true;
  for (const auto& entry : snapshotOf(layers & kWindowLayer_Floating ? floatingList_ : WindowList())) {
    ZT_Window* window = entry.lock().get();
    if (!window || window->DoClose()) {
      RemoveFloatingWindowFromList(window);
    } else {
      allClosed = false;
    }
  }
  return allClosed;
}

void ZT_Desktop::DoHideAllWindows(int16_t layers) { VisitLayers(layers, &ZT_Window::Hide); }

void ZT_Desktop::DoShowAllWindows(int16_t layers) { VisitLayers(layers, &ZT_Window::Show); }

void ZT_Desktop::VisitLayers(int16_t layers, void (ZT_Window::*visit)()) {
  for (const WindowList* list : {&regularList_, &modalList_, &floatingList_}) {
    for (const auto& entry : snapshotOf(*list)) {
      ZT_Window* window = entry.lock().get();
      if (window && (window->GetWindowProperty().layer & layers) && !window->IsCloseInProgress()) (window->*visit)();
    }
  }
}

// ---- Modality and activation

void ZT_Desktop::EnableWindowsForDialog(bool enable) {
  if (enable && !modalScopes_.empty()) return;
  for (ZT_Window* window : regularList_) window->SetInputBlocked(!enable);
  for (ZT_Window* window : floatingList_) window->SetInputBlocked(!enable);
  if (enable) return;
  for (ZT_Window* window : modalList_) window->BringToTop();
}

void ZT_Desktop::ApplyModalScopes() {
  const bool free = modalScopes_.empty();
  EnableWindowsForDialog(free);
  ActivateFloatingWindows(free);
  for (const ZT_ModalScope* scope : modalScopes_) {
    if (ZT_Window* window = scope->GetWindow()) window->SetInputBlocked(scope != modalScopes_.back());
  }
}

void ZT_Desktop::SyncEnableState() {
  if (!std::ranges::all_of(modalList_, &ZT_Window::GetWaitDialogThreadAction)) return;
  for (ZT_Window* window : regularList_) {
    if (window->IsEnabled()) window->SetInputBlocked(false);
  }
}

void ZT_Desktop::SelectModalWindow() {
  ZT_Window* window = modalScopes_.empty() ? nullptr : modalScopes_.back()->GetWindow();
  if (!window || !window->GetShell()) return;
  window->BringToTop();
  window->GetShell()->activate();
}

void ZT_Desktop::ActivateFloatingWindows(bool activate) {
  if (disableFloaters_ || (activate && ModalWindowOpen())) return;
  // The window manager keeps them above their owner and no higher, so there is no topmost band to leave.
  for (const auto& entry : snapshotOf(floatingList_)) {
    ZT_Window* window = entry.lock().get();
    if (!window || window->IsCloseInProgress()) continue;
    if (!hideFloatersOnDeactivate_) {
      if (activate) window->BringToTop();
    } else if (activate) {
      window->Show();
    } else {
      window->Hide();
    }
  }
}

void ZT_Desktop::Activate() {
  if (ZT_Window* front = isMdiProgram() ? nullptr : GetTopRegularWindow()) front->Activate();
}

void ZT_Desktop::Deactivate() {
  if (ZT_Window* front = isMdiProgram() ? nullptr : GetTopRegularWindow()) front->Deactivate();
}

ZT_ModalScope::ZT_ModalScope(ZT_Window* window) {
  if (window) window_ = window->GetWeakPointer();
  ZT_Desktop* desktop = ZT_Desktop::Instance();
  desktop->modalScopes_.push_back(this);
  desktop->ApplyModalScopes();
}

ZT_ModalScope::~ZT_ModalScope() {
  ZT_Desktop* desktop = ZT_Desktop::Instance();
  std::erase(desktop->modalScopes_, this);
  desktop->ApplyModalScopes();
}
