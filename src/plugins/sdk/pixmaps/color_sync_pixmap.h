// A decoded picture with the ICC profile of its file. It never changes.
#pragma once

#include "interfaces/pixmap/icc_pixmap.h"
#include "platform/com/com_object.h"
#include "platform/media/picture.h"

// Holds the samples, the colour space and the profile together. All three are const members set by
// the constructor, so they stay as handed over for as long as the object lives, and no method has
// to be called before another.
class CColorSyncPixmap final : public ComObject<IColorSyncPixmap, IICCPixmap> {
 public:
  CColorSyncPixmap(media::Picture picture, IccColorSpace space, std::vector<uint8_t> profile)
      : picture_(std::move(picture)), space_(space), profile_(std::move(profile)) {}

  HRESULT getFormat(uint32_t* depth, uint32_t* width, uint32_t* height, IccColorSpace* space) override;
  HRESULT getProfile(std::vector<uint8_t>* profile) override;
  HRESULT getSamples(const PixelRect& block, uint32_t bufferSize, void* buffer) override;

 private:
  // Counts 8 bits for each channel, so three channels give 24.
  uint32_t bitsPerPixel() const { return picture_.channels * 8; }

  const media::Picture picture_;
  const IccColorSpace space_;
  const std::vector<uint8_t> profile_;
};
