// A packed DIB, as another program may put it on the clipboard.
#include "base/error/error.h"
#include "base/pixels/windows_bitmap.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ErrorSilencer silence;
  OwnedPixelMap map;
  opmConvertFromWindowsDIB({data, size}, map);
  return 0;
}
