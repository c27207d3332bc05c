// Files are known again whatever way leads to them.
#include <gmock/gmock.h>

#include <filesystem>

#include "base/file/path.h"
#include "interfaces/values/id_list.h"
#include "operations/selection/asset_files.h"
#include "platform/system/file_system.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/central_folder.h"

namespace {

namespace fs = std::filesystem;
using namespace cataloging;
using namespace record_field_uid;

class KnownAgain : public CatalogingTest {
 protected:
  int32_t countRecords() const {
    int32_t count = -1;
    database_.table().as<IIDList>()->getCount(&count);
    return count;
  }
};

TEST_F(KnownAgain, ByAnotherPath) {
  const auto rename = [this](const char* from, const char* to) { fs::rename(files_ / from, files_ / to); };
  const struct {
    const char* how;
    const char* file;
    std::function<void()> change;
    const char* now;
  } cases[] = {
      {"a link to its new place", "Pics/Trip/1.txt",
       [&] {
         fs::create_directory(files_ / "big");
         rename("Pics/Trip", "big/Trip");
         fs::create_directory_symlink("../big/Trip", files_ / "Pics/Trip");
       },
       "big/Trip/1.txt"},
      {"accents apart", "M\u00FCller/2\u00E9.txt",
       [&] {
         rename("M\u00FCller/2\u00E9.txt", "M\u00FCller/2e\u0301.txt");
         rename("M\u00FCller", "Mu\u0308ller");
       },
       "Mu\u0308ller/2e\u0301.txt"},
      {"accents apart, and changed since", "B\u00E4r/1.txt",
       [&] {
         rename("B\u00E4r", "Ba\u0308r");
         files_.write("Ba\u0308r/1.txt", "the next version");
       },
       "Ba\u0308r/1.txt"},
      // Where case makes no difference, the former name goes on leading to the file.
      {"case", "IMG_3.TXT", [&] { fs::create_hard_link(files_ / "IMG_3.TXT", files_ / "img_3.txt"); }, "img_3.txt"},
  };
  int32_t count = 0;
  for (const auto& [how, file, change, now] : cases) {
    files_.write(file, how);
    const int32_t id = run(file).at(0).recordID;
    change();
    EXPECT_NE(run(now).at(0).method, kAssetAdded) << how;
    EXPECT_EQ(countRecords(), ++count) << how;
    EXPECT_TRUE(isSameAsset(accessOf(env_, record(id)), access(now))) << how;
  }
  // Both forms of a name can lie side by side.
  files_.write("M\u00FCller/2\u00E9.txt", "accents here");
  EXPECT_EQ(run("M\u00FCller/2\u00E9.txt").at(0).method, kAssetAdded);
}

/// Others reach it at another path, and with a coarser time.
TEST_F(KnownAgain, OverTheNetworkAndOnTheComputerThatSharesIt) {
  files_.write("scans/1.txt", "1");
  run("scans/1.txt");
  fs::rename(files_ / "scans", files_ / "share");
  fs::create_directory_symlink("share", files_ / "scans");
  auto time = platform::fileStatus(files_ / "share/1.txt").value().modified;
  time.nanoseconds ^= 1;
  platform::setFileTimes(files_ / "share/1.txt", time, std::nullopt);
  EXPECT_EQ(run("share/1.txt").at(0).method, kAssetIgnored);
  EXPECT_EQ(countRecords(), 1);
}

/// Programs replace equal files by hard links, to save room.
TEST_F(KnownAgain, InTheirOwnPlacesWhenTheyAreLinksToOneFile) {
  const std::string names[] = {"Ann/1.txt", "Bob/1.txt"};
  std::vector<int32_t> ids;
  for (const std::string& name : names) {
    files_.write(name, "a letter");
    fs::last_write_time(files_ / name, fs::file_time_type(std::chrono::seconds(0)));
    ids.push_back(run(name).at(0).recordID);
  }
  fs::remove(files_ / names[1]);
  fs::create_hard_link(files_ / names[0], files_ / names[1]);
  for (const std::string& last : names) {
    run(last);
    for (const int index : {0, 1}) {
      EXPECT_EQ(nativePath(*localFilePath(accessOf(env_, record(ids[index])))), files_ / names[index]) << last;
    }
  }
  fs::remove(files_ / names[0]);
  files_.write(names[0], "a longer letter");
  EXPECT_EQ(run(names[0]).at(0).recordID, ids[0]);
}

TEST_F(KnownAgain, InTheCentralFolderAtAnyDepth) {
  const char* const sorted[] = {"Pics/1.txt", "Pics/2019/Rome/Forum/1.txt"};
  for (const char* name : sorted) files_.write(name, name);
  fs::create_directory_symlink("Pics/2019", files_ / "link");
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "Pics"));

  EXPECT_EQ(run("link/Rome").size(), 1u);
  EXPECT_EQ(run("Pics").size(), 2u);
  EXPECT_EQ(countRecords(), 2);
  EXPECT_EQ(std::distance(fs::directory_iterator(files_ / "Pics"), {}), 2);
}

TEST_F(KnownAgain, UnlessAnotherScanOrMovieLiesWhereItLay) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));

  const auto replace = [this](const std::string& name, const char* content) {
    fs::remove(files_ / name);
    files_.write(name, content);
  };
  for (const std::string name : {"scan.jpg", "scan.pdf", "00000.mts"}) {
    files_.write("next/" + name, "second");
    files_.write(name, "first");
    const int32_t first = run(name).at(0).recordID;
    const std::string copy = nativePath(*localFilePath(accessOf(env_, record(first))));
    files_.write(name, "first, edited");
    EXPECT_EQ(run(name).at(0).recordID, first);
    EXPECT_EQ(platform::readFile(copy), "first, edited");
    const std::string former = std::string(copy).insert(copy.rfind('.'), " (former version)");
    EXPECT_EQ(platform::readFile(former), "first") << "which the next one may have been written over";
    replace(name, "first, edited");
    EXPECT_EQ(run(name).at(0).recordID, first) << "the same, copied there again";
    EXPECT_FALSE(fs::exists(std::string(former).insert(former.rfind(')'), " 2")));

    fs::rename(files_ / ("next/" + name), files_ / name);
    EXPECT_EQ(run(name).at(0).method, kAssetAdded) << "older than the copy";
    EXPECT_EQ(run(name).at(0).method, kAssetIgnored);
    EXPECT_EQ(platform::readFile(copy), "first, edited");
  }
  for (const char* content : {"of a camera", "without a clock"}) {
    replace("PICT0001.JPG", content);
    platform::setFileTimes(files_ / "PICT0001.JPG", platform::Timestamp{}, {});
    EXPECT_EQ(run("PICT0001.JPG").at(0).method, kAssetAdded) << content;
  }
  // The record of a copy that has gone still means that one.
  files_.write("2.jpg", "first");
  const int32_t first = run("2.jpg").at(0).recordID;
  fs::remove(files_ / "central/2.jpg");
  replace("2.jpg", "second");
  const Report second = run("2.jpg").at(0);
  EXPECT_EQ(second.method, kAssetAdded);
  EXPECT_EQ(accessOf(env_, record(first)), nullptr);
  EXPECT_NE(accessOf(env_, record(second.recordID)), nullptr);

  // Documents are replaced whenever they are saved, but this may also be the next one.
  files_.write("letter.txt", "first");
  const int32_t letter = run("letter.txt").at(0).recordID;
  replace("letter.txt", "edited");
  EXPECT_EQ(run("letter.txt").at(0).recordID, letter);
  EXPECT_EQ(platform::readFile(files_ / "central/letter.txt"), "edited");
  EXPECT_EQ(platform::readFile(files_ / "central/letter (former version).txt"), "first");
}

}  // namespace
