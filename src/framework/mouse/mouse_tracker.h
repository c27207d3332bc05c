// Follows the mouse from a press in a pane until the button is let go, in a loop of its own, and
// calls back before, during and after. The pane's canvas is ready to draw meanwhile. Points are in
// the pane's window. Made on the stack for one press; main thread only.
#pragma once

#include <functional>

#include "framework/geometry/region.h"
#include "platform/gui/message.h"

class ZT_Pane;

/// A press becomes a drag when the mouse leaves this square around it.
constexpr ZT_Rect ZT_SlopRectAround(const ZT_Point& press) {
  constexpr ZT_Point kSlop(2, 2);
  return {press - kSlop, press + kSlop};
}

class ZT_MouseTracker {
 public:
  using Callback = std::function<void(ZT_Pane* pane, ZT_Point& where, void* data)>;

  ZT_MouseTracker(ZT_Pane* pane, Callback tracking, void* data = nullptr, Callback preTrack = {},
                  Callback postTrack = {})
      : pane_(pane),
        data_(data),
        preTrack_(std::move(preTrack)),
        tracking_(std::move(tracking)),
        postTrack_(std::move(postTrack)) {}
  virtual ~ZT_MouseTracker() = default;

  /// The post-track callback gets the place of the last move, or (0, 0) when there was none.
  virtual void TrackMouse(ZT_Point& start);

  /// While the mouse rests in this region the tracking callback is repeated, as for scrolling.
  void SetEventRegion(const ZT_Region& region) { holdRegion_ = region; }
  /// After TrackMouse, where the button was let go.
  ZT_Point GetLastMouseLocation() const { return lastPoint_; }
  void* GetData() const { return data_; }
  void SetData(void* data) { data_ = data; }
  /// Sixtieths of a second between two repeats.
  uint32_t GetTrackDelay() const { return trackDelay_; }
  void SetTrackDelay(uint32_t delay) { trackDelay_ = delay; }

 protected:
  virtual void OnPreTrackMouse(ZT_Point& point) { Call(preTrack_, point); }
  virtual void OnTrackingMouse(ZT_Point& point) { Call(tracking_, point); }
  virtual void OnPostTrackMouse(ZT_Point& point) { Call(postTrack_, point); }

 private:
  void Call(const Callback& callback, ZT_Point& point);
  /// False once the press is over.
  bool Follow(const gui::Message& message);
  void ReportPosition();

  ZT_Pane* const pane_;
  void* data_;
  const Callback preTrack_;
  const Callback tracking_;
  const Callback postTrack_;
  uint32_t trackDelay_ = 4;
  ZT_Region holdRegion_;
  ZT_Rect slop_;
  ZT_Point current_;
  ZT_Point lastPoint_;
  bool sawMove_ = false;
  bool leftSlop_ = false;
};
