/*
 * Turns the dialog font into pixel measures once, keeps them in the global `dm`, and measures
 * texts with the same font. Whoever needs a measure has to see to it that forceInitMetrics ran
 * before, as dialogTextWidth does for itself.
 */
#include "ui/dialogs/dialog_metrics.h"

#include <algorithm>

#include "platform/gui/font.h"

tDialogMetrics dm{};

void forceInitMetrics() {
  // A font that changes later has no effect on the measures.
  if (dm.filled) return;
  // A dialog unit is a quarter of the average letter's width, and an eighth of the height of a line.
  constexpr std::u16string_view kLetters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  const gui::Font font;
  const int32_t letterWidth = (font.width(kLetters) + std::ssize(kLetters) / 2) / std::ssize(kLetters);
  const int32_t lineHeight = std::max(font.cellHeight(), font.lineHeight());
  const auto x = [=](int32_t units) { return (units * letterWidth + 2) / 4; };
  const auto y = [=](int32_t units) { return (units * lineHeight + 4) / 8; };

  dm = {.filled = 1,
        .marginH = x(7),
        .marginV = y(7),
        .groupBoxTop = y(11),
        .tabTop = std::max(32, y(20)),
        .tabLabelPadding = 31,
        .padding = 4,
        .editTopShift = 0,
        .popupTopShift = 0,
        .buttonTextPadding = x(3),
        .gapStandard = y(7),
        .gapChoice = y(3),
        .gapStatic = y(1),
        .gapButton = y(3),
        .gapEdit = y(3),
        .textExtra = 5,
        .indentStep = x(12),
        .choiceBoxWidth = 22,
        .popupArrowLarge = y(16),
        .popupArrowSmall = y(16),
        .pictureButtonSize = y(15),
        .smallPictureButtonSize = y(11),
        .progressHeight = y(10),
        .pictureRefOffset = 15,
        .upDownHeight = y(12),
        .listHeaderHeight = std::max(20, y(12)),
        .scrollBarWidth = 16,
        .listRowPadding = 6,
        .buttonHeight = y(14),
        .buttonWidth = x(50),
        .editHeight = y(12) + 2,
        .staticHeight = y(8),
        .choiceHeight = y(10),
        .popupHeight = y(12) + 2,
        .lineHeight = lineHeight};
}

int32_t dialogTextWidth(std::u16string_view text) {
  forceInitMetrics();
  const gui::Font font;
  int32_t widest = 0;
  for (size_t start = 0; start < text.size();) {
    // The last line has no return after it, so find gives npos and the text's size takes its
    // place.
    const size_t end = std::min(text.find(u'\r', start), text.size());
    widest = std::max(widest, font.width(text.substr(start, end - start)));
    start = end + 1;
  }
  return widest > 0 ? widest + dm.textExtra : 0;
}
