// The general compressions of PDF streams, and the predictors that go with them.
#include <zlib.h>

#include "plugins/filters/pdf/streams/stream_filters.h"

namespace pdf_streams {
namespace {

constexpr uint32_t kClear = 256;
constexpr uint32_t kEnd = 257;
constexpr uint32_t kFirstEntry = 258;
constexpr uint32_t kEntries = 4096;

/// Codes of 9 to 12 bits, most significant bit first.
class CodeReader {
 public:
  explicit CodeReader(ByteSpan data) : data_(data) {}

  /// Running out of data is an end like any other.
  uint32_t next(uint32_t width) {
    for (; bits_ < width; bits_ += 8) {
      if (position_ == data_.size()) return kEnd;
      held_ = held_ << 8 | data_[position_++];
    }
    bits_ -= width;
    return held_ >> bits_ & ((1U << width) - 1);
  }

 private:
  ByteSpan data_;
  size_t position_ = 0;
  uint32_t held_ = 0;
  uint32_t bits_ = 0;
};

/// Each string is an earlier part of the output.
struct Occurrence {
  size_t offset;
  size_t length;
};

void appendAgain(Bytes& output, Occurrence string) {
  const size_t start = output.size();
  output.resize(start + string.length);
  // Byte by byte, since a string may reach into what it makes.
  for (size_t i = 0; i < string.length; ++i) output[start + i] = output[string.offset + i];
}

/// Adds to each sample the one before it in the same row and colour.
void undoTiffPredictor(MutableByteSpan row, const tPDFFilterParams& parameters) {
  const uint32_t width = parameters.bitsPerComponent;
  if (width % 8 == 0) {
    const size_t bytes = width / 8;
    const size_t pixelBytes = bytes * parameters.colors;
    for (size_t i = pixelBytes; i + bytes <= row.size(); i += bytes) {
      uint32_t sum = 0;
      for (size_t at = i + bytes; at-- > i; sum >>= 8) {
        sum += row[at] + row[at - pixelBytes];
        row[at] = static_cast<uint8_t>(sum);
      }
    }
    return;
  }
  const uint32_t mask = (1U << width) - 1;
  std::vector<uint32_t> sums(parameters.colors);
  const uint64_t samples = uint64_t{parameters.colors} * parameters.columns;
  for (uint64_t sample = 0; sample < samples; ++sample) {
    uint32_t value = 0;
    const uint64_t first = sample * width;
    for (uint64_t bit = first; bit < first + width; ++bit) value = value << 1 | (row[bit / 8] >> (7 - bit % 8) & 1);
    uint32_t& sum = sums[sample % parameters.colors];
    sum = (sum + value) & mask;
    for (uint32_t i = 0; i < width; ++i) {
      const uint64_t bit = first + i;
      const auto place = static_cast<uint8_t>(0x80 >> (bit % 8));
      row[bit / 8] = static_cast<uint8_t>(sum >> (width - 1 - i) & 1 ? row[bit / 8] | place : row[bit / 8] & ~place);
    }
  }
}

uint8_t paeth(int left, int above, int corner) {
  const int estimate = left + above - corner;
  const int toLeft = std::abs(estimate - left);
  const int toAbove = std::abs(estimate - above);
  const int toCorner = std::abs(estimate - corner);
  if (toLeft <= toAbove && toLeft <= toCorner) return static_cast<uint8_t>(left);
  return static_cast<uint8_t>(toAbove <= toCorner ? above : corner);
}

bool undoPngRow(uint8_t tag, ByteSpan source, ByteSpan above, size_t pixelBytes, MutableByteSpan row) {
  if (tag > 4) return false;
  for (size_t i = 0; i < row.size(); ++i) {
    const uint8_t left = i >= pixelBytes ? row[i - pixelBytes] : 0;
    const uint8_t up = above.empty() ? 0 : above[i];
    const uint8_t corner = i >= pixelBytes && !above.empty() ? above[i - pixelBytes] : 0;
    const uint8_t guesses[] = {0, left, up, static_cast<uint8_t>((left + up) / 2),
                               tag == 4 ? paeth(left, up, corner) : uint8_t{0}};
    row[i] = static_cast<uint8_t>(source[i] + guesses[tag]);
  }
  return true;
}

std::optional<Bytes> undoPng(const Bytes& data, size_t rowBytes, size_t pixelBytes) {
  const size_t rows = (data.size() + rowBytes) / (rowBytes + 1);
  Bytes result;
  result.reserve(rows * rowBytes);
  // The last row may be cut short.
  for (size_t start = 0; start + 1 < data.size(); start += rowBytes + 1) {
    const size_t count = std::min(rowBytes, data.size() - start - 1);
    const size_t done = result.size();
    result.resize(done + count);
    const ByteSpan above = done == 0 ? ByteSpan() : ByteSpan(result).subspan(done - rowBytes, rowBytes);
    if (!undoPngRow(data[start], ByteSpan(data).subspan(start + 1, count), above, pixelBytes,
                    MutableByteSpan(result).subspan(done))) {
      return std::nullopt;
    }
  }
  return result;
}

}  // namespace

std::optional<Bytes> DecodeLZW(ByteSpan data, bool earlyChange) {
  CodeReader codes(data);
  if (codes.next(9) != kClear) return std::nullopt;
  Bytes output;
  std::array<Occurrence, kEntries> table;
  uint32_t free = kFirstEntry;
  uint32_t width = 9;
  std::optional<Occurrence> previous;
  for (;;) {
    const uint32_t code = codes.next(width);
    if (code == kEnd) return output;
    if (code == kClear) {
      free = kFirstEntry;
      width = 9;
      previous.reset();
      continue;
    }
    const Occurrence next{output.size(), 0};
    if (code < kClear) {
      output.push_back(static_cast<uint8_t>(code));
    } else if (code < free) {
      appendAgain(output, table[code]);
    } else if (code == free && previous) {
      appendAgain(output, {previous->offset, previous->length + 1});
    } else {
      return std::nullopt;
    }
    if (output.size() > kLargestStream) return std::nullopt;
    // The new string is the previous one and the byte behind it, which has just been written.
    if (previous && free < kEntries) table[free++] = {previous->offset, previous->length + 1};
    previous = {next.offset, output.size() - next.offset};
    const uint32_t limit = free + (earlyChange ? 1 : 0);
    width = limit >= 2048 ? 12 : limit >= 1024 ? 11 : limit >= 512 ? 10 : 9;
  }
}

std::optional<Bytes> DecodeFlate(ByteSpan data) {
  constexpr size_t kStep = 65536;
  z_stream codec{};
  if (inflateInit(&codec) != Z_OK) return std::nullopt;
  codec.next_in = const_cast<uint8_t*>(data.data());
  codec.avail_in = static_cast<uInt>(std::min<size_t>(data.size(), UINT32_MAX));
  Bytes result;
  int status = Z_OK;
  size_t done = 0;
  while (status == Z_OK && done <= kLargestStream) {
    if (done == result.size()) result.resize(std::max(done + kStep, std::min(done * 2, kLargestStream + kStep)));
    codec.next_out = result.data() + done;
    codec.avail_out = static_cast<uInt>(result.size() - done);
    status = inflate(&codec, Z_NO_FLUSH);
    done = result.size() - codec.avail_out;
    if (codec.avail_in == 0 && codec.avail_out > 0) break;
  }
  inflateEnd(&codec);
  // What came before any damage is good.
  const bool isUsable =
      status == Z_OK || status == Z_STREAM_END || status == Z_BUF_ERROR || (status == Z_DATA_ERROR && done > 0);
  if (!isUsable || done > kLargestStream) return std::nullopt;
  result.resize(done);
  return result;
}

std::optional<Bytes> ApplyPredictor(Bytes data, const tPDFFilterParams& parameters) {
  constexpr uint32_t kMostColors = 64;
  if (parameters.predictor == 1) return data;
  if (parameters.colors == 0 || parameters.colors > kMostColors || parameters.bitsPerComponent == 0 ||
      parameters.bitsPerComponent > 32) {
    return std::nullopt;
  }
  const uint64_t pixelBits = uint64_t{parameters.colors} * parameters.bitsPerComponent;
  const uint64_t rowBytes = (pixelBits * parameters.columns + 7) / 8;
  if (rowBytes == 0 || rowBytes > kLargestStream) return std::nullopt;
  if (parameters.predictor >= 10 && parameters.predictor <= 15) return undoPng(data, rowBytes, (pixelBits + 7) / 8);
  if (parameters.predictor != 2) return std::nullopt;
  for (size_t start = 0; start + rowBytes <= data.size(); start += rowBytes) {
    undoTiffPredictor(MutableByteSpan(data).subspan(start, rowBytes), parameters);
  }
  return data;
}

}  // namespace pdf_streams
