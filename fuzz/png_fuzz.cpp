// The base library's PNG readers.
#include "base/error/error.h"
#include "base/pixels/png_pixmap.h"
#include "base/pixels/png_utilities.h"
#include "fuzz/fuzz_target.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() { return samplePictures({"png", "png8", "png48", "png64"}); }

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silence;
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 0;
  bool isColor = false;
  // Gets the bytes as they came, wrong checksums included.
  pngGetInfoBuffer({data, size}, width, height, depth, isColor);
  CInterfacePtr<IPixmap> pixmap;
  // With the checksums set right, a changed chunk isn't refused for its checksum alone, and the
  // input gets as far as the decoding behind it.
  CPNGPixmap::CreateFromMemory(withPngChecksums({data, size}), pixmap.out());
  return 0;
}
