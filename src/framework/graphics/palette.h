// The colour table of a bitmap of up to 8 bits a pixel. Entries count from 1. Reference counted;
// any one thread at a time may use it.
#pragma once

#include <memory>
#include <vector>

#include "framework/core/reference_counted.h"
#include "framework/graphics/rgb_color.h"

class ZT_HandleBlock;

class ZT_Palette : public ZT_M_ReferenceCounted {
 public:
  struct GrayRamp {
    int32_t entries;
  };

  /// Greys that fall from white, and black last. No entries for a depth above 8.
  explicit ZT_Palette(int16_t depth);
  /// Greys that rise from black, and black last.
  explicit ZT_Palette(GrayRamp ramp);

  int32_t GetNumberEntries() const { return static_cast<int32_t>(entries_.size()); }
  /// Black outside the table.
  ZT_RGBColor GetEntry(int32_t index) const;
  void SetEntry(int32_t index, const ZT_RGBColor& color);
  /// The entry closest to `color`; 0 for an empty table.
  int32_t FindNearest(gui::Color color) const;
  /// Red, green, blue and a flag byte for each entry; locked.
  std::unique_ptr<ZT_HandleBlock> CopyEntries() const;

  /// Throws unless the depth is 1, 2, 4 or 8.
  static int32_t EntriesForDepth(int16_t depth);
  /// 0 for more than 256 colours.
  static int16_t DepthForColors(int32_t colors);

 private:
  std::vector<gui::Color> entries_;
};
