/*
 * Keeps a list of sub-panes and passes on to them what happens to the view: changes of state, size
 * and scroll position, printing and mouse clicks. The scroll position, the image location and the
 * origin depend on each other, so a scroll updates all three before it moves pixels, tells the
 * sub-panes and the superview, and redraws. A state call on the view reaches its sub-panes as the
 * matching Superview call, which nested views hand further down. Sub-panes may come and go during
 * such calls, so the walks that notify them run over a copy of the list.
 */
#include "framework/panes/view.h"

#include <ranges>

#include "framework/commander/commander.h"

namespace {

ZT_View* asView(ZT_Pane* pane) { return dynamic_cast<ZT_View*>(pane); }

// The lower limit is -INT16_MAX, not INT16_MIN, so that a step can be negated and still fit 16
// bits: -40000 becomes -32767, whose opposite is 32767.
int16_t clampToShort(int32_t value) { return static_cast<int16_t>(std::clamp<int32_t>(value, -INT16_MAX, INT16_MAX)); }

}  // namespace

ZT_View::ZT_View(ZT_View* superview, const ZT_S_PaneInfo& info, bool createWindow)
    : ZT_Pane(superview, info), imageLocation_(info.location.h(), info.location.v()) {
  // A subclass that brings its own window passes false and adopts that window afterwards.
  if (createWindow) CreatePaneChildWindow();
}

ZT_View::~ZT_View() {
  // The list is emptied before the loop, so a pane that calls RemoveSubPane meanwhile finds
  // nothing to erase and cannot disturb the vector being walked.
  for (ZT_Pane* pane : std::exchange(subPanes_, {})) pane->SetNULLSuperview();
}

// ---- Sub-panes

void ZT_View::AddSubPane(ZT_Pane* pane) {
  // A pane added twice keeps its one place in the list, but its window is put under this view's
  // window each time.
  if (std::ranges::count(subPanes_, pane) == 0) subPanes_.push_back(pane);
  if (pane->GetPlatformWindow() && GetPlatformWindow()) pane->GetPlatformWindow()->setParent(GetPlatformWindow());
}

void ZT_View::RemoveSubPane(ZT_Pane* pane) {
  // The hook runs only if the pane was in the list, so a second removal goes unnoticed.
  if (std::erase(subPanes_, pane) > 0) OnSubPaneRemoved(pane);
}

// Each pass takes the front pane off the list, which ends the loop. The qualified call goes past
// overrides of DeleteSubPane.
void ZT_View::DeleteSubPanes() {
  while (!subPanes_.empty()) ZT_View::DeleteSubPane(subPanes_.front());
}

void ZT_View::DeleteSubPane(ZT_Pane* pane, bool deleteItsSubPanes, bool deletePane) {
  if (!pane) return;
  RemoveSubPane(pane);
  // The panes below must go first: the view's destructor would only let go of them, and nothing
  // here could reach them afterwards.
  if (ZT_View* view = asView(pane); view && deleteItsSubPanes) view->DeleteSubPanes();
  pane->SetNULLSuperview();
  if (deletePane) {
    delete pane;
  } else if (gui::Widget* window = pane->GetPlatformWindow()) {
    // Otherwise it would go with this view's window.
    window->setParent(nullptr);
  }
}

void ZT_View::ForEachSubPane(const std::function<void(ZT_Pane&)>& visit) {
  // The copy keeps the loop sound when the list changes, and the search leaves out panes that are
  // gone. If the visit to A in A, B, C deletes B, then C is next and B is not touched. Panes added
  // during the walk are not visited.
  for (ZT_Pane* pane : std::vector(subPanes_)) {
    if (std::ranges::find(subPanes_, pane) != subPanes_.end()) visit(*pane);
  }
}

ZT_Pane* ZT_View::FindSubPane(const ZT_Point& point, bool deep) const {
  // Later panes lie on top, so the search runs backwards. An invisible pane hides all below it
  // from the search, and a hit inside a nested view wins over that view.
  for (ZT_Pane* pane : subPanes_ | std::views::reverse) {
    if (!pane->IsVisible()) continue;
    const ZT_View* view = deep ? asView(pane) : nullptr;
    if (ZT_Pane* inner = view ? view->FindSubPane(point, true) : nullptr) return inner;
    if (pane->ContainsPoint(point)) return pane;
  }
  return nullptr;
}

ZT_Pane* ZT_View::FindSubPane(int32_t paneID, bool deep) const {
  for (ZT_Pane* pane : subPanes_ | std::views::reverse) {
    // Unlike the search by point, this one includes invisible panes and tests a pane before what
    // it contains. Of siblings with the same ID, the one added last is found.
    if (pane->GetPaneID() == paneID) return pane;
    const ZT_View* view = deep ? asView(pane) : nullptr;
    if (ZT_Pane* inner = view ? view->FindSubPane(paneID, true) : nullptr) return inner;
  }
  return nullptr;
}

ZT_M_Commander* ZT_View::FindCurrentTargetPane() const {
  for (ZT_Pane* pane : subPanes_) {
    const ZT_View* view = asView(pane);
    // The panes inside a view are asked before the view itself, so the innermost target is
    // returned.
    if (ZT_M_Commander* inner = view ? view->FindCurrentTargetPane() : nullptr) return inner;
    auto* commander = dynamic_cast<ZT_M_Commander*>(pane);
    if (commander && commander->IsCurrentTarget()) return commander;
  }
  return nullptr;
}

void ZT_View::FinishStreamIn() {
  // Sub-panes finish before the view does, the last added first. The copy is not checked against
  // the list again, so a pane must not delete a sibling that is still to be called.
  for (ZT_Pane* pane : std::vector(subPanes_.rbegin(), subPanes_.rend())) pane->FinishStreamIn();
  OnFinishStreamIn();
}

void ZT_View::DoPostCreate(ZT_M_Commander* commander) {
  for (ZT_Pane* pane : std::vector(subPanes_.rbegin(), subPanes_.rend())) {
    if (ZT_View* view = asView(pane)) view->DoPostCreate(commander);
  }
}

// ---- States: the sub-panes come on after the view, and go off before it.

void ZT_View::Activate() {
  ZT_Pane::Activate();
  // The base call may leave the view waiting for its own superview. The sub-panes are told only
  // once it is really on.
  if (activeState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewActivate);
}

void ZT_View::SuperviewActivate() {
  ZT_Pane::SuperviewActivate();
  if (activeState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewActivate);
}

void ZT_View::Deactivate() {
  if (activeState_ != kTriState_Off) ForEachSubPane(&ZT_Pane::SuperviewDeactivate);
  ZT_Pane::Deactivate();
}

void ZT_View::SuperviewDeactivate() {
  if (activeState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewDeactivate);
  ZT_Pane::SuperviewDeactivate();
}

void ZT_View::Show() {
  ZT_Pane::Show();
  if (visibleState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewShow);
}

void ZT_View::SuperviewShow() {
  ZT_Pane::SuperviewShow();
  if (visibleState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewShow);
}

void ZT_View::Hide() {
  // The sub-panes are told first, while the state still shows that the view was not off. A test
  // after the base call would find it off and skip them.
  if (visibleState_ != kTriState_Off) ForEachSubPane(&ZT_Pane::SuperviewHide);
  ZT_Pane::Hide();
}

void ZT_View::SuperviewHide() {
  if (visibleState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewHide);
  ZT_Pane::SuperviewHide();
}

void ZT_View::Enable() {
  ZT_Pane::Enable();
  if (enableState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewEnable);
}

void ZT_View::SuperviewEnable() {
  ZT_Pane::SuperviewEnable();
  if (enableState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewEnable);
}

void ZT_View::Disable() {
  if (enableState_ != kTriState_Off) ForEachSubPane(&ZT_Pane::SuperviewDisable);
  ZT_Pane::Disable();
}

void ZT_View::SuperviewDisable() {
  if (enableState_ == kTriState_On) ForEachSubPane(&ZT_Pane::SuperviewDisable);
  ZT_Pane::SuperviewDisable();
}

// ---- Geometry, drawing and the mouse

void ZT_View::AdjustToSuperview(ZT_View*) {
  // With the frame at 5, 5 and a scroll position of 600, 0, the image lies at -595, 5 and the
  // origin becomes 595, -5. Port point 5, 5 is then local point 600, 0.
  imageLocation_ = ZT_LongPoint(location_.h(), location_.v()) - scrolled_;
  UpdatePortOrigin();
}

ZT_Point ZT_View::GetDrawingOrigin() const {
  // One long side is enough to switch both axes: an image of 40000 by 100 uses the origin.
  return imageSize_.Width() < INT16_MAX && imageSize_.Height() < INT16_MAX ? GetScrolledAmt() : origin_;
}

void ZT_View::OnSetSize(const ZT_Size& size) {
  ClearLastPrepareDrawPane();
  // Taken before the base call, while size_ is still the old size: going from 100 by 100 to 140 by
  // 105 tells the sub-panes 40 and 5.
  const ZT_Size change = size - size_;
  ZT_Pane::OnSetSize(size);
  ForEachSubPane([&](ZT_Pane& pane) { pane.OnSuperviewSizeChange(change.Width(), change.Height()); });
}

void ZT_View::OnDraw(ZT_Region& region) {
  if (!IsVisible()) return;
  // An empty region asks for all that is visible, not for nothing. The intersection is made on a
  // copy, so the caller's region stays as it was.
  ZT_Region drawn = GetVisibleBounds();
  if (!region.IsEmpty()) drawn.Intersect(region);
  if (!drawn.IsEmpty()) DrawWithAdorners(drawn);
}

void ZT_View::OnPrint(ZT_Region& region, ZT_Canvas* printerCanvas, uint16_t page) {
  ZT_Pane::OnPrint(region, printerCanvas, page);
  ForEachSubPane([&](ZT_Pane& pane) { pane.OnPrint(region, printerCanvas, page); });
}

void ZT_View::HandleMouseDown(ZT_Event& event, ZT_Point& point) {
  // One level is enough, as a nested view repeats the search for its own panes. A click at 15, 15
  // on a pane at 10, 10 is handed on as 5, 5.
  ZT_Pane* pane = FindSubPane(point, false);
  if (!pane) return ZT_Pane::HandleMouseDown(event, point);
  ZT_Point inPane = point - pane->GetPortLocation();
  pane->HandleMouseDown(event, inPane);
}

// ---- The image and scrolling

void ZT_View::SetImageSizeLarge(const ZT_LongSize& size) {
  // The scroll position is not adjusted here. After the image shrinks it can lie past the end
  // until HandleScrollOverhang or a scroll in that direction brings it back.
  imageSize_ = size;
  if (GetSuperview()) GetSuperview()->SubImageChanged(this);
}

ZT_Point ZT_View::ImagePointToLocalPoint(const ZT_LongPoint& point) const {
  // The sum is made in 32 bits before it is cut to 16: an image at -70000 and a point at 70010
  // give 10, which fits.
  const ZT_LongPoint inPort = imageLocation_ + point;
  return ZT_Point(inPort.h(), inPort.v()) + origin_;
}

ZT_LongPoint ZT_View::LocalPointToImagePoint(const ZT_Point& point) const {
  // In this order, what the origin lost by being cut to 16 bits cancels out.
  const ZT_Point inPort = point - origin_;
  return ZT_LongPoint(inPort.h(), inPort.v()) - imageLocation_;
}

ZT_LongPoint ZT_View::ClampedScrollPosition(int64_t h, int64_t v) const {
  const auto clamp = [](int64_t position, int64_t range) {
    return std::clamp<int64_t>(position, 0, std::max<int64_t>(range, 0));
  };
  // The 64-bit sums cannot overflow. An image smaller than the frame gives a negative range, which
  // is raised to 0 because std::clamp needs its limits in order.
  return {clamp(h, int64_t{imageSize_.Width()} - Width()), clamp(v, int64_t{imageSize_.Height()} - Height())};
}

void ZT_View::ScrollViewToLong(int32_t h, int32_t v, bool refresh) {
  const ZT_LongPoint delta = ZT_LongPoint(std::max(h, 0), std::max(v, 0)) - scrolled_;
  ScrollViewByLong(delta.h(), delta.v(), refresh);
}

void ZT_View::ScrollViewByLong(int32_t dh, int32_t dv, bool refresh) {
  const ZT_LongPoint target = ClampedScrollPosition(int64_t{scrolled_.h()} + dh, int64_t{scrolled_.v()} + dv);
  // An overhang that the view was told to keep stays in a direction that is not scrolled.
  const ZT_LongPoint delta(dh == 0 ? 0 : target.h() - scrolled_.h(), dv == 0 ? 0 : target.v() - scrolled_.v());
  // A scroll against the end of the range stops here, without a redraw or a word to the sub-panes
  // or the superview.
  if (delta == ZT_ZERO_LONG_POINT) return;
  scrolled_ += delta;
  // The image moves against the scroll. Both values change by the same delta, so their sum stays
  // the frame's location, as AdjustToSuperview sets it up.
  imageLocation_ -= delta;
  UpdatePortOrigin();

  const ZT_Point step(clampToShort(delta.h()), clampToShort(delta.v()));
  const bool redraw = refresh && IsVisible();
  // Moving pixels pays only if some of them stay in view: in a frame 300 wide a step of 50 does, a
  // step of 650 does not.
  if (redraw && std::abs(step.h()) < Width() && std::abs(step.v()) < Height()) {
    ScrollViewSelf(step.h(), step.v());
  } else {
    // Even unasked: the backing image must not go on showing the old position.
    RefreshIf(true);
  }
  ForEachSubPane([&](ZT_Pane& pane) { pane.HandleSuperviewScrolled(step.h(), step.v(), refresh); });
  if (GetSuperview()) GetSuperview()->SubImageChanged(this);
  // Comes last, so that the sub-panes are drawn at their new places in the same update.
  if (redraw) DoPortUpdate();
}

void ZT_View::ScrollViewSelf(int16_t dh, int16_t dv) {
  // Scrolling right or down moves the pixels left or up, hence the signs.
  if (gui::Widget* window = GetPlatformWindow()) window->scrollPixels(-dh, -dv);
  ClearLastPrepareDrawPane();
}

void ZT_View::HandleScrollOverhang(bool refresh) {
  const ZT_LongPoint target = ClampedScrollPosition(scrolled_.h(), scrolled_.v());
  if (scrollOverhang_ && target != scrolled_) ScrollViewToLong(target.h(), target.v(), refresh);
}

void ZT_View::HandleSuperviewScrolled(int16_t dh, int16_t dv, bool refresh) {
  const ZT_S_BoolRect& bound = GetBindings();
  // A binding to either edge holds the pane still on that axis. Without one it travels with the
  // image: a scroll by 50 moves it by -50.
  const ZT_Point move(bound.left || bound.right ? 0 : -dh, bound.top || bound.bottom ? 0 : -dv);
  if (move != ZT_ZERO_POINT) OnSetLocation(GetLocation() + move, refresh);
}
