/*
 * Checks that one missing photo, once located, leads to the new places of others, and to no wrong
 * ones. Some tests fill a RelocatedFiles by hand: `add` takes a record with the file it was found
 * at, and `find` then answers for other records. Others run a whole CSelectionHelper over the
 * records, with the answers to its dialogs prepared beforehand. They share the fixture's two
 * catalogs, `first` and `second`, and two folders: `files`, where photos are cataloged, and
 * `target`, where they turn up later. Where contents or times matter, the records are updated
 * before the files are moved or removed, since afterwards there is nothing left to read.
 */
#include "operations/selection/relocated_files.h"

#include <filesystem>
#include <optional>

#include "base/pack/pack.h"
#include "base/pack/upk.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/plugins/plug_in_module.h"
#include "operations/selection/selection_test_support.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "tests/support/file_dialog_input.h"
#include "tests/support/program_with_user.h"

namespace {

using namespace selection_testing;

/// Two cards had photos of the same names, and their folders have been merged.
TEST_F(SelectionTest, LocatedFilesLeadToNoPhotoOfTheSameName) {
  // The times lie 100 seconds apart, so two photos agree in time only where the test makes them.
  constexpr platform::Timestamp kTimes[] = {{1'000'000'000}, {1'000'000'100}, {1'000'000'200}, {1'000'000'300}};
  const char* const names[] = {"1.jpg", "2.jpg", "3.jpg", "4.jpg"};
  const std::string photo(50'000, ' ');  // Holds what many files do.
  std::vector<int32_t> ids;
  for (int i = 0; i < 4; ++i) {
    ids.push_back(add(first, names[i], photo));
    require(platform::setFileTimes(files / names[i], kTimes[i], {}));
  }
  // The update is forced after the times were set, so that the records hold these times and not
  // those of writing the files.
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  // Puts a file of the old name into the target folder and takes away the original, so that the
  // record has to be found anew.
  const auto place = [&](int index, const std::string& bytes, const platform::Timestamp& time) {
    require(platform::setFileTimes(target.write(names[index], bytes), time, {}));
    platform::removeFile(files / names[index]);
  };
  place(0, photo, kTimes[0]);
  place(1, photo, kTimes[1]);
  // Name and contents fit the third record, but the time is the first photo's: 1'000'000'000
  // instead of 1'000'000'200.
  place(2, photo, kTimes[0]);
  // Here name and time fit, but the file has 7 bytes where the record's photo had 50'000.
  place(3, "another", kTimes[3]);
  // Answers the leading digits of the names that are found. It begins at index 1, because the
  // first record is the one located by hand.
  const auto found = [&](const RelocatedFiles& relocated) {
    std::string result;
    for (int i = 1; i < 4; ++i) {
      if (relocated.find(recordOf(first, ids[i]))) result += names[i][0];
    }
    return result;
  };
  RelocatedFiles relocated;
  relocated.add(recordOf(first, ids[0]), file(target / names[0]));
  // The second photo alone agrees in name, contents and time. The third fails by its time, the
  // fourth by its contents.
  EXPECT_EQ(found(relocated), "2");
  relocated.add(recordOf(first, ids[2]),
                file(target / names[2]));  // The user has shown that one copy has lost its time.
  // The third is found now that its own file was added despite the time. That tolerance must not
  // reach the fourth, whose contents differ.
  EXPECT_EQ(found(relocated), "23");
}

/// Two catalogs had photos from the same folder, which was emptied in between.
TEST_F(SelectionTest, ALocatedFileIsNotTakenForAnotherThatHadItsPlace) {
  std::vector<SelectedRecord> records;
  // Each call writes the same path again, so a record must take in its photo's values before the
  // next call replaces the file.
  const auto catalogPhoto = [&](OpenCatalog& catalog, const std::string& bytes) {
    const std::vector<int32_t> id{add(catalog, "1.jpg", bytes)};
    // The list holds the new record alone. An update of all records would give the earlier one in
    // the same catalog the values of the file that has replaced its own.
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
  // This record had the same path, but its photo had 11 bytes and the located file has 7.
  EXPECT_FALSE(relocated.find(records[1]));
  // The same contents at the same old path do lead to the file, even for a record of the other
  // catalog.
  EXPECT_TRUE(relocated.find(records[2]));
}

/// Cameras that don't compress their photos give many the same size, and cards cut their times to whole seconds.
TEST_F(SelectionTest, RenumberedPhotosOfOneTimeAndSizeKeepTheirRecords) {
  std::vector<int32_t> ids;
  for (const std::string name : {"1.jpg", "2.jpg"}) {
    // Both texts are 11 bytes long, so the photos differ in contents but not in size.
    ids.push_back(add(first, name, "photo " + name));
    require(platform::setFileTimes(files / name, platform::Timestamp{1'000'000'000}, {}));
  }
  // Name, size and time can't tell these two photos apart, so the test needs a disk that gives
  // files an identity.
  if (platform::identityOnDisk(files / "1.jpg").empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  platform::removeFile(files / "1.jpg");
  // The file now at 1.jpg has the name, size and time of the first record's photo, yet it is the
  // second photo.
  std::filesystem::rename(std::string(files / "2.jpg"), std::string(files / "1.jpg"));
  // This update is not forced, so it has to notice by itself that the second record's file has a
  // new name.
  onAll().UpdateSelectedAssetTags(nullptr, false, false);
  // The first record must end up without a file rather than adopt the one that took its name.
  EXPECT_FALSE(cataloging::accessOf(env, recordOf(first, ids[0]).tag));
  EXPECT_EQ(pathOf(first, ids[1]), files / "1.jpg");
}

/// Such as an old catalog that has been converted.
TEST_F(SelectionTest, OneLocatedFileLeadsToTheOthersOfACatalogFromAnotherSystem) {
  constexpr auto kMacintoshVolumes = "A5298D51-4643-11D2-8F00-0000C0E166DC"_guid;
  // Builds a record as another system would have stored it: the reference is loaded from a pack of
  // disk, folder and file name, and no such disk needs to exist here.
  const auto addForeign = [&](const CLSID& storeID, const std::string& name, const std::string& disk) {
    Pack values = Pack::record();
    const bool isWindows = storeID == CLSID_WindowsFileStore;
    values.putString(isWindows ? "VlLb"_fcc : "VNAM"_fcc, CXString(disk).view());
    if (isWindows) values.putString("LocP"_fcc, u"D:\\Photos\\Rome\\" + CXString(name));
    if (!isWindows) values.putString("FOLD"_fcc, u"Photos:Rome");
    if (!isWindows) values.putString("FNAM"_fcc, CXString(name).view());
    const int32_t id = first.add(name, [&](IAssetTag* tag) {
      CInterfacePtr<IAsset> asset;
      CInterfacePtr<IPlugInModule> store;
      CInterfacePtr<IAssetRef> reference;
      require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())));
      require(SUCCEEDED(env->assetStoreMgr->GetModule(storeID, store.out())));
      require(SUCCEEDED(store.as<IAssetStore>()->CreateAssetRef(nullptr, reference.out())));
      // The swap comes first, as the stream is made from the pack's bytes after it. If the swap
      // fails, nothing is loaded.
      require(upkSwap(values.get(), false) && SUCCEEDED(reference->LoadFromPack(newMemoryStream(values.bytes()))));
      require(SUCCEEDED(asset->AddAssetRef(reference)) && SUCCEEDED(tag->setAsset(asset)));
      // Each file written below contains just its own name, so the size for "1.jpg" is 5 bytes and
      // matches the copy.
      queryInterface<IAssetInformation>(tag)->setLong(uid::kDataSize, static_cast<int32_t>(name.size()));
    });
    return recordOf(first, id);
  };
  // The whole disk was copied into a folder of its name.
  const std::filesystem::path copied = std::filesystem::path(target / "Trips") / "Photos" / "Rome";
  std::filesystem::create_directories(copied);
  for (const std::string name : {"1.jpg", "2.jpg"}) target.write("Trips/Photos/Rome/" + name, name);
  for (const CLSID& storeID : {CLSID_WindowsFileStore, kMacintoshVolumes}) {
    // A fresh object for each kind of store keeps what was learned from one from helping the
    // other.
    RelocatedFiles relocated;
    relocated.add(addForeign(storeID, "1.jpg", "Trips"), file(copied / "1.jpg"));
    const AssetPtr found = relocated.find(addForeign(storeID, "2.jpg", "Trips"));
    ASSERT_TRUE(found) << storeID.toString();
    EXPECT_EQ(localFilePath(found)->toUtf8(), copied / "2.jpg");
    // Folder and file name are the same as before, so the name of the disk alone must rule this
    // one out.
    EXPECT_FALSE(relocated.find(addForeign(storeID, "2.jpg", "Another CD"))) << storeID.toString();
  }
}

TEST_F(SelectionTest, RecordsTellWhereTheirFilesLieHereAlsoBesideOtherSystems) {
  const SelectedRecord known = recordOf(first, add(first, "1.jpg"));
  Pack elsewhere = Pack::record();
  elsewhere.putString("VNAM"_fcc, u"Trips");
  elsewhere.putString("FOLD"_fcc, u"Photos:Rome");
  elsewhere.putString("FNAM"_fcc, u"1.jpg");
  CInterfacePtr<IAsset> own;
  CInterfacePtr<IAsset> both;
  CInterfacePtr<IPlugInModule> store;
  CInterfacePtr<IAssetRef> references[2];
  ASSERT_OK(known.tag->createAsset(env->assetStoreMgr, own.out()));
  ASSERT_OK(env->assetStoreMgr->NewAsset(both.out()));
  ASSERT_OK(env->assetStoreMgr->GetModule("A5298D51-4643-11D2-8F00-0000C0E166DC"_guid, store.out()));
  ASSERT_OK(store.as<IAssetStore>()->CreateAssetRef(nullptr, references[0].out()));
  ASSERT_TRUE(upkSwap(elsewhere.get(), false));
  ASSERT_OK(references[0]->LoadFromPack(newMemoryStream(elsewhere.bytes())));
  ASSERT_OK(own->GetRef(0, 0, references[1].out()));
  // The foreign reference goes in first, so the local file is found only if the search goes on
  // past it.
  for (const auto& reference : references) ASSERT_OK(both->AddAssetRef(reference));
  ASSERT_OK(known.tag->setAsset(both));
  EXPECT_EQ(referencedFile(env, known.tag)->path, files / "1.jpg");
}

/// Saved collections know the new records by their numbers.
TEST_F(SelectionTest, LocatedFilesLoseTheirNewRecordsOnlyWhenTheUserAgrees) {
  // A copied file gets a new modification time, so the old one is carried over to keep the copy
  // recognizable as the same photo.
  const auto copy = [](const std::string& from, const std::string& to) {
    std::filesystem::copy_file(from, to);
    std::filesystem::last_write_time(to, std::filesystem::last_write_time(from));
  };
  // Leaves two records for each name: an old one whose file is gone, and a new one for the copy in
  // the target folder. The originals go last, because both updates and the copying need them.
  const auto catalogAnew = [&](OpenCatalog& catalog, const std::vector<std::string>& names) {
    for (const std::string& name : names) add(catalog, name, "photo " + name);
    require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
    for (const std::string& name : names) {
      copy(files / name, target / name);
      catalog.add(name, [&](IAssetTag* tag) {
        CInterfacePtr<IAsset> asset;
        require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())));
        require(SUCCEEDED(asset->SetFromAssetAccess(file(target / name))) && SUCCEEDED(tag->setAsset(asset)));
      });
    }
    require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
    for (const std::string& name : names) platform::removeFile(files / name);
  };
  const ProgramWithUser program;
  int questions = 0;
  // Runs one search for missing files, with `shown` as the answer to the file dialog, and returns
  // how many records are left.
  const auto locate = [&](const std::string& shown, const std::function<void(CUI_Dialog&)>& answer) {
    std::optional<WhenDialogShows> again;
    const auto answerIt = [&](CUI_Dialog& question) {
      ++questions;
      answer(question);
    };
    const WhenDialogShows user([&](CUI_Dialog& question) {
      // A second watcher is set up before the first question is answered, so that a further
      // question would be counted as well.
      again.emplace(answerIt);
      answerIt(question);
    });
    answerFileDialog(shown);
    CSelectionHelper helper = onAll();
    EXPECT_TRUE(helper.UpdateSelectedAssetReferences());
    EXPECT_EQ(helper.countFailedRecords(), 0);
    // The records are found again, so that the total reflects those that the run has removed.
    require(SUCCEEDED(records()->findAllRecords()));
    return total();
  };
  const auto hastily = [](CUI_Dialog&) { pressKey("Return"); };
  const auto joining = [](CUI_Dialog& question) { clickItem(question, 1); };

  catalogAnew(first, {"1.jpg", "2.jpg"});
  // Return alone must not cost any record: the two old and the two new ones remain, after one
  // question for both photos.
  EXPECT_EQ(locate(target / "1.jpg", hastily), 4);
  EXPECT_EQ(questions, 1);
  std::filesystem::create_directory(files / "May");
  // Moving the copies leaves all four records without their files.
  for (const char* name : {"1.jpg", "2.jpg"}) {
    copy(target / name, files / (std::string("May/") + name));
    platform::removeFile(target / name);
  }
  EXPECT_EQ(locate(files / "May/1.jpg", joining), 4) << "None of these was made anew.";
  // The IDs count up from 1 in the order of adding, so 1 and 3 belong to 1.jpg, 2 and 4 to 2.jpg.
  for (const int32_t id : {1, 2, 3, 4}) EXPECT_EQ(pathOf(first, id), files / (id % 2 ? "May/1.jpg" : "May/2.jpg"));
  EXPECT_EQ(questions, 1);

  catalogAnew(second, {"3.jpg", "4.jpg"});
  // The second catalog had four records for two photos. With the user's consent two of them go,
  // and the four of the first catalog stay.
  EXPECT_EQ(locate(target / "3.jpg", joining), 4 + 2);
  EXPECT_EQ(questions, 2);
}

/// Between the photos of a folder some have been deleted, and nobody can show these.
TEST_F(SelectionTest, LocatedFilesLeadToTheOthersBeforeTheUserIsAskedAgain) {
  for (const char* name : {"1.jpg", "2.jpg", "3.jpg"}) add(first, name, std::string("photo ") + name);
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  for (const char* name : {"1.jpg", "3.jpg"}) std::filesystem::rename(files / name, target / name);
  platform::removeFile(files / "2.jpg");

  const ProgramWithUser program;
  std::string proposed;
  answerFileDialog(target / "1.jpg");
  // The second dialog is for 2.jpg, which no longer exists anywhere. No answer is prepared for a
  // third.
  declineFileDialog(&proposed);
  CSelectionHelper helper = onAll();
  // The run as a whole succeeds although one record fails, so the failure shows only in the count.
  EXPECT_TRUE(helper.UpdateSelectedAssetReferences());
  EXPECT_EQ(helper.countFailedRecords(), 1);
  // The third photo was found through the first, without a dialog of its own.
  EXPECT_EQ(pathOf(first, 3), target / "3.jpg");
}

}  // namespace
