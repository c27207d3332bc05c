#include "framework/controls/icon_pane.h"

ZT_IconPane::ZT_IconPane(ZT_View* superview, const ZT_S_PaneInfo& info, int16_t iconNumber, int16_t)
    : ZT_IconPane(superview, info, iconNumber == -1 ? nullptr : new ZT_Icon(iconNumber)) {}

ZT_IconPane::ZT_IconPane(ZT_View* superview, const ZT_S_PaneInfo& info, ZT_Icon* icon)
    : ZT_Pane(superview, info), icon_(icon) {
  CreatePaneChildWindow();
}

void ZT_IconPane::SetIcon(int16_t iconNumber) { SetIcon(new ZT_Icon(iconNumber)); }

void ZT_IconPane::SetIcon(ZT_Icon* icon) {
  icon_ = icon;
  DoRefresh();
}

void ZT_IconPane::OnDrawSelf(ZT_Region&) {
  if (icon_) icon_->Draw(GetCanvas(), GetLocalBounds());
}
