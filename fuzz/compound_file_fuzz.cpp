// Compound files with their property sets, and the readers of Word, Excel and PowerPoint on the streams inside.
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/filters/office/comp_doc_reader.h"
#include "plugins/filters/office/excel_reader.h"
#include "plugins/filters/office/flashpix_reader.h"
#include "plugins/filters/office/word_reader.h"
#include "plugins/sdk/presentation/powerpoint_reader.h"
#include "tests/support/filter_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  Inputs seeds;
  for (const char* name : {"report.doc", "stock.xls", "stock_gnumeric.xls", "Thumbs.db", "picture.fpx"}) {
    seeds.push_back(inputOf(readTestFile(OFFICE_FIXTURES "/" + std::string(name))));
  }
  // The slide show is kept packed, for the sake of its picture.
  const std::string packed = readTestFile(OFFICE_FIXTURES "/tour.ppt.z");
  // The buffer's 1 MB is the most that the unpacked show may take. size goes in as that capacity
  // and comes back as the length written, to which the buffer is then cut.
  Input show(1 << 20);
  auto packedSize = static_cast<uint32_t>(packed.size());
  auto size = static_cast<uint32_t>(show.size());
  newZLibCodec()->decompress(packed.data(), &packedSize, show.data(), &size);
  show.resize(size);
  seeds.push_back(show);
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr uint32_t kNoLimit = UINT32_MAX;
  startTestRuntime();
  const ErrorSilencer silence;
  const auto reader = CCompDocReader::Open(memoryAsset(u"a.doc", {data, size}));
  // Input that does not open as a compound file ends here, so the seeds, real files of several
  // kinds, matter for getting any further.
  if (!reader) return 0;
  reader->ReadSummaryInformation();
  reader->ReadDocumentSummaryInformation();
  reader->ReadUserProperties();
  reader->MakeThumbnail(64, 64);
  ReadFlashPixSize(reader->storage());
  // Each of the three readers tries the same storage, whatever kind of document it came from. One
  // varied file can therefore reach more than one of them, and a reader that finds nothing of its
  // own is skipped.
  if (auto word = CMSWordReader::Open(reader->storage())) {
    // Asks for each part of the document by its number, without a limit on the length, so that no
    // text is left unread because of a cap.
    for (size_t part = 0; part < kWordPartCount; ++part) word->GetText(static_cast<WordPart>(part), kNoLimit);
    word->GetFieldLinks();
    word->GetAssociatedFileNames();
  }
  if (auto excel = CMSExcelReader::ReadWorkbook(reader->storage())) excel->GetText(kNoLimit);
  if (auto show = CMSPowerPointReader::Open(reader->storage())) {
    show->GetSlideText(kNoLimit);
    show->GetNotesText(kNoLimit);
    show->GetFontNames();
    show->GetLinkedFiles();
    show->GetSlideIDs();
    show->GetSlideIDsOfNotes();
  }
  return 0;
}
