// PDF files: their tables of objects, pages, description, text and stored pictures.
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/filters/pdf/document/pdf_reader.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

// Each name is a file in the PDF_FIXTURES folder, without its ending.
Inputs makeSeeds() {
  Inputs seeds;
  for (const char* name : {"tables", "object_streams", "linearized", "aes_128", "ghostscript", "cairo"}) {
    seeds.push_back(inputOf(readTestFile(PDF_FIXTURES "/" + std::string(name) + ".pdf")));
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr uint32_t kTextLimit = 16000;
  startTestRuntime();
  CPDFReader reader;
  // Input that doesn't open as a PDF ends the run, as there is nothing to ask of it.
  if (!reader.Open(newMemoryStream({data, size}))) return 0;
  reader.GetDocumentInfo();
  // The limit keeps one input with a lot of text from taking up the whole run.
  reader.GetText(true, kTextLimit);
  reader.GetDocumentMetadata();
  // This and the calls with a 0 below ask for the first page only.
  reader.GetRotatedPageBox(0);
  reader.GetPageThumbnail(0);
  reader.GetIllustratorThumbnail(0);
  reader.GetIllustratorPrivateData(0);
  return 0;
}
