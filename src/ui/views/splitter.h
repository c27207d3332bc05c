// A free-standing upright bar to drag. Its creator's callbacks do the moving, with points in the superview's window.
// Main thread only.
#pragma once

#include "framework/mouse/mouse_tracker.h"
#include "framework/panes/view.h"

class CUI_Splitter : public ZT_View {
 public:
  static constexpr int16_t kWidth = 5;

  CUI_Splitter(ZT_View* superview, const ZT_S_PaneInfo& info, ZT_MouseTracker::Callback tracking,
               ZT_MouseTracker::Callback preTrack, ZT_MouseTracker::Callback postTrack);

  /// Where the bar was when the mouse went down, in port coordinates.
  const ZT_Rect& GetBoundsAtMouseDown() const { return boundsAtMouseDown_; }
  bool IsTracking() const { return isTracking_; }
  void HandleMouseDown(ZT_Event& event, ZT_Point& point) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void OnSetCursor(const ZT_Point& point) override;

 private:
  const ZT_MouseTracker::Callback tracking_;
  const ZT_MouseTracker::Callback preTrack_;
  const ZT_MouseTracker::Callback postTrack_;
  ZT_Rect boundsAtMouseDown_;
  bool isTracking_ = false;
};
