// How a window turns the messages of its widget and its frame into framework actions.
#include "base/util/scope_guard.h"
#include "framework/app/environment.h"
#include "framework/documents/doc_application.h"
#include "framework/files/file_spec.h"
#include "framework/menus/menu_messages.h"
#include "framework/windows/desktop.h"
#include "framework/windows/window.h"

using gui::MessageCode;

gui::Result ZT_Window::handleMessage(const gui::Message& message) {
  if (beingDestroyed_ || !shell_) return gui::kNotHandled;
  // A loop inside the handler must not finish closing the window under it.
  AddRef();
  // Runs on every return below. The weak pointer lets it skip the release if the window is already
  // gone.
  const ScopeGuard release([weak = GetWeakPointer()] {
    if (const auto window = weak.lock()) window->Release();
  });
  // Tested first, so a dialog keeps its own handling in an MDI program too. Floating windows go to
  // HandleWinProcMessage whatever the menu bar style.
  if (property_.IsDialogKind()) return HandleDialogWinProcMessage(message);
  const bool inMdiProgram = ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_MDI;
  if (inMdiProgram && property_.layer != kWindowLayer_Floating) return HandleMDIChildWinProcMessage(message);
  return HandleWinProcMessage(message);
}

gui::Result ZT_Window::HandleWinProcMessage(const gui::Message& message) {
  // The callback comes before the switch, and an answer from it ends the handling.
  if (const auto result = CallWindowMessageCallback(message)) return *result;
  ZT_Desktop* desktop = ZT_Desktop::Instance();
  switch (message.code) {
    case MessageCode::kActivate:
      // The document window stays active while the user works in a palette.
      if (property_.layer != kWindowLayer_Floating) OnActivatedByUser();
      return 0;
    case MessageCode::kActivateApp:
      // Palettes are left as they are while a modal window is open.
      if (property_.layer != kWindowLayer_Floating && !desktop->ModalWindowOpen()) {
        desktop->ActivateFloatingWindows(message.value != 0);
      }
      return 0;
    default:
      return HandleCommonWinProcMessages(message);
  }
}

gui::Result ZT_Window::HandleMDIChildWinProcMessage(const gui::Message& message) {
  if (const auto result = CallWindowMessageCallback(message)) return *result;
  switch (message.code) {
    case MessageCode::kActivate:
      OnActivatedByUser();
      return 0;
    case MessageCode::kDeactivate:
      // A top-level window stays active until another of its kind is activated.
      if (shell_->isMdiChild()) Deactivate();
      return 0;
    default:
      return HandleCommonWinProcMessages(message);
  }
}

gui::Result ZT_Window::HandleDialogWinProcMessage(const gui::Message& message) {
  if (message.code == MessageCode::kActivate && IsVisible()) {
    shell_->takeFocus();
    // A dialog behind a modal window must not become active; the modal window is brought forward
    // instead.
    if (IsInputBlocked()) {
      ZT_Desktop::Instance()->SelectModalWindow();
    } else {
      DlgActivate();
    }
  }
  if (message.code == MessageCode::kDeactivate) DlgDeactivate();
  // Comes after the activation steps, so unlike in the other two handlers a callback cannot hold
  // those back.
  if (const auto result = CallWindowMessageCallback(message)) return *result;
  // Answered here, so the common handler's quit command and its check for an open modal window do
  // not apply to dialogs.
  if (message.code == MessageCode::kClose) return DoMenuCommand(kCmd_Close);
  return HandleCommonWinProcMessages(message);
}

gui::Result ZT_Window::HandleCommonWinProcMessages(const gui::Message& message) {
  switch (message.code) {
    case MessageCode::kSetFocus:
      if (!closing_ && !IsInputBlocked()) SwitchTarget(latentTarget_);
      return 0;
    case MessageCode::kMove:
      // The place of a minimized window is not recorded, so savableLocation_ keeps the last
      // ordinary one.
      if (shell_ && !IsWindowMinimized()) savableLocation_ = GetStructureBounds().GetLeftTop();
      return 0;
    case MessageCode::kSize:
      OnSizeMessage();
      return 0;
    case MessageCode::kEnterSizeMove:
      liveResizing_ = GetDragFullWindows();
      return 0;
    case MessageCode::kSizing:
      return On_WM_SIZING(message);
    case MessageCode::kExitSizeMove:
      OnExitSizeMove();
      return 0;
    case MessageCode::kClose:
      // Checked before the modal rule below: in this style closing the window means quitting, even
      // while a modal window is open.
      if (ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_OwnerWindow) return DoMenuCommand(kCmd_Quit);
      if (ZT_Desktop::Instance()->ModalWindowOpen() && property_.layer != kWindowLayer_Modal) return 0;
      return DoMenuCommand(kCmd_Close);
    case MessageCode::kDropFiles:
      return On_WM_DROPFILES(message);
    case MessageCode::kVerticalScroll:
      if (message.source || !shell_->canScroll()) return RouteMessage(message);
      shell_->scroll(message.scroll == gui::ScrollCode::kLineDown);
      return 0;
    default:
      if (framework::handleMenuMessage(message, framework::MenuUpdates::kForEachMenu)) return 0;
      return RouteMessage(message);
  }
}

void ZT_Window::OnActivatedByUser() {
  if (!IsVisible()) return;
  ZT_Desktop* desktop = ZT_Desktop::Instance();
  if (IsInputBlocked()) return desktop->SelectModalWindow();
  if (property_.layer == kWindowLayer_Regular) {
    // Loops over a copy, so that a change to the desktop's list during Deactivate cannot upset the
    // iteration.
    for (ZT_Window* other : std::vector(desktop->GetRegularLayerList())) {
      // Only windows of the same sort compete. Activating a regular floating window leaves the
      // active document window active, and the reverse.
      const bool rival = other != this && other->IsRegularFloatWindow() == IsRegularFloatWindow();
      if (rival && other->IsActive()) other->Deactivate();
    }
  }
  BringToTop();
  Activate();
  shell_->takeFocus();
}

void ZT_Window::OnSizeMessage() {
  if (!shell_ || IsWindowMinimized()) return;
  const ZT_Size size(shell_->contentSize());
  // An empty content is ignored, so size_ keeps the last real size and the subpanes are not
  // squeezed to nothing.
  if (size.Width() == 0 || size.Height() == 0) return;
  // Must be worked out before On_WM_SIZE overwrites size_. Going from 300 to 280 during a live
  // drag sets it.
  shrinkingWidth_ = liveResizing_ && size.Width() < size_.Width();
  On_WM_SIZE(size.Width(), size.Height());
}

gui::Result ZT_Window::On_WM_SIZE(int16_t width, int16_t height) {
  // Subpanes receive the difference, not the new size: from 300 by 200 to 320 by 190 they get 20
  // and -10. Taking it after size_ is set would give zero.
  const ZT_Size change = ZT_Size(width, height) - size_;
  size_.Set(width, height);
  ForEachSubPane([change](ZT_Pane& pane) { pane.OnSuperviewSizeChange(change.Width(), change.Height()); });
  RefreshIf(true);
  return 0;
}

gui::Result ZT_Window::On_WM_SIZING(const gui::Message& message) {
  const ZT_Size proposed(message.area.size());
  ZT_Size wanted = proposed;
  OnSizing(wanted);
  // The corrected size is only noted during the drag and applied by OnExitSizeMove. A later
  // proposal that OnSizing leaves unchanged drops an earlier correction.
  correctedSize_ = wanted == proposed ? std::nullopt : std::optional(wanted);
  return 1;
}

void ZT_Window::OnExitSizeMove() {
  liveResizing_ = false;
  shrinkingWidth_ = false;
  // The flags are reset first, so that the size message caused here does not count as live. The
  // exchange empties the field before SetSize runs, so a correction is applied once.
  if (const auto size = std::exchange(correctedSize_, std::nullopt)) SetSize(*size, true);
}

gui::Result ZT_Window::On_WM_COMMAND(const gui::Message& message) {
  // Without a source the value is a menu command; otherwise the message goes to the pane of the
  // control that sent it.
  if (!message.source) return SendMenuCommand(message.value);
  if (ZT_Pane* control = FromWindow(message.source)) control->Handle_WM_COMMAND(message);
  return kNoAnswer;
}

void ZT_Window::SetWindowCanAcceptDraggedFiles(bool accept) {
  if (GetPlatformWindow()) GetPlatformWindow()->setAcceptsFiles(accept);
}

gui::Result ZT_Window::On_WM_DROPFILES(const gui::Message& message) {
  for (const std::string& path : message.files) {
    ZT_FileSpec file(path);
    OnDroppedFile(file);
  }
  return kNoAnswer;
}

void ZT_Window::OnDroppedFile(ZT_FileSpec& file) {
  // Dropped files are ignored unless the top commander is a document application.
  if (auto* application = dynamic_cast<ZT_DocApplication*>(gTopCommander)) application->OpenDocumentFile(file);
}
