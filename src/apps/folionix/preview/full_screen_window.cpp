/*
 * Sets up the full-screen surface for a preview and passes on what happens there. Drawing, panning
 * and the context menu go to the preview's views, and most commands go up the chain of commanders.
 * The window itself keeps only the tool bar, the interval field and whether a drag is under way.
 * Both pointers can be null, since the tool bar is optional and the field is looked up in it, so
 * methods test them first.
 */
#include "apps/folionix/preview/full_screen_window.h"

#include <charconv>

#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_pixmap_view.h"
#include "apps/folionix/preview/preview_texts.h"
#include "apps/folionix/preview/preview_view.h"
#include "base/resources/module_resources.h"
#include "framework/graphics/canvas.h"
#include "framework/menus/menu_enabler.h"
#include "framework/mouse/cursor.h"
#include "framework/mouse/mouse_tracker.h"
#include "platform/gui/full_screen.h"
#include "platform/gui/screen.h"
#include "ui/dialogs/controls.h"
#include "ui/toolbar/toolbar.h"
#include "ui/toolbar/toolbar_edit_text.h"

namespace {

constexpr int32_t kToolbarMargin = 10;
constexpr int32_t kIntervalDigits = 4;

const osFileSpec* program() { return &GetModuleRsrcFile()->module; }

ZT_S_WindowProperty windowProperty() {
  ZT_S_WindowProperty property({ZT_ZERO_POINT, ZT_Size(gui::mainScreenSize())}, kWindowLayer_Regular);
  property.kind = kWindowKind_Box;
  property.style = kWindowStyle_Popup | kWindowStyle_SizingBorder;
  return property;
}

}  // namespace

// Closing does not delete the window, so its owner has to. Without a tool bar, loopInterval is not
// used.
FullScreenWindow::FullScreenWindow(COrvidPreviewView& view, bool withToolbar, int32_t loopInterval)
    : ZT_Window(&view.GetPixmapView(), windowProperty(), "Full-Screen-Preview"), view_(view) {
  SetDeleteOnClose(false);
  if (withToolbar) CreateToolbar(loopInterval);
  gui::coverScreen(*GetShell());
}

// The tool bar is first made as wide as the screen, because its content width is known only once
// it exists. Then it shrinks into the lower right corner. With a content of 300 on a screen 1920
// wide it becomes 310 wide and reaches from 1600 to 1910, which leaves the margin of 10.
void FullScreenWindow::CreateToolbar(int32_t loopInterval) {
  const ZT_Size screen = GetSize();
  const ZT_S_PaneInfo place(ZT_ZERO_POINT, {screen.Width(), CUI_ToolbarButton::kHeight});
  toolbar_ = new CUI_Toolbar(this, this, place, "PreviewToolbarFullScreen", {}, program(), false);
  toolbar_->SetCommandHandler(this);
  const ZT_Size size(toolbar_->getContentWidth() + kToolbarMargin, toolbar_->Height());
  toolbar_->SetPortBoundsRect(
      {{screen.Width() - size.Width() - kToolbarMargin, screen.Height() - size.Height() - kToolbarMargin}, size},
      false);
  // Bound to the right and bottom edges, it stays in its corner when the window changes size.
  toolbar_->SetBindings({.right = true, .bottom = true});

  CUI_AbstractToolbarButton* item = nullptr;
  if (!toolbar_->getButtonByID(kCmd_LoopInterval, &item)) return;
  // The cast is not checked, so the item with kCmd_LoopInterval must be an edit field in the tool
  // bar's resource.
  intervalField_ = static_cast<CUI_ToolbarEditText*>(item);
  intervalField_->SetText_Unicode(CXString::fromNumber(loopInterval));
  intervalField_->SetMaxTextLength(kIntervalDigits);
  intervalField_->AttachFilter(new CNumberChecker(intervalField_, false));
  intervalField_->SetHelpString(moduleString(PreviewText::kIntervalHelp), kHelpString_ShowToolTip);
}

// Parsing stops at the first character that is no digit and leaves 0 if there is no number at the
// start. So "12" gives 12, while "0", an empty field and a missing field all give nothing.
std::optional<int32_t> FullScreenWindow::GetTypedInterval() const {
  const std::string text = intervalField_ ? intervalField_->GetTextAsString() : "";
  int32_t seconds = 0;
  std::from_chars(text.data(), text.data() + text.size(), seconds);
  return seconds > 0 ? std::optional(seconds) : std::nullopt;
}

void FullScreenWindow::ShowLooping(bool looping) {
  CUI_AbstractToolbarButton* button = nullptr;
  if (!intervalField_ || !toolbar_->getButtonByID(kCmd_Loop, &button)) return;
  auto picture = std::make_unique<CUI_Image>();
  picture->initialize(looping ? "PauseSmall.png" : "LoopSmall.png", program());
  button->setPicture(kPicture_Normal, picture.release());
  // The keyboard focus goes back to the window before the field is disabled. While looping the
  // field stays locked, so the interval can be changed only during a pause.
  GetPlatformWindow()->setFocus();
  looping ? intervalField_->Disable() : intervalField_->Enable();
}

void FullScreenWindow::UpdateButtons() {
  if (toolbar_) COrvidPreviewView::UpdateButtons(*toolbar_, *this);
}

int16_t FullScreenWindow::DoMenuCommand(int32_t command) {
  // The tool bar leaves the keys to the field, which would take the next Escape too.
  if (intervalField_ && intervalField_->IsCurrentTarget()) {
    SetLatentTarget(nullptr);
    SwitchTarget(&view_);
  }
  switch (command) {
    case kCmd_CloseFullScreenToolbar:
      // Hiding the tool bar also has to give the focus back to the window, hence the shared ending
      // with kCmd_CancelToolbarEdit.
      if (toolbar_) toolbar_->Hide();
      [[fallthrough]];
    case kCmd_CancelToolbarEdit:
      GetPlatformWindow()->setFocus();
      return kCommandHandled;
    case kCmd_LoopInterval:
      // The field's own command is passed on as kCmd_Loop, so confirming an interval acts like the
      // loop button.
      return ZT_M_Commander::DoMenuCommand(kCmd_Loop);
    default:
      // Also closing is for the preview window to decide.
      return ZT_M_Commander::DoMenuCommand(command);
  }
}

// This command is handled by the window itself, so it is enabled here; the base class decides on
// the others.
void FullScreenWindow::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (command == kCmd_CloseFullScreenToolbar) return enabler->EnableMenuCommand(command);
  ZT_Window::UpdateMenuStatus(command, enabler);
}

// The view may use the wheel first, and the picture is panned only if it declines. One full notch
// pans by kScrollStep. Multiplying before dividing keeps the part notches of fine wheels, which
// would otherwise be rounded to 0.
gui::Result FullScreenWindow::HandleCommonWinProcMessages(const gui::Message& message) {
  if (message.code != gui::MessageCode::kMouseWheel) return ZT_Window::HandleCommonWinProcMessages(message);
  if (!view_.OnWheel(message.value)) {
    view_.GetPixmapView().PanFullScreen(0, message.value * CPreviewPixmapView::kScrollStep / gui::kWheelNotch);
  }
  return 0;
}

ZT_Menu* FullScreenWindow::GetContextMenu(const ZT_Point& point) { return view_.GetContextMenu(point); }

void FullScreenWindow::OnDrawSelf(ZT_Region&) { view_.GetPixmapView().DrawWithFields(*GetCanvas()->GetPlatformPort()); }

// Each move pans by the distance from the previous point: from (100, 80) to (110, 75) it is 10 and
// -5. IsBusy() is true meanwhile.
void FullScreenWindow::HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t) {
  const auto alive = GetWeakPointer();
  const ZT_Cursor hand(gui::Cursor::kHand, true);
  ZT_Point last = point;
  dragScrolling_ = true;
  ZT_MouseTracker(this, [&](ZT_Pane*, ZT_Point& where, void*) {
    const ZT_Point step = where - std::exchange(last, where);
    view_.GetPixmapView().PanFullScreen(step.h(), step.v());
  }).TrackMouse(point);
  // The window may be destroyed during tracking, so the member is written only if the weak pointer
  // still holds.
  if (!alive.expired()) dragScrolling_ = false;
}
