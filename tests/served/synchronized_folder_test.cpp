// A folder category of a served catalog, which the program of one user keeps in step with its folder.
#include "apps/folionix/categories/auto_sync.h"
#include "apps/folionix/find/search_scope.h"
#include "apps/folionix/shell/collection_window.h"
#include "tests/served/served_collection.h"
#include "tests/support/gui.h"
#include "tests/support/results.h"

using records_testing::require;

namespace {

// The next start is set to this value and the check is made at kStart + 1, just past it, so that
// the folder is due.
constexpr uint32_t kStart = 1'000'000;
constexpr int32_t kHour = 3'600'000;

// The constructor makes the catalog "Trip" from a folder with one picture and starts the server.
// The window is opened by each test itself, so that a test can first change the catalog from
// outside.
class SynchronizedFolder : public ServedCollection {
 protected:
  SynchronizedFolder() {
    copies("photos", 1);
    makeCatalog("Trip", "photos");
    start();
  }
  void openWindow() {
    const auto collection = connect(address_, &server);
    window = new CCollectionWindow(&program.application);
    require(window->OpenCollection(collection, nullptr));
    program.handleEvents();
  }
  // The order counts: the window closes first, the pending events let it finish, and only then do
  // the connection and the server go. A test that is skipped before openWindow() has neither
  // window nor connection, hence the two checks.
  ~SynchronizedFolder() override {
    if (window) window->DoClose();
    program.handleEvents();
    if (server) server->reset();
    stop();
  }

  // Declared before the program, so that it is started earlier and goes after it.
  const records_testing::StartedModel model;
  TestProgram program;
  CRefPtr<CServer> server;
  CCollectionWindow* window = nullptr;
};

TEST_F(SynchronizedFolder, TakesInNewFilesForWhomSwitchedItOn) {
  openWindow();
  using namespace category_field_uid;
  const auto categories = finding::membersOf(window->GetCollection()).front().categories;
  int32_t folder = 0;
  int32_t count = 1;
  ASSERT_OK(categories->findCategoriesByName(category_match::kEquals, "photos", &folder, &count));
  ASSERT_EQ(count, 1);
  ASSERT_OK(categories->setDateValue(folder, kAutoSyncNextStart, kStart));
  ASSERT_OK(categories->setLongValue(folder, kAutoSyncPeriod, kHour));
  ASSERT_OK(categories->setBoolValue(folder, kAutoSyncOn, true));

  // The list at the end has three lines, not four, so the picture from the constructor counts
  // among these three.
  copies("photos", 3);
  ASSERT_TRUE(program.runUntil([&] {
    // The check is repeated until cataloging has begun. Without this first wait the second one
    // could end at once, before any work had started.
    window->GetAutoSync()->AutoSyncCheckAll(kStart + 1);
    return window->IsCataloging();
  }));
  ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  EXPECT_EQ(run({"list", served("Trip")}).size(), 3u);
}

TEST_F(SynchronizedFolder, TakesNoFilesOfAnotherComputer) {
  folder_.write("home/private.txt", "text");
  copies("colleague", 2);
  // The colleague's folder gets an old date, so it differs from "home" on this computer, which has
  // only just been written.
  runTool({"touch", "-d", "2020-01-02 10:00", folder_ / "colleague"});
  const std::string id = folder_.write("id", "another computer");
  // Unshare gives the tool a mount namespace of its own, so the mounts vanish with it. The word
  // after the script is $0; the id file is $1, the colleague's folder $2, "home" $3, the tool $4
  // and the catalog $5. The tool thus sees another machine id, and under the path of "home" it
  // finds the colleague's files.
  Program adding({"/usr/bin/unshare", "-rm", "sh", "-c",
                  "mount --bind \"$1\" /etc/machine-id && mount --bind \"$2\" \"$3\" && exec \"$4\" add \"$5\" \"$3\"",
                  "sh", id, folder_ / "colleague", folder_ / "home", CATALOG_DRIVER, served("Trip")});
  const Words added = adding.lines();
  // Where user namespaces or mounts are forbidden the shell ends with an error, which says nothing
  // about synchronizing.
  if (adding.waitForEnd() != 0) GTEST_SKIP() << "may not mount";
  ASSERT_EQ(added.size(), 2u);

  openWindow();
  const auto trip = finding::membersOf(window->GetCollection()).front();
  int32_t home = 0;
  int32_t count = 1;
  ASSERT_OK(trip.categories->findCategoriesByName(category_match::kEquals, "home", &home, &count));
  ASSERT_EQ(count, 1);
  const ErrorKeeper unseen;
  EXPECT_FALSE(window->GetAutoSync()->AutoSyncRunCategory({home, trip.catalogID}));
  ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  // One picture of "Trip" and the colleague's two files. A fourth line would be private.txt, which
  // lies under the same path on this computer.
  EXPECT_EQ(run({"list", served("Trip")}).size(), 3u);
}

}  // namespace
