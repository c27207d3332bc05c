// A server that starts before its disks can be read. People find everything once they can.
#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "base/util/scope_guard.h"
#include "tests/served/server_fixture.h"
#include "tests/support/results.h"
#include "tests/support/unreadable_file.h"

namespace {

using namespace std::chrono_literals;

class LateDisk : public ServerFixture {
 protected:
  LateDisk() {
    configure("WaitOnShutdown", "2");
    copies("files", 2);
    makeCatalog("Trip", "files");
  }

  Words administer(Words words, const std::string& input = {}) const {
    words.insert(words.begin(), {CATALOG_SERVER, "--folder", serverFolder_, "--port", port()});
    Program program(words, std::string(kPassword) + '\n' + input);
    Words lines = program.lines();
    program.waitForEnd();
    return lines;
  }

  void startWithAnn() {
    ASSERT_NO_FATAL_FAILURE(start());
    EXPECT_THAT(administer({"--user", "ann", "Viewers"}, "pw\n"), testing::IsEmpty());
    setenv("CATALOG_USER", "ann", 1);
    setenv("CATALOG_PASSWORD", "pw", 1);
  }

  bool annSeesTheCatalog() const {
    Program driver({CATALOG_DRIVER, "list", served("Trip")});
    const size_t records = driver.lines().size();
    return driver.waitForEnd() == 0 && records == 2;
  }
  bool annSoonSeesTheCatalog() const {
    const auto limit = std::chrono::steady_clock::now() + 90s;
    while (!annSeesTheCatalog()) {
      if (std::chrono::steady_clock::now() > limit) return false;
      std::this_thread::sleep_for(200ms);
    }
    return true;
  }
};

TEST_F(LateDisk, OpensUsersAndCatalogsOnceTheirFilesCanBeRead) {
  ASSERT_NO_FATAL_FAILURE(startWithAnn());
  ASSERT_TRUE(annSeesTheCatalog());
  stop();
  {
    const UnreadableFile users(file("Users"));
    const UnreadableFile catalog(file("Trip"));
    ASSERT_NO_FATAL_FAILURE(start());
    EXPECT_FALSE(annSeesTheCatalog());
  }
  EXPECT_TRUE(annSoonSeesTheCatalog());
  stop();
}

TEST_F(LateDisk, MakesNoNewUsersWhileTheFolderOfTheCatalogsIsOnADiskThatIsAway) {
  const std::string catalogs = serverFolder_ + "/catalogs";
  const std::filesystem::path disk = "/dev/shm/late-disk-" + port();
  const ScopeGuard clear([&] { std::filesystem::remove_all(disk); });
  if (!std::filesystem::create_directory(disk)) GTEST_SKIP() << "There is no other disk.";
  ASSERT_NO_FATAL_FAILURE(startWithAnn());
  stop();
  std::filesystem::copy(catalogs, disk / "catalogs", std::filesystem::copy_options::recursive);
  std::filesystem::remove_all(catalogs);
  std::filesystem::create_directory(catalogs);

  ASSERT_NO_FATAL_FAILURE(start());
  EXPECT_TRUE(std::filesystem::is_empty(catalogs));
  std::filesystem::remove(catalogs);
  std::filesystem::create_directory_symlink(disk / "catalogs", catalogs);
  EXPECT_TRUE(annSoonSeesTheCatalog());
  stop();
}

}  // namespace
