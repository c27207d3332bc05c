// Every still-image importer of the media layer.
#include "fuzz/fuzz_target.h"
#include "platform/media/still_image.h"

// One small picture for each format or variant, so that each importer has a sound file to start
// from.
Inputs makeSeeds() {
  return samplePictures(
      {"jpg", "png", "tif", "tiff64", "gif", "bmp", "bmp2", "bmp3", "psd", "psb", "sgi", "tga", "pict"});
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Kept in a variable so that the bytes outlive the source and the image read from it.
  const Input file = withPngChecksums({data, size});
  media::MemorySource source(file);
  if (auto image = media::StillImage::open(source)) {
    image->iccProfile();
    constexpr uint32_t kMostPages = 4;
    // Draws at most four pages, the last of them first: for ten pages 3, 2, 1 and 0, and for none
    // nothing.
    for (uint32_t page = std::min(image->pageCount(), kMostPages); page-- > 0;) {
      if (image->selectPage(page) == media::Status::kOk) static_cast<void>(image->draw({32, 32}));
    }
  }
  return 0;
}
