// Windows metafiles of both kinds, as documents and folders hold them.
#include "base/error/error.h"
#include "fuzz/fuzz_target.h"
#include "plugins/sdk/canvas/canvas.h"
#include "plugins/sdk/metafile/metafile.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  constexpr size_t kPlaceableHeader = 22;
  // Without its placeable header the file starts at the standard one, which is the form found
  // inside documents.
  const std::string plain = readTestFile(METAFILE_FIXTURES "/drawing.wmf").substr(kPlaceableHeader);
  const std::string enhanced = readTestFile(METAFILE_FIXTURES "/drawing.emf");
  return {Input(plain.begin(), plain.end()), Input(enhanced.begin(), enhanced.end())};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silence;
  static tCanvas canvas;
  // The canvas is static and opened by the first run alone. Later ones draw over what is there,
  // which saves an allocation for each input.
  if (!canvas.surface) CanvasOpen(canvas, 24, 40, 30);
  PlayMetafile({data, size}, canvas, canvas.bounds());
  return 0;
}
