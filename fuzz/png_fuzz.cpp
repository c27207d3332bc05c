// The base library's PNG readers.
#include "base/error/error.h"
#include "base/pixels/png_pixmap.h"
#include "base/pixels/png_utilities.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ErrorSilencer silence;
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 0;
  bool isColor = false;
  pngGetInfoBuffer({data, size}, width, height, depth, isColor);
  CInterfacePtr<IPixmap> pixmap;
  CPNGPixmap::CreateFromMemory({data, size}, pixmap.out());
  return 0;
}
