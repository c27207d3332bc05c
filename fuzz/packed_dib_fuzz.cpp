// A packed DIB, as another program may put it on the clipboard.
#include "base/error/error.h"
#include "base/pixels/windows_bitmap.h"
#include "fuzz/fuzz_target.h"

Inputs makeSeeds() {
  constexpr size_t kFileHeader = 14;
  Inputs seeds = samplePictures({"bmp", "bmp2", "bmp3"});
  for (Input& seed : seeds) seed.erase(seed.begin(), seed.begin() + kFileHeader);
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ErrorSilencer silence;
  OwnedPixelMap map;
  opmConvertFromWindowsDIB({data, size}, map);
  return 0;
}
