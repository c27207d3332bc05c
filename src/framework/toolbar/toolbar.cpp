// A tool bar's buttons: their records, places, look and clicks.
#include "framework/toolbar/toolbar.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/numbered_resource.h"
#include "framework/toolbar/toolbar_window.h"
#include "platform/gui/input.h"
#include "platform/gui/menu.h"
#include "platform/gui/system_colors.h"

using gui::MessageCode;

namespace {

constexpr int16_t kSeparatorWidth = 8;
constexpr int16_t kDockIndent = 12;
constexpr int16_t kTopMargin = 2;
constexpr int16_t kPushedStates = kToolState_Checked | kToolState_Pressed;

void setBit(int16_t& bits, int16_t bit, bool on) { bits = static_cast<int16_t>(on ? bits | bit : bits & ~bit); }

}  // namespace

bool ZT_S_TBar_ButtonProperty::operator==(const ZT_S_TBar_ButtonProperty& b) const {
  return image == b.image && command == b.command && state == b.state && style == b.style &&
         stringIndex == b.stringIndex;
}

ZT_Toolbar::ZT_Toolbar(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                       int32_t toolTipStringResID, bool useLiveTracking, bool dockable, bool withDivider)
    : ZT_View(superview, info),
      ZT_M_Commander(superCommander),
      toolTip_(std::make_unique<ZT_ToolTip>(GetContainingWindow(), GetPlatformWindow(), toolTipStringResID)),
      toolTipStringResID_(toolTipStringResID),
      liveTracking_(useLiveTracking),
      dockable_(dockable),
      withDivider_(withDivider) {
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
}

// ---- Buttons

void ZT_Toolbar::AddBitmap(int16_t bitmapNumber, int16_t) { SetBitmap(graphics::loadBitmap(bitmapNumber)); }

void ZT_Toolbar::SetBitmap(const gui::Image& strip) {
  strip_ = strip;
  DoRefresh();
}

void ZT_Toolbar::AddButtons(int16_t count, const ZT_S_TBar_ButtonInfo* infos) {
  for (const ZT_S_TBar_ButtonInfo& info : std::span(infos, std::max<int16_t>(count, 0))) {
    const bool checked = info.state & kPushedStates;
    buttons_.push_back({{info.image, info.command, info.state, info.style, info.stringIndex, checked}, info.state});
  }
  DoRefresh();
}

void ZT_Toolbar::SetButtonSize(int16_t buttonWidth, int16_t buttonHeight, int16_t bitmapWidth, int16_t bitmapHeight) {
  buttonSize_.Set(buttonWidth, buttonHeight);
  bitmapSize_.Set(bitmapWidth, bitmapHeight);
  DoRefresh();
}

void ZT_Toolbar::SetUseLiveTracking(bool use) { RefreshIf(std::exchange(liveTracking_, use) != use); }

ZT_S_TBar_ButtonProperty ZT_Toolbar::GetButtonInfo(int16_t index) const {
  return Exists(index) ? buttons_[index - 1].record : ZT_S_TBar_ButtonProperty();
}

void ZT_Toolbar::SetButtonInfo(const ZT_S_TBar_ButtonProperty& record, int16_t index) {
  if (Exists(index)) buttons_[index - 1].record = record;
}

int16_t ZT_Toolbar::FindButtonIndexFromCommand(int32_t command) const {
  const auto found = std::ranges::find(buttons_, command, [](const Button& button) { return button.record.command; });
  return static_cast<int16_t>(found == buttons_.end() ? 0 : found - buttons_.begin() + 1);
}

int16_t ZT_Toolbar::FindButtonIndexFromButtonProperty(const ZT_S_TBar_ButtonProperty& record) const {
  const auto found = std::ranges::find(buttons_, record, &Button::record);
  return static_cast<int16_t>(found == buttons_.end() ? 0 : found - buttons_.begin() + 1);
}

void ZT_Toolbar::SetState(int16_t index, int16_t bit, bool on) {
  if (Exists(index)) setBit(buttons_[index - 1].state, bit, on);
  DoRefresh();
}

void ZT_Toolbar::PushButton(int32_t command, int16_t bit, bool on) {
  const int16_t index = FindButtonIndexFromCommand(command);
  if (!Exists(index)) return;
  ZT_S_TBar_ButtonProperty& record = buttons_[index - 1].record;
  record.checked = on;
  if (record.style == kToolStyle_Button) setBit(record.state, kToolState_Pressed, on);
  if (record.style & kToolStyle_Check) setBit(record.state, kToolState_Checked, on);
  SetState(index, bit, on);
}

void ZT_Toolbar::SetButtonIndeterminate(int32_t command, bool on) {
  const int16_t index = FindButtonIndexFromCommand(command);
  if (Exists(index)) setBit(buttons_[index - 1].record.state, kToolState_Indeterminate, on);
  SetState(index, kToolState_Indeterminate, on);
}

void ZT_Toolbar::Customize() {
  const auto menu = std::make_shared<gui::Menu>();
  for (int16_t index = 1; Exists(index); ++index) {
    gui::MenuItem& item = menu->items.emplace_back();
    item.text = toolTip_->GetToolFromCommand(GetButtonInfo(index).command).text.view();
    if (item.text.empty()) item.text = CXString::formatted(u"Button %d", index).view();
    item.command = index;
    item.separator = GetButtonInfo(index).style & kToolStyle_Separator;
    item.checked = !Has(index, kToolState_Hidden);
  }
  const auto window = GetPlatformWindow()->weak();
  const auto chosen = static_cast<int16_t>(menu->popUp(gui::mouseScreenPosition(), nullptr).value_or(0));
  if (!window.expired()) SetState(chosen, kToolState_Hidden, !Has(chosen, kToolState_Hidden));
}

// ---- Places

int16_t ZT_Toolbar::WidthOf(int16_t index) const {
  if (Has(index, kToolState_Hidden)) return 0;
  return GetButtonInfo(index).style & kToolStyle_Separator ? kSeparatorWidth : buttonSize_.Width();
}

ZT_Rect ZT_Toolbar::GetButtonBounds(int16_t index) const {
  if (!Exists(index)) return ZT_ZERO_RECT;
  int32_t left = dockable_ ? kDockIndent : 0;
  for (int16_t before = 1; before < index; ++before) left += WidthOf(before);
  return {ZT_Point(left, kTopMargin), ZT_Size(WidthOf(index), buttonSize_.Height())};
}

ZT_Rect ZT_Toolbar::GetTotalButtonBounds() const { return {0, 0, GetButtonBounds(GetButtonCount()).right(), Height()}; }

ZT_Size ZT_Toolbar::GetBestSize() {
  int32_t width = 1;
  for (int16_t index = 1; Exists(index); ++index) width += WidthOf(index);
  return {width, bitmapSize_.Height() + 1};
}

int16_t ZT_Toolbar::ButtonAt(const ZT_Point& point) const {
  for (int16_t index = 1; Exists(index); ++index) {
    const bool isButton = WidthOf(index) > 0 && !(GetButtonInfo(index).style & kToolStyle_Separator);
    if (isButton && GetButtonBounds(index).Contains(point)) return Has(index, kToolState_Enabled) ? index : 0;
  }
  return 0;
}

// ---- Drawing

void ZT_Toolbar::OnDrawSelf(ZT_Region&) {
  constexpr int16_t kGripLeft = 4;
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  if (withDivider_) port.drawEdge(GetLocalBounds(), gui::Edge::kTop, gui::Relief::kSunken);
  for (int32_t line = 0; dockable_ && line < 2; ++line) {
    const gui::Rect grip{kGripLeft + 2 * line, kGripLeft, kDockIndent, Height() - kGripLeft};
    port.drawEdge(grip, gui::Edge::kLeft, gui::Relief::kSunken);
  }
  for (int16_t index = 1; Exists(index); ++index) {
    if (WidthOf(index) > 0) DrawButton(port, index);
  }
}

void ZT_Toolbar::DrawButton(gui::Port& port, int16_t index) {
  const ZT_S_TBar_ButtonProperty record = GetButtonInfo(index);
  const ZT_Rect bounds = GetButtonBounds(index);
  if (record.style & kToolStyle_Separator) {
    return port.drawEdge(bounds + ZT_Point(kSeparatorWidth / 2, 0), gui::Edge::kLeft, gui::Relief::kSunken);
  }
  const bool pushed = Has(index, kPushedStates) || (index == heldButton_ && index == hotButton_);
  if (pushed || !liveTracking_ || index == hotButton_) port.drawButton(bounds, pushed);
  if (strip_.isNull() || record.image < 1) return;
  constexpr double kPale = 0.35;
  const bool isPale = !Has(index, kToolState_Enabled) || Has(index, kToolState_Indeterminate);
  const ZT_Size margin = (buttonSize_ - bitmapSize_) / ZT_Size(2, 2);
  const ZT_Rect source(ZT_Point((record.image - 1) * bitmapSize_.Width(), 0), bitmapSize_);
  const ZT_Rect place(bounds.GetLeftTop() + ZT_Point(margin.Width(), margin.Height()), bitmapSize_);
  port.drawImage(strip_, source, place, gui::CopyMode::kCopy, isPale ? kPale : 1);
}

// ---- Clicks

gui::Result ZT_Toolbar::HandleWinProcMessage(const gui::Message& message) {
  const ZT_Point point(message.position);
  switch (message.code) {
    case MessageCode::kLeftButtonDown:
    case MessageCode::kLeftDoubleClick:
      OnButtonDown(point);
      return 0;
    case MessageCode::kLeftButtonUp:
      DoRefresh();
      if (std::exchange(heldButton_, 0) == ButtonAt(point)) Click(ButtonAt(point));
      return 0;
    case MessageCode::kMouseMove:
    case MessageCode::kMouseLeave:
      SetHotButton(message.code == MessageCode::kMouseMove ? ButtonAt(point) : 0);
      [[fallthrough]];
    default:
      return ZT_View::HandleWinProcMessage(message);
  }
}

void ZT_Toolbar::SetHotButton(int16_t index) { RefreshIf(std::exchange(hotButton_, index) != index); }

void ZT_Toolbar::OnButtonDown(const ZT_Point& point) {
  hotButton_ = heldButton_ = ButtonAt(point);
  DoRefresh();
  if (heldButton_ != 0 || !dockable_) return;
  ZT_ToolbarWindow* window = GetToolbarWindow();
  if (!window) return TrackDockingToolbar(point);
  window->DragFloatWindow(ZT_Point(gui::mouseScreenPosition()) - window->GetWindowLocation());
}

void ZT_Toolbar::Click(int16_t index) {
  if (!Exists(index)) return;
  const ZT_S_TBar_ButtonProperty record = GetButtonInfo(index);
  const bool inGroup = record.style & kToolStyle_Group;
  for (const int16_t step : {-1, 1}) {
    for (int16_t other = index + step; inGroup && GetButtonInfo(other).style & kToolStyle_Group; other += step) {
      SetState(other, kToolState_Checked, false);
    }
  }
  if (record.style & kToolStyle_Check) SetState(index, kToolState_Checked, inGroup || !Has(index, kToolState_Checked));
  HandleToolbarCommand(record.command);
}

gui::Result ZT_Toolbar::OnHandleToolbarCommand(int32_t command) {
  return gCurrentTarget ? gCurrentTarget->DoMenuCommand(command) : gui::kNotHandled;
}
