#include "plugins/filters/pdf/streams/stream_filters.h"

#include "base/pixels/jpeg_reader.h"
#include "plugins/filters/pdf/syntax/pdf_parser.h"

namespace pdf_streams {
namespace {

using pdf_syntax::hexDigit;
using pdf_syntax::isBlank;

/// The filter by its full or its short name.
bool isFilter(std::string_view name, std::string_view full, std::string_view abbreviation) {
  return name == full || name == abbreviation;
}

/// The first `count` - 1 bytes of a group of five digits, of which that many were there.
void appendGroup(Bytes& result, uint64_t value, int count) {
  for (int i = 0; i < count - 1; ++i) result.push_back(static_cast<uint8_t>(value >> (24 - 8 * i)));
}

}  // namespace

std::optional<Bytes> ApplyFilter(std::string_view name, Bytes data, const ImageShape& image,
                                 const tPDFFilterParams& parameters) {
  const auto predicted = [&](std::optional<Bytes> decoded) {
    return decoded ? ApplyPredictor(*std::move(decoded), parameters) : std::nullopt;
  };
  if (isFilter(name, "FlateDecode", "Fl")) return predicted(DecodeFlate(data));
  if (isFilter(name, "LZWDecode", "LZW")) return predicted(DecodeLZW(data, parameters.earlyChange));
  if (isFilter(name, "ASCII85Decode", "A85")) return DecodeASCII85(data);
  if (isFilter(name, "ASCIIHexDecode", "AHx")) return DecodeASCIIHex(data);
  if (isFilter(name, "RunLengthDecode", "RL")) return DecodeRunLength(data);
  if (isFilter(name, "CCITTFaxDecode", "CCF")) return DecodeCCITT(data, image, parameters.fax);
  if (isFilter(name, "DCTDecode", "DCT")) return DecodeDCTRows(data, image);
  if (name == "Crypt" && parameters.cryptFilter == "Identity") return data;
  return std::nullopt;
}

std::optional<Bytes> DecodeASCII85(ByteSpan data) {
  constexpr uint32_t kBase = 85;
  constexpr int kGroup = 5;
  Bytes result;
  uint64_t value = 0;
  int count = 0;
  for (const uint8_t c : data) {
    if (isBlank(c)) continue;
    if (c == '~') break;
    if (c == 'z' && count == 0) {
      result.insert(result.end(), 4, 0);
    } else if (c >= '!' && c <= 'u') {
      value = value * kBase + (c - '!');
      if (++count < kGroup) continue;
      appendGroup(result, value, count);
      value = 0;
      count = 0;
    } else {
      return std::nullopt;
    }
  }
  if (count > 0) {
    for (int i = count; i < kGroup; ++i) value = value * kBase + (kBase - 1);
    appendGroup(result, value, count);
  }
  return result;
}

std::optional<Bytes> DecodeASCIIHex(ByteSpan data) {
  Bytes result;
  int high = -1;
  for (const uint8_t c : data) {
    if (isBlank(c)) continue;
    if (c == '>') break;
    const int digit = hexDigit(c);
    if (digit < 0) return std::nullopt;
    if (high >= 0) result.push_back(static_cast<uint8_t>(high << 4 | digit));
    high = high >= 0 ? -1 : digit;
  }
  if (high >= 0) result.push_back(static_cast<uint8_t>(high << 4));
  return result;
}

std::optional<Bytes> DecodeRunLength(ByteSpan data) {
  constexpr uint8_t kEnd = 128;
  Bytes result;
  for (size_t i = 0; i < data.size() && data[i] != kEnd && result.size() <= kLargestStream;) {
    const uint8_t length = data[i++];
    if (length < kEnd) {
      const size_t count = std::min<size_t>(length + 1, data.size() - i);
      result.insert(result.end(), data.begin() + i, data.begin() + i + count);
      i += count;
    } else if (i < data.size()) {
      result.insert(result.end(), 257 - length, data[i++]);
    }
  }
  return result.size() <= kLargestStream ? std::optional(std::move(result)) : std::nullopt;
}

std::optional<Bytes> DecodeDCTRows(ByteSpan data, const ImageShape& image) {
  if (image.model == ColorModel::kNone || image.model == ColorModel::kLab) return std::nullopt;
  const uint32_t components = componentsOf(image.model);
  pixels::JpegReader reader(data);
  if (!reader.readHeader()) return std::nullopt;
  const auto& header = reader.header();
  if (header.image_width != image.width || header.image_height != image.height ||
      static_cast<uint32_t>(header.num_components) != components ||
      uint64_t{image.width} * image.height * components > kLargestStream) {
    return std::nullopt;
  }
  OwnedPixelMap map;
  if (!reader.decode(1, RowAlignment{}, map)) return std::nullopt;
  Bytes result;
  const size_t rowBytes = size_t{image.width} * components;
  result.reserve(rowBytes * image.height);
  for (int32_t y = 0; y < map.height; ++y) result.insert(result.end(), map.row(y), map.row(y) + rowBytes);
  // Pixel maps hold grey as a negative.
  if (image.model == ColorModel::kGray) {
    for (uint8_t& sample : result) sample = static_cast<uint8_t>(~sample);
  }
  return result;
}

}  // namespace pdf_streams
