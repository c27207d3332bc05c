/*
 * Shows the splash window and runs a small event loop of its own until the time is up or the user
 * reacts. Show builds the window and disables Quit and Preferences, which the destructor enables
 * again. Everything that ends the display goes through Close, and visible_ then stops
 * HandleEvents.
 */
#include "framework/app/splash_screen.h"

#include <algorithm>

#include "framework/windows/desktop.h"
#include "framework/windows/window.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/input.h"

ZT_SplashScreen* ZT_SplashScreen::gInstance = nullptr;

ZT_SplashScreen::ZT_SplashScreen() { gInstance = this; }

ZT_SplashScreen::~ZT_SplashScreen() {
  StopIdling();
  Close();
  UpdateQuitMenuStatus(true);
  UpdatePreferencesMenuStatus(true);
}

void ZT_SplashScreen::Show(int16_t width, int16_t height) {
  ZT_S_WindowProperty property({ZT_ZERO_POINT, {width, height}}, kWindowLayer_Modal);
  property.SetType(kWindowKind_Plain);
  property.exStyle = kWindowExStyle_Topmost;
  window_ = std::make_unique<ZT_Window>(this, property, CXString());
  // window_ owns the window, which therefore must not delete itself.
  window_->SetDeleteOnClose(false);
  ShowWindow();
}

void ZT_SplashScreen::Show(int16_t) {
  if (window_) ShowWindow();
}

void ZT_SplashScreen::ShowWindow() {
  MakeViews(window_.get());
  ZT_Desktop::Instance()->PosWindow_Dialog(window_.get());
  UpdateQuitMenuStatus(false);
  UpdatePreferencesMenuStatus(false);
  window_->Show();
  StartIdling();
  visible_ = true;
}

void ZT_SplashScreen::Close() {
  visible_ = false;
  if (gInstance == this) gInstance = nullptr;
  // reset clears the pointer before it destroys the window, so a call to AllowSubcommanderRemoval
  // from there does not close again.
  window_.reset();
}

bool ZT_SplashScreen::AllowSubcommanderRemoval(ZT_M_Commander* subcommander) {
  if (subcommander == window_.get()) Close();
  return true;
}

int32_t ZT_SplashScreen::MillisecondsLeft(uint32_t now) {
  if (!closeTime_) closeTime_ = now + timeDelay_;
  // Stays right when the clock wraps: from 0xFFFFFFF0 a delay of 30 ends at 14, and at 20 the
  // result is -6.
  return static_cast<int32_t>(*closeTime_ - now);
}

void ZT_SplashScreen::OnIdleSelf(ZT_Event& event) {
  if (timeDelay_ == kNoTimeLimit || !visible_) return;
  if (MillisecondsLeft(event.When() ? event.When() : gui::messageTime()) <= 0) Close();
}

void ZT_SplashScreen::HandleEvents() {
  static bool hasRun = false;
  if (std::exchange(hasRun, true)) return;
  const auto dispatch = [this](const gui::Message& message) {
    if (message.code == gui::MessageCode::kLeftButtonDown || message.code == gui::MessageCode::kKeyDown) Close();
    ZT_Event input(message);
    DispatchEvent_Win(input);
  };
  gui::Timer alarm;
  while (visible_) {
    if (timeDelay_ != kNoTimeLimit) {
      // Wakes the wait below, which would otherwise last until some input came. An overdue time
      // counts as 0.
      alarm.startOnce(std::chrono::milliseconds(std::max(MillisecondsLeft(gui::messageTime()), 0)));
    }
    ZT_Event event(gui::processEvents(true, dispatch));
    // This loop bypasses HandleNextEvent and its idle time, so the clock is checked here.
    OnIdleSelf(event);
  }
  delete this;
}
