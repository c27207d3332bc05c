// Records stay with their files when these are numbered anew outside of the program.
#include <gmock/gmock.h>

#include <filesystem>

#include "operations/selection/asset_files.h"
#include "operations/selection/selection_helper.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

using Names = std::vector<std::pair<const char*, const char*>>;

class RenumberedFiles : public CatalogingTest {
 protected:
  /// The captions of all records beside what their files hold.
  std::map<std::string, std::string> captions(const std::string& folder) const {
    std::map<std::string, std::string> found;
    const ErrorKeeper missing;
    for (const int32_t id : ids_) {
      const auto file = cataloging::accessOf(env_, record(id));
      const std::string name = file ? text(record(id), kAssetName).toUtf8() : std::string();
      found[text(record(id), kCaption).toUtf8()] = file ? files_.read(folder + name) : "missing";
    }
    return found;
  }

  std::vector<int32_t> ids_;
};

TEST_F(RenumberedFiles, KeepTheirRecords) {
  using testing::Pair;
  using testing::UnorderedElementsAre;
  const struct {
    const char* how;
    Names names;  ///< None for a file that is deleted.
    const char* added;
    std::map<std::string, std::string> captions;
  } cases[] = {
      {"one more comes first", {{"3", "4"}, {"2", "3"}, {"1", "2"}}, "1", {{"a", "a"}, {"bb", "bb"}, {"ccc", "ccc"}}},
      {"the first one goes", {{"1", ""}, {"2", "1"}, {"3", "2"}}, "", {{"a", "missing"}, {"bb", "bb"}, {"ccc", "ccc"}}},
      {"the last one goes", {{"3", ""}, {"2", "3"}, {"1", "2"}}, "1", {{"a", "a"}, {"bb", "bb"}, {"ccc", "missing"}}},
      {"the first one goes, and another one comes last",
       {{"1", ""}, {"2", "1"}, {"3", "2"}},
       "3",
       {{"a", "missing"}, {"bb", "bb"}, {"ccc", "ccc"}}},
      {"two change places", {{"1", "x"}, {"2", "1"}, {"x", "2"}}, "", {{"a", "a"}, {"bb", "bb"}, {"ccc", "ccc"}}},
      {"the last comes first, and has got a new record",
       {{"3", "0"}, {"1", "3"}},
       "",
       {{"a", "a"}, {"bb", "bb"}, {"ccc", "missing"}}},
      {"a new version", {{"2", "1"}}, "", {{"a", "bb"}, {"bb", "missing"}, {"ccc", "ccc"}}},
  };
  for (const bool isSelected : {false, true}) {
    for (const auto& [how, names, added, expected] : cases) {
      if (isSelected && std::string_view(how).ends_with("new record")) continue;
      SCOPED_TRACE(how);
      const std::string folder = std::string(how) + (isSelected ? " selected/" : "/");
      const std::string contents[] = {"a", "bb", "ccc"};
      for (int i = 0; i < 3; ++i) files_.write(folder + std::to_string(i + 1), contents[i]);
      ids_.clear();
      for (const Report& each : run(folder)) {
        ids_.push_back(each.recordID);
        const auto tag = record(each.recordID);
        queryInterface<IAssetInformation>(tag.get())->setString(kCaption, contents[ids_.size() - 1]);
        ASSERT_EQ(tag->saveRecord(), S_OK);
      }
      for (const auto& [from, to] : names) {
        *to ? std::filesystem::rename(files_ / (folder + from), files_ / (folder + to))
            : void(std::filesystem::remove(files_ / (folder + from)));
      }
      if (*added) files_.write(folder + added, "new one");
      if (isSelected) {
        const ErrorKeeper someAreMissing;
        CSelectionHelper(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(), &ids_,
                         nullptr, false)
            .UpdateSelectedAssetTags(nullptr, false, false);
      } else {
        run(folder);
      }
      EXPECT_EQ(captions(folder), expected) << isSelected;
    }
  }
}

TEST_F(RenumberedFiles, AreKnownFromNewVersionsByTheirMoments) {
  for (const bool isEdited : {true, false}) {
    const std::string folder = isEdited ? "edited/" : "another/";
    const auto take = [&](const char* colour, const char* moment) {
      runTool({"convert", "-size", "8x8", colour, files_ / (folder + "1.jpg")});
      runTool({"exiftool", "-q", "-overwrite_original", moment, files_ / (folder + "1.jpg")});
    };
    std::filesystem::create_directory(files_ / folder);
    take("xc:red", "-DateTimeOriginal=2024:05:01 10:00:00");
    const int32_t id = run(folder).at(0).recordID;
    std::filesystem::rename(files_ / (folder + "1.jpg"), files_ / (folder + "2.jpg"));
    take("xc:blue", isEdited ? "-DateTimeOriginal=2024:05:01 10:00:00" : "-DateTimeOriginal=2024:06:02 12:00:00");
    run(folder);
    EXPECT_EQ(text(record(id), kAssetName), isEdited ? u"1.jpg" : u"2.jpg");
  }
}

}  // namespace
