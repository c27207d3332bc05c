#include "framework/mouse/mouse_tracker.h"

#include "framework/graphics/canvas_scope.h"
#include "framework/panes/pane.h"
#include "platform/gui/input.h"

using gui::MessageCode;

void ZT_MouseTracker::Call(const Callback& callback, ZT_Point& point) {
  if (callback) callback(pane_, point, data_);
}

void ZT_MouseTracker::TrackMouse(ZT_Point& start) {
  gui::Widget* window = pane_ ? pane_->GetPlatformWindow() : nullptr;
  if (!window) return;
  const auto alive = window->weak();
  pane_->PrepareDraw();
  OnPreTrackMouse(start);
  if (alive.expired()) return;

  const ZT_ST_DCCanvas drawing(pane_);
  slop_ = ZT_SlopRectAround(start);
  current_.MakeEmpty();
  sawMove_ = leftSlop_ = false;
  using Ticks = std::chrono::duration<int64_t, std::ratio<1, 60>>;
  const auto repeat = std::chrono::duration_cast<std::chrono::milliseconds>(Ticks(std::max(trackDelay_, 1u)));
  gui::trackInput(*window, {.tick = repeat}, [this](const gui::Message& message) {
    try {
      return Follow(message);
    } catch (...) {
      // A failing callback must not leave the press unfinished.
      lastPoint_ = current_;
      return true;
    }
  });
  if (!alive.expired()) OnPostTrackMouse(current_);
}

bool ZT_MouseTracker::Follow(const gui::Message& message) {
  pane_->PrepareDraw();
  switch (message.code) {
    case MessageCode::kTimer:
      if (sawMove_ && holdRegion_.Contains(current_)) ReportPosition();
      return true;
    case MessageCode::kMouseMove:
      current_ = ZT_Point(message.position);
      sawMove_ = true;
      if (current_ != lastPoint_) ReportPosition();
      lastPoint_ = current_;
      return true;
    case MessageCode::kLeftButtonUp:
      lastPoint_ = ZT_Point(message.position);
      return false;
    case MessageCode::kLeftButtonDown:
    case MessageCode::kLeftDoubleClick:
      lastPoint_ = ZT_Point(message.position);
      pane_->HandleWinProcMessage(message);
      return false;
    default:
      pane_->HandleWinProcMessage(message);
      return true;
  }
}

void ZT_MouseTracker::ReportPosition() {
  leftSlop_ |= !slop_.Contains(current_);
  ZT_Point point = current_;
  if (leftSlop_) OnTrackingMouse(point);
}
