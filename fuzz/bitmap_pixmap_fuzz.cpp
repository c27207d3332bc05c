// The plug-in kit's reader of bitmaps, icons and cursors.
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/sdk/pixmaps/bmp_pixmap.h"
#include "tests/support/test_runtime.h"

namespace {

// The row buffer holds 64 pixels of 3 bytes, so the right edge is capped at 64. The 16 rows are
// requested whatever height the header states, so a smaller picture is also asked for rows beyond
// its end.
void readRows(IDataStream* stream, const tDIBInfo& info) {
  CInterfacePtr<IPixmap> pixmap;
  if (FAILED(CBMPPixmap::CreatePixmap(stream, info, pixmap.out()))) return;
  std::array<uint8_t, 3 * 64> row{};
  for (uint32_t y = 0; y < 16; ++y) pixmap->getPixels(0, y, std::min(info.width, 64), y + 1, row.size(), row.data());
}

}  // namespace

Inputs makeSeeds() {
  constexpr size_t kFileHeader = 14;
  constexpr size_t kIconDirectory = 22;
  Inputs seeds = samplePictures({"bmp", "bmp2", "bmp3"});
  // Inputs may begin directly with the DIB header, so these seeds lose the 14 bytes in front of
  // it. Icons below lose 22: 6 of the directory's header and 16 for one entry.
  for (const Input& file : samplePictures({"bmp3"})) seeds.emplace_back(file.begin() + kFileHeader, file.end());
  for (const Input& file : samplePictures({"ico"})) seeds.emplace_back(file.begin() + kIconDirectory, file.end());
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silence;
  const auto stream = newMemoryStream({data, size});
  // The directory entry is made up, as the input has none: 8 by 8 pixels, with the whole input as
  // its size.
  const tIconDirEntry entry{.width = 8, .height = 8, .bytesInResource = static_cast<uint32_t>(size)};
  tDIBInfo info;
  if (ReadDIBHeader(stream, &info)) readRows(stream, info);
  if (ReadIconDIBHeader(stream, entry, &info)) readRows(stream, info);
  if (ReadCursorDIBHeader(stream, entry, &info)) readRows(stream, info);
  return 0;
}
