#include "components/progress/progress_dialog.h"

#include <chrono>
#include <mutex>

#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/thread/asker_scope.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "components/progress/progress_window.h"
#include "framework/app/application.h"
#include "framework/app/event_pump.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::seconds kShowDelay{1};
/// Faster than this nobody can read, and drawing would slow the operation down.
constexpr std::chrono::milliseconds kUpdatePeriod{30};

/// Of those that the main thread has begun.
std::atomic<int32_t> operationsFollowed = 0;

}  // namespace

/// The latest report, which any thread changes, and the window that follows it on the main thread.
class CProgressDialogUI : public std::enable_shared_from_this<CProgressDialogUI> {
 public:
  void start(ProgressReport report) {
    const std::scoped_lock guard(lock_);
    report_ = std::move(report);
    if (started_.exchange(true)) return;
    showTime_ = Clock::now() + kShowDelay;
    isOfMainThread_ = isMainThread();
    operationsFollowed += isOfMainThread_;
  }

  template <class Change>
  void change(Change apply) {
    if (!started_) return;
    std::unique_lock guard(lock_);
    apply(report_);
    const bool wanted = Clock::now() >= showTime_;
    guard.unlock();
    if (wanted) requestUpdate();
  }

  void showNow() {
    change([this](ProgressReport&) { showTime_ = nextUpdate_ = {}; });
  }

  void finish() {
    if (!started_.exchange(false)) return;
    operationsFollowed -= isOfMainThread_;
    if (isMainThread()) return close();
    const ErrorSilencer silent;
    postToMainThread([self = shared_from_this()] { self->close(); });
  }

  bool isCancelled() const { return cancelled_; }

 private:
  void requestUpdate() {
    if (isMainThread()) {
      // Handling the events may release the progress object.
      pumpEventsAfter([self = shared_from_this()] { return self->updateIfDue(); });
    } else if (!updatePending_.exchange(true)) {
      const ErrorSilencer silent;
      postToMainThread([self = shared_from_this()] { self->updateIfDue(); });
    }
  }

  /// Answers whether it has updated the window. A report that comes too early is shown when its time has come.
  bool updateIfDue() {
    if (!started_) return false;
    std::unique_lock guard(lock_);
    const Clock::time_point now = Clock::now();
    if (now < nextUpdate_) {
      if (window_ && !timer_->isRunning()) timer_->startOnce(kUpdatePeriod);
      updatePending_ = window_ != nullptr;
      return false;
    }
    nextUpdate_ = now + kUpdatePeriod;
    updatePending_ = false;
    const ProgressReport report = report_;
    guard.unlock();

    if (!window_ && !open(report)) return false;
    window_->Update(report);
    return true;
  }

  bool open(const ProgressReport& report) {
    if (!ZT_Application::Instance() || !CUI_Dialog::CanAskUser()) return false;
    const ErrorSilencer silent;
    auto window = std::make_unique<CProgDlog>(report, cancelled_);
    if (!window->IsBuilt()) return false;
    window_ = std::move(window);
    timer_ = std::make_unique<gui::Timer>([this] { updateIfDue(); });
    window_->Open();
    return true;
  }

  void close() {
    timer_.reset();
    window_.reset();
  }

  std::atomic<bool> started_ = false;
  bool isOfMainThread_ = false;
  std::atomic<bool> cancelled_ = false;
  /// The main thread will look at the report again without being asked.
  std::atomic<bool> updatePending_ = false;

  std::mutex lock_;
  ProgressReport report_;  // Guarded by lock_, like the next two.
  Clock::time_point showTime_;
  Clock::time_point nextUpdate_;

  std::unique_ptr<CProgDlog> window_;
  std::unique_ptr<gui::Timer> timer_;
};

CProgressDialog::CProgressDialog() : ui_(std::make_shared<CProgressDialogUI>()) {}

CProgressDialog::~CProgressDialog() { ui_->finish(); }

bool CProgressDialog::isFollowed() { return operationsFollowed > 0; }

HRESULT CProgressDialog::init(const CXString* title, bool interruptible, bool withBar) {
  if (updGetProductHasUI() && !AskerScope::current()) {
    ui_->start({.title = title ? *title : CXString(), .interruptible = interruptible, .withBar = withBar});
  }
  return S_OK;
}

HRESULT CProgressDialog::init(const char16_t* title, bool interruptible, bool withBar) {
  const CXString text(title);
  return init(&text, interruptible, withBar);
}

HRESULT CProgressDialog::setMaximum(int32_t maximum) {
  ui_->change([maximum](ProgressReport& report) { report.maximum = maximum; });
  return S_OK;
}

HRESULT CProgressDialog::setText(const CXString& text) {
  ui_->change([&text](ProgressReport& report) { report.text = text; });
  return S_OK;
}

HRESULT CProgressDialog::setText(const char16_t* text) { return setText(CXString(text)); }

HRESULT CProgressDialog::setValue(int32_t value) {
  if (value == kProgressShowNow) {
    ui_->showNow();
  } else {
    ui_->change([value](ProgressReport& report) { report.value = value; });
  }
  return S_OK;
}

HRESULT CProgressDialog::addValue(int32_t amount) {
  ui_->change([amount](ProgressReport& report) { report.value += amount; });
  return S_OK;
}

HRESULT CProgressDialog::isCancelled(bool* cancelled) {
  if (!cancelled) return E_POINTER;
  const auto* const isWaiting = updGetProductHasUI() ? AskerScope::current() : nullptr;
  *cancelled = ui_->isCancelled() || (isWaiting && !(*isWaiting)());
  return S_OK;
}
