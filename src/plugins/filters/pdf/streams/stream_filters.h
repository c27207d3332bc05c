// Decodes the data of PDF streams. Nothing here trusts a size that a file states, and no result is longer than
// `kLargestStream`.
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

/// How much work a document may still cause, in bytes of syntax that are read. A small file can ask for a lot.
class WorkBudget {
 public:
  static constexpr uint64_t kOfSmallFile = 64 << 20;

  explicit WorkBudget(uint64_t work = kOfSmallFile) : left_(work) {}

  uint64_t left() const { return left_; }
  /// False once nothing is left.
  bool spend(uint64_t work) {
    left_ -= std::min(left_, work);
    return left_ > 0;
  }

 private:
  uint64_t left_;
};

/// Empty when the data break the filter's rules, the filter is unknown, the result is too long, or the work runs out.
std::optional<Bytes> ApplyFilter(std::string_view name, Bytes data, const ImageShape& image,
                                 const tPDFFilterParams& parameters, WorkBudget& work,
                                 uint64_t mostBytes = kLargestStream);

// ---- The single decoders
// They answer whether the data follow the filter's rules and decode to no more than `limit` bytes. What has been
// decoded before a failure is in `output` too.

/// Before `count` more bytes are added.
void makeRoom(Bytes& output, size_t count, size_t limit);

bool DecodeLZW(ByteSpan data, bool earlyChange, size_t limit, Bytes& output);
bool DecodeFlate(ByteSpan data, size_t limit, Bytes& output);
bool DecodeASCII85(ByteSpan data, size_t limit, Bytes& output);
bool DecodeASCIIHex(ByteSpan data, Bytes& output);
bool DecodeRunLength(ByteSpan data, size_t limit, Bytes& output);
/// One bit a pixel, rows that begin on a byte; what cannot be decoded stays white.
bool DecodeCCITT(ByteSpan data, const ImageShape& image, const tPDFFilterParams::Fax& fax, size_t limit, Bytes& output);
/// Samples as they are stored in the JPEG: in grey, 0 is black.
bool DecodeDCTRows(ByteSpan data, const ImageShape& image, size_t limit, Bytes& output);
/// Undoes what was done to the samples before they were compressed, in their place.
bool ApplyPredictor(const tPDFFilterParams& parameters, Bytes& data);

}  // namespace pdf_streams
