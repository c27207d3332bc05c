// A libtiff handle over a ByteSource, silent and with a limit on its allocations.
#pragma once

#include <tiffio.h>

#include "platform/media/byte_source.h"
#include "platform/media/still_image.h"

namespace media {

class RowSink;

class TiffFile {
 public:
  /// Opens the directory at that place, or the first; throws Failure.
  explicit TiffFile(ByteSource& source, uint64_t directoryAt = 0);
  TiffFile(const TiffFile&) = delete;
  TiffFile& operator=(const TiffFile&) = delete;
  ~TiffFile() { TIFFClose(tiff_); }

  TIFF* get() const { return tiff_; }

  /// T must be the type that libtiff documents for the tag.
  template <class T>
  T field(uint32_t tag, T fallback) const {
    T value = fallback;
    return TIFFGetField(tiff_, tag, &value) ? value : fallback;
  }

  uint16_t bitsPerSample() const { return field<uint16_t>(TIFFTAG_BITSPERSAMPLE, 1); }
  uint16_t samplesPerPixel() const { return field<uint16_t>(TIFFTAG_SAMPLESPERPIXEL, 1); }
  uint16_t photometric() const;
  /// EXTRASAMPLE_ASSOCALPHA or EXTRASAMPLE_UNASSALPHA, else EXTRASAMPLE_UNSPECIFIED.
  uint16_t alphaKind() const;
  /// The bytes of all strips or tiles as far as the file reaches. Only strips that overlap can have more than the file.
  uint64_t storedBytes() const;

 private:
  static tmsize_t read(thandle_t handle, void* buffer, tmsize_t count);
  static toff_t seek(thandle_t handle, toff_t offset, int origin);

  ByteSource& source_;
  uint64_t position_ = 0;
  TIFF* tiff_ = nullptr;
};

/// Decodes grey, palette, RGB, CMYK and L*a*b* samples of any width, in strips or tiles, chunky or
/// planar. False, with nothing read, for another colour model.
bool decodeTiffSamples(TiffFile& file, const ImageInfo& info, RowSink& sink);

}  // namespace media
