// A folder of PDF files, cataloged with the sets that the product ships.
#include <filesystem>

#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "model/fields/plug_in_fields.h"
#include "operations/saving/record_saving.h"
#include "services/options/options_wrapper.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"

namespace {

using namespace record_field_uid;

class PdfFiles : public CatalogingTest {};

// Both fixtures hold the same document in different internal layouts, so one set of expectations
// has to fit each report. The plug-in fields are added to the catalog before the run because the
// values are read back from the records afterwards.
TEST_F(PdfFiles, GetTheirFirstPageAndTheirKeywordsAsCategories) {
  const std::string folder = PDF_FIXTURES;
  for (const char* name : {"tables.pdf", "object_streams.pdf"}) files_.write(name, readTestFile(folder + '/' + name));
  addPlugInFields(catalog());
  const auto reports = run("");
  ASSERT_EQ(reports.size(), 2u);
  for (const Report& report : reports) {
    const auto tag = record(report.recordID);
    EXPECT_EQ(text(tag, kTitle), u"Boats – Ärger");
    EXPECT_EQ(text(tag, kFonts), u"BAAAAA+NimbusSans");
    EXPECT_EQ(text(tag, kDescription), u"(none)") << "notes belong to the user";
    EXPECT_THAT(categoryNames(tag), testing::IsSupersetOf({CXString(u"harbour"), CXString(u"boats")}));

    const auto information = tag.as<IAssetInformation>();
    int32_t pages = 0;
    EXPECT_EQ(information->getLong(kPageCount, &pages), S_OK);
    EXPECT_EQ(pages, 5);
    CInterfacePtr<IPixmap> thumbnail;
    ASSERT_EQ(information->getPixmap(kThumbnail, thumbnail.out()), S_OK);
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    thumbnail->getDimensions(&depth, &width, &height);
    // The fixture's pages have the proportions of A4, 595 by 842 points. A thumbnail 128 high
    // gives 128 * 595 / 842 = 90.4, so widths from 89 to 92 pass, while a square picture fails.
    EXPECT_NEAR(height * 595.0 / 842, width, 2) << "the shape of the page, not of an icon";
  }
}

/// Also when other programs save the files again.
TEST_F(PdfFiles, LeaveTheCategoriesOfTheirKeywordsAsSomebodyHasArrangedThem) {
  // Every version is written under this one name, so that later runs update the same record
  // instead of adding another.
  files_.write("boats.pdf", readTestFile(PDF_FIXTURES "/tables.pdf"));
  const int32_t id = run("boats.pdf").at(0).recordID;
  int32_t harbour = 0;
  int32_t places = 0;
  // The calls depend on each other from left to right: moveCategory needs the two IDs that the
  // calls before it fill in, and && stops at the first failure.
  ASSERT_TRUE(SUCCEEDED(categories()->findCategoryByName(u"harbour", &harbour)) &&
              SUCCEEDED(categories()->createCategoryPath(u"Places", &places, false)) &&
              SUCCEEDED(categories()->moveCategory(harbour, places)));
  leaveCategory(id, u"boats");
  // The file on disk starts as tables.pdf, so this order gives each round content that differs
  // from what was cataloged last.
  for (const char* version : {"object_streams.pdf", "tables.pdf"}) {
    files_.write("boats.pdf", readTestFile(std::string(PDF_FIXTURES "/") + version));
    ASSERT_EQ(run("boats.pdf").at(0).method, kAssetUpdated);
    const auto names = categoryNames(record(id));
    // The keyword is still in the file, but the record was taken out of this category by hand and
    // must not be put back.
    EXPECT_EQ(std::ranges::count(names, u"boats"), 0);
    EXPECT_EQ(std::ranges::count(names, u"harbour"), 1);
  }
  int32_t namesakes = 0;
  // Only the count is asked for, hence the null list. A second category would mean that the update
  // had created "harbour" anew beside the one moved below "Places".
  EXPECT_OK(categories()->findCategoriesByName(category_match::kEquals, u"harbour", nullptr, &namesakes));
  EXPECT_EQ(namesakes, 1);
}

TEST_F(PdfFiles, StayInTheirCategoriesWhileKeywordsMakeNone) {
  const std::string versions[] = {readTestFile(PDF_FIXTURES "/tables.pdf"),
                                  readTestFile(PDF_FIXTURES "/object_streams.pdf")};
  files_.write("boats.pdf", versions[0]);
  const int32_t id = run("boats.pdf").at(0).recordID;
  leaveCategory(id, u"boats");
  // This is the state after the user's change, with "harbour" and without "boats". Each later
  // round is compared with the whole list, so an added, lost or reordered name fails.
  const auto arranged = categoryNames(record(id));
  ASSERT_THAT(arranged, testing::Contains(u"harbour"));

  constexpr GUID kKeywordCategories = "C2CC8261-1200-11D4-904F-0080AD80C556"_guid;
  CInterfacePtr<IOptions> ofFilter;
  ASSERT_TRUE(COptionsWrapper::createOptionsWrapper(env_->options, CLSID_PdfInspector.toString(),
                                                    OptionsModuleType::kPlugIn, ofFilter.out()));
  // Two updates run with the option off and one with it on again. The last shows that switching it
  // back on does not return the record to "boats".
  for (const int32_t makesCategories : {0, 0, 1}) {
    ASSERT_EQ(ofFilter->setOptionIntegerValue(kKeywordCategories, makesCategories), S_OK);
    // The comparison serves as the index: if the file equals versions[0] it is 1, otherwise 0. The
    // rounds therefore write versions 1, 0 and 1, and each run finds a changed file.
    files_.write("boats.pdf", versions[files_.read("boats.pdf") == versions[0]]);
    ASSERT_EQ(run("boats.pdf").at(0).method, kAssetUpdated);
    EXPECT_EQ(categoryNames(record(id)), arranged) << makesCategories;
  }
}

TEST_F(PdfFiles, KeepTheirThumbnailsWhenNobodyCanDrawThemAnyMore) {
  const std::string whole = readTestFile(PDF_FIXTURES "/tables.pdf");
  // Writes the content under the fixed name, catalogs it and returns the pixels of the record's
  // thumbnail. The first call creates the record, and later calls show what an update has left in
  // it.
  const auto thumbnail = [&](const std::string& content) {
    files_.write("boats.pdf", content);
    CInterfacePtr<IPixmap> picture;
    const auto tag = record(run("boats.pdf").at(0).recordID);
    EXPECT_OK(tag.as<IAssetInformation>()->getPixmap(kThumbnail, picture.out()));
    return ReadPixels(picture).bytes;
  };
  const auto page = thumbnail(whole);
  // The arrays are compared inside EXPECT_TRUE so that a failure prints the short message and not
  // the pixel bytes.
  EXPECT_TRUE(thumbnail(whole.substr(0, whole.size() / 2)) == page) << "cut off";
  EXPECT_TRUE(thumbnail(readTestFile(PDF_FIXTURES "/locked.pdf")) == page) << "with a password";
}

TEST_F(PdfFiles, PutTheirTextBesideWhatTheUserNotes) {
  addPlugInFields(catalog());
  // Replaces env_ with the environment of the named set, which has to happen before the file is
  // cataloged.
  ASSERT_TRUE(model_.session->getAppEnv(u"Standard with Document Text", &env_));
  files_.write("boats.pdf", readTestFile(PDF_FIXTURES "/tables.pdf"));
  const int32_t id = run("boats.pdf").at(0).recordID;
  const auto tag = record(id);
  EXPECT_GT(text(tag, kDocumentText).length(), 20u);
  EXPECT_EQ(text(tag, kDescription), u"(none)");
  // The note has to be saved before the file changes, because the second run works on the stored
  // record and the last check reads that record afresh.
  EXPECT_EQ(tag.as<IAssetInformation>()->setString(kDescription, u"mine"), S_OK);
  ASSERT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));

  files_.write("boats.pdf", readTestFile(PDF_FIXTURES "/object_streams.pdf"));
  ASSERT_EQ(run("boats.pdf").at(0).method, kAssetUpdated);
  EXPECT_EQ(text(record(id), kDescription), u"mine");
}

/// Nobody could eject a disk with an open file.
TEST_F(PdfFiles, AreClosedOnceTheyAreCataloged) {
  // A hand-written PDF with a single page of 9 by 9 points and no cross-reference table. Its
  // PieceInfo entry for Illustrator is what sets it apart from a plain PDF in the expected format
  // name.
  const std::string logo = files_.write("logo.ai", R"(%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/PieceInfo<</Illustrator<<>>>>>> endobj
trailer <</Root 1 0 R>>
)");
  const std::string boats = files_.write("boats.pdf", readTestFile(PDF_FIXTURES "/tables.pdf"));
  for (const auto& [path, format] : {std::pair(boats, u"PDF"), {logo, u"Illustrator (PDF)"}}) {
    // run takes a name inside the folder while write returns the full path, so everything up to
    // the last slash is cut off. The full path is still needed below.
    const auto reports = run(path.substr(path.rfind('/') + 1));
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_EQ(text(record(reports[0].recordID), kFileFormat), format);
    // On Linux this folder holds one link for each descriptor that the process has open, and the
    // link leads to the opened file. A link equal to path means that the file is still open.
    for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
      // With an error code, read_symlink returns an empty path instead of throwing when a
      // descriptor cannot be resolved, and an empty path never equals the file's.
      std::error_code gone;
      EXPECT_NE(std::filesystem::read_symlink(open, gone), path);
    }
  }
}

TEST_F(PdfFiles, ShowEachOfTheirPagesAlsoInsideArchives) {
  files_.write("boats.pdf", readTestFile(PDF_FIXTURES "/object_streams.pdf"));
  // The shell changes into the folder first so that the archive stores the bare name boats.pdf,
  // without folders, which is the record name expected below.
  ASSERT_EQ(std::system(("cd '" + files_.path() + "' && zip -q boats.zip boats.pdf").c_str()), 0);
  for (const char* name : {"boats.pdf", "boats.zip"}) {
    SCOPED_TRACE(name);
    const auto reports = run(name);
    ASSERT_FALSE(reports.empty());
    // An archive may yield more than one report. The last one is taken, and the name check makes
    // sure that it belongs to the PDF.
    const auto tag = record(reports.back().recordID);
    EXPECT_EQ(text(tag, kRecordName), u"boats.pdf");
    CInterfacePtr<IPixmap> thumbnail;
    ASSERT_EQ(tag.as<IAssetInformation>()->getPixmap(kThumbnail, thumbnail.out()), S_OK);
    EXPECT_GT(ReadPixels(thumbnail).height, ReadPixels(thumbnail).width) << "no page";

    CInterfacePtr<IPixmap> preview;
    ASSERT_EQ(env_->filterMgr->GetAssetObject(cataloging::accessOf(env_, tag), IPixmap::kIID, 0, 0, preview.outVoid(),
                                              nullptr),
              S_OK);
    // preview and pages are two interfaces of one object, so SetPage changes what
    // ReadPixels(preview) returns. The bytes of a page must be copied before the next one is set.
    const auto pages = preview.as<IMultiPage>();
    ASSERT_TRUE(pages);
    uint32_t count = 0;
    EXPECT_EQ(pages->GetPageCount(&count), S_OK);
    EXPECT_EQ(count, 5u);
    const auto first = ReadPixels(preview).bytes;
    EXPECT_EQ(pages->SetPage(4), S_OK);
    const auto last = ReadPixels(preview).bytes;
    EXPECT_NE(last, first);
    // Pages count from 0, so 4 is the last of five and 5 is the first index out of range.
    EXPECT_EQ(pages->SetPage(5), E_FAIL);
    EXPECT_EQ(ReadPixels(preview).bytes, last) << "the page before stays";
    EXPECT_EQ(pages->SetPage(0), S_OK);
    EXPECT_EQ(ReadPixels(preview).bytes, first);
  }
}

}  // namespace
