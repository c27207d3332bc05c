// The measures from which dialogs are laid out, in pixels. Most follow from the desktop's font. Main thread only.
#pragma once

#include <cstdint>
#include <string_view>

struct tDialogMetrics {
  int32_t filled;
  int32_t marginH;
  int32_t marginV;
  int32_t groupBoxTop;
  int32_t tabTop;
  int32_t tabLabelPadding;
  int32_t padding;
  int32_t editTopShift;
  int32_t popupTopShift;
  int32_t buttonTextPadding;
  int32_t gapStandard;
  int32_t gapChoice;
  int32_t gapStatic;
  int32_t gapButton;
  int32_t gapEdit;
  int32_t textExtra;
  int32_t indentStep;
  int32_t choiceBoxWidth;
  int32_t popupArrowLarge;
  int32_t popupArrowSmall;
  int32_t pictureButtonSize;
  int32_t smallPictureButtonSize;
  int32_t progressHeight;
  int32_t pictureRefOffset;
  int32_t upDownHeight;
  int32_t listHeaderHeight;
  int32_t scrollBarWidth;
  int32_t listRowPadding;
  int32_t buttonHeight;
  int32_t buttonWidth;
  int32_t editHeight;
  int32_t staticHeight;
  int32_t choiceHeight;
  int32_t popupHeight;
  int32_t lineHeight;
};

/// All 0 until the first dialog is built or forceInitMetrics is called.
extern tDialogMetrics dm;

void forceInitMetrics();

/// The widest of the text's lines in the dialog font, plus dm.textExtra unless that is 0.
int32_t dialogTextWidth(std::u16string_view text);
