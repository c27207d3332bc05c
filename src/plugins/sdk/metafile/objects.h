// How the records of both kinds of metafile describe bitmaps, text and the tools for drawing.
#pragma once

#include "plugins/sdk/metafile/device.h"

class ByteReader;

namespace metafile {

/// A bitmap's header with its colours, and its pixels: behind each other when `pixels` is empty. Null when either is
/// wrong, when they are too short for the size that they claim, and after too many bitmaps.
gui::Image decodeBitmap(Device& device, ByteSpan header, ByteSpan pixels = {});

/// In the character set that a font names. Signs in the place of letters become the characters that they show.
std::u16string decodeText(std::string_view bytes, const FontObject& font);
std::u16string decodeText(std::u16string text, const FontObject& font);
/// Some programs name a font of signs without its character set.
void settleCharacterSet(FontObject& font);

gui::Color readColor(ByteReader& reader);

/// The numbers of the records that change one value of the state. Both kinds of metafile have them.
struct StateRecords {
  uint32_t save;
  uint32_t restore;
  uint32_t backgroundMode;
  uint32_t fillRule;
  uint32_t mix;
  uint32_t textAlignment;
  uint32_t textColor;
  uint32_t backgroundColor;
};

/// False for any other record.
bool changeState(const StateRecords& numbers, uint32_t record, ByteReader& reader, Device& device);

/// `style` holds the dashes, the caps and the joins.
gui::Stroke makePen(uint32_t style, double width, gui::Color color);
/// `style` and `hatch` are numbers of the records. The device's state says what is behind a hatch.
gui::Brush makeBrush(uint32_t style, gui::Color color, uint32_t hatch, Device& device, int32_t pixelSize);
gui::Brush makePatternBrush(Device& device, const gui::Image& tile, int32_t pixelSize);

inline Bounds boxAt(gui::PointF corner, Extent size) {
  return {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
}

/// Puts the part `source` of an image into `target`; what lies outside the image is left out of both. Rows are counted
/// from the bottom with `fromBottom`.
ImageOutput placeImage(const gui::Image& image, Bounds source, Bounds target, uint8_t operation, bool fromBottom);

/// Without the pixels that are black in `mask`; whole without a mask.
gui::Image masked(const gui::Image& image, const gui::Image& mask);

/// The operation from the number of a record, such as 00CC0020 for copying.
constexpr uint8_t operationOf(uint32_t code) { return static_cast<uint8_t>(code >> 16); }
/// For an operation that takes no picture.
constexpr gui::BitMix mixWithoutImage(uint8_t operation) {
  return static_cast<gui::BitMix>((operation & 3) | (operation >> 2 & 12));
}
/// From the numbers that set how pens and brushes combine with what is there.
constexpr gui::BitMix mixOf(uint32_t number) {
  return number >= 1 && number <= 16 ? static_cast<gui::BitMix>(number - 1) : gui::BitMix::kCopy;
}

}  // namespace metafile
