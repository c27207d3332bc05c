#include "cataloging/progress/cataloging_progress_dialog.h"

#include <algorithm>
#include <memory>
#include <numeric>
#include <vector>

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/thread/thread_action.h"
#include "base/util/scope_guard.h"
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/run/cataloging_error.h"
#include "framework/app/application.h"
#include "framework/app/event_pump.h"
#include "framework/controls/progress_indicator.h"
#include "framework/windows/desktop.h"
#include "platform/gui/system_colors.h"
#include "platform/gui/window_activation.h"
#include "ui/dialogs/controls.h"
#include "ui/images/image_well.h"

std::atomic<bool> m_bIsWinToolProgress = false;

namespace {

enum Item : int32_t {
  kName = 3,
  kRemainingTime = 4,
  kTotal = 5,
  kProcessed = 6,
  kAdded = 7,
  kUpdated = 8,
  kIgnored = 9,
  kFailed = 10,
  kRemaining = 11,
  kThumbnail = 12,
  kFieldValues = 13,
  kBar = 14,
  kCounts = 15,
  kDetails = 16,
};

constexpr std::chrono::seconds kShowDelay{1};
constexpr std::chrono::milliseconds kFieldTextPeriod{200};
constexpr int16_t kBarSteps = 1000;
constexpr int16_t kMaxHeight = 32000;
constexpr int32_t kMinFieldValuesHeight = 12;

/// Owned here, and touched by the main thread alone.
std::vector<CCatalogingProgressDialog*> g_dialogs;

/// A modal dialog gives the keyboard back to where it was at its start; by now the user may be elsewhere.
void destroy(CCatalogingProgressDialog* dialog) {
  const ScopedValue modeless(ZT_Dialog::g_bDenyPushPopTarget, true);
  ZT_M_Commander* target = ZT_M_Commander::GetSafeCurrentTarget();
  auto* pane = dynamic_cast<ZT_Pane*>(target);
  if (!pane || pane->GetContainingWindow() == dialog->GetWindow()) {
    ZT_Window* front = ZT_Desktop::Instance()->GetTopRegularWindow();
    target = front && front->GetLatentTarget() ? front->GetLatentTarget() : front;
  }
  // A window that goes passes the commands up to its dialog, and that to nobody.
  delete dialog;
  if (!target) return;
  ZT_M_Commander::SwitchTarget(target);
  ZT_M_Commander::UpdateMenus();
}

/// In the corner of its owner, in which the user goes on working and keeps the keyboard. The dialogs of several
/// runs stand in a cascade.
void showAside(ZT_Window& window) {
  constexpr int32_t kCornerDistance = 40;
  constexpr int32_t kCascadeStep = 24;
  constexpr int32_t kCascadePlaces = 10;
  const int32_t inset = kCornerDistance + kCascadeStep * (static_cast<int32_t>(g_dialogs.size() - 1) % kCascadePlaces);
  if (const ZT_Window* owner = window.GetParentWindow()) {
    const ZT_Rect frame = owner->GetGlobalBounds();
    window.DoMoveTo({std::max<int32_t>(frame.right() - window.Width() - inset, frame.left()),
                     std::max<int32_t>(frame.bottom() - window.Height() - kCornerDistance - inset, frame.top())});
  }
  gui::setShownWithoutActivating(*window.GetShell());
  // A blocked window takes neither the keyboard nor the commands when it is shown.
  window.SetInputBlocked(true);
  window.Show();
  window.Deactivate();
  window.SetInputBlocked(false);
  for (ZT_Window* question : ZT_Desktop::Instance()->GetModalLayerList()) question->BringToTop();
  gui::raiseOpenQuestion();
}

}  // namespace

CXString remainingTimeText(uint32_t seconds) {
  using enum CatalogingText;
  constexpr uint64_t kStep = 5;
  constexpr uint64_t kSixty = 60;
  constexpr uint64_t kMany = 6;
  const uint64_t rounded = (seconds + kStep - 1) / kStep * kStep;
  const uint64_t hours = rounded / (kSixty * kSixty);
  const uint64_t minutes = rounded / kSixty % kSixty;
  const uint64_t rest = rounded % kSixty;
  const auto text = [](CatalogingText id, auto... numbers) {
    return CXString::formatted(moduleString(id), numbers...);
  };
  if (hours >= kMany) return text(kHoursLeft, hours);
  if (hours > 1) return text(kHoursAndMinutesLeft, hours, minutes);
  if (hours == 1) return text(kOneHourAndMinutesLeft, minutes);
  if (minutes >= kMany) return text(kMinutesLeft, minutes);
  if (minutes > 1) return text(kMinutesAndSecondsLeft, minutes, rest);
  return text(minutes == 1 ? kOneMinuteAndSecondsLeft : kSecondsLeft, rest);
}

CCatalogingProgressDialog::CCatalogingProgressDialog(ZT_Window* owner, bool countingAssets) {
  resizable_ = true;
  if (!CreateDialogUI(countingAssets ? "Cataloging Progress" : "Cataloging Progress Small",
                      &GetModuleRsrcFile()->module, nullptr, owner)) {
    return;
  }
  GetWindow()->SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  if (auto* name = GetItemPane<CUI_StaticText>(kName)) {
    name->SetLiteralText();
    name->SetTruncText();
  }
  if (auto* bar = GetItemPane<ZT_ProgressIndicator>(kBar)) bar->SetRange(0, kBarSteps);
  const ZT_Size size = GetWindow()->GetSize();
  bottomMargin_ = size.Height() - GetItemPane(kFieldValues)->GetPortBoundsRect().bottom();
  GetWindow()->SetMinMaxSize(ZT_Size(size.Width(), getOptimalHeight(0)), ZT_Size(size.Width(), kMaxHeight));
  g_dialogs.push_back(this);
}

/// The user goes on working in the other windows.
void CCatalogingProgressDialog::Create(ZT_M_Commander* commander, const ZT_S_WindowProperty& property,
                                       const std::string& title, ZT_Window* parent) {
  ZT_S_WindowProperty modeless = property;
  modeless.layer = kWindowLayer_Unlisted;
  modeless.kind = kWindowKind_ModelessDialog;
  modeless.style = kWindowStyle_MinimizeBox;
  modeless.hasSizeGrip = false;
  ZT_M_Commander* const target = GetCurrentTarget();
  ZT_Dialog::Create(commander, modeless, title, parent);
  SwitchTarget(target);
}

CCatalogingProgressDialog::~CCatalogingProgressDialog() { std::erase(g_dialogs, this); }

CCatalogingProgressDialog* CCatalogingProgressDialog::create(ZT_Window* owner, CAppEnv*, bool countingAssets) {
  std::unique_ptr<CCatalogingProgressDialog> dialog;
  const ErrorSilencer quiet;
  callInMainThread([&] {
    if (!ZT_Application::Instance()) return true;
    const ScopedValue modeless(g_bDenyPushPopTarget, true);
    dialog.reset(new CCatalogingProgressDialog(owner, countingAssets));
    if (!dialog->IsBuilt()) dialog.reset();
    return true;
  });
  return dialog.release();
}

void CCatalogingProgressDialog::deleteThis(CCatalogingProgressDialog* dialog) {
  callInMainThread([dialog] {
    if (std::ranges::find(g_dialogs, dialog) != g_dialogs.end()) destroy(dialog);
    return true;
  });
}

void CCatalogingProgressDialog::DoIdle() {
  static bool running = false;
  if (running) return;
  const ScopedValue inPass(running, true);
  for (size_t index = g_dialogs.size(); index-- > 0;) {
    if (index >= g_dialogs.size()) continue;
    CCatalogingProgressDialog* const dialog = g_dialogs[index];
    if (dialog->finished_) {
      destroy(dialog);
    } else if (dialog->servesThread_) {
      dialog->pumpMessages();
      if (dialog->shown_) dialog->updateAllValues();
    }
  }
}

void CCatalogingProgressDialog::setCatalogingProgress(CCatalogingProgress* progress) {
  const std::scoped_lock guard(bindingLock_);
  progress_ = progress;
  finished_ = !progress;
}

void CCatalogingProgressDialog::pumpMessages() {
  if (!shown_ && (!servesThread_ || Clock::now() > created_ + kShowDelay)) {
    shown_ = true;
    servesThread_ ? showAside(*GetWindow()) : GetWindow()->Show();
    if (m_bIsWinToolProgress) GetWindow()->Select();
  }
  if (!servesThread_) pumpEvents();
  followWindowSize();
}

int32_t CCatalogingProgressDialog::getOptimalHeight(int32_t proposed) {
  const auto topOf = [this](Item id) {
    tDialogItemRec* item = nullptr;
    return GetItemByID(id, &item) ? std::optional(item->y) : std::nullopt;
  };
  const ErrorSilencer theSmallDialogHasNoEstimate;
  const int32_t counts = topOf(kCounts).value_or(0);
  const int32_t estimate = topOf(kRemainingTime).value_or(counts);
  const int32_t details = topOf(kDetails).value_or(counts);
  if (proposed < std::midpoint(estimate, counts)) return estimate;
  if (proposed < std::midpoint(counts, details)) return counts;
  return proposed - bottomMargin_ < topOf(kFieldValues).value_or(details) + kMinFieldValuesHeight ? details : proposed;
}

void CCatalogingProgressDialog::followWindowSize() {
  ZT_Window* const window = GetWindow();
  const ZT_Size size = window->GetSize();
  const int32_t height = getOptimalHeight(size.Height());
  if (height != size.Height() && !window->IsLiveResizing()) window->SetSize(ZT_Size(size.Width(), height));

  ZT_Pane* const values = GetItemPane(kFieldValues);
  const ZT_Rect frame = values->GetPortBoundsRect();
  const int32_t room = height - bottomMargin_ - frame.top();
  if (room > kMinFieldValuesHeight && room != frame.Height()) values->SetSize(ZT_Size(frame.Width(), room));
}

void CCatalogingProgressDialog::changeText(int32_t item, const CXString& text) {
  if (GetItemText(item) != text) SetItemText(item, text);
}

void CCatalogingProgressDialog::updateAllValues() {
  const std::scoped_lock guard(bindingLock_);
  if (!progress_ || canceled_) return;
  const std::pair<Item, uint32_t> numbers[] = {{kTotal, progress_->total()},
                                               {kProcessed, progress_->processed()},
                                               {kAdded, progress_->count(kAssetAdded)},
                                               {kUpdated, progress_->count(kAssetUpdated)},
                                               {kIgnored, progress_->count(kAssetIgnored)},
                                               {kFailed, progress_->count(kAssetFailed)}};
  for (const auto& [item, number] : numbers) changeText(item, CXString::fromNumber(number));
  if (progress_->getCountingAssets() && progress_->hasFinishedCounting()) showRemainder(*progress_);
  updateFieldValues(*progress_);
}

void CCatalogingProgressDialog::showRemainder(const CCatalogingProgress& progress) {
  if (!countingEnded_) countingEnded_ = Clock::now();
  const uint64_t total = progress.total();
  const uint64_t processed = progress.processed();
  if (auto* bar = GetItemPane<ZT_ProgressIndicator>(kBar); bar && total > 0) {
    bar->SetCurrentPosition(static_cast<int16_t>(std::min(processed, total) * kBarSteps / total));
  }
  if (processed > total) {
    changeText(kRemaining, u"?");
    changeText(kRemainingTime, u"?");
    return;
  }
  const auto elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - *countingEnded_);
  const auto left = processed == 0 ? 0 : elapsed * (total - processed) / processed / std::chrono::seconds(1);
  changeText(kRemaining, CXString::fromNumber(static_cast<int64_t>(total - processed)));
  changeText(kRemainingTime, remainingTimeText(static_cast<uint32_t>(left)));
}

void CCatalogingProgressDialog::updateFieldValues(const CCatalogingProgress& progress) {
  CXString name;
  CXString fieldText;
  CInterfacePtr<IPixmap> thumbnail;
  progress.getMembers(&name, &fieldText, thumbnail.out());
  changeText(kName, name);
  if (auto* well = GetItemPane<CUI_ImageWell>(kThumbnail)) well->SetPixmap(thumbnail);
  if (Clock::now() < nextFieldText_ || fieldText.isEmpty()) return;
  changeText(kFieldValues, fieldText);
  nextFieldText_ = Clock::now() + kFieldTextPeriod;
}

void CCatalogingProgressDialog::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_Control && message.GetMessage() == kDialogCancel) cancel();
}

void CCatalogingProgressDialog::cancel() {
  canceled_ = true;
  EnableItem(kDialogCancel, false);
  const std::scoped_lock guard(bindingLock_);
  if (progress_) progress_->setCanceled();
}
