// The general compressions of PDF streams, and the predictors that go with them.
#include <zlib.h>

#include "base/util/scope_guard.h"
#include "platform/system/huge_pages.h"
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

bool appendAgain(Bytes& output, Occurrence string, size_t limit) {
  const size_t start = output.size();
  if (string.length > limit - start) return false;
  makeRoom(output, string.length, limit);
  output.resize(start + string.length);
  // Byte by byte, since a string may reach into what it makes.
  for (size_t i = 0; i < string.length; ++i) output[start + i] = output[string.offset + i];
  return true;
}

/// Adds to each sample the one before it in the same row and colour.
void undoTiffPredictor(MutableByteSpan row, const tPDFFilterParams& parameters) {
  const size_t bytes = parameters.bitsPerComponent / 8;
  const size_t pixelBytes = bytes * parameters.colors;
  for (size_t i = pixelBytes; i + bytes <= row.size(); i += bytes) {
    uint32_t sum = 0;
    for (size_t at = i + bytes; at-- > i; sum >>= 8) {
      sum += row[at] + row[at - pixelBytes];
      row[at] = static_cast<uint8_t>(sum);
    }
  }
}

/// The same for samples that do not fill whole bytes.
void undoPackedTiffPredictor(MutableByteSpan row, const tPDFFilterParams& parameters) {
  const uint32_t width = parameters.bitsPerComponent;
  const uint64_t mask = (uint64_t{1} << width) - 1;
  std::vector<uint64_t> sums(parameters.colors);
  uint64_t stored = 0;
  uint64_t made = 0;
  uint32_t storedBits = 0;
  uint32_t madeBits = 0;
  size_t next = 0;
  size_t done = 0;
  for (uint32_t x = 0; x < parameters.columns; ++x) {
    for (uint64_t& sum : sums) {
      for (; storedBits < width; storedBits += 8) stored = stored << 8 | row[next++];
      storedBits -= width;
      sum = (sum + (stored >> storedBits)) & mask;
      made = made << width | sum;
      for (madeBits += width; madeBits >= 8;) row[done++] = static_cast<uint8_t>(made >> (madeBits -= 8));
    }
  }
  if (madeBits > 0) row[done] = static_cast<uint8_t>(made << (8 - madeBits));
}

uint8_t paeth(int left, int above, int corner) {
  const int estimate = left + above - corner;
  const int toLeft = std::abs(estimate - left);
  const int toAbove = std::abs(estimate - above);
  const int toCorner = std::abs(estimate - corner);
  if (toLeft <= toAbove && toLeft <= toCorner) return static_cast<uint8_t>(left);
  return static_cast<uint8_t>(toAbove <= toCorner ? above : corner);
}

/// `above` is null for the first row, above which everything counts as 0.
bool undoPngRow(uint8_t tag, MutableByteSpan row, const uint8_t* above, size_t pixelBytes) {
  const auto left = [&](size_t i) { return i < pixelBytes ? 0 : row[i - pixelBytes]; };
  const auto up = [&](size_t i) { return above ? above[i] : 0; };
  const auto corner = [&](size_t i) { return i < pixelBytes ? 0 : up(i - pixelBytes); };
  const auto addToEach = [&](auto guess) {
    for (size_t i = 0; i < row.size(); ++i) row[i] = static_cast<uint8_t>(row[i] + guess(i));
  };
  switch (tag) {
    case 0:
      return true;
    case 1:
      addToEach(left);
      return true;
    case 2:
      if (above) addToEach([above](size_t i) { return above[i]; });
      return true;
    case 3:
      addToEach([&](size_t i) { return (left(i) + up(i)) / 2; });
      return true;
    case 4:
      addToEach([&](size_t i) { return paeth(left(i), up(i), corner(i)); });
      return true;
    default:
      return false;
  }
}

/// Rows move towards the start, over the tags of those before them.
bool undoPng(size_t rowBytes, size_t pixelBytes, Bytes& data) {
  size_t done = 0;
  // The last row may be cut short.
  for (size_t start = 0; start + 1 < data.size(); start += rowBytes + 1) {
    const uint8_t tag = data[start];
    const MutableByteSpan row(data.data() + done, std::min(rowBytes, data.size() - start - 1));
    std::memmove(row.data(), data.data() + start + 1, row.size());
    if (!undoPngRow(tag, row, done == 0 ? nullptr : row.data() - rowBytes, pixelBytes)) return false;
    done += row.size();
  }
  data.resize(done);
  return true;
}

}  // namespace

void makeRoom(Bytes& output, size_t count, size_t limit) {
  constexpr size_t kLongOutput = 1 << 20;
  const size_t needed = output.size() + count;
  if (needed <= output.capacity() || needed < kLongOutput) return;
  // Room for everything: what stays unused takes no memory, but moving a long output again and again would.
  output.reserve(std::max(needed, limit + count));
  platform::preferHugePages(output.data(), output.capacity());
}

bool DecodeLZW(ByteSpan data, bool earlyChange, size_t limit, Bytes& output) {
  CodeReader codes(data);
  if (codes.next(9) != kClear) return false;
  std::array<Occurrence, kEntries> table;
  uint32_t free = kFirstEntry;
  uint32_t width = 9;
  std::optional<Occurrence> previous;
  for (;;) {
    const uint32_t code = codes.next(width);
    if (code == kEnd) return true;
    if (code == kClear) {
      free = kFirstEntry;
      width = 9;
      previous.reset();
      continue;
    }
    const size_t start = output.size();
    if (code < kClear) {
      if (start >= limit) return false;
      output.push_back(static_cast<uint8_t>(code));
    } else if (code < free) {
      if (!appendAgain(output, table[code], limit)) return false;
    } else if (code != free || !previous || !appendAgain(output, {previous->offset, previous->length + 1}, limit)) {
      return false;
    }
    // The new string is the previous one and the byte behind it, which has just been written.
    if (previous && free < kEntries) table[free++] = {previous->offset, previous->length + 1};
    previous = {start, output.size() - start};
    const uint32_t next = free + (earlyChange ? 1 : 0);
    width = next >= 2048 ? 12 : next >= 1024 ? 11 : next >= 512 ? 10 : 9;
  }
}

bool DecodeFlate(ByteSpan data, size_t limit, Bytes& output) {
  constexpr size_t kStep = 1 << 16;
  z_stream codec{};
  if (inflateInit(&codec) != Z_OK) return false;
  const ScopeGuard finish([&] { inflateEnd(&codec); });
  // Data with a wrong checksum are used all the same.
  inflateValidate(&codec, 0);
  codec.next_in = const_cast<uint8_t*>(data.data());
  codec.avail_in = static_cast<uInt>(std::min<size_t>(data.size(), UINT32_MAX));
  int status = Z_OK;
  while (status == Z_OK && output.size() <= limit) {
    const size_t done = output.size();
    makeRoom(output, kStep, limit);
    output.resize(done + kStep);
    codec.next_out = output.data() + done;
    codec.avail_out = kStep;
    status = inflate(&codec, Z_NO_FLUSH);
    output.resize(output.size() - codec.avail_out);
    if (codec.avail_in == 0 && codec.avail_out > 0) break;
  }
  // What came before any damage is good.
  const bool isUsable =
      status == Z_OK || status == Z_STREAM_END || status == Z_BUF_ERROR || (status == Z_DATA_ERROR && !output.empty());
  return isUsable && output.size() <= limit;
}

bool ApplyPredictor(const tPDFFilterParams& parameters, Bytes& data) {
  constexpr uint32_t kMostColors = 64;
  if (parameters.predictor == 1) return true;
  if (parameters.colors == 0 || parameters.colors > kMostColors || parameters.bitsPerComponent == 0 ||
      parameters.bitsPerComponent > 32) {
    return false;
  }
  const uint64_t pixelBits = uint64_t{parameters.colors} * parameters.bitsPerComponent;
  const uint64_t rowBytes = (pixelBits * parameters.columns + 7) / 8;
  if (rowBytes == 0 || rowBytes > kLargestStream) return false;
  if (parameters.predictor >= 10 && parameters.predictor <= 15) return undoPng(rowBytes, (pixelBits + 7) / 8, data);
  if (parameters.predictor != 2) return false;
  const auto undo = parameters.bitsPerComponent % 8 == 0 ? undoTiffPredictor : undoPackedTiffPredictor;
  for (size_t start = 0; start + rowBytes <= data.size(); start += rowBytes) {
    undo(MutableByteSpan(data).subspan(start, rowBytes), parameters);
  }
  return true;
}

}  // namespace pdf_streams
