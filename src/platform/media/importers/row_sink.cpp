/*
 * Builds a picture of the target size from rows that arrive top to bottom. begin() must come
 * first; it resets the state and works out which source columns each target column covers. write()
 * converts a row to the target's channels, then appends it if the sizes agree, or else adds it to
 * running sums by its share of the height. Once a target row is fully covered, the sums are
 * averaged across the columns and cleared. finish() fills up what is missing and moves the picture
 * out.
 */
#include "platform/media/importers/row_sink.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/media/importers/failure.h"
#include "platform/media/ink_colors.h"
#include "platform/system/huge_pages.h"

namespace media {
namespace {

constexpr unsigned kFull = 255;

using Rgb = std::array<unsigned, 3>;

/// The channels of a pixel side by side in one register. With fewer than four, the rest is computed and dropped.
constexpr size_t kLanes = 4;
using Lanes [[gnu::vector_size(kLanes * sizeof(int32_t))]] = int32_t;
using RealLanes [[gnu::vector_size(kLanes * sizeof(float))]] = float;

// Rounds to the nearest level: 128 * 128 = 16384, plus 127, divided by 255 gives 64.
unsigned multiply(unsigned a, unsigned b) { return (a * b + kFull / 2) / kFull; }
// Black at alpha 128 becomes 255 - 128 = 127, and alpha 0 gives white.
unsigned overWhite(unsigned value, unsigned alpha) { return kFull - multiply(kFull - value, alpha); }

Rgb printed(const std::array<unsigned, kInkChannels>& inks) {
  std::array<uint8_t, kInkChannels> bytes;
  std::ranges::transform(inks, bytes.begin(), [](unsigned ink) { return static_cast<uint8_t>(ink); });
  const auto [red, green, blue] = inksToRgb(bytes.data());
  return {red, green, blue};
}

template <size_t kSamples, class ToRgb>
void flattenRow(const uint8_t* in, size_t width, uint32_t channels, uint8_t* out, ToRgb toRgb) {
  for (size_t x = 0; x < width; ++x, in += kSamples) {
    const Rgb rgb = toRgb(in);
    // For grey layouts the three values are equal; for colour this takes green as the grey level.
    if (channels == 1) {
      *out++ = static_cast<uint8_t>(rgb[1]);
    } else {
      for (const unsigned value : rgb) *out++ = static_cast<uint8_t>(value);
    }
  }
}

template <class Channel>
Rgb eachChannel(Channel channel) {
  return {channel(0), channel(1), channel(2)};
}

/// In runs of a fixed length, which the compiler makes vector instructions of.
void addWeighted(uint32_t* __restrict sums, const uint8_t* __restrict row, size_t count, uint32_t weight) {
  constexpr size_t kRun = 16;
  size_t index = 0;
  for (; index + kRun <= count; index += kRun) {
    for (size_t step = 0; step < kRun; ++step) sums[index + step] += weight * row[index + step];
  }
  for (; index < count; ++index) sums[index] += weight * row[index];
}

}  // namespace

RowSink::RowSink(Size target, uint32_t channels, bool keepsLab) : picture_{target, channels, {}}, keepsLab_(keepsLab) {
  require(target.area() * channels <= kMaxBlockBytes, Status::kTooLarge);
}

void RowSink::begin(Size source, RowLayout layout) {
  // The column shares and the final scale divide by or subtract from these sides, so neither may
  // be 0.
  require(!source.empty());
  const bool isInks = layout == RowLayout::kCmyk || layout == RowLayout::kInvertedCmyk;
  // There is no conversion from RGB to inks.
  require(isInks || picture_.channels != kInkChannels, Status::kUnsupported);
  require((layout == RowLayout::kLab) == keepsLab_, Status::kUnsupported);
  source_ = source;
  layout_ = layout;
  rowsWritten_ = 0;
  rowsEmitted_ = 0;
  lacksData_ = false;
  // Only reserved: a file that claims a huge size and ends early touches none of it.
  picture_.pixels.clear();
  picture_.pixels.reserve(picture_.rowBytes() * target().height);
  // The memory must already be reserved here. Later growth stays within it, so the rows are not
  // moved.
  platform::preferHugePages(picture_.pixels.data(), picture_.pixels.capacity());
  flatRow_.resize(size_t{source.width} * picture_.channels);
  if (source == target()) return;

  // The weights of one target row add up to the source height, and a sum of up to 255 times that
  // is later read as a signed 32-bit number.
  require(source.height <= INT32_MAX / kFull, Status::kTooLarge);
  // averageColumns() loads four sums at once, so the last pixel of a grey or RGB row reads beyond
  // the row's own sums.
  sums_.assign(flatRow_.size() + kLanes, 0);
  columns_.clear();
  // Measured in units of which a source column has `unit` and a target column `source.width`.
  const uint64_t unit = target().width;
  for (uint64_t x = 0; x < unit; ++x) {
    // Shrinking 5 columns to 2 makes a source column 2 units wide and a target column 5. The first
    // covers 0 to 5: columns 0 and 1 whole and half of column 2. The second covers 5 to 10: the
    // other half and columns 3 and 4.
    const uint64_t start = x * source.width;
    const uint64_t end = start + source.width;
    const uint64_t first = start / unit;
    // The end is exclusive; without the -1 a target column that ends on a border would take in the
    // next source column.
    const uint64_t last = (end - 1) / unit;
    const uint64_t ofFirst = std::min(end, (first + 1) * unit) - start;
    // If both ends lie in one source column, the first share already holds all of it.
    const uint64_t ofLast = last == first ? 0 : end - last * unit;
    columns_.push_back({static_cast<uint32_t>(first), static_cast<uint32_t>(last),
                        static_cast<float>(ofFirst) / static_cast<float>(unit),
                        static_cast<float>(ofLast) / static_cast<float>(unit)});
  }
}

void RowSink::write(const uint8_t* row) {
  // Surplus rows are dropped, which keeps the sums and the picture within their limits.
  if (rowsWritten_ >= source_.height) return;
  const uint8_t* flat = flatten(row);
  if (source_ == target()) {
    picture_.pixels.insert(picture_.pixels.end(), flat, flat + picture_.rowBytes());
  } else {
    accumulate(flat);
  }
  // Counted last, because accumulate() uses the number as the index of the current row.
  ++rowsWritten_;
}

Picture RowSink::finish() {
  require(rowsWritten_ != 0);
  std::vector<uint8_t>& pixels = picture_.pixels;
  const size_t whole = picture_.rowBytes() * target().height;
  while (keepsLab_ && pixels.size() < whole) pixels.push_back(kLabWhite[pixels.size() % std::size(kLabWhite)]);
  // Adds white in the target's own terms, which is 0 for inks. A target row that was only partly
  // covered has not been emitted and becomes white too.
  pixels.resize(whole, keepsInks() ? 0 : kFull);
  return std::move(picture_);
}

// The result is the caller's row or flatRow_, which the next call overwrites.
const uint8_t* RowSink::flatten(const uint8_t* row) {
  const uint32_t channels = picture_.channels;
  if (layout_ == (channels == 1 ? RowLayout::kGrey : RowLayout::kRgb)) return row;

  const size_t width = source_.width;
  uint8_t* out = flatRow_.data();
  // begin() has let only the two CMYK layouts through to such a target.
  if (channels == kInkChannels) {
    if (layout_ == RowLayout::kCmyk) return row;
    std::transform(row, row + flatRow_.size(), out, [](uint8_t ink) { return static_cast<uint8_t>(kFull - ink); });
    return out;
  }
  switch (layout_) {
    case RowLayout::kLab:
      return row;
    case RowLayout::kGrey:
      flattenRow<1>(row, width, channels, out, [](auto* p) { return Rgb{p[0], p[0], p[0]}; });
      break;
    case RowLayout::kGreyAlpha:
      flattenRow<2>(row, width, channels, out,
                    [](auto* p) { return eachChannel([p](int) { return overWhite(p[0], p[1]); }); });
      break;
    case RowLayout::kRgb:
      flattenRow<3>(row, width, channels, out, [](auto* p) { return Rgb{p[0], p[1], p[2]}; });
      break;
    case RowLayout::kRgba:
      flattenRow<4>(row, width, channels, out,
                    [](auto* p) { return eachChannel([p](int c) { return overWhite(p[c], p[3]); }); });
      break;
    // The colour is already multiplied, so only the white behind it is added: 64 at alpha 128
    // gives 64 + 255 - 128 = 191. The limit catches a colour that exceeds its alpha.
    case RowLayout::kPremultipliedRgba:
      flattenRow<4>(row, width, channels, out,
                    [](auto* p) { return eachChannel([p](int c) { return std::min(kFull, p[c] + kFull - p[3]); }); });
      break;
    case RowLayout::kCmyk:
      flattenRow<4>(row, width, channels, out, [](auto* p) { return printed({p[0], p[1], p[2], p[3]}); });
      break;
    case RowLayout::kInvertedCmyk:
      flattenRow<4>(row, width, channels, out, [](auto* p) {
        return printed({kFull - p[0], kFull - p[1], kFull - p[2], kFull - p[3]});
      });
      break;
  }
  return out;
}

void RowSink::accumulate(const uint8_t* row) {
  // A source row is target-height units high and a target row source-height units.
  uint64_t position = uint64_t{rowsWritten_} * target().height;
  const uint64_t end = position + target().height;
  while (position < end) {
    // With 5 source and 2 target rows, the third source row spans 4 to 6 and the border is 5. It
    // gives weight 1 to the first target row, which is then emitted, and weight 1 to the second.
    // When enlarging, one source row can complete several.
    const uint64_t border = uint64_t{rowsEmitted_ + 1} * source_.height;
    const auto weight = static_cast<uint32_t>(std::min(end, border) - position);
    addWeighted(sums_.data(), row, flatRow_.size(), weight);
    position += weight;
    if (position == border) emitRow();
  }
}

template <size_t kChannels>
void RowSink::averageColumns(uint8_t* __restrict out) const {
  // The weights add up to the source height vertically and to source width / target width
  // horizontally; this divides by both.
  const float scale = static_cast<float>(target().width) / static_cast<float>(source_.area());
  const auto sum = [sums = sums_.data()](size_t x) {
    Lanes lanes;
    // Copied, because the sums of a pixel need not be aligned for a vector.
    std::memcpy(&lanes, sums + x * kChannels, sizeof lanes);
    return __builtin_convertvector(lanes, RealLanes);
  };
  for (const Columns columns : columns_) {
    RealLanes total = sum(columns.first) * columns.firstShare + sum(columns.last) * columns.lastShare;
    for (size_t x = columns.first + 1; x < columns.last; ++x) total += sum(x);
    // The conversion below truncates, so the half makes it round. White arrives as about 255.5 and
    // is cut to 255.
    total = total * scale + 0.5F;
    const Lanes levels = __builtin_convertvector(total < float{kFull} ? total : float{kFull}, Lanes);
#pragma GCC unroll 4
    for (size_t channel = 0; channel < kChannels; ++channel) *out++ = static_cast<uint8_t>(levels[channel]);
  }
}

void RowSink::emitRow() {
  picture_.pixels.resize(picture_.pixels.size() + picture_.rowBytes());
  uint8_t* out = picture_.row(rowsEmitted_++);
  if (picture_.channels == 1) {
    averageColumns<1>(out);
  } else if (keepsInks()) {
    averageColumns<kInkChannels>(out);
  } else {
    averageColumns<std::tuple_size_v<Rgb>>(out);
  }
  // What is left of the current source row belongs to the next target row, which starts from zero.
  std::ranges::fill(sums_, 0);
}

}  // namespace media
