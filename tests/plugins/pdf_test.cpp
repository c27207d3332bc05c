// A folder of PDF files, cataloged with the sets that the product ships.
#include "interfaces/pixmap/pixmap.h"
#include "model/fields/plug_in_fields.h"
#include "tests/support/cataloging_rig.h"

namespace {

using namespace record_field_uid;

class PdfFiles : public CatalogingTest {};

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
    EXPECT_NEAR(height * 595.0 / 842, width, 2) << "the shape of the page, not of an icon";
  }
}

}  // namespace
