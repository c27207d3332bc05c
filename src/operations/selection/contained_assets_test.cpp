// Assets inside a file, in commands on the selected records.
#include <filesystem>

#include "cataloging/run/cataloger.h"
#include "cataloging/run/sub_asset_links.h"
#include "operations/operations_error.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/relocated_files.h"
#include "operations/selection/selection_test_support.h"
#include "platform/system/file_system.h"
#include "tests/support/program_with_user.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace selection_testing;

class ContainedAssetsTest : public SelectionTest {
 protected:
  ContainedAssetsTest() {
    std::filesystem::create_directory(files / "old");
    for (const char* name : {"a.txt", "b.txt"}) files.write(name, std::string("text of ") + name);
    runTool({"zip", "-q", "-j", files / "old/z.cbz", files / "a.txt", files / "b.txt"});
    CInterfacePtr<IAssetAccessCollection> assets;
    require(duGetIAssetAccessCollection(file(files / "old/z.cbz"), assets.out()));
    const auto hear = [](IAssetTagCollection*, assetProcessingMethod method, IAssetAccess*, int32_t id, int32_t,
                         int32_t, void* data) {
      if (method == kAssetAdded) static_cast<std::vector<int32_t>*>(data)->push_back(id);
    };
    require(CCataloger(env, first.catalog, first.collection->peekICategories())
                .CatalogAssets(nullptr, assets, {}, 0, hear, &ids, CCataloger::kNoCategory, false, nullptr));
    require(ids.size() == 3);
  }

  CSelectionHelper on(int32_t id) {
    chosen_ = {id};
    return {session, env,      first.catalog,       first.collection->peekIAssetTagCollection(),
            nullptr, &chosen_, file(target.path()), false};
  }

  /// Of the archive and its members.
  std::vector<int32_t> ids;

 private:
  std::vector<int32_t> chosen_;
};

TEST_F(ContainedAssetsTest, AreCopiedWithTheirFile) {
  ASSERT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  EXPECT_EQ(platform::listFolder(target.path()), std::vector<std::string>{"z.cbz"});
  ASSERT_TRUE(on(ids[1]).CopySelectedAssets(false, nullptr));
  EXPECT_EQ(target.read("a.txt"), "text of a.txt");
}

TEST_F(ContainedAssetsTest, AreDeletedWithTheirFile) {
  EXPECT_TRUE(onAll().DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_TRUE(total() == 0 && !platform::exists(files / "old/z.cbz"));
}

/// Its members then stay where they are.
TEST_F(ContainedAssetsTest, StayWithAFileThatCannotGo) {
  require(platform::setFileTimes(files / "old/z.cbz", platform::Timestamp{1'000'000'000}, {}));
  onAll().DeleteSelectedAssetTagsAndAssets();
  EXPECT_TRUE(isPendingError(SelectionError::kChangedSinceCataloged));
  uerResetError_func();
  EXPECT_TRUE(total() == 3 && platform::exists(files / "old/z.cbz"));
}

TEST_F(ContainedAssetsTest, AreLocatedByTheirFile) {
  std::filesystem::rename(files / "old", files / "new");
  const SelectedRecord one = recordOf(first, ids[1]);
  const AssetPtr found = assetInFile(one, file(files / "new/z.cbz"));
  ASSERT_TRUE(found);
  EXPECT_FALSE(assetInFile(one, file(files / "a.txt")));

  RelocatedFiles relocated;
  relocated.add(one, found);
  ASSERT_TRUE(CCataloger(env, first.catalog, one.categories).UpdateAssetRef(one.tag, found, false));
  EXPECT_EQ(localFilePath(containerOf(cataloging::accessOf(env, recordOf(first, ids[1]).tag))),
            CXString(files / "new/z.cbz"));
  const AssetPtr other = relocated.find(recordOf(first, ids[2]));
  ASSERT_TRUE(other);
  CXString name;
  other->GetName(&name);
  EXPECT_EQ(name, u"b.txt");
  EXPECT_TRUE(relocated.find(recordOf(first, ids[0])));

  const cataloging::SubAssetLinks links(env, [&](int32_t id) { return recordOf(first, id).tag; });
  EXPECT_EQ(links.recordsBelow(recordOf(first, ids[0]).tag).size(), 2u) << "still its contents";
}

/// A question may stay open for long.
TEST_F(ContainedAssetsTest, StayWithAFileThatIsSavedDuringTheQuestion) {
  const ProgramWithUser program;
  const WhenDialogShows user([&](CUI_Dialog& shown) {
    files.write("old/z.cbz", "the work of a colleague");
    clickItem(shown, 2);
  });
  on(ids[0]).DeleteSelectedAssetTagsAndAssets();
  EXPECT_TRUE(isPendingError(SelectionError::kChangedSinceCataloged));
  EXPECT_EQ(files.read("old/z.cbz"), "the work of a colleague");
}

TEST_F(ContainedAssetsTest, StayWithAFileWhoseRecordIsProtectedDuringTheQuestion) {
  const ProgramWithUser program;
  const WhenDialogShows user([&](CUI_Dialog& shown) {
    const auto record = stored(first, ids[0]);
    record->setBool(uid::kDontDelete, true);
    EXPECT_OK(record.as<IAssetTag>()->saveRecord());
    clickItem(shown, 2);
  });
  on(ids[0]).DeleteSelectedAssetTagsAndAssets();
  EXPECT_TRUE(isPendingError(DataError::kRecordProtected));
  EXPECT_TRUE(total() == 3 && platform::exists(files / "old/z.cbz"));
}

TEST_F(ContainedAssetsTest, AreAskedAbout) {
  const ProgramWithUser program;
  int32_t questions = 0;
  const auto answering = [&](const std::function<void(CUI_Dialog&)>& answer, const std::function<bool()>& command) {
    const WhenDialogShows user([&](CUI_Dialog& shown) {
      ++questions;
      answer(shown);
    });
    return command();
  };
  const auto hastily = [](CUI_Dialog&) { pressKey("Return"); };
  const auto withNo = [](CUI_Dialog& shown) { clickItem(shown, 2); };
  EXPECT_TRUE(answering(hastily, [&] { return on(ids[1]).MoveSelectedAssets(false, nullptr); }));
  EXPECT_TRUE(platform::listFolder(target.path())->empty());

  const auto deleteArchive = [&] { return on(ids[0]).DeleteSelectedAssetTagsAndAssets(); };
  EXPECT_TRUE(answering(hastily, deleteArchive));
  require(SUCCEEDED(records()->findAllRecords()));
  EXPECT_TRUE(total() == 3 && platform::exists(files / "old/z.cbz"));
  EXPECT_TRUE(answering(withNo, deleteArchive));
  require(SUCCEEDED(records()->findAllRecords()));
  EXPECT_TRUE(total() == 2 && !platform::exists(files / "old/z.cbz"));
  EXPECT_EQ(questions, 3);
}

}  // namespace
