// Takes decoded rows one at a time, flattens them to grey or RGB over white, and averages them
// down to the wanted size as they arrive, so that a thumbnail never needs the full picture.
#pragma once

#include "platform/media/picture.h"

namespace media {

/// Interleaved 8-bit samples. In kCmyk 0 is no ink; in kInvertedCmyk 255 is. In kLab a and b are offset by 128.
enum class RowLayout { kGrey, kGreyAlpha, kRgb, kRgba, kPremultipliedRgba, kCmyk, kInvertedCmyk, kLab };

inline constexpr uint8_t kLabWhite[] = {255, 128, 128};

class RowSink {
 public:
  RowSink(Size target, uint32_t channels, bool keepsLab = false);

  /// A decoder that can reduce cheaply may do so, as long as it covers this size.
  Size target() const { return picture_.size; }
  /// It then takes only the CMYK layouts.
  bool keepsInks() const { return picture_.channels == kInkChannels; }
  /// It then takes only kLab, which no other sink does.
  bool keepsLab() const { return keepsLab_; }

  /// Starts, or starts over, with rows of this size and layout.
  void begin(Size source, RowLayout layout);
  void write(const uint8_t* row);
  uint32_t rowsWritten() const { return rowsWritten_; }
  /// For a decoder that fills up what a cut-off file lacks. begin() forgets it.
  void noteMissingData() { lacksData_ = true; }
  bool isWhole() const { return rowsWritten_ == source_.height && !lacksData_; }

  /// The picture; rows that a cut-off file did not deliver are white.
  Picture finish();

 private:
  /// The source columns that one target column covers, and its share of the outer two.
  struct Columns {
    uint32_t first;
    uint32_t last;
    float firstShare;
    float lastShare;
  };

  const uint8_t* flatten(const uint8_t* row);
  void accumulate(const uint8_t* row);
  void emitRow();
  template <size_t kChannels>
  void averageColumns(uint8_t* out) const;

  Picture picture_;
  bool keepsLab_;
  Size source_;
  RowLayout layout_ = RowLayout::kRgb;
  uint32_t rowsWritten_ = 0;
  uint32_t rowsEmitted_ = 0;
  bool lacksData_ = false;
  std::vector<uint8_t> flatRow_;
  std::vector<uint32_t> sums_;
  std::vector<Columns> columns_;
};

}  // namespace media
