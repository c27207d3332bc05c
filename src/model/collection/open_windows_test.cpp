// What the windows on a catalog show while it is being changed from several threads.
#include <gmock/gmock.h>

#include <thread>

#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/categories.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "model/session/app_env.h"
#include "operations/references/xml_asset_ref.h"

using namespace records_testing;

namespace {

std::vector<std::pair<int32_t, int32_t>> shownIn(CMultiCatalogCollection* window) {
  std::vector<tRecordRec> records;
  require(window->getFoundRecords(&records));
  std::vector<std::pair<int32_t, int32_t>> shown;
  for (const tRecordRec& record : records) shown.emplace_back(record.catalogID, record.recordID);
  std::ranges::sort(shown);
  return shown;
}

TEST(OpenWindows, ShowWhatAFreshFindWouldAfterARunAmongOtherWork) {
  constexpr int32_t kFiles = 60;
  constexpr int32_t kRounds = 15;
  const TempFolder catalogs;
  const TempFolder files;
  for (int32_t number = 0; number < kFiles; ++number) files.write(std::to_string(number) + ".txt", "text");
  const StartedModel model;
  OpenCatalog first(catalogs / "a.kcf");
  OpenCatalog second(catalogs / "b.kcf");
  std::vector<int32_t> doomed;
  for (int32_t number = 0; number < 4 * kRounds; ++number) {
    const int32_t id = (number % 2 ? first : second).add(CXString(number));
    if (number % 2) doomed.push_back(id);
  }
  CRefPtr<CMultiCatalogCollection> both;
  CRefPtr<CMultiCatalogCollection> alone;
  for (auto* window : {&both, &alone}) {
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(window->out()));
    require((*window)->addCatalog(first.catalog, nullptr));
  }
  require(both->addCatalog(second.catalog, nullptr) && both->findAll() && alone->findAll());

  CAppEnv* env = nullptr;
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IAssetAccessCollection> assets;
  require(CPictara::peekLocalPictaraSession()->getDefaultAppEnvByICatalog(first.catalog, &env));
  require(SUCCEEDED(env->assetStoreMgr->CreateFileAssetAccess(files.path(), folder.out())));
  require(duGetIAssetAccessCollection(folder, assets.out()));
  {
    const auto repeat = [](auto work) {
      return std::jthread([work] {
        const ErrorSilencer silencer;
        for (int32_t round = 0; round < kRounds; ++round) work(round);
      });
    };
    ICategories* const tree = first.collection->peekICategories();
    const std::jthread threads[] = {
        repeat([&](int32_t) { EXPECT_TRUE(both->findAll()); }),
        repeat([&](int32_t) { EXPECT_TRUE(both->setSorting(record_field_uid::kRecordName)); }),
        repeat([&](int32_t round) {
          int32_t id = 0;
          EXPECT_OK(tree->createCategoryPath(CXString::formatted("Top:%d", round / 2), &id, false));
          EXPECT_OK(tree->renameCategory(id, CXString::formatted("Renamed %d", round)));
          if (round % 3 == 0) {
            EXPECT_OK(tree->deleteCategory(id));
          }
        }),
        repeat([&](int32_t) {
          CRefPtr<CMultiCatalogCollection> window;
          EXPECT_TRUE(both->clone(window.out(), true, {}) && window->close());
        }),
        repeat([&](int32_t round) {
          for (const int32_t id : {doomed[2 * round], doomed[2 * round + 1]}) {
            EXPECT_TRUE(first.record(id)->deleteRecord(false));
          }
        }),
    };
    EXPECT_TRUE(first.collection->catalogAssets(assets, {}, {}, 0, nullptr, nullptr)) << pendingErrorCode();
  }
  for (CMultiCatalogCollection* window : {both.get(), alone.get()}) {
    const auto shown = shownIn(window);
    EXPECT_EQ(shown.size(), window == both ? kFiles + 2u * kRounds : kFiles);
    require(window->findAll());
    EXPECT_EQ(shown, shownIn(window));
  }
}

}  // namespace
