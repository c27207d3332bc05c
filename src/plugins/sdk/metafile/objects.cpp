/*
 * Turns the raw contents of metafile records into what a Device draws with: images, text, colours,
 * pens and brushes. A bitmap goes through decodeBitmap, which checks the claimed size against the
 * stored bytes before a pixmap is made, and then through placeImage, which cuts it to the part in
 * use. Text is decoded by the font's character set, so settleCharacterSet has to run on a font
 * before its text is decoded. Brushes and state changes go through the device's current state, and
 * larger images are made when its mayMake agrees.
 */
#include "plugins/sdk/metafile/objects.h"

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/pixels/windows_bitmap.h"
#include "base/text/code_page.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/pixmaps/bmp_pixmap.h"

namespace metafile {
namespace {

// In a bitmap header, these two compressions say that a whole JPEG or PNG file stands in place of
// the rows.
constexpr uint32_t kJpegBitmap = 4;
constexpr uint32_t kPngBitmap = 5;
/// What two bytes of run-length data reach at most.
constexpr uint64_t kLongestRun = 255;
constexpr int32_t kMostEnlargedTile = 1 << 8;

constexpr uint32_t kSolidBrush = 0;
constexpr uint32_t kHollowBrush = 1;
constexpr uint32_t kHatchedBrush = 2;

bool holdsPixels(const tDIBInfo& info, uint64_t bytes) {
  // Widening to 64 bits first keeps the absolute value of the lowest 32-bit number from
  // overflowing. A negative height is allowed, as it marks rows stored from the top.
  const uint64_t width = std::abs(int64_t{info.width});
  const uint64_t height = std::abs(int64_t{info.height});
  if (width == 0 || height == 0 || width > UINT16_MAX || height > UINT16_MAX) return false;
  const bool isCoded = info.compression == DibCompression::kRle8 || info.compression == DibCompression::kRle4;
  // Coded rows have no fixed size, so the best case is the limit: 100 bytes are 50 pairs and reach
  // at most 50 * 255 = 12750 pixels. Plain rows must be there in full.
  return isCoded ? width * height <= (bytes + 1) / 2 * kLongestRun : dibStride(info.bitCount, width) * height <= bytes;
}

/// Whether a hatch has a line there, in a tile of eight by eight.
bool isHatched(uint32_t hatch, int32_t x, int32_t y) {
  constexpr int32_t kMiddle = 3;
  const bool level = y == kMiddle;
  const bool upright = x == kMiddle;
  const bool falling = x == y;
  const bool rising = x + y == 7;
  // The order is that of the hatch numbers: 0 is level, 4 the upright cross, 5 the slanted one.
  // From 6 on a hatch has no lines.
  const std::array lines = {level, upright, falling, rising, level || upright, falling || rising};
  return hatch < lines.size() && lines[hatch];
}

constexpr std::pair<uint8_t, uint32_t> kCodePages[] = {
    {77, 10000}, {128, 932},  {129, 949},  {130, 1361}, {134, 936},  {136, 950}, {161, 1253}, {162, 1254},
    {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874}, {238, 1250}, {255, 437},
};
constexpr uint32_t kWesternCodePage = 1252;
constexpr char16_t kSymbolArea = 0xF000;

/// Characters 20 to 7E and A0 to FE of the symbol set.
constexpr std::u16string_view kSymbols =
    u" !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼";
constexpr std::u16string_view kHighSymbols =
    u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪\uF8FF〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭";
// Both tables are indexed by the code less their first one, so a missing sign would shift those
// behind it and let the last codes read past the end.
static_assert(kSymbols.size() == 0x7F - 0x20 && kHighSymbols.size() == 0xFF - 0xA0);

constexpr std::u16string_view kSymbolFont = u"Symbol";

/// What stands at the codes 20 to FE of the usual font of bullets and ticks. Where no common font has such a sign, a
/// similar one does, or a plain bullet.
constexpr std::u16string_view kDingbatFont = u"Wingdings";
constexpr std::u16string_view kDingbats =
    u" ✏✂✁▪▪▪▪☎✆✉✉✉✉✉✉▪▪▪▪▪▪⌛⌨▪▪▪▪▪▪✇✍✍✌▪▪▪☜☞☝☟✋☺☺☹▪☠⚐⚑✈☼▪❄✝✞✝✠✡☪☯▪☸♈♉♊♋♌♍♎♏♐♑♒♓&&●❍■□□❑❒⧫⧫◆❖◆⌧⍓⌘❀✿❝❞▪"
    u"⓪①②③④⑤⑥⑦⑧⑨⑩⓪❶❷❸❹❺❻❼❽❾❿❧❧❧❧❧❧❧❧·•▪○○○◉◎○▪◻✦✦★✶✴✹✵⊕⊕⟡⌑?✪✰◷◷◷◷◷◷◷◷◷◷◷◷↰↱↲↳↰↱↲↳❧❧❧❧❧❧❧❧❧❧⌫⌦◄➢▲▼←➲↑↓"
    u"←→↑↓↖↗↙↘←➔↑↓↖↗↙↘⇦⇨⇧⇩⇔⇕⇖⇗⇙⇘▭▫✗✓☒☑";
static_assert(kDingbats.size() == 0xFF - 0x20);

char16_t symbol(char16_t code) {
  if (code >= 0x20 && code < 0x7F) return kSymbols[code - 0x20];
  return code >= 0xA0 && code < 0xFF ? kHighSymbols[code - 0xA0] : code;
}

char16_t dingbat(char16_t code) { return code >= 0x20 && code < 0xFF ? kDingbats[code - 0x20] : code; }

/// Cuts one side of the source down to the image, and the target's by as much.
void cutSide(double& from, double& to, double& targetFrom, double& targetTo, int32_t length) {
  // A mirrored source is turned round together with the target, which then carries the mirroring.
  // The clamps below also need `from` to be no greater than `to`.
  if (from > to) {
    std::swap(from, to);
    std::swap(targetFrom, targetTo);
  }
  // At least 1 as the divisor keeps an empty source from dividing by zero. With a source of -10 to
  // 90, a target of 0 to 200 and a length of 50, the scale is 2, the source becomes 0 to 50 and
  // the target 20 to 120.
  const double scale = (targetTo - targetFrom) / std::max(to - from, 1.0);
  const double before = std::clamp(-from, 0.0, to - from);
  // The upper limit keeps a source that lies wholly outside from turning round: 60 to 80 of a
  // length of 50 ends as 60 to 60, which placeImage drops as empty.
  const double behind = std::clamp(to - length, 0.0, to - from);
  from += before;
  to -= behind;
  targetFrom += before * scale;
  targetTo -= behind * scale;
}

}  // namespace

ImageOutput placeImage(const gui::Image& image, Bounds source, Bounds target, uint8_t operation, bool fromBottom) {
  const gui::Size size = image.size();
  // Rows 0 to 30 from the bottom of an image 100 high are rows 70 to 100 from the top.
  if (fromBottom) source = {source.left, size.height - source.bottom, source.right, size.height - source.top};
  cutSide(source.left, source.right, target.left, target.right, size.width);
  cutSide(source.top, source.bottom, target.top, target.bottom, size.height);
  const gui::Rect part{static_cast<int32_t>(source.left), static_cast<int32_t>(source.top),
                       static_cast<int32_t>(source.right), static_cast<int32_t>(source.bottom)};
  if (image.isNull() || part.isEmpty()) return {};
  return {part == image.bounds() ? image : image.cropped(part),
          {{{target.left, target.top}, {target.right, target.top}, {target.left, target.bottom}}},
          operation};
}

gui::Image decodeBitmap(Device& device, ByteSpan header, ByteSpan pixels) {
  const ErrorSilencer silence;
  std::vector<uint8_t> packed(header.begin(), header.end());
  packed.insert(packed.end(), pixels.begin(), pixels.end());
  const auto stream = newMemoryStream(packed);
  tDIBInfo info;
  if (!ReadDIBHeader(stream, &info)) return {};
  // With separate pixels, the end of the header in `packed` is where they start, whatever offset
  // was worked out from the header.
  if (!pixels.empty()) info.bitsOffset = header.size();
  if (info.bitsOffset >= packed.size()) return {};
  const ByteSpan stored = ByteSpan(packed).subspan(info.bitsOffset);
  const auto compression = static_cast<uint32_t>(info.compression);
  if (compression == kJpegBitmap || compression == kPngBitmap) {
    // The size is known only after decoding, so the device is asked once before the work and again
    // with the true size.
    const gui::Image image = device.mayMake({}) ? gui::Image::decode(stored) : gui::Image();
    return device.mayMake(image.size()) ? image : gui::Image();
  }

  CInterfacePtr<IPixmap> pixmap;
  // The order matters: holdsPixels refuses heights whose absolute value would overflow in the next
  // call, and sizes without enough data before a pixmap is created for them.
  if (!holdsPixels(info, stored.size()) || !device.mayMake({info.width, std::abs(info.height)}) ||
      FAILED(CBMPPixmap::CreatePixmap(stream, info, pixmap.out())))
    return {};
  return opmImageFromPixmap(pixmap);
}

gui::Image masked(const gui::Image& image, const gui::Image& mask) {
  if (mask.isNull() || image.isNull()) return image;
  const gui::Size size = image.size();
  std::vector<uint8_t> pixels(image.pixels().begin(), image.pixels().end());
  for (int32_t y = 0; y < size.height; ++y) {
    for (int32_t x = 0; x < size.width; ++x) {
      // Writes the fourth byte of each pixel, its alpha, over whatever the image had there. In an
      // image 10 wide, the pixel at x 2, y 1 has it at 40 + 8 + 3 = 51.
      pixels[(size_t{4} * y * size.width) + 4 * x + 3] = mask.pixel({x, y}) == gui::kBlack ? 0 : UINT8_MAX;
    }
  }
  return gui::Image::fromPixels(size, gui::PixelLayout::kBgra32, pixels, size_t{4} * size.width);
}

std::u16string decodeText(std::string_view bytes, const FontObject& font) {
  if (font.characterSet == FontObject::kSymbols) {
    std::u16string codes;
    // Where char is signed, the byte E1 would become FFE1 without the cast and miss the table.
    for (const char byte : bytes) codes += static_cast<uint8_t>(byte);
    return decodeText(std::move(codes), font);
  }
  const auto* page = std::ranges::find(kCodePages, font.characterSet, &std::pair<uint8_t, uint32_t>::first);
  return text::fromCodePage(page == std::end(kCodePages) ? kWesternCodePage : page->second, bytes).value_or(u"");
}

std::u16string decodeText(std::u16string text, const FontObject& font) {
  if (font.characterSet != FontObject::kSymbols) return text;
  const auto shown = font.family == kDingbatFont ? dingbat : symbol;
  // Codes may come plain or moved up to F000: both 0061 and F061 show α in the symbol set. Any
  // font of signs but the one with ticks is read by the symbol table.
  for (char16_t& unit : text) unit = shown((unit & 0xFF00) == kSymbolArea ? unit & 0xFF : unit);
  return text;
}

void settleCharacterSet(FontObject& font) {
  if (font.family == kSymbolFont || font.family == kDingbatFont) font.characterSet = FontObject::kSymbols;
}

gui::Color readColor(ByteReader& reader) {
  // Braces make the reads happen from left to right. The fourth byte has no part in the colour but
  // must be stepped past.
  const gui::Color color{reader.u8(), reader.u8(), reader.u8()};
  reader.u8();
  return color;
}

bool changeState(const StateRecords& numbers, uint32_t record, ByteReader& reader, Device& device) {
  constexpr uint16_t kTransparent = 1;
  constexpr uint16_t kWinding = 2;
  State& state = device.state();
  // Values take 2 bytes in plain metafiles and 4 in enhanced ones, of which the first 2 say all.
  if (record == numbers.save) {
    device.save();
  } else if (record == numbers.restore) {
    device.restore(reader.i16());
  } else if (record == numbers.backgroundMode) {
    state.opaqueBackground = reader.u16() != kTransparent;
  } else if (record == numbers.fillRule) {
    state.fillRule = reader.u16() == kWinding ? gui::FillRule::kWinding : gui::FillRule::kAlternate;
  } else if (record == numbers.mix) {
    state.mix = mixOf(reader.u16());
  } else if (record == numbers.textAlignment) {
    state.textAlignment = reader.u16();
  } else if (record == numbers.textColor) {
    state.textColor = readColor(reader);
  } else if (record == numbers.backgroundColor) {
    state.backgroundColor = readColor(reader);
  } else {
    // Nothing has been read at this point, so the caller can hand the same reader to its next
    // handler.
    return false;
  }
  return true;
}

gui::Stroke makePen(uint32_t style, double width, gui::Color color) {
  // The dashes are in bits 0 to 3, the cap in 8 and 9, the join in 12 and 13: 2101 gives 1, 1 and
  // 2. Numbers without a counterpart become solid or round, and the casts need the enums to keep
  // this numbering.
  const uint32_t dashes = style & 15;
  const uint32_t cap = style >> 8 & 3;
  const uint32_t join = style >> 12 & 3;
  return {color, std::abs(width), dashes <= 6 ? static_cast<gui::PenStyle>(dashes) : gui::PenStyle::kSolid,
          cap <= 2 ? static_cast<gui::LineCap>(cap) : gui::LineCap::kRound,
          join <= 2 ? static_cast<gui::LineJoin>(join) : gui::LineJoin::kRound};
}

gui::Brush makeBrush(uint32_t style, gui::Color color, uint32_t hatch, Device& device, int32_t pixelSize) {
  if (style == kSolidBrush) return {.color = color};
  if (style == kHollowBrush) return {.hollow = true};
  if (style != kHatchedBrush) return {.color = color};
  const State& state = device.state();
  // Any colour that isn't the hatch's own can stand for what shows through.
  const gui::Color gap{static_cast<uint8_t>(~color.red), color.green, color.blue};
  gui::Image tile({8, 8}, state.opaqueBackground ? state.backgroundColor : gap);
  for (int32_t i = 0; i < 64; ++i) {
    if (isHatched(hatch, i % 8, i / 8)) tile.setPixel({i % 8, i / 8}, color);
  }
  gui::Brush brush = makePatternBrush(device, tile, pixelSize);
  if (!state.opaqueBackground) brush.pattern = std::make_shared<const gui::Image>(brush.pattern->withTransparent(gap));
  return brush;
}

gui::Brush makePatternBrush(Device& device, const gui::Image& tile, int32_t pixelSize) {
  const gui::Size size = tile.size();
  if (tile.isNull()) return {.hollow = true};
  // Tiles with a side over 256 stay as they are; an 8 by 8 tile with a pixel size of 3 becomes 24
  // by 24.
  if (pixelSize == 1 || std::max(size.width, size.height) > kMostEnlargedTile) {
    return {.pattern = std::make_shared<const gui::Image>(tile)};
  }
  const gui::Size enlargedSize{size.width * pixelSize, size.height * pixelSize};
  if (!device.mayMake(enlargedSize)) return {.hollow = true};
  gui::Image enlarged(enlargedSize, gui::kBlack);
  // Combining with black by "or" leaves the tile's own colours.
  gui::VectorPainter(enlarged).drawImage(tile, {.xx = double(pixelSize), .yy = double(pixelSize)}, gui::BitMix::kOr);
  return {.pattern = std::make_shared<const gui::Image>(enlarged)};
}

}  // namespace metafile
