// A file that a served catalog shows, and one of somebody's own in another window.
#include <filesystem>
#include <thread>

#include "base/error/error_state.h"
#include "interfaces/assets/asset.h"
#include "interfaces/network/request_count.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "model/session/app_env.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/selection_texts.h"
#include "tests/served/server_with_users.h"

namespace {

using records_testing::OpenCatalog;

// Checks when files may be moved or deleted from a user's own catalog while another window shows a
// served catalog with the same files. The other window is held here, in a static that the
// collection source can reach without capturing the test. A test starts the server, puts a window
// in this holder, opens its own catalog, adds files to it and runs commands through
// CSelectionHelper. The outcome is read from the error code and from what is left on disk.
CRefPtr<CMultiCatalogCollection>& otherWindow() {
  static CRefPtr<CMultiCatalogCollection> collection;
  return collection;
}

class SharedFiles : public ServerWithUsers, public records_testing::StartedModel {
 protected:
  SharedFiles() {
    // The holder is read anew at each call, so a test changes the other window simply by assigning
    // to otherWindow().
    setOpenCollectionsSource([] { return std::vector{otherWindow()}; });
  }
  // The static outlives the test, so a collection left in it would reach into the next one. This
  // also covers tests that stop early at a failed ASSERT.
  ~SharedFiles() override { closeOtherWindow(); }

  static void closeOtherWindow() {
    setOpenCollectionsSource(nullptr);
    otherWindow() = nullptr;
  }

  /// On the server's first catalog.
  static CRefPtr<CMultiCatalogCollection> openWindow(CServer* server) {
    // Takes the catalog at index 0, so the server must list at least one that this user can see.
    // What the window may do depends on the user that the server was logged on with.
    CRefPtr<CMultiCatalogCollection> collection;
    int32_t id = 0;
    records_testing::require(server->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr) &&
                             server->newMultiCatalogCollection(collection.out()));
    CListOf<int32_t> ids;
    ids.append(id);
    records_testing::require(collection->addRemoteDatabases(ids));
    return collection;
  }

  CInterfacePtr<IAssetAccess> access(const std::string& name) const {
    CInterfacePtr<IAssetAccess> file;
    records_testing::require(SUCCEEDED(env_->assetStoreMgr->CreateFileAssetAccess(folder_ / name, file.out())));
    return file;
  }

  /// To the catalog of the user's own.
  int32_t addFile(const std::string& name) {
    // The file stays where it is and the new record refers to it. An ASSERT that fails in here
    // leaves the lambda only, not addFile().
    return own_->add(name, [&](IAssetTag* tag) {
      CInterfacePtr<IAsset> asset;
      ASSERT_OK(env_->assetStoreMgr->NewAsset(asset.out()));
      ASSERT_OK(asset->SetFromAssetAccess(access(name)));
      ASSERT_OK(tag->setAsset(asset));
    });
  }

  void openOwnCatalog() {
    // Must come before addFile() and run(), which use own_ and env_ without a check.
    own_.emplace(folder_ / "Own.kcf");
    records_testing::require(session_->getDefaultAppEnvByICatalog(own_->catalog, &env_));
  }

  /// Answers the first error.
  int32_t run(const std::vector<int32_t>& records, const std::function<void(CSelectionHelper&)>& command,
              IAssetAccess* folder = nullptr) {
    CSelectionHelper helper(session_, env_, own_->catalog, own_->collection->peekIAssetTagCollection(),
                            own_->collection->peekICategories(), &records, folder, false);
    command(helper);
    // The command's own result is ignored; the saved error tells the outcome, with 0 for none.
    return SavedError::take().code();
  }
  int32_t deleteFiles(const std::vector<int32_t>& records) {
    return run(records, [](CSelectionHelper& helper) { helper.DeleteSelectedAssetTagsAndAssets(); });
  }
  // The target folder must exist, which is why the tests first write "moved/keep". The access made
  // for it is a temporary that lives until run() has returned.
  int32_t moveFiles(const std::vector<int32_t>& records, const std::string& folder) {
    return run(
        records, [](CSelectionHelper& helper) { helper.MoveSelectedAssets(false, nullptr); }, access(folder));
  }
  bool exists(const std::string& name) const { return std::filesystem::exists(folder_ / name); }

  const ErrorKeeper keeper_;
  // Base classes are constructed before members, so the model is started by the time the session
  // is asked for.
  CPictaraSession* const session_ = CPictara::peekLocalPictaraSession();
  CAppEnv* env_ = nullptr;
  // Declared last, so the catalog is closed before the other members and the model go.
  std::optional<OpenCatalog> own_;
};

TEST_F(SharedFiles, StayForTheServedCatalogOfAnotherWindow) {
  folder_.write("plans/team.txt", "everybody's");
  folder_.write("own.txt", "mine");
  folder_.write("moved/keep", "");
  makeCatalog("Team", "plans");
  ASSERT_NO_FATAL_FAILURE(start());
  const auto viewer = addUser("bob", "Viewers");
  const auto server = logOn();
  // The other window first belongs to a viewer. The move is refused and the file stays in place.
  otherWindow() = openWindow(viewer);
  openOwnCatalog();
  const int32_t shared = addFile("plans/team.txt");
  EXPECT_EQ(moveFiles({shared}, "moved"), static_cast<int32_t>(SelectionError::kMustStayForOthers));
  EXPECT_TRUE(exists("plans/team.txt"));
  // With the administrator's window the same move succeeds. Deleting is still refused, because a
  // record of the served catalog uses the file too.
  otherWindow() = openWindow(server);
  EXPECT_EQ(moveFiles({shared}, "moved"), 0);
  EXPECT_EQ(deleteFiles({shared}), static_cast<int32_t>(SelectionError::kAssetOfOtherRecord));
  EXPECT_TRUE(exists("moved/team.txt"));

  // The same window is still open, but the served catalog has no record of this file, so it can be
  // deleted.
  EXPECT_EQ(deleteFiles({addFile("own.txt")}), 0);
  EXPECT_FALSE(exists("own.txt"));

  // Two windows on one catalog show the same record.
  CRefPtr<CMultiCatalogCollection> window = openWindow(server);
  std::vector<tRecordRec> records;
  ASSERT_TRUE(window->findAll() && window->getFoundRecords(&records));
  // This time the command runs on the served catalog itself. The other window shows the very
  // record being deleted, which must not count as another record's use. That the file in its new
  // folder disappears shows that the served record followed the earlier move.
  CSelectionHelper helper(window, nullptr, false, nullptr);
  helper.SetExternalWorkingList(records);
  EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(SavedError::take().code(), 0);
  EXPECT_FALSE(exists("moved/team.txt"));
  // The windows are let go before the connections are reset, and the server is stopped last.
  closeOtherWindow();
  window = nullptr;
  for (const auto& each : {server, viewer}) each->reset();
  stop();
}

TEST_F(SharedFiles, AreAskedForTogether) {
  constexpr int kFiles = 100;
  folder_.write("plans/team.txt", "everybody's");
  folder_.write("moved/keep", "");
  // What is written in the same second has the same state, and may be the same file.
  std::filesystem::last_write_time(folder_ / "plans/team.txt",
                                   std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
  makeCatalog("Team", "plans");
  ASSERT_NO_FATAL_FAILURE(start());
  const auto server = logOn();
  otherWindow() = openWindow(server);
  openOwnCatalog();
  std::vector<int32_t> records{addFile("plans/team.txt")};
  for (int index = 0; index < kFiles; ++index) {
    const std::string name = "own/" + std::to_string(index) + ".txt";
    folder_.write(name, "mine");
    records.push_back(addFile(name));
  }
  // Answers how many requests were sent while the command ran, as the difference between two
  // readings of the counter.
  const auto requestsOf = [&](const auto& command) {
    const auto counter = CPictara::g_pIConnectionManager.as<IRequestCount>();
    int64_t before = 0;
    int64_t after = 0;
    counter->getRequestCount(&before);
    command();
    counter->getRequestCount(&after);
    return after - before;
  };
  // There are 101 records, the shared file and 100 others. Two requests for each would make 202,
  // over the limit of 200, so the files can't be asked about one by one at that price.
  EXPECT_LT(requestsOf([&] { EXPECT_EQ(moveFiles(records, "moved"), 0); }), 2 * kFiles);
  EXPECT_TRUE(exists("moved/team.txt") && exists("moved/99.txt"));
  // Here even one request for each file, 101 in all, would fail the limit of 100. The error
  // concerns the shared file alone; the checks below show that the others are deleted all the
  // same.
  EXPECT_LT(
      requestsOf([&] { EXPECT_EQ(deleteFiles(records), static_cast<int32_t>(SelectionError::kAssetOfOtherRecord)); }),
      kFiles);
  EXPECT_TRUE(exists("moved/team.txt"));
  EXPECT_FALSE(exists("moved/99.txt"));
  closeOtherWindow();
  server->reset();
  stop();
}

TEST_F(SharedFiles, StayWhileAServerCannotTellWhetherItShowsThem) {
  folder_.write("plans/team.txt", "everybody's");
  folder_.write("own.txt", "mine");
  folder_.write("moved/keep", "");
  makeCatalog("Team", "plans");
  ASSERT_NO_FATAL_FAILURE(start());
  const auto server = logOn();
  otherWindow() = openWindow(server);
  openOwnCatalog();
  const std::vector<int32_t> records{addFile("plans/team.txt"), addFile("own.txt")};
  // A killed server can't say goodbye, so the loop waits until the client has noticed the cut.
  // Only then do the commands meet a connection known to be lost.
  server_->signal(SIGKILL);
  while (!server->wasCutOff()) std::this_thread::sleep_for(std::chrono::milliseconds(10));

  const auto silent = static_cast<int32_t>(SelectionError::kCatalogSilent);
  // Neither file is touched, not even own.txt, which the served catalog doesn't have: without an
  // answer from the server nobody can tell.
  EXPECT_EQ(moveFiles(records, "moved"), silent);
  EXPECT_EQ(deleteFiles(records), silent);
  EXPECT_TRUE(exists("plans/team.txt") && exists("own.txt"));
  closeOtherWindow();
  // With the other window closed there is no catalog left to ask, and the same deletion succeeds
  // although the server is still dead.
  EXPECT_EQ(deleteFiles(records), 0);
  EXPECT_FALSE(exists("plans/team.txt") || exists("own.txt"));
  // stop() is left out, as it expects the server to end with 0 and this one was killed.
  server->reset();
}

}  // namespace
