// Records of a catalog that several computers use. At one path, each of them may have another file.
#include <array>
#include <filesystem>

#include "base/pack/pack.h"
#include "base/pack/upk.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/medium_reference.h"
#include "operations/selection/relocated_files.h"
#include "operations/selection/selection_test_support.h"
#include "tests/support/file_dialog_input.h"
#include "tests/support/program_with_user.h"
#include "tests/support/test_resources.h"

namespace {

using namespace selection_testing;

// Sets up records that share one path but not one disk. The path alone then says nothing about
// whose file a record means, and the commands must leave those of another computer alone.
class OtherComputers : public SelectionTest {
 protected:
  /// As this computer names the file there, or as another one has named its own.
  int32_t addShared(const std::string& name, bool isOfAnother) {
    return first.add(name, [&](IAssetTag* tag) {
      CInterfacePtr<IAsset> asset;
      CInterfacePtr<IAssetRef> reference;
      require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())));
      require(SUCCEEDED(asset->SetFromAssetAccess(file(files / name))));
      require(SUCCEEDED(asset->GetRef(0, 0, reference.out())));
      // Compared with S_OK itself, because `SUCCEEDED` would let S_FALSE pass too.
      require(reference.as<IMediumReference>()->NameDisk(true) == S_OK);
      if (isOfAnother) {
        // Saves the reference, replaces two of its entries and loads it again. The path is left as
        // it was, so only these entries set the record apart from one of this computer.
        const auto stream = newMemoryStream();
        require(SUCCEEDED(reference->SaveToPack(stream)));
        Pack pack = Pack::fromBytes(streams::readAll(stream).value());
        pack.putString("FDsk"_fcc, u"the disk of another computer");
        pack.putInt64("FMod"_fcc, 1);
        require(upkSwap(pack.get(), false) && SUCCEEDED(reference->LoadFromPack(newMemoryStream(pack.bytes()))));
      }
      require(SUCCEEDED(tag->setAsset(asset)));
    });
  }
};

// Two records of this computer name the same file, so one move has to lead both to the new place,
// while the third keeps its path.
TEST_F(OtherComputers, KeepTheirRecordsWhenAFileOfThisOneIsMoved) {
  files.write("1.jpg", "picture");
  const int32_t own = addShared("1.jpg", false);
  const int32_t sharing = addShared("1.jpg", false);
  const int32_t other = addShared("1.jpg", true);
  auto helper = onAll(file(target.path()));
  // The move as a whole succeeds, although the record of the other computer counts as failed.
  ASSERT_TRUE(helper.MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(helper.countFailedRecords(), 1);
  for (const int32_t id : {own, sharing}) EXPECT_EQ(pathOf(first, id), target / "1.jpg");
  EXPECT_EQ(referencedFile(env, recordOf(first, other).tag)->path, files / "1.jpg");
}

TEST_F(OtherComputers, KeepTheirRecordsWhenAFileOfThisOneIsLocated) {
  files.write("1.jpg", "picture");
  const int32_t own = addShared("1.jpg", false);
  const int32_t sharing = addShared("1.jpg", false);
  const int32_t other = addShared("1.jpg", true);
  std::filesystem::rename(files / "1.jpg", target / "1.jpg");
  RelocatedFiles relocated;
  // Only the first record is entered. The second is found because it named the same file, and the
  // third is not, despite its equal path.
  relocated.add(recordOf(first, own), file(target / "1.jpg"));
  EXPECT_TRUE(relocated.find(recordOf(first, sharing)));
  EXPECT_FALSE(relocated.find(recordOf(first, other)));
}

/// Their files may be many, and are not at hand.
TEST_F(OtherComputers, AreNotAskedForBeforeTheFilesOfThisOneAreLocated) {
  for (const char* name : {"1.jpg", "2.jpg", "3.jpg", "4.jpg"}) files.write(name, std::string("photo ") + name);
  // These records are added first, so going through the catalog in order would ask for them before
  // the files of this computer.
  for (const char* name : {"1.jpg", "2.jpg"}) addShared(name, true);
  const std::array own{addShared("3.jpg", false), addShared("4.jpg", false)};
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  for (const char* name : {"3.jpg", "4.jpg"}) std::filesystem::rename(files / name, target / name);

  const ProgramWithUser program;
  std::string proposed;
  const WhenDialogShows goOn([](CUI_Dialog&) { pressKey("Return"); });
  // The answers are queued in the order of the dialogs. Only 3.jpg is ever shown, so 4.jpg has to
  // be found beside it.
  declineFileDialog(&proposed);
  answerFileDialog(target / "3.jpg");
  declineFileDialog(&proposed);
  EXPECT_TRUE(onAll().UpdateSelectedAssetReferences());
  EXPECT_EQ(pathOf(first, own[0]), target / "3.jpg");
  EXPECT_EQ(pathOf(first, own[1]), target / "4.jpg");
}

}  // namespace
