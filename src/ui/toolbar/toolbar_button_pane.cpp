#include "ui/toolbar/toolbar_button_pane.h"

#include "framework/app/application.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/graphics/theme.h"
#include "framework/menus/menu.h"
#include "platform/gui/accessibility.h"
#include "ui/toolbar/toolbar.h"

using gui::AccessibleRole;
using gui::MessageCode;

namespace {

constexpr int32_t kArrowZone = 14;
constexpr int32_t kArrowFromRight = 7;
constexpr int32_t kArrowRows = 5;
constexpr int32_t kSeparatorInset = 7;
constexpr int32_t kHighlightInset = 3;
constexpr gui::Size kHighlightCorner{6, 6};
constexpr int32_t kHoverTint = 10;
constexpr int32_t kPressedTint = 30;
constexpr double kDisabledVeil = 0.6;

}  // namespace

CUI_ToolbarButtonPane::CUI_ToolbarButtonPane(CUI_Toolbar* toolbar, ZT_View* view, const ZT_S_PaneInfo& info,
                                             CUI_ToolbarButton* button)
    : CUI_AbstractToolbarButton(toolbar, button), ZT_Pane(view, info) {
  CreatePaneChildWindow();
  gui::setAccessibleRole(*GetPlatformWindow(),
                         button->isSeparator() ? AccessibleRole::kSeparator : AccessibleRole::kButton);
  button->setParent(this);
}

bool CUI_ToolbarButtonPane::showState(CUI_ToolbarButton::State bit, bool on) {
  if (!changeState(bit, on)) return true;
  gui::setAccessibleState(*GetPlatformWindow(), isEnabledButton(), getButton()->hasState(CUI_ToolbarButton::kChecked));
  DoRefresh();
  return true;
}

bool CUI_ToolbarButtonPane::setPicture(tPictureStyle style, CUI_Image* image) {
  getButton()->setPicture(style, image);
  DoRefresh();
  return true;
}

bool CUI_ToolbarButtonPane::setPicture(tPictureStyle style, ZT_Icon* icon) {
  getButton()->setPicture(style, icon);
  DoRefresh();
  return true;
}

// ---- Drawing

void CUI_ToolbarButtonPane::OnDrawSelf(ZT_Region&) {
  drawHighlight();
  drawButton();
  if (popupMenu_) drawPopupArrow();
}

tPictureStyle CUI_ToolbarButtonPane::pictureStyle() const {
  if (!isEnabledButton()) return kPicture_Disabled;
  if (getButton()->hasState(CUI_ToolbarButton::kMouseInside) && !pressed_) return kPicture_Over;
  return getButton()->hasState(CUI_ToolbarButton::kChecked) ? kPicture_Down : kPicture_Normal;
}

/// So that a button needs only one picture to show all of its states.
void CUI_ToolbarButtonPane::drawHighlight() {
  const bool checked = getButton()->hasState(CUI_ToolbarButton::kChecked);
  if (!isEnabledButton() || pictureStyle() == kPicture_Normal) return;
  const gui::Color background = GetEffectiveBackgroundColor();
  const gui::Color color = checked ? theme::mixed(background, theme::accent(), kPressedTint)
                                   : theme::mixed(background, theme::text(), kHoverTint);
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  const gui::PortStateGuard state(port);
  port.state().pen = {color};
  port.state().brush = {color};
  port.drawRoundedRectangle({0, kHighlightInset, Width(), Height() - kHighlightInset}, kHighlightCorner);
}

bool CUI_ToolbarButtonPane::drawPicture(const ZT_Rect& area) {
  // A symbol chooses its greys by it.
  GetCanvas()->SetBackgroundColor(GetEffectiveBackgroundColor());
  const CUI_ToolbarButton& button = *getButton();
  if (ZT_Icon* icon = nullptr; button.getPicture(pictureStyle(), &icon)) {
    const ZT_Point corner((area.Width() - icon->Width()) / 2, (area.Height() - icon->Height()) / 2);
    icon->Draw(GetCanvas(), {corner, ZT_Size(icon->Width(), icon->Height())});
    return true;
  }
  CUI_Image* image = nullptr;
  CUI_Image* normal = nullptr;
  if (!button.getPicture(pictureStyle(), &image)) return false;
  image->DrawCentered(GetCanvas(), area);
  if (!isEnabledButton() && button.getPicture(kPicture_Normal, &normal) && image == normal) {
    const gui::Image veil({1, 1}, GetEffectiveBackgroundColor());
    GetCanvas()->GetPlatformPort()->drawImage(veil, veil.bounds(), area, gui::CopyMode::kCopy, kDisabledVeil);
  }
  return true;
}

bool CUI_ToolbarButtonPane::drawButton() {
  const ZT_CanvasPrep drawing(this);
  if (!getButton()->isSeparator()) return drawPicture(GetVisibleBounds());
  const int32_t x = Width() / 2;
  drawing.GetPlatformPort()->fill(gui::Rect{x, kSeparatorInset, x + 1, Height() - kSeparatorInset}, {theme::line()});
  return true;
}

void CUI_ToolbarButtonPane::drawPopupArrow() {
  const ZT_CanvasPrep drawing(this);
  const int32_t tip = Width() - kArrowFromRight;
  for (int32_t row = 0; row < kArrowRows; ++row) {
    const int32_t reach = kArrowRows - 1 - row;
    const int32_t y = Height() / 2 + row;
    drawing.GetPlatformPort()->fill(gui::Rect{tip - reach, y, tip + reach + 1, y + 1},
                                    {theme::text(isEnabledButton())});
  }
}

// ---- The mouse

gui::Result CUI_ToolbarButtonPane::HandleWinProcMessage(const gui::Message& message) {
  const ZT_Point point(message.position);
  switch (message.code) {
    case MessageCode::kLeftButtonDown:
    case MessageCode::kLeftDoubleClick:
      On_WM_LBUTTONDOWN(point);
      return 0;
    case MessageCode::kRightButtonDown:
    case MessageCode::kRightDoubleClick:
      On_WM_RBUTTONDOWN(point);
      return 0;
    case MessageCode::kLeftButtonUp:
    case MessageCode::kRightButtonUp:
      On_WM_LBUTTONUP(point);
      return 0;
    case MessageCode::kContextMenu:
      return 0;
    default:
      return ZT_Pane::HandleWinProcMessage(message);
  }
}

void CUI_ToolbarButtonPane::OnMouseOn(ZT_Point& point) {
  showState(CUI_ToolbarButton::kMouseInside, isEnabledButton() && GetVisibleBounds().Contains(point));
}

void CUI_ToolbarButtonPane::On_WM_LBUTTONDOWN(const ZT_Point& point) {
  if (!isEnabledButton()) return;
  pressed_ = true;
  checkButton();
  DoRefresh();
  if (popupMenu_ && point.h() > Width() - kArrowZone) DoPopupMenuClick();
}

void CUI_ToolbarButtonPane::On_WM_LBUTTONUP(const ZT_Point& point) {
  if (!pressed_) return;
  endPress();
  if (isEnabledButton()) OnMouseUp(point);
  ZT_M_Commander::UpdateMenus();
  if (ZT_Application* application = ZT_Application::Instance()) application->UpdateToolbarStatus();
}

void CUI_ToolbarButtonPane::endPress() {
  pressed_ = false;
  uncheckButton();
  OnMouseOut();
}

void CUI_ToolbarButtonPane::OnMouseUp(const ZT_Point& point) {
  if (GetVisibleBounds().Contains(point)) {
    getToolbar()->OnHandleToolbarCommand(getButton()->command);
  } else if (ZT_Pane* under = GetSuperview()->FindSubPane(GetLocation() + point, false)) {
    // As if the mouse had moved there, so that the item also hears of its leaving.
    sfLastPaneWithMouse = under;
    under->OnMouseIn();
  }
}

void CUI_ToolbarButtonPane::setPopupMenu(ZT_Menu* menu, PopupWillShow willShow, PopupItemChosen itemChosen,
                                         void* userData) {
  popupMenu_ = menu;
  popupWillShow_ = std::move(willShow);
  popupItemChosen_ = std::move(itemChosen);
  popupUserData_ = userData;
  DoRefresh();
}

void CUI_ToolbarButtonPane::DoPopupMenuClick() {
  if (!popupMenu_) return;
  const auto alive = GetPlatformWindow()->weak();
  if (popupWillShow_) popupWillShow_(popupUserData_);
  ZT_Point where(0, Height());
  PortToGlobal(where);
  const int16_t item = popupMenu_->DoPopup(GetContainingWindow(), where);
  if (alive.expired()) return;
  // The menu has taken the release.
  endPress();
  // A copy, since the choice may delete the pane.
  if (const PopupItemChosen chosen = popupItemChosen_; chosen && item != 0) chosen(popupUserData_, item);
  if (ZT_Application* application = ZT_Application::Instance()) application->UpdateToolbarStatus();
}
