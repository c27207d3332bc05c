// What is printed while the disk of a catalog fails.
#include "tests/support/failing_disk.h"

#include "apps/folionix/print/print_view.h"
#include "apps/folionix/records/record_view.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/gui.h"

namespace {

using namespace records_testing;

class PrintingFromAFailingDisk : public GuiTest {
 protected:
  ~PrintingFromAFailingDisk() override {
    delete window;
    collection->close();
    CPrintView::ReleasePrinter();
  }

  StartedModel model;
  TempFolder folder;
  CRefPtr<CMultiCatalogCollection> collection;
  ZT_Window* window = nullptr;
};

TEST_F(PrintingFromAFailingDisk, LeavesNoGapsInPlaceOfAnOlderFile) {
  constexpr int kRecords = 200;
  const std::string path = folder / "Test.kcf";
  {
    OpenCatalog catalog(path);
    const CXString caption(std::u16string(5000, u'x'));
    for (int number = 0; number < kRecords; ++number) {
      catalog.add("a", [&](IAssetTag* tag) {
        queryInterface<IAssetInformation>(tag)->setString(record_field_uid::kCaption, caption);
      });
    }
    catalog.collection->close();
  }
  const OpenCatalog catalog(path, false);
  require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
          collection->addCatalogCollection(catalog.collection));
  window = openWindow(u"Holidays", {600, 400});
  auto* view = new CRecordView(window, window, collection, nullptr);
  require(view->initialize());

  const std::string pdf = folder / "out.pdf";
  folder.write("out.pdf", "older");
  {
    const FailingDisk disk(path);
    EXPECT_FALSE(view->MakePrintView(false)->PrintToFile(pdf));
    EXPECT_GT(disk.calls(), 0);
  }
  EXPECT_EQ(folder.read("out.pdf"), "older");
  EXPECT_TRUE(view->MakePrintView(false)->PrintToFile(pdf));
  EXPECT_NE(folder.read("out.pdf"), "older");
}

}  // namespace
