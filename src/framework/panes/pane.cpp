// A pane's life, its place in the tree, its states and its geometry.
#include "framework/panes/pane.h"

#include <QWidget>

#include "framework/graphics/canvas.h"
#include "framework/graphics/canvas_environment.h"
#include "framework/graphics/picture.h"
#include "framework/menus/menu.h"
#include "framework/panes/adorner.h"
#include "framework/panes/view.h"
#include "platform/gui/accessibility.h"

ZT_Pane* ZT_Pane::sfLastPaneClicked = nullptr;
ZT_Pane* ZT_Pane::sfLastPanePrepared = nullptr;
ZT_Pane* ZT_Pane::sfLastPaneWithMouse = nullptr;

namespace {

ZT_Pane::ToolTipFactory toolTipFactory = nullptr;

/// These three change a state, and answer whether the pane's own hook is due.
bool switchOn(kZT_E_TRI_STATE_FLAG& state, bool superviewIsReady) {
  if (state == kTriState_On) return false;
  state = superviewIsReady ? kTriState_On : kTriState_Latent;
  return superviewIsReady;
}

bool superviewCameOn(kZT_E_TRI_STATE_FLAG& state) {
  if (state == kTriState_Off) return false;
  state = kTriState_On;
  return true;
}

bool superviewWentOff(kZT_E_TRI_STATE_FLAG& state) {
  if (state != kTriState_On) return false;
  state = kTriState_Latent;
  return true;
}

/// A view that is on wakes its sub-panes no more, even if its window has yet to reach the screen.
bool showsItsSubPanes(const ZT_View* view) {
  return view && (view->GetVisibleState() == kTriState_On || view->IsVisible());
}

}  // namespace

ZT_Pane::ZT_Pane(ZT_View* superview, const ZT_S_PaneInfo& info)
    : location_(info.location),
      origin_(-info.location),
      size_(info.size),
      canvas_(std::make_unique<ZT_Canvas>(this)),
      paneID_(info.paneID),
      bindings_(info.bindings),
      printLocation_(info.location),
      printSize_(info.size),
      transparent_(info.transparent),
      clipSiblings_(info.clipSiblings) {
  ZT_Pane::SetSuperview(superview);
  if (!info.visible) {
    visibleState_ = kTriState_Off;
    return;
  }
  if (showsItsSubPanes(superview)) visibleState_ = kTriState_On;
  if (superview && superview->IsActive()) activeState_ = kTriState_On;
}

ZT_Pane::~ZT_Pane() {
  if (window_) window_->setHandler(nullptr);
  if (toolTip_) RemoveAttachment(toolTip_.get());
  toolTip_.reset();
  RefreshAdorners();
  for (ZT_Pane** last : {&sfLastPaneClicked, &sfLastPanePrepared, &sfLastPaneWithMouse}) {
    if (*last == this) *last = nullptr;
  }
  if (superview_) superview_->RemoveSubPane(this);
}

void ZT_Pane::SetSuperview(ZT_View* view, bool) {
  if (view == superview_) return;
  if (superview_) superview_->RemoveSubPane(this);
  superview_ = view;
  if (view) view->AddSubPane(this);
}

void ZT_Pane::SetNULLSuperview() {
  superview_ = nullptr;
  if (window_) window_->setVisible(false);
}

ZT_Window* ZT_Pane::GetContainingWindow() { return superview_ ? superview_->GetContainingWindow() : nullptr; }

ZT_Pane* ZT_Pane::FromWindow(const gui::Widget* window) {
  return window ? dynamic_cast<ZT_Pane*>(window->handler()) : nullptr;
}

void ZT_Pane::CreatePaneChildWindow(ZT_View* superview, const ZT_Point& location, const ZT_Size& size) {
  AdoptWindow(std::make_unique<gui::Widget>(superview ? superview->GetPlatformWindow() : nullptr, transparent_));
  window_->move(location);
  window_->resize(size);
}

void ZT_Pane::CreateChildWindow(std::unique_ptr<QWidget> control) {
  AdoptWindow(std::make_unique<gui::Widget>(std::move(control), nullptr));
}

void ZT_Pane::AdoptWindow(std::unique_ptr<gui::Widget> window) {
  window_ = std::move(window);
  gui::Widget* parent = superview_ ? superview_->GetPlatformWindow() : nullptr;
  if (parent) window_->setParent(parent);
  window_->move(location_);
  window_->resize(size_);
  if (clipSiblings_) window_->lower();
  window_->setEnabled(enableState_ != kTriState_Off);
  window_->setHandler(this);
  ApplyTextTrait();
  On_WM_CTLCOLOR();
  if (parent && visibleState_ == kTriState_On) window_->setVisible(true);
}

// ---- States

bool ZT_Pane::IsVisible() const { return window_ && window_->isVisible() && visibleState_ == kTriState_On; }
bool ZT_Pane::IsSuperviewVisible() const { return superview_ && superview_->IsVisible(); }

void ZT_Pane::Show() {
  if (switchOn(visibleState_, showsItsSubPanes(superview_))) ShowSelf();
}

void ZT_Pane::Activate() {
  if (switchOn(activeState_, IsSuperviewVisible())) ActivateSelf();
}

void ZT_Pane::Enable() {
  // Nothing would wake a pane that waited for an enabled superview merely to be shown.
  const bool isReady = !superview_ || superview_->IsVisible() || superview_->IsEnabled();
  if (switchOn(enableState_, isReady)) EnableSelf();
}

void ZT_Pane::Hide() {
  if (visibleState_ == kTriState_Off) return;
  DoRefresh();
  HideSelf();
  visibleState_ = kTriState_Off;
}

void ZT_Pane::Deactivate() {
  if (activeState_ == kTriState_Off) return;
  DeactivateSelf();
  activeState_ = kTriState_Off;
}

void ZT_Pane::Disable() {
  if (enableState_ == kTriState_Off) return;
  DisableSelf();
  enableState_ = kTriState_Off;
}

void ZT_Pane::SuperviewShow() {
  if (superviewCameOn(visibleState_)) ShowSelf();
}

void ZT_Pane::SuperviewActivate() {
  if (superviewCameOn(activeState_)) ActivateSelf();
}

void ZT_Pane::SuperviewEnable() {
  if (superviewCameOn(enableState_)) EnableSelf();
}

void ZT_Pane::SuperviewHide() {
  if (superviewWentOff(visibleState_)) HideSelf();
}

void ZT_Pane::SuperviewDeactivate() {
  if (superviewWentOff(activeState_)) DeactivateSelf();
}

void ZT_Pane::SuperviewDisable() {
  if (superviewWentOff(enableState_)) DisableSelf();
}

void ZT_Pane::ShowSelf() {
  visibleState_ = kTriState_On;
  if (window_) window_->setVisible(true);
}

void ZT_Pane::HideSelf() {
  if (window_) window_->setVisible(false);
}

void ZT_Pane::EnableSelf() {
  if (window_) window_->setEnabled(true);
}

void ZT_Pane::DisableSelf() {
  if (window_) window_->setEnabled(false);
}

// ---- Geometry

void ZT_Pane::PortToGlobal(ZT_Point& point) const {
  if (window_) point = ZT_Point(window_->toScreen(point));
}

void ZT_Pane::GlobalToPort(ZT_Point& point) const {
  if (window_) point = ZT_Point(window_->fromScreen(point));
}

void ZT_Pane::PortToGlobal(ZT_Rect& rect) const {
  ZT_Point corner = rect.GetLeftTop();
  PortToGlobal(corner);
  rect = {corner, rect.GetSize()};
}

void ZT_Pane::GlobalToPort(ZT_Rect& rect) const {
  ZT_Point corner = rect.GetLeftTop();
  GlobalToPort(corner);
  rect = {corner, rect.GetSize()};
}

void ZT_Pane::LocalToGlobalRect(ZT_Rect& rect) const {
  LocalToPort(rect);
  if (superview_) superview_->PortToGlobal(rect);
}

bool ZT_Pane::clippedByAnySuperview(const ZT_Rect* rect) const {
  const ZT_Rect area = rect ? *rect : GetPortBoundsRect();
  return !GetPortBoundsRect().Contains(area) || (superview_ && superview_->clippedByAnySuperview(&area));
}

void ZT_Pane::DoMove(const ZT_Point& delta, bool refresh) {
  if (delta != ZT_ZERO_POINT) OnSetLocation(location_ + delta, refresh);
}

void ZT_Pane::OnSetLocation(const ZT_Point& location, bool) {
  if (location == location_) return;
  location_ = location;
  AdjustToSuperview(superview_);
  if (window_) window_->move(location);
}

void ZT_Pane::OnSetSize(const ZT_Size& size) {
  if (size == size_) return;
  size_ = size;
  if (IsVisible()) InvalPortRegion(GetPortBoundsRect());
  if (window_) window_->resize(size);
}

void ZT_Pane::SetPortBoundsRect(const ZT_Rect& frame, bool refresh) {
  DoMove(frame.GetLeftTop() - location_, refresh);
  OnSetSize(frame.GetSize());
  RefreshIf(refresh);
}

void ZT_Pane::OnSuperviewSizeChange(int16_t dh, int16_t dv) {
  // The far edge follows when it is bound; the near edge comes along unless it is bound too.
  const ZT_Point farEdges(bindings_.right ? dh : 0, bindings_.bottom ? dv : 0);
  const ZT_Size growth(bindings_.left ? farEdges.h() : 0, bindings_.top ? farEdges.v() : 0);
  ZT_Point move = farEdges;
  move -= growth;
  if (growth != ZT_ZERO_SIZE) OnSetSize(size_ + growth);
  if (move != ZT_ZERO_POINT) SetLocation(location_ + move, true);
}

// ---- Help text and the owner's data

void ZT_Pane::SetToolTipFactory(ToolTipFactory factory) { toolTipFactory = factory; }

void ZT_Pane::SetHelpString(const CXString& text, ZT_E_HELP_STRING_ACTION action) {
  helpString_ = text;
  if (window_) gui::setAccessibleHint(*window_, text.view());
  if (action == kHelpString_ShowToolTip) ZT_Pane::ShowHelpString();
}

CXString ZT_Pane::GetHelpString(const ZT_Point&) { return helpString_.value_or(CXString()); }

void ZT_Pane::ShowHelpString() {
  if (!helpString_ || toolTip_ || !toolTipFactory) return;
  toolTip_ = toolTipFactory(*this);
  if (toolTip_) AddAttachment(toolTip_.get());
}

void ZT_Pane::SetData(void* data, bool refresh) {
  data_ = data;
  RefreshIf(refresh);
}
