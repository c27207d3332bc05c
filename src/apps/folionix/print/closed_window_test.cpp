// A print preview whose window an extension closes.
#include "apps/folionix/java/record_collection.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "tests/support/gui.h"
#include "tests/support/started_model.h"
#include "tests/support/test_catalog.h"

namespace {

TEST(PrintPreview, KeepsTheRecordsThatItShowsUntilItCloses) {
  const StartedModel model;
  const TestCatalog catalog;
  for (int number = 0; number < 100; ++number) catalog.addRecord("Item" + std::to_string(number));
  catalog->closeCatalog();
  TestProgram program;
  auto* window = new CCollectionWindow(&program.application);
  CRefPtr<CMultiCatalogCollection> collection;
  ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
              collection->addCatalogCollection(shell::openCatalogFile(catalog.path())) &&
              window->OpenCollection(collection, nullptr));
  ASSERT_TRUE(window->GetCurrentRecordView()->Print(/*preview=*/true, /*selectionOnly=*/false, nullptr));
  settleEvents();

  const auto alive = window->GetWeakPointer();
  const auto records = makeObject<CRecordCollection>(window->GetWindowID(), JavaHost::kFirstRecordView);
  EXPECT_TRUE(records->close());
  for (const char* key : {"PgDown", "Esc"}) {
    program.handleEvents();
    EXPECT_FALSE(alive.expired());
    pressKey(key);
  }
  EXPECT_TRUE(program.runUntil([&] { return alive.expired(); }));
}

}  // namespace
