// Decodes the data of PDF streams. Nothing here trusts a size that a file states, and no result is longer than
// `kLargestStream`. No state.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/bytes/byte_order.h"

namespace pdf_streams {

using Bytes = std::vector<uint8_t>;

inline constexpr size_t kLargestStream = 100'000'000;

enum class ColorModel : uint32_t { kNone = 0, kGray = 1, kRGB = 2, kCMYK = 3, kLab = 4 };

constexpr uint32_t componentsOf(ColorModel model) {
  if (model == ColorModel::kCMYK) return 4;
  return model == ColorModel::kGray ? 1 : 3;
}

/// What the pictures among the filters need to know.
struct ImageShape {
  uint32_t width = 0;
  uint32_t height = 0;
  ColorModel model = ColorModel::kNone;
};

/// How one filter was told to decode.
struct tPDFFilterParams {
  struct Fax {
    int32_t k = 0;
    uint32_t columns = 1728;
    uint32_t rows = 0;
    bool encodedByteAlign = false;
    bool blackIs1 = false;
  };

  int32_t predictor = 1;
  uint32_t colors = 1;
  uint32_t bitsPerComponent = 8;
  uint32_t columns = 1;
  /// Whether codes grow one entry before they must.
  bool earlyChange = true;
  Fax fax;
  std::string cryptFilter = "Identity";
};

/// Empty when the data break the filter's rules, or the filter is unknown.
std::optional<Bytes> ApplyFilter(std::string_view name, Bytes data, const ImageShape& image,
                                 const tPDFFilterParams& parameters);

// ---- The single decoders
std::optional<Bytes> DecodeLZW(ByteSpan data, bool earlyChange);
std::optional<Bytes> DecodeFlate(ByteSpan data);
std::optional<Bytes> DecodeASCII85(ByteSpan data);
std::optional<Bytes> DecodeASCIIHex(ByteSpan data);
std::optional<Bytes> DecodeRunLength(ByteSpan data);
/// One bit a pixel, rows that begin on a byte; what cannot be decoded stays white.
std::optional<Bytes> DecodeCCITT(ByteSpan data, const ImageShape& image, const tPDFFilterParams::Fax& fax);
/// Samples as they are stored in the JPEG: in grey, 0 is black.
std::optional<Bytes> DecodeDCTRows(ByteSpan data, const ImageShape& image);
/// Undoes what was done to the samples before they were compressed.
std::optional<Bytes> ApplyPredictor(Bytes data, const tPDFFilterParams& parameters);

}  // namespace pdf_streams
