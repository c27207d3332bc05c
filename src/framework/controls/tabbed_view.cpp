#include "framework/controls/tabbed_view.h"

#include "framework/core/exceptions.h"
#include "framework/windows/window.h"
#include "platform/gui/system_colors.h"
#include "platform/gui/tab_widget.h"

namespace {

constexpr int16_t kFrameWidth = 2;
constexpr int16_t kContentMargin = 3;

}  // namespace

ZT_TabbedView::ZT_TabbedView(ZT_View* superview, const ZT_S_TabbedViewProperty& property, const ZT_S_TabInfo* tabs,
                             bool resizeFreely)
    : ZT_View(superview, property.paneInfo, false),
      ZT_M_Commander(superview ? superview->GetContainingWindow() : nullptr),
      resizeFreely_(resizeFreely),
      imageList_(new ZT_ImageList) {
  eraseOnPaint_ = false;
  AdoptWindow(std::make_unique<gui::TabWidget>());
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  if (property.tabStyle & kTabStyle_ToolTips) {
    toolTips_ = std::make_unique<ZT_ToolTip>(GetContainingWindow(), GetPlatformWindow(), property.toolTipMode);
  }
  for (int16_t n = 1; tabs && n <= property.tabCount; ++n) InsertTab(n, tabs[n - 1]);
}

gui::TabWidget& ZT_TabbedView::Tabs() const { return static_cast<gui::TabWidget&>(*GetPlatformWindow()); }

// ---- Tabs

ZT_S_TabProperty* ZT_TabbedView::GetTabProperty(int16_t n) const {
  return n >= 1 && n <= GetNumberTabs() ? tabs_[n - 1].get() : nullptr;
}

std::unique_ptr<ZT_S_TabProperty> ZT_TabbedView::SetTabProperty(int16_t n, std::unique_ptr<ZT_S_TabProperty> property) {
  if (property && GetTabProperty(n)) tabs_[n - 1].swap(property);
  return property;
}

void ZT_TabbedView::InsertTab(int16_t n, const ZT_S_TabInfo& info) {
  n = std::clamp<int16_t>(n, 1, GetNumberTabs() + 1);
  auto tab = std::make_unique<ZT_S_TabProperty>(info.title, info.bitmap);
  if (info.bitmap != ZT_S_TabInfo::kNoBitmap && imageList_) {
    imageList_->AddBitmap(info.bitmap);
    tab->imageIndex = static_cast<int16_t>(imageList_->GetImageCount());
  }
  tabs_.insert(tabs_.begin() + n - 1, std::move(tab));
  Tabs().insert(n - 1, info.title);
  if (n <= selectedTab_) ++selectedTab_;
  // Nothing will show a view that is on screen already, which is when it would select its first tab.
  if (GetNumberTabs() == 1 && IsVisible()) ChangeTab(1, false);
  UpdateToolTips();
}

void ZT_TabbedView::DeleteTab(int16_t n) {
  if (!GetTabProperty(n)) return;
  tabs_.erase(tabs_.begin() + n - 1);
  Tabs().remove(n - 1);
  if (n <= selectedTab_) selectedTab_ = n == selectedTab_ ? 0 : selectedTab_ - 1;
  UpdateToolTips();
}

void ZT_TabbedView::DeleteAllTabs() {
  while (!tabs_.empty()) DeleteTab(GetNumberTabs());
}

void ZT_TabbedView::SetTabText(int16_t n, const CXString& text) {
  ZT_S_TabProperty* tab = GetTabProperty(n);
  if (!tab || tab->title == text) return;
  tab->title = text;
  TabCtrl_SetItem_Unicode(n - 1, text);
}

bool ZT_TabbedView::TabCtrl_SetItem_Unicode(int32_t item, const CXString& text) {
  if (item < 0 || item >= GetNumberTabs()) return false;
  Tabs().setTitleAt(item, text);
  UpdateToolTips();
  return true;
}

bool ZT_TabbedView::TabCtrl_GetItem_Unicode(int32_t item, CXString* text) const {
  if (!text || item < 0 || item >= GetNumberTabs()) return false;
  *text = Tabs().titleAt(item);
  return true;
}

void ZT_TabbedView::RemoveImage(int16_t n) {
  ZT_S_TabProperty* tab = GetTabProperty(n);
  if (!tab) throw ZT_MemoryException();
  tab->imageIndex = ZT_S_TabProperty::kNoImage;
}

void ZT_TabbedView::SetToolTips(std::unique_ptr<ZT_ToolTip> toolTips) {
  toolTips_ = std::move(toolTips);
  UpdateToolTips();
}

void ZT_TabbedView::UpdateToolTips() {
  if (!toolTips_) return;
  toolTips_->RemoveToolsForPane(this);
  for (int16_t n = 1; n <= GetNumberTabs(); ++n) toolTips_->AddTool(this, GetTabBounds(n), tabs_[n - 1]->title, n);
}

// ---- Selection

int16_t ZT_TabbedView::GetSelectedTab() const { return static_cast<int16_t>(Tabs().current() + 1); }

void ZT_TabbedView::SelectTab(int16_t n, bool redraw, bool broadcast) {
  RefreshIf(redraw);
  if (n != selectedTab_) previousTab_ = selectedTab_;
  ChangeTab(n, broadcast);
}

void ZT_TabbedView::ChangeTab(int16_t n, bool broadcast) {
  const auto window = Tabs().weak();
  const bool changes = n != selectedTab_;
  if (changes) HideSubPanes(selectedTab_);
  selectedTab_ = n;
  Tabs().setCurrent(n - 1);
  if (changes && broadcast) BroadcastMessage({this, kMessageType_Selection, n});
  if (!window.expired()) ShowSubPanes(selectedTab_);
}

void ZT_TabbedView::ShowSelf() {
  ZT_View::ShowSelf();
  ForEachSubPane([this](ZT_Pane& pane) {
    if (!BelongsToATab(&pane)) pane.SuperviewShow();
  });
  ChangeTab(std::min(std::max<int16_t>(selectedTab_, 1), GetNumberTabs()), false);
}

void ZT_TabbedView::SetTargetSelf() {
  SetFocus(true);
  Tabs().setFocus();
}

gui::Result ZT_TabbedView::On_WM_NOTIFY(const gui::Message& message) {
  if (message.notification == gui::Notification::kSelectionChanged) ChangeTab(GetSelectedTab(), true);
  return 0;
}

gui::Result ZT_TabbedView::HandleWinProcMessage(const gui::Message& message) {
  if (message.code != gui::MessageCode::kLeftButtonDown) return ZT_View::HandleWinProcMessage(message);
  const auto window = Tabs().weak();
  SwitchTarget(this);
  return window.expired() ? 0 : gui::Widget::passOn(message);
}

// ---- The panes of the tabs

std::vector<ZT_Pane*> ZT_TabbedView::PanesOf(int16_t n) const {
  return GetTabProperty(n) ? GetTabProperty(n)->subPanes : std::vector<ZT_Pane*>();
}

bool ZT_TabbedView::BelongsToATab(const ZT_Pane* pane) const {
  return std::ranges::any_of(tabs_, [&](const auto& tab) { return std::ranges::count(tab->subPanes, pane) != 0; });
}

void ZT_TabbedView::AddSubPane(int16_t n, ZT_Pane* pane) {
  if (!pane || !GetTabProperty(n)) return;
  if (n != selectedTab_) pane->SuperviewHide();
  GetTabProperty(n)->subPanes.push_back(pane);
}

void ZT_TabbedView::OnSubPaneRemoved(ZT_Pane* pane) {
  for (const auto& tab : tabs_) std::erase(tab->subPanes, pane);
}

ZT_Pane* ZT_TabbedView::FindSubPane(int16_t n, int32_t paneID, bool deep) const {
  for (ZT_Pane* pane : PanesOf(n)) {
    if (pane->GetPaneID() == paneID) return pane;
    const auto* view = deep ? dynamic_cast<ZT_View*>(pane) : nullptr;
    if (ZT_Pane* found = view ? view->FindSubPane(paneID, true) : nullptr) return found;
  }
  return nullptr;
}

void ZT_TabbedView::ShowSubPanes(int16_t n) {
  for (ZT_Pane* pane : PanesOf(n)) pane->SuperviewShow();
}

void ZT_TabbedView::HideSubPanes(int16_t n) {
  for (ZT_Pane* pane : PanesOf(n)) pane->SuperviewHide();
}

void ZT_TabbedView::DeleteSubPanes(int16_t n) {
  for (ZT_S_TabProperty* tab = GetTabProperty(n); tab && !tab->subPanes.empty();) {
    ZT_Pane* pane = tab->subPanes.back();
    tab->subPanes.pop_back();
    if (pane->GetSuperview() == this) DeleteSubPane(pane);
  }
}

// ---- Geometry

ZT_Rect ZT_TabbedView::GetTabBounds(int16_t n) const { return ZT_Rect(Tabs().tabRect(n - 1)); }
int16_t ZT_TabbedView::GetTabHeight() const { return static_cast<int16_t>(Tabs().rowHeight()); }
void ZT_TabbedView::UpdateSpinControl() { Tabs().setCurrent(Tabs().current()); }

void ZT_TabbedView::SetTabSize(int16_t width, int16_t height) {
  Tabs().setTabSize({width, height});
  UpdateToolTips();
}

void ZT_TabbedView::SetPadding(int16_t padding) {
  Tabs().setPadding(padding);
  UpdateToolTips();
}

ZT_Rect ZT_TabbedView::GetContentInsets() { return {kFrameWidth, GetTabHeight(), kFrameWidth, kFrameWidth}; }

ZT_Rect ZT_TabbedView::GetContentBounds() const {
  ZT_Rect bounds = GetLocalBounds();
  bounds.Inset(ZT_Rect(kFrameWidth, GetTabHeight(), kFrameWidth, kFrameWidth));
  return bounds;
}

int16_t ZT_TabbedView::ContentWidth() const { return GetContentBounds().Width() - 2 * kContentMargin; }
int16_t ZT_TabbedView::ContentHeight() const { return GetContentBounds().Height() - 2 * kContentMargin; }

void ZT_TabbedView::OnSetSize(const ZT_Size& size) {
  if (resizeFreely_ || size.Width() >= Width() || size.Width() > Tabs().rowWidth()) ZT_View::OnSetSize(size);
}
