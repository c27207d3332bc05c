// One decoded video frame as a pixmap of depth 24.
#pragma once

#include "base/bytes/byte_order.h"
#include "platform/media/picture.h"
#include "plugins/sdk/pixmaps/row_pixmap.h"

struct VideoPlanes;

class CMPEGPixmap final : public RowPixmap {
 public:
  /// The upper left part of the planes.
  HRESULT InitFromPlanes(media::Size size, const VideoPlanes& planes);
  /// Rows of red, green and blue bytes.
  HRESULT InitFromRgb(media::Picture picture);
  HRESULT InitSolidColour(media::Size size, std::array<uint8_t, 3> colour);
  /// Without pixels when all have one colour.
  const media::Picture& picture() const { return picture_; }

 private:
  HRESULT setPicture(media::Picture picture);
  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override;

  media::Picture picture_;
  std::array<uint8_t, 3> colour_{};
};

/// What stands for a frame that cannot be decoded; null for a size that no video has.
CInterfacePtr<IPixmap> MakeBlackFramePixmap(media::Size size);
