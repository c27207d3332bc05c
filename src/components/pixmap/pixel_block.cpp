/*
 * Scales pixel blocks and converts their depth. scalePixelBlock chooses the way: a copy for equal
 * size and depth, averaging where no side grows, interpolation where no side shrinks, and
 * otherwise one after the other through a block in between. The scaling ways read rows with one
 * byte a channel from channelRow and store results through writeColor. Depths 1 and 8 hold
 * darkness and the colour depths hold light, so grey values are inverted on the way in and again
 * on the way out.
 */
#include "components/pixmap/pixel_block.h"

#include <vector>

#include "base/pixels/pixel_rows.h"

namespace {

using pixels::inverted;

// A luminance of 127 sets the bit of a depth 1 pixel, which makes it black; 128 clears it.
constexpr unsigned kMidTone = 128;

bool canScale(uint32_t depth) { return depth == 1 || depth == 8 || depth == 24 || depth == 32; }
size_t channelsOf(uint32_t depth) { return depth <= 8 ? 1 : depth / 8; }

/// A row with one byte a channel. Depth 1 is widened, in `buffer`, to the grey values of depth 8.
const uint8_t* channelRow(const SourceBlock& source, size_t y, std::vector<uint8_t>& buffer) {
  // Points into the source itself. For depth 1 the result lies in `buffer` and is valid until that
  // is filled again.
  if (source.depth != 1) return source.row(y) + source.left * channelsOf(source.depth);
  buffer.resize(source.width);
  for (size_t x = 0; x < source.width; ++x) buffer[x] = pixels::indexAt(source.row(y), source.left + x, 1) ? 255 : 0;
  return buffer.data();
}

/// Adds up the source rows of one target row. Summing down first keeps the inner loop a plain vector
/// addition, and lets a block be reduced onto itself.
class ColumnSums {
 public:
  // Keeps a reference, so the source block must outlive this object.
  explicit ColumnSums(const SourceBlock& source)
      : source_(source), channels_(channelsOf(source.depth)), sums_(source.width * channels_) {}

  // Replaces the sums of the previous target row. A 32-bit sum has room for 16,843,009 rows of
  // 255.
  void addRows(size_t first, size_t end) {
    std::ranges::fill(sums_, 0);
    for (size_t y = first; y < end; ++y) add(channelRow(source_, y, buffer_), sums_.data(), sums_.size());
    rows_ = end - first;
  }

  /// The mean of a channel over those rows and the given columns; 255 when that is no pixel at all.
  uint8_t mean(size_t first, size_t end, size_t channel) const {
    uint64_t sum = 0;
    for (size_t x = first; x < end; ++x) sum += sums_[x * channels_ + channel];
    const size_t count = rows_ * (end - first);
    // A single pixel needs no division, which is the case throughout when just the depth changes.
    return static_cast<uint8_t>(count == 1 ? sum : count != 0 ? sum / count : 255);
  }

 private:
  /// The fixed-length inner loop is what the compiler turns into vector instructions.
  static void add(const uint8_t* __restrict row, uint32_t* __restrict sums, size_t count) {
    // Whole groups of 16 go first and the rest singly: 35 values take two groups and three single
    // steps.
    constexpr size_t kLanes = 16;
    size_t at = 0;
    for (; at + kLanes <= count; at += kLanes) {
      for (size_t lane = 0; lane < kLanes; ++lane) sums[at + lane] += row[at + lane];
    }
    for (; at < count; ++at) sums[at] += row[at];
  }

  const SourceBlock& source_;
  size_t channels_;
  std::vector<uint32_t> sums_;
  std::vector<uint8_t> buffer_;
  size_t rows_ = 0;
};

/// Where each target pixel starts in the source, and where the last one ends.
using Borders = std::vector<size_t>;

/// The first and last pixels of source and target are centred on each other.
Borders centredBorders(size_t sourceCount, size_t targetCount) {
  const double step = sourceCount > 1 ? double(targetCount - 1) / double(sourceCount - 1) : 0;
  Borders borders{0};
  double position = 0.5;
  for (size_t index = 0; index < sourceCount; ++index, position += step) {
    if (position > 1 && borders.size() < targetCount) {
      borders.push_back(index);
      position -= 1;
    }
  }
  // Adds the closing border, and fills up with the same value should rounding have left one out.
  borders.resize(targetCount + 1, sourceCount);
  return borders;
}

// Rounds each border down. With a target no larger than the source, each target pixel gets at
// least one source pixel.
Borders evenBorders(size_t sourceCount, size_t targetCount) {
  Borders borders(targetCount + 1);
  for (size_t index = 0; index <= targetCount; ++index) borders[index] = index * sourceCount / targetCount;
  return borders;
}

void writeColor(const TargetBlock& target, uint8_t* row, size_t x, const std::array<uint8_t, 4>& color) {
  if (target.depth == 1) {
    pixels::setIndexAt(row, target.left + x, 1, pixels::luminance(color.data()) < kMidTone);
  } else if (target.depth == 8) {
    row[target.left + x] = inverted(pixels::luminance(color.data()));
  } else {
    const size_t channels = channelsOf(target.depth);
    for (size_t c = 0; c < channels; ++c) row[(target.left + x) * channels + c] = color[c];
  }
}

/// Also converts the depth of a block that keeps its size.
void reduce(const SourceBlock& source, const TargetBlock& target) {
  // Averages at an unchanged depth use the centred borders; depth 1 and changes of depth use the
  // even ones.
  const auto bordersOf = source.depth == target.depth && source.depth != 1 ? centredBorders : evenBorders;
  const Borders columns = bordersOf(source.width, target.width);
  const Borders rows = bordersOf(source.height, target.height);
  const size_t channels = channelsOf(source.depth);
  ColumnSums sums(source);
  for (size_t y = 0; y < target.height; ++y) {
    // The sums are complete before target row y is written. The next target row starts at source
    // row y + 1 or later, so when source and target share memory and the target's rows are no
    // longer, no source row is overwritten before it is read.
    sums.addRows(rows[y], rows[y + 1]);
    for (size_t x = 0; x < target.width; ++x) {
      std::array<uint8_t, 4> color{};
      for (size_t c = 0; c < channels; ++c) color[c] = sums.mean(columns[x], columns[x + 1], c);
      // Turns darkness into light and spreads it over three channels. The fourth stays 0, also in
      // a target of depth 32.
      if (channels == 1) color[0] = color[1] = color[2] = inverted(color[0]);
      writeColor(target, target.row(y), x, color);
    }
  }
}

/// Where a target pixel lies between two source pixels.
struct SamplePoint {
  size_t before;
  size_t after;
  double fraction;
};

// Puts the first target pixel on the first source pixel and the last on the last. Two pixels onto
// three give a step of 0.5 and the places 0, 0.5 and 1. The step is at most 1 when enlarging, so
// moving on by one index suffices.
std::vector<SamplePoint> samplePoints(size_t sourceCount, size_t targetCount) {
  const long double step = targetCount > 1 ? static_cast<long double>(sourceCount - 1) / (targetCount - 1) : 0;
  std::vector<SamplePoint> points;
  long double fraction = 0;
  for (size_t index = 0; points.size() < targetCount; fraction += step) {
    if (fraction >= 1) {
      fraction -= 1;
      ++index;
    }
    // Past the last source pixel both neighbours are that pixel, which keeps the reads inside the
    // row.
    points.push_back({std::min(index, sourceCount - 1), std::min(index + 1, sourceCount - 1), double(fraction)});
  }
  return points;
}

/// Falls with the distance from the sample point; the parabola stands in for a square root.
double neighbourWeight(double dx, double dy) {
  const double offset = dx * dx + dy * dy - 2;
  const double nearness = 1.414 - (1.41 - 0.345 * offset * offset);
  return nearness * nearness;
}

uint8_t rounded(double value) { return static_cast<uint8_t>(std::min(value + 0.5, 255.0)); }

std::array<uint8_t, 4> interpolate(const uint8_t* above, const uint8_t* below, size_t channels, const SamplePoint& x,
                                   double fy, bool toGrey) {
  const double fx = x.fraction;
  const double weights[] = {neighbourWeight(fx, fy), neighbourWeight(1 - fx, fy), neighbourWeight(fx, 1 - fy),
                            neighbourWeight(1 - fx, 1 - fy)};
  // The weights do not add up to 1, hence the division by their total.
  const double total = weights[0] + weights[1] + weights[2] + weights[3];
  std::array<double, 4> values{};
  for (size_t c = 0; c < channels; ++c) {
    const size_t left = x.before * channels + c;
    const size_t right = x.after * channels + c;
    values[c] =
        (weights[0] * above[left] + weights[1] * above[right] + weights[2] * below[left] + weights[3] * below[right]) /
        total;
  }
  if (channels > 1 && !toGrey) return {rounded(values[0]), rounded(values[1]), rounded(values[2]), rounded(values[3])};
  // Weighs the three channels 2, 4 and 1: 10, 20 and 30 give 130 / 7, rounded to 19. A single
  // channel is inverted instead.
  const uint8_t grey = rounded(channels == 1 ? 255 - values[0] : (2 * values[0] + 4 * values[1] + values[2]) / 7);
  return {grey, grey, grey, 0};
}

void enlarge(const SourceBlock& source, const TargetBlock& target) {
  const std::vector<SamplePoint> columns = samplePoints(source.width, target.width);
  const std::vector<SamplePoint> rows = samplePoints(source.height, target.height);
  const size_t channels = channelsOf(source.depth);
  std::vector<uint8_t> aboveBuffer;
  // Both rows are in use at once, so a widened depth 1 source needs two buffers.
  std::vector<uint8_t> belowBuffer;
  for (size_t y = 0; y < target.height; ++y) {
    const uint8_t* above = channelRow(source, rows[y].before, aboveBuffer);
    const uint8_t* below = channelRow(source, rows[y].after, belowBuffer);
    for (size_t x = 0; x < target.width; ++x) {
      writeColor(target, target.row(y), x,
                 interpolate(above, below, channels, columns[x], rows[y].fraction, target.depth <= 8));
    }
  }
}

/// One side shrinks and the other grows.
void reduceThenEnlarge(const SourceBlock& source, const TargetBlock& target) {
  // Averaged bits are greys, so the block in between has at least depth 8.
  const uint32_t depth = std::max(source.depth, 8U);
  // Taking the smaller of each side gives reduce a target that does not grow and enlarge one that
  // does not shrink. A 2 x 1 block reaches 1 x 2 by way of 1 x 1.
  const size_t width = std::min(source.width, target.width);
  const size_t height = std::min(source.height, target.height);
  const size_t rowBytes = width * channelsOf(depth);
  std::vector<uint8_t> between(rowBytes * height);
  reduce(source, {between.data(), rowBytes, depth, 0, width, height});
  enlarge({between.data(), rowBytes, depth, 0, width, height}, target);
}

}  // namespace

bool scalePixelBlock(const SourceBlock& source, const TargetBlock& target) {
  // Empty blocks succeed before the depths are looked at, and no later step has to divide by a
  // zero size.
  if (source.width == 0 || source.height == 0 || target.width == 0 || target.height == 0) return true;
  if (source.width == target.width && source.height == target.height && source.depth == target.depth) {
    for (size_t y = 0; y < source.height; ++y) {
      pixels::copyPixels(source.row(y), source.left, target.row(y), target.left, source.width, source.depth);
    }
  } else if (!canScale(source.depth) || !canScale(target.depth)) {
    // Refuses before the first write, so the target is unchanged.
    return false;
  } else if (target.width <= source.width && target.height <= source.height) {
    // Blocks of equal size but different depth come here too.
    reduce(source, target);
  } else if (target.width >= source.width && target.height >= source.height) {
    enlarge(source, target);
  } else {
    reduceThenEnlarge(source, target);
  }
  return true;
}
