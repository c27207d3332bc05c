// A decoded PNG picture, of depth 8 (grey) or 24. The rows are kept in memory, or in a temporary
// file when they do not fit. One thread uses it at a time.
#pragma once

#include "base/pixels/pixel_map.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/com_object.h"

class CBaseDL;
struct IAssetAccess;
namespace pixels {
class PngDecoder;
}

class CPNGPixmap final : public ComObject<IPixmap> {
 public:
  static bool CreateFromAssetAccess(IAssetAccess* asset, IPixmap** pixmap);
  static bool CreateFromDataStream(IDataStream* stream, IPixmap** pixmap);
  static bool CreateFromHandle(ConstHandle png, IPixmap** pixmap);
  static bool CreateFromMemory(ByteSpan png, IPixmap** pixmap);

  /// A picture of more than `memoryLimit` bytes goes to the temporary file.
  explicit CPNGPixmap(uint64_t memoryLimit = INT32_MAX) : memoryLimit_(memoryLimit) {}

  bool LoadFromMemory(ByteSpan png);
  bool LoadFromDataStream(IDataStream* stream);
  bool LoadFromAssetAccess(IAssetAccess* asset);
  bool Load(CBaseDL& data);

  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override;
  HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                    void* buffer) override;
  HRESULT getQuality(int32_t* quality) override;
  HRESULT setQuality(int32_t quality) override;

 private:
  bool isLoaded() const { return map_.pixels || rowFile_; }
  bool decodeToFile(pixels::PngDecoder& decoder);

  const uint64_t memoryLimit_;
  uint32_t depth_ = 0;
  uint32_t width_ = 0;
  uint32_t height_ = 0;
  int32_t quality_ = kDefaultQuality;
  OwnedPixelMap map_;
  CInterfacePtr<IDataStream> rowFile_;
};
