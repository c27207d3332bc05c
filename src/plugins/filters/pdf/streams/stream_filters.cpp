/*
 * Turns the encoded bytes of a PDF stream into plain ones, one filter per call. `ApplyFilter`
 * fixes an upper bound for the result, has `decode` pick the decoder by name, charges the shared
 * `WorkBudget` for what came out and then lets `ApplyPredictor` undo the prediction in Flate and
 * LZW data. The decoders append to a vector of their caller and answer with a bool. After a
 * failure that vector may hold a partial result, which `ApplyFilter` drops.
 */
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

// A name that matches nothing falls through to the last line and gives false, just as damaged data
// do.
bool decode(std::string_view name, ByteSpan data, const ImageShape& image, const tPDFFilterParams& parameters,
            size_t limit, Bytes& output) {
  if (isFilter(name, "FlateDecode", "Fl")) return DecodeFlate(data, limit, output);
  if (isFilter(name, "LZWDecode", "LZW")) return DecodeLZW(data, parameters.earlyChange, limit, output);
  if (isFilter(name, "ASCII85Decode", "A85")) return DecodeASCII85(data, limit, output);
  // This decoder needs no limit: two digits make one byte, so the output cannot outgrow the input.
  if (isFilter(name, "ASCIIHexDecode", "AHx")) return DecodeASCIIHex(data, output);
  if (isFilter(name, "RunLengthDecode", "RL")) return DecodeRunLength(data, limit, output);
  if (isFilter(name, "CCITTFaxDecode", "CCF")) return DecodeCCITT(data, image, parameters.fax, limit, output);
  return isFilter(name, "DCTDecode", "DCT") && DecodeDCTRows(data, image, limit, output);
}

/// The first `count` - 1 bytes of a group of five digits, of which that many were there.
void appendGroup(Bytes& output, uint64_t value, int count) {
  // The highest byte comes first: a `count` of 2 keeps only the byte at shift 24, a `count` of 5
  // all four at 24, 16, 8 and 0. The cast drops any bits above the lowest 32.
  for (int i = 0; i < count - 1; ++i) output.push_back(static_cast<uint8_t>(value >> (24 - 8 * i)));
}

}  // namespace

std::optional<Bytes> ApplyFilter(std::string_view name, Bytes data, const ImageShape& image,
                                 const tPDFFilterParams& parameters, WorkBudget& work, uint64_t mostBytes) {
  // Data that pass through unchanged cost no work; any other crypt filter is refused.
  if (name == "Crypt") return parameters.cryptFilter == "Identity" ? std::optional(std::move(data)) : std::nullopt;
  constexpr uint64_t kBytesPerWork = 2;
  constexpr uint64_t kSamplesPerWork = 8;
  Bytes output;
  // One unit of work pays for two bytes, so with 512 units left a decoder may make at most 1024
  // bytes, however large the other two bounds are.
  const size_t limit = std::min<uint64_t>({kLargestStream, mostBytes, kBytesPerWork * work.left()});
  const bool isSound = decode(name, data, image, parameters, limit, output);
  // The work is charged before the verdict counts, so broken data still pay for what they
  // produced. `spend` is false when it takes the last unit, so a result that uses up the budget
  // exactly is refused as well.
  if (!work.spend(output.size() / kBytesPerWork) || !isSound) return std::nullopt;
  const bool isPredicted =
      parameters.predictor != 1 && (isFilter(name, "FlateDecode", "Fl") || isFilter(name, "LZWDecode", "LZW"));
  if (!isPredicted) return output;
  // Narrow samples cost more: 1000 bytes are 8000 samples at 1 bit and take 1000 units, but only
  // 125 units at 8 bits. The `max` keeps a stated width of 0 from dividing by zero.
  const uint64_t samples = output.size() * 8 / std::max(parameters.bitsPerComponent, 1U);
  return work.spend(samples / kSamplesPerWork) && ApplyPredictor(parameters, output) ? std::optional(std::move(output))
                                                                                     : std::nullopt;
}

bool DecodeASCII85(ByteSpan data, size_t limit, Bytes& output) {
  constexpr uint32_t kBase = 85;
  constexpr int kGroup = 5;
  uint64_t value = 0;
  int count = 0;
  for (const uint8_t c : data) {
    if (isBlank(c)) continue;
    if (c == '~') break;
    if (output.size() + kGroup > limit) return false;
    makeRoom(output, kGroup, limit);
    // A 'z' stands for four zero bytes, but only between groups. Inside a group it lies above 'u'
    // and so reaches the failing branch.
    if (c == 'z' && count == 0) {
      output.insert(output.end(), 4, 0);
    } else if (c >= '!' && c <= 'u') {
      value = value * kBase + (c - '!');
      if (++count < kGroup) continue;
      appendGroup(output, value, count);
      value = 0;
      count = 0;
    } else {
      return false;
    }
  }
  if (count > 0) {
    // A short last group is filled up with the highest digit. For "rr" the value 81 * 85 + 81 =
    // 6966 grows to 4278608874, whose top byte is 0xFF, the one byte kept. A single left-over
    // digit gives no byte.
    for (int i = count; i < kGroup; ++i) value = value * kBase + (kBase - 1);
    appendGroup(output, value, count);
  }
  return true;
}

bool DecodeASCIIHex(ByteSpan data, Bytes& output) {
  // Holds the first digit of a pair, or -1 while none is waiting.
  int high = -1;
  for (const uint8_t c : data) {
    if (isBlank(c)) continue;
    if (c == '>') break;
    const int digit = hexDigit(c);
    if (digit < 0) return false;
    if (high >= 0) output.push_back(static_cast<uint8_t>(high << 4 | digit));
    high = high >= 0 ? -1 : digit;
  }
  // A digit without a partner counts as the high half, so a last "4" becomes 0x40.
  if (high >= 0) output.push_back(static_cast<uint8_t>(high << 4));
  return true;
}

bool DecodeRunLength(ByteSpan data, size_t limit, Bytes& output) {
  constexpr uint8_t kEnd = 128;
  constexpr size_t kLongestRun = 128;
  for (size_t i = 0; i < data.size() && data[i] != kEnd;) {
    if (output.size() + kLongestRun > limit) return false;
    makeRoom(output, kLongestRun, limit);
    const uint8_t length = data[i++];
    if (length < kEnd) {
      // A length of 2 announces three literal bytes; when fewer are left, those are copied and the
      // loop ends.
      const size_t count = std::min<size_t>(length + 1, data.size() - i);
      output.insert(output.end(), data.begin() + i, data.begin() + i + count);
      i += count;
    } else if (i < data.size()) {
      // A length of 254 repeats the next byte 257 - 254 = 3 times, 129 repeats it 128 times.
      output.insert(output.end(), 257 - length, data[i++]);
    }
  }
  return true;
}

bool DecodeDCTRows(ByteSpan data, const ImageShape& image, size_t limit, Bytes& output) {
  // `componentsOf` would answer 3 for these two models, so they must be turned away before it is
  // asked.
  if (image.model == ColorModel::kNone || image.model == ColorModel::kLab) return false;
  const uint32_t components = componentsOf(image.model);
  pixels::JpegReader reader(data);
  if (!reader.readHeader()) return false;
  const auto& header = reader.header();
  // The header has to agree with the dictionary before any pixel is decoded. The product is formed
  // in 64 bits so that large sides cannot wrap below the limit.
  if (header.image_width != image.width || header.image_height != image.height ||
      static_cast<uint32_t>(header.num_components) != components ||
      uint64_t{image.width} * image.height * components > limit) {
    return false;
  }
  OwnedPixelMap map;
  if (!reader.decode(1, RowAlignment{}, map)) return false;
  const size_t rowBytes = size_t{image.width} * components;
  output.reserve(rowBytes * image.height);
  // Copying exactly `rowBytes` from each row leaves out whatever padding the map may have at a
  // row's end.
  for (int32_t y = 0; y < map.height; ++y) output.insert(output.end(), map.row(y), map.row(y) + rowBytes);
  // Pixel maps hold grey as a negative.
  if (image.model == ColorModel::kGray) {
    // Inverting gives back the stored sample: 191 in the map becomes 64.
    for (uint8_t& sample : output) sample = static_cast<uint8_t>(~sample);
  }
  return true;
}

}  // namespace pdf_streams
