// A pixmap that lies on a server. Only pixels and a new quality cost a request. One thread uses it at a time.
#pragma once

#include "access/assets/remote/protocol.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/pixmap/pixmap.h"
#include "platform/com/com_object.h"

class CPixmapClient final : public ComObject<IPixmap, IPixmapClient> {
 public:
  /// Hands out the IPixmap for the reply to a request for a preview.
  static HRESULT open(const assets::Reply& reply, void** pixmap);

  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override;
  HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                    void* buffer) override {
    return GetPixels(left, top, right, bottom, depth_, right - left, bottom - top, 0, bufferSize, buffer);
  }
  HRESULT getQuality(int32_t* quality) override;
  HRESULT setQuality(int32_t quality) override;
  HRESULT GetPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t depth, uint32_t width,
                    uint32_t height, int32_t quarterTurns, uint32_t bufferSize, void* buffer) override;

 private:
  bool Setup(ITarget* target, IPack* description);

  CInterfacePtr<ITarget> target_;
  CInterfacePtr<ICodec> codec_;
  assets::PixelTransfer transfer_ = assets::kTransferRaw;
  int32_t quality_ = 0;
  uint32_t depth_ = 0;
  uint32_t width_ = 0;
  uint32_t height_ = 0;
};
