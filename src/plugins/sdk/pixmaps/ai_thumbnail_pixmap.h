// The small picture that Illustrator writes into its files: a palette, the letters "RLE", and run-length coded indices.
#pragma once

#include <vector>

#include "base/bytes/byte_order.h"
#include "plugins/sdk/pixmaps/row_pixmap.h"

class CAIThumbnailPixmap final : public RowPixmap {
 public:
  CAIThumbnailPixmap(ByteSpan palette, std::vector<uint8_t> indices, uint32_t width, uint32_t height);

 private:
  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override;

  const std::vector<uint8_t> palette_;
  const std::vector<uint8_t> indices_;
};

/// Null unless the data are such a picture with 8 bits a pixel. Pixels that they lack have index 0.
CInterfacePtr<IPixmap> newAIThumbnailPixmap(ByteSpan data, uint64_t width, uint64_t height, uint64_t bitsPerPixel);
