/*
 * Starts a program's user interface, runs its event loop and takes the interface down again. The
 * constructor notes the main thread and asks for the components factory; `Run` then makes menus,
 * main window and bars in an order in which each step finds what it needs. After that it handles
 * events until the program is finished, showing errors before each. A main window is made only in
 * MDI style, so the code that uses it allows for null.
 */
#include "ui/application/application.h"

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/thread/main_thread.h"
#include "framework/app/environment.h"
#include "framework/app/splash_screen.h"
#include "framework/app/startup.h"
#include "framework/menus/menu_bar.h"
#include "framework/tooltips/tool_tips_manager.h"
#include "framework/windows/desktop.h"
#include "interfaces/errors/error_info.h"
#include "platform/gui/screen.h"
#include "ui/application/main_window.h"
#include "ui/dialogs/controls.h"
#include "ui/menus/menu_bar.h"

namespace {

bool isMDIStyle() { return ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_MDI; }

void startToolTips() {
  // An instance that exists already is left to whoever made it. One made here is reached through
  // `Instance()` again at shutdown.
  if (ZT_ToolTipsManager::Instance()) return;
  new ZT_ToolTipsManager;
  ZT_Startup::AtShutdown([] { delete ZT_ToolTipsManager::Instance(); });
}

}  // namespace

uint32_t CUI_Application::g_mainThreadID = 0;

CUI_Application::CUI_Application(const osFileSpec* module, int16_t iconNumber)
    : ZT_Application(iconNumber), module_(module ? *module : osFileSpec()) {
  // Whichever thread makes the application object counts as the main thread from now on;
  // `inMainThread` has no meaningful answer earlier.
  g_mainThreadID = cthGetCurrentThreadID();
  CUI_PopupMenu::Init();
  // Failing to get the factory does not stop the program: `factory_` stays null, and callers of
  // `GetComFac` must check it.
  const ErrorSilencer silent;
  factory_ = createInstance<IComponentsFactory>(CLSID_ComponentsFactory);
}

CUI_Application::~CUI_Application() {
  // The frame calls back into this class, so it cannot wait for the framework's destructor.
  if (const CUI_MDIMainWindow* frame = GetMDIFrameWindow()) {
    // Done before the deletion, so that calls back into this class no longer get the dying window
    // from `GetMDIFrameWindow`.
    SetMainFrameWindow(nullptr);
    delete frame;
  }
  delete CUI_MenuBar::gInstance;
  CUI_PopupMenu::Exit();
}

bool CUI_Application::inMainThread() { return cthGetCurrentThreadID() == g_mainThreadID; }

CUI_MDIMainWindow* CUI_Application::GetMDIFrameWindow() const {
  // Also null when the main window is of another class.
  return dynamic_cast<CUI_MDIMainWindow*>(GetMainFrameWindow());
}

void CUI_Application::Run() {
  SwitchTarget(this);
  ShowSplashScreen();
  Initialize();
  startToolTips();
  BuildMenus();
  MakeMenuBar();
  ZT_MenuBar::Instance()->EnableMenuCommand(kCmd_Quit);
  ZT_MenuBar::Instance()->EnableMenuCommand(kCmd_Preferences);
  if (isMDIStyle()) MakeMainWindow();
  // The subclass makes its bars here, with the main window as their parent, so this has to come
  // after `MakeMainWindow` and before `SetBars`.
  DoAppInit();
  if (CUI_MDIMainWindow* frame = GetMDIFrameWindow()) {
    frame->SetBars(toolbar_, statusbar_);
    // The first fitting. It also sets the flag by which `OnFrameSized` repeats it at later size
    // changes.
    frame->AdaptMDIClientWinToMainframe();
  }
  if (ZT_SplashScreen* splash = ZT_SplashScreen::Instance(); splash && splash->IsVisible()) splash->HandleEvents();

  DoMenuCommand(kCmd_StartupAction);
  // The startup action may have quit the program already; then no event is waited for.
  if (IsQuitting()) return;
  while (!IsFinished()) {
    // Comes before the wait, so that errors left by the startup action or the last event show up
    // without another event.
    ShowLastError();
    HandleNextEvent(true);
  }
}

ZT_Rect CUI_Application::GetInitialAppFrameRect() {
  const ZT_Size size(gui::workArea().size());
  return ZT_Rect(0, 0, size.Width(), size.Height());
}

void CUI_Application::MakeMainWindow() {
  const ZT_Rect place = GetInitialAppFrameRect();
  SetMainFrameWindow(new CUI_MDIMainWindow(this, place.GetLeftTop(), {place.Width(), place.Height()},
                                           ZT_Environment::GetAppName_Unicode(), this));
  ZT_MenuBar::Instance()->SetOwnerWindow(ZT_MDIMainWindow::fsMDIFrameWin);
}

void CUI_Application::ShowLastError() {
  // Leaves the error state as it is, without the reset at the end.
  if (uerGetShowErrorsActive()) return;
  CInterfacePtr<IOrvidErrorList> collected;
  CInterfacePtr<IOrvidErrorInfo> pending;
  // Collected errors go first. The pending one is taken only when there are none, yet the reset
  // follows in either case.
  if (uerGetCollectedErrors(collected.out())) {
    collected->show();
  } else if (SUCCEEDED(takePendingErrorInfo(pending.out()))) {
    pending->show();
  }
  uerResetError_func();
}

void CUI_Application::EnableMainframe() {
  ZT_Window* frame = GetMainFrameWindow();
  if (!frame) return;
  frame->SetInputBlocked(false);
  frame->GetShell()->activate();
}

void CUI_Application::DisableMainframe() {
  if (ZT_Window* frame = GetMainFrameWindow()) frame->SetInputBlocked(true);
}

ZT_Window* CUI_Desktop::GetTopRegularWindow() { return ZT_Desktop::Instance()->GetTopRegularWindow(); }

void CUI_Desktop::Activate(CUI_Application* application) {
  // In MDI style only the frame is switched. Otherwise the top window is, and the call for the
  // frame does nothing if there is none.
  if (ZT_Window* window = GetTopRegularWindow(); window && !isMDIStyle()) window->Activate();
  application->EnableMainframe();
}

void CUI_Desktop::Deactivate(CUI_Application* application) {
  if (ZT_Window* window = GetTopRegularWindow(); window && !isMDIStyle()) window->Deactivate();
  application->DisableMainframe();
}
