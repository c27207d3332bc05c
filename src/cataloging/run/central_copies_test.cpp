// What is copied into the central folder is whole.
#include <fstream>
#include <set>

#include "base/values/pack_access.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selection_texts.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_system.h"
#include "services/sets/asset_handling_sets.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/central_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using CentralCopies = CatalogingTest;

TEST_F(CentralCopies, WaitForTheRestOfAFileThatIsStillWritten) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  std::ofstream download(files_.write("film.mov", "half"), std::ios::app);
  const Report early = run("film.mov").at(0);
  EXPECT_EQ(early.method, kAssetFailed);
  EXPECT_EQ(early.error, static_cast<int32_t>(SelectionError::kStillWritten));
  EXPECT_TRUE(std::filesystem::is_empty(files_ / "central"));

  download << " and the rest";
  download.close();
  EXPECT_EQ(run("film.mov").at(0).method, kAssetAdded);
  EXPECT_EQ(files_.read("central/film.mov"), "half and the rest");

  std::ofstream save(files_ / "film.mov");
  save << "half of a new version" << std::flush;
  EXPECT_EQ(run("film.mov").at(0).method, kAssetFailed);
  EXPECT_EQ(files_.read("central/film.mov"), "half and the rest");
  save.close();
  EXPECT_EQ(run("film.mov").at(0).method, kAssetUpdated);

  // Others hold what they show open for hours.
  const std::ofstream editor(files_.write("letter.txt", "text"), std::ios::app);
  platform::setFileTimes(files_ / "letter.txt", platform::Timestamp{1'700'000'000}, {});
  EXPECT_EQ(run("letter.txt").at(0).method, kAssetAdded);
}

TEST_F(CentralCopies, AreMissedWhenTheirSourcesAreCatalogedAgain) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  CRefPtr<CAssetHandlingSets> sets;
  ASSERT_TRUE(CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
              sets->createSet(u"Add only", false, packs::record(handling_key::kAddAndUpdate, int32_t{0})));
  for (const char* set : {"Standard", "Add only"}) {
    ASSERT_TRUE(model_.session->getAppEnv(set, &env_));
    files_.write("1.jpg", set);
    run("1.jpg");
    EXPECT_EQ(run("1.jpg").at(0).method, kAssetIgnored) << set;
    std::filesystem::remove_all(files_ / "central");
    std::filesystem::create_directory(files_ / "central");
    const Report again = run("1.jpg").at(0);
    EXPECT_EQ(again.method, kAssetFailed) << set;
    EXPECT_EQ(again.error, static_cast<int32_t>(Error::kFileNotFound)) << set;
    std::filesystem::remove(files_ / "1.jpg");
  }
}

TEST_F(CentralCopies, KeepTheirRecordsWhenPeopleRenameOrSortThem) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  files_.write("1.txt", "text");
  const int32_t id = run("1.txt").at(0).recordID;
  std::filesystem::create_directory(files_ / "central/Rome");
  std::string former = "central/1.txt";
  for (const std::string present : {"central/2.txt", "central/Rome/2.txt"}) {
    std::filesystem::rename(files_ / former, files_ / present);
    EXPECT_EQ(run("central").at(0).method, kAssetIgnored) << present;
    EXPECT_TRUE(cataloging::isSameAsset(cataloging::accessOf(env_, record(id)), access(present))) << present;
    former = present;
  }
  EXPECT_EQ(run("1.txt").at(0).method, kAssetIgnored) << "the source still has its copy";
}

/// As that of a run that has died, or whose computer was switched off.
TEST_F(CentralCopies, AreNotMadeAgainWhereTheirRecordIsLost) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  files_.write("1.txt", "text");
  const auto runWithoutRecord = [&](int32_t former) {
    EXPECT_TRUE(duDeleteAssetTag(env_, record(former), categories(), false, false));
    return run("1.txt").at(0).recordID;
  };
  const int32_t again = runWithoutRecord(run("1.txt").at(0).recordID);
  EXPECT_EQ(platform::listFolder(files_ / "central")->size(), 1u);
  // That of another catalog may have its record there.
  ASSERT_TRUE(platform::writeAttribute(files_ / "central/1.txt", "user.folionix.made-for", "another catalog"));
  runWithoutRecord(again);
  EXPECT_EQ(platform::listFolder(files_ / "central")->size(), 2u);
}

/// Though the run meets only the sources.
TEST_F(CentralCopies, FollowTheirSourcesAlsoWherePeopleHaveRenamedOrSortedThem) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  for (const std::string name : {"edited.txt", "kept.txt", "sorted.txt"}) files_.write("in/" + name, name);
  const auto first = run("in");
  ASSERT_EQ(first.size(), 3u);
  std::filesystem::create_directory(files_ / "central/Rome");
  std::filesystem::rename(files_ / "central/edited.txt", files_ / "central/letter.txt");
  std::filesystem::rename(files_ / "central/kept.txt", files_ / "central/offer.txt");
  std::filesystem::rename(files_ / "central/sorted.txt", files_ / "central/Rome/sorted.txt");
  for (const std::string name : {"edited.txt", "sorted.txt"}) files_.write("in/" + name, "a longer text");
  const auto again = run("in");
  ASSERT_EQ(again.size(), 3u);
  EXPECT_EQ(again[1].method, kAssetIgnored);
  for (const size_t edited : {0, 2}) {
    EXPECT_EQ(again[edited].method, kAssetUpdated);
    EXPECT_EQ(again[edited].recordID, first[edited].recordID);
  }
  for (const std::string copy : {"letter.txt", "Rome/sorted.txt"}) {
    EXPECT_EQ(files_.read("central/" + copy), "a longer text");
  }
}

/// From a backup, or from where somebody has put them.
TEST_F(CentralCopies, HaveTheirCaptionsAgainWhenTheyComeBack) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  CRefPtr<CAssetHandlingSets> sets;
  ASSERT_TRUE(CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
              sets->createSet(u"Moving", false, packs::record(handling_key::kDeleteAssetAfterCopy, int32_t{1})) &&
              model_.session->getAppEnv(u"Moving", &env_));
  std::filesystem::create_directory(files_ / "back");
  for (const std::string name : {"backup.txt", "aside.txt"}) {
    files_.write(name, name);
    const auto tag = record(run(name).at(0).recordID);
    queryInterface<IAssetInformation>(tag.get())->setString(record_field_uid::kCaption, CXString(name));
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  std::filesystem::copy_file(files_ / "central/backup.txt", files_ / "back/backup.txt");
  std::filesystem::remove(files_ / "central/backup.txt");
  std::filesystem::rename(files_ / "central/aside.txt", files_ / "back/aside.txt");
  std::set<CXString> captions;
  for (const Report& report : run("back")) captions.insert(text(record(report.recordID), record_field_uid::kCaption));
  EXPECT_EQ(captions, (std::set<CXString>{u"aside.txt", u"backup.txt"}));
}

TEST_F(CentralCopies, BelongToTheirSourcesAlsoWhenTheseAreRenamedOrMoved) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  files_.write("new folder/1.txt", "text");
  const int32_t id = run("new folder/1.txt").at(0).recordID;
  runTool({"zip", "-qj", files_ / "new folder/a.zip", files_.write("2.txt", "two")});
  run("new folder/a.zip");
  std::filesystem::rename(files_ / "new folder", files_ / "Rome");
  const auto again = run("Rome");
  EXPECT_EQ(again.size(), 3u);
  for (const Report& each : again) EXPECT_EQ(each.method, kAssetIgnored) << "also what lies in the archive";
  std::filesystem::rename(files_ / "Rome/1.txt", files_ / "letter.txt");
  EXPECT_EQ(run("letter.txt").at(0).method, kAssetIgnored);

  runTool({"cp", "-a", files_ / "letter.txt", files_ / "backup.txt"});
  std::filesystem::rename(files_ / "backup.txt", files_ / "letter.txt");
  run("letter.txt");
  std::filesystem::rename(files_ / "letter.txt", files_ / "offer.txt");
  EXPECT_EQ(run("offer.txt").at(0).method, kAssetIgnored);

  files_.write("offer.txt", "longer text");
  const Report edited = run("offer.txt").at(0);
  EXPECT_EQ(edited.method, kAssetUpdated);
  EXPECT_EQ(edited.recordID, id);
}

TEST_F(CentralCopies, BelongToTheirMovedSourcesAlsoWhenTheyHaveChanged) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  for (const std::string name : {"edited.txt", "kept.txt"}) {
    platform::setFileTimes(files_.write("new folder/" + name, name), platform::Timestamp{1'700'000'000, 123'456'789},
                           {});
  }
  run("new folder");
  files_.write("central/edited.txt", "edited there");
  platform::setFileTimes(files_ / "central/kept.txt", platform::Timestamp{1'700'000'000, 123'456'700}, {});  // By NTFS.
  run("central");
  std::filesystem::rename(files_ / "new folder", files_ / "Rome");
  std::filesystem::rename(files_ / "Rome/kept.txt", files_ / "Rome/letter.txt");
  std::filesystem::rename(files_ / "Rome/edited.txt", files_ / "Rome/offer.txt");
  for (const Report& each : run("Rome")) EXPECT_EQ(each.method, kAssetIgnored);
  runTool({"cp", "-a", files_ / "Rome", files_ / "new disk"});
  std::filesystem::remove_all(files_ / "Rome");
  for (int32_t times = 2; times > 0; --times) {
    for (const Report& each : run("new disk")) EXPECT_EQ(each.method, kAssetIgnored);
  }
  std::filesystem::remove_all(files_ / "new disk");
  platform::setFileTimes(files_.write("archive/letter.txt", "next.txt"),
                         platform::Timestamp{1'700'000'000, 123'456'789}, {});
  EXPECT_EQ(run("archive").at(0).method, kAssetAdded);
}

TEST_F(CentralCopies, BelongToPhotosThatWereCopiedToTheComputerBeforeTheirCardGotTheNextOnes) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  std::filesystem::create_directory(files_ / "card");
  const auto take = [this](const std::string& day) {
    runTool({"convert", "-size", "60x40", "xc:teal", files_ / "card/1.jpg"});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:" + day + " 10:00:07",
             files_ / "card/1.jpg"});
  };
  take("01");
  run("card");
  runTool({"cp", "-a", files_ / "card", files_ / "computer"});
  std::filesystem::remove(files_ / "card/1.jpg");
  take("03");
  EXPECT_EQ(run("computer").at(0).method, kAssetIgnored);
  EXPECT_EQ(run("card").at(0).method, kAssetAdded);
}

/// Once an inbox was cleared, only the central folder has the photos with their keywords.
TEST_F(CentralCopies, AreKeptWhenTheirPhotosComeFromTheCardAgain) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  runTool({"convert", "-size", "160x120", "-seed", "7", "plasma:fractal", files_ / "1.jpg"});
  runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:07", files_ / "1.jpg"});
  const std::string untagged = files_.read("1.jpg");
  runTool({"exiftool", "-q", "-overwrite_original", "-Keywords=Ann", files_ / "1.jpg"});
  run("1.jpg");
  const std::string tagged = files_.read("central/1.jpg");
  std::filesystem::remove(files_ / "1.jpg");
  platform::setFileTimes(files_.write("1.jpg", untagged), platform::Timestamp{1'700'000'000}, {});
  run("1.jpg");
  EXPECT_EQ(files_.read("central/1 (former version).jpg"), tagged);
}

/// Which then get another copy.
TEST_F(CentralCopies, ShareTheirCaptionsWithEditedSourcesOnceTheyWereEditedOrDeletedThemselves) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  const auto tag = [this](const char* value, const std::string& name) {
    runTool({"exiftool", "-q", "-overwrite_original", value, files_ / name});
  };
  runTool({"convert", "-size", "160x120", "-seed", "7", "plasma:fractal", files_ / "1.jpg"});
  tag("-DateTimeOriginal=2024:05:01 10:00:07", "1.jpg");
  const auto photo = record(run("1.jpg").at(0).recordID);
  queryInterface<IAssetInformation>(photo.get())->setString(record_field_uid::kCaption, u"Ann");
  ASSERT_EQ(photo->saveRecord(), S_OK);
  tag("-XMP-dc:Title=Rome", "central/1.jpg");
  for (const char* title : {"-XMP-dc:Title=Paris", "-XMP-dc:Title=London"}) {
    tag(title, "1.jpg");
    const Report edited = run("1.jpg").at(0);
    EXPECT_EQ(edited.method, kAssetAdded);
    EXPECT_EQ(text(record(edited.recordID), record_field_uid::kCaption), u"Ann");
    std::filesystem::remove_all(files_ / "central");
    std::filesystem::create_directory(files_ / "central");
  }
}

/// Most programs do so by making a new file, and scans, documents and XMP files don't tell when a photo was taken.
TEST_F(CentralCopies, StayWithTheirSourcesWhenProgramsSaveTheseAnew) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  const auto tag = [this](const char* value, const std::string& name) {
    runTool({"exiftool", "-q", "-overwrite_original", value, files_ / name});
  };
  const auto save = [this](const std::string& name, const std::string& text) {
    std::filesystem::remove(files_ / name);
    files_.write(name, "%PDF-1.4\n" + text + "\ntrailer <</ID [<1A> <" + text + ">]>>\n%%EOF\n");
  };
  const auto draw = [this](const char* seed, const std::string& name) {
    runTool({"convert", "-size", "160x120", "-seed", seed, "plasma:fractal", files_ / name});
  };
  save("in/bill.pdf", "first");
  draw("1", "in/photo.jpg");
  runTool({"exiftool", "-q", "-XMP-dc:Title=Rome", files_ / "in/photo.xmp"});
  draw("2", "in/scan.png");
  const auto first = run("in");
  ASSERT_EQ(first.size(), 4u);

  save("in/bill.pdf", "signed");
  tag("-XMP-dc:Title=Paris", "in/photo.jpg");
  tag("-XMP-dc:Title=Paris", "in/photo.xmp");
  runTool({"mogrify", "-rotate", "90", files_ / "in/scan.png"});
  const auto again = run("in");
  ASSERT_EQ(again.size(), first.size());
  for (size_t index = 0; index < first.size(); ++index) {
    EXPECT_EQ(again[index].method, kAssetUpdated) << index;
    EXPECT_EQ(again[index].recordID, first[index].recordID) << index;
  }
  EXPECT_EQ(files_.read("central/photo.xmp"), files_.read("in/photo.xmp"));

  // The next ones.
  std::filesystem::create_directory(files_ / "paid");
  std::filesystem::rename(files_ / "in/bill.pdf", files_ / "paid/bill.pdf");
  std::filesystem::remove_all(files_ / "in");
  save("in/bill.pdf", "made from that");
  draw("3", "in/photo.jpg");
  runTool({"exiftool", "-q", "-XMP-dc:Title=London", files_ / "in/photo.xmp"});
  for (const Report& each : run("in")) EXPECT_EQ(each.method, kAssetAdded);
}

/// A program's window, a recorder that always runs as long, and scans with a cover: the next one gets the former's
/// name.
TEST_F(CentralCopies, AreNotTakenForTheirNextOnesWhichHaveMuchInCommon) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  const auto make = [this](const std::string& number) {
    std::filesystem::remove_all(files_ / "in");
    std::filesystem::create_directory(files_ / "in");
    runTool({"convert", "-size", "120x160", "-seed", "9", "plasma:fractal", "-seed", number, "plasma:fractal",
             "+append", files_ / "in/window.png"});
    runTool({"convert", "-size", "60x80", "xc:white", "-seed", number, "plasma:fractal", files_ / "in/scan.tif"});
    runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", "sine=duration=2:frequency=" + number + "00",
             files_ / "in/news.wav"});
  };
  for (const char* number : {"1", "2"}) {
    make(number);
    const auto reports = run("in");
    EXPECT_EQ(reports.size(), 3u);
    for (const Report& each : reports) EXPECT_EQ(each.method, kAssetAdded);
  }
}

TEST_F(CentralCopies, StayTheOnlyOnesWhenTheyAreEditedAndCopiedBackToTheirSources) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  files_.write("1.txt", "text");
  const int32_t id = run("1.txt").at(0).recordID;
  for (const char* edited : {"central/1.txt", "1.txt"}) files_.write(edited, "edited there");
  EXPECT_NE(run("1.txt").at(0).method, kAssetAdded);
  files_.write("1.txt", "edited here");
  const Report again = run("1.txt").at(0);
  EXPECT_EQ(again.recordID, id);
  EXPECT_EQ(files_.read("central/1.txt"), "edited here");
}

TEST_F(CentralCopies, StayTheOnlyOnesWhenProgramsWriteIntoTheirSourcesAndKeepTheTimes) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  const auto save = [this](const std::string& text, int64_t time) {
    platform::setFileTimes(files_.write("1.txt", text), platform::Timestamp{time, 123'456'789}, {});
    return run("1.txt").at(0);
  };
  const int32_t id = save("text", 1'700'000'000).recordID;
  for (const int64_t time : {1'700'000'000, 1'700'000'007}) {
    const Report again = save("text of " + std::string(time % 10, '7'), time);
    EXPECT_EQ(again.method, kAssetUpdated);
    EXPECT_EQ(again.recordID, id);
  }
}

TEST_F(CentralCopies, StayWithTheirLettersWhenOthersGetTheNamesOfThese) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  for (const std::string name : {"1.txt", "2.txt", "draft.txt", "offer.txt"}) files_.write("letters/" + name, name);
  const auto first = run("letters");
  std::filesystem::rename(files_ / "letters/2.txt", files_ / "letters/3.txt");
  std::filesystem::rename(files_ / "letters/1.txt", files_ / "letters/2.txt");
  std::filesystem::rename(files_ / "letters/draft.txt", files_ / "letters/offer.txt");
  files_.write("letters/1.txt", "a new one");
  for (const assetProcessingMethod ofNewLetter : {kAssetAdded, kAssetIgnored}) {
    const auto again = run("letters");
    ASSERT_EQ(again.size(), first.size());
    for (const Report& each : again) EXPECT_EQ(each.method, &each == &again[0] ? ofNewLetter : kAssetIgnored);
  }
  std::filesystem::create_directories(files_ / "sent/2026/March");
  std::filesystem::rename(files_ / "letters/3.txt", files_ / "sent/2026/March/3.txt");
  files_.write("letters/3.txt", "the next one");
  run("letters");
  EXPECT_EQ(run("sent").at(0).method, kAssetIgnored);
  for (const std::string name : {"1.txt", "2.txt", "draft.txt", "offer.txt"}) {
    EXPECT_EQ(files_.read("central/" + name), name);
  }
}

TEST_F(CentralCopies, KeepTheirRecordsWhenOthersHaveGotTheirNames) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  for (const std::string trip : {"Rome", "Paris"}) files_.write(trip + "/1.txt", trip);
  const int32_t rome = run("Rome/1.txt").at(0).recordID;
  const int32_t paris = run("Paris/1.txt").at(0).recordID;
  const auto copyOf = [&](int32_t id) { return cataloging::accessOf(env_, record(id)); };
  const std::filesystem::path other = localFilePath(copyOf(paris))->toUtf8();
  std::filesystem::rename(files_ / "central/1.txt", files_ / "central/best.txt");
  std::filesystem::rename(other, files_ / "central/1.txt");
  for (const std::string trip : {"Rome", "Paris"}) run(trip + "/1.txt");
  EXPECT_TRUE(cataloging::isSameAsset(copyOf(rome), access("central/best.txt")));
  EXPECT_TRUE(cataloging::isSameAsset(copyOf(paris), access("central/1.txt")));
}

}  // namespace
