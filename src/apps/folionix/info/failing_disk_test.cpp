// What a window shows and keeps while its catalog's disk fails.
#include "tests/support/failing_disk.h"

#include <gmock/gmock.h>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/shell/broken_off_catalogs.h"
#include "model/catalog/catalog.h"
#include "model/files/collection_file.h"
#include "services/databases/unsaved_changes.h"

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

TEST(WindowOnAFailingDisk, GoesOnWithACatalogWhoseChangeWasBrokenOff) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::string path = folder / "Test.kcf";
  const std::string other = folder / "Other.kcf";
  for (const std::string& file : {path, other}) {
    records_testing::OpenCatalog catalog(file);
    for (const char* name : {"a", "b", "c"}) catalog.add(name);
    catalog.collection->close();
  }
  InfoDesk desk({other, path});
  CInfoContents& contents = desk.contents();
  const auto database = [&] { return shell::databaseOf(desk.window->GetCatalogAt(1)); };
  const auto write = [&](const char16_t* note) {
    CInterfacePtr<IAssetTag> tag;
    return SUCCEEDED(desk.window->GetCatalogAt(1)->peekICatalog()->newAssetTag(tag.out())) &&
           SUCCEEDED(tag.as<IAssetInformation>()->setString(kRecordName, note)) && SUCCEEDED(tag->saveRecord());
  };
  const std::string best = folder / "Best.kfe";
  CCollectionSpec spec;
  CRefPtr<CMultiCatalogCollection> collection;
  const auto two = contents.GetCollectionData().GetRecordsAt(2, 2);
  require(desk.window->GetCollection()->showRecords(two) && desk.window->SaveCollectionAs(best) &&
          desk.window->GetCurrentRecordView()->FindRecords() &&
          CCollectionFileMCC::LoadUnicode(best, &spec, collection.out(), nullptr));
  auto* const saved = new CCollectionWindow(&desk.application);
  saved->SetCollectionFile(best);
  require(saved->OpenCollection(collection, &spec));
  const auto shownInBest = [&] { return saved->GetFirstRecordView()->GetCollectionData()->CountRecords(); };
  desk.window->BringToFront();
  desk.show({4});
  desk.window->GetPlatformWindow()->activateWindow();
  settleEvents();
  contents.FocusRow(*contents.FindRow(kCaption));
  typeText(u"typed");
  desk.handleEvents();
  ASSERT_TRUE(contents.IsModified());
  for (int attempt = 0; attempt < 100 && !duIsBrokenOff(database()); ++attempt) {
    const ErrorSilencer mayFail;
    const FailingDisk disk(path, FailingDisk::Fails::kReading, 2);
    write(u"lost");
    EXPECT_TRUE(shell::reopenBrokenOffCatalogs({desk.window, saved}).empty());
  }
  ASSERT_TRUE(duIsBrokenOff(database()));
  EXPECT_FALSE(write(u"lost"));
  uerIgnoreError();
  {
    const FailingDisk failsAgain(path, FailingDisk::Fails::kReading, 2);
    EXPECT_TRUE(shell::reopenBrokenOffCatalogs({desk.window, saved}).empty());
    EXPECT_GT(failsAgain.calls(), 1);
    desk.handleEvents();
    EXPECT_TRUE(desk.window->IsCutOff() && saved->IsCutOff());
  }

  EXPECT_THAT(shell::reopenBrokenOffCatalogs({desk.window, saved}), testing::ElementsAre(path));
  EXPECT_FALSE(duIsBrokenOff(database()));
  desk.handleEvents();
  EXPECT_EQ(desk.window->CountCatalogs(), 2);
  EXPECT_EQ(shownInBest(), 2);
  EXPECT_EQ(CInfoView::SelectionOf(*desk.window, LayoutKind::kRecords), contents.GetShownItems().ids());
  EXPECT_TRUE(contents.IsModified() && contents.SaveChanges());
  EXPECT_TRUE(write(u"new"));
  desk.handleEvents();
  EXPECT_TRUE(saved->ShowSavedRecords()) << pendingErrorCode();
  EXPECT_EQ(shownInBest(), 2);
  EXPECT_GE(contents.GetCollectionData().CountRecords(), 7);
}

}  // namespace
