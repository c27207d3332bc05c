/*
 * Draws a titled frame around other panes, with the title as plain text, a check box or a pop-up
 * list. The constructor makes the title control, whose clicks and choices arrive in
 * OnTitleChanged; that stores the value, switches the inner panes for a check box title, and then
 * broadcasts. SetValue keeps value_ and the title control in step. Drawing puts down the frame
 * first and the title over it.
 */
#include "framework/controls/group_box.h"

#include "framework/controls/control_support.h"
#include "framework/controls/popup_menu.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/menus/menu.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/button_widget.h"
#include "platform/gui/combo_widget.h"

namespace {

constexpr int16_t kTitleBand = 16;
constexpr int16_t kTitleLift = 3;
constexpr int16_t kTitleIndent = 6;
constexpr gui::Point kTitleControlCorner{8, 6};
constexpr int32_t kTitleControlHeight = 20;
constexpr int32_t kTitleControlPadding = 24;

}  // namespace

ZT_PrimaryGroupBox::ZT_PrimaryGroupBox(ZT_View* superview, const ZT_S_PaneInfo& info, ZT_Menu* menu, CXString title,
                                       int16_t style)
    : ZT_View(superview, info), title_(std::move(title)), style_(style), menu_(menu) {
  // Copied once, so a later change of the superview's colour does not reach the box by itself.
  if (superview) SetBackgroundColor(superview->GetEffectiveBackgroundColor());
  CreateTitleControl();
  if (!GetPlatformWindow()) return;
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kGroup);
  controls::speakLabel(*this, title_);
}

void ZT_PrimaryGroupBox::CreateTitleControl() {
  int32_t width = controls::labelWidth(*this, title_);
  if (style_ == kGroupBox_CheckBoxTitle) {
    auto box = std::make_unique<gui::ButtonWidget>(GetPlatformWindow(), gui::ButtonKind::kCheckBox, title_);
    // The new value is worked out from value_, not from the widget, so value_ must match what the
    // box shows.
    box->onClicked([this] { OnTitleChanged(!value_); });
    titleControl_ = std::move(box);
  } else if (HasPopupTitle()) {
    auto list = std::make_unique<gui::ComboWidget>(GetPlatformWindow(), gui::ComboKind::kList);
    ZT_FillListFromMenu(*list, menu_);
    for (int32_t index = 0; index < list->count(); ++index) {
      // The control is made wide enough for its longest entry, not just for the title.
      width = std::max(width, controls::labelWidth(*this, list->textAt(index)) + kTitleIndent);
    }
    // With any other pop-up style a choice in the list is not reported, and value_ stays as it
    // was.
    if (style_ == kGroupBox_PopupTitle) list->onChosen([this](int32_t index) { OnTitleChanged(index + 1); });
    titleControl_ = std::move(list);
    // Starts on the first entry, without a broadcast.
    if (menu_) SetValue(1);
  }
  if (!titleControl_) return;
  titleControl_->move(kTitleControlCorner);
  titleControl_->resize({width + kTitleControlPadding, kTitleControlHeight});
  titleControl_->setVisible(true);
}

void ZT_PrimaryGroupBox::OnTitleChanged(int16_t value) {
  // Must come before OnGroupBoxChecked, which reads value_.
  SetValue(value);
  if (HasCheckTitle()) OnGroupBoxChecked();
  try {
    BroadcastMessage({this, kMessageType_GroupBox, message_});
  } catch (...) {
    // The title control is in the middle of the click, and must finish it.
  }
}

void ZT_PrimaryGroupBox::SetText_Unicode(const CXString& title) {
  title_ = title;
  controls::speakLabel(*this, title_);
  DoRefresh();
}

void ZT_PrimaryGroupBox::SetValue(int16_t value) {
  // A plain title has no value, so the call is ignored and GetValue-style state stays untouched.
  if (!HasCheckTitle() && !HasPopupTitle()) return;
  value_ = value;
  if (auto* box = dynamic_cast<gui::ButtonWidget*>(titleControl_.get())) box->setState(value != 0);
  // Values count from 1 and list indexes from 0, so 0 becomes -1, for no choice.
  if (auto* list = dynamic_cast<gui::ComboWidget*>(titleControl_.get())) list->setCurrent(value - 1);
  DoRefresh();
}

void ZT_PrimaryGroupBox::OnGroupBoxChecked() {
  ForEachSubPane([this](ZT_Pane& pane) { value_ != 0 ? pane.Activate() : pane.Deactivate(); });
}

void ZT_PrimaryGroupBox::ShowSelf() {
  ZT_View::ShowSelf();
  // Applies the check box again once the box is shown, so that the inner panes match value_.
  if (HasCheckTitle()) OnGroupBoxChecked();
}

void ZT_PrimaryGroupBox::EnableSelf() {
  ZT_View::EnableSelf();
  DoRefresh();
}

void ZT_PrimaryGroupBox::DisableSelf() {
  ZT_View::DisableSelf();
  DoRefresh();
}

ZT_Rect ZT_PrimaryGroupBox::GetContentBounds() const {
  ZT_Rect bounds = GetLocalBounds();
  bounds.Inset(ZT_Rect(2, title_.isEmpty() ? 3 : kTitleBand, 2, 2));
  // Keeps a very low box from turning inside out: at height 10 with a title, the top would be 16
  // and the bottom 8, so the top becomes 8.
  bounds.SetTop(std::min(bounds.top(), bounds.bottom()));
  return bounds;
}

ZT_Rect ZT_PrimaryGroupBox::GetContentInsets() { return {4, title_.isEmpty() ? 1 : 20, 4, 4}; }

// Only the title's width counts; its height is covered by the fixed 36.
ZT_Size ZT_PrimaryGroupBox::GetBestSize() { return ZT_Size(controls::labelWidth(*this, title_), 0) + ZT_Size(42, 36); }

void ZT_PrimaryGroupBox::OnDrawSelf(ZT_Region&) {
  ZT_Rect frame = GetLocalBounds();
  // The frame starts below the top edge, leaving room for the upper half of the title.
  if (!title_.isEmpty()) frame.SetTop(frame.top() + kTitleBand);
  DrawFrame(frame);
  // Clears the part of the frame that runs behind the title control.
  if (titleControl_) GetCanvas()->GetPlatformPort()->fill(titleControl_->frame(), {GetEffectiveBackgroundColor()});
  OnDrawText(frame + ZT_Point(0, kTitleLift - 1));
}

void ZT_PrimaryGroupBox::DrawFrame(const ZT_Rect& frame) {
  const ZT_CanvasPrep drawing(this);
  ZT_Rect inner = frame;
  // A raised line one pixel inside the sunken one makes the frame look like a groove.
  inner.Inset(1, 1);
  controls::drawRelief(*drawing.GetPlatformPort(), frame, gui::Relief::kSunken);
  controls::drawRelief(*drawing.GetPlatformPort(), inner, gui::Relief::kRaised);
}

void ZT_PrimaryGroupBox::OnDrawText(const ZT_Rect& frame) {
  if (title_.isEmpty() || titleControl_) return;
  const ZT_CanvasPrep drawing(this);
  // The spaces leave a gap between the title and the frame line on both sides.
  const CXString text = CXString(u" ") + title_ + u' ';
  const gui::Size size = controls::labelSize(*this, text);
  // Centres the title close to the frame line. With the line at 16, OnDrawSelf passes 18; a text
  // 14 high then starts at 18 - 3 - 7 = 8 and ends at 22, across the line.
  const gui::Rect box = gui::Rect::at({frame.left() + kTitleIndent, frame.top() - kTitleLift - size.height / 2}, size);
  // Without this fill the frame line would run through the text, whose own background is
  // transparent.
  drawing.GetPlatformPort()->fill(box, {GetEffectiveBackgroundColor()});
  controls::drawLabel(*this, box, text, {.singleLine = true});
}

void ZT_SecondaryGroupBox::DrawFrame(const ZT_Rect& frame) {
  const ZT_CanvasPrep drawing(this);
  // A single relief, in place of the groove that the primary box draws.
  controls::drawRelief(*drawing.GetPlatformPort(), frame, sunken_ ? gui::Relief::kSunken : gui::Relief::kRaised);
}
