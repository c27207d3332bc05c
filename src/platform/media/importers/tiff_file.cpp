/*
 * Lets libtiff read from a ByteSource through callbacks and answers questions about the open
 * directory, with fallbacks for tags that are absent. The object itself is the handle given to the
 * callbacks, which share its read position, so its address must not change while the TIFF is open.
 */
#include "platform/media/importers/tiff_file.h"

#include "platform/media/importers/failure.h"

namespace media {
namespace {

// Returning 1 marks the message as handled, so libtiff does not pass it on to its global handler.
int swallowMessage(TIFF*, void*, const char*, const char*, va_list) { return 1; }

}  // namespace

TiffFile::TiffFile(ByteSource& source, uint64_t directoryAt) : source_(source) {
  const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                 TIFFOpenOptionsFree);
  require(options != nullptr, Status::kTooLarge);
  TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), kMaxBlockBytes);
  TIFFOpenOptionsSetErrorHandlerExtR(options.get(), swallowMessage, nullptr);
  TIFFOpenOptionsSetWarningHandlerExtR(options.get(), swallowMessage, nullptr);
  // The source is only read, so any attempt to write fails.
  const auto write = [](thandle_t, void*, tmsize_t) -> tmsize_t { return -1; };
  const auto close = [](thandle_t) { return 0; };
  const auto size = [](thandle_t self) -> toff_t { return static_cast<TiffFile*>(self)->source_.size(); };
  // The "m" turns memory mapping off, which is why the two mapping callbacks can be null.
  tiff_ = TIFFClientOpenExt("", "rm", this, read, write, seek, close, size, nullptr, nullptr, options.get());
  require(tiff_ != nullptr);
  if (directoryAt != 0 && !TIFFSetSubDirectory(tiff_, directoryAt)) {
    // The destructor does not run when a constructor throws, so the handle is closed here.
    TIFFClose(tiff_);
    throw Failure{Status::kDamaged};
  }
}

uint16_t TiffFile::photometric() const {
  // A guess from the sample layout, used only if the tag is missing.
  const uint16_t likely = samplesPerPixel() >= 3 ? PHOTOMETRIC_RGB
                          : bitsPerSample() == 1 ? PHOTOMETRIC_MINISWHITE
                                                 : PHOTOMETRIC_MINISBLACK;
  return field(TIFFTAG_PHOTOMETRIC, likely);
}

uint16_t TiffFile::alphaKind() const {
  uint16_t count = 0;
  uint16_t* kinds = nullptr;
  const bool present = TIFFGetField(tiff_, TIFFTAG_EXTRASAMPLES, &count, &kinds) && count > 0;
  return present ? kinds[0] : uint16_t{EXTRASAMPLE_UNSPECIFIED};
}

uint64_t TiffFile::storedBytes() const {
  const uint64_t fileSize = source_.size();
  const uint32_t count = TIFFIsTiled(tiff_) ? TIFFNumberOfTiles(tiff_) : TIFFNumberOfStrips(tiff_);
  uint64_t sum = 0;
  for (uint32_t index = 0; index < count; ++index) {
    // Limiting the start first keeps the subtraction from wrapping. In a file of 1000 bytes, a
    // strip of 300 at 900 counts as 100.
    const uint64_t start = std::min(TIFFGetStrileOffset(tiff_, index), fileSize);
    sum += std::min(TIFFGetStrileByteCount(tiff_, index), fileSize - start);
  }
  return sum;
}

tmsize_t TiffFile::read(thandle_t handle, void* buffer, tmsize_t count) {
  auto& self = *static_cast<TiffFile*>(handle);
  const size_t done = self.source_.readAt(self.position_, {static_cast<uint8_t*>(buffer), static_cast<size_t>(count)});
  self.position_ += done;
  return static_cast<tmsize_t>(done);
}

toff_t TiffFile::seek(thandle_t handle, toff_t offset, int origin) {
  auto& self = *static_cast<TiffFile*>(handle);
  // A negative offset arrives as a huge unsigned number and the addition wraps it back: -10 from
  // position 100 gives 90.
  if (origin == SEEK_CUR) offset += self.position_;
  if (origin == SEEK_END) offset += self.source_.size();
  return self.position_ = offset;
}

}  // namespace media
