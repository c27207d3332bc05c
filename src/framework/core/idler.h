// An idler gets regular calls while it is idling. One without a window is called after each event of the loop; one
// with a window (every pane) is called every 50 ms, or once a second while the program rests
// (platform/gui/idle_timer.h), and a pane only while it is enabled and visible.
//
// Any thread may start and stop an idler. The calls come on the main thread.
#pragma once

#include <atomic>

#include "framework/events/event.h"

class ZT_M_Idler {
 public:
  ZT_M_Idler() = default;
  ZT_M_Idler(const ZT_M_Idler&) = delete;
  ZT_M_Idler& operator=(const ZT_M_Idler&) = delete;
  virtual ~ZT_M_Idler();

  void StartIdling();
  void StopIdling();
  bool IsIdling() const { return idling_; }

  gui::Widget* GetIdlerWindow() const { return window_; }
  /// Call it before StartIdling.
  void SetIdlerWindow(gui::Widget* window) { window_ = window; }

  void OnIdle(ZT_Event& event);
  gui::Result Handle_WM_TIMER(const gui::Message& message) { return On_WM_TIMER(message); }

  /// The idle pass. It ends early when an idler is started or stopped; the rest get their turn in the next one.
  static void HandleIdlers(ZT_Event& event);

 protected:
  virtual void StartIdlingSelf() {}
  virtual void StopIdlingSelf() {}
  virtual void OnIdleSelf(ZT_Event& event) = 0;
  virtual gui::Result On_WM_TIMER(const gui::Message& message);

 private:
  std::atomic<bool> idling_ = false;
  gui::Widget* window_ = nullptr;
};
