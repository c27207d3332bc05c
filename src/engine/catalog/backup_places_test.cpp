#include <filesystem>

#include "engine/catalog/catalog_test_support.h"
#include "interfaces/database/broken_off_file.h"
#include "tests/support/silent_progress.h"

namespace catalog_test {
namespace {

namespace fs = std::filesystem;

/// People put a link where the program looks for a backup, and the file on another disk.
TEST(BackupPlaces, ABackupGoesWhereALinkLeads) {
  const TestCatalog catalog;
  const std::string link = catalog.folder() / "Backup.kcf";
  const fs::path disk = catalog.folder() / "disk";
  const std::string backup = disk / "Backup.kcf";
  fs::create_symlink(backup, link);  // The disk is not there.
  EXPECT_FAILS(catalog->backupTo(link, nullptr, nullptr), storage::Fault::kFileNotFound);

  fs::create_directory(disk);
  writeTestFile(backup, "an older one");
  catalog.addRecord(u"new");
  ASSERT_OK(catalog->backupTo(link, nullptr, nullptr));
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_EQ(dumpOf(openTestCatalog(backup)), dumpOf(catalog.get()));
}

TEST(BackupPlaces, AFileThatAppearsMeanwhileStays) {
  const TestCatalog catalog;
  const std::string target = catalog.folder() / "Backup.kcf";
  const auto progress = makeObject<SilentProgress>([&] {
    writeTestFile(target, "of somebody else");
    return false;
  });
  EXPECT_FAILS(catalog->backupTo(target, nullptr, progress), storage::Fault::kFileInUse);
  EXPECT_TRUE(readTestFile(target) == "of somebody else");
  EXPECT_FALSE(fs::exists(target + "-incomplete"));
}

TEST(BackupPlaces, AnOpenCatalogTellsOfABackupThatIsCopiedOverIt) {
  const auto isOverwritten = [](IDatabase* open) {
    bool overwritten = false;
    EXPECT_OK(queryInterface<IBrokenOffFile>(open)->isOverwritten(&overwritten));
    return overwritten;
  };
  const TestCatalog catalog;
  const std::string backup = catalog.folder() / "Backup.kcf";
  ASSERT_OK(catalog->backupTo(backup, nullptr, nullptr));
  EXPECT_FALSE(isOverwritten(catalog.get()));
  catalog.addRecord(u"new");
  ASSERT_OK(catalog.as<IQorDB>()->commitForShutdown());
  EXPECT_FALSE(isOverwritten(catalog.get()));
  const std::string content = readTestFile(backup);
  writeTestFile(catalog.path(), content);
  EXPECT_TRUE(isOverwritten(catalog.get()));

  // The copying had stopped for a while.
  const std::string copy = catalog.folder() / "Copy.kcf";
  writeTestFile(copy, content.substr(0, content.size() / 2));
  const auto half = openTestCatalog(copy);
  ASSERT_TRUE(isDamaged(half));
  EXPECT_FALSE(isOverwritten(half));
  writeTestFile(copy, content);
  EXPECT_TRUE(isOverwritten(half));
}

}  // namespace
}  // namespace catalog_test
