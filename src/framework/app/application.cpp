/*
 * Runs the application's event step, routes its commands, and carries out quitting and deferred
 * tasks. HandleNextEvent lets GetAnEvent dispatch the pending input past the attachments and then
 * gives idle time if they allowed it. A quit has two stages: quitting_ is set once the windows
 * have agreed to close, and quitLater_, which ends the loop, follows from a posted action when no
 * regular window is left.
 */
#include "framework/app/application.h"

#include <algorithm>
#include <clocale>
#include <memory>

#include "base/thread/thread_action.h"
#include "base/util/scope_guard.h"
#include "framework/app/environment.h"
#include "framework/app/event_pump.h"
#include "framework/core/deferred_task.h"
#include "framework/events/main_loop.h"
#include "framework/graphics/icon.h"
#include "framework/graphics/numbered_resource.h"
#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_resources.h"
#include "framework/transfer/clipboard.h"
#include "framework/windows/desktop.h"
#include "framework/windows/window.h"
#include "framework/windows/window_menu_manager.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/kept_input.h"

namespace {

constexpr ZT_Rect kFrameMargins(15, 0, 30, 50);

bool hasWindowMenu() { return ZT_Environment::GetMenuBarStyle() != kMenuBarStyle_OwnerWindow; }

bool isArrangingCommand(int32_t command) { return command >= kCmd_StackWindows && command <= kCmd_CloseAllWindows; }

bool isWindowListCommand(int32_t command) { return command >= kCmd_WindowListBase && command <= kCmd_WindowListLast; }

class CDoQuitLaterAction final : public CThreadAction {
 public:
  bool run() override {
    // While windows are still closing, the last of them posts the action again.
    ZT_Application* application = ZT_Application::Instance();
    // Checked anew because the action runs later: the application may be gone, the quit already
    // completed, or a window may have refused and so ended the attempt.
    if (application && application->IsQuittingLater() && ZT_Desktop::Instance()->GetRegularLayerList().empty()) {
      application->DoQuitLaterAction();
    }
    return true;
  }
};

}  // namespace

ZT_Application* ZT_Application::gInstance = nullptr;

ZT_Application::ZT_Application(int16_t iconNumber) : ZT_M_Commander(nullptr), iconNumber_(iconNumber) {
  gTopCommander = this;
  gInstance = this;
  // Must come before the next call, since LC_ALL also sets the numeric category.
  std::setlocale(LC_ALL, "");
  std::setlocale(LC_NUMERIC, "C");  // Stored numbers never depend on the locale.
}

ZT_Application::~ZT_Application() {
  gTopCommander = nullptr;
  gInstance = nullptr;
  // By now Instance() is null, so code that runs while the frame is destroyed finds no
  // application. In the other styles the frame is left alone.
  if (ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_MDI) delete mainFrameWindow_;
}

// ---- Start-up and the loop

void ZT_Application::Initialize() {
  DoCreateMenuBar();
  ZT_Clipboard::Init();
}

void ZT_Application::MakeMenuBar() { ZT_MenuBar::Instance()->LoadMenuBar(ZT_MenuResources::kMainMenuBar); }

void ZT_Application::MakeWindowsMenu() {
  // The object is reached through Instance() from here on, which is also what keeps a second call
  // from making another.
  if (hasWindowMenu() && !ZT_WindowMenuMgr::Instance()) new ZT_WindowMenuMgr(ZT_MenuResources::kWindowMenu, 0, true);
}

ZT_Rect ZT_Application::GetInitialAppFrameRect() {
  const ZT_Desktop* desktop = ZT_Desktop::Instance();
  ZT_Rect frame(0, 0, desktop->Width(), desktop->Height());
  frame.Inset(kFrameMargins);
  return frame;
}

ZT_Icon* ZT_Application::GetApplicationIcon() {
  const gui::Image own = graphics::loadIcon(iconNumber_);
  return own.isNull() ? new ZT_Icon(kIcon_Application) : new ZT_Icon(own);
}

bool ZT_Application::HandleNextEvent(bool wait) {
  ZT_Event event;
  const bool got = GetAnEvent(event, wait);
  // GetAnEvent has left the attachments' verdict here. It is reached even when nothing came, so
  // idle time does not depend on input.
  if (lastEventAllowed_) DoIdleTimeEvents(event);
  return got;
}

bool ZT_Application::GetAnEvent(ZT_Event& event, bool wait) {
  framework::connectMainLoop();
  // Stays empty when no message is handed to the callback. With several messages in one step, the
  // verdict on the last one counts.
  std::optional<bool> allowed;
  const gui::Message last = gui::processEvents(wait, [&](const gui::Message& message) {
    ZT_Event input(message);
    allowed = AttachmentsAllow(input);
    if (*allowed) DispatchEvent_Win(input);
  });
  event.FillInPlatformInfo(last);
  // Without input the attachments are asked about the step's final event instead, so they can veto
  // idle time in a quiet step too.
  lastEventAllowed_ = allowed ? *allowed : AttachmentsAllow(event);
  return last.code != gui::MessageCode::kNone;
}

bool ZT_Application::AttachmentsAllow(ZT_Event& event) {
  // The attachment receives the event's address as an integer and may use it only during the call,
  // as the event is a local of the caller.
  return DoEventAttachments(kEvent_Event, reinterpret_cast<intptr_t>(&event));
}

// ---- Commands

int16_t ZT_Application::DoMenuCommand(int32_t command) {
  // Arranging commands go straight to the window menu, whereas those of the window list reach it
  // only after the commander has declined them.
  if (isArrangingCommand(command)) return DoWindowMenuCommand(command);
  switch (command) {
    case kCmd_Quit:
      // In the middle of an operation, or before what was typed has arrived, quitting would lose that unasked.
      if (!quitting_ && mainFrameWindow_ && mainFrameWindow_->GetShell() &&
          gui::closeInTurn(mainFrameWindow_->GetShell()->native(), isInOperation)) {
        return kCommandHandled;
      }
      return HandleQuitCommand();
    case kCmd_Preferences:
      HandlePreferenceCommand();
      return kCommandHandled;
    case kCmd_About:
      HandleAboutCommand();
      return kCommandHandled;
    case kCmd_StartupAction:
      HandleStartupAction();
      return kCommandNotHandled;
    default:
      const int16_t result = ZT_M_Commander::DoMenuCommand(command);
      return result == kCommandNotHandled && isWindowListCommand(command) ? DoWindowMenuCommand(command) : result;
  }
}

int16_t ZT_Application::DoWindowMenuCommand(int32_t command) {
  ZT_WindowMenuMgr* manager = ZT_WindowMenuMgr::Instance();
  // Also refuses while the windows are being asked to close, because quitting_ is already true
  // then.
  return manager && hasWindowMenu() && !quitting_ ? manager->DoMenuCommand(command) : kCommandNotHandled;
}

int16_t ZT_Application::DoMenuSelection(int16_t, int16_t) { return kCommandNotHandled; }

void ZT_Application::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (command == kCmd_Quit || command == kCmd_Preferences || command == kCmd_About) {
    ZT_MenuBar::Instance()->EnableMenuCommand(command);
  } else {
    ZT_M_Commander::UpdateMenuStatus(command, enabler);
  }
  ZT_WindowMenuMgr* manager = ZT_WindowMenuMgr::Instance();
  // One command stands for the whole arranging range, so the manager is not called again for the
  // others.
  if (command == kCmd_StackWindows && manager && hasWindowMenu()) manager->UpdateMenuStatus(command, enabler);
}

bool ZT_Application::AllowSubcommanderRemoval(ZT_M_Commander*) { return true; }

bool ZT_Application::SetMenuBarEnablingState(bool enabled) { return std::exchange(menuBarEnabled_, enabled); }

void ZT_Application::SetModalJavaDialogState(tKindOfJavaDialog state) {
  javaDialogState_ = state;
  SetIgnoreUpdateMenus(state != kJavaDialog_None);
}

// ---- Quitting

bool ZT_Application::HandleQuitCommand() {
  // Closing the windows comes last in the condition, so that none is asked when the quit is
  // refused anyway. quitting_ also turns away a second quit command that arrives while a window is
  // still asking the user.
  if (!quitting_ && !doAppInitRunning_ && javaDialogState_ != kJavaDialog_Blocking && hlpQuitDoCloseAllWindows()) {
    quitting_ = true;
    framework::connectMainLoop();
    ContinueQuitting();
  }
  // Tells whether the loop may end, not whether the quit was accepted: a refusal and a quit that
  // still waits for its windows both give false.
  return quitLater_;
}

bool ZT_Application::hlpQuitDoCloseAllWindows() {
  // Holds for the duration of the call only. If a window refuses, the flag falls back to false and
  // the application carries on; if all agree, the caller sets it for good.
  const ScopedValue quitting(quitting_, true);
  return ZT_Desktop::Instance()->DoCloseAllWindows(kWindowLayer_Regular);
}

void ZT_Application::ContinueQuitting() {
  // Without a quit in progress, the closing of the last window has no effect here.
  if (IsQuittingLater()) framework::postAction(std::make_unique<CDoQuitLaterAction>());
}

void ZT_Application::DoQuitLaterAction() {
  quitLater_ = true;
  if (ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_OwnWindow) ZT_MenuBar::Instance()->DeleteMBWindow();
}

// ---- Deferred tasks

void ZT_Application::AddTask(ZT_M_DeferredTask* task) {
  // Null and tasks already listed are ignored, so a waiting task is run once however often it is
  // added.
  if (task && GetTaskListIndex(task) == 0) tasks_.push_back(task);
}

// Does not delete the task, which belongs to the caller again.
void ZT_Application::RemoveTask(ZT_M_DeferredTask* task) { std::erase(tasks_, task); }

int16_t ZT_Application::GetTaskListIndex(const ZT_M_DeferredTask* task) const {
  const auto found = std::ranges::find(tasks_, task);
  // The first task is at offset 0 and gives 1, which leaves 0 free for "absent".
  return static_cast<int16_t>(found == tasks_.end() ? 0 : found - tasks_.begin() + 1);
}

void ZT_Application::DoDeferredTasks() {
  // Looks at the list afresh on each round, so tasks added by a running task are still handled in
  // this call.
  while (!tasks_.empty()) {
    // Off the list first, so that a task which runs a loop is not run again from there.
    const std::unique_ptr<ZT_M_DeferredTask> task(tasks_.front());
    RemoveTask(task.get());
    task->DoTask();
    // The task may have added itself again while it ran. It is deleted at the end of this round,
    // and its entry would be left dangling.
    RemoveTask(task.get());
  }
}
