/*
 * Gives a panel its identity, its optional title bar and its saved layout. The record constructor
 * reads the same keys that GetLayout writes. An empty title switches off the bar in the content
 * rectangle, the minimum size and the drawing alike, and the first title that is not empty creates
 * the close box. A click on that box comes in through ListenForMessage, which posts close() to the
 * event loop. From there the panel is removed through its split view, or deletes itself if it has
 * none.
 */
#include "ui/views/base_view.h"

#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/event_loop.h"
#include "ui/buttons/image_button.h"
#include "ui/views/layout_keys.h"
#include "ui/views/split_view.h"

using gui::AccessibleRole;

namespace {

constexpr int32_t kCloseString = 52015;
constexpr int16_t kMinEdge = 50;
constexpr int16_t kCloseBoxTop = 4;
constexpr int16_t kCloseBoxFromRight = 14;
/// Eight points.
constexpr int32_t kTitlePixelSize = 11;

}  // namespace

CUI_BaseView::CUI_BaseView(ZT_View* superview, FourCC viewClass, const ZT_Size& size)
    : ZT_View(superview, {ZT_ZERO_POINT, size}), class_(viewClass) {}

CUI_BaseView::CUI_BaseView(ZT_View* superview, IPack* record) : CUI_BaseView(superview, 0, ZT_ZERO_SIZE) {
  layout_ = record;
  // A missing key leaves the value as it was initialised. A record without an ID thus keeps the
  // freshly generated one, and one without sizes gives 0.
  const auto read = [record](FourCC key, auto& value) { packs::readIfPresent(record, key, &value); };
  read(layout::kID, id_);
  read(layout::kClass, class_);
  // The width is still 0 here, so a new close box is first placed at -14. The OnSetSize at the end
  // of the constructor moves it to its proper place.
  setTitle(packs::find<CXString>(record, layout::kTitle).value_or(CXString()));

  ZT_S_BoolRect bound;
  read(layout::kBoundLeft, bound.left);
  read(layout::kBoundTop, bound.top);
  read(layout::kBoundRight, bound.right);
  read(layout::kBoundBottom, bound.bottom);
  SetBindings(bound);

  int16_t width = 0;
  int16_t height = 0;
  read(layout::kWidth, width);
  read(layout::kHeight, height);
  read(layout::kCollapsed, collapsed_);
  read(layout::kCollapsedHeight, collapsedHeight_);
  read(layout::kExpandedHeight, expandedHeight_);
  // A collapsed panel starts at its collapsed height: with a saved height of 200 and a collapsed
  // height of 16, it gets 16.
  CUI_BaseView::OnSetSize({width, collapsed_ ? collapsedHeight_ : height});
}

CUI_BaseView::~CUI_BaseView() {
  // Set before the sub-panes go, so that code reached during their deletion can ask
  // wasInDestructor. The subclass part is already destroyed by now, and virtual calls on this
  // object end in this class.
  inDestructor_ = true;
  DeleteSubPanes();
}

bool CUI_BaseView::GetLayout(IPack** result) {
  using namespace layout;
  const ZT_S_BoolRect& bound = GetBindings();
  const auto record = packs::record(kID, id_, kTitle, title_, kClass, class_, kWidth, Width(), kHeight, Height());
  // The chain stops at the first put that fails, and the record is handed out only after all have
  // succeeded.
  return record && packs::put(record, kBoundLeft, bound.left, kBoundTop, bound.top) &&
         packs::put(record, kBoundRight, bound.right, kBoundBottom, bound.bottom) &&
         packs::put(record, kCollapsed, collapsed_, kCollapsedHeight, collapsedHeight_) &&
         packs::put(record, kExpandedHeight, expandedHeight_) && SUCCEEDED(record.handOut(result));
}

void CUI_BaseView::setTitle(const CXString& title) {
  title_ = title;
  if (GetPlatformWindow()) {
    gui::setAccessibleRole(*GetPlatformWindow(), title.isEmpty() ? AccessibleRole::kContainer : AccessibleRole::kGroup);
    gui::setAccessibleName(*GetPlatformWindow(), title);
  }
  DoRefresh();
  // The images and the box are made once. Later title changes merely show or hide the box.
  if (closeBox_) return title.isEmpty() ? closeBox_->Hide() : closeBox_->Show();
  if (title.isEmpty()) return;

  titleLeft_.initialize(u"MiniWindowTitleLeft.png", baseLibraryModule());
  titleMiddle_.initialize(u"MiniWindowTitleMiddle.png", baseLibraryModule());
  titleRight_.initialize(u"MiniWindowTitleRight.png", baseLibraryModule());
  closeBox_ = new CUI_ImageButton(this, ZT_ZERO_POINT, u"MiniCloseBox.png", baseLibraryModule());
  closeBox_->SetHelpString(moduleString(kCloseString));
  closeBox_->AddListener(this);
  placeCloseBox();
}

// The content begins below the title bar: a titled panel of 200 by 100 gives {0, 16, 200, 100}.
ZT_Rect CUI_BaseView::getViewContentRect() const { return {0, title_.isEmpty() ? 0 : kTitleHeight, Width(), Height()}; }

ZT_Size CUI_BaseView::GetMinSize() { return {kMinEdge, kMinEdge + (title_.isEmpty() ? 0 : kTitleHeight)}; }

void CUI_BaseView::OnSetSize(const ZT_Size& size) {
  ZT_View::OnSetSize(size);
  // Comes after the base call because the box is placed from the new width.
  placeCloseBox();
}

void CUI_BaseView::placeCloseBox() {
  if (closeBox_) closeBox_->SetLocation({Width() - kCloseBoxFromRight, kCloseBoxTop}, true);
}

void CUI_BaseView::OnSubPaneRemoved(ZT_Pane* pane) {
  // The box is a sub-pane and can be deleted without this class asking for it. Clearing the
  // pointer keeps placeCloseBox, setTitle and ListenForMessage from using a dead one.
  if (pane == closeBox_) closeBox_ = nullptr;
}

// Takes a snapshot of the size at the time of the call; later resizing does not update it.
void CUI_BaseView::setFixSize(bool fixed) {
  fixed_ = fixed;
  if (fixed) fixedSize_ = GetSize();
}

bool CUI_BaseView::getFixSize(ZT_Size& size) const {
  // Written even when the answer is false, so callers must test the answer before using the size.
  size = fixedSize_;
  return fixed_;
}

void CUI_BaseView::getCollapsedState(bool* collapsed, int16_t* collapsedHeight, int16_t* expandedHeight) const {
  if (collapsed) *collapsed = collapsed_;
  if (collapsedHeight) *collapsedHeight = collapsedHeight_;
  if (expandedHeight) *expandedHeight = expandedHeight_;
}

// Only records the state and resizes nothing. Heights left out are reset to kNoHeight, so read any
// old height that is still needed first.
void CUI_BaseView::setCollapsedState(bool collapsed, int16_t collapsedHeight, int16_t expandedHeight) {
  collapsed_ = collapsed;
  collapsedHeight_ = collapsedHeight;
  expandedHeight_ = expandedHeight;
}

void CUI_BaseView::ListenForMessage(ZT_Message& message) {
  if (!closeBox_ || message.GetSender() != closeBox_ || !closeBox_->GetValue()) return;
  // The close box is still handling its click.
  gui::post([this, alive = GetPlatformWindow()->weak()] {
    // The panel may be deleted between the post and this call, so the weak reference is tested
    // before the object is touched.
    if (!alive.expired()) close();
  });
}

void CUI_BaseView::close() {
  // The split view must drop the panel from its list and share out the space again. On either path
  // the object may be gone afterwards, so nothing may follow.
  if (auto* splitView = dynamic_cast<CUI_SplitView*>(GetSuperview())) return splitView->RemoveSubView(this, true);
  delete this;
}

void CUI_BaseView::drawTitleBackground() {
  ZT_Canvas* canvas = GetCanvas();
  canvas->GetPlatformPort()->fill(gui::Rect{0, 0, Width(), kTitleHeight}, {theme::face()});
  const int32_t start = titleLeft_.getSize().Width();
  const int32_t end = Width() - titleRight_.getSize().Width();
  const int32_t step = titleMiddle_.getSize().Width();
  titleLeft_.Draw(canvas, {0, 0, start, kTitleHeight});
  // Tiles the middle image between the two ends. With a width of 100, ends of 10 and a step of 30,
  // pieces start at 10, 40 and 70, and the last is cut to 20. An image without width would loop
  // for ever but for the test of step.
  for (int32_t x = start; step > 0 && x < end; x += step) {
    const ZT_Rect piece(0, 0, std::min(step, end - x), kTitleHeight);
    titleMiddle_.Draw(canvas, piece + ZT_Point(x, 0), &piece);
  }
  titleRight_.Draw(canvas, {end, 0, Width(), kTitleHeight});
}

void CUI_BaseView::OnDrawSelf(ZT_Region&) {
  if (title_.isEmpty()) return;
  drawTitleBackground();
  ZT_Rect room(0, 0, Width(), kTitleHeight);
  drawTitleParts(room);
  room.SetLeft(room.left() + titleLeft_.getSize().Width());
  // The text stays clear of the close box even if the subclass left the full width, while a
  // narrower limit set by the subclass is kept.
  room.SetRight(std::min<int32_t>(room.right(), Width() - kCloseBoxFromRight));

  gui::Port& port = *GetCanvas()->GetPlatformPort();
  const gui::PortStateGuard state(port);
  port.state().font = gui::Font({.pixelSize = kTitlePixelSize});
  port.state().textColor = theme::text();
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.drawText(room, title_.view(), {.singleLine = true, .centerVertically = true, .endEllipsis = true});
}
