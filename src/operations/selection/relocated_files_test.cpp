#include "operations/selection/relocated_files.h"

#include "operations/selection/selection_test_support.h"
#include "platform/system/file_system.h"

namespace {

using namespace selection_testing;

/// Two cards had photos of the same names, and their folders have been merged.
TEST_F(SelectionTest, LocatedFilesLeadToNoPhotoOfTheSameName) {
  constexpr platform::Timestamp kTimes[] = {{1'000'000'000}, {1'000'000'100}, {1'000'000'200}, {1'000'000'300}};
  const char* const names[] = {"1.jpg", "2.jpg", "3.jpg", "4.jpg"};
  const std::string photo(50'000, ' ');  // Holds what many files do.
  std::vector<int32_t> ids;
  for (int i = 0; i < 4; ++i) {
    ids.push_back(add(first, names[i], photo));
    require(platform::setFileTimes(files / names[i], kTimes[i], {}));
  }
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  const auto place = [&](int index, const std::string& bytes, const platform::Timestamp& time) {
    require(platform::setFileTimes(target.write(names[index], bytes), time, {}));
    platform::removeFile(files / names[index]);
  };
  place(0, photo, kTimes[0]);
  place(1, photo, kTimes[1]);
  place(2, photo, kTimes[0]);
  place(3, "another", kTimes[3]);
  const auto found = [&](const RelocatedFiles& relocated) {
    std::string result;
    for (int i = 1; i < 4; ++i) {
      if (relocated.find(recordOf(first, ids[i]))) result += names[i][0];
    }
    return result;
  };
  RelocatedFiles relocated;
  relocated.add(recordOf(first, ids[0]), file(target / names[0]));
  EXPECT_EQ(found(relocated), "2");
  relocated.add(recordOf(first, ids[2]),
                file(target / names[2]));  // The user has shown that one copy has lost its time.
  EXPECT_EQ(found(relocated), "23");
}

/// Two catalogs had photos from the same folder, which was emptied in between.
TEST_F(SelectionTest, ALocatedFileIsNotTakenForAnotherThatHadItsPlace) {
  std::vector<SelectedRecord> records;
  const auto catalogPhoto = [&](OpenCatalog& catalog, const std::string& bytes) {
    const std::vector<int32_t> id{add(catalog, "1.jpg", bytes)};
    require(CSelectionHelper(session, env, catalog.catalog, catalog.collection->peekIAssetTagCollection(), nullptr, &id,
                             nullptr, false)
                .UpdateSelectedAssetTags(env, true, false));
    records.push_back(recordOf(catalog, id.front()));
  };
  catalogPhoto(first, "one day");
  catalogPhoto(second, "another day");
  catalogPhoto(second, "one day");
  platform::removeFile(files / "1.jpg");
  RelocatedFiles relocated;
  relocated.add(records[0], file(target.write("1.jpg", "one day")));
  EXPECT_FALSE(relocated.find(records[1]));
  EXPECT_TRUE(relocated.find(records[2]));
}

}  // namespace
