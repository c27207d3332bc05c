// The pixels of a picture row by row, with 8 bits a channel, wherever they come from. Grey and RGB are light values, in
// which 0 is black, and CMYK is ink. One thread uses a picture at a time.
#pragma once

#include <memory>
#include <vector>

#include "interfaces/pixmap/icc_pixmap.h"
#include "platform/com/interface_ptr.h"
#include "plugins/processors/pixel/color_convert.h"

struct PictureFormat {
  uint32_t width = 0;
  uint32_t height = 0;
  ColorSpace space = ColorSpace::kRgb;

  uint32_t depth() const { return depthOf(space); }
  uint32_t channels() const { return depth() / 8; }
  size_t rowBytes() const { return packedRowBytes(depth(), width); }
};

class PictureRows {
 public:
  virtual ~PictureRows() = default;

  const PictureFormat& format() const { return format_; }
  /// `width` pixels from the left edge `left` on.
  virtual bool read(uint32_t left, uint32_t width, uint32_t y, uint8_t* row) = 0;
  bool readRow(uint32_t y, uint8_t* row) { return read(0, format_.width, y, row); }
  virtual std::vector<uint8_t> profile() { return {}; }

 protected:
  explicit PictureRows(const PictureFormat& format) : format_(format) {}

 private:
  const PictureFormat format_;
};

/// Null for a depth that no pipeline takes.
std::unique_ptr<PictureRows> rowsOf(IPixmap* pixmap);
/// Samples of 16 bits are narrowed. Null unless the picture is grey, RGB or CMYK with 8 or 16 bits a channel.
std::unique_ptr<PictureRows> rowsOf(IICCPixmap* pixmap);
