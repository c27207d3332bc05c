#include "framework/controls/static_text.h"

#include "framework/controls/control_support.h"
#include "framework/graphics/text_trait.h"
#include "platform/gui/accessibility.h"

ZT_StaticText::ZT_StaticText(ZT_View* superview, const ZT_S_PaneInfo& info, CXString text)
    : ZT_Pane(superview, info), text_(std::move(text)) {
  if (!superview) return;
  CreatePaneChildWindow();
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kText);
  ZT_StaticText::Speak();
}

void ZT_StaticText::SetText(const CXString& text) {
  if (text == text_) return;
  text_ = text;
  Speak();
  DoRefresh();
}

void ZT_StaticText::Speak() { controls::speakLabel(*this, text_); }

ZT_Size ZT_StaticText::GetBestSize() { return ZT_Size(controls::labelSize(*this, text_)) + ZT_Size(2, 2); }

void ZT_StaticText::OnDrawSelf(ZT_Region&) {
  const int16_t justification = GetTextTrait() ? GetTextTrait()->GetJustification() : int16_t{kJustify_Left};
  controls::drawLabel(*this, GetLocalBounds(), text_, {.alignment = ZT_AlignmentOf(justification), .wordBreak = true});
}

void ZT_StaticText::EnableSelf() {
  ZT_Pane::EnableSelf();
  DoRefresh();
}

void ZT_StaticText::DisableSelf() {
  ZT_Pane::DisableSelf();
  DoRefresh();
}
