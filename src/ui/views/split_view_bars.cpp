// How the bars of a split view look, and how they are dragged.
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "framework/mouse/mouse_tracker.h"
#include "framework/windows/window.h"
#include "platform/gui/cursor.h"
#include "ui/views/split_view.h"

// Draws a line one pixel thick at the given position. Beside a nested split view it is drawn
// piecewise, once per inner panel, which leaves gaps at the inner bars.
void CUI_SplitView::drawBarEdge(const CUI_BaseView& neighbour, int32_t position) {
  const auto drawAlong = [&](const ZT_Rect& extent) {
    const gui::Rect line = vertical_ ? gui::Rect{extent.left(), position, extent.right(), position + 1}
                                     : gui::Rect{position, extent.top(), position + 1, extent.bottom()};
    GetCanvas()->GetPlatformPort()->fill(line, {theme::line()});
  };
  const auto* inner = dynamic_cast<const CUI_SplitView*>(&neighbour);
  if (!inner) return drawAlong(GetVisibleBounds());
  // The inner view's bars open into this one.
  for (const CUI_BaseView* panel : inner->panels_) drawAlong(panel->GetPortBoundsRect());
}

void CUI_SplitView::OnDrawSelf(ZT_Region&) {
  GetCanvas()->GetPlatformPort()->fill(GetVisibleBounds(), {theme::face()});
  for (size_t i = 1; i < panels_.size(); ++i) {
    // A bar fills the space just before its second panel. With that panel at 107, the edges are
    // drawn at 100 and 106.
    const int32_t end = along(panels_[i]->GetLocation());
    drawBarEdge(*panels_[i - 1], end - kBarThickness);
    drawBarEdge(*panels_[i], end - 1);
  }
}

std::optional<size_t> CUI_SplitView::barAt(const ZT_Point& point) const {
  for (size_t i = 1; i < panels_.size(); ++i) {
    const int32_t end = along(panels_[i]->GetLocation());
    if (along(point) >= end - kBarThickness && along(point) <= end) return i;
  }
  return std::nullopt;
}

void CUI_SplitView::OnSetCursor(const ZT_Point& point) {
  // barAt needs local coordinates, while the base class must get the point as it came.
  ZT_Point local = point;
  PortToLocal(local);
  if (!barAt(local)) return CUI_BaseView::OnSetCursor(point);
  gui::showCursor(vertical_ ? gui::Cursor::kSizeVertical : gui::Cursor::kSplit);
}

int32_t CUI_SplitView::moveBar(size_t first, size_t second, int32_t wanted) {
  // The list may have become shorter since the drag began.
  if (second >= panels_.size()) return 0;
  CUI_BaseView& before = *panels_[first];
  CUI_BaseView& after = *panels_[second];
  const auto spare = [this](CUI_BaseView& panel) {
    return std::max(along(panel.GetSize()) - along(panel.GetMinSize()), 0);
  };
  // A positive distance grows the first panel and shrinks the second, each down to its minimum at
  // most. With lengths of 120 and 60 and minimums of 50, a wish of 30 gives 10 and one of -100
  // gives -70.
  const int32_t delta = std::clamp(wanted, -spare(before), spare(after));
  if (delta == 0) return 0;

  if (vertical_) {
    // A panel still marked as collapsed would fall back to its collapsed height at the next
    // rearrangement.
    before.setCollapsedState(false);
    after.setCollapsedState(false);
  }
  before.OnSetSize(sizeAlong(along(before.GetSize()) + delta));
  after.OnSetSize(sizeAlong(along(after.GetSize()) - delta));
  // The first panel keeps its place and those in between move without changing length. The second
  // starts later by delta and still ends where it did.
  for (size_t i = first + 1; i <= second; ++i) {
    panels_[i]->SetLocation(panels_[i]->GetLocation() + pointAlong(delta), true);
  }
  DoRefresh();
  if (ZT_View* outer = GetSuperview()) outer->DoRefresh();
  return delta;
}

void CUI_SplitView::HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t keyState) {
  const std::optional<size_t> second = barAt(point);
  if (!second) return;
  // With Alt, every panel before the bar moves along and the first takes up the change.
  const size_t first = (keyState & gui::kAlt) != 0 ? 0 : *second - 1;

  int32_t grip = along(point);
  bool moved = false;
  const auto follow = [&](ZT_Pane*, const ZT_Point& where, void*) {
    moved = true;
    // The grip advances only as far as the bar really went. If it was at 100 and a pointer at 130
    // moved the bar by 10, the grip is now 110, and the bar turns back only once the pointer is
    // before that.
    grip += moveBar(first, *second, along(where) - grip);
  };
  // Taken before tracking, during which the window may be destroyed; after that no member may be
  // touched.
  const auto alive = GetPlatformWindow()->weak();
  ZT_MouseTracker tracker(this, follow);
  tracker.TrackMouse(point);
  // A click without movement changes nothing and reports nothing.
  if (alive.expired() || !moved) return;

  // Brings the bar to the point of release. If it is there already, the distance is 0 and nothing
  // moves.
  follow(this, tracker.GetLastMouseLocation(), nullptr);
  if (ZT_Window* window = GetContainingWindow()) window->GenericDoThis(kDoThis_LayoutChanged);
}
