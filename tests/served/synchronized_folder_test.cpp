// A folder category of a served catalog, which the program of one user keeps in step with its folder.
#include "apps/folionix/categories/auto_sync.h"
#include "apps/folionix/find/search_scope.h"
#include "apps/folionix/shell/collection_window.h"
#include "tests/served/served_collection.h"
#include "tests/support/gui.h"
#include "tests/support/results.h"

using records_testing::require;

namespace {

constexpr uint32_t kStart = 1'000'000;
constexpr int32_t kHour = 3'600'000;

class SynchronizedFolder : public ServedCollection {
 protected:
  SynchronizedFolder() {
    copies("photos", 1);
    makeCatalog("Trip", "photos");
    start();
    const auto collection = connect(address_, &server);
    window = new CCollectionWindow(&program.application);
    require(window->OpenCollection(collection, nullptr));
    program.handleEvents();
  }
  ~SynchronizedFolder() override {
    window->DoClose();
    program.handleEvents();
    server->reset();
    stop();
  }

  const records_testing::StartedModel model;
  TestProgram program;
  CRefPtr<CServer> server;
  CCollectionWindow* window = nullptr;
};

TEST_F(SynchronizedFolder, TakesInNewFilesForWhomSwitchedItOn) {
  using namespace category_field_uid;
  const auto categories = finding::membersOf(window->GetCollection()).front().categories;
  int32_t folder = 0;
  int32_t count = 1;
  ASSERT_OK(categories->findCategoriesByName(category_match::kEquals, "photos", &folder, &count));
  ASSERT_EQ(count, 1);
  ASSERT_OK(categories->setDateValue(folder, kAutoSyncNextStart, kStart));
  ASSERT_OK(categories->setLongValue(folder, kAutoSyncPeriod, kHour));
  ASSERT_OK(categories->setBoolValue(folder, kAutoSyncOn, true));

  copies("photos", 3);
  ASSERT_TRUE(program.runUntil([&] {
    window->GetAutoSync()->AutoSyncCheckAll(kStart + 1);
    return window->IsCataloging();
  }));
  ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  EXPECT_EQ(run({"list", served("Trip")}).size(), 3u);
}

}  // namespace
