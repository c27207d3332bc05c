// The edit field of a tool bar. Return sends its command. Main thread only.
#pragma once

#include "framework/text/text_field.h"
#include "ui/toolbar/toolbar_button.h"

/// What Escape sends.
inline constexpr int32_t kCmd_CancelToolbarEdit = 365;

class CUI_ToolbarEditText : public CUI_AbstractToolbarButton, public ZT_TextField_SingleLine {
 public:
  /// As high as its font needs, in the middle of the frame that `info` gives.
  CUI_ToolbarEditText(ZT_View* view, const ZT_S_PaneInfo& info, CUI_Toolbar* toolbar, CUI_ToolbarButton* button);

  ZT_Pane& getPane() override { return *this; }
  bool enableButton() override;
  bool disableButton() override;
  bool checkButton() override { return true; }
  bool uncheckButton() override { return true; }
  bool setPicture(tPictureStyle style, CUI_Image* image) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
};
