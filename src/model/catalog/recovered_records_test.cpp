#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include "base/time/time_value.h"
#include "model/catalog/catalog.h"
#include "model/record/records_test_support.h"

using namespace records_testing;

namespace {

TEST(RecoveredRecords, AreOnlyThoseThatWereDeletedWhileOthersAddSome) {
  constexpr int32_t kDeleted = 40;
  const TempFolder folder;
  const StartedModel model;
  OpenCatalog catalog(folder / "a.kcf");
  CRefPtr<CCatalog> owner;
  require(catalog.collection->getCatalog(owner.out()) && owner->setKeepDeleted(true));
  const auto addNow = [&] {
    return catalog.add("new", [](IAssetTag* tag) {
      queryInterface<IAssetInformation>(tag)->setDate(record_field_uid::kRecordCreated, oiuCurrentTime());
    });
  };
  std::vector<int32_t> deleted;
  for (int32_t number = 0; number < kDeleted; ++number) {
    CInterfacePtr<IAssetTag> tag;
    deleted.push_back(catalog.add("old"));
    require(
        SUCCEEDED(catalog.collection->peekIAssetTagCollection()->getAssetTagByID(deleted.back(), nullptr, tag.out())));
    require(SUCCEEDED(tag->deleteRecord()));
  }

  std::atomic<int32_t> added = 0;
  std::jthread colleague([&](const std::stop_token& stop) {
    for (; !stop.stop_requested(); ++added) addNow();
  });
  while (added == 0) std::this_thread::yield();
  std::vector<int32_t> recovered;
  EXPECT_TRUE(owner->recoverRecords(&recovered));
  colleague.request_stop();
  colleague.join();
  EXPECT_EQ(recovered, deleted);
  catalog.collection->close();
}

}  // namespace
