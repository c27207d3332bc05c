// Files that are there but can't be asked for, as when a network folder fails for a moment.
#include <gtest/gtest.h>

#include <cerrno>
#include <filesystem>

#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "platform/system/settings_store.h"
#include "tests/support/temp_folder.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

/// While it lives, no question about the file is answered: its folder is a link to itself.
class Unanswered {
 public:
  explicit Unanswered(fs::path folder) : folder_(std::move(folder)), away_(folder_.native() + "-away") {
    fs::rename(folder_, away_);
    fs::create_symlink(folder_, folder_);
  }
  ~Unanswered() {
    fs::remove(folder_);
    fs::rename(away_, folder_);
  }

 private:
  const fs::path folder_;
  const fs::path away_;
};

TEST(Unanswered, AFileIsNotTakenForMissing) {
  const TempFolder folder;
  const std::string file = folder.write("a/file", "old");
  const std::string link = folder / "link";
  fs::create_symlink(folder / "unmounted/disk", link);

  EXPECT_TRUE(isMissing(folder / "a/other") && isMissing(file + "/below") && isMissing(folder / std::string(300, 'x')));
  EXPECT_TRUE(isMissing(link));
  EXPECT_TRUE(!isMissing(link, Links::kKeep) && errno == EEXIST);
  const Unanswered unanswered(folder / "a");
  EXPECT_FALSE(exists(file));
  EXPECT_TRUE(!isMissing(file) && errno == ELOOP);
}

TEST(Unanswered, NothingTakesThePlaceOfALinkToADiskThatIsAway) {
  const TempFolder folder;
  const std::string link = folder / "link";
  fs::create_symlink(folder / "disk/file", link);
  const std::string source = folder.write("source", "new");
  EXPECT_TRUE(!replaceFile(link, "new") && errno == ENOENT);
  EXPECT_FALSE(copyFile(source, link, Existing::kReplace));
  EXPECT_TRUE(fs::is_symlink(link));

  folder.write("disk/file", "old");
  EXPECT_TRUE(replaceFile(link, "new"));
  EXPECT_EQ(folder.read("disk/file"), "new");
  EXPECT_TRUE(fs::is_symlink(link));
}

TEST(Unanswered, SettingsStayAsTheyWere) {
  const TempFolder folder;
  SettingsStore store(folder / "config/settings");
  ASSERT_TRUE(store.set("key", "name", Setting::ofInteger(7)));
  SettingsStore late(folder / "config/settings");
  {
    const Unanswered unanswered(folder / "config");
    EXPECT_EQ(store.get("key", "name"), Setting::ofInteger(7)) << "What was read last holds.";
    EXPECT_FALSE(late.subtree("key") || late.values("key"));
    EXPECT_FALSE(store.set("key", "name", Setting()) || late.set("key", "name", Setting()));
  }
  EXPECT_EQ(late.get("key", "name"), Setting::ofInteger(7));
}

}  // namespace
}  // namespace platform
