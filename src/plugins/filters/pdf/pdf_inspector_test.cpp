// The fixtures are one document of five pages, exported from a word processor and rewritten in every way in which PDF
// files are kept, and a page each from two other programs.
#include "plugins/filters/pdf/pdf_inspector.h"

#include "base/error/error_state.h"
#include "base/util/scope_guard.h"
#include "base/values/stream_access.h"
#include "interfaces/errors/error_info.h"
#include "platform/system/opening_rule.h"
#include "plugins/filters/pdf/pages/page_drawing.h"
#include "plugins/filters/pdf/pages/pdf_pixmap.h"
#include "plugins/filters/pdf/pdf_fields.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

// PDF_FIXTURES has to be a string literal from the build, since the compiler joins it with the
// slash here.
std::string fixture(const std::string& name) { return PDF_FIXTURES "/" + name + ".pdf"; }

// The whole file as a string of bytes, so that tests can cut it, put something in front or flip
// single bytes before the filter sees it.
std::string read(const std::string& path) {
  const auto bytes = streams::readAll(openFileStream(path));
  return {bytes->begin(), bytes->end()};
}

// Runs the filter itself on an asset in memory. The result is null when the filter refuses the
// data, so tests check it before they look at fields. Options that are not named here keep their
// defaults, such as the limit of 16000 bytes of text.
CInterfacePtr<NotingRecord> readWithText(const std::string& pdf) {
  const auto options = makeObject<MemoryOptions>();
  kPdfOptions.save(options, {.extractText = true, .groupTextBySize = false, .drawThumbnails = true});
  return readWith(loadFilter(CLSID_PdfInspector, options), memoryAsset(u"a.pdf", bytesOf(pdf)));
}

/// With each run of blanks as one space.
std::string words(const CXString& text) {
  std::istringstream input(text.toUtf8());
  std::string all;
  for (std::string word; input >> word;) all += (all.empty() ? "" : " ") + word;
  return all;
}

// Goes past the filter to the document itself, for tests of things that no record shows. Null when
// the data are not taken for a PDF file.
std::shared_ptr<PdfDocument> prepared(const std::string& name) {
  auto document = PdfDocument::open(openFileStream(fixture(name)));
  if (document) document->prepare(fixture(name), {.options = {.drawThumbnails = true}, .thumbnailSide = 256});
  return document;
}

TEST(PdfFilter, ReadsTheSameFromEveryFormOfADocument) {
  for (const std::string name : {"tables", "object_streams", "linearized", "turned", "rc4_40", "rc4_128", "aes_128"}) {
    SCOPED_TRACE(name);
    const std::string file = read(fixture(name));
    const auto record = readWithText(file);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kTitle], u"Boats – Ärger");
    EXPECT_EQ(record->texts[kAuthor], u"Ann Örn");
    // The filter parts keywords at commas and joins them again with carriage returns, so two
    // keywords arrive as one string.
    EXPECT_EQ(record->texts[kKeywords], u"harbour\rboats");
    EXPECT_EQ(record->texts[kFonts], u"BAAAAA+NimbusSans");
    EXPECT_EQ(record->numbers[kPageCount], 5);
    const bool isTurned = name == "turned";
    // The record holds inches, and 72 points make an inch: 595.304 points are stored as about
    // 8.268. A turned page swaps the two sides, so its height is compared with what is the width
    // elsewhere.
    EXPECT_NEAR(record->numbers[isTurned ? kHeight : kWidth] * 72, 595.304, 0.001);
    EXPECT_NEAR(record->numbers[isTurned ? kWidth : kHeight] * 72, 841.89, 0.001);
    EXPECT_EQ(words(record->texts[kDocumentText]),
              "Tide one boats Tide two nets Tide three stones Tide four boats Tide five ends");
  }
}

TEST(PdfFilter, DrawsNoPageOfAFileThatMayNotBeOpened) {
  const TempFolder folder;
  const std::string link = folder / "link.pdf";
  ASSERT_EQ(symlink(fixture("tables").c_str(), link.c_str()), 0);
  for (const bool mayOpen : {true, false}) {
    // The rule lives for one round of the loop. The round in which opening is allowed shows that
    // the page can be drawn at all, so that the null of the other round must come from the rule.
    const platform::OpeningRule rule([&](const std::string&, const std::string&) { return mayOpen; });
    EXPECT_EQ(drawPage(link, 0, PageCanvas({}, 200, 200)) != nullptr, mayOpen);
  }
}

TEST(PdfFilter, ReadsFilesWhoseEndIsMissing) {
  // The last one lacks what names its catalog, too.
  for (const auto& [name, end] : {std::pair("tables", "startxref"),
                                  {"linearized", "startxref"},
                                  {"aes_128", "startxref"},
                                  {"object_streams", "startxref"},
                                  {"object_streams", "/XRef"}}) {
    const std::string file = read(fixture(name));
    // Cuts in front of the last place where the word occurs; a linearized file has an earlier
    // startxref, which stays. The word must be in the fixture: otherwise rfind gives npos, substr
    // keeps the whole file and the test proves nothing.
    const auto record = readWithText(file.substr(0, file.rfind(end)));
    ASSERT_TRUE(record) << name << end;
    EXPECT_EQ(words(record->texts[kDocumentText]),
              "Tide one boats Tide two nets Tide three stones Tide four boats Tide five ends");
  }
}

TEST(PdfFilter, ReadsFilesOfOtherPrograms) {
  const auto record = readWithText(read(fixture("ghostscript")));
  EXPECT_EQ(words(record->texts[kDocumentText]), "Ghost harbour small letters");
  EXPECT_EQ(record->texts[kTitle], u"") << "its packet says \"Untitled\"";
  EXPECT_EQ(words(readWithText(read(fixture("cairo")))->texts[kDocumentText]), "Tide one boats");
}

TEST(PdfFilter, ReadsFilesWithAMarkOrEmptyLinesInFront) {
  // The offsets in a PDF file count from its start, so these three or four bytes make each of them
  // point too far to the front.
  for (const std::string start : {"\xEF\xBB\xBF", "\r\n\r\n"}) {
    const auto record = readWithText(start + read(fixture("cairo")));
    ASSERT_TRUE(record);
    EXPECT_EQ(words(record->texts[kDocumentText]), "Tide one boats");
  }
}

TEST(PdfFilter, KnowsThePagesOfADocumentThatNeedsAPassword) {
  const auto document = prepared("locked");
  ASSERT_TRUE(document);
  EXPECT_TRUE(document->info().isEncrypted);
  // Encryption covers strings and streams but not numbers, so the count of pages can be read
  // without the password while the title can't.
  EXPECT_EQ(document->info().pageCount, 5u);
  EXPECT_TRUE(document->info().title.isEmpty());
}

TEST(PdfFilter, ShowsADocumentWhoseListOfPagesStaysClosed) {
  const TempFolder folder;
  const std::string path = folder / "closed.pdf";
  // Object streams hold the page objects inside encrypted streams, where even numbers are out of
  // reach. The file is made anew for the test, which therefore needs the qpdf program.
  runTool({"qpdf", "--encrypt", "", "owner", "256", "--", fixture("object_streams"), path});
  const auto document = PdfDocument::open(openFileStream(path));
  ASSERT_TRUE(document);
  document->prepare(path, {.options = {.drawThumbnails = true}, .thumbnailSide = 256});
  EXPECT_TRUE(document->drawnPage());
  const ReadPixels preview(CreatePDFPixmap(document->sharedReader(), path, nullptr));
  // One pixel for each point: the page is 841.89 points high, which makes 842 rows.
  EXPECT_EQ(preview.height, 842u);
  // Asks whether the field is there at all, since reading it would not tell a missing count from a
  // count of 0.
  EXPECT_EQ(readWithText(read(path))->numbers.count(kPageCount), 0u);
}

TEST(PdfFilter, DrawsTheFirstPageUpright) {
  for (const auto& [name, isWide] : {std::pair("tables", false), {"turned", true}, {"aes_128", false}}) {
    SCOPED_TRACE(name);
    const auto document = prepared(name);
    ASSERT_TRUE(document && document->drawnPage());
    const ReadPixels page(document->drawnPage());
    EXPECT_EQ(page.width > page.height, isWide);
    // The longer side should come out near the 256 pixels that prepared() asks for; the margin of
    // 8 allows for rounding of the scale.
    EXPECT_NEAR(std::max(page.width, page.height), 256, 8);
    // An empty white page would have no byte below 255, so a dark one shows that something was
    // drawn.
    EXPECT_LT(*std::ranges::min_element(page.bytes), 160) << "no letters";
  }
}

TEST(PdfFilter, SaysOnceThatItNeedsAProgramToDrawPages) {
  // The environment belongs to the whole process, so later tests need the old path back. It is
  // copied into the guard first, because setenv may invalidate what getenv returned.
  const ScopeGuard restorePath([path = std::string(std::getenv("PATH"))] { setenv("PATH", path.c_str(), 1); });
  setenv("PATH", "/nowhere", 1);
  // Nobody sees the list of a worker, whose errors are failures.
  for (const auto& [show, remarks] : {std::pair(uerShow::kAtOnce, 1), {uerShow::kKeepPending, 0}}) {
    const ErrorKeeper mode(show);
    const ErrorCollector collector;
    const ErrorKeeper asCallersOfFilters;
    // Without the program the record must still get a thumbnail from somewhere, for both files.
    for (const char* name : {"tables", "cairo"}) EXPECT_TRUE(readWithText(read(fixture(name)))->pictures[kThumbnail]);
    CInterfacePtr<IOrvidErrorList> errors;
    int32_t count = 0;
    ASSERT_TRUE(uerGetCollectedErrors(errors.out()));
    errors->getCount(&count);
    EXPECT_EQ(count, remarks);
    errors->clear();
    // A missing program is no failure of the filter, so no error code may stay behind.
    EXPECT_EQ(pendingErrorCode(), 0);
  }
}

TEST(PdfFilter, RefusesOtherFilesAndSurvivesDamage) {
  const std::string whole = read(fixture("object_streams"));
  EXPECT_FALSE(readWithText("%PNG-1.4"));
  EXPECT_FALSE(readWithText("x" + whole)) << "something else in front";
  // Whether a damaged file is read or refused does not matter here, only that the call returns.
  // The first length is 0, an empty file.
  for (size_t length = 0; length < whole.size(); length += 97) readWithText(whole.substr(0, length));
  for (size_t i = 0; i < whole.size(); i += 41) {
    // A fresh copy for each round, so that exactly one byte is wrong at a time.
    std::string flipped = whole;
    flipped[i] = static_cast<char>(~flipped[i]);
    readWithText(flipped);
  }
}

}  // namespace
