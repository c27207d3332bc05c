/*
 * Catalogs real files whose names, neighbours or times are awkward on a Unix file system, and
 * looks at what the records keep of them. One test sends a whole tree through a run and follows
 * the reference in each new record back to a path, which must equal the path that was written. A
 * second run of the tree must add nothing, which shows that the stored references are recognized
 * again. The other test replaces a file under a known record and checks that its creation date
 * survives.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>

#include "base/file/path.h"
#include "base/time/time_value.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/file_asset_access.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/results.h"

namespace {

class HostedFileStore : public CatalogingTest {
 protected:
  /// The files of the records that a run adds, as their stored references lead to them.
  std::vector<std::string> filesAddedFrom(const std::string& folder) {
    std::vector<std::string> paths;
    for (const Report& report : run(folder)) {
      EXPECT_EQ(report.error, 0);
      // Updated files are passed over, so that a second run answers an empty list if it knows each
      // file again.
      if (report.method != kAssetAdded) continue;
      CInterfacePtr<IAsset> asset;
      CInterfacePtr<IAssetAccess> file;
      CXString path;
      EXPECT_TRUE(SUCCEEDED(record(report.recordID)->createAsset(env_->assetStoreMgr, asset.out())) &&
                  SUCCEEDED(asset->GetAssetAccess(0, file.out())) &&
                  SUCCEEDED(file.as<IWinFileAssetAccess>()->GetPath(&path)));
      paths.push_back(nativePath(path));
    }
    return paths;
  }

  // Names that differ only in case, or hold a backslash, a colon, a line break or a byte that is
  // not valid UTF-8. Two of them differ in just such a byte, so replacing it by a common sign
  // would merge them.
  std::vector<std::string> writeAwkwardTree() {
    std::vector<std::string> files;
    for (const char* name :
         {"A.dat", "a.dat", "b\\c:d\ne\xFF.dat", "b\\c:d\ne\xFE.dat", "S/x", "s/x", "s:\\\n\xFF/x"}) {
      files.push_back(files_.write("tree/" + std::string(name), "data"));
    }
    ::mkfifo((files_ / "tree/pipe").c_str(), S_IRWXU);
    // Leads from tree/s back to tree, so following it would go round in circles. Neither the link
    // nor the pipe is in the list, as they must get no records.
    std::filesystem::create_symlink("..", files_ / "tree/s/up");
    return files;
  }
};

TEST_F(HostedFileStore, AnAwkwardTreeIsCatalogedOnceWithACategoryForEachFolder) {
  const auto files = writeAwkwardTree();
  EXPECT_THAT(filesAddedFrom("tree"), testing::UnorderedElementsAreArray(files));
  EXPECT_THAT(filesAddedFrom("tree"), testing::IsEmpty());

  for (const std::string folder : {"S", "s", "s:\\\n\xFF"}) {
    // A new file in each folder shows that S and s keep separate categories.
    files_.write("tree/" + folder + "/y", "data");
    EXPECT_THAT(categoryNames(record(run("tree/" + folder + "/y").at(0).recordID)),
                testing::ElementsAre(CXString(folder)));
  }
}

TEST_F(HostedFileStore, AFileIsNoYoungerForBeingSavedByAProgramThatReplacesIt) {
  using record_field_uid::kAssetCreated;
  const uint32_t created = uiuTimeFromDate(2015, 5, 17);
  files_.write("a", "data");
  const int32_t id = run("a").at(0).recordID;
  const auto tag = record(id);
  ASSERT_TRUE(SUCCEEDED(tag.as<IAssetInformation>()->setDate(kAssetCreated, created)) && SUCCEEDED(tag->saveRecord()));
  // The rename puts a new file in the place of the old one, with its own creation time. The record
  // must keep the date from 2015.
  std::filesystem::rename(files_.write("draft", "new data"), files_ / "a");
  EXPECT_EQ(run("a").at(0).method, kAssetUpdated);
  uint32_t present = 0;
  EXPECT_OK(record(id).as<IAssetInformation>()->getDate(kAssetCreated, &present));
  EXPECT_EQ(present, created);
}

}  // namespace
