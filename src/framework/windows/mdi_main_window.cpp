#include "framework/windows/mdi_main_window.h"

#include <algorithm>

#include "framework/app/application.h"
#include "framework/app/startup.h"
#include "framework/events/main_loop.h"
#include "framework/graphics/icon.h"
#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_messages.h"
#include "framework/windows/desktop.h"
#include "platform/gui/system_colors.h"

using gui::MessageCode;

ZT_MDIMainWindow* ZT_MDIMainWindow::gInstance = nullptr;
gui::Widget* ZT_MDIMainWindow::fsMDIFrameWin = nullptr;
gui::Widget* ZT_MDIMainWindow::fsMDIClientWin = nullptr;

ZT_MDIMainWindow::ZT_MDIMainWindow(ZT_M_Commander* superCommander, const ZT_Point& location, const ZT_Size& size,
                                   const CXString& title)
    : ZT_Window(superCommander, location, size, title, false) {
  gInstance = this;
  notInWindowMenu_ = true;
  CreateMDIFrameWindow(title);
}

ZT_MDIMainWindow::~ZT_MDIMainWindow() {
  gInstance = nullptr;
  fsMDIFrameWin = nullptr;
  fsMDIClientWin = nullptr;
  client_.reset();
}

void ZT_MDIMainWindow::CreateMDIFrameWindow(const CXString& title) {
  framework::connectMainLoop();
  const gui::Size wanted{size_.Width(), size_.Height()};
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  CreatePaneChildWindow(nullptr, ZT_ZERO_POINT, size_);
  fsMDIFrameWin = GetPlatformWindow();
  AdoptShell(gui::WindowShell::makeTopLevel(*fsMDIFrameWin, {}, nullptr), title);
  if (ZT_Application* application = ZT_Application::Instance()) {
    gui::setApplicationIcon(ZT_Ref(application->GetApplicationIcon())->GetIconData());
  }

  client_ = gui::makeMdiArea(*fsMDIFrameWin);
  client_->setHandler(&clientHandler_);
  client_->setVisible(true);
  fsMDIClientWin = client_.get();
  ZT_MenuBar::Instance()->SetOwnerWindow(fsMDIClientWin);
  // The menu bar has taken its room from the content.
  GetShell()->setContentSize(wanted);

  activeState_ = kTriState_On;
  SetWindowState(ZT_Startup::GetCommandShow());
  ShowSelf();
  FitClient();
}

void ZT_MDIMainWindow::SetClientInsets(int16_t top, int16_t bottom) {
  topInset_ = top;
  bottomInset_ = bottom;
  FitClient();
}

void ZT_MDIMainWindow::FitClient() {
  size_ = ZT_Size(GetShell()->contentSize());
  client_->move({0, topInset_});
  client_->resize({size_.Width(), std::max(size_.Height() - topInset_ - bottomInset_, 0)});
}

ZT_Window* ZT_MDIMainWindow::GetActiveChild() const {
  return ZT_Desktop::Instance()->GetZTWinFromPlfrmWin(gui::activeMdiChild(*client_));
}

void ZT_MDIMainWindow::PassFocusToChild() {
  ZT_Window* child = GetActiveChild();
  if (!child) GetShell()->takeFocus();
  // A click here must not take the keyboard away from a dialog that waits for an answer.
  if (!child || child->IsInputBlocked()) return ZT_Desktop::Instance()->SelectModalWindow();
  child->GetPlatformWindow()->send({.code = MessageCode::kActivate});
  child->GetPlatformWindow()->send({.code = MessageCode::kSetFocus});
}

gui::Result ZT_MDIMainWindow::handleMessage(const gui::Message& message) {
  return client_ ? HandleMDIFrameWinProcMessage(message) : gui::kNotHandled;
}

gui::Result ZT_MDIMainWindow::HandleMDIFrameWinProcMessage(const gui::Message& message) {
  const ZT_Application* application = ZT_Application::Instance();
  switch (message.code) {
    case MessageCode::kSize:
      FitClient();
      return 0;
    case MessageCode::kActivate:
      PassFocusToChild();
      return 0;
    case MessageCode::kSetFocus:
      return 0;
    case MessageCode::kActivateApp:
      if (message.value) {
        ZT_Desktop::Instance()->Activate();
      } else {
        ZT_Desktop::Instance()->Deactivate();
      }
      return 0;
    case MessageCode::kClose:
      DoMenuCommand(kCmd_Quit);
      return 0;
    case MessageCode::kQueryEndSession:
      DoMenuCommand(kCmd_Quit);
      return application && application->IsQuitting();
    case MessageCode::kLeftButtonDown:
    case MessageCode::kLeftDoubleClick:
    case MessageCode::kContextMenu:
      return 0;  // The frame never becomes the target.
    default:
      if (framework::handleMenuMessage(message, framework::MenuUpdates::kOnceForTheBar)) return 0;
      return HandleCommonWinProcMessages(message);
  }
}

gui::Result ZT_MDIMainWindow::HandleMDIClientWinProcMessage(const gui::Message& message) {
  return gui::Widget::passOn(message);
}

gui::Result ZT_MDIMainWindow::ClientHandler::handleMessage(const gui::Message& message) {
  return gInstance ? gInstance->HandleMDIClientWinProcMessage(message) : gui::kNotHandled;
}
