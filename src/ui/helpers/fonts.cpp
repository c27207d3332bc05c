/*
 * Fills font objects and font records and measures text. Where a font name is empty, the desktop's
 * font family takes its place before the name is passed on.
 */
#include "ui/helpers/fonts.h"

#include "framework/graphics/font.h"
#include "framework/panes/pane.h"

namespace {

constexpr int16_t kSmallFontPoints = 9;

CXString substituted(const CXString& name) { return name.isEmpty() ? CXString(gui::Font().family()) : name; }

}  // namespace

void Init_SmallSystem_ZT_Font(ZT_Font* font) { font->SetNameAndSize(substituted({}), kSmallFontPoints); }

void Use_SmallSystem_ZT_Font(ZT_Pane* pane) {
  constexpr int16_t kTransparentText = 1;
  pane->AttachTextTrait(new ZT_TextTrait(substituted({}), kSmallFontPoints, 0, kFace_Plain, kJustify_Left,
                                         kTransparentText, ZT_RGB_BLACK_COLOR));
}

void Init_ZT_Font(const tFontRec* record, ZT_Font* font) {
  font->SetNameAndSize(substituted(record->name), static_cast<int16_t>(record->size));
  font->SetFace(static_cast<int16_t>(record->style));
}

// The new record is complete before it is assigned, so source and target may be the same.
void CopyFont(const tFontRec* source, tFontRec* target) {
  *target = {substituted(source->name), source->size, source->style};
}

ZT_Point GetStringMetrics_Unicode(ZT_Pane*, const ZT_Font& font, const CXString* text) {
  const gui::Font& measures = font.GetWinFontObject();
  // Widths stop at 32767, the largest signed 16-bit value; null text still yields the line height.
  return {text ? std::min<int32_t>(measures.width(*text), INT16_MAX) : 0, measures.lineHeight()};
}

ZT_Point GetStringMetrics(ZT_Pane* pane, const ZT_Font& font, const char*) {
  return GetStringMetrics_Unicode(pane, font, nullptr);
}
