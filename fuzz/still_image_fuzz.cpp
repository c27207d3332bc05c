// Every still-image importer of the media layer.
#include "platform/media/still_image.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  media::MemorySource source({data, size});
  if (auto image = media::StillImage::open(source)) {
    image->iccProfile();
    static_cast<void>(image->draw({32, 32}));
  }
  return 0;
}
