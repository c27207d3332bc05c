// Repeated moves to a disk whose files take no marks, such as one with FAT, and disks that are mounted twice.
#include <sched.h>
#include <sys/mount.h>

#include "base/util/scope_guard.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/selection_test_support.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_system.h"
#include "services/values/asset_collections.h"

namespace {

using namespace selection_testing;

/// A disk whose files take no marks. False where nobody may mount one.
bool mountDisk(const char* folder) {
  return ::unshare(CLONE_NEWNS) == 0 && ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
         ::mount("disk", folder, "ramfs", 0, nullptr) == 0;
}

/// What lies in the folder "disk" of `target` also lies in `files`, as if that were another disk.
class DiskMountedTwice : public SelectionTest {
 protected:
  void SetUp() override {
    const std::string& disk = target.path();
    if (!mountDisk(disk.c_str())) GTEST_SKIP() << "may not mount";
    for (const char* name : {"/disk", "/none", "/work"}) require(platform::createFolder(disk + name));
    const std::string layers = "lowerdir=" + disk + "/none,upperdir=" + disk + "/disk,workdir=" + disk + "/work";
    if (::mount("again", files.path().c_str(), "overlay", 0, layers.c_str()) != 0) GTEST_SKIP() << "no second mount";
  }
  void TearDown() override {
    for (const auto* folder : {&files, &target}) ::umount2(folder->path().c_str(), MNT_DETACH);
    SelectionTest::TearDown();
  }
};

TEST_F(SelectionTest, AMoveKnowsWhatOneBeforeItHasLeftWithoutAMark) {
  const char* const folder = target.path().c_str();
  if (!mountDisk(folder)) GTEST_SKIP() << "may not mount";
  const ScopeGuard unmount([&] { ::umount2(folder, MNT_DETACH); });
  ASSERT_FALSE(platform::takesAttributes(folder));

  constexpr platform::Timestamp kTaken{1'700'000'001, 5};
  constexpr platform::Timestamp kAsKept{1'700'000'000};
  const struct {
    const char* name;
    const char* there;
    const char* bytes;
    platform::Timestamp time;
  } cases[] = {{"whole.jpg", "whole.jpg", "picture", kAsKept},
               {"second.jpg", "second1.jpg", "picture", kAsKept},
               {"3.jpg", "3 (1).jpg", "picture", kAsKept},
               {"other.jpg", "other.jpg", "paintin", kAsKept},
               {"later.jpg", "later.jpg", "picture", {kTaken.seconds + 9}},
               {"own.jpg", "own-1.jpg", "picture", kAsKept}};
  for (const auto& [name, there, bytes, time] : cases) {
    add(first, name, "picture");
    require(platform::setFileTimes(files / name, kTaken, {}));
    require(platform::setFileTimes(target.write(there, bytes), time, {}));
  }
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(platform::listFolder(target.path()).value(),
            (std::vector<std::string>{"3 (1).jpg", "later.jpg", "later1.jpg", "other.jpg", "other1.jpg", "own-1.jpg",
                                      "own.jpg", "second1.jpg", "whole.jpg"}));
  EXPECT_TRUE(platform::listFolder(files.path())->empty());

  // A move has died once its record had noted the copy.
  const std::string source = files.write("whole.jpg", "picture");
  require(platform::setFileTimes(source, kTaken, {}));
  markAsMoving({.source = file(source), .copy = file(target / "whole.jpg")});
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  EXPECT_FALSE(platform::exists(source));
}

TEST_F(DiskMountedTwice, LosesNothingByAMoveToTheSameFolder) {
  add(first, "photo.jpg", "picture");
  ASSERT_TRUE(platform::exists(target / "disk/photo.jpg"));
  EXPECT_TRUE(onAll(file(target / "disk")).MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(platform::readFile(target / "disk/photo1.jpg"), "picture");
}

TEST_F(DiskMountedTwice, KeepsAFileUntilTheLastOfItsRecordsGoes) {
  files.write("photo.jpg", "picture");
  const std::string paths[] = {files / "photo.jpg", target / "disk/photo.jpg"};
  const auto list = makeObject<CAssetCollection>();
  for (const std::string& path : paths) list->addAsset(file(path));
  require(first.collection->catalogAssets(list, {}, {}, 0, nullptr, nullptr));
  ASSERT_EQ(total(), 2);
  for (const bool isLast : {false, true}) {
    const std::vector<int32_t> one{isLast ? 2 : 1};
    CSelectionHelper helper(session, env, first.catalog, first.collection->peekIAssetTagCollection(), nullptr, &one,
                            nullptr, false);
    EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
    uerResetError_func();
    EXPECT_EQ(platform::exists(paths[1]), !isLast);
  }
  EXPECT_EQ(total(), 0);
}

}  // namespace
