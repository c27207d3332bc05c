// Records stay with their files when these are numbered anew outside of the program.
#include <gmock/gmock.h>

#include <filesystem>
#include <set>

#include "base/file/path.h"
#include "base/values/pack_access.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/relocated_files.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_on_disk.h"
#include "services/sets/asset_handling_sets.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/central_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using namespace std::string_literals;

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
      {"the first two go",
       {{"1", ""}, {"2", ""}, {"3", "1"}, {"4", "2"}},
       "",
       {{"a", "missing"}, {"bb", "missing"}, {"ccc", "ccc"}, {"dddd", "dddd"}}},
      {"the last one goes", {{"3", ""}, {"2", "3"}, {"1", "2"}}, "1", {{"a", "a"}, {"bb", "bb"}, {"ccc", "missing"}}},
      {"the first one goes, and another one comes last",
       {{"1", ""}, {"2", "1"}, {"3", "2"}},
       "3",
       {{"a", "missing"}, {"bb", "bb"}, {"ccc", "ccc"}}},
      {"two change places", {{"1", "x"}, {"2", "1"}, {"x", "2"}}, "", {{"a", "a"}, {"bb", "bb"}, {"ccc", "ccc"}}},
      {"the last comes first", {{"3", "0"}, {"1", "3"}}, "", {{"a", "a"}, {"bb", "bb"}, {"ccc", "ccc"}}},
      {"one replaces another", {{"2", "1"}}, "", {{"a", "missing"}, {"bb", "bb"}, {"ccc", "ccc"}}},
  };
  for (const bool isSelected : {false, true}) {
    for (const auto& [how, names, added, expected] : cases) {
      SCOPED_TRACE(how);
      const std::string folder = std::string(how) + (isSelected ? " selected/" : "/");
      const std::string contents[] = {"a", "bb", "ccc", "dddd"};
      for (size_t i = 0; i < expected.size(); ++i) files_.write(folder + std::to_string(i + 1), contents[i]);
      ids_.clear();
      for (const Report& each : run(folder)) {
        ids_.push_back(each.recordID);
        const auto tag = record(each.recordID);
        queryInterface<IAssetInformation>(tag.get())->setString(kCaption,
                                                                files_.read(folder + text(tag, kAssetName).toUtf8()));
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

TEST_F(RenumberedFiles, KeepTheirRecordsAlsoWhereAllAreOfOneSizeAndTime) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const struct {
    std::string folder;
    Names names;  ///< None for a file that is deleted.
    std::map<std::string, std::string> captions;
  } cases[] = {
      {"exchanged/", {{"1", "x"}, {"2", "1"}, {"x", "2"}}, {{"a", "a"}, {"b", "b"}, {"c", "c"}}},
      {"moved up/", {{"1", ""}, {"2", "1"}, {"3", "2"}}, {{"a", "missing"}, {"b", "b"}, {"c", "c"}}},
      {"moved up alone/", {{"2", ""}, {"3", "2"}}, {{"a", "a"}, {"b", "missing"}, {"c", "c"}}},
      {"out of a backup/", {{"1", "1"}, {"2", "2"}, {"3", "3"}}, {{"a", "a"}, {"b", "b"}, {"c", "c"}}},
  };
  for (const auto& [folder, names, expected] : cases) {
    const platform::Timestamp written{.seconds = 1'714'557'600 + 60 * std::ssize(folder)};
    const auto write = [&](const std::string& name, const std::string& content) {
      files_.write(folder + name, content);
      platform::setFileTimes(files_ / (folder + name), written, {});
    };
    for (const std::string content : {"a", "b", "c"}) write({static_cast<char>(content[0] - 'a' + '1')}, content);
    ids_.clear();
    for (const Report& each : run(folder)) {
      ids_.push_back(each.recordID);
      const auto tag = record(each.recordID);
      const std::string content = files_.read(folder + text(tag, kAssetName).toUtf8());
      queryInterface<IAssetInformation>(tag.get())->setString(kCaption, content);
      ASSERT_EQ(tag->saveRecord(), S_OK);
    }
    for (const auto& [from, to] : names) {
      const std::string content = files_.read(folder + from);
      const bool isRestored = std::string(from) == to;
      if (*to && !isRestored) std::filesystem::rename(files_ / (folder + from), files_ / (folder + to));
      if (!*to || isRestored) std::filesystem::remove(files_ / (folder + from));
      if (isRestored) write(to, content);
    }
    const auto first = record(ids_.front());
    const SelectedRecord selected{.session = model_.session,
                                  .env = env_,
                                  .catalog = catalog(),
                                  .categories = categories(),
                                  .tag = first,
                                  .values = first.as<IAssetInformation>()};
    {
      const ErrorKeeper isOther;
      const bool isOwn = files_.read(folder + "1") == "a";
      EXPECT_EQ(openOwnAsset(selected, 0, false) != nullptr, isOwn) << folder << ": commands take no other file";
    }
    for (const Report& each : run(folder)) EXPECT_EQ(each.method, kAssetIgnored) << folder;
    EXPECT_EQ(captions(folder), expected) << folder;
  }
}

TEST_F(RenumberedFiles, KeepTheirRecordsBesideThoseOfSomebodyElse) {
  for (const std::string content : {"a", "bb", "ccc"}) files_.write(std::to_string(content.size()), content);
  for (const Report& each : run("")) {
    const auto tag = record(each.recordID);
    ids_.push_back(each.recordID);
    tag.as<IAssetInformation>()->setString(kCaption, files_.read(text(tag, kAssetName).toUtf8()));
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  std::filesystem::remove(files_ / "1");
  for (const std::string name : {"2", "3"}) {
    const std::string present(1, static_cast<char>(name[0] - 1));
    std::filesystem::rename(files_ / name, files_ / present);
    // A computer that can't tell which records the files have adds others.
    const auto file = access(present);
    CInterfacePtr<IAssetTag> other;
    ASSERT_TRUE(SUCCEEDED(catalog()->newAssetTag(other.out())) &&
                cataloging::setReference(other, cataloging::assetOf(env_, file), nullptr) &&
                SUCCEEDED(other->saveRecord()) &&
                CCataloger(env_, catalog(), categories()).UpdateAssetRef(other, file, false));
  }
  run("");
  const std::map<std::string, std::string> expected{{"a", "missing"}, {"bb", "bb"}, {"ccc", "ccc"}};
  EXPECT_EQ(captions(""), expected);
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

/// Photos with their moments, whose records have their numbers as captions.
class NewPhotos : public CatalogingTest {
 protected:
  void take(const std::string& name, int number) const {
    runTool({"convert", "-size", "64x48", "-seed", std::to_string(number), "plasma:fractal", files_ / name});
    change(name, "-DateTimeOriginal=2024:05:01 10:00:0" + std::to_string(number));
    change(name, "-Software=" + std::to_string(number));
  }
  void change(const std::string& name, const std::string& tag) const {
    runTool({"exiftool", "-q", "-m", "-overwrite_original", tag, files_ / name});
  }
  int32_t add(const std::string& name, int number) {
    take(name, number);
    const int32_t id = run(name).at(0).recordID;
    const auto tag = record(id);
    queryInterface<IAssetInformation>(tag.get())->setString(kCaption, std::to_string(number));
    EXPECT_EQ(tag->saveRecord(), S_OK);
    return id;
  }
  std::string fileOf(int32_t id) const {
    const ErrorKeeper mayBeMissing;
    const auto file = cataloging::accessOf(env_, record(id));
    return file ? std::string(platform::fileName(nativePath(*localFilePath(file)))) : "missing";
  }
};

TEST_F(NewPhotos, GetRecordsOfTheirOwnUnderFormerNames) {
  const int32_t first = add("1.jpg", 1);
  const int32_t second = add("2.jpg", 2);
  const int32_t third = add("3.jpg", 3);
  std::filesystem::remove(files_ / "1.jpg");
  take("1.jpg", 4);
  std::filesystem::rename(files_ / "3.jpg", files_ / "2.jpg");

  const Report added = run("1.jpg").at(0);
  EXPECT_EQ(added.method, kAssetAdded);
  EXPECT_EQ(text(record(added.recordID), kCaption), u"(none)");
  run("2.jpg");
  EXPECT_EQ(fileOf(added.recordID), "1.jpg");
  EXPECT_EQ(fileOf(first), "missing");
  EXPECT_EQ(fileOf(second), "missing");
  EXPECT_EQ(fileOf(third), "2.jpg");
  for (const char* name : {"1.jpg", "2.jpg"}) EXPECT_EQ(run(name).at(0).method, kAssetIgnored);
}

/// The next photo of a burst has the same second, unless the camera tells more of it, or had never taken another one
/// then.
TEST_F(NewPhotos, AreNoneAtAWholeSecondAfterAnEditAndANewNumber) {
  for (const std::string third : {"42", "00", "00 of a camera"}) {
    const bool isOfCamera = third.ends_with("camera");
    std::vector<int32_t> ids;
    for (const int number : {1, 2, 3}) {
      const std::string name = std::to_string(number) + ".jpg";
      ids.push_back(add(name, number));
      change(name, "-SubSecTimeOriginal=" + (number == 3 ? third.substr(0, 2) : "00"));
      for (const char* tag : {"-Model=X100", "-DateTimeOriginal+=1"}) {
        if (isOfCamera) change(name, tag);
      }
      run(name);
    }
    std::filesystem::remove(files_ / "1.jpg");
    for (const std::string name : {"1.jpg", "2.jpg"}) {
      std::filesystem::rename(files_ / (name == "1.jpg" ? "2.jpg" : "3.jpg"), files_ / name);
      runTool({"mogrify", "-modulate", "125", files_ / name});
    }
    run("");
    EXPECT_EQ(fileOf(ids[0]), "missing") << third;
    EXPECT_EQ(fileOf(ids[1]), third == "00" ? "missing" : "1.jpg") << third;
    for (const char* name : {"1.jpg", "2.jpg"}) std::filesystem::remove(files_ / name);
  }
}

TEST_F(NewPhotos, GetRecordsOfTheirOwnAlsoAsRawFiles) {
  std::vector<int32_t> ids;
  for (const int number : {1, 2}) {
    take("raw.tif", number);
    change("raw.tif", "-SubSecTimeOriginal=42");
    std::filesystem::remove(files_ / "1.nef");
    std::filesystem::rename(files_ / "raw.tif", files_ / "1.nef");
    ids.push_back(run("1.nef").at(0).recordID);
  }
  EXPECT_EQ(fileOf(ids[0]), "missing") << "which shows but the icon of its kind";
  EXPECT_EQ(fileOf(ids[1]), "1.nef");

  std::filesystem::rename(files_ / "1.nef", files_ / "Anna.nef");
  change("Anna.nef", "-XMP:Subject=wedding");
  run("Anna.nef");
  EXPECT_EQ(fileOf(ids[1]), "Anna.nef") << "which a program has saved as a new file";
}

TEST_F(NewPhotos, GetRecordsOfTheirOwnAlsoAsRawFilesThatAreBuiltLikeMovies) {
  std::vector<int32_t> ids;
  for (const std::string second : {"1", "2"}) {
    std::filesystem::remove(files_ / "1.CR3");
    files_.write("1.CR3",
                 "\0\0\0\x08"
                 "ftyp\0\0\0\x20moov\0\0\0\x18mvhd\0\0\0\0\xE2\x58\0"s +
                     second + std::string(second == "1" ? 4 : 40, ' '));
    ids.push_back(run("1.CR3").at(0).recordID);
  }
  EXPECT_EQ(fileOf(ids[0]), "missing");
  EXPECT_EQ(fileOf(ids[1]), "1.CR3");
}

TEST_F(NewPhotos, AreKnownInABurstOfRawFilesOfOneSize) {
  std::vector<int32_t> ids;
  const auto written = std::filesystem::file_time_type::clock::now();
  for (const int number : {1, 2}) {
    const std::string name = std::to_string(number) + ".nef";
    take("raw.tif", number);
    std::filesystem::rename(files_ / "raw.tif", files_ / name);
    std::filesystem::last_write_time(files_ / name, written);
    ids.push_back(run(name).at(0).recordID);
  }
  ASSERT_EQ(std::filesystem::file_size(files_ / "1.nef"), std::filesystem::file_size(files_ / "2.nef"));
  for (const std::string name : {"1.nef", "2.nef"}) std::filesystem::rename(files_ / name, files_ / ("Rome " + name));
  run("");
  EXPECT_EQ(fileOf(ids[0]), "Rome 1.nef");
  EXPECT_EQ(fileOf(ids[1]), "Rome 2.nef");
}

TEST_F(NewPhotos, AreNoneWhereRenamedOnesAreNumberedAnew) {
  for (const int number : {1, 2, 3}) add(std::to_string(number) + ".jpg", number);
  std::vector<int32_t> ids;
  for (const std::string number : {"1", "2", "3"}) {
    const std::string former = files_ / (number + ".jpg");
    const std::string present = files_ / ("Rome " + number + ".jpg");
    std::filesystem::copy_file(former, present);
    platform::setFileTimes(present, platform::fileStatus(former)->modified, {});
    ids.push_back(run("Rome " + number + ".jpg").at(0).recordID);
    std::filesystem::remove(former);
  }
  std::filesystem::rename(files_ / "Rome 2.jpg", files_ / "Rome 1.jpg");
  std::filesystem::rename(files_ / "Rome 3.jpg", files_ / "Rome 2.jpg");
  run("");
  EXPECT_EQ(fileOf(ids[0]), "missing");
  EXPECT_EQ(fileOf(ids[1]), "Rome 1.jpg");
  EXPECT_EQ(fileOf(ids[2]), "Rome 2.jpg");
}

TEST_F(NewPhotos, AreNoneWhenFormerOnesComeBack) {
  const int32_t former = add("1.jpg", 1);
  std::filesystem::create_directory(files_ / "bin");
  std::filesystem::rename(files_ / "1.jpg", files_ / "bin/1.jpg");
  const int32_t present = add("1.jpg", 2);
  EXPECT_EQ(fileOf(former), "missing");
  std::filesystem::rename(files_ / "bin/1.jpg", files_ / "1.jpg");
  run("1.jpg");
  EXPECT_EQ(fileOf(former), "1.jpg");
  EXPECT_EQ(fileOf(present), "missing");
}

TEST_F(NewPhotos, GiveWayToTheFormerOneOutOfABackup) {
  const int32_t former = add("1.jpg", 1);
  std::filesystem::copy_file(files_ / "1.jpg", files_ / "backup");
  for (const bool keepsRecord : {true, false}) {
    std::filesystem::remove(files_ / "1.jpg");
    const int32_t present = add("1.jpg", 2);
    EXPECT_EQ(fileOf(former), "missing");
    if (!keepsRecord) {
      ASSERT_TRUE(duDeleteAssetTag(env_, record(present), categories(), false, false));
    }
    std::filesystem::remove(files_ / "1.jpg");
    std::filesystem::copy_file(files_ / "backup", files_ / "1.jpg");
    EXPECT_EQ(run("1.jpg").at(0).recordID, former);
    EXPECT_EQ(fileOf(former), "1.jpg");
    EXPECT_EQ(text(record(former), kCaption), u"1");
  }
}

TEST_F(NewPhotos, DontKeepTheFormerOnesFromBeingLocated) {
  const int32_t ids[] = {add("1.jpg", 1), add("2.jpg", 2)};
  std::filesystem::create_directory(files_ / "Rome");
  for (const std::string name : {"1.jpg", "2.jpg"}) {
    std::filesystem::rename(files_ / name, files_ / ("Rome/" + name));
    take(name, name[0] - '0' + 2);
    EXPECT_EQ(run(name).at(0).method, kAssetAdded);
  }
  const auto selected = [&](int32_t id) {
    return SelectedRecord{
        .session = model_.session, .env = env_, .catalog = catalog(), .categories = categories(), .tag = record(id)};
  };
  RelocatedFiles relocated;
  relocated.add(selected(ids[0]), access("Rome/1.jpg"));
  EXPECT_TRUE(cataloging::isSameAsset(relocated.find(selected(ids[1])), access("Rome/2.jpg")));
}

TEST_F(NewPhotos, AreNoneWhenASeriesIsExportedAgain) {
  using testing::ElementsAre;
  const auto nameOf = [](size_t index) { return std::to_string(index + 1) + ".jpg"; };
  const std::vector<int> seconds{0, 1, 2, 4, 5, 8, 9};  // Most are as far from the next one as by a corrected clock.
  std::vector<int32_t> ids;
  for (const int second : seconds) ids.push_back(add(nameOf(ids.size()), second));
  const auto filesAfterExportOf = [&](const std::vector<int>& numbers) {
    for (size_t i = 0; i < seconds.size(); ++i) std::filesystem::remove(files_ / nameOf(i));
    for (size_t i = 0; i < numbers.size(); ++i) {
      take(nameOf(i), numbers[i]);
      change(nameOf(i), "-Software=Export of " + std::to_string(numbers.size()));
    }
    run("");
    std::vector<std::string> files;
    for (const int32_t id : ids) files.push_back(fileOf(id));
    return files;
  };
  EXPECT_THAT(filesAfterExportOf({1, 2, 4, 5, 8, 9}),
              ElementsAre("missing", "1.jpg", "2.jpg", "3.jpg", "4.jpg", "5.jpg", "6.jpg"));
  EXPECT_THAT(filesAfterExportOf(seconds), ElementsAre("1.jpg", "2.jpg", "3.jpg", "4.jpg", "5.jpg", "6.jpg", "7.jpg"));
  for (const Report& each : run("")) EXPECT_EQ(each.method, kAssetIgnored);
}

TEST_F(NewPhotos, AreNoneAfterFilesWereRenamedOrMoved) {
  const int32_t photo = add("1.jpg", 1);
  files_.write("a.txt", "text");
  const int32_t text = run("a.txt").at(0).recordID;
  std::filesystem::create_directories(files_ / "Rome");
  const auto expectSame = [&](int32_t id, const std::string& from, const std::string& to) {
    std::filesystem::rename(files_ / from, files_ / to);
    EXPECT_EQ(run(to).at(0).method, kAssetIgnored) << to;
    EXPECT_EQ(fileOf(id), platform::fileName(to)) << to;
  };
  expectSame(photo, "1.jpg", "Rome.jpg");
  expectSame(photo, "Rome.jpg", "Rome/Rome.jpg");
  expectSame(photo, "Rome/Rome.jpg", "2.jpg");
  expectSame(text, "a.txt", "b.txt");
  expectSame(text, "b.txt", "Rome/b.txt");

  // A copy is another file while the first one is there.
  std::filesystem::copy_file(files_ / "Rome/b.txt", files_ / "b.txt");
  platform::setFileTimes(files_ / "b.txt", platform::fileStatus(files_ / "Rome/b.txt")->modified, {});
  EXPECT_EQ(run("b.txt").at(0).method, kAssetAdded);
}

TEST_F(NewPhotos, AreAddedWhereRecordsAreNotUpdated) {
  const int32_t former = add("1.jpg", 1);
  CRefPtr<CAssetHandlingSets> sets;
  ASSERT_TRUE(CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
              sets->createSet(u"Add only", false, packs::record(handling_key::kAddAndUpdate, int32_t{0})) &&
              model_.session->getAppEnv("Add only", &env_));
  runTool({"mogrify", "-negate", files_ / "1.jpg"});
  EXPECT_EQ(run("1.jpg").at(0).method, kAssetIgnored);
  take("1.jpg", 2);
  EXPECT_EQ(run("1.jpg").at(0).method, kAssetAdded);
  EXPECT_EQ(fileOf(former), "missing");
}

TEST_F(NewPhotos, AreNoneAfterAnEditOrWithACorrectedClock) {
  for (const bool isCopied : {false, true}) {
    if (isCopied) {
      ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
    }
    const std::string name = isCopied ? "copied.jpg" : "stays.jpg";
    const int32_t id = add(name, 1);
    const auto expectSame = [&](const char* change) {
      const Report again = run(name).at(0);
      EXPECT_EQ(again.method, kAssetUpdated) << change << isCopied;
      EXPECT_EQ(again.recordID, id) << change << isCopied;
    };
    change(name, "-AllDates+=1:30");
    expectSame("clock");
    runTool({"mogrify", "-negate", "-crop", "20x20+4+4", files_ / name});
    expectSame("edit");
    change(name, "-SubSecTimeOriginal=42");
    run(name);
    runTool({"mogrify", "-negate", files_ / name});
    change(name, "-SubSecTimeOriginal=");
    expectSame("edit that drops the fraction of the second");
    if (!isCopied) {
      change(name, "-AllDates+=2");
      runTool({"mogrify", "-negate", files_ / name});
      expectSame("edit and time zone");
    }
    change(name, "-DateTimeOriginal=");
    if (!isCopied) expectSame("moment dropped");
  }
}

/// Scans have no dates, or all get the same one from somebody. The mounts of slides are the same around each.
TEST_F(NewPhotos, AreKnownByTheirPicturesWhereDatesDontTell) {
  const std::string undated = "-AllDates=";
  const std::string dated = "-DateTimeOriginal=1998:07:01 12:00:00";
  int number = 0;
  for (const auto& [former, present, mount] :
       {std::tuple(dated, undated, "0"), {undated, dated, "16"}, {dated, dated, "0"}}) {
    SCOPED_TRACE(former + present);
    const std::string folder = std::to_string(++number) + "/";
    const std::string names[] = {folder + "1.jpg", folder + "2.jpg"};
    const auto scan = [&](const std::string& seed, const std::string& date) {
      for (const std::string& name : names) {
        runTool({"convert", "-seed", seed + name.substr(2, 1), "-size", "27x21", "xc:gray50", "+noise", "Random",
                 "-colorspace", "gray", "-normalize", "-scale", "160x128", "-bordercolor", "black", "-border", mount,
                 files_ / name});
        change(name, date);
      }
    };
    std::filesystem::create_directory(files_ / folder);
    scan("1", former);
    const auto reports = run(folder);
    for (const std::string& name : names) std::filesystem::remove(files_ / name);
    scan("2", present);
    run(folder);
    for (const Report& report : reports) EXPECT_EQ(fileOf(report.recordID), "missing");
  }
}

/// As a shop does with all its goods.
TEST_F(NewPhotos, AreKnownByTheirPicturesWhereTheseAreCutOut) {
  const auto cutOut = [&](const std::string& seed, const std::string& size) {
    std::filesystem::remove(files_ / "1.jpg");
    runTool({"convert", "-seed", seed, "-size", "10x8", "xc:gray50", "+noise", "Random", "-colorspace", "gray",
             "-normalize", "-scale", size, "-gravity", "center", "-extent", "200x200", files_ / "1.jpg"});
    return run("1.jpg");
  };
  const int32_t chair = cutOut("1", "40x32").front().recordID;
  cutOut("1", "160x128");
  EXPECT_EQ(fileOf(chair), "1.jpg") << "enlarged";
  cutOut("2", "80x160");
  EXPECT_EQ(fileOf(chair), "missing") << "the next one of its name";
}

/// Written pages look alike, above all faint ones, but keywords that a program writes into one leave its pixels as they
/// are.
TEST_F(NewPhotos, AreNoneWhereTaggedPagesChangePlaces) {
  for (const std::string faintness : {"0%", "80%"}) {
    SCOPED_TRACE(faintness);
    const std::string names[] = {faintness + "/1.jpg", faintness + "/2.jpg"};
    std::filesystem::create_directory(files_ / faintness);
    std::vector<int32_t> ids;
    for (const std::string& name : names) {
      runTool({"convert", "-seed", std::to_string(ids.size()), "-size", "160x128", "xc:gray50", "+noise", "Random",
               "-colorspace", "gray", "-threshold", "5%", "-fill", "white", "-colorize", faintness, files_ / name});
      ids.push_back(run(name).at(0).recordID);
      change(name, "-Keywords=Ann");
    }
    std::filesystem::rename(files_ / names[0], files_ / "x");
    std::filesystem::rename(files_ / names[1], files_ / names[0]);
    std::filesystem::rename(files_ / "x", files_ / names[1]);
    run(faintness);
    EXPECT_EQ(fileOf(ids[0]), "2.jpg");
    EXPECT_EQ(fileOf(ids[1]), "1.jpg");
  }
}

/// Somebody has scanned or exported some pages twice.
TEST_F(NewPhotos, AreNoneWhereTaggedPagesWithCopiesChangePlaces) {
  const std::string names[] = {"1.png", "2.png", "3.png", "4.png"};
  std::vector<int32_t> ids;
  for (const std::string& name : names) {
    runTool({"convert", "-seed", std::to_string(ids.size() / 2), "-size", "160x128", "xc:gray50", "+noise", "Random",
             "-colorspace", "gray", "-threshold", "5%", files_ / name});
    ids.push_back(run(name).at(0).recordID);
    change(name, "-XMP-dc:Subject=Ann");
  }
  for (const int first : {0, 1}) {
    std::filesystem::rename(files_ / names[first], files_ / "x");
    std::filesystem::rename(files_ / names[first + 2], files_ / names[first]);
    std::filesystem::rename(files_ / "x", files_ / names[first + 2]);
  }
  run("");
  EXPECT_EQ((std::set{fileOf(ids[0]), fileOf(ids[1])}), (std::set<std::string>{"3.png", "4.png"}));
  EXPECT_EQ((std::set{fileOf(ids[2]), fileOf(ids[3])}), (std::set<std::string>{"1.png", "2.png"}));
}

/// As when a series is exported again without its first photo.
TEST_F(NewPhotos, KeepTheCopyOfAnotherOneOfTheirSecond) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  add("1.jpg", 1);
  const std::string first = files_.read("central/1.jpg");
  take("1.jpg", 2);
  change("1.jpg", "-DateTimeOriginal=2024:05:01 10:00:01");
  run("1.jpg");
  EXPECT_EQ(files_.read("central/1 (former version).jpg"), first);

  change("1.jpg", "-Rating=5");
  run("1.jpg");
  EXPECT_FALSE(std::filesystem::exists(files_ / "central/1 (former version 2).jpg")) << "of the same picture";
}

TEST_F(NewPhotos, DontBringBackADeletedOneOfTheirSecond) {
  const int32_t deleted = add("1.jpg", 1);
  take("2.jpg", 2);
  change("2.jpg", "-DateTimeOriginal=2024:05:01 10:00:01");
  const int32_t next = run("2.jpg").at(0).recordID;
  const auto tag = record(next);
  queryInterface<IAssetInformation>(tag.get())->setString(kCaption, CXString("2"));
  EXPECT_EQ(tag->saveRecord(), S_OK);
  std::filesystem::remove(files_ / "1.jpg");
  std::filesystem::rename(files_ / "2.jpg", files_ / "1.jpg");
  run("1.jpg");
  ASSERT_EQ(fileOf(next), "1.jpg");

  take("3.jpg", 3);
  run("3.jpg");
  EXPECT_EQ(fileOf(deleted), "missing");
  EXPECT_EQ(fileOf(next), "1.jpg");
}

/// Which may be all that is left of what was there.
TEST_F(NewPhotos, KeepTheCopyOfWhatWasCutShort) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  take("1.jpg", 1);
  change("1.jpg", "-SubSecTimeOriginal=42");
  const auto film = [](const std::string& title, const std::string& played) {
    return "\0\0\0\x08"
           "ftyp\0\0\0\x20moov\0\0\0\x18mvhd\0\0\0\0\xE2\x58\0\0\0\0\0\0\0\0\0\0\0\0\0"s +
           static_cast<char>(8 + title.size()) + "free" + title + "\0\0\0"s + static_cast<char>(8 + played.size()) +
           "mdat" + played;
  };
  for (const char* name : {"1.mov", "2.CR3"}) files_.write(name, film("", "long film"));
  run("");
  change("1.jpg", "-Rating=5");
  for (const char* name : {"1.mov", "2.CR3"}) files_.write(name, film("Rome", "long film"));
  run("");
  EXPECT_EQ(files_.read("central/1.mov"), film("Rome", "long film"));
  for (const std::string name : {"1.jpg", "1.mov", "2.CR3"}) {
    const std::string whole = files_.read("central/" + name);
    const std::string kept = "central/" + std::string(name).insert(1, " (former version)");
    EXPECT_FALSE(std::filesystem::exists(files_ / kept)) << "which differs in its texts alone";
    files_.write(name, whole.substr(0, whole.size() - 4));
    run(name);
    EXPECT_EQ(files_.read(kept), whole);
  }
}

}  // namespace
