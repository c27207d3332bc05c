// A folder of Office documents, cataloged with the sets that the product ships, and the files beside them.
#include "interfaces/catalog/referenced_assets.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/plug_in_fields.h"
#include "operations/query/quick_search.h"
#include "plugins/filters/office/linked_files.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"

namespace {

using namespace record_field_uid;

// OFFICE_FIXTURES has to be a string literal, since it is joined to the slash when compiled.
std::string fixture(const std::string& name) { return readTestFile(OFFICE_FIXTURES "/" + name); }

class OfficeFiles : public CatalogingTest {
 protected:
  OfficeFiles() { addPlugInFields(catalog()); }

  // A missing thumbnail comes back as width 0, so the caller can still compare it after the failed
  // check.
  static uint32_t thumbnailWidth(IAssetTag* tag) {
    CInterfacePtr<IPixmap> thumbnail;
    EXPECT_EQ(queryInterface<IAssetInformation>(tag)->getPixmap(kThumbnail, thumbnail.out()), S_OK);
    return thumbnail ? ReadPixels(thumbnail).width : 0;
  }
};

TEST_F(OfficeFiles, AreCatalogedWithTheirTextWhenTheUserAsksForIt) {
  // Both folders get the same three files, so whatever differs between the two runs comes from the
  // set in use, not from the documents.
  for (const char* folder : {"plain/", "with text/"}) {
    for (const char* name : {"report.doc", "stock.xls"}) files_.write(folder + std::string(name), fixture(name));
    files_.write(folder + std::string("notes.txt"), "plain words");
  }
  // Catalogs one folder and maps each record's title to its document text. Records with the same
  // title would share one entry, and a record without a title is filed under "(none)", as
  // notes.txt is below.
  const auto textsIn = [&](const char* folder) {
    std::map<CXString, CXString> texts;
    for (const Report& report : run(folder)) {
      const auto tag = record(report.recordID);
      texts[text(tag, kTitle)] = text(tag, kDocumentText);
    }
    return texts;
  };
  for (const auto& [title, words] : textsIn("plain")) EXPECT_EQ(words, u"(none)") << title.toUtf8();

  // Replaces the environment of the fixture, so this has to come after the run over "plain" and
  // before the one over "with text".
  ASSERT_TRUE(model_.session->getAppEnv(u"Standard with Document Text", &env_));
  const auto texts = textsIn("with text");
  // Stops here if a file is missing or two titles coincide, because at() below would throw for a
  // key that isn't there.
  ASSERT_EQ(texts.size(), 3u);
  EXPECT_TRUE(texts.at(u"Harbour Report").contains(u"praises the lighthouse"));
  EXPECT_TRUE(texts.at(u"Stock").contains(u"barrel39"));
  EXPECT_TRUE(texts.at(u"(none)").contains(u"plain words"));

  // Limits the search to the document text, so a title or a file name that holds the word can't
  // add to the count.
  constexpr GUID kSearched[] = {kDocumentText};
  CRefPtr<CMultiCatalogCollection> view;
  CXString query;
  int32_t count = 0;
  ASSERT_TRUE(model_.session->newMultiCatalogCollection(view.out()) && view->addCatalogCollection(collection_));
  ASSERT_TRUE(quConvertQuickSearchForFieldList(u"lighthouse", kSearched, view->peekIAssetTagSuperCollection(), &query));
  EXPECT_TRUE(collection_->find(query, tQueryCombine::kReplace, &count));
  // The report was cataloged from both folders, but only the copy from "with text" has its words
  // in the record, so one match is right and two would mean that "plain" had stored text as well.
  EXPECT_EQ(count, 1);
}

TEST_F(OfficeFiles, LendOtherFilesTheThumbnailsOfTheirFolder) {
  // Neither file can give a thumbnail of its own, so a width of 16 has to come from Thumbs.db.
  files_.write("plan.xyz", "not a picture");
  files_.write("other.xyz", "not a picture");
  files_.write("Thumbs.db", fixture("Thumbs.db"));
  std::map<CXString, uint32_t> widths;
  for (const Report& report : run("")) {
    const auto tag = record(report.recordID);
    widths[text(tag, kRecordName)] = thumbnailWidth(tag);
  }
  EXPECT_EQ(widths.at(u"plan.xyz"), 16u);
  // The counterpart to the line above: a thumbnail goes to the file that it belongs to, not to
  // every file in the folder.
  EXPECT_NE(widths.at(u"other.xyz"), 16u);
}

TEST_F(OfficeFiles, LeadToTheFilesThatTheyReferTo) {
  // The document may be empty because links are resolved from where it lies, not from what it
  // holds.
  files_.write("docs/a.doc", "");
  for (const char* name : {"logo.png", "docs/my chart.png", "docs/Images/a.tif", "docs/caf\u00E9.png"}) {
    files_.write(name, "x");
  }
  const CXString root = files_.path();
  // Each case pairs a path as a document may spell it with the file it should lead to, relative to
  // the test folder; an empty second part means that nothing may be found. From docs/a.doc,
  // "..\logo.png" and the old Mac form "::logo.png" both go up one folder. %C3%A9 and %E9 are the
  // same letter in UTF-8 and in Latin-1. A path from another machine, such as "C:\Old\Place\my
  // chart.png", falls back to the file of that name beside the document. Folders and devices don't
  // count as files.
  const std::pair<CXString, CXString> cases[] = {
      {u"my chart.png", u"docs/my chart.png"},
      {u"MY%20Chart.png", u"docs/my chart.png"},
      {u"caf%C3%A9.png", u"docs/café.png"},
      {u"caf%E9.png", u"docs/café.png"},
      {u"..\\logo.png", u"logo.png"},
      {u"../logo.png", u"logo.png"},
      {u":Images:a.tif", u"docs/Images/a.tif"},
      {u"::logo.png", u"logo.png"},
      {u"Images\\a.tif", u"docs/Images/a.tif"},
      {u"C:\\Old\\Place\\my chart.png", u"docs/my chart.png"},
      {u"\\\\server\\share\\my chart.png", u"docs/my chart.png"},
      {u"file:///home/nobody/my%20chart.png", u"docs/my chart.png"},
      {u"file://" + root + u"/logo.png", u"logo.png"},
      {root + u"/logo.png", u"logo.png"},
      {u"Images", u""},
      {u"..", u""},
      {u"missing.png", u""},
      {u"/dev/null", u""},
  };
  const auto document = access("docs/a.doc");
  LinkedFiles links(env_->assetStoreMgr, document);
  for (const auto& [path, expected] : cases) {
    const auto found = links.find(path);
    EXPECT_EQ(found != nullptr, !expected.isEmpty()) << path.toUtf8();
    // Stays false when nothing is found, so a case with an empty expectation passes without
    // access() being asked for an empty name.
    bool same = false;
    if (found) found->IsSameAsset(access(expected.toUtf8()), &same);
    EXPECT_EQ(same, !expected.isEmpty()) << path.toUtf8();
  }
  // The doubled backslashes inside the quotes become single ones, and the switch after the closing
  // quote is dropped. The next case has a quoted argument too, but in a field that names no file.
  EXPECT_EQ(ExtractFieldPath(u"\x13 INCLUDEPICTURE \"C:\\\\a\\\\b.png\" \\d"), u"C:\\a\\b.png");
  EXPECT_EQ(ExtractFieldPath(u"\x13 PAGE \"x\""), u"");
}

/// As a record of a served catalog, which takes references.
class ReferringRecord final : public ComDerived<NotingRecord, IReferencedAssets> {
 public:
  std::vector<CXString> references;

  // Makes an empty entry first and has the asset write its name into it, so a call that fails
  // would still leave an entry and upset the comparison in the test. The other ways to add a
  // reference fail, so the list can be filled through this one alone.
  HRESULT AddAsset(IAssetAccess* asset) override { return asset->GetName(&references.emplace_back()); }
  HRESULT AddAssets(IAssetAccessCollection*) override { return E_FAIL; }
  HRESULT AddFromMetadata(IPack*) override { return E_FAIL; }
  HRESULT AddReference(const CXString&, std::span<const uint8_t>, int32_t) override { return E_FAIL; }
};

TEST_F(OfficeFiles, TellTheRecordWhichPicturesTheyLink) {
  constexpr int32_t kWord = 19;
  files_.write("report.doc", fixture("report.doc"));
  // The link has to lead to a file that exists; its content doesn't matter, as only the name is
  // compared.
  files_.write("my chart.png", "x");
  const auto module = createInstance<IPlugInModule>(CLSID_OleDocReader);
  ASSERT_TRUE(module);
  // The module is used directly, without a cataloging run, so the test has to initialize it before
  // asking it for anything.
  module->Initialize(env_->assetStoreMgr, makeObject<MemoryOptions>());
  const auto record = makeObject<ReferringRecord>();
  EXPECT_EQ(module.as<IFilter>()->GetAssetInformation(access("report.doc"), kWord, record), S_OK);
  EXPECT_EQ(record->references, std::vector<CXString>{u"my chart.png"});
}

}  // namespace
