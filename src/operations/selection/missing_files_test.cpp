// A record whose file is missing waits for that file, and shows no other one that gets its name.
#include <chrono>
#include <filesystem>

#include "base/pixels/jpeg_utilities.h"
#include "cataloging/run/asset_helpers.h"
#include "model/catalog/central_asset_location.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/selection_test_support.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "tests/support/central_folder.h"
#include "tests/support/file_dialog_input.h"
#include "tests/support/program_with_user.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace selection_testing;
using cataloging::textOf;
using std::filesystem::exists;
using namespace std::chrono_literals;

// Gives each test two records named a.jpg in the first catalog. The file of one lay in the target
// folder and is gone, while that of `copied` still exists. Whatever is then brought to the target
// folder must take another name than a.jpg, or the missing record would show it.
class MissingFiles : public SelectionTest {
 protected:
  MissingFiles() {
    // The file is written while the tag is filled, because the asset is made from a file that is
    // there.
    missing_ = first.add("a.jpg", [&](IAssetTag* tag) { pointAt(tag, target.write("a.jpg", "former picture")); });
    copied = add(first, "a.jpg", "picture");
    // The update comes before the removal, so that the record has seen its file before it goes
    // missing.
    require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
    std::filesystem::remove(target / "a.jpg");
  }

  void pointAt(IAssetTag* tag, const std::string& path) {
    CInterfacePtr<IAsset> asset;
    require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())) && SUCCEEDED(asset->SetFromAssetAccess(file(path))) &&
            SUCCEEDED(tag->setAsset(asset)));
  }

  // True as long as nothing in the target folder has been given the name that the missing record
  // waits for.
  bool isStillMissing() const { return !exists(target / "a.jpg"); }

  int32_t copied = 0;

 private:
  int32_t missing_ = 0;
};

// The record that is copied belongs to the second catalog, and the one that waits for the name to
// the first. The helper works on both, so it has to heed names beyond the catalog of the file at
// hand.
TEST_F(MissingFiles, LeaveTheirNamesToNoCopyForAnotherCatalogOfTheWindow) {
  const int32_t other = add(second, "a.jpg", "another picture");
  int32_t catalogID = 0;
  ASSERT_TRUE(duGetDatabaseID(second.catalog.get(), &catalogID));
  // The copy comes first, because the move takes the file away from its place.
  for (const bool moves : {false, true}) {
    CSelectionHelper helper(both, nullptr, false, file(target.path()));
    // The working list narrows the command to the one record of the second catalog, so the missing
    // record itself is not asked for.
    helper.SetExternalWorkingList({{catalogID, other}});
    EXPECT_TRUE(moves ? helper.MoveSelectedAssets(false, nullptr) : helper.CopySelectedAssets(false, nullptr));
    EXPECT_TRUE(isStillMissing());
  }
  // One file from the copy and one from the move, neither of them called a.jpg.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(target.path()), {}), 2);
}

// Copying by category takes its own way, without a selection helper, and has to keep the name free
// as well.
TEST_F(MissingFiles, LeaveTheirNamesToNoCopyOfACategory) {
  int32_t category = 0;
  ICategories* const tree = first.collection->peekICategories();
  tree->createCategoryPath("Chosen", &category, false);
  const auto record = stored(first, copied);
  // The category is stored with the record before the copy, which gets only the category's ID and
  // not this tag.
  ASSERT_OK(record.as<IAssetTagCategories>()->addCategory(category));
  ASSERT_OK(record.as<IAssetTag>()->saveRecord());
  EXPECT_TRUE(CopyCategoryAssetsToFolder(env, first.catalog, tree, category, target.path()));
  EXPECT_TRUE(isStillMissing());
  // The picture has arrived, so the name is not free merely because nothing was copied.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(target.path()), {}), 1);
}

// In a strict catalog the synchronization brings the file to the central folder, which here is the
// very folder where the missing file lay.
TEST_F(MissingFiles, LeaveTheirNamesToNoCopyInTheFolderOfAStrictCatalog) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env, first.catalog, target.path(), CentralFolderUse::kStrict));
  EXPECT_TRUE(duSynchronizeStrictCatalog(stored(first, copied).as<IAssetTag>().get(), env, 0));
  EXPECT_TRUE(isStillMissing());
  // Read by way of the record's path, so the check holds whatever name the file was given.
  EXPECT_EQ(readTestFile(pathOf(first, copied)), "picture");
}

// Here the catalog that is transferred has a missing record of its own, besides the one in the
// first catalog.
TEST_F(MissingFiles, LeaveTheirNamesToNoCopyOfAWholeCatalog) {
  const int32_t other = add(second, "a.jpg", "picture");
  // The fixture has already removed its a.jpg, so the file is written anew for this record, and
  // removed again after the update.
  second.add("a.jpg", [&](IAssetTag* tag) { pointAt(tag, target.write("a.jpg", "former picture")); });
  const ErrorSilencer quiet;
  onAll().UpdateSelectedAssetTags(nullptr, true, false);
  std::filesystem::remove(target / "a.jpg");
  CentralAssetLocation::transferAllAssetsToCentralLocation(env, second.catalog, {.folder = file(target.path())});
  EXPECT_TRUE(isStillMissing());
  // The file lies directly in the target folder, and the line before shows that it is not called
  // a.jpg there.
  EXPECT_EQ(std::filesystem::path(pathOf(second, other)).parent_path(), target.path());
}

/// Cameras and scanners that number their pictures anew give the same names again.
class OtherPictures : public SelectionTest, public testing::WithParamInterface<bool> {
 protected:
  // Pictures without a moment can be told apart by their birth times only, so that half of the
  // tests is skipped on disks that keep none.
  void SetUp() override {
    if (!tellMoments && platform::identityOnDisk(files.path()).empty())
      GTEST_SKIP() << "The disk keeps no birth times.";
  }

  // `second` is both the seed, which makes the pictures differ, and the seconds of the moment, so
  // it needs two digits: "11" gives 10:00:11. Without moments the picture is left as it was
  // generated.
  void make(const std::string& name, const std::string& second) {
    const std::string path = files / name;
    runTool({"convert", "-size", "64x48", "-seed", second, "plasma:fractal", path});
    if (!tellMoments) return;
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:" + second, path});
  }

  // `SetUp` and `make` both go by this, so each test runs once with moments in its pictures and
  // once without.
  const bool tellMoments = GetParam();
};

INSTANTIATE_TEST_SUITE_P(WithAndWithoutMoments, OtherPictures, testing::Bool());

// Puts another photo in the place of the record's own one, and expects copying, turning, moving
// and renaming to refuse. Once the own photo is back, the move has to work again.
TEST_P(OtherPictures, AreLeftAloneInThePlaceOfTheRecordsOwn) {
  const auto photograph = [&](const std::string& second) { make("a.jpg", second); };
  photograph("11");
  const int32_t id = add(first, "a.jpg", files.read("a.jpg"));
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  const std::string own = files.read("a.jpg");
  // The own photo stays on the disk under another name, so that it can be put back at the end.
  std::filesystem::rename(files / "a.jpg", files / "moved.jpg");
  photograph("22");
  const std::string other = files.read("a.jpg");

  const ErrorKeeper pending;
  // Runs a command on a new helper, and holds only if the one record failed for the expected
  // reason, the other photo has kept its bytes and nothing has reached the target folder.
  const auto refuses = [&](const auto& command) {
    CSelectionHelper helper = onAll(file(target.path()));
    command(helper);
    // Looked at before the error is ignored, which must happen in each round, or the next command
    // could pass with the error of this one.
    const bool isRefused = helper.countFailedRecords() == 1 && isPendingError(SelectionError::kPlaceIsTaken);
    uerIgnoreError();
    return isRefused && files.read("a.jpg") == other && platform::listFolder(target.path())->empty();
  };
  const auto move = [](CSelectionHelper& helper) { helper.MoveSelectedAssets(false, nullptr); };
  EXPECT_TRUE(refuses([](CSelectionHelper& helper) { helper.CopySelectedAssets(false, nullptr); }));
  EXPECT_TRUE(
      refuses([](CSelectionHelper& helper) { helper.TransformSelectedOriginalJPEGs(JpegTransform::kRotate90); }));
  EXPECT_TRUE(refuses(move));
  // A rename goes through the record and not through a selection, so it is tried separately.
  EXPECT_FALSE(first.record(id)->renameAsset("b.jpg", false));
  // Refreshing the references must not accept the other photo as the record's own. If it did, the
  // move after it would succeed.
  onAll().UpdateSelectedAssetReferences();
  uerIgnoreError();
  EXPECT_TRUE(refuses(move)) << "The record has been given to the other photo.";

  // This replaces the other photo, so the record finds its own one at its path again.
  std::filesystem::rename(files / "moved.jpg", files / "a.jpg");
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  // Comparing the bytes shows that the record's own photo was moved, not merely some file of that
  // name.
  EXPECT_TRUE(readTestFile(pathOf(first, id)) == own);
}

/// Records come there from lists and from other catalogs, which may not have been updated for long.
TEST_P(OtherPictures, AreNotCopiedIntoTheFolderOfAStrictCatalog) {
  make("a.jpg", "11");
  const int32_t id = add(first, "a.jpg", files.read("a.jpg"));
  // Only after this update does the record know its photo well enough to tell it from the one that
  // takes its place.
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  std::filesystem::rename(files / "a.jpg", files / "moved.jpg");
  make("a.jpg", "22");
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env, first.catalog, target.path(), CentralFolderUse::kStrict));
  // The strict catalog would copy whatever lies at the record's path, so the synchronization has
  // to fail and leave the folder empty.
  EXPECT_FALSE(duSynchronizeStrictCatalog(stored(first, id).as<IAssetTag>().get(), env, 0));
  EXPECT_TRUE(platform::listFolder(target.path())->empty());
  uerIgnoreError();
}

// Brings three records into trouble in different ways, by a file renamed over another, by a name
// left empty, and by a folder that was renamed and made anew.
TEST_P(OtherPictures, AreLeftAloneAfterTheFormerOnesWereDeletedOrMovedWithTheirFolder) {
  std::filesystem::create_directory(files / "new");
  for (const auto& [name, second] : {std::pair("1.jpg", "11"), {"2.jpg", "12"}, {"new/1.jpg", "13"}}) {
    make(name, second);
    add(first, name, files.read(name));
  }
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  // The photo of 1.jpg is overwritten and 2.jpg has no file any more, while the photo of the
  // second record lies in the place of the first.
  std::filesystem::rename(files / "2.jpg", files / "1.jpg");
  std::filesystem::rename(files / "new", files / "May");
  // The photo gets a new name as well as a new folder, so neither leads back to new/1.jpg.
  std::filesystem::rename(files / "May/1.jpg", files / "May/garden.jpg");
  std::filesystem::create_directory(files / "new");
  make("new/1.jpg", "22");

  const ErrorKeeper pending;
  CSelectionHelper helper = onAll(file(target.path()));
  helper.MoveSelectedAssets(false, nullptr);
  // 1.jpg holds the photo of 2.jpg, 2.jpg is missing, and new/1.jpg holds a new photo, which makes
  // three failures.
  EXPECT_EQ(helper.countFailedRecords(), 3);
  EXPECT_TRUE(platform::listFolder(target.path())->empty());
  uerIgnoreError();
}

/// Films that begin dark have nothing to compare, and each export gives them another moment.
TEST_F(SelectionTest, LettersAndFilmsThatHaveExchangedTheirNamesAreLeftAloneToo) {
  // Text files have no moment inside, so their birth times have to tell them apart.
  if (platform::identityOnDisk(files.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  add(first, "a.txt", "first");
  add(first, "b.txt", "the second");
  for (const auto& [name, length] : {std::pair("a.mp4", "1"), {"b.mp4", "2"}}) {
    // Both films are black and differ in length and moment only: lengths "1" and "2" give 10:00:11
    // and 10:00:12.
    runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", std::string("color=black:s=16x16:d=") + length,
             "-metadata", std::string("creation_time=2024-05-01T10:00:1") + length + "Z", files / name});
    add(first, name, files.read(name));
  }
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  for (const std::string ending : {".txt", ".mp4"}) {
    // The exchange goes by way of a third name, because renaming straight to the other name would
    // overwrite that file.
    std::filesystem::rename(files / ("a" + ending), files / ("c" + ending));
    std::filesystem::rename(files / ("b" + ending), files / ("a" + ending));
    std::filesystem::rename(files / ("c" + ending), files / ("b" + ending));
  }
  onAll(file(target.path())).MoveSelectedAssets(false, nullptr);
  // Each of the four records has a file at its path, but it is that of its neighbour, so none may
  // be moved.
  EXPECT_TRUE(platform::listFolder(target.path())->empty());
  uerIgnoreError();

  // After this update the records accept the files that lie at their paths, so the same move now
  // takes all four.
  require(onAll().UpdateSelectedAssetTags(nullptr, false, false));
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(platform::listFolder(target.path())->size(), 4u);
}

// A letter is filed in a subfolder and another one is written under its old name. The new one must
// stay, unless the former lies beside it as an older version.
TEST_F(SelectionTest, TheNextLetterIsLeftAloneThatHasGotTheNameOfAFiledOne) {
  if (platform::identityOnDisk(files.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  add(first, "a.txt", "first");
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  std::filesystem::create_directories(files / "filed/Smith");
  // Once the filed letter keeps its name, and once it has both a new name and a deeper folder.
  for (const char* filed : {"filed/a.txt", "filed/Smith/invoice.txt"}) {
    std::filesystem::rename(files / "a.txt", files / filed);
    files.write("a.txt", "the next one");
    onAll(file(target.path())).MoveSelectedAssets(false, nullptr);
    EXPECT_EQ(files.read("a.txt"), "the next one") << filed;
    uerIgnoreError();
    // Replaces the next letter, so that the second round starts with the record's own file in its
    // place again.
    std::filesystem::rename(files / filed, files / "a.txt");
  }

  // Here the former letter stays in the same folder under another name, as when a program keeps
  // the old version. The new a.txt then counts as the record's own and is moved.
  std::filesystem::rename(files / "a.txt", files / "a, former version.txt");
  files.write("a.txt", "the next one");
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(target.read("a.txt"), "the next one");
}

/// Programs save space by linking equal files, and backups are restored beside what they replace.
TEST_F(SelectionTest, LinksAndRestoredCopiesAreTheRecordsOwn) {
  for (const char* name : {"a.pdf", "b.pdf", "c.pdf"}) add(first, name, "letter");
  // Sets b.pdf a day back, so that the link to a.pdf made below differs in its time from what the
  // record knows.
  std::filesystem::last_write_time(files / "b.pdf", std::filesystem::file_time_type::clock::now() - 24h);
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  // A hard link cannot be made while its name is taken, so the file goes first.
  std::filesystem::remove(files / "b.pdf");
  std::filesystem::create_hard_link(files / "a.pdf", files / "b.pdf");
  std::filesystem::create_directory(files / "damaged");
  // The former file still exists in a subfolder, as in the test of the filed letters, but this
  // time the new one has equal content.
  std::filesystem::rename(files / "c.pdf", files / "damaged/c.pdf");
  files.write("c.pdf", "letter");
  EXPECT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  // One copy for each record, so neither the link nor the restored file was refused.
  EXPECT_EQ(platform::listFolder(target.path())->size(), 3u);
}

/// Nothing but an update tells whether that is a new version of the record's own file.
TEST_F(SelectionTest, ReferencesToChangedFilesAreNotRefreshed) {
  const int32_t id = add(first, "scan.txt", "own");
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  // Kept for comparison, because the refresh must leave the stored state as it was.
  const CXString state = textOf(stored(first, id), uid::kAssetModificationID).value();
  files.write("scan.txt", "perhaps another");
  EXPECT_TRUE(onAll().UpdateSelectedAssetReferences());
  int32_t size = 0;
  EXPECT_OK(stored(first, id)->getLong(uid::kDataSize, &size));
  // "own" has 3 bytes and the new text 15, so 3 shows that the record still describes the former
  // file.
  EXPECT_EQ(size, 3);
  EXPECT_EQ(textOf(stored(first, id), uid::kAssetModificationID), state);
}

/// Several folders may have files of the same name.
TEST_F(SelectionTest, OtherPhotosAreLocatedOnlyWhenTheUserInsists) {
  for (const std::string second : {"11", "22"}) {
    const std::string path = files / (second == "11" ? "a.jpg" : "other.jpg");
    runTool({"convert", "-size", "64x48", "-seed", second, "plasma:fractal", path});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:" + second, path});
  }
  const int32_t id = add(first, "a.jpg", files.read("a.jpg"));
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  // An edited version made from the record's photo, which should be accepted without a question.
  runTool({"convert", files / "a.jpg", "-modulate", "120", target / "a.jpg"});
  std::filesystem::remove(files / "a.jpg");

  const ProgramWithUser program;
  int questions = 0;
  // Queues the answers to the file dialogs in the order in which they are asked for, runs the
  // update, and returns the path that the record has afterwards. Each question raised meanwhile is
  // counted and answered by `answer`.
  const auto locate = [&](const std::vector<std::string>& shown, const std::function<void(CUI_Dialog&)>& answer) {
    const WhenDialogShows user([&](CUI_Dialog& question) {
      ++questions;
      answer(question);
    });
    for (const std::string& path : shown) answerFileDialog(path);
    EXPECT_TRUE(onAll().UpdateSelectedAssetReferences());
    return pathOf(first, id);
  };
  // Return turns down other.jpg, so the file dialog comes again and gets the edited version.
  EXPECT_EQ(locate({files / "other.jpg", target / "a.jpg"}, [](CUI_Dialog&) { pressKey("Return"); }), target / "a.jpg");
  EXPECT_EQ(questions, 1) << "An edited version needs none.";
  // The record's file has to be missing again, or the second call would have nothing to locate.
  std::filesystem::remove(target / "a.jpg");
  EXPECT_EQ(locate({files / "other.jpg"}, [](CUI_Dialog& question) { clickItem(question, 1); }), files / "other.jpg");
  // The count goes on from the first call, so the second one asked once.
  EXPECT_EQ(questions, 2);
}

TEST_F(SelectionTest, ScansWithNewKeywordsFollowTheOneThatTheUserShows) {
  const std::vector<std::string> names = {"a.jpg", "b.jpg"};
  std::vector<int32_t> ids;
  for (const std::string& name : names) {
    // The code of the first letter is the seed, 97 for "a" and 98 for "b", so the two scans
    // differ.
    runTool({"convert", "-size", "64x48", "-seed", std::to_string(name[0]), "plasma:fractal", files / name});
    ids.push_back(add(first, name, files.read(name)));
  }
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  for (const std::string& name : names) {
    // Writes a copy with a keyword to the target folder, so the file has changed while the picture
    // in it has not.
    runTool({"exiftool", "-q", "-Keywords=Anna", "-o", target / name, files / name});
    std::filesystem::remove(files / name);
  }

  const ProgramWithUser program;
  // Only the first scan is shown. The second has to be found beside it.
  answerFileDialog(target / names[0]);
  answerFileDialog("");  // In case that the other one is asked for, too.
  onAll().UpdateSelectedAssetReferences();
  for (size_t i = 0; i < names.size(); ++i) EXPECT_EQ(pathOf(first, ids[i]), target / names[i]);
}

}  // namespace
