// The pixmap that holds its pixels in memory and can change them. One thread uses it at a time.
#pragma once

#include "base/pixels/pixel_map.h"
#include "components/pixmap/pixel_block.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "platform/com/com_object.h"

class CMemoryPixmap final : public ComObject<IPixmap, IPixmapOperations, IPixmapOperations2, IPixmapOperations3> {
 public:
  CMemoryPixmap() = default;
  explicit CMemoryPixmap(OwnedPixelMap map) : map_(std::move(map)) {}

  /// Brings a stored thumbnail's pixels to a depth that every reader of pixmaps knows.
  HRESULT normalizeDecodedThumbnail();

  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override;
  HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                    void* buffer) override;
  HRESULT getQuality(int32_t* quality) override;
  HRESULT setQuality(int32_t quality) override;

  HRESULT setFormat(uint32_t depth, uint32_t width, uint32_t height) override;
  HRESULT copyFromPixmap(IPixmap* source, uint32_t left, uint32_t top, uint32_t right, uint32_t bottom) override;
  HRESULT optimize() override;
  HRESULT rotate(int32_t quarterTurns) override;
  HRESULT setPixels(uint32_t depth, uint32_t width, uint32_t height, uint32_t dataSize, const void* data, uint32_t left,
                    uint32_t top, uint32_t right, uint32_t bottom) override;
  HRESULT convertToNativeBitmap(WindowsBitmap* bitmap) override;
  HRESULT getThumbnailPack(IPack** thumbnail) override;
  HRESULT writeJPEG(double quality, IDataStream* stream) override;
  HRESULT measure(int32_t* mean, int32_t* deviation) override;

  HRESULT flip(bool horizontal, bool vertical) override;

  HRESULT filter(const PixelFilterParams* params) override;
  HRESULT crop(uint32_t left, uint32_t top, uint32_t width, uint32_t height) override;

 private:
  /// Reports the error when there are none.
  bool hasPixels() const;
  bool contains(const PixelRect& area) const;

  OwnedPixelMap map_;
  int32_t quality_ = kDefaultQuality;
};
