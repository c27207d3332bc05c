#include "plugins/stores/file/resolver.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "tests/support/temp_folder.h"

namespace {

TEST(Resolver, TakesNoEmptyMountPointForTheFolderOnItsDisk) {
  const TempFolder folder;
  const std::string root = folder / "disk";
  const VolumeTable away{{{"/", "Computer"}}, {}, {{"/", "", DriveType::kFixed, "", "A"}}};
  VolumeTable share = away;
  share.volumes.push_back({root, "photos", DriveType::kRemote});
  VolumeTable second = away;
  second.fixedDisks.push_back({root, "", DriveType::kFixed, "", "B"});
  for (const VolumeTable& mounted : {share, second}) {
    std::filesystem::create_directories(root);
    const FileReference reference(BuildReferencePack(root, mounted));
    EXPECT_EQ(ResolveReference(reference, mounted, false), root) << "new and empty";
    EXPECT_EQ(ResolveReference(reference, away, false), std::nullopt);
    folder.write("disk/1.jpg", "copied to this computer");
    EXPECT_EQ(ResolveReference(reference, away, false), root);
    std::filesystem::remove_all(root);
  }
}

}  // namespace
