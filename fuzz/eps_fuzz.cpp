// EPS and Illustrator files: their header, previews and texts.
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/filters/eps/artwork.h"
#include "plugins/filters/eps/eps_preview.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

// The seeds built on `start` share one header and differ in the section after it, so each leads
// the parser to another kind of stored preview. Lines end in a bare carriage return. The Photoshop
// section's count is in bytes: 22 of them take 44 hex digits.
Inputs makeSeeds() {
  const std::string start = "%!PS-Adobe-3.0 EPSF-3.0\r%%BoundingBox: 0 0 4 2\r";
  const std::string drawing = "%!PS-Adobe-3.0\r%%Creator: Adobe Illustrator\r%%BoundingBox: 0 0 9 9\r%%EndSetup\r";
  return {
      inputOf(readTestFile(EPS_FIXTURES "/drawing.eps")),
      inputOf(start + "%ImageData: 2 1 8 3 0 1 2 \"x\"\rx\r0102030405060708"),
      inputOf(start + "%ImageData: 2 1 8 3 0 1 3 \"x\"\rx\r87cURD]j7BEbo7~>"),
      inputOf(start + "%BeginPhotoshop: 22\r% 3842494D04040000000000091C0219000467756C6C00\r%EndPhotoshop\r"),
      inputOf(start + "%AI7_Thumbnail: 1 1 8\r%%BeginData: 9 Hex Bytes\r%00\r%%EndData\r"),
      inputOf(drawing + "1 0 0 Xa\r0 0 m\r9 0 L\r9 9 0 9 0 0 c\rb\r1 0 0 1 0 0 0 Tp\r0 Tr\r/_Arial 9 Tf\r(a) Tx\r")};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr size_t kTextLimit = 16000;
  constexpr media::Size kBox{64, 64};
  startTestRuntime();
  const auto stream = newMemoryStream({data, size});
  EPSDocument document(nullptr, stream, nullptr);
  // `||` stops at the first failure, so a stream that is not recognised is never opened. The
  // previews and the text below need a document that has opened.
  if (!RecognizeEPS(stream) || !document.open(EPSExtent::kWholeFile)) return 0;
  for (const auto kind : {EPSPreview::kPicture, EPSPreview::kStoredThumbnail, EPSPreview::kLargeStoredThumbnail}) {
    MakeEPSPreview(document, kind, kBox);
  }
  FillColorSyncPreview(document);
  // The limit bounds the time spent on an input that repeats its text operators.
  ExtractIllustratorText(document.reader, kTextLimit);
  return 0;
}
