// The found records as they are read while somebody adds some.
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_file.h"
#include "model/files/collection_keys.h"
#include "model/record/records_test_support.h"
#include "operations/selection/selection_helper.h"

using namespace records_testing;

namespace {

TEST(FoundRecords, AreReadToTheLastWhileOthersAddSomeBeforeIt) {
  constexpr int32_t kAdded = 1500;
  const TempFolder folder;
  const StartedModel model;
  OpenCatalog catalog(folder / "a.kcf");
  const int32_t last = catalog.add("z");
  CRefPtr<CMultiCatalogCollection> window;
  require(CMultiCatalogCollection::createLocalMultiCatalogCollection(window.out()));
  require(window->addCatalog(catalog.catalog, nullptr) && window->setSorting(record_field_uid::kRecordName));

  std::atomic<bool> isDone = false;
  const std::jthread colleague([&] {
    for (int32_t number = 0; number < kAdded; ++number) catalog.add(CXString(number));
    isDone = true;
  });
  IAssetTagSuperCollection* const shown = window->peekIAssetTagSuperCollection();
  const CSelectionHelper exporter(window, nullptr, /*showProgress=*/false, nullptr);
  int32_t incomplete = 0;
  while (!isDone) {
    std::vector<tRecordRec> found;
    require(window->getFoundRecords(&found));
    incomplete += found.back().recordID != last;
    incomplete += exporter.CreateWorkingList(/*allRecords=*/true).value().back().recordID != last;
    const auto file = newRecordPack();
    require(CCollectionFileMCC::saveCollectionToPack(shown, nullptr, nullptr, file));
    incomplete += packs::get<std::vector<int32_t>>(file, collection_file::kRecords).value().back() != last;
  }
  EXPECT_EQ(incomplete, 0);
  window->close();
  catalog.collection->close();
}

}  // namespace
