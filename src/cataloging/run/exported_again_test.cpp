// Records stay with the photos of a numbered series that a program has exported again, when no moment tells them apart.
#include <gtest/gtest.h>

#include <filesystem>

#include "operations/saving/record_saving.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

namespace fs = std::filesystem;
using namespace record_field_uid;

class ExportedAgain : public CatalogingTest {
 protected:
  /// Each export writes other bytes, from 1.jpg on. Without a moment the photos don't tell when they were taken.
  void exportPhotos(const std::vector<int>& photos, const std::string& moment) {
    const std::string quality = std::to_string(80 + ++exports_);
    for (const auto& entry : fs::directory_iterator(files_ / "")) {
      if (entry.is_regular_file()) fs::remove(entry.path());
    }
    for (size_t index = 0; index < photos.size(); ++index) {
      const std::string file = files_ / (std::to_string(index + 1) + ".jpg");
      const std::string seed = std::to_string(photos[index]);
      runTool({"convert", "-size", "96x72", "-seed", seed, "plasma:fractal", "-quality", quality, file});
      if (!moment.empty()) runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=" + moment, file});
    }
    run("");
  }
  /// Of the records of each file in turn.
  std::string captions(size_t count) {
    std::string all;
    for (size_t index = 1; index <= count; ++index) {
      const auto ids =
          CCataloger::recordsOfAsset(env_, catalog(), categories(), access(std::to_string(index) + ".jpg"));
      for (const int32_t id : ids.value_or(std::vector<int32_t>())) all += text(record(id), kCaption).toUtf8();
      all += ' ';
    }
    return all;
  }
  void describe(const std::vector<int>& photos) {
    for (size_t index = 0; index < photos.size(); ++index) {
      const auto ids =
          CCataloger::recordsOfAsset(env_, catalog(), categories(), access(std::to_string(index + 1) + ".jpg"));
      ASSERT_TRUE(ids && ids->size() == 1);
      const auto tag = record(ids->front());
      queryInterface<IAssetInformation>(tag.get())->setString(kCaption, std::to_string(photos[index]));
      ASSERT_EQ(tag->saveRecord(), S_OK);
    }
  }

  int exports_ = 0;
};

TEST_F(ExportedAgain, PhotosKeepTheirRecords) {
  for (const std::string moment : {"", "1985:07:01 12:00:00"}) {
    SCOPED_TRACE(moment);
    const std::vector<int> photos{1, 2, 3, 4, 6, 7, 8, 9, 10};
    exportPhotos(photos, moment);
    ASSERT_NO_FATAL_FAILURE(describe(photos));
    exportPhotos({2, 3, 4, 6, 7, 8, 9, 10}, moment);
    EXPECT_EQ(captions(8), "2 3 4 6 7 8 9 10 ") << "the first one is left out";
    exportPhotos({2, 3, 4, 5, 6, 7, 8, 9, 10, 11}, moment);
    EXPECT_EQ(captions(10), "2 3 4 (none) 6 7 8 9 10 (none) ")
        << "two more, and a name that is listed before the others";

    runTool({"mogrify", "-negate", files_ / "3.jpg"});
    fs::remove(files_ / "4.jpg");
    run("");
    EXPECT_EQ(captions(3), "2 3 4 ") << "one is edited, and another one deleted";
  }
}

}  // namespace
