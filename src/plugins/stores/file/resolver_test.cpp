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

TEST(Resolver, TellsAFileThatHasGoneFromOneWhoseDiskIsAway) {
  const TempFolder folder;
  const std::string root = folder / "disk";
  const VolumeTable away{{{"/", "Computer"}}};
  for (const Volume& disk : {Volume{root, "photos", DriveType::kRemote}, Volume{root, "stick", DriveType::kRemovable},
                             Volume{root, "photos", DriveType::kRemote, "//server/photos"},
                             Volume{root, "CAMERA", DriveType::kRemovable, "", "A"}}) {
    VolumeTable mounted = away;
    mounted.volumes.push_back(disk);
    for (const char* name : {"disk/1.jpg", "disk/trip/1.jpg"}) {
      const FileReference reference(BuildReferencePack(folder.write(name, ""), mounted));
      std::filesystem::remove(folder / name);
      EXPECT_FALSE(isDiskAway(reference, mounted)) << disk.label.toUtf8() << name;
      std::filesystem::remove_all(root);
      std::filesystem::create_directory(root);
      EXPECT_TRUE(isDiskAway(reference, away)) << disk.label.toUtf8() << name;
    }
  }
  const FileReference own(BuildReferencePack(folder.write("trip/1.jpg", ""), away));
  std::filesystem::remove_all(folder / "trip");
  EXPECT_FALSE(isDiskAway(own, away));
}

}  // namespace
