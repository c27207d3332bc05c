// What a window shows and keeps while its catalog's disk fails.
#include "tests/support/failing_disk.h"
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_test_support.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;

TEST(WindowOnAFailingDisk, KeepsItsRecordsAndShowsNothingThatItHasNotRead) {
  constexpr int32_t kLast = 199;
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::string path = folder / "Test.kcf";
  {
    records_testing::OpenCatalog catalog(path);
    const CXString caption(std::u16string(5000, u'x'));
    for (int32_t number = 0; number <= kLast; ++number) {
      catalog.add("a", [&](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setString(kCaption, caption); });
    }
    catalog.collection->close();
  }
  InfoDesk desk({path});
  CInfoContents& contents = desk.contents();
  const CCollectionData& data = contents.GetCollectionData();
  {
    const FailingDisk disk(path);
    desk.select({kLast});
    ASSERT_TRUE(desk.runUntil([&] { return contents.GetShownItems().size() == 1 && !contents.IsLoading(); }));
    EXPECT_TRUE(contents.GetRows().empty());
    EXPECT_GT(disk.calls(), 0);
  }
  EXPECT_EQ(data.CountRecords(), kLast + 1);
  EXPECT_TRUE(desk.runUntil([&] { return !contents.GetRows().empty(); }));
  EXPECT_TRUE(contents.FindRow(kCaption)->HasValue());
}

}  // namespace
