// The previews in FreeHand documents.
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/filters/freehand/freehand_pixmap.h"
#include "tests/support/test_runtime.h"

namespace {

void readRow(IPixmap* pixmap) {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  // Null is an ordinary result here: most mutants hold no preview that can be found.
  if (!pixmap || FAILED(pixmap->getDimensions(&depth, &width, &height))) return;
  // The width comes from the input, so a few bytes could claim a huge row. The cap keeps the
  // buffer small: a width of 5000 is read as 4096.
  std::vector<uint8_t> row(packedRowBytes(depth, std::min(width, 4096u)));
  // Asking for the bottom row makes the pixmap deal with the far end of its data.
  pixmap->getPixels(0, height - 1, std::min(width, 4096u), height, static_cast<uint32_t>(row.size()), row.data());
}

}  // namespace

Inputs makeSeeds() {
  Inputs seeds;
  for (const Input& preview : samplePictures({"bmp3", "jpg"})) {
    Input seed(kDatasetsSignature.begin(), kDatasetsSignature.end());
    const auto size = static_cast<uint16_t>(preview.size());
    // The dataset's length is its last two bytes, high byte first: a preview of 300 bytes gives 1
    // and 44.
    for (const int byte : {0, 0x1C, 2, 202, size >> 8, size & 0xFF}) seed.push_back(static_cast<uint8_t>(byte));
    seed.insert(seed.end(), preview.begin(), preview.end());
    seeds.push_back(seed);
  }
  // The length is passed explicitly because the literal holds zeros, and a string made from the
  // pointer alone would end at the first.
  std::string trailer("AGD2\0\2\0\2\0\x08\0\0\0\2\0\0\0\0\0\3\0\0\0\0\xFF\0\0\0\0\0\0PRVWAGD2\0\0\0\4", 44);
  seeds.emplace_back(trailer.begin(), trailer.end());
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silence;
  const auto document = newMemoryStream({data, size});
  readRow(newTrailerPreview(document));
  readRow(newDatasetPreview(document));
  return 0;
}
