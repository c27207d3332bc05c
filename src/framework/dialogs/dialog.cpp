#include "framework/dialogs/dialog.h"

#include "base/system/desktop.h"
#include "base/util/scope_guard.h"
#include "framework/app/application.h"
#include "framework/core/exceptions.h"
#include "framework/undo/undo_manager.h"
#include "framework/windows/desktop.h"
#include "platform/gui/accelerators.h"

namespace {

constexpr std::chrono::milliseconds kHeartbeat{10};
/// While only timers fire, idlers need not run at every heartbeat.
constexpr uint32_t kQuietIdlePeriodMs = 50;

bool isJavaDialogOpen() {
  const ZT_Application* application = ZT_Application::Instance();
  return application && application->GetModalJavaDialogState() == kJavaDialog_Modal;
}

ZT_E_WINDOW_POSITIONING dialogPositioning(ZT_E_WINDOW_POSITIONING asked) {
  const bool asIs = asked == kPositioning_Keep || asked == kPositioning_Stagger || asked == kPositioning_Center;
  return asIs ? asked : kPositioning_Dialog;
}

}  // namespace

bool ZT_Dialog::g_bDenyPushPopTarget = false;
bool ZT_Dialog::gCalledFromCreate = false;
bool ZT_Dialog::gCalledFromDestructor = false;

ZT_Dialog::ZT_Dialog(ZT_M_Commander*) : ZT_M_Commander(nullptr), activateAndEnable_(!isJavaDialogOpen()) {
  if (!g_bDenyPushPopTarget) PushCurrentTarget();
}

ZT_Dialog::~ZT_Dialog() {
  delete std::exchange(window_, nullptr);
  modalScope_.reset();
  if (!g_bDenyPushPopTarget) {
    const ScopedValue inDestructor(gCalledFromDestructor, true);
    PopCurrentTarget();
  }
  UpdateMenus();
  UpdateQuitMenuStatus(true);
  UpdatePreferencesMenuStatus(true);
}

void ZT_Dialog::Create(ZT_M_Commander*, const ZT_S_WindowProperty& property, const std::string& title,
                       ZT_Window* parent) {
  try {
    ZT_S_WindowProperty placed = property;
    placed.positioning = dialogPositioning(property.positioning);
    window_ = new ZT_DialogWindow(this, placed, title, parent ? parent : ZT_Desktop::Instance()->GetTopRegularWindow());
    window_->SetParentWindow(parent);
    undoManager_ = new ZT_UndoManager;
    window_->AddAttachment(undoManager_);
    const ScopedValue inCreate(gCalledFromCreate, true);
    SwitchTarget(window_);
  } catch (const ZT_BaseException& exception) {
    delete std::exchange(window_, nullptr);
    exception.ShowMessage();
  }
}

void ZT_Dialog::Hide() {
  if (window_) window_->Hide();
}

void ZT_Dialog::EndModalRun() {
  heartbeat_.stop();
  results_.clear();
  firstStep_ = true;
  Hide();
  modalScope_.reset();
  if (window_ && window_->IsClosing()) window_->ForgetClosing();
}

// ---- The modal step

void ZT_Dialog::DoDialog(ZT_Message& result) {
  if (!window_ && results_.empty()) results_.emplace_back(nullptr, kMessageType_Control, kDialogResult_NoWindow);
  if (window_ && std::exchange(firstStep_, false)) Open();

  const bool behind = !results_.empty();
  ZT_Event event = behind ? ZT_Event() : HandlePendingEvents();
  result.Clear();
  if (!results_.empty()) {
    result = results_.front();
    results_.pop_front();
  }
  if (!behind) GiveIdleTime(event);
}

void ZT_Dialog::Open() {
  if (activateAndEnable_) modalScope_ = std::make_unique<ZT_ModalScope>(window_);
  if (!window_->IsVisible()) window_->Show();
  if (!window_->IsActive()) window_->Activate();
  window_->BringToTop();
  UpdateQuitMenuStatus(false);
  UpdatePreferencesMenuStatus(false);
  OnDialogShow();
  SwitchTarget(window_);
  heartbeat_.start(kHeartbeat);
}

ZT_Event ZT_Dialog::HandlePendingEvents() {
  const ScopedValue inStep(phase_, Phase::kInStep);
  endMessage_.Clear();
  ZT_Event event(gui::processEvents(true, [this](const gui::Message& message) { DispatchInput(message); }));
  QueueEndMessage();
  return event;
}

void ZT_Dialog::DispatchInput(const gui::Message& message) {
  QueueEndMessage();
  const ScopedValue inInput(phase_, Phase::kInInput);
  if (message.code == gui::MessageCode::kKeyDown && message.value == gui::kVirtualF1) ShowDialogHelp();
  ZT_Event input(message);
  DispatchEvent_Win(input);
  QueueEndMessage();
}

void ZT_Dialog::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_ListMouseDown) return;
  // Of the messages that one key or click causes, the last is the result.
  if (phase_ == Phase::kInStep) QueueEndMessage();
  endMessage_ = message;
}

void ZT_Dialog::QueueEndMessage() {
  const bool empty = endMessage_.GetMessage() == ZT_Message::kNoMessage && endMessage_.GetType() == kMessageType_None;
  if (!empty) results_.push_back(endMessage_);
  endMessage_.Clear();
}

void ZT_Dialog::GiveIdleTime(ZT_Event& event) {
  if (event.Type() == gui::MessageCode::kTimer) {
    if (event.When() - lastIdleTime_ < kQuietIdlePeriodMs) return;
    lastIdleTime_ = event.When();
  }
  DoIdleTimeEvents(event);
}

bool ZT_Dialog::AllowSubcommanderRemoval(ZT_M_Commander* subcommander) {
  if (!window_ || subcommander != window_) return true;
  ZT_Window* parent = window_->GetParentWindow();
  if (window_->GetDeleteOnClose()) window_ = nullptr;
  if (phase_ != Phase::kBetweenSteps) QueueEndMessage();
  results_.emplace_back(nullptr, kMessageType_Control, kDialogResult_Closed);
  if (parent && parent->GetShell()) parent->GetShell()->activate();
  return true;
}

// ---- Commands and help

bool ZT_Dialog::TakesMenuCommands() const {
  return window_ && window_->GetWindowProperty().layer != kWindowLayer_Modal;
}

int16_t ZT_Dialog::DoMenuCommand(int32_t command) {
  return TakesMenuCommands() ? ZT_M_Commander::DoMenuCommand(command) : kCommandNotHandled;
}

void ZT_Dialog::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (TakesMenuCommands()) ZT_M_Commander::UpdateMenuStatus(command, enabler);
}

void ZT_Dialog::ShowDialogHelp() {
  if (!helpID_.isEmpty()) CApplicationMgr().ShowHelpEnv("Help", helpID_);
}

bool ZT_Dialog::IsChildWindow(const gui::Widget* widget) const {
  ZT_Pane* pane = ZT_Pane::FromWindow(widget);
  return window_ && pane && pane->GetContainingWindow() == window_;
}
