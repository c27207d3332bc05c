// Records stay with their files when folders with files of the same names are renamed in turn.
#include <gtest/gtest.h>

#include <filesystem>

#include "operations/saving/record_saving.h"
#include "platform/system/file_on_disk.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

namespace fs = std::filesystem;
using namespace record_field_uid;

using ExchangedFolders = CatalogingTest;

TEST_F(ExchangedFolders, KeepTheirRecords) {
  for (const std::string ending : {".png", ".jpg"}) {
    const std::string album = ending.substr(1) + "/Album ";
    for (int number = 1; number <= 3; ++number) {
      const std::string folder = album + std::to_string(number) + "/";
      fs::create_directories(files_ / folder);
      for (int page = 1; page <= 2; ++page) {
        const std::string name = folder + std::to_string(page) + ending;
        const std::string seed = std::to_string(10 * number + page);
        runTool({"convert", "-size", "64x48", "-seed", seed, "plasma:fractal", files_ / name});
        if (ending == ".jpg") {
          runTool(
              {"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:" + seed, files_ / name});
        }
        const auto tag = record(run(name).at(0).recordID);
        queryInterface<IAssetInformation>(tag.get())->setString(kCaption, seed);
        ASSERT_EQ(tag->saveRecord(), S_OK);
      }
    }
    if (platform::identityOnDisk(files_ / (album + "1/1" + ending)).empty()) {
      GTEST_SKIP() << "The disk keeps no birth times.";
    }
    // One more album comes first.
    for (int number = 3; number >= 1; --number) {
      fs::rename(files_ / (album + std::to_string(number)), files_ / (album + std::to_string(number + 1)));
    }
    run(ending.substr(1));
    std::string captions;
    for (int number = 2; number <= 4; ++number) {
      for (int page = 1; page <= 2; ++page) {
        const auto file = access(album + std::to_string(number) + "/" + std::to_string(page) + ending);
        const auto ids = CCataloger::recordsOfAsset(env_, catalog(), categories(), file);
        for (const int32_t id : ids.value_or(std::vector<int32_t>())) captions += text(record(id), kCaption).toUtf8();
        captions += ' ';
      }
    }
    EXPECT_EQ(captions, "11 12 21 22 31 32 ") << ending;
  }
}

}  // namespace
