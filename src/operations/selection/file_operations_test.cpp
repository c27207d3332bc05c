// Operations that touch several files, or one file for several records.
#include <fcntl.h>
#include <sys/fsuid.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "base/error/error_state.h"
#include "base/pack/pack.h"
#include "base/pack/upk.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/copied_sources.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/jpeg_orientation.h"
#include "operations/selection/selection_test_support.h"
#include "operations/selection/source_removal.h"
#include "operations/selection/xmp_files.h"
#include "platform/system/file.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_system.h"
#include "tests/support/central_folder.h"
#include "tests/support/silent_asset.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace selection_testing;
using std::filesystem::exists;

class FileOperations : public SelectionTest {
 protected:
  static std::string picture(const std::string& arguments) {
    const auto bytes = makePicture(arguments, "jpg");
    return {bytes.begin(), bytes.end()};
  }

  // Asks the cataloger for the ID that the file would get now. A test compares it with the one
  // stored in a record to see whether that record counts as up to date.
  CXString modificationID(const std::string& path) {
    CXString id;
    require(CCataloger(env, first.catalog, first.collection->peekICategories()).GetAssetModID(file(path), &id));
    return id;
  }
};

TEST_F(FileOperations, SideFilesStayWithTheirAssetInAFolderThatHoldsItsName) {
  // Both operations run through the same steps, chosen by a pointer to the member function.
  for (const auto operation : {&CSelectionHelper::CopySelectedAssets, &CSelectionHelper::MoveSelectedAssets}) {
    const TempFolder folder;
    folder.write("img.jpg", "stranger");
    // The picture could be called img1.jpg, but its side file could not follow under that name. So
    // the number 2 is the first one that is free for both.
    folder.write("img1.jpg.tag", "tags of another stranger");
    const int32_t id = add(first, "img.jpg", "own");
    files.write("img.jpg.tag", "own tags");

    const bool moves = operation == &CSelectionHelper::MoveSelectedAssets;
    EXPECT_TRUE((onAll(file(folder.path())).*operation)(false, nullptr));
    EXPECT_EQ(pendingErrorCode(), 0);
    EXPECT_EQ(folder.read("img.jpg"), "stranger");
    EXPECT_EQ(folder.read("img1.jpg.tag"), "tags of another stranger");
    EXPECT_EQ(folder.read("img2.jpg"), "own");
    EXPECT_EQ(folder.read("img2.jpg.tag"), "own tags");
    // Two files of strangers and two of its own, with nothing left over from the names that were
    // tried.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 4);
    EXPECT_EQ(exists(files / "img.jpg") || exists(files / "img.jpg.tag"), !moves);
    // A moved asset takes the reference in its record along, while a copied one leaves the record
    // at the source.
    EXPECT_EQ(pathOf(first, id), moves ? folder / "img2.jpg" : files / "img.jpg");
    // Clears the records for the second round, which adds the picture again.
    require(onAll().DeleteSelectedAssetTags(false));
  }
}

TEST_F(FileOperations, AMoveTakesTheWholeCopiesThatOneBeforeItHasLeft) {
  for (const char* name : {"whole.jpg", "changed.jpg", "recorded.jpg"}) {
    add(first, name, "picture");
    const bool isWhole = std::string_view(name) != "changed.jpg";
    // Both texts have seven letters and the copy gets the times of the source, so the contents
    // alone tell that changed.jpg is not a whole copy.
    const std::string copy = target.write(name, isWhole ? "picture" : "paintin");
    const auto source = platform::fileStatus(files / name);
    require(platform::setFileTimes(copy, source->modified, source->accessed));
    // Leaves the mark that an interrupted move would have left on its copy.
    markAsMoving({.source = file(files / name), .copy = file(copy)});
    if (!platform::readAttribute(copy, "user.folionix.moved-from")) GTEST_SKIP() << "The disk takes no attributes.";
  }
  // Gives the copy named recorded.jpg a record of its own, so it belongs to someone and must not
  // be taken over.
  CInterfacePtr<IAssetAccessCollection> assets;
  require(duGetIAssetAccessCollection(file(target / "recorded.jpg"), assets.out()));
  require(CCataloger(env, first.catalog, first.collection->peekICategories())
              .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr));
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  // Only whole.jpg is reused. The other two are copied again under the number 1 beside the files
  // that were there.
  EXPECT_EQ(platform::listFolder(target.path()).value(),
            (std::vector<std::string>{"changed.jpg", "changed1.jpg", "recorded.jpg", "recorded1.jpg", "whole.jpg"}));
  EXPECT_TRUE(platform::listFolder(files.path())->empty());
  // The mark goes once the move is complete, or a later run might take the file for an unfinished
  // copy.
  EXPECT_FALSE(platform::readAttribute(target / "whole.jpg", "user.folionix.moved-from"));

  // One that had noted its copy, but not deleted the source.
  files.write("whole.jpg", "picture");
  const auto copy = platform::fileStatus(target / "whole.jpg");
  require(platform::setFileTimes(files / "whole.jpg", copy->modified, copy->accessed));
  markAsMoving({.source = file(files / "whole.jpg"), .copy = file(target / "whole.jpg")});
  // Copying takes the attribute along, so the backup carries a mark that was made for another
  // file. The next checks show that such a mark leads to no source.
  require(platform::copyFile(target / "whole.jpg", target / "backup.jpg", platform::Existing::kKeep));
  EXPECT_TRUE(platform::readAttribute(target / "backup.jpg", "user.folionix.moved-from"));
  EXPECT_FALSE(findRemainingSource(env, file(target / "backup.jpg")));
  // Moving to the folder where the file already lies finishes the former move by deleting the
  // source that remained.
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  EXPECT_TRUE(platform::listFolder(files.path())->empty());
}

TEST_F(FileOperations, WhoOwnedAFileMayEditItAfterAnotherUserHasMovedIt) {
  if (::geteuid() != 0) GTEST_SKIP() << "Only root can give files away.";
  add(first, "a.jpg", "picture");
  if (!platform::takesAttributes(target.path())) GTEST_SKIP() << "The disk takes no access lists.";
  // Gives the file to a user and a group that differ from the one who moves it. With 0644 the
  // owner alone may write.
  require(platform::setPermissions(files / "a.jpg", 0644) && ::chown((files / "a.jpg").c_str(), 4321, 4322) == 0);
  require(platform::setPermissions(target.path(), 0755));
  // Opened while still root, so mayWrite needs no rights for the folders above the target.
  const platform::File folder(::open(target.path().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));

  // Changes the user for file access in this thread alone. The file must be opened before root is
  // restored, hence the result is kept in a variable.
  const auto mayWrite = [&](uid_t user) {
    ::setfsuid(user);
    const platform::File opened(::openat(folder.descriptor(), "a.jpg", O_WRONLY | O_CLOEXEC));
    ::setfsuid(0);
    return static_cast<bool>(opened);
  };
  EXPECT_TRUE(mayWrite(4321));
  // A user who had no right to write before gets none by the move.
  EXPECT_FALSE(mayWrite(4323));
}

TEST_F(FileOperations, AMovedFileGetsNoSecondRecordFromARunThatMeetsIt) {
  constexpr int kFiles = 40;
  for (int number = 0; number < kFiles; ++number) {
    add(first, std::to_string(number) + ".jpg", "picture " + std::to_string(number));
  }
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  std::jthread cataloging([&](const std::stop_token& stop) {
    // Files vanish while the other thread reads them, and the errors from that are expected.
    const ErrorCollector someFilesHaveGone;
    while (!stop.stop_requested()) {
      // Visits the target first and the source after it, again and again, so that it meets files
      // at different stages of the move.
      for (const TempFolder* folder : {&target, &files}) {
        CInterfacePtr<IAssetAccessCollection> assets;
        require(duGetIAssetAccessCollection(file(folder->path()), assets.out()));
        CCataloger(env, first.catalog, first.collection->peekICategories())
            .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr);
      }
    }
  });
  EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  cataloging.request_stop();
  // The cataloging must have ended before files and records are counted, as it could still add
  // some.
  cataloging.join();
  EXPECT_EQ(platform::listFolder(target.path())->size(), size_t{kFiles});
  onAll();
  EXPECT_EQ(total(), kFiles);
}

TEST_F(FileOperations, ASourceStaysWhenItsCopyGoesBeforeIt) {
  // The copy is deleted, emptied or overwritten. The last text has seven letters like "picture",
  // so its size alone does not give it away.
  const std::function<void(const std::string& copy)> losses[] = {
      [](const std::string& copy) { std::filesystem::remove(copy); },
      [](const std::string& copy) { std::filesystem::resize_file(copy, 0); },
      [](const std::string& copy) { std::ofstream(copy) << "another"; }};
  for (const auto& lose : losses) {
    const AssetPtr source = file(files.write("a.jpg", "picture"));
    // Notes the state of the source, as a real move does for what it has copied.
    const CopiedFile copied{source, file(target.write("a.jpg", "picture")), platform::fileStatus(files / "a.jpg")};
    SourceRemoval removal(SourceRemoval::XmpFilesGo::kLast);
    bool stays = false;
    // The callback is how the removal tells that this source stays.
    removal.add({env, first.catalog, first.collection->peekICategories()}, {copied}, [&] { stays = true; });
    // The loss falls between noting the copy and deleting the source, the moment in which the last
    // whole file could be lost.
    lose(target / "a.jpg");
    // A source that is kept does not make the whole run fail. The reason is found in the saved
    // error.
    EXPECT_TRUE(removal.finish());
    EXPECT_TRUE(stays && exists(files / "a.jpg"));
    EXPECT_EQ(SavedError::take().code(), static_cast<int32_t>(SelectionError::kCopyHasGone));
  }
}

/// Records come there from lists, also from that of the former catalog, and from other catalogs. Any further copy would
/// get a record without captions.
TEST_F(FileOperations, AStrictCatalogCopiesNoAssetOfItsRecordsTwice) {
  const int32_t id = add(first, "a.jpg");
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env, first.catalog, target.path(), CentralFolderUse::kStrict));
  cataloging::createSourceFields(env, first.catalog);
  // The first call brings the file into the central folder. The second finds the record already
  // pointing there and must not make another copy.
  for (const char* copied : {"from elsewhere", "from the folder itself"}) {
    EXPECT_TRUE(duSynchronizeStrictCatalog(stored(first, id).as<IAssetTag>().get(), env, 0));
    EXPECT_EQ(platform::listFolder(target.path())->size(), 1u) << copied;
  }
  CInterfacePtr<IAssetAccessCollection> originals;
  ASSERT_TRUE(duGetIAssetAccessCollection(file(files.path()), originals.out()));
  // Cataloging the original again succeeds, but is recognized as the asset that the record already
  // has, so neither a record nor a file is added.
  EXPECT_TRUE(CCataloger(env, first.catalog, first.collection->peekICategories())
                  .CatalogAssets(nullptr, originals, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr));
  EXPECT_EQ(total(), 1);
  EXPECT_EQ(platform::listFolder(target.path())->size(), 1u);
}

/// As other programs write them: "a.xmp" for the raw picture and its JPEG, and one more for the JPEG alone.
class XmpFiles : public FileOperations {
 protected:
  using Names = std::vector<std::string>;

  // Neither file gets a record here, so a test that wants one for them has to add it.
  XmpFiles() {
    files.write("a.xmp", "both");
    files.write("a.jpg.xmp", "JPEG");
  }

  static Names namesIn(const TempFolder& folder) { return platform::listFolder(folder.path()).value(); }

  void moveTo(const TempFolder& folder) {
    EXPECT_TRUE(onAll(file(folder.path())).MoveSelectedAssets(false, nullptr));
    EXPECT_EQ(pendingErrorCode(), 0);
  }

  void copyMembersOf(const std::string& archive) {
    CInterfacePtr<IAssetAccessCollection> assets;
    require(duGetIAssetAccessCollection(file(archive), assets.out()));
    std::vector<int32_t> ids;
    // Captures nothing, so the list of ids comes in through the data pointer. It notes added
    // assets and passes over other reports.
    const auto hear = [](IAssetTagCollection*, assetProcessingMethod method, IAssetAccess*, int32_t id, int32_t,
                         int32_t, void* data) {
      if (method == kAssetAdded) static_cast<std::vector<int32_t>*>(data)->push_back(id);
    };
    require(CCataloger(env, first.catalog, first.collection->peekICategories())
                .CatalogAssets(nullptr, assets, {}, 0, hear, &ids, CCataloger::kNoCategory, false, nullptr));
    // The first id is that of the archive itself, as it is reported before its members.
    ids.erase(ids.begin());  // The archive would keep them together.
    // The helper works through the ids in the order of the archive, which is what several tests
    // below depend on.
    CSelectionHelper members(session, env, first.catalog, first.collection->peekIAssetTagCollection(), nullptr, &ids,
                             file(target.path()), false);
    EXPECT_TRUE(members.CopySelectedAssets(false, nullptr));
  }
};

TEST_F(XmpFiles, FollowTheirPictureAndStayForTheOther) {
  const int32_t jpeg = add(first, "a.jpg");
  // The raw picture is on the disk but has no record yet, and still it counts as an owner of
  // a.xmp.
  files.write("a.raw", "raw");
  moveTo(target);
  EXPECT_EQ(namesIn(target), (Names{"a.jpg", "a.jpg.xmp", "a.xmp"}));
  // The target has got a copy of a.xmp, while the original stays for the raw picture. The file of
  // the JPEG alone has moved.
  EXPECT_EQ(namesIn(files), (Names{"a.raw", "a.xmp"}));

  const int32_t raw = add(first, "a.raw", "raw");
  moveTo(target);
  // The raw picture finds its XMP file in the target already, so there is no a1.xmp, and the
  // source can go at last.
  EXPECT_EQ(namesIn(target), (Names{"a.jpg", "a.jpg.xmp", "a.raw", "a.xmp"}));
  EXPECT_TRUE(namesIn(files).empty());
  // Compares both paths at once by joining them.
  EXPECT_EQ(pathOf(first, jpeg) + pathOf(first, raw), target / "a.jpg" + (target / "a.raw"));
  EXPECT_EQ(target.read("a.xmp") + target.read("a.jpg.xmp"), "bothJPEG");
}

TEST_F(XmpFiles, GoToTheFolderOfAStrictCatalogTooAndOnlyOnce) {
  // The XMP file has a record of its own besides following the picture, so two ways lead to a copy
  // of it.
  const std::vector ids{add(first, "a.jpg"), add(first, "a.xmp", "both")};
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env, first.catalog, target.path(), CentralFolderUse::kStrict));
  // The picture comes first and brings a.xmp along. The second call has to find that copy and
  // point the record at it.
  for (const int32_t id : ids) {
    EXPECT_TRUE(duSynchronizeStrictCatalog(stored(first, id).as<IAssetTag>().get(), env, 0));
  }
  EXPECT_EQ(namesIn(target), (Names{"a.jpg", "a.jpg.xmp", "a.xmp"}));
  EXPECT_EQ(pathOf(first, ids[1]), target / "a.xmp");
}

TEST_F(XmpFiles, StayForTheRawPicturesThatTheyName) {
  // The same statement once as an attribute and once as an element, since both spellings are valid
  // in XMP.
  files.write("a.xmp", R"(<rdf:Description photoshop:SidecarForExtension="CR2"/>)");
  files.write("b.xmp", "<photoshop:SidecarForExtension>CR2</photoshop:SidecarForExtension>");
  for (const char* name : {"a.jpg", "b.jpg"}) add(first, name);
  moveTo(target);
  // The JPEGs leave without these two, although the names match, because the files say that they
  // belong to a CR2 picture. The fixture's a.jpg.xmp has gone along.
  EXPECT_EQ(namesIn(files), (Names{"a.xmp", "b.xmp"}));
  for (const char* name : {"a.cr2", "b.cr2"}) add(first, name, "raw");
  // Has the right name but not the ending that a.xmp names, so it does not hold the XMP file back.
  files.write("a.tif", "not in the catalog");
  moveTo(target);
  EXPECT_EQ(namesIn(files), (Names{"a.tif"}));
}

TEST_F(XmpFiles, OfRawPicturesAloneLetTheseFollowTheirJpegs) {
  // Forces a new name on the JPEG, while b.nef and b.xmp would be free.
  target.write("b.jpg", "stranger");
  files.write("b.xmp", R"(<rdf:Description photoshop:SidecarForExtension="NEF"/>)");
  for (const char* name : {"b.jpg", "b.nef"}) add(first, name);
  moveTo(target);
  // All three get the number 1. The raw picture has to follow its JPEG to the new name even though
  // the XMP file names the raw picture alone.
  EXPECT_EQ(namesIn(target), (Names{"b.jpg", "b1.jpg", "b1.nef", "b1.xmp"}));
}

TEST_F(XmpFiles, OfFurtherDevelopmentsFollowUnderTheNewName) {
  target.write("a.jpg", "stranger");
  // The numbers have a gap at 03, so a search that stops at the first missing number would lose
  // a_04.jpg.xmp.
  for (const char* name : {"a_01.jpg.xmp", "a_02.jpg.xmp", "a_04.jpg.xmp"}) files.write(name, name);
  // With this picture beside it, a_02.jpg.xmp describes another file and is no further development
  // of a.jpg.
  files.write("a_02.jpg", "another picture");
  add(first, "a.jpg");
  moveTo(target);
  // The number goes before the suffix, so a_01.jpg.xmp becomes a1_01.jpg.xmp and still matches
  // a1.jpg.
  EXPECT_EQ(namesIn(target), (Names{"a.jpg", "a1.jpg", "a1.jpg.xmp", "a1.xmp", "a1_01.jpg.xmp", "a1_04.jpg.xmp"}));
  EXPECT_EQ(target.read("a1_04.jpg.xmp"), "a_04.jpg.xmp");
  EXPECT_EQ(namesIn(files), (Names{"a_02.jpg", "a_02.jpg.xmp"}));
}

TEST_F(XmpFiles, OfFurtherDevelopmentsDescribeNoStranger) {
  for (const bool hasItsOwn : {false, true}) {
    const TempFolder folder;
    // Here a.jpg itself would be free. But a_01.jpg.xmp would then lie beside this picture and
    // seem to describe it, so the moved files have to take the number 1.
    folder.write("a_01.jpg", "stranger");
    if (hasItsOwn) folder.write("a_01.jpg.xmp", "of the stranger");
    files.write("a_01.jpg.xmp", "second development");
    add(first, "a.jpg");
    moveTo(folder);
    EXPECT_TRUE(exists(folder / "a1.jpg"));
    EXPECT_EQ(folder.read("a1_01.jpg.xmp"), "second development");
    // In the folder that had none, no XMP file has appeared beside the stranger. In the other the
    // stranger's own is still there.
    EXPECT_EQ(exists(folder / "a_01.jpg.xmp"), hasItsOwn);
    require(onAll().DeleteSelectedAssetTags(false));
  }
}

TEST_F(XmpFiles, GoWithTheirPictureUnlessTheyMayStillBeCataloged) {
  using enum SourceRemoval::XmpFilesGo;
  const CatalogPlace place{env, first.catalog, first.collection->peekICategories()};
  // The order matters: the first mode leaves a.xmp on the disk, and the second deletes that same
  // file.
  for (const auto mode : {kAfterTheirOwnTurn, kWithTheirAssets}) {
    SourceRemoval removal(mode);
    // Sources without copies, as for a plain deletion, so there is nothing to compare them with.
    removal.add(place, {{.source = file(files.write("a.jpg", "picture"))}, {.source = file(files / "a.xmp")}}, {});
    EXPECT_TRUE(removal.deleteAll());
    EXPECT_FALSE(exists(files / "a.jpg"));
    // One mode leaves the XMP file because its own turn may still come. The other takes it with
    // the picture.
    EXPECT_EQ(exists(files / "a.xmp"), mode == kAfterTheirOwnTurn);
  }
}

/// In both orders, and in a folder that holds the files of a stranger.
TEST_F(XmpFiles, TakeTheirOwnRecordsAlong) {
  // The last list has no record for a.xmp in the first catalog, so there the file moves merely as
  // a companion.
  for (const Names& names : {Names{"a.jpg", "a.xmp", "a.raw"}, {"a.xmp", "a.raw", "a.jpg"}, {"a.raw", "a.jpg"}}) {
    const TempFolder folder;
    folder.write("a.jpg", "stranger");
    folder.write("a.xmp", "of the stranger");
    // Written anew, because the round before has moved it away.
    files.write("a.xmp", "both");
    // A second record of the same file in the other catalog, which has to follow as well.
    const int32_t xmp = add(second, "a.xmp", "both");
    for (const std::string& name : names) add(first, name, name == "a.xmp" ? "both" : "picture");
    moveTo(folder);
    EXPECT_EQ(folder.read("a.xmp"), "of the stranger");
    EXPECT_EQ(folder.read("a1.xmp"), "both");
    EXPECT_EQ(pathOf(second, xmp), folder / "a1.xmp");
    // There is no a2.xmp, so the file was moved once, although a picture and its own records each
    // ask for it.
    EXPECT_TRUE(exists(folder / "a1.jpg") && exists(folder / "a1.raw") && !exists(folder / "a2.xmp"));
    EXPECT_FALSE(exists(files / "a.xmp"));
    require(onAll().DeleteSelectedAssetTags(false));
  }
}

TEST_F(XmpFiles, TakeARecordAlongThatIsNotChosen) {
  const int32_t xmp = add(second, "a.xmp", "both");
  // Lets the record read its file first, so that it is known to belong to this very one.
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  const int32_t picture = add(first, "a.jpg");
  int32_t catalogID = 0;
  ASSERT_TRUE(duGetDatabaseID(first.catalog.get(), &catalogID));
  CSelectionHelper helper(both, nullptr, false, file(target.path()));
  // Leaves the XMP record out of the choice. It must follow all the same, or it would point at a
  // file that is gone.
  helper.SetExternalWorkingList({{catalogID, picture}});
  EXPECT_TRUE(helper.MoveSelectedAssets(false, nullptr));
  EXPECT_FALSE(exists(files / "a.xmp"));
  EXPECT_EQ(pathOf(second, xmp), target / "a.xmp");
}

TEST_F(XmpFiles, ThatAnotherProgramHasChangedAreStillNewAfterFollowing) {
  constexpr platform::Timestamp kTime{1'000'000'000};
  const int32_t id = add(first, "a.xmp", "both");
  // A fixed time, so that the change below can keep it and differ in the contents alone.
  require(platform::setFileTimes(files / "a.xmp", kTime, {}));
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  // Source and copy both get the text of the other program, as after a move of the changed file.
  for (const TempFolder* folder : {&files, &target}) {
    require(platform::setFileTimes(folder->write("a.xmp", "both, and more"), kTime, {}));
  }
  const CatalogPlace place{env, first.catalog, first.collection->peekICategories()};
  // Does by hand the step of a move that turns the records to the new place.
  ASSERT_TRUE(place.pointAt(place.recordsOf(file(files / "a.xmp")), file(target / "a.xmp")));
  ASSERT_EQ(pathOf(first, id), target / "a.xmp");
  CXString known;
  stored(first, id)->getString(uid::kAssetModificationID, &known);
  // The stored ID must still differ from that of the file. If the step above had refreshed it, the
  // next update would pass over the change.
  EXPECT_NE(known, modificationID(target / "a.xmp"));
}

TEST_F(XmpFiles, AreCopiedOnce) {
  // The XMP file is reached three times: by the JPEG, by the raw picture and by its own record.
  for (const char* name : {"a.jpg", "a.raw", "a.xmp"}) add(first, name);
  EXPECT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  EXPECT_EQ(namesIn(target), (Names{"a.jpg", "a.jpg.xmp", "a.raw", "a.xmp"}));
  // Nothing has left the source, and no file with a number has appeared in the target.
  EXPECT_EQ(namesIn(files), namesIn(target));
}

/// The folder has a picture of that name from another day.
TEST_F(XmpFiles, DescribeNoStranger) {
  // Raw picture first and JPEG first, since the raw picture's name is free and it could settle
  // there before the JPEG meets the stranger.
  for (const Names& names : {Names{"a.cr2", "a.jpg"}, {"a.jpg", "a.cr2"}}) {
    const TempFolder folder;
    folder.write("a.jpg", "stranger");
    // An a1.xmp would seem to describe this picture, so the number 1 is skipped and the group gets
    // 2.
    folder.write("a1.png", "another");
    files.write("a.xmp", "both");
    for (const std::string& name : names) add(first, name, "picture");
    moveTo(folder);
    EXPECT_EQ(namesIn(folder), (Names{"a.jpg", "a1.png", "a2.cr2", "a2.jpg", "a2.jpg.xmp", "a2.xmp"}));
    EXPECT_EQ(folder.read("a.jpg"), "stranger");
    EXPECT_TRUE(namesIn(files).empty());
    require(onAll().DeleteSelectedAssetTags(false));
    // The move has taken this file of the fixture away, and the second round needs it again.
    files.write("a.jpg.xmp", "JPEG");
  }
}

/// Also when they come one after the other, or somebody has corrected the time of the JPEG alone.
TEST_F(FileOperations, ARawPictureStaysWithItsJpegBesideAnotherPhotoOfThatName) {
  // Makes a small picture with the given time of day as the moment when it was taken.
  const auto photo = [](const std::string& format, const std::string& time) {
    const TempFolder folder;
    const std::string path = folder / ("a." + format);
    runTool({"convert", "-size", "8x8", "xc:teal", path});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 " + time, path});
    return readTestFile(path);
  };
  // A TIFF file that later gets the ending cr2, which gives the test a raw picture with a readable
  // moment.
  const std::string raw = photo("tif", "10:00:11");
  const std::string jpeg = photo("jpg", "10:00:11");
  // Seven minutes later than its raw picture, as after a correction of the JPEG alone.
  const std::string corrected = photo("jpg", "10:07:11");
  const std::string stranger = photo("jpg", "12:34:56");
  struct Pair {
    std::string raw;
    std::string jpeg;
    bool isRawFirst;
    bool comeTogether;
    // The last pair turns this off to show that without a stranger both keep their names.
    bool meetStranger = true;
  };
  for (const Pair& pair : {Pair{raw, jpeg, true, true}, Pair{raw, jpeg, false, true}, Pair{raw, jpeg, true, false},
                           Pair{raw, jpeg, false, false}, Pair{"without a moment", jpeg, true, true},
                           Pair{raw, corrected, false, true}, Pair{raw, corrected, true, true, false}}) {
    const TempFolder folder;
    if (pair.meetStranger) folder.write("a.jpg", stranger);
    const auto move = [&] { EXPECT_TRUE(onAll(file(folder.path())).MoveSelectedAssets(false, nullptr)); };
    for (const bool isRaw : {pair.isRawFirst, !pair.isRawFirst}) {
      add(first, isRaw ? "a.cr2" : "a.jpg", isRaw ? pair.raw : pair.jpeg);
      // Moves after each file if they are to come one after the other, so the second has to find
      // the first in the target.
      if (!pair.comeTogether) move();
    }
    move();
    using Names = std::vector<std::string>;
    // With the stranger there, the raw picture becomes a1.cr2 even when it comes first and alone,
    // although a.cr2 would be free. Beside a.jpg it would pass for the raw version of that photo.
    EXPECT_EQ(platform::listFolder(folder.path()).value(),
              pair.meetStranger ? (Names{"a.jpg", "a1.cr2", "a1.jpg"}) : (Names{"a.cr2", "a.jpg"}));
    require(onAll().DeleteSelectedAssetTags(false));
  }

  // Sorted by name, the stranger's edits come before all photos.
  add(first, "y/a.aae", "edits");
  add(first, "x/a.cr2", raw);
  add(first, "x/a.jpg", jpeg);
  add(first, "y/a.jpg", stranger);
  ASSERT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  // The edits and the photo from y keep the name a, and the pair from x gets the number 1,
  // although its files come before the photo of y.
  EXPECT_EQ(platform::listFolder(target.path()).value(),
            (std::vector<std::string>{"a.aae", "a.jpg", "a1.cr2", "a1.jpg"}));
  EXPECT_EQ(target.read("a.jpg"), stranger);
}

TEST_F(FileOperations, APhotoStaysWithItsMovieBesideAnotherMovieOfThatName) {
  const auto film = [&](const std::string& path, const std::string& day) {
    // Writes a very short movie whose metadata hold the day on which it was made.
    runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", "color=s=16x16:d=0.1", "-metadata",
             "creation_time=2024-05-" + day + "T10:00:11Z", path});
  };
  // A movie of the first day lies in the target. The photo and its own movie are of the second.
  film(target / "a.mov", "01");
  require(platform::setFileTimes(target / "a.mov", platform::Timestamp{1'000'000'000}, {}));
  film(files / "a.mov", "02");
  runTool({"convert", "-size", "8x8", "xc:teal", files / "a.jpg"});
  runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:02 10:00:11", files / "a.jpg"});
  for (const char* name : {"a.jpg", "a.mov"}) add(first, name, files.read(name));
  ASSERT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  // The name a.jpg is free, but beside the other movie the photo would seem to belong to that one,
  // so it takes the number of its own movie.
  EXPECT_EQ(platform::listFolder(target.path()).value(), (std::vector<std::string>{"a.mov", "a1.jpg", "a1.mov"}));
}

TEST_F(FileOperations, FilesOfOneNameStayTogetherWhenThoseOfSeveralFoldersAreSortedByName) {
  // Each file holds its own path as text, so the copies tell where they came from. The order is
  // that of a list sorted by name, which mixes the folders.
  for (const char* path : {"y/a.jpg", "z/a.jpg", "x/a.mov.json", "x/a.mov", "y/a.mov", "z/a.mov"})
    add(first, path, path);
  ASSERT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  std::map<std::string, std::string> sources;
  for (const char* name : {"a.jpg", "a.mov", "a1.jpg", "a1.mov", "a2.mov", "a2.mov.json"})
    sources[name] = target.read(name);
  // The files of y come first and keep the name, those of z get 1 and those of x get 2. The json
  // file of x is met before its movie and must still end up with the same number.
  EXPECT_EQ(sources, (std::map<std::string, std::string>{{"a.jpg", "y/a.jpg"},
                                                         {"a.mov", "y/a.mov"},
                                                         {"a1.jpg", "z/a.jpg"},
                                                         {"a1.mov", "z/a.mov"},
                                                         {"a2.mov", "x/a.mov"},
                                                         {"a2.mov.json", "x/a.mov.json"}}));
}

/// Also where the first ones have different endings.
TEST_F(FileOperations, FilesOfOneNameShareItWithThoseOfAnotherFolderOnlyIfAllCan) {
  // For a, both folders have a PDF file, so one folder has to give way as a whole. For b the
  // endings differ and nothing collides.
  for (const char* path : {"x/a.ai", "y/a.eps", "x/a.pdf", "y/a.pdf", "x/b.ai", "y/b.pdf"}) add(first, path, path);
  runTool({"convert", "-size", "8x8", "xc:teal", files / "c.jpg"});
  runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:02 10:00:11", files / "c.jpg"});
  add(first, "x/c.jpg", files.read("c.jpg"));
  // Tells no moment by which it could be matched with the photo of the other folder.
  add(first, "y/c.mov", "1234ftypqt  movie");
  ASSERT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  // From y the file a.eps becomes a1.eps although its name was free, since a.pdf of the same
  // folder needs the number. The two files named b share the name. The movie becomes c1.mov, or it
  // would pass for the movie of the photo c.jpg.
  EXPECT_EQ(platform::listFolder(target.path()).value(),
            (std::vector<std::string>{"a.ai", "a.pdf", "a1.eps", "a1.pdf", "b.ai", "b.pdf", "c.jpg", "c1.mov"}));
  EXPECT_EQ(target.read("a1.pdf"), "y/a.pdf");
}

/// Sorted by name or by the date taken, it comes before them.
TEST_F(FileOperations, WhatTellsNoMomentKeepsItsNameForItsPhoto) {
  // The picture is made in a folder of its own under the name a.jpg, and then its bytes are stored
  // under the wanted path, so the ending need not match the format.
  const auto photo = [&](const std::string& path, const std::string& time) {
    const TempFolder folder;
    runTool({"convert", "-size", "8x8", "xc:teal", folder / "a.jpg"});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 " + time, folder / "a.jpg"});
    add(first, path, folder.read("a.jpg"));
  };
  for (const std::string name : {"a.AAE", "a.XMP"}) {
    const TempFolder folder;
    // Added before the photos and without a moment of its own, so at its turn just the folder
    // tells to whom it belongs.
    add(first, "one/" + name, "about one");
    // Comes between the file and its photo, and would get the name a if the first file did not
    // keep it for its own folder.
    photo("two/a.heic", "10:00:11");
    photo("one/a.jpg", "12:34:56");
    EXPECT_TRUE(onAll(file(folder.path())).CopySelectedAssets(false, nullptr));
    // In this list capital letters sort before small ones, so the expected order holds for both
    // names.
    EXPECT_EQ(platform::listFolder(folder.path()).value(), (std::vector<std::string>{name, "a.jpg", "a1.heic"}));
    require(onAll().DeleteSelectedAssetTags(false));
    // Without this the file of the first round would still lie beside one/a.jpg in the second.
    platform::removeFile(files / ("one/" + name));
  }
}

TEST_F(FileOperations, WhatIsNotedAboutAPhotoFollowsItToANewName) {
  using Names = std::vector<std::string>;
  for (const auto operation : {&CSelectionHelper::CopySelectedAssets, &CSelectionHelper::MoveSelectedAssets}) {
    // Once the photos come before their notes and once after them, as in a list sorted the other
    // way round.
    for (const Names& order :
         {Names{"a.jpg", "a.jpg.json", "b.jpg", "b.jpg.json"}, Names{"b.jpg.json", "b.jpg", "a.jpg.json", "a.jpg"}}) {
      const TempFolder folder;
      folder.write("a.jpg", "stranger");
      for (const std::string& name : order) add(first, name, name);
      EXPECT_TRUE((onAll(file(folder.path())).*operation)(false, nullptr));
      // Only a.jpg collides, so its note becomes a1.jpg.json, while the two files of b keep their
      // names.
      EXPECT_EQ(platform::listFolder(folder.path()).value(),
                (Names{"a.jpg", "a1.jpg", "a1.jpg.json", "b.jpg", "b.jpg.json"}));
      // The text is the former name, which shows that the note of a was renamed and not that of b.
      EXPECT_EQ(folder.read("a1.jpg.json"), "a.jpg.json");
      require(onAll().DeleteSelectedAssetTags(false));
    }
  }
}

/// A run that is cancelled, or finds the disk full, leaves behind what comes later.
TEST_F(FileOperations, WhatIsNotedAboutAPhotoFollowsItAtOnce) {
  // Two notes want the same name. The one that belongs to the photo has to get it, and the other
  // folder's must not come between them.
  for (const char* path : {"one/a.jpg", "one/a.jpg.json", "two/a.jpg.json"}) add(first, path, path);
  ASSERT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  EXPECT_EQ(target.read("a.jpg.json"), "one/a.jpg.json");
}

TEST_F(XmpFiles, ThatGoAloneDescribeNoStrangerEither) {
  // Has no record and is not moved, so the XMP file goes without its picture.
  files.write("a.jpg", "picture that stays");
  target.write("a.jpg", "stranger");
  const int32_t id = add(first, "a.xmp", "both");
  moveTo(target);
  // The name a.xmp is free in the target, but there it would describe the stranger. So the file
  // takes the first number that has no picture.
  EXPECT_EQ(pathOf(first, id), target / "a1.xmp");
  EXPECT_EQ(namesIn(target), (Names{"a.jpg", "a1.xmp"}));
}

TEST_F(XmpFiles, InAnArchiveAreCopiedOnceToo) {
  files.write("a.jpg", "picture");
  // With -j the archive holds the bare names, so both members lie side by side in it.
  runTool({"zip", "-q", "-j", files / "a.zip", files / "a.jpg", files / "a.xmp"});
  copyMembersOf(files / "a.zip");
  // The XMP file is copied as the picture's companion and has a record of its own as well, yet
  // there is no a1.xmp.
  EXPECT_EQ(namesIn(target), (Names{"a.jpg", "a.xmp"}));
}

/// Neither an XMP file that comes before its picture nor a raw picture, although their names are free.
TEST_F(XmpFiles, FromAnArchiveJoinNoStranger) {
  const auto photo = [&](const std::string& name, const std::string& time) {
    runTool({"convert", "-size", "8x8", "xc:teal", files / name});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 " + time, files / name});
  };
  files.write("two/a.xmp", "both");
  std::filesystem::create_directory(files / "one");
  // The two folders hold photos of different moments, so nothing from the second may join the
  // first under the name a.
  photo("one/a.jpg", "10:00:11");
  photo("two/a.tif", "12:34:56");
  runTool({"convert", "-size", "16x16", files / "two/a.tif", files / "two/a.jpg"});
  // The shell gets the folder as its argument $0. The members are listed by hand, because their
  // order counts: the XMP file and the raw picture come before the JPEG whose name collides.
  runTool({"sh", "-c", "cd \"$0\" && zip -q a.zip one/a.jpg two/a.xmp two/a.tif two/a.jpg", files.path()});
  copyMembersOf(files / "a.zip");
  // The whole second folder gets the number 1, also the two files whose names were free.
  EXPECT_EQ(namesIn(target), (Names{"a.jpg", "a1.jpg", "a1.tif", "a1.xmp"}));
  EXPECT_EQ(target.read("a.jpg"), files.read("one/a.jpg"));
}

TEST_F(XmpFiles, AndPhotosFromAnArchiveStayWithTheirMoviesBesideOthers) {
  const auto film = [](const std::string& path, const char* length) {
    runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", std::string("testsrc=s=64x64:d=") + length,
             "-metadata", "creation_time=2024-05-01T10:00:11Z", path});
  };
  // Both movies claim the same moment, so their length and contents have to show that they are
  // different ones.
  film(target / "a.mov", "1");
  film(files / "a.mov", "0.1");
  runTool({"convert", "-size", "8x8", "xc:teal", files / "a.jpg"});
  runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:02 10:00:11", files / "a.jpg"});
  runTool({"zip", "-q", "-j", files / "a.zip", files / "a.jpg", files / "a.mov"});
  copyMembersOf(files / "a.zip");
  // The photo comes first in the archive and must already take the number that its movie will
  // need.
  EXPECT_EQ(namesIn(target), (Names{"a.mov", "a1.jpg", "a1.mov"}));
}

/// So do those that only a server reaches.
TEST_F(XmpFiles, AndAllOthersOfOneNameStayTogetherFromFoldersOfAnArchive) {
  for (const char* path : {"one/a.ai", "three/a.aae", "three/a.ai", "three/a.eps", "three/a.ai.json"})
    files.write(path, path);
  // The shell sorts the names, so three/a.aae comes before three/a.ai. Its own name is free, and
  // only the file after it collides with the first folder.
  runTool({"sh", "-c", "cd \"$0\" && zip -q a.zip one/a.ai three/*", files.path()});
  copyMembersOf(files / "a.zip");
  // One collision moves the four files of that folder to the number 1 together, the note with its
  // double ending included.
  EXPECT_EQ(namesIn(target), (Names{"a.ai", "a1.aae", "a1.ai", "a1.ai.json", "a1.eps"}));
  EXPECT_EQ(target.read("a.ai"), "one/a.ai");
}

TEST_F(XmpFiles, AndAPhotosMovieStaysWithItWhenAnotherComesBetweenThem) {
  for (const char* path : {"one/a.heic", "one/a.mov", "two/a.mov"}) files.write(path, path);
  // Puts the strange movie between the photo and its own.
  runTool({"sh", "-c", "cd \"$0\" && zip -q a.zip one/a.heic two/a.mov one/a.mov", files.path()});
  copyMembersOf(files / "a.zip");
  EXPECT_EQ(namesIn(target), (Names{"a.heic", "a.mov", "a1.mov"}));
  // The movie of the photo has got the name, although the other one came earlier and could have
  // taken it.
  EXPECT_EQ(target.read("a.mov"), "one/a.mov");
}

TEST_F(XmpFiles, AreDeletedWithTheLastPicture) {
  // Adds the picture just before its deletion, so at that time the other one is known from the
  // disk alone.
  const auto deletePicture = [&](const char* name) {
    add(first, name);
    EXPECT_TRUE(onAll().DeleteSelectedAssetTagsAndAssets());
    EXPECT_EQ(pendingErrorCode(), 0);
  };
  files.write("a.raw", "raw");
  deletePicture("a.jpg");
  // The file of the JPEG alone goes with it. The shared a.xmp stays, because a raw picture without
  // a record counts as well.
  EXPECT_EQ(namesIn(files), (Names{"a.raw", "a.xmp"}));
  deletePicture("a.raw");
  EXPECT_TRUE(namesIn(files).empty());
}

TEST_F(XmpFiles, OfTheirOwnRecordsAreNeverLost) {
  CInterfacePtr<IAssetAccessCollection> assets;
  const CatalogPlace place{env, first.catalog, first.collection->peekICategories()};
  require(duGetIAssetAccessCollection(file(files / "a.xmp"), assets.out()));
  // Catalogs the XMP file in the usual way, so the record knows its file as a real one would.
  require(CCataloger(env, place.catalog, place.categories)
              .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr));
  const int32_t xmp = place.recordsOf(file(files / "a.xmp")).ids.at(0);
  const std::vector<int32_t> picture{add(first, "a.jpg")};
  // Chooses the picture alone. The list of ids lives in the test and outlasts the helpers that get
  // its address.
  const auto onPicture = [&](IAssetAccess* destination) {
    return CSelectionHelper(session, env, first.catalog, first.collection->peekIAssetTagCollection(), nullptr, &picture,
                            destination, false);
  };
  EXPECT_TRUE(onPicture(file(target.path())).MoveSelectedAssets(false, nullptr));
  EXPECT_TRUE(namesIn(files).empty());
  // The record that was not chosen points at the new place.
  EXPECT_EQ(pathOf(first, xmp), target / "a.xmp");
  EXPECT_TRUE(onPicture(nullptr).DeleteSelectedAssetTagsAndAssets());
  // Deletion treats the XMP file otherwise than a move does: with a record of its own it stays
  // when its picture goes.
  EXPECT_EQ(namesIn(target), Names{"a.xmp"});
}

TEST_F(FileOperations, RecordsThatShareAFileTurnItOnceAndMoveTogether) {
  const std::string original = picture(quadrantArguments(64, 32));
  // Three records in two catalogs for one and the same file.
  const std::pair<OpenCatalog*, int32_t> records[] = {{&first, add(first, "a.jpg", original)},
                                                      {&first, add(first, "a.jpg", original)},
                                                      {&second, add(second, "a.jpg", original)}};
  // If the file were turned for each record, three quarter turns would add up to 270 degrees.
  ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(JpegTransform::kRotate90));
  EXPECT_EQ(pendingErrorCode(), 0);
  // With sides of 64 and 32 the picture consists of whole blocks, so jpegtran can turn it without
  // loss and the result can be compared byte by byte.
  runTool({"jpegtran", "-rotate", "90", "-copy", "all", "-outfile", target / "expected.jpg",
           catalogs.write("original.jpg", original)});
  EXPECT_EQ(files.read("a.jpg"), target.read("expected.jpg"));

  ASSERT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(pendingErrorCode(), 0);
  for (const auto& [catalog, id] : records) {
    EXPECT_EQ(pathOf(*catalog, id), target / "a.jpg");
    int32_t width = 0;
    stored(*catalog, id)->getLong(uid::kHorizontalPixels, &width);
    // The picture was 64 wide and 32 high, so after the quarter turn each record must tell a width
    // of 32.
    EXPECT_EQ(width, 32);
  }
}

TEST_F(FileOperations, RecordsThatAreNotChosenFollowTheirFileToo) {
  const int32_t chosen = add(first, "a.jpg", "picture");
  const std::pair<OpenCatalog*, int32_t> others[] = {{&first, add(first, "a.jpg", "picture")},
                                                     {&second, add(second, "a.jpg", "picture")}};
  // The records read their file, so that they can later be recognized as belonging to it.
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  int32_t catalogID = 0;
  ASSERT_TRUE(duGetDatabaseID(first.catalog.get(), &catalogID));
  // A new helper for each try, with one record chosen. It hands back the error and clears it for
  // the next try.
  const auto move = [&] {
    CSelectionHelper helper(both, nullptr, false, file(target.path()));
    helper.SetExternalWorkingList({{catalogID, chosen}});
    EXPECT_TRUE(helper.MoveSelectedAssets(false, nullptr));
    return SavedError::take().code();
  };
  {
    platform::File holder = platform::File::open(files / "a.jpg", platform::FileAccess::kRead);
    // Holds the file against deletion until the end of this block.
    ASSERT_TRUE(holder.tryLock(platform::FileLock::kExclusive));
    EXPECT_NE(move(), 0) << "the file cannot be deleted";
    // The move is undone as a whole: the other records still name the source, and the copy has
    // been removed.
    for (const auto& [catalog, id] : others) EXPECT_EQ(pathOf(*catalog, id), files / "a.jpg");
    EXPECT_FALSE(exists(target / "a.jpg"));
  }
  // The lock is gone with its holder, so the same move now succeeds and takes the records along
  // that were not chosen.
  EXPECT_EQ(move(), 0);
  EXPECT_FALSE(exists(files / "a.jpg"));
  for (const auto& [catalog, id] : others) EXPECT_EQ(pathOf(*catalog, id), target / "a.jpg");
}

/// Its catalog doesn't know yet that the photo was renamed, and the next one has got the name.
TEST_F(FileOperations, TheRecordOfAFormerPhotoDoesNotFollowTheOneThatHasItsNameNow) {
  const int32_t former = add(second, "1.jpg", picture(quadrantArguments(64, 32)));
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  // Renamed outside of the catalog, so the record still names 1.jpg, where another photo will soon
  // lie.
  std::filesystem::rename(files / "1.jpg", files / "Rome.jpg");
  // The former record must be recognized as a stranger both when it is looked up for the moved
  // file and when it is part of the selection itself.
  for (const bool isChosenToo : {false, true}) {
    SCOPED_TRACE(isChosenToo);
    const int32_t next = add(first, "1.jpg", picture("-size 90x60 plasma:red-yellow"));
    const TempFolder folder;
    CSelectionHelper helper = onAll(file(folder.path()));
    int32_t catalogID = 0;
    ASSERT_TRUE(duGetDatabaseID(first.catalog.get(), &catalogID));
    if (!isChosenToo) helper.SetExternalWorkingList({{catalogID, next}});
    ASSERT_TRUE(helper.MoveSelectedAssets(false, nullptr));
    EXPECT_EQ(pathOf(first, next), folder / "1.jpg");
    // Still names the place it had before. Had it followed, the record would show the wrong photo.
    EXPECT_EQ(referencedFile(env, stored(second, former).as<IAssetTag>())->path, files / "1.jpg");
  }
}

/// Cameras give the files of every card the same names, and the system mounts every card in the same place.
TEST_F(FileOperations, TheRecordOfAnotherCardDoesNotFollowAFileThatIsMoved) {
  const int32_t id = add(first, "1.jpg");
  // The record names the same path as the first, so the path cannot tell the two apart.
  const int32_t other = first.add("1.jpg", [&](IAssetTag* tag) {
    CInterfacePtr<IAsset> asset;
    CInterfacePtr<IAssetRef> reference;
    require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())));
    require(SUCCEEDED(asset->SetFromAssetAccess(file(files / "1.jpg"))));
    require(SUCCEEDED(asset->GetRef(0, 0, reference.out())));
    // There is no second card at hand, so the reference is written out, changed to name another
    // one, and loaded again.
    const auto stream = newMemoryStream();
    require(SUCCEEDED(reference->SaveToPack(stream)));
    Pack pack = Pack::fromBytes(streams::readAll(stream).value());
    pack.putString("VUID"_fcc, u"another card");
    pack.putInt64("FMod"_fcc, 1);
    require(upkSwap(pack.get(), false) && SUCCEEDED(reference->LoadFromPack(newMemoryStream(pack.bytes()))));
    require(SUCCEEDED(tag->setAsset(asset)));
  });
  auto helper = onAll(file(target.path()));
  ASSERT_TRUE(helper.MoveSelectedAssets(false, nullptr));
  // The record of the other card was chosen as well. It counts as failed, while the move as a
  // whole succeeds.
  EXPECT_EQ(helper.countFailedRecords(), 1);
  EXPECT_EQ(pathOf(first, id), target / "1.jpg");
  // Path and card are both unchanged, so the card can still be found when it is mounted again.
  EXPECT_EQ(referencedFile(env, stored(first, other).as<IAssetTag>()),
            (ReferencedFile{files / "1.jpg", "another card"}));
}

TEST_F(FileOperations, AFileThatIsBeingWrittenStaysWithItsRecord) {
  const int32_t busy = add(first, "busy.jpg", "half");
  const int32_t other = add(first, "other.jpg", "whole");
  files.write("busy.jpg.tag", "tags");
  // An open writer stands for a program that has not finished the file. The object has to live
  // until the move is over.
  const auto writer = platform::File::open(files / "busy.jpg", platform::FileAccess::kWrite);
  auto helper = onAll(file(target.path()));
  ASSERT_TRUE(helper.MoveSelectedAssets(false, nullptr));
  // The run goes on after the busy file and reports it as the pending error.
  EXPECT_EQ(pendingErrorCode(), static_cast<int32_t>(SelectionError::kStillWritten));
  EXPECT_EQ(helper.countFailedRecords(), 1);
  EXPECT_EQ(pathOf(first, busy), files / "busy.jpg");
  EXPECT_EQ(pathOf(first, other), target / "other.jpg");
  // Neither the picture nor its side file has been touched, since moving one without the other
  // would part them.
  EXPECT_EQ(files.read("busy.jpg") + files.read("busy.jpg.tag"), "halftags");
  EXPECT_FALSE(exists(files / "other.jpg"));
  // The single entry is other.jpg, so no copy of the busy file was left behind.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(target.path()), {}), 1);
}

TEST_F(FileOperations, AFileThatCannotBeDeletedGoesBackToItsRecords) {
  const std::pair<OpenCatalog*, int32_t> records[] = {{&first, add(first, "a.jpg", "old")},
                                                      {&second, add(second, "a.jpg", "old")}};
  // Comes after the file that fails, and shows that the run still reaches it.
  const int32_t last = add(first, "b.jpg", "text");
  auto helper = onAll(file(target.path()));
  platform::File holder = platform::File::open(files / "a.jpg", platform::FileAccess::kRead);
  // The lock lets the file be read and copied but not deleted, so the failure comes after the copy
  // has been made.
  ASSERT_TRUE(holder.tryLock(platform::FileLock::kExclusive));
  ASSERT_TRUE(helper.MoveSelectedAssets(false, nullptr));
  // One file has failed, but it counts once for each of its two records.
  EXPECT_EQ(helper.countFailedRecords(), 2);
  // Both catalogs have to name the source again, as the copy is removed.
  for (const auto& [catalog, id] : records) EXPECT_EQ(pathOf(*catalog, id), files / "a.jpg");
  EXPECT_EQ(pathOf(first, last), target / "b.jpg");
  EXPECT_FALSE(exists(target / "a.jpg"));
}

/// Otherwise the next update would read the file's own texts over those of the user.
TEST_F(FileOperations, ATurnedOriginalCountsAsUpToDate) {
  const int32_t id = add(first, "a.jpg", picture(quadrantArguments(64, 32)));
  // Starts from a record that is up to date, so a difference at the end could only come from the
  // turning.
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(JpegTransform::kFlipVertical));
  CXString known;
  stored(first, id)->getString(uid::kAssetModificationID, &known);
  // Turning writes the file, which changes its ID, so the operation has to store the new one in
  // the record.
  EXPECT_EQ(known, modificationID(files / "a.jpg"));
}

/// Its record has yet to read the change.
TEST_F(FileOperations, WhatAnotherProgramHasChangedIsStillNewAfterTurningOrMovingTheFile) {
  const int32_t id = add(first, "a.jpg", picture(quadrantArguments(64, 32)));
  const auto isUpToDate = [&] {
    CXString known;
    stored(first, id)->getString(uid::kAssetModificationID, &known);
    // Looks at the place that the record names now, because the second operation moves the file.
    return known == modificationID(pathOf(first, id));
  };
  const std::function<bool()> operations[] = {
      [&] { return onAll().TransformSelectedOriginalJPEGs(JpegTransform::kRotate90); },
      [&] { return onAll(file(target.path())).MoveSelectedAssets(false, nullptr); }};
  for (const auto& operation : operations) {
    // With -P exiftool keeps the time of the file, so the change shows in its contents and size.
    // The other value merely repeats an option and lets the time change.
    for (const char* keepsTime : {"-P", "-q"}) {
      // Set before the update, so the record knows this time, and an edit that does not keep it
      // gets a clearly different one.
      require(platform::setFileTimes(pathOf(first, id), platform::Timestamp{1'000'000'000}, {}));
      ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false) && isUpToDate());
      // The edit by another program, which the record has not read when the operation runs.
      runTool({"exiftool", "-q", keepsTime, "-overwrite_original", "-IPTC:Keywords+=gull", pathOf(first, id)});
      ASSERT_TRUE(operation());
      // Had the operation stored the ID of the finished file, the record would seem up to date and
      // the new keyword would not be read.
      EXPECT_FALSE(isUpToDate()) << keepsTime;
    }
  }
}

TEST_F(FileOperations, OnlyTheFileThatTheUserSeesIsDeleted) {
  // Both texts have the same length, so the size does not show that one file has replaced the
  // other.
  const int32_t id = add(first, "a.jpg", "one picture");
  add(first, "b.jpg", "two picture");
  require(platform::setFileTimes(files / "b.jpg", platform::Timestamp{1'000'000'000}, {}));
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  // Now the record of a.jpg names the picture of b.jpg, and the place that the other record names
  // is empty.
  std::filesystem::rename(files / "b.jpg", files / "a.jpg");
  // Tries it at the old place and then, after the move at the end of the round, at the new one.
  // Moving must not make the strange picture pass for the known one.
  for (const TempFolder* folder : {&files, &target}) {
    EXPECT_TRUE(onAll().DeleteSelectedAssetTagsAndAssets());
    // Some disks tell that it is the one of the other record.
    EXPECT_TRUE(isPendingError(SelectionError::kChangedSinceCataloged) ||
                isPendingError(SelectionError::kPlaceIsTaken));
    // The record that has lost its file goes in the first round. The one whose place holds another
    // picture stays in both.
    EXPECT_EQ(total(), 1);
    EXPECT_EQ(folder->read("a.jpg"), "two picture");
    uerResetError_func();
    ASSERT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
  }

  // After this the user sees the picture that is really there, so the record may be deleted
  // together with it.
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  EXPECT_EQ(pathOf(first, id), target / "a.jpg");
  EXPECT_TRUE(onAll().DeleteSelectedAssetTagsAndAssets());
  EXPECT_TRUE(total() == 0 && !exists(target / "a.jpg"));
}

/// Inside a file, which gets smaller when it is deleted.
class Slide final : public ComDerived<SilentAsset, IAssetAccessInAsset> {
 public:
  explicit Slide(AssetPtr deck) : deck_(std::move(deck)) {}

  // Names the deck as the container, which is how the code that deletes the slide can learn which
  // file has changed.
  HRESULT GetContainerAsset(IAssetAccess** container) override { return deck_.handOut(container); }
  HRESULT Delete() override {
    // Cutting the file to one byte stands for a deck that is written anew without the slide.
    std::filesystem::resize_file(localFilePath(deck_)->toUtf8(), 1);
    return S_OK;
  }

 private:
  const AssetPtr deck_;
};

TEST_F(FileOperations, WhatTheProgramItselfHasChangedIsStillDeleted) {
  const auto setFreshTime = [&] {  // On a disk that counts in whole seconds, more may be written in this one.
    require(platform::setFileTimes(files / "a.jpg", platform::Timestamp{std::time(nullptr)}, {}));
  };
  // Three ways in which the program itself makes file and record differ. None of them may later
  // look like the change of a stranger.
  const std::pair<const char*, std::function<void(int32_t id)>> changes[] = {
      {"turned", [&](int32_t) { require(onAll().TransformSelectedOriginalJPEGs(JpegTransform::kRotate90)); }},
      {"imported in another time zone",
       [&](int32_t id) {
         const auto values = stored(first, id);
         // Changes the stored time while the file keeps its own, as when the record was made with
         // another offset.
         values->setDate(uid::kAssetModified, 1'000'000'000);
         require(SUCCEEDED(values.as<IAssetTag>()->saveRecord()));
       }},
      {"without a slide", [&](int32_t) {
         const CatalogPlace place{env, first.catalog, first.collection->peekICategories()};
         // The slide goes, and its deck, which is the file of the record, has changed by that.
         EXPECT_OK(place.deleteAsset(makeObject<Slide>(file(files / "a.jpg"))));
       }}};
  for (const auto& [name, change] : changes) {
    const int32_t id = add(first, "a.jpg", picture(quadrantArguments(64, 32)));
    // Comes before the update, so the record holds a time as recent as that of a file just
    // written.
    setFreshTime();
    require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
    change(id);
    EXPECT_TRUE(onAll().DeleteSelectedAssetTagsAndAssets());
    EXPECT_TRUE(total() == 0 && !exists(files / "a.jpg")) << name;
    // The steps may leave an error behind, which must not reach the next round.
    uerResetError_func();
  }
}

TEST_F(FileOperations, AFileIsDeletedAfterWhatLiesInIt) {
  // A MacBinary file with "a.txt".
  std::string packed("\0\5a.txt", 7);
  packed.resize(256);
  // Header and data each fill a block of 128 bytes. Type and creator start at 65, the low byte of
  // the data's length is at 86 and tells 4, and the text itself starts at 128.
  packed.replace(65, 8, "TEXTttxt").replace(86, 1, "\4").replace(128, 4, "text");
  const std::string path = files.write("a.bin", packed);
  CInterfacePtr<IAssetAccessCollection> assets;
  require(duGetIAssetAccessCollection(file(path), assets.out()));
  require(CCataloger(env, first.catalog, first.collection->peekICategories())
              .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr));
  // One record is for the file and one for the text inside it.
  ASSERT_EQ(total(), 2);
  ASSERT_EQ(records()->setSortDirection(SortDirection::kDescending), S_OK);
  EXPECT_TRUE(onAll().DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(pendingErrorCode(), 0);
  // If the file went first, the text in it could no longer be found, and an error would remain.
  EXPECT_TRUE(total() == 0 && !exists(path));
}

TEST_F(FileOperations, APictureOfAnySizeAndSamplingCanBeTurnedBack) {
  // A height of 75 does not fill whole blocks, and the second picture has unusually wide ones.
  // These are the cases in which turning the stored blocks alone could cut off or shift an edge.
  for (const std::string& arguments :
       {quadrantArguments(100, 75), quadrantArguments(64, 32) + " -sampling-factor 4x1"}) {
    const std::string original = picture(arguments);
    const int32_t id = add(first, "a.jpg", original);
    const auto sides = [&] {
      std::pair<int32_t, int32_t> size;
      stored(first, id)->getLong(uid::kHorizontalPixels, &size.first);
      stored(first, id)->getLong(uid::kVerticalPixels, &size.second);
      return size;
    };
    // Applies the orientation mark, so it does not matter whether the pixels or the mark have been
    // turned.
    const auto shown = [](const std::string& jpeg) {
      return convertPicture(bytesOf(jpeg), "-auto-orient -depth 8", "gray");
    };
    ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(JpegTransform::kRotate90));
    const auto turned = sides();
    // A small difference is allowed, because the two pictures may have been decoded in a different
    // order of steps.
    EXPECT_LT(
        largestDifference(shown(files.read("a.jpg")), convertPicture(bytesOf(original), "-rotate 90 -depth 8", "gray")),
        8);
    ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(JpegTransform::kRotate270));
    EXPECT_EQ(pendingErrorCode(), 0);
    // If the record told 75 by 100 after the first turn, it must tell 100 by 75 after the second.
    EXPECT_EQ(sides(), std::pair(turned.second, turned.first));
    // Exact equality, unlike above: the way there and back must lose nothing.
    EXPECT_EQ(shown(files.read("a.jpg")), shown(original));
    require(onAll().DeleteSelectedAssetTags(false));
  }
}

TEST_F(FileOperations, APictureKeepsThePlacesThatItsXmpFileNames) {
  // Leaves the orientation mark aside and gives the pixels as they are stored.
  const auto stored = [&] { return convertPicture(bytesOf(files.read("a.jpg")), "-depth 8", "gray"); };
  for (const char* xmpName : {"a.xmp", "a.jpg.xmp"}) {
    add(first, "a.jpg", picture(quadrantArguments(64, 32)));
    const auto before = stored();
    // The area is given in parts of the stored picture. If the pixels were turned, it would point
    // to another spot.
    files.write(xmpName, R"(<x:xmpmeta><mwg-rs:Area stArea:x="0.2"/></x:xmpmeta>)");
    ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(JpegTransform::kRotate90));
    // The call has succeeded with the pixels in place, so the turn has to be in the mark.
    EXPECT_EQ(stored(), before) << xmpName;
    require(onAll().DeleteSelectedAssetTags(false));
    // Otherwise the second round would find the first file too and prove nothing about its own
    // name.
    std::filesystem::remove(files / xmpName);
  }
}

// Fixture without catalogs. The tests pass bytes to transformShownPicture and judge the result
// with outside tools.
class TurnedJpeg : public testing::Test {
 protected:
  using Bytes = std::vector<uint8_t>;

  static Bytes shown(const Bytes& jpeg) { return convertPicture(jpeg, "-auto-orient -depth 8", "gray"); }

  Bytes tagged(std::vector<std::string> arguments) const {
    // The caller gives just the tags. The program and its options go in front of them and the path
    // after them.
    arguments.insert(arguments.begin(), {"exiftool", "-q", "-overwrite_original"});
    arguments.push_back(write("a.jpg", picture));
    runTool(arguments);
    return read("a.jpg");
  }

  std::string write(const std::string& name, const Bytes& bytes) const {
    return folder.write(name, std::string(bytes.begin(), bytes.end()));
  }

  Bytes read(const std::string& name) const {
    const std::string bytes = folder.read(name);
    return {bytes.begin(), bytes.end()};
  }

  const TempFolder folder;
  const Bytes picture = makePicture(quadrantArguments(64, 32), "jpg");
  // Made from picture, so it has to be declared after it.
  const Bytes expected = convertPicture(picture, "-rotate 90 -depth 8", "gray");
};

TEST_F(TurnedJpeg, WhatFollowsThePictureInTheFileStays) {
  const std::string video = "ftypmp42 and more";
  // A video behind the picture, mere zeros, and nothing at all.
  for (const std::string& rest : {video, std::string(100, '\0'), std::string()}) {
    Bytes file = picture;
    file.insert(file.end(), rest.begin(), rest.end());
    const Bytes turned = transformShownPicture(file, JpegTransform::kRotate90).value();
    EXPECT_LT(largestDifference(shown(turned), expected), 8);
    // Compares from the end backwards. The size is checked first, as a shorter result would be
    // read beyond its start.
    const bool kept = turned.size() > rest.size() && std::equal(rest.rbegin(), rest.rend(), turned.rbegin());
    // The video has to stay and the zeros may go. For an empty rest the comparison holds by
    // itself.
    EXPECT_EQ(kept, rest.empty() || rest == video);
  }
}

/// Also one that lies otherwise than its picture does, as its own mark tells.
TEST_F(TurnedJpeg, TheThumbnailFollowsInItsPlace) {
  // Stored wastefully on purpose. The turned thumbnail has to fit into the place of the old one,
  // and this leaves room for it.
  const auto thumbnail =
      makePicture(quadrantArguments(80, 40) + " -define jpeg:optimize-coding=false -quality 95", "jpg");
  const std::string path = write("thumbnail.jpg", thumbnail);
  // A mark of 3 means that the thumbnail is shown upside down, a turn of 180 degrees. With the 90
  // of the picture this makes 270 for its stored pixels.
  for (const auto& [mark, rotation] : {std::pair("1", "90"), {"3", "270"}}) {
    const Bytes file = tagged({"-ThumbnailImage<=" + path, "-IFD1:Orientation#=" + std::string(mark)});
    const Bytes turned = transformShownPicture(file, JpegTransform::kRotate90).value();
    write("turned.jpg", turned);
    // The shell is needed for the redirection. It gets the two paths as $0 and $1, so they need no
    // quoting of their own.
    runTool({"sh", "-c", "exiftool -b -ThumbnailImage \"$0\" > \"$1\"", folder / "turned.jpg", folder / "out.jpg"});
    // The bound is wider than for the picture, since the thumbnail is small and has been
    // compressed once more.
    EXPECT_LT(largestDifference(convertPicture(read("out.jpg"), "-depth 8", "gray"),
                                convertPicture(thumbnail, std::string("-depth 8 -rotate ") + rotation, "gray")),
              40);
  }
}

/// Those of JFIF and of image editors, unless what is there is no picture.
TEST_F(TurnedJpeg, ThumbnailsOutsideOfTheExifDataFollow) {
  const Bytes thumbnail =
      makePicture(quadrantArguments(80, 40) + " -define jpeg:optimize-coding=false -quality 95", "jpg");
  // Writes a number with the highest byte first, so big(0x040C, 2) gives the bytes 04 and 0C.
  const auto big = [](size_t value, size_t size) {
    std::string bytes;
    while (size-- > 0) bytes += static_cast<char>(value >> 8 * size);
    return bytes;
  };
  const auto withThumbnail = [&](const std::string& data) {
    const std::string extension = std::string("JFXX\0\x10", 6) + data;
    // The thumbnail is 80 wide and 40 high. With three bytes for each pixel a row takes 240, and
    // 40 rows take 9600.
    const std::string resource = big(1, 4) + big(80, 4) + big(40, 4) + big(240, 4) + big(9600, 4) +
                                 big(data.size(), 4) + big(24, 2) + big(1, 2) + data;
    // Resources are padded to an even length. The second one follows the thumbnail and holds a
    // single byte of 1 with its padding, so the test can tell whether the rest survives.
    const std::string resources = std::string("Photoshop 3.0\0", 14) + "8BIM" + big(0x040C, 2) + big(0, 2) +
                                  big(resource.size(), 4) + resource + std::string(resource.size() % 2, '\0') + "8BIM" +
                                  big(0x040A, 2) + big(0, 2) + big(1, 4) + big(0x0100, 2);
    // The length of a segment includes its own two bytes but not the marker, hence the 2 that is
    // added.
    const std::string segments =
        "\xFF\xE0" + big(extension.size() + 2, 2) + extension + "\xFF\xED" + big(resources.size() + 2, 2) + resources;
    Bytes file = picture;
    // Two bytes start the file and the JFIF segment takes 18, its marker included. The JFXX data
    // have to follow directly.
    constexpr size_t kAfterJfif = 20;
    file.insert(file.begin() + kAfterJfif, segments.begin(), segments.end());
    write("turned.jpg", transformShownPicture(file, JpegTransform::kRotate90).value());
  };
  const auto read = [&](const std::string& tag) {
    runTool({"sh", "-c", "exiftool -b -" + tag + " \"$0\" > \"$1\"", folder / "turned.jpg", folder / "out.jpg"});
    // Needs the name of the class, because inside this lambda the plain name would mean the lambda
    // itself.
    return TurnedJpeg::read("out.jpg");
  };
  const Bytes expectedThumbnail = convertPicture(thumbnail, "-depth 8 -rotate 90", "gray");
  withThumbnail({thumbnail.begin(), thumbnail.end()});
  for (const std::string tag : {"JFXX:ThumbnailImage", "PhotoshopThumbnail"}) {
    EXPECT_LT(largestDifference(convertPicture(read(tag), "-depth 8", "gray"), expectedThumbnail), 40) << tag;
  }
  // These data cannot be turned, and a thumbnail left as it was would no longer match the picture,
  // so it has to go.
  withThumbnail("no picture");
  for (const std::string tag : {"JFXX:ThumbnailImage", "PhotoshopThumbnail"}) EXPECT_TRUE(read(tag).empty()) << tag;
  // Removing the thumbnail must leave the resource that follows it readable.
  EXPECT_EQ(read("CopyrightFlag"), Bytes{'1'});
}

/// By its pixels, by the mark alone, and back.
TEST_F(TurnedJpeg, TheOrientationInItsXmpDataIsThatOfTheExifData) {
  const std::string path = folder / "turned.jpg";
  // Prints both marks as numbers, one on each line, and expects the same in the Exif and the XMP
  // data.
  const auto expectMarks = [&](const Bytes& turned, const std::string& mark) {
    write("turned.jpg", turned);
    runTool({"sh", "-c", "exiftool -s3 -n -IFD0:Orientation -XMP:Orientation \"$0\" > \"$1\"", path, folder / "marks"});
    EXPECT_EQ(folder.read("marks"), mark + "\n" + mark + "\n");
  };
  // A mark of 6 means that the picture is shown after a quarter turn clockwise.
  Bytes file = tagged({"-IFD0:Orientation#=6", "-XMP-tiff:Orientation#=6"});
  // The pixels take over the old quarter turn and the new one, so both marks go back to 1.
  expectMarks(transformShownPicture(file, JpegTransform::kRotate90).value(), "1");
  // With further data behind the picture the pixels stay and the turn goes into the mark. So 90
  // and 90 degrees make 180, which is 3, and 90 and 270 make a full turn, which is 1.
  file.push_back('v');
  file.push_back('i');
  expectMarks(transformShownPicture(file, JpegTransform::kRotate90).value(), "3");
  expectMarks(transformShownPicture(file, JpegTransform::kRotate270).value(), "1");
}

/// The places are those in the stored picture.
TEST_F(TurnedJpeg, PeopleWhoAreMarkedInItStayWhereTheyAre) {
  // Three notations for the place of a person, since each is kept in different XMP properties.
  for (const char* region : {"-RegionInfo={RegionList=[{Area={X=0.2,Y=0.2,W=0.1,H=0.1},Name=Ada,Type=Face}]}",
                             "-RegionInfoMP={Regions=[{PersonDisplayName=Ada,Rectangle=0.1|, 0.1|, 0.2|, 0.2}]}",
                             "-ImageRegion={RegionBoundary={RbX=0.1,RbY=0.1,RbW=0.1,RbH=0.1},Name=Ada}"}) {
    const Bytes file = tagged({region});
    const Bytes turned = transformShownPicture(file, JpegTransform::kRotate90).value();
    // The picture is shown turned, though the next check finds the stored pixels as they were. So
    // the places that are given in them still fit.
    EXPECT_LT(largestDifference(shown(turned), expected), 8);
    EXPECT_EQ(convertPicture(turned, "-depth 8", "gray"), convertPicture(file, "-depth 8", "gray"));
  }
}

TEST_F(TurnedJpeg, ExifDataInTwoSegmentsGetNoMark) {
  // A height of 75 does not fill whole blocks, so this picture depends on the mark for being
  // turned.
  Bytes file = makePicture(quadrantArguments(100, 75), "jpg");
  // The length 22 is made of its own two bytes, six for the name and 14 of TIFF data: a header of
  // eight, a count of 0 and an empty link. A directory without entries is valid enough to get the
  // mark.
  constexpr uint8_t kExif[] = {0xFF, 0xE1, 0, 22, 'E', 'x', 'i', 'f', 0, 0, 'M', 'M',
                               0,    42,   0, 0,  0,   8,   0,   0,   0, 0, 0,   0};
  // Exif data belong right behind the two bytes that start the file.
  file.insert(file.begin() + 2, std::begin(kExif), std::end(kExif));
  EXPECT_TRUE(transformShownPicture(file, JpegTransform::kRotate90));
  file.insert(file.begin() + 2, std::begin(kExif), std::end(kExif));
  // With two segments there is no single directory to put the mark into, so the turn is refused as
  // a whole.
  EXPECT_FALSE(transformShownPicture(file, JpegTransform::kRotate90));
}

TEST(JpegOrientation, TheMarkJoinsTheOtherExifData) {
  // The tags are 0x0100 and 0x0128, so the mark 0x0112 has to go between them. The TIFF data take
  // 38 bytes, and the new directory with three entries starts there and takes 2 + 36 + 4, which
  // makes 80.
  const uint8_t exif[] = {0xFF, 0xE1, 0, 46, 'E',  'x', 'i', 'f', 0, 0, 'M', 'M', 0, 42,  0, 0,
                          0,    8,    0, 2,  0x01, 0,   0,   3,   0, 0, 0,   1,   0, 100, 0, 0,   // Width
                          0x01, 0x28, 0, 3,  0,    0,   0,   1,   0, 2, 0,   0,   0, 0,   0, 0};  // Resolution unit
  auto jpeg = makePicture(quadrantArguments(100, 75), "jpg");
  const auto expected = convertPicture(jpeg, "-rotate 90 -depth 8", "gray");
  jpeg.insert(jpeg.begin() + 2, std::begin(exif), std::end(exif));
  const auto turned = transformShownPicture(jpeg, JpegTransform::kRotate90);
  ASSERT_TRUE(turned);
  EXPECT_LT(largestDifference(convertPicture(*turned, "-auto-orient -depth 8", "gray"), expected), 8);
  // The mark exists by now and is overwritten in place, so turning back adds no further directory.
  EXPECT_EQ(transformShownPicture(*turned, JpegTransform::kRotate270)->size(), turned->size());
}

}  // namespace
