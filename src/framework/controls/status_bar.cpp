#include "framework/controls/status_bar.h"

#include "framework/controls/control_support.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/graphics/drawing_helpers.h"
#include "framework/panes/view.h"
#include "platform/gui/range_widgets.h"
#include "platform/gui/system_colors.h"

namespace {

constexpr int32_t kTopBorder = 2;
constexpr int32_t kGap = 2;
constexpr int32_t kTextPadding = 6;
constexpr int16_t kMaxParts = 256;

ZT_E_STATUS_BORDER borderOf(int32_t type) {
  if (type & kStatusPart_NoBorders) return ZT_E_STATUS_BORDER::kNone;
  return type & kStatusPart_PopOut ? ZT_E_STATUS_BORDER::kRaised : ZT_E_STATUS_BORDER::kSunken;
}

}  // namespace

ZT_StatusBar::ZT_StatusBar(ZT_View* superview, const ZT_S_PaneInfo& info, bool docked, bool atBottom, bool sizeGrip)
    : ZT_Pane(superview, info), docked_(docked && superview), atBottom_(atBottom) {
  CreatePaneChildWindow();
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  if (!docked_) return;
  if (atBottom && sizeGrip) {
    sizeGrip_ = std::make_unique<gui::SizeGripWidget>(GetPlatformWindow());
    sizeGrip_->setVisible(true);
  }
  SetBindings({.left = true, .top = !atBottom, .right = true, .bottom = atBottom});
  Dock(Height());
}

void ZT_StatusBar::Dock(int16_t height) {
  height = std::max<int16_t>(height, gui::Font().lineHeight() + kTextPadding);
  const ZT_Size room = GetSuperview()->GetSize();
  OnSetLocation({0, atBottom_ ? room.Height() - height : 0}, true);
  OnSetSize({room.Width(), height});
}

void ZT_StatusBar::SetMinHeight(int16_t height) {
  if (docked_ && GetSuperview()) Dock(height + kTopBorder);
}

void ZT_StatusBar::OnSetSize(const ZT_Size& size) {
  constexpr int32_t kGripEdge = gui::SizeGripWidget::kEdge;
  ZT_Pane::OnSetSize(size);
  if (sizeGrip_) sizeGrip_->move({Width() - kGripEdge, Height() - kGripEdge});
  DoRefresh();
}

// ---- Parts

bool ZT_StatusBar::SetParts(const int32_t* rightEdges, int16_t count) {
  if (!rightEdges || count < 1 || count > kMaxParts) return false;
  parts_.assign(count, {});
  cells_.resize(count);
  for (int16_t index = 0; index < count; ++index) cells_[index].rightEdge = rightEdges[index];
  DoRefresh();
  return true;
}

int16_t ZT_StatusBar::GetParts(int32_t* rightEdges, int16_t count) const {
  for (int16_t part = 1; rightEdges && part <= count && HasCell(part); ++part) {
    rightEdges[part - 1] = cells_[part - 1].rightEdge;
  }
  return static_cast<int16_t>(cells_.size());
}

bool ZT_StatusBar::GetBorders(int32_t* widths) const {
  if (widths) std::ranges::copy(std::array{0, kTopBorder, kGap}, widths);
  return widths != nullptr;
}

ZT_Rect ZT_StatusBar::GetRect(int16_t part) const {
  if (!HasCell(part) || (simple_ && part > 1)) return ZT_ZERO_RECT;
  const auto rightOf = [this](int32_t n) {
    return simple_ || cells_[n - 1].rightEdge == kToEnd ? Width() : cells_[n - 1].rightEdge;
  };
  return {part == 1 ? 0 : rightOf(part - 1) + kGap, kTopBorder, rightOf(part), Height()};
}

std::string ZT_StatusBar::GetText(int16_t part) const { return HasCell(part) ? cells_[part - 1].text.toUtf8() : ""; }

int32_t ZT_StatusBar::GetTextLength(int16_t part) const {
  return HasCell(part) ? cells_[part - 1].type << 16 | static_cast<uint16_t>(GetText(part).size()) : 0;
}

bool ZT_StatusBar::SetText(const CXString& text, int16_t part, int32_t type) {
  if (!HasCell(part)) return false;
  cells_[part - 1].text = text;
  cells_[part - 1].type = type;
  InvalLocalRect(GetRect(part));
  return true;
}

bool ZT_StatusBar::SetSimpleDisplay(bool simple) {
  simple_ = simple;
  DoRefresh();
  return true;
}

ZT_S_StatusBarPart ZT_StatusBar::GetPartInfo(int16_t part) const {
  return part >= 1 && part <= GetNumberParts() ? parts_[part - 1] : ZT_S_StatusBarPart();
}

void ZT_StatusBar::SetPartInfo(const ZT_S_StatusBarPart& info, int16_t part) {
  if (part >= 1 && part <= GetNumberParts()) parts_[part - 1] = info;
  DoRefresh();
}

bool ZT_StatusBar::SetPicture(int16_t part, int16_t pictureNumber) {
  ZT_S_StatusBarPart info = GetPartInfo(part);
  info.picture = new ZT_Picture(pictureNumber, true);
  info.drawingType |= kStatusPart_OwnerDraw;
  SetPartInfo(info, part);
  return true;
}

// ---- Drawing

void ZT_StatusBar::OnDrawSelf(ZT_Region&) {
  for (int16_t part = 1; HasCell(part) && !GetRect(part).IsEmpty(); ++part) DrawCell(part);
}

void ZT_StatusBar::DrawCell(int16_t part) {
  const Cell& cell = cells_[part - 1];
  const bool ownerDrawn = cell.type & kStatusPart_OwnerDraw;
  GetCanvas()->SetForegroundColor(controls::textColorOf(*this));
  ZT_DrawStatusTextAt(GetCanvas(), ownerDrawn ? CXString() : cell.text, GetRect(part), borderOf(cell.type));
  ownerDrawn ? OnOwnerDrawPart(part, GetRect(part)) : DrawPicture(part);
}

void ZT_StatusBar::DrawPicture(int16_t part) {
  const ZT_Ref<ZT_Picture> picture = GetPartInfo(part).picture;
  if (!picture) return;
  const ZT_Rect area = picture->GetRect() + GetRect(part).GetLeftTop();
  if (GetContentBounds().Contains(area)) picture->Draw(GetCanvas(), area);
}

void ZT_StatusBar::OnOwnerDrawPart(int16_t part, const ZT_Rect& rect) {
  const ZT_CanvasPrep drawing(this);
  if (const ZT_Ref<ZT_Picture> picture = GetPartInfo(part).picture) picture->Draw(GetCanvas(), rect);
}
