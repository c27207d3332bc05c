// OpenDocument files in a catalog, with the asset handling sets that the product ships.
#include <gmock/gmock.h>

#include "interfaces/pixmap/pixmap.h"
#include "model/fields/plug_in_fields.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Catalogs copies of the fixtures and finds the resulting records by name, since one document can
// yield several records: its own and one for each picture inside.
class OpenDocumentFiles : public CatalogingTest {
 protected:
  OpenDocumentFiles() { addPlugInFields(catalog()); }

  // The name in the catalog is independent of the fixture's, so one fixture can serve under
  // several names.
  void add(const std::string& file, const std::string& fixture) {
    files_.write(file, readTestFile(OPENDOCUMENT_FIXTURES "/" + fixture));
  }

  /// The names of the records that a run has made.
  std::map<std::string, CInterfacePtr<IAssetTag>> catalogFiles(const std::string& name) {
    // Records with the same name would share one entry, with the last one kept.
    std::map<std::string, CInterfacePtr<IAssetTag>> records;
    for (const Report& report : run(name)) {
      EXPECT_EQ(report.error, 0);
      const auto tag = record(report.recordID);
      records[text(tag, kRecordName).toUtf8()] = tag;
    }
    return records;
  }
};

TEST_F(OpenDocumentFiles, BecomeRecordsWithTheirPictures) {
  for (const CXString set : {u"Standard", u"Standard without Archives"}) {
    SCOPED_TRACE(set.toUtf8());
    ASSERT_TRUE(model_.session->getAppEnv(set, &env_));
    // Each set gets a folder of its own, so the second pass catalogs a new file. The colon in the
    // name has to survive into the record name and the category.
    add(set.toUtf8() + "/Harbour: 1.odt", "report.odt");
    const auto records = catalogFiles(set.toUtf8());
    std::vector<std::string> names;
    for (const auto& [name, tag] : records) {
      names.push_back(name);
      // Holds for the document as well as for its pictures: all of them are filed under a category
      // named after the document.
      EXPECT_THAT(categoryNames(tag), testing::Contains(CXString(u"Harbour: 1.odt"))) << name;
      CInterfacePtr<IPixmap> thumbnail;
      EXPECT_EQ(tag.as<IAssetInformation>()->getPixmap(kThumbnail, thumbnail.out()), S_OK) << name;
    }
    EXPECT_THAT(names, UnorderedElementsAre("Harbour: 1.odt", "Lighthouse", "Image1"));
    // Ends the test before at() can throw for a document that was not cataloged.
    ASSERT_TRUE(records.contains("Harbour: 1.odt"));
    const auto document = records.at("Harbour: 1.odt");
    EXPECT_EQ(text(document, kFileFormat), u"OpenDocument Text");
    EXPECT_EQ(text(document, kTitle), u"Harbour Report");
    EXPECT_EQ(text(document, kDocumentText), u"(none)");
    EXPECT_EQ(text(records.at("Lighthouse"), kFileFormat), u"PNG Image");
  }
}

TEST_F(OpenDocumentFiles, AreCatalogedWithTheirTextWhenTheUserAsksForIt) {
  add("stock.ods", "stock.ods");
  ASSERT_TRUE(model_.session->getAppEnv(u"Standard with Document Text", &env_));
  // A tab follows each cell and a carriage return each row, so this is a sheet of two rows, "a b"
  // and "c d".
  EXPECT_EQ(text(catalogFiles("stock.ods").at("stock.ods"), kDocumentText), u"a\tb\t\rc\td\t\r");
}

TEST_F(OpenDocumentFiles, TakeTheTextsWithThemThatTheyHaveLost) {
  add("a.odt", "report.odt");
  int32_t id = 0;
  catalogFiles("a.odt").at("a.odt")->getRecordID(&id);
  // Changes the archive with shell commands, catalogs it again and reads the title from the same
  // record. The folder is passed as $0, so its path needs no quoting inside the command.
  const auto titleAfter = [&](const std::string& change) {
    runTool({"sh", "-c", "cd \"$0\" && " + change, files_.path()});
    run("a.odt");
    return text(record(id), kTitle);
  };
  // Takes meta.xml out of the archive but leaves it in the folder, where the next step needs it. A
  // document without that part says nothing about its title, so the record keeps the old one.
  EXPECT_EQ(titleAfter("unzip -q a.odt meta.xml && zip -qd a.odt meta.xml"), u"Harbour Report");
  // Puts the part back with the title's text removed. Now the document does say that it has no
  // title, and the record follows.
  EXPECT_EQ(titleAfter("sed -i 's/Harbour Report//' meta.xml && zip -q a.odt meta.xml"), u"(none)");
}

}  // namespace
