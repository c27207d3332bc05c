#include "ui/toolbar/toolbar_edit_text.h"

#include "platform/gui/font.h"
#include "platform/gui/system_colors.h"
#include "ui/toolbar/toolbar.h"

namespace {

constexpr int32_t kPadding = 9;

ZT_S_PaneInfo centered(ZT_S_PaneInfo info) {
  const int32_t height = gui::Font().lineHeight() + kPadding;
  info.location.Offset(0, (info.size.Height() - height) / 2);
  info.size.SetHeight(height);
  return info;
}

}  // namespace

CUI_ToolbarEditText::CUI_ToolbarEditText(ZT_View* view, const ZT_S_PaneInfo& info, CUI_Toolbar* toolbar,
                                         CUI_ToolbarButton* button)
    : CUI_AbstractToolbarButton(toolbar, button), ZT_TextField_SingleLine(view, toolbar, centered(info)) {
  button->setParent(this);
}

bool CUI_ToolbarEditText::enableButton() {
  if (!changeState(CUI_ToolbarButton::kEnabled, true)) return true;
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kWindow), true);
  Enable();
  return true;
}

bool CUI_ToolbarEditText::disableButton() {
  if (!changeState(CUI_ToolbarButton::kEnabled, false)) return true;
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace), true);
  Disable();
  return true;
}

bool CUI_ToolbarEditText::setPicture(tPictureStyle style, CUI_Image* image) {
  // Never shown, but the button must own it.
  getButton()->setPicture(style, image);
  return true;
}

bool CUI_ToolbarEditText::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key != gui::kKeyReturn && key != gui::kKeyEscape) return ZT_TextField_SingleLine::OnKeyDown(key, event);
  getToolbar()->OnHandleToolbarCommand(key == gui::kKeyReturn ? getButton()->command : kCmd_CancelToolbarEdit);
  return true;
}
