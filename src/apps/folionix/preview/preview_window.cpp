/*
 * Opens, places and sizes the windows that each hold one preview view for a collection window, and
 * runs their full screen mode and slide show. A list of all the windows lets a record be found
 * again in the window that already shows it, and lets a collection window delete its own. The view
 * reports changes by message, upon which the window takes its title and size from it. Full screen
 * moves the view's content to a separate window and back. Leaving is only requested by commands
 * and done by a timer, which also watches for dialogs. A second timer steps through the records.
 */
#include "apps/folionix/preview/preview_window.h"

#include <algorithm>

#include "apps/folionix/preview/full_screen_window.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_pixmap_view.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/preview/window_commands.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/front_window.h"
#include "apps/folionix/shell/java_host.h"
#include "base/settings/prefs.h"
#include "framework/menus/menu_enabler.h"
#include "framework/windows/desktop.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/gui/combo_widget.h"

namespace {

constexpr ZT_Size kInitialSize{400, 400};
constexpr ZT_Size kSmallestSize{290, 100};
constexpr size_t kMostWindowsAtOnce = 10;
constexpr int32_t kCascadeRows = 10;
constexpr int32_t kCascadeColumns = 40;
constexpr char kIntervalPreference[] = "LoopInterval";
constexpr uint32_t kUsualInterval = 5;
constexpr uint32_t kLongestInterval = 9999;
constexpr std::chrono::milliseconds kWatchPeriod{50};
constexpr std::chrono::seconds kLongestWait{30};

// In order of creation. The constructor adds a window and the destructor removes it.
std::vector<CPreviewWindow*> allWindows;

// Goes on from where the latest window stands now. With a step of 20 by 20, one at (100, 180)
// would lead to (120, 200), which reaches the tenth row, so the next column starts at (140, 0).
// From 800 across it begins again at the origin.
ZT_Point cascadePlace(const std::vector<CPreviewWindow*>& earlier) {
  if (earlier.empty()) return ZT_ZERO_POINT;
  const ZT_Point step = ZT_Desktop::Instance()->GetStackOffset();
  ZT_Point place = earlier.back()->GetSavableLocation() + step;
  if (place.v() >= kCascadeRows * step.v()) place = {place.h() + step.h(), 0};
  return place.h() < kCascadeColumns * step.h() ? place : ZT_ZERO_POINT;
}

}  // namespace

// The stored interval is in seconds and may be anything, so 0 becomes 1 and 20000 becomes 9999.
CPreviewWindow::CPreviewWindow(CCollectionWindow& owner, const ZT_S_WindowProperty& property)
    : ZT_Window(owner.GetSuperCommander(), property, {}),
      owner_(owner),
      loopInterval_(std::clamp(CPrefs().getPrefInteger(kIntervalPreference, kUsualInterval), 1u, kLongestInterval)),
      loopTimer_([this] { GoOnLooping(); }) {
  allWindows.push_back(this);
}

CPreviewWindow::~CPreviewWindow() {
  const ZT_M_Commander_IgnoreUpdateMenus quietMenus;
  // From here on no search finds the window. The full screen window goes next, because it was
  // given a reference to the view and must not outlive it.
  std::erase(allWindows, this);
  fullScreenWindow_.reset();
  // Now, while the view can still ask the window.
  SetLatentTarget(this);
  // `view_` is null before the view's destructor runs, so a message that it still sends is ignored
  // by `ListenForMessage`.
  delete std::exchange(view_, nullptr);
}

// ---- Opening

std::vector<CPreviewWindow*> CPreviewWindow::WindowsOf(const CCollectionWindow& owner) {
  // The result is a copy, which `DeleteWindowsOf` needs: each destructor removes an entry from
  // `allWindows` while the loop is running.
  std::vector windows = allWindows;
  std::erase_if(windows, [&](const CPreviewWindow* window) { return &window->owner_ != &owner; });
  return windows;
}

void CPreviewWindow::DeleteWindowsOf(const CCollectionWindow& owner) {
  for (const CPreviewWindow* window : WindowsOf(owner)) delete window;
}

// Only the foremost preview window of the owner counts, and only in front of the collection
// window. The test for the end comes first, as there may be no window at all.
bool CPreviewWindow::SelectSeenRecord(const CCollectionWindow& owner) {
  const std::vector windows = WindowsOf(owner);
  const auto front = std::ranges::max_element(windows, {}, &CPreviewWindow::GetFrontOrder);
  // Behind the collection window, whose selection the user sees, it counts for nothing.
  return front != windows.end() && (*front)->GetFrontOrder() > owner.GetFrontOrder() && !(*front)->IsClosing() &&
         (*front)->view_->SelectForWriting();
}

// A window that shows the record, or is about to load it, is brought to the front instead of
// opening a second one. One that is being closed is passed over.
CPreviewWindow* CPreviewWindow::OpenForRecord(const tRecordRec& record, CCollectionWindow& owner) {
  const std::vector earlier = WindowsOf(owner);
  for (CPreviewWindow* window : earlier) {
    if (window->IsCloseInProgress() || window->view_->GetRecord() != record) continue;
    window->Select();
    return window;
  }
  const ZT_M_Commander_IgnoreUpdateMenus quietMenus(true);
  ZT_S_WindowProperty property({cascadePlace(earlier), kInitialSize}, kWindowLayer_Regular);
  property.minSize = kSmallestSize;
  auto* window = new CPreviewWindow(owner, property);
  window->Init(record);
  return window;
}

// Without a selection the first record is taken. In an empty collection nothing opens.
void CPreviewWindow::OpenForSelection(CCollectionWindow& owner, bool fullScreen) {
  const CCollectionData& data = *owner.GetFirstRecordView()->GetCollectionData();
  std::vector records = owner.GetSelectedRecords(fullScreen ? 1 : kMostWindowsAtOnce);
  if (const auto first = records.empty() && data.CountRecords() > 0 ? data.GetRecordAt(0) : std::nullopt) {
    records.push_back(*first);
  }
  OpenForRecords(records, owner, fullScreen);
}

void CPreviewWindow::OpenForRecords(std::span<const tRecordRec> records, CCollectionWindow& owner, bool fullScreen) {
  for (const tRecordRec& record : records.first(std::min(records.size(), kMostWindowsAtOnce))) {
    // If the count has grown, the window was made for this call, and leaving full screen will
    // close it. One that was open before stays open.
    const size_t before = allWindows.size();
    CPreviewWindow* window = OpenForRecord(record, owner);
    const bool prefersFullScreen = records.size() == 1 && window->view_->GetPreviewPreferences().sizeWindowToImage;
    // A window already in full screen is left alone, since toggling would end it.
    if ((fullScreen || prefersFullScreen) && !window->fullScreenWindow_) {
      window->ToggleFullScreen(allWindows.size() > before);
    }
  }
}

void CPreviewWindow::Init(const tRecordRec& record) {
  ZT_S_PaneInfo whole(ZT_ZERO_POINT, GetSize());
  whole.bindings = kZT_BindAllEdges;
  view_ = new COrvidPreviewView(this, this, whole, *owner_.GetFirstRecordView());
  // The window must listen before the record is loaded, or it would miss the first message and
  // with it title and size.
  view_->AddListener(this);
  SetLatentTarget(view_);
  // Whether it is maximized, like the window in front, decides how large the picture can be.
  const bool maximized = owner_.IsWindowMaximized();
  // The owner's state has been read before this, because selecting puts the new window in front of
  // it.
  Select();
  if (maximized) SetWindowState(gui::WindowState::kMaximized);
  view_->LoadPreview(record);
  SwitchTarget(view_);
}

// ---- Size

ZT_Size CPreviewWindow::SizeToLargest() const {
  // The answer is a content size, so the window's border is taken off. With 1000 by 700 in the
  // frame and a window of 420 by 440 around a content of 400 by 400, the border is 20 by 40 and
  // the result 980 by 660.
  const ZT_MDIMainWindow* frame = ZT_MDIMainWindow::Instance();
  if (fullScreenWindow_) return fullScreenWindow_->GetSize();
  if (!frame || IsWindowMaximized()) return GetSize();
  const ZT_Size border = ZT_Size(Width(), Height()) - GetSize();
  return ZT_Size(frame->GetContentWidth(), frame->GetContentHeight()) - border;
}

// Shrinks the wanted size to the largest one, then moves the window back into the frame. With 980
// by 660 at most, a wanted 1200 by 500 becomes 980 by 500. That leaves 0 by 160 to spare, so a
// window at (50, 200) moves to (0, 160).
void CPreviewWindow::FollowContentSize() {
  if (fullScreenWindow_ || GetWindowState() != gui::WindowState::kNormal) return;
  const ZT_Size wanted = view_->GetPreferredSize();
  const ZT_Size largest = SizeToLargest();
  SetSize({std::min(wanted.Width(), largest.Width()), std::min(wanted.Height(), largest.Height())});
  // The size is read again because the smallest size may have kept the window larger than asked.
  // What is left can then be negative, and the lower limit of 0 keeps the top left corner in the
  // frame.
  const ZT_Size spare = largest - GetSize();
  const ZT_Point place = GetSavableLocation();
  DoMoveTo({std::max<int32_t>(std::min(place.h(), spare.Width()), 0),
            std::max<int32_t>(std::min(place.v(), spare.Height()), 0)});
}

void CPreviewWindow::ListenForMessage(ZT_Message& message) {
  if (message.GetType() != kMessageType_PreviewChanged || !view_ || IsCloseInProgress()) return;
  SetTitle_Unicode(view_->GetTitle());
  if (message.GetMessage() != kPreviewMessage_KeepWindowSize) FollowContentSize();
}

// ---- Full screen

void CPreviewWindow::ToggleFullScreen(bool closeOnLeave) {
  // Entering happens at once. Leaving is only noted here, and `WatchFullScreen` does it at one of
  // its next ticks.
  if (!fullScreenWindow_) {
    closeOnLeaveFullScreen_ = closeOnLeave;
    return EnterFullScreen();
  }
  if (IsLooping()) StopLooping();
  // The command may have come from the window that has to go.
  leaveFullScreenRequested_ = true;
}

void CPreviewWindow::EnterFullScreen() {
  fullScreenWindow_ =
      std::make_unique<FullScreenWindow>(*view_, !view_->GetPreviewPreferences().hideToolbar, loopInterval_);
  fullScreenWindow_->Show();
  view_->EnterFullScreenContent(fullScreenWindow_.get());
  fullScreenWindow_->GetShell()->activate();
  SwitchTarget(fullScreenWindow_.get());
  fullScreenWatch_.start(kWatchPeriod);
}

// The timers stop first, because their handlers use `fullScreenWindow_`.
void CPreviewWindow::LeaveFullScreen() {
  fullScreenWatch_.stop();
  loopTimer_.stop();
  leaveFullScreenRequested_ = false;
  const bool forDialog = ZT_Desktop::Instance()->ModalWindowOpen();
  // The pointer is emptied before the content returns, so that `SizeToLargest` answers for the
  // ordinary window again. The full screen window itself must live until the content has left it.
  auto leaving = std::move(fullScreenWindow_);
  view_->LeaveFullScreenContent();
  leaving.reset();
  // If a dialog was the reason for leaving, the focus stays with it.
  if (!forDialog) {
    Select();
    SwitchTarget(view_);
  }
  // This comes last, as closing may delete the window. Full screen is over by now, so the command
  // really closes instead of toggling.
  if (closeOnLeaveFullScreen_) DoMenuCommand(kCmd_Close);
}

// While the full screen window is busy or a menu is open, leaving waits for a later tick.
void CPreviewWindow::WatchFullScreen() {
  if (fullScreenWindow_->IsBusy() || gAnyMenuOpened) return;
  if (leaveFullScreenRequested_ || ZT_Desktop::Instance()->ModalWindowOpen()) return LeaveFullScreen();
  fullScreenWindow_->UpdateButtons();
}

void CPreviewWindow::ToggleLoop() {
  if (!fullScreenWindow_) return;
  // A newly typed interval is stored only if it differs, and before the timer is started with it.
  if (const auto typed = fullScreenWindow_->GetTypedInterval(); typed && *typed != loopInterval_) {
    loopInterval_ = *typed;
    CPrefs().setPrefInteger(kIntervalPreference, loopInterval_);
  }
  isLate_ = false;
  waited_ = {};
  IsLooping() ? StopLooping() : loopTimer_.start(std::chrono::seconds(loopInterval_));
  fullScreenWindow_->ShowLooping(IsLooping());
}

void CPreviewWindow::StopLooping() {
  loopTimer_.stop();
  view_->StopClock();
}

/// Each picture is seen for the whole interval, and until the next one is there. But a disk may never answer.
void CPreviewWindow::GoOnLooping() {
  const bool isAwaited = view_->IsWaitingForDisk();
  const bool isMenuOpen = gui::isListOpen();
  isLate_ |= isAwaited || isMenuOpen;
  // What the user chooses there is meant for the picture that he sees.
  if (isMenuOpen) return loopTimer_.start(kWatchPeriod);
  if ((isAwaited || view_->GetPixmapView().IsNextPictureLoading()) && waited_ < kLongestWait) {
    waited_ += kWatchPeriod;
    return loopTimer_.start(kWatchPeriod);
  }
  waited_ = {};
  loopTimer_.start(std::chrono::seconds(loopInterval_));
  if (!std::exchange(isLate_, false) || isAwaited) view_->GoOnByClock();
}

// ---- Commands

void CPreviewWindow::Activate() {
  ZT_Window::Activate();
  shell::noteInFront(owner_);
}

bool CPreviewWindow::OKToCloseWindow() { return !view_->GetPixmapView().IsBusy(); }

void CPreviewWindow::SelectShownRecord() {
  const CRecordView& records = *owner_.GetFirstRecordView();
  const auto& shown = view_->GetRecord();
  // Asking for two records is enough to tell a selection of just this one from a larger one. If it
  // is already right, the list is left as it is.
  if (!shown || records.GetCollectionData()->GetSelectedRecords(2) == std::vector{*shown}) return;
  records.GetRecordList()->SelectRecords({&*shown, 1});
}

int16_t CPreviewWindow::DoMenuCommand(int32_t command) {
  switch (command) {
    case kCmd_Close:
    case kCmd_CloseWindow:
      // In full screen, closing means leaving full screen. Whether the window then closes too was
      // decided on entering.
      if (!fullScreenWindow_) return ZT_Window::DoMenuCommand(kCmd_Close);
      [[fallthrough]];
    case kCmd_FullScreen:
      ToggleFullScreen();
      return kCommandHandled;
    case kCmd_Loop:
      ToggleLoop();
      return kCommandHandled;
    default:
      // A custom command works on the collection window's selection, so the shown record has to be
      // selected before the owner gets the command.
      if (JavaHost::current().IsCustomCommand(command)) SelectShownRecord();
      return doOwnersCommand(owner_, command) ? kCommandHandled : ZT_Window::DoMenuCommand(command);
  }
}

void CPreviewWindow::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  switch (command) {
    case kCmd_Loop:
      // The mark is set in any case, but the command is enabled only in full screen.
      enabler->SetItemMark(command, 0, IsLooping());
      if (!fullScreenWindow_) return;
      [[fallthrough]];
    case kCmd_CloseWindow:
    case kCmd_FullScreen:
      return enabler->EnableMenuCommand(command);
    default:
      if (!updateOwnersCommand(command, enabler)) ZT_Window::UpdateMenuStatus(command, enabler);
  }
}

bool CPreviewWindow::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == gui::kKeyTab) {
    SwitchTarget(view_);
    return true;
  }
  // Through the close command, Escape first leaves full screen, and in an ordinary window closes
  // it.
  if (key == gui::kKeyEscape) return DoMenuCommand(kCmd_Close) == kCommandHandled;
  if (key == gui::kKeySpace && fullScreenWindow_) return DoMenuCommand(kCmd_Loop) == kCommandHandled;
  return ZT_Window::OnKeyDown(key, event);
}
