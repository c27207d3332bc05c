// A stored thumbnail, as a server or a damaged catalog may deliver it.
#include "base/error/error.h"
#include "base/pixels/thumbnail.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ErrorSilencer silence;
  const OwnedHandle pack = OwnedHandle::copyOf({data, size});
  OwnedPixelMap map;
  if (uthDecompressThumbnail(pack, 16, 16, map)) uthRotateThumbnail(pack, 1);
  return 0;
}
