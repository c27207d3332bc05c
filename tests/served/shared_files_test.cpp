// A file that a served catalog shows, and one of somebody's own in another window.
#include <filesystem>

#include "base/error/error_state.h"
#include "base/util/scope_guard.h"
#include "interfaces/assets/asset.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "model/session/app_env.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/selection_texts.h"
#include "tests/served/server_with_users.h"

namespace {

using records_testing::OpenCatalog;

class SharedFiles : public ServerWithUsers, public records_testing::StartedModel {
 protected:
  /// On the server's first catalog.
  static CRefPtr<CMultiCatalogCollection> openWindow(CServer* server) {
    CRefPtr<CMultiCatalogCollection> collection;
    int32_t id = 0;
    records_testing::require(server->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr) &&
                             server->newMultiCatalogCollection(collection.out()));
    CListOf<int32_t> ids;
    ids.append(id);
    records_testing::require(collection->addRemoteDatabases(ids));
    return collection;
  }
};

CRefPtr<CMultiCatalogCollection>& otherWindow() {
  static CRefPtr<CMultiCatalogCollection> collection;
  return collection;
}

TEST_F(SharedFiles, StayForTheServedCatalogOfAnotherWindow) {
  folder_.write("plans/team.txt", "everybody's");
  folder_.write("own.txt", "mine");
  makeCatalog("Team", "plans");
  ASSERT_NO_FATAL_FAILURE(start());
  const auto viewer = addUser("bob", "Viewers");
  const auto server = logOn();
  otherWindow() = openWindow(viewer);
  const ErrorKeeper keeper;
  const ScopeGuard close([] {
    setOpenCollectionsSource(nullptr);
    otherWindow() = nullptr;
  });
  setOpenCollectionsSource([] { return std::vector{otherWindow()}; });

  OpenCatalog own(folder_ / "Own.kcf");
  CAppEnv* env = nullptr;
  CPictaraSession* const session = CPictara::peekLocalPictaraSession();
  ASSERT_TRUE(session->getDefaultAppEnvByICatalog(own.catalog, &env));
  const auto addFile = [&](const std::string& name) {
    return own.add(name, [&](IAssetTag* tag) {
      CInterfacePtr<IAssetAccess> file;
      CInterfacePtr<IAsset> asset;
      ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(folder_ / name, file.out()));
      ASSERT_OK(env->assetStoreMgr->NewAsset(asset.out()));
      ASSERT_OK(asset->SetFromAssetAccess(file));
      ASSERT_OK(tag->setAsset(asset));
    });
  };
  const auto run = [&](int32_t record, const std::function<void(CSelectionHelper&)>& command,
                       IAssetAccess* folder = nullptr) {
    const std::vector<int32_t> ids{record};
    CSelectionHelper helper(session, env, own.catalog, own.collection->peekIAssetTagCollection(),
                            own.collection->peekICategories(), &ids, folder, false);
    command(helper);
    return SavedError::take().code();
  };
  const auto deleteFile = [&](int32_t record) {
    return run(record, [](CSelectionHelper& helper) { helper.DeleteSelectedAssetTagsAndAssets(); });
  };
  CInterfacePtr<IAssetAccess> moved;
  folder_.write("moved/keep", "");
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(folder_ / "moved", moved.out()));
  const int32_t shared = addFile("plans/team.txt");
  const auto move = [](CSelectionHelper& helper) { helper.MoveSelectedAssets(false, nullptr); };
  EXPECT_EQ(run(shared, move, moved), static_cast<int32_t>(SelectionError::kMustStayForOthers));
  EXPECT_TRUE(std::filesystem::exists(folder_ / "plans/team.txt"));
  otherWindow() = openWindow(server);
  EXPECT_EQ(run(shared, move, moved), 0);
  EXPECT_EQ(deleteFile(shared), static_cast<int32_t>(SelectionError::kAssetOfOtherRecord));
  EXPECT_TRUE(std::filesystem::exists(folder_ / "moved/team.txt"));

  EXPECT_EQ(deleteFile(addFile("own.txt")), 0);
  EXPECT_FALSE(std::filesystem::exists(folder_ / "own.txt"));

  // Two windows on one catalog show the same record.
  CRefPtr<CMultiCatalogCollection> window = openWindow(server);
  std::vector<tRecordRec> records;
  ASSERT_TRUE(window->findAll() && window->getFoundRecords(&records));
  CSelectionHelper helper(window, nullptr, false, nullptr);
  helper.SetExternalWorkingList(records);
  EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(SavedError::take().code(), 0);
  EXPECT_FALSE(std::filesystem::exists(folder_ / "moved/team.txt"));
  setOpenCollectionsSource(nullptr);
  otherWindow() = nullptr;
  window = nullptr;
  for (const auto& each : {server, viewer}) each->reset();
  stop();
}

}  // namespace
