// The modeless window that shows a CCatalogingProgress and lets the user cancel. It lives on the main thread; only
// `create`, `deleteThis`, `setCatalogingProgress` and `SetThread` may be called from others.
#pragma once

#include <atomic>
#include <chrono>
#include <mutex>

#include "ui/dialogs/dialog.h"

class CCatalogingProgress;
struct CAppEnv;

/// Set by the worker process, whose dialog has no main window to appear over.
extern std::atomic<bool> m_bIsWinToolProgress;

/// Rounded up to five seconds, and the coarser the longer it is.
CXString remainingTimeText(uint32_t seconds);

class CCatalogingProgressDialog final : public CUI_Dialog {
 public:
  /// Null when no window can be made. The dialog ends with `deleteThis`, or by being unbound.
  static CCatalogingProgressDialog* create(ZT_Window* owner, CAppEnv* env, bool countingAssets);
  static void deleteThis(CCatalogingProgressDialog* dialog);
  /// Brings the dialogs of cataloging threads up to date, and deletes those that have been unbound.
  static void DoIdle();

  ~CCatalogingProgressDialog() override;

  /// After null the progress is no longer touched, and the next idle pass deletes the dialog.
  void setCatalogingProgress(CCatalogingProgress* progress);
  /// The dialog of a cataloging thread is fed by the idle pass, and appears only after a second.
  void SetThread(bool servesThread) { servesThread_ = servesThread; }

  void updateAllValues();
  void pumpMessages();
  void ListenForMessage(ZT_Message& message) override;
  /// Only the button ends a run. Who closes a window wants it out of the way, and may minimize this one.
  bool OKToCloseDialog() override { return false; }

 private:
  using Clock = std::chrono::steady_clock;

  CCatalogingProgressDialog(ZT_Window* owner, bool countingAssets);

  void Create(ZT_M_Commander* commander, const ZT_S_WindowProperty& property, const std::string& title,
              ZT_Window* parent) override;
  void cancel();
  /// The window may be folded up section by section, but never ends in the middle of one that cannot stretch.
  int32_t getOptimalHeight(int32_t proposed);
  void followWindowSize();
  void changeText(int32_t item, const CXString& text);
  void showRemainder(const CCatalogingProgress& progress);
  void updateFieldValues(const CCatalogingProgress& progress);

  std::mutex bindingLock_;
  CCatalogingProgress* progress_ = nullptr;
  std::atomic<bool> servesThread_ = false;
  std::atomic<bool> finished_ = false;

  int32_t bottomMargin_ = 0;  ///< Below the field values.
  bool shown_ = false;
  bool canceled_ = false;
  const Clock::time_point created_ = Clock::now();
  std::optional<Clock::time_point> countingEnded_;
  Clock::time_point nextFieldText_;
};
