/*
 * Decodes the image data that an EPS file announces in its "%ImageData:" line, from one file or
 * from four plates. findImageData() parses that line and leaves the reader at the first data byte;
 * isSound() then checks the numbers before memory is taken by them. Rows are read as binary or
 * hex, brought to adjacent channels and given to a RasterBuilder, which fits them into the box and
 * converts them. JPEG data go through decodeASCII85() instead. Rows that end too early give
 * nothing rather than half a picture.
 */
#include "plugins/filters/eps/eps_raster.h"

#include <algorithm>

#include "base/pixels/color_conversion.h"
#include "platform/media/importers/row_sink.h"
#include "platform/media/still_image.h"

namespace {

enum class Encoding { kBinary = 1, kHex = 2, kFirstJpeg = 3, kLastJpeg = 6 };

/// The line "%ImageData:".
struct ImageData {
  int32_t columns = 0;
  int32_t rows = 0;
  int32_t depth = 0;
  int32_t mode = 0;
  int32_t padChannels = 0;
  // Bytes from one channel's sample to the next: 1 when they are adjacent in a pixel, else the
  // length of a channel's block in the row.
  int32_t blockSize = 0;
  int32_t encoding = 0;
  // The line after which the data begin.
  std::string marker;

  bool isJpeg() const {
    return encoding >= static_cast<int32_t>(Encoding::kFirstJpeg) &&
           encoding <= static_cast<int32_t>(Encoding::kLastJpeg);
  }
  bool isHex() const { return encoding == static_cast<int32_t>(Encoding::kHex); }
  media::Size size() const { return {static_cast<uint32_t>(columns), static_cast<uint32_t>(rows)}; }
  size_t channels() const { return mode == kGrey ? 1 : mode == kInks ? 4 : 3; }
  // Rounded up to whole bytes: 10 columns of one bit take 2.
  uint64_t channelRowBytes() const { return (uint64_t{static_cast<uint32_t>(columns)} * depth + 7) / 8; }
  uint64_t rowBytes() const { return (channels() + padChannels) * channelRowBytes(); }

  /// Whether every sample lies in its row, and every row in what is left of the file.
  bool isSound(uint64_t bytesLeft) const {
    if (columns <= 0 || rows <= 0 || padChannels < 0 || padChannels > 64 || blockSize <= 0) return false;
    if (mode < kGrey || mode > kInks || !(depth == 8 || (depth == 1 && mode == kGrey))) return false;
    if (encoding != static_cast<int32_t>(Encoding::kBinary) && !isHex()) return false;
    // For three channels of 100 bytes in blocks of 100 the last sample ends at 2 * 100 + 100 =
    // 300, which a row of 300 bytes just holds.
    const uint64_t lastSample = (channels() - 1) * uint64_t{static_cast<uint32_t>(blockSize)} + channelRowBytes();
    // Divides what is left instead of multiplying the row, so that the product cannot overflow.
    // Hex data take two digits a byte.
    return (blockSize == 1 || lastSample <= rowBytes()) && rowBytes() <= bytesLeft / rows / (isHex() ? 2 : 1);
  }

  static constexpr int32_t kGrey = 1;
  static constexpr int32_t kLab = 2;
  static constexpr int32_t kInks = 4;
};

ImageData parseImageData(std::string_view line) {
  ImageData data;
  // In the order of the line: 100 50 8 3 1 100 2 "beginimage" is a picture of 100 by 50 in RGB
  // with one channel of padding, in hex, whose rows take 400 bytes.
  for (int32_t* value :
       {&data.columns, &data.rows, &data.depth, &data.mode, &data.padChannels, &data.blockSize, &data.encoding}) {
    *value = PSGetInteger(line);
  }
  data.marker = PSGetString(line);
  return data;
}

/// Whether the reader stands at a row in hex digits. A flat grey may look like digits too, but not like lines of them.
bool isAtHexLines(CPSData& reader, const ImageData& data) {
  constexpr uint64_t kFewDigits = 64;
  const uint64_t start = reader.position();
  // Tests one row or 64 digits, whichever is more, but no more than the picture has: 10 grey
  // columns of 8 bits by 2 rows give 40.
  uint64_t digits = std::min(std::max(2 * data.rowBytes(), kFewDigits), 2 * data.rowBytes() * data.rows);
  bool isHex = true;
  // Goes on after the last digit until a line end has been met; anything else there means binary
  // data.
  for (bool hasLineEnd = false; isHex && (digits > 0 || !hasLineEnd);) {
    const auto next = reader.readByte();
    if (next == '\r' || next == '\n') {
      hasLineEnd = true;
    } else {
      isHex = digits > 0 && next && PSHexDigit(*next);
      --digits;
    }
  }
  reader.seek(start);
  return isHex;
}

/// Leaves the reader at the first byte of the data.
std::optional<ImageData> findImageData(CPSData& reader) {
  constexpr int kMostOtherLines = 20;
  std::optional<ImageData> found;
  std::string text;
  if (!reader.PSRewind()) return std::nullopt;
  size_t usualLineEnd = 0;
  for (int otherLines = 0;;) {
    const uint64_t start = reader.position();
    if (!reader.PSGetLine(&text)) return std::nullopt;
    // What the reader passed beyond the text: 1 for CR or LF, 2 for both, 0 when the file ends
    // without one.
    const size_t lineEnd = reader.position() - start - text.size();
    std::string_view line = text;
    if (PSMatchPrefix(line, "%ImageData:")) {
      found = parseImageData(line);
    } else if (!line.starts_with('%')) {
      // The limit holds until the announcement is found; the marker may come many lines later.
      if (!found && ++otherLines > kMostOtherLines) return std::nullopt;
      if (found && line == found->marker) {
        // The data may begin with a byte that looks like the second half of a line end.
        if (usualLineEnd == 1 && lineEnd == 2) reader.seek(reader.position() - 1);
        // Some writers announce binary data all the same.
        if (!found->isJpeg() && isAtHexLines(reader, *found)) found->encoding = static_cast<int32_t>(Encoding::kHex);
        return found;
      }
    }
    if (lineEnd > 0) usualLineEnd = lineEnd;
  }
}

bool ReadHexBytes(CPSData& reader, MutableByteSpan buffer) {
  for (uint8_t& byte : buffer) {
    uint8_t value = 0;
    // Line ends and other characters between digits are passed over, so 4, a line end and A still
    // give 0x4A.
    for (int digits = 0; digits < 2;) {
      const auto character = reader.readByte();
      if (!character) return false;
      const auto digit = PSHexDigit(*character);
      if (!digit) continue;
      value = value << 4 | *digit;
      ++digits;
    }
    byte = value;
  }
  return true;
}

bool readRow(CPSData& reader, const ImageData& data, MutableByteSpan row) {
  return data.isHex() ? ReadHexBytes(reader, row) : reader.read(row);
}

/// Of one row, to pixels of `channels` bytes.
void InterleaveChannels(const ImageData& data, size_t channels, const uint8_t* row, uint8_t* pixels) {
  // With a block of 100, pixel 5 takes bytes 5, 105 and 205, and the next pixel is one byte on.
  // With a block of 1 the step is a whole pixel with its padding, which is 4 bytes for RGB and one
  // pad channel.
  const size_t block = data.blockSize;
  const size_t step = block == 1 ? channels + data.padChannels : 1;
  for (int32_t x = 0; x < data.columns; ++x, row += step) {
    for (size_t channel = 0; channel < channels; ++channel) *pixels++ = row[channel * block];
  }
}

// The highest bit comes first: 0xA0 begins with 255, 0, 255, 0.
void expandBits(const uint8_t* row, size_t columns, uint8_t* levels) {
  for (size_t x = 0; x < columns; ++x) levels[x] = row[x / 8] >> (7 - x % 8) & 1 ? 255 : 0;
}

// Lab and RGB both have three channels, so the count alone cannot tell them apart.
IccColorSpace spaceOf(size_t channels, bool isLab) {
  if (isLab) return IccColorSpace::kLab;
  return channels == 1 ? IccColorSpace::kGrey : channels == 4 ? IccColorSpace::kCmyk : IccColorSpace::kRgb;
}

/// Takes rows of one colour space and makes the picture that was asked for.
class RasterBuilder {
 public:
  RasterBuilder(media::Size size, media::Size box, IccColorSpace space, EPSColors colors)
      : width_(size.width),
        space_(space),
        turnsLab_(space == IccColorSpace::kLab && colors == EPSColors::kForScreen),
        keepsLab_(space == IccColorSpace::kLab && colors == EPSColors::kAsStored),
        result_(turnsLab_ ? IccColorSpace::kRgb : space),
        sink_(media::fitInside(size, box),
              result_ == IccColorSpace::kGrey   ? 1
              : result_ == IccColorSpace::kCmyk ? 4
                                                : 3,
              keepsLab_) {
    sink_.begin(size, layout());
  }

  // Lab is converted in place, so the caller's row is changed and has to be filled anew.
  void add(uint8_t* row) {
    if (turnsLab_) {
      for (size_t x = 0; x < width_; ++x) colorConvertPixelToRGB(ColorPixelType::kLab, row + 3 * x, row + 3 * x);
    }
    sink_.write(row);
  }

  EPSRaster finish() { return {sink_.finish(), result_}; }

 private:
  media::RowLayout layout() const {
    if (keepsLab_) return media::RowLayout::kLab;
    if (space_ == IccColorSpace::kGrey) return media::RowLayout::kGrey;
    return space_ == IccColorSpace::kCmyk ? media::RowLayout::kCmyk : media::RowLayout::kRgb;
  }

  // The order of these members matters: they are initialised as declared, result_ from turnsLab_,
  // and sink_ from result_ and keepsLab_.
  const size_t width_;
  const IccColorSpace space_;
  const bool turnsLab_;
  const bool keepsLab_;
  const IccColorSpace result_;
  media::RowSink sink_;
};

/// Up to the end of the data. Empty when they are damaged.
std::vector<uint8_t> decodeASCII85(CPSData& reader) {
  constexpr size_t kGroup = 5;
  std::vector<uint8_t> bytes;
  uint32_t value = 0;
  size_t count = 0;
  while (const auto next = reader.readByte()) {
    const uint8_t c = *next;
    if (c == '\r' || c == '\n' || c == '\t' || c == ' ') continue;
    if (c == '~') break;
    // Short for four zero bytes, and valid between groups alone; inside a group the range check
    // below rejects it.
    if (c == 'z' && count == 0) {
      bytes.insert(bytes.end(), 4, 0);
      continue;
    }
    if (c < '!' || c > 'u') return {};
    value = value * 85 + (c - '!');
    if (++count < kGroup) continue;
    for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(static_cast<uint8_t>(value >> shift));
    value = 0;
    count = 0;
  }
  // A last group of n characters holds n - 1 bytes and is filled up with the digit 84. "87" gives
  // 1214739249, whose highest byte is 72. A single character is too little for a byte.
  if (count > 1) {
    for (size_t i = count; i < kGroup; ++i) value = value * 85 + 84;
    for (size_t i = 0; i + 1 < count; ++i) bytes.push_back(static_cast<uint8_t>(value >> (24 - 8 * i)));
  }
  return bytes;
}

std::optional<EPSRaster> DecodeASCII85JPEG(CPSData& reader, media::Size box) {
  const std::vector<uint8_t> jpeg = decodeASCII85(reader);
  media::MemorySource source(jpeg);
  auto image = media::StillImage::open(source);
  if (!image) return std::nullopt;
  auto picture = image->drawForProfile(box);
  if (!picture) return std::nullopt;
  const IccColorSpace space = spaceOf(picture->channels, false);
  return EPSRaster{std::move(*picture), space};
}

}  // namespace

std::optional<EPSRaster> DecodeImageData(CPSData& reader, media::Size box, EPSColors colors) {
  const auto data = findImageData(reader);
  if (!data) return std::nullopt;
  // Has to come before isSound(), which rejects the JPEG encodings.
  if (data->isJpeg()) return DecodeASCII85JPEG(reader, box);
  if (!data->isSound(reader.remaining())) return std::nullopt;

  const size_t channels = data->channels();
  RasterBuilder builder(data->size(), box, spaceOf(channels, data->mode == ImageData::kLab), colors);
  std::vector<uint8_t> stored(data->rowBytes());
  std::vector<uint8_t> pixels(channels * data->columns);
  for (int32_t y = 0; y < data->rows; ++y) {
    if (!readRow(reader, *data, stored)) return std::nullopt;
    if (data->depth == 1) {
      expandBits(stored.data(), data->columns, pixels.data());
    } else {
      InterleaveChannels(*data, channels, stored.data(), pixels.data());
    }
    builder.add(pixels.data());
  }
  return builder.finish();
}

std::optional<EPSRaster> ComposeDCSPlates(const std::array<CInterfacePtr<IDataStream>, 4>& plates, media::Size box,
                                          EPSColors colors) {
  std::vector<CPSData> readers;
  std::vector<ImageData> images;
  for (const auto& plate : plates) {
    // The reader is kept in `readers`, standing at its first data byte, so that the rows of the
    // plates can be read in turn.
    const auto data = plate ? findImageData(readers.emplace_back(plate)) : std::nullopt;
    if (!data || data->mode != ImageData::kGrey || data->depth != 8 || !data->isSound(readers.back().remaining())) {
      return std::nullopt;
    }
    images.push_back(*data);
    if (data->size() != images.front().size()) return std::nullopt;
  }

  const media::Size size = images.front().size();
  RasterBuilder builder(size, box, IccColorSpace::kCmyk, colors);
  std::vector<uint8_t> levels(size.width);
  std::vector<uint8_t> pixels(size_t{4} * size.width);
  for (uint32_t y = 0; y < size.height; ++y) {
    for (size_t ink = 0; ink < readers.size(); ++ink) {
      // Plates agree in size but may differ in padding and encoding, so the row is measured for
      // each.
      std::vector<uint8_t> stored(images[ink].rowBytes());
      if (!readRow(readers[ink], images[ink], stored)) return std::nullopt;
      InterleaveChannels(images[ink], 1, stored.data(), levels.data());
      // A plate is a grey picture, in which black stands for full ink.
      for (uint32_t x = 0; x < size.width; ++x) pixels[4 * x + ink] = 255 - levels[x];
    }
    builder.add(pixels.data());
  }
  return builder.finish();
}
