/*
 * Paints the bar in two layers, the button face and then the title over it, in the colour and font
 * of the text trait.
 */
#include "framework/panes/window_header.h"

#include "framework/graphics/drawing_helpers.h"
#include "framework/graphics/text_shape.h"
#include "framework/graphics/theme.h"
#include "platform/gui/system_colors.h"

ZT_WindowHeader::ZT_WindowHeader(ZT_View* superview, const ZT_S_PaneInfo& info, CXString title)
    : ZT_View(superview, info), title_(std::move(title)) {
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
}

void ZT_WindowHeader::OnDrawSelf(ZT_Region&) {
  ZT_Canvas* canvas = GetCanvas();
  DrawWindowHeaderButton(canvas, GetLocalBounds());
  const ZT_TextTrait* trait = GetTextTrait();
  // Without a trait the ink is derived from black and the canvas keeps the font it has. An
  // inactive or disabled header gets a lighter ink.
  ZT_RGBColor color = theme::inkFor(trait ? trait->GetColor() : ZT_BLACK_RGB_COLOR);
  if (!IsActive() || !IsEnabled()) color.Lighten();
  if (trait) canvas->GetFont()->SetFromTextTrait(*trait);
  canvas->SetForegroundColor(color);
  ZT_ImgShape_Text(canvas, GetLocalBounds(), title_).DrawTrunc(kJustify_Center, kAlign_Top);
}
