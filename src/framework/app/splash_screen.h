// The window that a program shows while it starts, until its time is up or the user clicks or presses a key. Made with
// `new`: HandleEvents deletes it. Main thread only.
#pragma once

#include <memory>
#include <optional>

#include "framework/commander/commander.h"
#include "framework/core/idler.h"
#include "framework/events/event_dispatcher.h"

class ZT_Window;

class ZT_SplashScreen : public ZT_M_EventDispatcher, public ZT_M_Commander, public ZT_M_Idler {
 public:
  static constexpr uint32_t kNoTimeLimit = 0xFFFFFFFF;

  ZT_SplashScreen();
  ~ZT_SplashScreen() override;

  /// Null once the screen has closed.
  static ZT_SplashScreen* Instance() { return gInstance; }

  virtual void Show(int16_t width, int16_t height);
  /// Shows a window that exists already.
  virtual void Show(int16_t);
  /// Runs until the screen has closed and then deletes this object. Only the first call of a process does anything.
  void HandleEvents();
  void Close();
  bool AllowSubcommanderRemoval(ZT_M_Commander* subcommander) override;

  bool IsVisible() const { return visible_; }
  ZT_Window* GetSplashWindow() const { return window_.get(); }
  /// In milliseconds, from the first idle time on.
  uint32_t GetTimeDelay() const { return timeDelay_; }
  void SetTimeDelay(uint32_t milliseconds) { timeDelay_ = milliseconds; }

  static ZT_SplashScreen* gInstance;

 protected:
  virtual void MakeViews(ZT_Window*) {}
  void OnIdleSelf(ZT_Event& event) override;

 private:
  void ShowWindow();
  /// Starts the clock with the first call.
  int32_t MillisecondsLeft(uint32_t now);

  std::unique_ptr<ZT_Window> window_;
  bool visible_ = false;
  uint32_t timeDelay_ = kNoTimeLimit;
  std::optional<uint32_t> closeTime_;
};
