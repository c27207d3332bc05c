/*
 * Draws the bar and hands a mouse press to a tracker, which works in the superview and calls the
 * creator's callbacks during the drag.
 */
#include "ui/views/splitter.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "platform/gui/cursor.h"

CUI_Splitter::CUI_Splitter(ZT_View* superview, const ZT_S_PaneInfo& info, ZT_MouseTracker::Callback tracking,
                           ZT_MouseTracker::Callback preTrack, ZT_MouseTracker::Callback postTrack)
    : ZT_View(superview, info),
      tracking_(std::move(tracking)),
      preTrack_(std::move(preTrack)),
      postTrack_(std::move(postTrack)) {}

void CUI_Splitter::OnDrawSelf(ZT_Region&) {
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  port.fill(GetVisibleBounds(), {theme::line()});
  // Leaves one unit of the line colour at the left and at the right, so 3 of the 5 units show the
  // face.
  port.fill(gui::Rect{1, 0, kWidth - 1, Height()}, {theme::face()});
}

void CUI_Splitter::OnSetCursor(const ZT_Point&) { gui::showCursor(gui::Cursor::kSplit); }

void CUI_Splitter::HandleMouseDown(ZT_Event&, ZT_Point& point) {
  boundsAtMouseDown_ = GetPortBoundsRect();
  isTracking_ = true;
  ZT_Point start = point;
  LocalToPort(start);
  // The callbacks may close the window during the drag. The weak handle tells, and then no member
  // may be touched any more.
  const auto alive = GetPlatformWindow()->weak();
  ZT_MouseTracker(GetSuperview(), tracking_, nullptr, preTrack_, postTrack_).TrackMouse(start);
  if (alive.expired()) return;
  isTracking_ = false;
  if (ZT_View* superview = GetSuperview()) superview->DoPortUpdate();
}
