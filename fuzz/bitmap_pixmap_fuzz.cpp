// The plug-in kit's reader of bitmaps, icons and cursors.
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/pixmaps/bmp_pixmap.h"
#include "tests/support/test_runtime.h"

namespace {

void readFirstRow(IDataStream* stream, const tDIBInfo& info) {
  CInterfacePtr<IPixmap> pixmap;
  if (FAILED(CBMPPixmap::CreatePixmap(stream, info, pixmap.out()))) return;
  std::array<uint8_t, 3 * 64> row{};
  pixmap->getPixels(0, 0, std::min(info.width, 64), 1, row.size(), row.data());
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silence;
  const auto stream = newMemoryStream({data, size});
  const tIconDirEntry entry{.width = 8, .height = 8, .bytesInResource = static_cast<uint32_t>(size)};
  tDIBInfo info;
  if (ReadDIBHeader(stream, &info)) readFirstRow(stream, info);
  if (ReadIconDIBHeader(stream, entry, &info)) readFirstRow(stream, info);
  if (ReadCursorDIBHeader(stream, entry, &info)) readFirstRow(stream, info);
  return 0;
}
