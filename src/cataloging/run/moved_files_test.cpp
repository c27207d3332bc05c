// Which records follow files that were renamed or moved outside of the program, where several might.
#include <gmock/gmock.h>
#include <sched.h>
#include <sys/mount.h>

#include <chrono>
#include <filesystem>
#include <random>
#include <thread>

#include "base/file/path.h"
#include "base/file/volumes.h"
#include "base/pack/pack.h"
#include "base/pack/upk.h"
#include "base/pixels/jpeg_utilities.h"
#include "base/time/time_value.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/other_photo.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/asset_ref.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/relations.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "model/fields/layout_table.h"
#include "model/record/records.h"
#include "operations/saving/record_saving.h"
#include "operations/saving/related_records.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "platform/system/temporary.h"
#include "services/permissions/permissions.h"
#include "services/sets/asset_handling_sets.h"
#include "services/sets/named_sets.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/central_folder.h"
#include "tests/support/test_pictures.h"

namespace {

namespace fs = std::filesystem;
using namespace record_field_uid;

class MovedFiles : public CatalogingTest {
 protected:
  void take(const std::string& name, const std::vector<std::string>& picture) const {
    std::vector<std::string> command{"convert", "-size", "160x120", "-seed", "7", "plasma:fractal"};
    command.insert(command.end(), picture.begin(), picture.end());
    command.push_back(files_ / name);
    runTool(command);
    runTool({"exiftool", "-q", "-m", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:07", files_ / name});
  }
  void describe(const std::string& name, const CXString& caption) {
    const auto tag = record(run(name).at(0).recordID);
    queryInterface<IAssetInformation>(tag.get())->setString(kCaption, caption);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  }
  CInterfacePtr<IAssetTag> recordOf(const std::string& name) {
    return record(CCataloger::recordsOfAsset(env_, catalog(), categories(), access(name)).value().at(0));
  }
  /// As if the file's record had read it on a disk that isn't here now.
  void putOnOtherDisk(const std::string& name, const CXString& disk = u"the old disk", FourCC kind = "DrNm"_fcc) {
    changeReference(name, [&](Pack& reference) { reference.putString(kind, disk); });
  }
  void changeReference(const std::string& name, const std::function<void(Pack&)>& change) {
    const auto tag = recordOf(name);
    CInterfacePtr<IAsset> asset;
    CInterfacePtr<IAssetRef> reference;
    const auto stream = newMemoryStream();
    ASSERT_TRUE(SUCCEEDED(tag->createAsset(env_->assetStoreMgr, asset.out())) &&
                SUCCEEDED(asset->GetRef(0, 0, reference.out())) && SUCCEEDED(reference->SaveToPack(stream)));
    Pack pack = Pack::fromBytes(streams::readAll(stream).value());
    change(pack);
    ASSERT_TRUE(upkSwap(pack.get(), false) && SUCCEEDED(reference->LoadFromPack(newMemoryStream(pack.bytes()))) &&
                SUCCEEDED(tag->setAsset(asset)) && SUCCEEDED(tag->saveRecord()));
  }
  /// As the program of an older catalog has done, for smaller thumbnails.
  void drawAnew(const std::string& name, int lighter) {
    constexpr uint32_t kWidth = 112;
    constexpr uint32_t kHeight = 84;
    const auto tag = recordOf(name);
    const auto thumbnail = cataloging::thumbnailIn(tag);
    const auto operations = thumbnail.as<IPixmapOperations>();
    std::vector<uint8_t> pixels(3 * kWidth * kHeight);
    const auto size = static_cast<uint32_t>(pixels.size());
    ASSERT_TRUE(SUCCEEDED(operations->setFormat(24, kWidth, kHeight)) &&
                SUCCEEDED(thumbnail->getPixels(0, 0, kWidth, kHeight, size, pixels.data())));
    for (uint8_t& pixel : pixels) pixel = static_cast<uint8_t>(std::min(pixel + lighter, 255));
    ASSERT_TRUE(
        SUCCEEDED(operations->setPixels(24, kWidth, kHeight, size, pixels.data(), 0, 0, kWidth, kHeight)) &&
        SUCCEEDED(queryInterface<IAssetInformation>(tag.get())->setPixmap(record_field_uid::kThumbnail, thumbnail)) &&
        SUCCEEDED(tag->saveRecord()));
  }
  /// As if a former version had made the record, which has read only parts of the file.
  void readByFormerVersion(const std::string& name) {
    changeReference(name, [&](Pack& reference) {
      const auto known = PackView(reference)["Cont"_fcc].data();
      std::string contents(known.begin(), known.end());
      contents.erase(contents.rfind(' ', contents.rfind(' ') - 1) + 1);
      contents += platform::formerContentsOnDisk(files_ / name);
      reference.putBytes("Cont"_fcc, bytesOf(contents));
    });
  }
  /// As if the record had been made an hour ago.
  void catalogEarlier(const std::string& name) {
    const auto tag = recordOf(name);
    queryInterface<IAssetInformation>(tag.get())->setDate(kRecordCreated, oiuCurrentTime() - 3600);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  }
  /// As file managers do, which keep the time.
  void tag(const std::string& name, const std::string& value) const {
    runTool({"exiftool", "-q", "-overwrite_original", value, files_ / name});
  }
  void copy(const std::string& from, const std::string& to) const {
    fs::copy_file(files_ / from, files_ / to);
    fs::last_write_time(files_ / to, fs::last_write_time(files_ / from));
  }
  /// Somebody keeps the folder under another name, and goes on with a copy in its place.
  void replaceByCopy(const std::string& folder, const std::string& former) const {
    fs::rename(files_ / folder, files_ / former);
    fs::create_directories(files_ / folder);
    for (const auto& file : fs::directory_iterator(files_ / former)) {
      const std::string name = '/' + file.path().filename().string();
      copy(former + name, folder + name);
    }
  }
  /// Of all records of the file, once it has been cataloged again.
  std::string captionOf(const std::string& name) {
    run(name);
    std::string captions;
    const auto ids = CCataloger::recordsOfAsset(env_, catalog(), categories(), access(name));
    for (const int32_t id : ids.value_or(std::vector<int32_t>())) captions += text(record(id), kCaption).toUtf8() + ';';
    return captions;
  }
  std::optional<std::vector<int32_t>> recordsOf(const std::string& name) const {
    return CCataloger::recordsOfAsset(env_, catalog(), categories(), access(name));
  }
};

/// By a disk, or as a program is just writing it. The catalog may have all that is left of its picture.
TEST_F(MovedFiles, KeepTheirThumbnailsWhileTheyAreDamaged) {
  const auto brightness = [&] {
    int32_t mean = 0;
    EXPECT_EQ(recordOf("1.jpg").as<IAssetInformation>()->getLong(kThumbnailMean, &mean), S_OK);
    return mean;
  };
  take("1.jpg", {"-level", "0,400%"});
  run("1.jpg");
  const int32_t dark = brightness();
  for (const std::string damaged : {"no picture", ""}) {
    files_.write("1.jpg", damaged);
    EXPECT_EQ(run("1.jpg").at(0).method, kAssetUpdated);
    EXPECT_EQ(brightness(), dark);
  }
}

/// Many programs do that whether or not there is anything new, and people delete the backups.
TEST_F(MovedFiles, KeepTheirCaptionsWhenAProgramSavesThemAsTheyWereAndLeavesABackup) {
  for (const std::string ending : {"_original", "~"}) {
    for (const char* name : {"1.jpg", "2.txt"}) {
      const std::string file = ending + name;
      files_.write(file, file);
      describe(file, CXString(file));
      fs::rename(files_ / file, files_ / (file + ending));
      files_.write(file, file);
      run("");
      fs::remove(files_ / (file + ending));
      EXPECT_EQ(captionOf(file), file + ';');
    }
  }
}

/// Which are the very files that the records have read.
TEST_F(MovedFiles, KeepTheirCaptionsWhenAProgramLeavesBackupsAndTheirFolderIsRenamed) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  fs::create_directory(files_ / "in");
  for (const std::string name : {"1.jpg", "2.txt", "3.jpg"}) {
    if (name.ends_with(".txt")) {
      files_.write("in/" + name, "a letter");
    } else {
      take("in/" + name, {"-level", name.substr(0, 1) + "0%"});
      tag("in/" + name, "-DateTimeOriginal=2024:05:0" + name.substr(0, 1) + " 10:00:00");
    }
    describe("in/" + name, name);
  }
  for (const std::string name : {"in/1.jpg", "in/3.jpg"}) {
    runTool({"exiftool", "-q", "-Keywords=holiday", files_ / name});
  }
  fs::rename(files_ / "in/2.txt", files_ / "in/2.txt~");
  files_.write("in/2.txt", "a better letter");
  // Somebody files a photo without its backup.
  fs::create_directory(files_ / "best");
  fs::rename(files_ / "in/3.jpg", files_ / "best/3.jpg");
  fs::rename(files_ / "in", files_ / "out");
  run("");
  for (const std::string name : {"out/1.jpg", "out/2.txt", "best/3.jpg"}) {
    EXPECT_EQ(captionOf(name), name.substr(name.find('/') + 1) + ";") << name;
  }
}

/// The backups have records of their own after the first run.
TEST_F(MovedFiles, KeepTheirCaptionsWhenAProgramLeavesBackupsEachTime) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto save = [&](const std::string& name) {
    fs::rename(files_ / name, files_ / (name + "~"));
    runTool({"convert", "jpg:" + (files_ / name) + "~", "-modulate", "110", files_ / name});
  };
  for (const char* folder : {"in", "best", "copies"}) fs::create_directory(files_ / folder);
  for (const std::string day : {"1", "2", "3"}) {
    take("in/" + day + ".jpg", {});
    tag("in/" + day + ".jpg", "-DateTimeOriginal=2024:06:0" + day + " 12:00:07");
    tag("in/" + day + ".jpg", "-Model=X100");
    describe("in/" + day + ".jpg", day);
    catalogEarlier("in/" + day + ".jpg");
  }
  for (const char* name : {"in/1.jpg", "in/2.jpg"}) save(name);
  run("");
  for (const char* name : {"in/1.jpg", "in/2.jpg"}) save(name);
  fs::rename(files_ / "in/1.jpg", files_ / "best/1.jpg");
  copy("in/2.jpg", "copies/2.jpg");
  fs::rename(files_ / "in/2.jpg", files_ / "in/Lake.jpg");
  copy("in/3.jpg", "copies/3.jpg");
  fs::rename(files_ / "in/3.jpg", files_ / "in/Hill.jpg");
  fs::rename(files_ / "in", files_ / "out");
  save("out/Hill.jpg");
  fs::remove(files_ / "out/Hill.jpg~");
  run("");
  EXPECT_EQ(captionOf("best/1.jpg") + captionOf("out/Lake.jpg") + captionOf("out/Hill.jpg"), "1;2;3;");
}

/// Others of a burst may lie beside them.
TEST_F(MovedFiles, KeepTheirCaptionsWhenAProgramLeavesBackupsAndTheyAreRenamedBeforeOrAfter) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto rename = [&](const std::string& from, const std::string& to) { fs::rename(files_ / from, files_ / to); };
  const auto save = [&](const std::string& name) {
    rename(name, name + "~");
    runTool({"convert", "jpg:" + (files_ / name) + "~", "-modulate", "110", files_ / name});
  };
  for (const std::string folder : {"before", "after", "numbered", "half"}) {
    fs::create_directory(files_ / folder);
    for (const char* name : {"/IMG_1.jpg", "/IMG_2.jpg"}) {
      if (folder == "numbered" && name[5] == '2') continue;
      take(folder + name, {"-roll", std::string("+") + name[5] + "+0"});
      tag(folder + name, "-DateTimeOriginal=2024:06:0" + std::to_string(folder.size()) + " 12:00:07");
      tag(folder + name, "-Model=X100");
      describe(folder + name, CXString(name));
    }
  }
  for (const std::string number : {"1", "2"}) {
    rename("before/IMG_" + number + ".jpg", "before/Lake" + number + ".jpg");
    save("before/Lake" + number + ".jpg");
  }
  rename("half/IMG_1.jpg", "half/Lake1.jpg");
  for (const char* name : {"half/Lake1.jpg", "half/IMG_2.jpg", "after/IMG_1.jpg"}) save(name);
  rename("after/IMG_1.jpg", "after/Lake1.jpg");
  save("numbered/IMG_1.jpg");
  rename("numbered/IMG_1.jpg", "numbered/IMG_2.jpg");
  run("");
  for (const char* name : {"before/Lake1.jpg", "half/Lake1.jpg", "after/Lake1.jpg", "numbered/IMG_2.jpg"}) {
    EXPECT_EQ(captionOf(name), "/IMG_1.jpg;") << name;
  }
  for (const char* name : {"before/Lake2.jpg", "half/IMG_2.jpg"}) EXPECT_EQ(captionOf(name), "/IMG_2.jpg;") << name;
  EXPECT_EQ(captionOf("half/IMG_2.jpg~"), "(none);");
}

TEST_F(MovedFiles, KeepTheirRecordsUnderOtherSpellingsOfTheirEndings) {
  take("IMG_1.JPG", {});
  describe("IMG_1.JPG", "Rome");
  std::string former = "IMG_1.JPG";
  for (const std::string name : {"img_1.jpg", "img_1.jpeg"}) {
    fs::rename(files_ / former, files_ / name);
    EXPECT_EQ(captionOf(name), "Rome;") << name;
    former = name;
  }
  // An editor keeps the former version.
  fs::rename(files_ / former, files_ / (former + "~"));
  take(former, {"-negate"});
  run("");
  EXPECT_EQ(captionOf(former), "Rome;");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenKeywordsWereWrittenAtOnce) {
  take("IMG_1.jpg", {});
  describe("IMG_1.jpg", "Rome");
  fs::rename(files_ / "IMG_1.jpg", files_ / "Rome 1.jpg");
  tag("Rome 1.jpg", "-Keywords=holiday");
  EXPECT_EQ(captionOf("Rome 1.jpg"), "Rome;");

  fs::create_directory(files_ / "Rome");
  take("Rome/2.jpg", {});
  describe("Rome/2.jpg", "Forum");
  fs::rename(files_ / "Rome", files_ / "Italy");
  runTool({"exiftool", "-q", "-overwrite_original_in_place", "-Keywords=holiday", files_ / "Italy/2.jpg"});
  EXPECT_EQ(captionOf("Italy/2.jpg"), "Forum;");
}

TEST_F(MovedFiles, KeepTheirRecordsInARenamedFolderInWhichSomebodyHasWorked) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"1.txt", "Ann.txt", "Ann 3.txt", "4.png"};
  for (const std::string& name : names) {
    files_.write("in/" + name, "text of " + name);
    if (name == "4.png") runTool({"convert", "-size", "80x60", "gradient:red-blue", files_ / "in/4.png"});
    // As out of an archive.
    fs::last_write_time(files_ / ("in/" + name), fs::file_time_type(std::chrono::seconds(0)));
    describe("in/" + name, name);
  }
  fs::rename(files_ / "in", files_ / "out");
  files_.write("out/1.txt", "a longer text");
  files_.write("out/Ann 3.txt", "another text");
  files_.write("out/5.txt", "a new one");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("out/" + name), name + ";");
  EXPECT_EQ(captionOf("out/5.txt"), "(none);");

  // A new disk makes the files younger than their records.
  fs::create_directory(files_ / "disk");
  for (const std::string& name : names) {
    catalogEarlier("out/" + name);
    copy("out/" + name, "disk/" + name);
  }
  fs::remove_all(files_ / "out");
  run("");
  fs::rename(files_ / "disk", files_ / "in");
  files_.write("in/1.txt", "the longest of these texts");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("in/" + name), name + ";");
}

/// These hold what the records have read.
TEST_F(MovedFiles, LeaveNoRecordToCopiesThatSomebodyMadeBeforeHeWorkedInARenamedFolder) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"1.jpg", "2.jpg", "3.txt"};
  fs::create_directory(files_ / "in");
  take("in/1.jpg", {});
  runTool({"convert", "-size", "160x120", "-seed", "8", "plasma:fractal", files_ / "in/2.jpg"});
  files_.write("in/3.txt", "a letter");
  for (const std::string& name : names) {
    describe("in/" + name, name);
    catalogEarlier("in/" + name);
  }
  fs::create_directory(files_ / "backup");
  for (const std::string& name : names) {
    copy("in/" + name, "backup/" + name);
    copy("in/" + name, "in/copy of " + name);
  }
  for (const std::string name : {"in/1.jpg", "in/2.jpg"}) tag(name, "-Keywords=holiday");
  files_.write("in/draft", "a better letter");
  fs::rename(files_ / "in/draft", files_ / "in/3.txt");
  fs::rename(files_ / "in", files_ / "out");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("out/" + name), name + ";");
}

/// The run meets the copies first.
TEST_F(MovedFiles, KeepTheirCaptionsWhenTheyWereEditedAndCopiedBeforeTheyWereFiled) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const char* folder : {"backup", "in", "out"}) fs::create_directory(files_ / folder);
  files_.write("in/1.txt", "a letter");
  take("in/2.jpg", {});
  for (const std::string name : {"1.txt", "2.jpg"}) describe("in/" + name, name);
  files_.write("in/1.txt", "a better letter");
  tag("in/2.jpg", "-Keywords=best");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Programs need a moment to save.
  copy("in/1.txt", "backup/1.txt");
  copy("in/2.jpg", "in/2 - Copy.jpg");
  for (const std::string name : {"1.txt", "2.jpg"}) fs::rename(files_ / ("in/" + name), files_ / ("out/" + name));
  run("");
  for (const std::string name : {"1.txt", "2.jpg"}) EXPECT_EQ(captionOf("out/" + name), name + ";");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheyAreRenamedAndWrittenIntoAtOnce) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const std::string name : {"1", "2"}) {
    files_.write("in/" + name + ".txt", "song " + name);
    describe("in/" + name + ".txt", name);
  }
  const auto retag = [this](const std::string& from, const std::string& to) {
    fs::create_directories((files_ / to).substr(0, (files_ / to).rfind('/')));
    fs::rename(files_ / from, files_ / to);
    files_.write(to, files_.read(to) + " with tags");
  };
  retag("in/2.txt", "in/3.txt");
  retag("in/1.txt", "in/2.txt");
  run("");
  EXPECT_EQ(captionOf("in/2.txt"), "1;");
  EXPECT_EQ(captionOf("in/3.txt"), "2;");

  // The next ones get the former names, and are met first.
  retag("in/2.txt", "out/band/one.txt");
  fs::rename(files_ / "in/3.txt", files_ / "out/band/two.txt");
  for (const std::string name : {"in/2.txt", "in/3.txt"}) files_.write(name, "another song");
  run("");
  EXPECT_EQ(captionOf("out/band/one.txt"), "1;");
  EXPECT_EQ(captionOf("out/band/two.txt"), "2;");
  EXPECT_EQ(captionOf("in/2.txt"), "(none);");
  EXPECT_EQ(captionOf("in/3.txt"), "(none);");

  // Another disk makes the files others, which their records learn.
  for (const std::string name : {"one", "two"}) {
    copy("out/band/" + name + ".txt", name);
    fs::rename(files_ / name, files_ / ("out/band/" + name + ".txt"));
  }
  run("");
  retag("out/band/two.txt", "out/band/three.txt");
  retag("out/band/one.txt", "out/band/two.txt");
  run("");
  EXPECT_EQ(captionOf("out/band/two.txt"), "1;");
  EXPECT_EQ(captionOf("out/band/three.txt"), "2;");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheyWereSavedAsNewFilesBefore) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("in/1.txt", "a letter");
  describe("in/1.txt", "letter");
  const auto tag = recordOf("in/1.txt");
  queryInterface<IAssetInformation>(tag.get())->setDate(kAssetCreated, oiuCurrentTime() - 3600);
  EXPECT_EQ(tag->saveRecord(), S_OK);
  files_.write("in/draft", "a better letter");
  const std::chrono::sys_seconds born(std::chrono::seconds(platform::fileStatus(files_ / "in/draft")->created.seconds));
  fs::last_write_time(files_ / "in/draft", std::chrono::file_clock::from_sys(born));
  fs::rename(files_ / "in/draft", files_ / "in/1.txt");
  run("");
  fs::create_directory(files_ / "out");
  fs::rename(files_ / "in/1.txt", files_ / "out/Ann.txt");
  files_.write("out/Ann.txt", "the best of these letters");
  EXPECT_EQ(captionOf("out/Ann.txt"), "letter;");

  // Another disk keeps the time of old ones. Each year has letters to Ann.
  for (int year = 2000; year < 2025; ++year) {
    const std::string letter = std::to_string(year) + "/Ann.txt";
    files_.write(letter, letter);
  }
  fs::last_write_time(files_ / "out/Ann.txt", fs::file_time_type(std::chrono::seconds(0)));
  run("");
  copy("out/Ann.txt", "copy");
  fs::rename(files_ / "copy", files_ / "out/Ann.txt");
  run("");
  fs::create_directory(files_ / "sent");
  fs::rename(files_ / "out/Ann.txt", files_ / "sent/Ann.txt");
  files_.write("sent/Ann.txt", "the very best of these letters");
  EXPECT_EQ(captionOf("sent/Ann.txt"), "letter;");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheyAreFiledAfterABackupOfTheirChanges) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("in/1.txt", "a letter");
  describe("in/1.txt", "letter");
  files_.write("in/1.txt", "a better letter");
  std::this_thread::sleep_for(std::chrono::milliseconds(20));  // Disks don't tell what happens at once.
  for (const char* folder : {"backup", "sent"}) fs::create_directory(files_ / folder);
  copy("in/1.txt", "backup/1.txt");
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  fs::rename(files_ / "in/1.txt", files_ / "sent/1.txt");
  run("");
  EXPECT_EQ(captionOf("sent/1.txt"), "letter;");
}

TEST_F(MovedFiles, KeepTheRecordsOfFormerVersionsWhenTheNextOnesGetTheirNames) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("in/1.txt", "a scanned letter");
  describe("in/1.txt", "letter");
  // They don't know what tells the file from all others on its disk.
  const auto tag = recordOf("in/1.txt");
  CInterfacePtr<IAsset> asset;
  CInterfacePtr<IAssetRef> reference;
  ASSERT_EQ(tag->createAsset(env_->assetStoreMgr, asset.out()), S_OK);
  ASSERT_EQ(asset->GetRef(0, 0, reference.out()), S_OK);
  fs::create_directories(files_ / "taxes/2026/May");
  fs::rename(files_ / "in/1.txt", files_ / "taxes/2026/May/1.txt");
  for (const std::string& path : {std::string("/proc/version"), files_ / "in/1.txt"}) {
    ASSERT_EQ(reference.as<IWinFileAssetRef>()->SetPath(path), S_OK);
  }
  ASSERT_EQ(tag->setAsset(asset), S_OK);
  ASSERT_EQ(tag->saveRecord(), S_OK);

  files_.write("in/1.txt", "the next one");
  run("");
  EXPECT_EQ(captionOf("taxes/2026/May/1.txt"), "letter;");
  EXPECT_EQ(captionOf("in/1.txt"), "(none);");
}

TEST_F(MovedFiles, KeepTheirRecordsAlsoOutOfABackupWhenTheNextOnesGetTheirNames) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("1.txt", "a scanned letter");
  describe("1.txt", "letter");
  catalogEarlier("1.txt");
  copy("1.txt", "backup");
  fs::rename(files_ / "backup", files_ / "1.txt");
  run("");
  fs::rename(files_ / "1.txt", files_ / "Ann.txt");
  files_.write("1.txt", "the next one");
  EXPECT_EQ(captionOf("Ann.txt"), "letter;");
  EXPECT_EQ(captionOf("1.txt"), "(none);");
}

TEST_F(MovedFiles, LeaveNoRecordToAnotherPhotoThatIsCopiedOverTheirs) {
  take("1.jpg", {});
  describe("1.jpg", "Rome");
  take("next.jpg", {"-negate"});
  tag("next.jpg", "-DateTimeOriginal=2024:06:02 11:30:09");
  fs::copy_file(files_ / "next.jpg", files_ / "1.jpg", fs::copy_options::overwrite_existing);
  fs::remove(files_ / "next.jpg");
  EXPECT_EQ(captionOf("1.jpg"), "(none);");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenANewComputerGetsAFolderInWhichSomebodyHasWorked) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"1.txt", "2.txt", "3.txt"};
  for (const std::string& name : names) {
    files_.write("old/home/Villa/" + name, std::string(std::stoi(name), '*'));
    describe("old/home/Villa/" + name, name);
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  files_.write("old/home/Villa/2.txt", "a better plan");
  fs::create_directories(files_ / "new/Villa");
  for (const std::string& name : names) {
    copy("old/home/Villa/" + name, "new/Villa/" + name);
    // As most external disks keep it.
    const fs::path there = files_ / ("new/Villa/" + name);
    fs::last_write_time(there, std::chrono::floor<std::chrono::seconds>(fs::last_write_time(there)));
  }
  files_.write("new/Villa/4.txt", "a new plan");
  fs::remove_all(files_ / "old");
  fs::create_directory(files_ / "old");
  run("new");
  for (const std::string& name : names) EXPECT_EQ(captionOf("new/Villa/" + name), name + ";");
  EXPECT_EQ(captionOf("new/Villa/4.txt"), "(none);");
}

TEST_F(MovedFiles, TakeNoRecordsOfAFormerProjectAlongForNewFilesOfTheSameNames) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string invoices[] = {"Invoice 1.txt", "Invoice 2.txt"};
  files_.write("2025/terms.txt", "our terms");
  describe("2025/terms.txt", "terms");
  for (const std::string& name : invoices) {
    files_.write("2025/" + name, "old " + name);
    describe("2025/" + name, name);
  }
  fs::create_directory(files_ / "2026");
  fs::rename(files_ / "2025/terms.txt", files_ / "2026/terms.txt");
  fs::rename(files_ / "2025", files_ / "away");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  for (const std::string& name : invoices) files_.write("2026/" + name, "the new " + name);
  for (const std::string& name : invoices) EXPECT_EQ(captionOf("2026/" + name), "(none);");
  EXPECT_EQ(captionOf("2026/terms.txt"), "terms;");
  for (const std::string& name : invoices) EXPECT_EQ(captionOf("away/" + name), name + ";");
}

TEST_F(MovedFiles, TakeNoRecordsOfAFormerProjectAlongThatTheirFolderWasCopiedFrom) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"letter.txt", "prices.txt", "terms.txt"};
  for (const std::string& name : names) files_.write("Miller/" + name, "our " + name);
  fs::create_directory(files_ / "Smith");
  for (const std::string& name : names) copy("Miller/" + name, "Smith/" + name);
  for (const std::string& name : names) describe("Miller/" + name, name);
  files_.write("Smith/letter.txt", "Dear Mrs Smith");
  fs::rename(files_ / "Miller", files_ / "done");
  EXPECT_EQ(captionOf("Smith/letter.txt"), "(none);");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("done/" + name), name + ";");
}

TEST_F(MovedFiles, KeepWhatPeopleHaveWrittenWhenACopyHasGone) {
  take("1.jpg", {});
  describe("1.jpg", "Rome");
  copy("1.jpg", "copy.jpg");
  run("copy.jpg");
  fs::remove(files_ / "copy.jpg");
  fs::create_directory(files_ / "Italy");
  fs::rename(files_ / "1.jpg", files_ / "Italy/1.jpg");
  EXPECT_EQ(captionOf("Italy/1.jpg"), "Rome;");
}

TEST_F(MovedFiles, LeaveTheirRecordsToEditedPhotosThatWereCatalogedBefore) {
  take("Lion.jpg", {});
  describe("Lion.jpg", "at the zoo");
  runTool({"convert", files_ / "Lion.jpg", "-modulate", "130", files_ / "Lion edited.jpg"});
  run("");
  fs::rename(files_ / "Lion edited.jpg", files_ / "Lion.jpg");
  run("");
  EXPECT_EQ(captionOf("Lion.jpg"), "at the zoo;");

  take("Bear.jpg", {});
  runTool({"convert", files_ / "Bear.jpg", "-modulate", "130", files_ / "Bear edited.jpg"});
  run("");
  int32_t best = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Best", &best, true), S_OK);
  const auto sorted = recordOf("Bear edited.jpg");
  ASSERT_EQ(sorted.as<IAssetTagCategories>()->addCategory(best), S_OK);
  ASSERT_EQ(sorted->saveRecord(), S_OK);
  fs::rename(files_ / "Bear edited.jpg", files_ / "Bear.jpg");
  run("");
  EXPECT_THAT(categoryNames(recordOf("Bear.jpg")), testing::Contains(u"Best"));
}

/// Also without a moment, as of scans.
TEST_F(MovedFiles, KeepTheirRecordsWhenTextsAreTakenOutOfThemAgain) {
  runTool({"convert", "-size", "160x120", "-seed", "7", "plasma:fractal", files_ / "Lion.jpg"});
  describe("Lion.jpg", "at the zoo");
  runTool({"exiftool", "-q", "-Keywords=animal", files_ / "Lion.jpg"});  // This keeps the former version.
  run("");
  runTool({"exiftool", "-q", "-restore_original", files_ / "Lion.jpg"});
  EXPECT_EQ(captionOf("Lion.jpg"), "at the zoo;");
}

/// As with downloads, once the former one has been deleted.
TEST_F(MovedFiles, TakeNoCaptionsOfDeletedFilesWhoseNamesTheyGet) {
  files_.write("Invoice.txt", "shoes");
  describe("Invoice.txt", "May");
  for (const std::string caption : {"June", "(none)"}) {
    files_.write("Invoice (1).txt", "a journey in " + caption);
    caption == "June" ? describe("Invoice (1).txt", caption) : void(run(""));
    fs::rename(files_ / "Invoice (1).txt", files_ / "Invoice.txt");
    EXPECT_EQ(captionOf("Invoice.txt"), caption + ";");
  }
}

/// Messengers send pictures without their moments, to several telephones, and number them on each of these.
TEST_F(MovedFiles, KeepTheirRecordsBesideCopiesAndOthersOfTheirNames) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto receive = [&](const std::string& name, const std::string& colors) {
    runTool({"convert", "-size", "160x120", "gradient:" + colors, files_ / name});
    const auto anHourAgo = fs::file_time_type::clock::now() - std::chrono::hours(1);
    fs::last_write_time(files_ / name, std::chrono::floor<std::chrono::seconds>(anHourAgo));
  };
  fs::create_directories(files_ / "phones/Ann");
  fs::create_directories(files_ / "phones/Bob");
  receive("phones/Ann/1.jpg", "red-blue");
  copy("phones/Ann/1.jpg", "phones/Bob/1.jpg");
  receive("phones/Ann/2.jpg", "black-white");
  files_.write("phones/Ann/3.epub", "a book");
  const std::string names[] = {"Ann/1.jpg", "Bob/1.jpg", "Ann/2.jpg", "Ann/3.epub"};
  for (const std::string& name : names) describe("phones/" + name, name);

  fs::rename(files_ / "phones", files_ / "photos");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("photos/" + name), name + ";");

  fs::create_directory(files_ / "album");
  fs::copy(files_ / "photos/Ann", files_ / "album/Ann", fs::copy_options::recursive);  // Without their times.
  fs::remove_all(files_ / "photos/Ann");
  receive("photos/Bob/2.jpg", "white-green");
  EXPECT_EQ(captionOf("photos/Bob/2.jpg"), "(none);");
  for (const std::string name : {"Ann/1.jpg", "Ann/2.jpg", "Ann/3.epub"}) {
    EXPECT_EQ(captionOf("album/" + name), name + ";");
  }

  // To another disk, and under another name.
  catalogEarlier("album/Ann/2.jpg");
  copy("album/Ann/2.jpg", "horse.jpg");
  fs::remove(files_ / "album/Ann/2.jpg");
  EXPECT_EQ(captionOf("horse.jpg"), "Ann/2.jpg;");
}

TEST_F(MovedFiles, AreKnownByWhatTheyHoldWhateverTheirNamesAndTimes) {
  const fs::file_time_type former(std::chrono::seconds(7));
  for (const std::string name : {"1", "2", "3", "4"}) {
    files_.write("in/" + name + ".txt", "letter " + name);
    fs::last_write_time(files_ / ("in/" + name + ".txt"), former);
    describe("in/" + name + ".txt", name);
  }
  // Copied to a telephone, say, which gives them new times. Another letter looks like the fourth.
  const std::pair<std::string, std::string> copies[] = {{"1", "2"}, {"2", "3"}, {"3", "Ann"}, {"5", "4"}};
  for (const auto& [letter, name] : copies) files_.write("out/" + name + ".txt", "letter " + letter);
  fs::last_write_time(files_ / "out/4.txt", former);
  fs::remove_all(files_ / "in");
  run("");
  for (const auto& [letter, name] : copies) {
    EXPECT_EQ(captionOf("out/" + name + ".txt"), (letter == "5" ? "(none)" : letter) + ";");
  }
}

/// Only what the pixels of the thumbnails tell is known then, as a copy of the folder may have been edited.
TEST_F(MovedFiles, KeepTheirRecordsWhenTextsWereWrittenIntoAllPhotosOfARenamedFolder) {
  fs::create_directories(files_ / "Rome");
  for (const std::string name : {"Rome/1.jpg", "Rome/2.jpg"}) {
    take(name, {"-quality", "90"});
    describe(name, name);
  }
  for (const std::string copies : {"a web page", "Rome edited", "Rome for Ann", "best"})
    fs::create_directory(files_ / copies);
  for (const std::string name : {"/1.jpg", "/2.jpg"}) {
    runTool({"convert", files_ / ("Rome" + name), "-resize", "90%", files_ / ("a web page" + name)});
    runTool({"convert", files_ / ("Rome" + name), "-modulate", "101", files_ / ("Rome edited" + name)});
  }
  copy("Rome/1.jpg", "best/1.jpg");
  tag("best/1.jpg", "-Keywords=best");
  fs::rename(files_ / "Rome", files_ / "the photos");
  for (const std::string name : {"/1.jpg", "/2.jpg"}) tag("the photos" + name, "-Keywords=holiday");
  run("");
  for (const std::string name : {"/1.jpg", "/2.jpg"}) {
    EXPECT_EQ(captionOf("the photos" + name), "Rome" + name + ';');
    for (const std::string copies : {"a web page", "Rome edited"}) EXPECT_EQ(captionOf(copies + name), "(none);");
  }
  EXPECT_EQ(captionOf("best/1.jpg"), "(none);");

  // Another disk has got them as they were.
  for (const std::string name : {"/1.jpg", "/2.jpg"}) {
    copy("the photos" + name, "Rome for Ann" + name);
    tag("Rome for Ann" + name, "-Keywords=Ann");
  }
  fs::create_directory(files_ / "second disk");
  for (const std::string name : {"/1.jpg", "/2.jpg"}) copy("the photos" + name, "second disk" + name);
  fs::remove_all(files_ / "the photos");
  run("");
  EXPECT_EQ(captionOf("second disk/1.jpg"), "Rome/1.jpg;");
  EXPECT_EQ(captionOf("Rome for Ann/1.jpg"), "(none);");
}

TEST_F(MovedFiles, KeepTheirRecordsInARenamedFolderThatSomebodyHasBackedUpAndWorkedIn) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"/1.jpg", "/2.jpg", "/3.jpg"};
  for (const char* folder : {"Rome", "a backup"}) fs::create_directory(files_ / folder);
  for (const std::string& name : names) {
    take("Rome" + name, {});
    tag("Rome" + name, "-DateTimeOriginal=2024:06:01 12:00:0" + name.substr(1, 1));
    describe("Rome" + name, name);
  }
  fs::rename(files_ / "Rome", files_ / "photos");
  tag("photos/1.jpg", "-Keywords=before");
  for (const std::string& name : names) copy("photos" + name, "a backup" + name);
  tag("photos/2.jpg", "-Keywords=after");
  run("");
  for (const std::string& name : names) {
    EXPECT_EQ(captionOf("photos" + name), name + ';');
    EXPECT_EQ(captionOf("a backup" + name), "(none);");
  }

  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  fs::rename(files_ / "photos", files_ / "the photos");
  runTool({"exiftool", "-q", "-overwrite_original", "-Keywords=in all", files_ / "the photos"});
  fs::create_directory(files_ / "next backup");
  for (const std::string& name : names) copy("the photos" + name, "next backup" + name);
  run("");
  for (const std::string& name : names) {
    EXPECT_EQ(captionOf("the photos" + name), name + ';');
    EXPECT_EQ(captionOf("next backup" + name), "(none);");
  }
}

/// The records go to what holds the same as before.
TEST_F(MovedFiles, ShareTheirCaptionsWithPhotosThatWereEditedAndFiledOnceTheyHadBeenCopied) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const char* folder : {"in", "backup", "out", "next"}) fs::create_directory(files_ / folder);
  for (const std::string name : {"1.jpg", "2.jpg", "3.jpg", "4.jpg", "5.jpg"}) {
    for (const auto& [folder, month] : {std::pair("in/", "2024:06:0"), {"next/", "2024:07:0"}}) {
      take(folder + name, {});
      tag(folder + name, "-DateTimeOriginal=" + (month + name.substr(0, 1)) + " 12:00:07");
      tag(folder + name, "-Model=X100");
      describe(folder + name, folder + name);
    }
  }
  copy("in/2.jpg", "backup/2.jpg");
  for (const std::string name : {"in/3", "in/4", "in/5"}) copy(name + ".jpg", name + " - Copy.jpg");
  fs::rename(files_ / "in", files_ / "photos");
  runTool({"convert", files_ / "photos/1.jpg", "-modulate", "110", files_ / "photos/new.jpg"});
  fs::rename(files_ / "photos/new.jpg", files_ / "photos/1.jpg");
  for (const std::string name : {"2.jpg", "3.jpg", "4.jpg"}) tag("photos/" + name, "-Keywords=best");
  fs::rename(files_ / "photos/5.jpg", files_ / "photos/Lake.jpg_original");
  runTool({"convert", files_ / "photos/Lake.jpg_original", "-modulate", "110", files_ / "photos/Lake.jpg"});
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Programs need a moment to save.
  fs::rename(files_ / "photos/1.jpg", files_ / "next/1 (2).jpg");
  for (const std::string name : {"2.jpg", "3.jpg"}) fs::rename(files_ / ("photos/" + name), files_ / ("out/" + name));
  fs::rename(files_ / "photos/4.jpg", files_ / "photos/Garden.jpg");
  run("");
  EXPECT_EQ(captionOf("next/1 (2).jpg"), "in/1.jpg;");
  EXPECT_EQ(captionOf("out/2.jpg"), "in/2.jpg;");
  EXPECT_EQ(captionOf("out/3.jpg"), "in/3.jpg;");
  EXPECT_EQ(captionOf("photos/Garden.jpg"), "in/4.jpg;");
  EXPECT_EQ(captionOf("photos/Lake.jpg"), "in/5.jpg;");
}

TEST_F(MovedFiles, ShareTheirCaptionsWithUndatedPicturesThatWereEditedAndFiled) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto draw = [&](const std::string& name, const std::string& seed) {
    runTool({"convert", "-size", "160x120", "-seed", seed, "plasma:fractal", files_ / name});
  };
  for (const char* folder : {"in", "out"}) fs::create_directory(files_ / folder);
  const std::string names[] = {"1.jpg", "2.jpg", "3.jpg"};
  for (const std::string& name : names) {
    draw("in/" + name, name.substr(0, 1));
    // One photo in sixty has such a time, as have scans that somebody has dated.
    if (name == "3.jpg") tag("in/3.jpg", "-DateTimeOriginal=2024:05:01 10:07:00");
    describe("in/" + name, name);
    runTool({"convert", files_ / ("in/" + name), "-modulate", "110", files_ / "new.jpg"});
    fs::rename(files_ / "new.jpg", files_ / ("in/" + name));
  }
  draw("in/5.jpg", "5");
  describe("in/5.jpg", "5.jpg");
  fs::copy_file(files_ / "in/5.jpg", files_ / "copy.jpg");
  runTool({"convert", files_ / "copy.jpg", "-modulate", "130", files_ / "new.jpg"});
  fs::rename(files_ / "new.jpg", files_ / "in/5.jpg");
  for (const std::string name : {"6", "7"}) {
    draw("in/" + name + ".jpg", name);
    describe("in/" + name + ".jpg", CXString(name + ".jpg"));
  }
  copy("in/7.jpg", "in/7 - Copy.jpg");
  runTool({"convert", files_ / "in/7.jpg", "-modulate", "110", files_ / "new.jpg"});
  fs::rename(files_ / "new.jpg", files_ / "in/7.jpg");
  runTool({"exiftool", "-q", "-Keywords=best", files_ / "in/6.jpg"});  // Keeps what was there beside it.
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));        // Programs need a moment to save.
  fs::rename(files_ / "in/6.jpg", files_ / "in/Garden.jpg");
  for (const std::string& name : names) fs::rename(files_ / ("in/" + name), files_ / ("out/" + name));
  draw("in/2.jpg", "4");  // The next one gets the name.
  fs::rename(files_ / "copy.jpg", files_ / "out/5.jpg");
  fs::rename(files_ / "in/7.jpg", files_ / "out/7 (2).jpg");  // As file managers do where the name is taken.
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("out/" + name), name + ";");
  EXPECT_EQ(captionOf("in/2.jpg"), "(none);");
  EXPECT_EQ(captionOf("in/5.jpg"), "5.jpg;") << "where only a copy was put aside";
  EXPECT_EQ(captionOf("in/Garden.jpg"), "6.jpg;");
  EXPECT_EQ(captionOf("out/7 (2).jpg"), "7.jpg;");
}

/// Scanners give the first free name.
TEST_F(MovedFiles, KeepTheirRecordsWhenTheNextScanGetsTheNameOfOneThatWasRenamedAndTagged) {
  const auto scan = [&](const std::string& seed) {
    runTool({"convert", "-size", "80x60", "-seed", seed, "xc:", "+noise", "Random", "-colorspace", "Gray", "-blur",
             "0x1", "-normalize", "-resize", "320x240!", files_ / "scan1.jpg"});
  };
  scan("1");
  describe("scan1.jpg", "Ann");
  fs::rename(files_ / "scan1.jpg", files_ / "Garden.jpg");
  tag("Garden.jpg", "-Keywords=best");
  scan("2");
  run("");
  EXPECT_EQ(captionOf("Garden.jpg"), "Ann;");
  EXPECT_EQ(captionOf("scan1.jpg"), "(none);");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTextsWereWrittenIntoThemBeforeTheyWereFiled) {
  for (const char* folder : {"in", "disk", "filed"}) fs::create_directory(files_ / folder);
  for (const std::string name : {"in/1.jpg", "in/2.jpg", "disk/3.jpg"}) {
    take(name, {"-quality", "90"});
    describe(name, name);
    const std::string filed = "filed/" + fs::path(name).filename().string();
    copy(name, filed);
    tag(filed, "-Keywords=holiday");
  }
  putOnOtherDisk("disk/3.jpg");
  fs::remove(files_ / "in/1.jpg");
  fs::remove(files_ / "disk/3.jpg");
  EXPECT_EQ(captionOf("filed/1.jpg"), "in/1.jpg;");
  EXPECT_EQ(captionOf("filed/2.jpg"), "(none);") << "a copy";
  EXPECT_EQ(captionOf("filed/3.jpg"), "(none);") << "a copy, for all that is known";

  fs::create_directory(files_ / "best");
  take("best/2.jpg", {"-negate"});
  tag("best/2.jpg", "-DateTimeOriginal=2024:06:01 12:00:00");
  run("best");
  fs::rename(files_ / "in/2.jpg", files_ / "best/2.jpg");
  tag("best/2.jpg", "-Keywords=best");
  fs::remove_all(files_ / "in");
  EXPECT_EQ(captionOf("best/2.jpg"), "in/2.jpg;") << "Its folder was empty then.";

  fs::create_directory(files_ / "in");
  take("in/4.jpg", {});
  describe("in/4.jpg", "in/4.jpg");
  tag("in/4.jpg", "-Keywords=best");
  fs::rename(files_ / "in/4.jpg", files_ / "best/4.jpg");
  take("in/4.jpg", {"-negate"});
  tag("in/4.jpg", "-DateTimeOriginal=2024:06:02 12:00:00");
  run("");
  EXPECT_EQ(captionOf("best/4.jpg"), "in/4.jpg;");
  EXPECT_EQ(captionOf("in/4.jpg"), "(none);") << "the next photo with that name";
}

/// Runs know such photos by their thumbnails.
TEST_F(MovedFiles, KeepTheirRecordsAlsoWhenTheirThumbnailsWouldBeOthersByNow) {
  for (const char* folder : {"in", "filed"}) fs::create_directory(files_ / folder);
  for (const std::string name : {"turned.jpg", "optimized.jpg", "of another size.jpg"}) {
    take("in/" + name, {"-resize", "400%", "+level", "30%,70%"});
    describe("in/" + name, name);
    const std::vector<int32_t> ids{cataloging::idOf(recordOf("in/" + name))};
    CSelectionHelper photo(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(), &ids,
                           nullptr, false);
    if (name == "turned.jpg") {
      EXPECT_TRUE(photo.TransformSelectedOriginalJPEGs(JpegTransform::kRotate90));
    } else if (name == "optimized.jpg") {
      EXPECT_TRUE(photo.OptimizeSelectedThumbnails());
    } else {
      CRefPtr<CAssetHandlingSets> sets;
      ASSERT_TRUE(CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
                  sets->createSet(u"Small", false, packs::record(handling_key::kThumbnailSize, int32_t{0})) &&
                  model_.session->getAppEnv("Small", &env_));
    }
    EXPECT_EQ(photo.countFailedRecords(), 0);
    tag("in/" + name, "-Keywords=holiday");
    fs::rename(files_ / ("in/" + name), files_ / ("filed/" + name));
    run("filed");
    EXPECT_EQ(recordsOf("filed/" + name), ids) << "Collections know it by that.";
  }
}

/// Most programs save by making a new file, so a copy may look like a photo that somebody has edited and moved.
TEST_F(MovedFiles, LeaveNoRecordToEditedCopiesOfTheirNames) {
  files_.write("in/stays.txt", "here");
  take("in/1.jpg", {});
  describe("in/1.jpg", "Rome");
  for (const char* folder : {"best", "edited", "other disk"}) fs::create_directory(files_ / folder);
  runTool({"convert", files_ / "in/1.jpg", "-crop", "120x60+20+10", "+repage", files_ / "best/1.jpg"});
  runTool({"convert", files_ / "in/1.jpg", "-modulate", "115", files_ / "edited/1.jpg"});
  copy("in/1.jpg", "other disk/1.jpg");
  fs::remove(files_ / "in/1.jpg");
  run("");
  EXPECT_EQ(captionOf("best/1.jpg"), "(none);");
  EXPECT_EQ(captionOf("edited/1.jpg"), "(none);");
  EXPECT_EQ(captionOf("other disk/1.jpg"), "Rome;");
}

TEST_F(MovedFiles, ShareTheirCaptionsWithPhotosThatWereEditedAndFiled) {
  for (const char* folder : {"in", "best"}) fs::create_directory(files_ / folder);
  for (const std::string name : {"in/1.jpg", "in/2.jpg", "in/3.jpg", "in/4.jpg", "in/5.jpg", "in/stays.jpg"}) {
    take(name, {});
    if (name == "in/2.jpg") tag(name, "-SubSecTimeOriginal=25");
    if (name == "in/4.jpg" || name == "in/5.jpg") tag(name, "-Model=X100");
    if (name == "in/5.jpg") tag(name, "-DateTimeOriginal=2024:05:01 12:00:00");
    describe(name, name);
  }
  runTool({"convert", files_ / "in/1.jpg", "-modulate", "103", files_ / "best/1.jpg"});
  runTool({"convert", files_ / "in/2.jpg", "-crop", "60x50+30+5", "+repage", files_ / "best/2.jpg"});
  take("best/3.jpg", {"-negate"});
  runTool({"convert", files_ / "in/4.jpg", "-modulate", "125", files_ / "best/4.jpg"});
  runTool({"convert", files_ / "in/5.jpg", "-modulate", "125", files_ / "best/5.jpg"});
  for (const char* name : {"in/1.jpg", "in/2.jpg", "in/3.jpg", "in/4.jpg", "in/5.jpg"}) fs::remove(files_ / name);
  run("");
  EXPECT_EQ(captionOf("best/1.jpg"), "in/1.jpg;");
  EXPECT_EQ(captionOf("best/2.jpg"), "in/2.jpg;") << "No other photo has its moment.";
  EXPECT_EQ(captionOf("best/3.jpg"), "(none);") << "another photo of that second";
  EXPECT_EQ(captionOf("best/4.jpg"), "in/4.jpg;") << "A camera has told the second.";
  EXPECT_EQ(captionOf("best/5.jpg"), "(none);") << "Somebody may have dated a series of scans.";
}

/// Where another photo has the name, programs and people put a number behind it, as phones do in a burst.
TEST_F(MovedFiles, KeepTheirRecordsWhenTheyWereTurnedAndFiledBesideOthersOfTheirNames) {
  for (const bool isOfBurst : {false, true}) {
    const std::string folder = isOfBurst ? "burst" : "single";
    for (const std::string& each : {folder, folder + "/best"}) fs::create_directory(files_ / each);
    for (const std::string& photo : {folder + "/IMG_1.jpg", folder + "/best/IMG_1.jpg"}) {
      take(photo, {});
      tag(photo, "-Model=" + folder);
      describe(photo, photo);
    }
    if (!isOfBurst) tag(folder + "/best/IMG_1.jpg", "-DateTimeOriginal=2024:05:02 11:00:00");
    runTool({"convert", files_ / (folder + "/IMG_1.jpg"), "-rotate", "90", files_ / (folder + "/best/IMG_1 (1).jpg")});
    const int32_t record = cataloging::idOf(recordOf(folder + "/IMG_1.jpg"));
    fs::remove(files_ / (folder + "/IMG_1.jpg"));
    run(folder);
    EXPECT_EQ(cataloging::idOf(recordOf(folder + "/best/IMG_1 (1).jpg")) == record, !isOfBurst)
        << "Collections know it by that.";
    EXPECT_EQ(captionOf(folder + "/best/IMG_1 (1).jpg"), isOfBurst ? "(none);" : "single/IMG_1.jpg;");
  }
}

/// By another program, before the next run. Both are of one burst.
TEST_F(MovedFiles, ShareTheirCaptionsWithPhotosThatWereTaggedRenamedAndFiledAtOnce) {
  for (const char* folder : {"Album", "Inbox"}) fs::create_directory(files_ / folder);
  take("Inbox/IMG_1.jpg", {});
  take("Inbox/IMG_2.jpg", {"-negate"});
  describe("Inbox/IMG_1.jpg", "Anna");
  describe("Inbox/IMG_2.jpg", "Ben");
  fs::rename(files_ / "Inbox/IMG_1.jpg", files_ / "Album/b.jpg");
  fs::rename(files_ / "Inbox/IMG_2.jpg", files_ / "Album/a.jpg");
  take("Album/c.jpg", {"-flop"});
  for (const char* name : {"Album/a.jpg", "Album/b.jpg"}) tag(name, "-Keywords=drawing");
  take("Inbox/IMG_3.jpg", {"-flip"});
  tag("Inbox/IMG_3.jpg", "-SubSecTimeOriginal=37");
  describe("Inbox/IMG_3.jpg", "Carl");
  runTool({"convert", files_ / "Inbox/IMG_3.jpg", "-rotate", "90", files_ / "Album/d.jpg"});
  fs::remove(files_ / "Inbox/IMG_3.jpg");
  run("");
  EXPECT_EQ(captionOf("Album/a.jpg") + captionOf("Album/b.jpg") + captionOf("Album/c.jpg"), "Ben;Anna;(none);");
  EXPECT_EQ(captionOf("Album/d.jpg"), "Carl;") << "which was also turned";
}

/// Their names may have gone to the next photo, and copies of any version may have kept them.
TEST_F(MovedFiles, ShareTheirCaptionsWithPhotosThatWereEditedAndRenamedAtOnce) {
  const auto edit = [&](const std::string& name, const std::string& edited) {
    runTool({"convert", files_ / name, "-modulate", "110", files_ / "new.jpg"});
    fs::remove(files_ / name);
    fs::rename(files_ / "new.jpg", files_ / edited);
  };
  for (const char* folder : {"in", "copies", "album"}) fs::create_directory(files_ / folder);
  for (const std::string day : {"1", "2", "3"}) {
    take("in/" + day + ".jpg", {});
    tag("in/" + day + ".jpg", "-DateTimeOriginal=2024:06:0" + day + " 12:00:07");
    tag("in/" + day + ".jpg", "-Model=X100");
  }
  for (const char* name : {"in/1.jpg", "in/3.jpg"}) describe(name, name);
  copy("in/2.jpg", "copies/2.jpg");
  run("");
  edit("in/2.jpg", "in/2.jpg");
  describe("in/2.jpg", u"in/2.jpg");
  edit("in/3.jpg", "in/3.jpg");
  copy("in/3.jpg", "copies/3.jpg");
  fs::rename(files_ / "in/3.jpg", files_ / "album/Forest.jpg");
  edit("in/2.jpg", "in/Lake.jpg");
  edit("in/1.jpg", "album/Garden.jpg");
  take("in/1.jpg", {"-negate"});
  run("");
  EXPECT_EQ(captionOf("in/1.jpg") + captionOf("album/Garden.jpg"), "(none);in/1.jpg;");
  EXPECT_EQ(captionOf("in/Lake.jpg"), "in/2.jpg;");
  EXPECT_EQ(captionOf("album/Forest.jpg"), "in/3.jpg;");
}

TEST_F(MovedFiles, ShareTheirCaptionsWithThosePhotosAlsoOnceThumbnailsHaveAnotherSize) {
  fs::create_directory(files_ / "Album");
  take("IMG_1.jpg", {});
  take("IMG_2.jpg", {"-negate"});
  describe("IMG_1.jpg", "Anna");
  describe("IMG_2.jpg", "Ben");
  for (const char* name : {"IMG_1.jpg", "IMG_2.jpg"}) tag(name, "-Keywords=drawing");
  fs::rename(files_ / "IMG_1.jpg", files_ / "Album/b.jpg");
  fs::rename(files_ / "IMG_2.jpg", files_ / "Album/a.jpg");
  const CXString name = u"Small";
  CRefPtr<CAssetHandlingSets> sets;
  ASSERT_TRUE(CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
              sets->createSet(name, false, packs::record(handling_key::kThumbnailSize, int32_t{0})) &&
              model_.session->getAppEnv(name, &env_));
  run("");
  EXPECT_EQ(captionOf("Album/a.jpg") + captionOf("Album/b.jpg"), "Ben;Anna;");
}

/// Scans have no moment, and each letter looks like the next one.
TEST_F(MovedFiles, ShareTheirCaptionsWithScansThatWereTaggedRenamedAndFiledAtOnce) {
  for (const char* folder : {"Letters", "Inbox"}) fs::create_directory(files_ / folder);
  const auto scan = [&](const char* name, const char* lines) {
    runTool({"convert", "-size", "160x220", "xc:white", "-draw", lines, files_ / name});
  };
  scan("Inbox/Scan_1.png", "line 20,20 140,20 line 20,30 90,30");
  scan("Inbox/Scan_2.png", "line 20,20 140,20 line 20,30 120,30");
  describe("Inbox/Scan_1.png", "Anna");
  describe("Inbox/Scan_2.png", "Ben");
  for (const char* name : {"Inbox/Scan_1.png", "Inbox/Scan_2.png"}) tag(name, "-XMP:Subject=letter");
  fs::rename(files_ / "Inbox/Scan_1.png", files_ / "Letters/b.png");
  fs::rename(files_ / "Inbox/Scan_2.png", files_ / "Letters/a.png");
  scan("Letters/c.png", "line 20,20 140,20 line 20,30 60,30");
  run("");
  EXPECT_EQ(captionOf("Letters/a.png") + captionOf("Letters/b.png") + captionOf("Letters/c.png"), "Ben;Anna;(none);");

  // Of two copies, each has notes of its own.
  copy("Letters/a.png", "Letters/copy.png");
  describe("Letters/copy.png", "Tax");
  for (const char* name : {"copy.png", "a.png"}) {
    tag(std::string("Letters/") + name, "-XMP:Subject=2024");
    fs::rename(files_ / (std::string("Letters/") + name), files_ / (std::string("Inbox/") + name));
  }
  run("");
  EXPECT_EQ(captionOf("Inbox/a.png") + captionOf("Inbox/copy.png"), "Ben;Tax;");
}

/// What was written for the original of a copy may be old.
TEST_F(MovedFiles, ShareTheLatestCaptionsWithCopiesThatWereTaggedRenamedAndFiledAtOnce) {
  for (const char* folder : {"rome", "work", "album"}) fs::create_directories(files_ / folder);
  take("rome/photo.jpg", {});
  runTool({"convert", "-size", "160x120", "gradient:", files_ / "rome/scan.png"});
  const std::string names[] = {"/photo.jpg", "/scan.png"};
  for (const std::string& name : names) {
    describe("rome" + name, "old");
    copy("rome" + name, "work" + name);
  }
  run("work");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  for (const std::string& name : names) {
    const auto copied = recordOf("work" + name);
    EXPECT_EQ(copied.as<IAssetInformation>()->setString(kCaption, u"new"), S_OK);
    EXPECT_TRUE(duSaveAssetTag(env_, copied, tWriteMetaMode::kStoreOnly, true));
  }
  fs::remove_all(files_ / "rome");
  run("");
  for (const std::string& name : names) {
    tag("work" + name, "-XMP:Subject=print");
    fs::rename(files_ / ("work" + name), files_ / ("album/my " + name.substr(1)));
  }
  fs::remove(files_ / "work");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("album/my " + name.substr(1)), "new;");
}

/// Each begins with the same screen.
TEST_F(MovedFiles, KeepTheirCaptionsOffTheNextScreenRecordings) {
  const auto film = [&](const char* name, const char* lines) {
    runTool({"convert", "-size", "160x100", "gradient:", "(", "+clone", "-draw", lines, ")", files_ / name});
  };
  film("add.gif", "line 20,20 140,20");
  describe("add.gif", "How to add");
  fs::remove(files_ / "add.gif");
  film("delete.gif", "line 20,80 140,80");
  run("");
  EXPECT_EQ(captionOf("delete.gif"), "(none);");
}

/// Cameras tell the part of the second, and editors keep it, so that only the pictures tell these apart.
TEST_F(MovedFiles, ShareTheirOwnCaptionsWithEachVersionOfAPhoto) {
  fs::create_directory(files_ / "Inbox");
  take("Inbox/IMG_1.jpg", {});
  tag("Inbox/IMG_1.jpg", "-SubSecTimeOriginal=37");
  runTool({"convert", files_ / "Inbox/IMG_1.jpg", "-colorspace", "Gray", files_ / "Inbox/IMG_1-gray.jpg"});
  for (const char* name : {"IMG_1.jpg", "IMG_1-gray.jpg"}) describe(std::string("Inbox/") + name, name);
  for (const char* name : {"IMG_1.jpg", "IMG_1-gray.jpg"}) tag(std::string("Inbox/") + name, "-Keywords=drawing");
  fs::rename(files_ / "Inbox", files_ / "Rome");
  fs::rename(files_ / "Rome/IMG_1.jpg", files_ / "Rome/b.jpg");
  fs::rename(files_ / "Rome/IMG_1-gray.jpg", files_ / "Rome/a.jpg");
  run("");
  EXPECT_EQ(captionOf("Rome/a.jpg") + captionOf("Rome/b.jpg"), "IMG_1-gray.jpg;IMG_1.jpg;");
}

/// No run meets the folders that they have left. People bring others back with what they have made of them elsewhere.
TEST_F(MovedFiles, ShareOrKeepTheirCaptionsWhenTheirFoldersHaveGone) {
  for (const char* folder : {"Inbox/May", "Letters"}) fs::create_directories(files_ / folder);
  take("Inbox/IMG_1.jpg", {});
  take("Inbox/May/IMG_2.jpg", {"-negate"});
  runTool({"convert", "-size", "160x120", "gradient:", files_ / "Letters/Ann.png"});
  for (const char* name : {"Inbox/IMG_1.jpg", "Inbox/May/IMG_2.jpg", "Letters/Ann.png"}) describe(name, name);
  run("");
  for (const char* name : {"Inbox/IMG_1.jpg", "Inbox/May/IMG_2.jpg"}) tag(name, "-Keywords=drawing");
  fs::rename(files_ / "Inbox", files_ / "Rome");
  fs::rename(files_ / "Rome/IMG_1.jpg", files_ / "Rome/Forum.jpg");
  fs::rename(files_ / "Rome/May/IMG_2.jpg", files_ / "Rome/Tiber.jpg");
  fs::remove(files_ / "Rome/May");
  fs::remove_all(files_ / "Letters");
  run("");
  EXPECT_EQ(captionOf("Rome/Forum.jpg") + captionOf("Rome/Tiber.jpg"), "Inbox/IMG_1.jpg;Inbox/May/IMG_2.jpg;");
  fs::create_directory(files_ / "Letters");
  runTool({"convert", "-size", "160x120", "gradient:", "-rotate", "180", files_ / "Letters/Ann.png"});
  EXPECT_EQ(captionOf("Letters/Ann.png"), "Letters/Ann.png;");
}

/// By people, who give them names of their own. Many cameras only write whole seconds.
TEST_F(MovedFiles, ShareTheirCaptionsWithPhotosThatWereEditedNamedAndFiledAtOnce) {
  for (const std::string folder : {"single", "burst", "sorted burst", "burst cataloged on two days"}) {
    const bool isOfBurst = folder != "single";
    for (const std::string& each : {folder, folder + "/best"}) fs::create_directory(files_ / each);
    for (const std::string number : {"1", "2"}) {
      const std::string photo = folder + "/IMG_" + number + ".jpg";
      take(photo, {"-roll", '+' + number + "+0"});
      tag(photo, "-Model=" + folder);
      // One photo in sixty is of a full minute.
      if (!isOfBurst) tag(photo, "-DateTimeOriginal=2024:05:01 11:0" + number + ":00");
      if (folder == "burst cataloged on two days" && number == "1") {
        fs::last_write_time(files_ / photo, fs::file_time_type::clock::now() - std::chrono::hours(24));
      }
      describe(photo, "Ann");
    }
    if (folder == "burst cataloged on two days") {
      const auto tag = recordOf(folder + "/IMG_1.jpg");
      queryInterface<IAssetInformation>(tag.get())->setDate(kRecordCreated, oiuCurrentTime() - 24 * 3600);
      EXPECT_EQ(tag->saveRecord(), S_OK);
      fs::remove(files_ / (folder + "/IMG_2.jpg"));
    }
    runTool({"convert", files_ / (folder + "/IMG_1.jpg"), "-modulate", "125", files_ / (folder + "/best/Ann.jpg")});
    fs::remove(files_ / (folder + "/IMG_1.jpg"));
    if (folder == "sorted burst") fs::rename(files_ / (folder + "/IMG_2.jpg"), files_ / (folder + "/best/IMG_2.jpg"));
    run(folder);
    EXPECT_EQ(captionOf(folder + "/best/Ann.jpg"), isOfBurst ? "(none);" : "Ann;") << "It may be the other photo.";
  }
}

/// Also where their records have gone to copies or backups of them in the same run, or were made later than the
/// others'.
TEST_F(MovedFiles, ShareNoCaptionsWithOthersOfTheirBurst) {
  const auto takeNext = [&](const std::string& name) {
    take(name, {"-roll", "+2+0"});
    tag(name, "-Model=" + name.substr(0, name.find('/')));
  };
  for (const char* folder : {"edited", "later", "all", "all/named", "filed"}) fs::create_directory(files_ / folder);
  for (const std::string folder : {"edited", "later", "all", "filed"}) {
    take(folder + "/IMG_1.jpg", {});
    tag(folder + "/IMG_1.jpg", "-Model=" + folder);
    describe(folder + "/IMG_1.jpg", "Ann");
  }
  takeNext("edited/IMG_2.jpg");
  run("edited");
  fs::rename(files_ / "edited/IMG_2.jpg", files_ / "edited/IMG_2.jpg~");
  runTool({"convert", "jpg:" + (files_ / "edited/IMG_2.jpg~"), "-modulate", "110", files_ / "edited/Rome.jpg"});
  copy("later/IMG_1.jpg", "later/Lake.jpg");
  takeNext("later/IMG_2.jpg");
  copy("all/IMG_1.jpg", "all/named/20240501_100007_1.jpg");
  takeNext("all/named/20240501_100007.jpg");
  takeNext("filed/IMG_2.jpg");
  runTool({"touch", "-d", "2024-05-01 10:00:07", files_ / "filed/IMG_2.jpg"});
  run("filed");
  catalogEarlier("filed/IMG_2.jpg");
  runTool({"convert", files_ / "filed/IMG_2.jpg", "-modulate", "110", files_ / "filed/Rome.jpg"});
  for (const std::string folder : {"edited", "later", "all", "filed"}) {
    fs::remove(files_ / (folder + "/IMG_1.jpg"));
    run(folder);
  }
  EXPECT_EQ(captionOf("later/Lake.jpg") + captionOf("all/named/20240501_100007_1.jpg"), "Ann;Ann;");
  for (const char* other : {"edited/Rome.jpg", "later/IMG_2.jpg", "all/named/20240501_100007.jpg", "filed/Rome.jpg"}) {
    EXPECT_EQ(captionOf(other), "(none);") << other;
  }
}

/// By a program that does so with all photos of a folder.
TEST_F(MovedFiles, ShareTheirCaptionsWithCopiesThatWereEditedAndNamedAtOnce) {
  for (const std::string folder : {"copies", "burst"}) {
    fs::create_directory(files_ / folder);
    const bool areCopies = folder == "copies";
    const std::string photo = folder + "/IMG_1.jpg";
    const std::string other = folder + "/IMG_2.jpg";
    take(photo, {});
    tag(photo, "-Model=" + folder);
    if (areCopies) {
      copy(photo, other);
    } else {
      take(other, {"-roll", "+2+0"});
      tag(other, "-Model=" + folder);
    }
    describe(photo, "Ann");
    describe(other, "Ann");
    if (areCopies) {
      runTool({"convert", files_ / other, "-modulate", "125", files_ / (folder + "/Rome 1.jpg")});
    } else {
      copy(other, folder + "/Rome 1.jpg");
    }
    copy(folder + "/Rome 1.jpg", folder + "/Rome 2.jpg");
    fs::remove(files_ / photo);
    if (areCopies) fs::remove(files_ / other);
    run(folder);
    for (const std::string name : {"Rome 1.jpg", "Rome 2.jpg"}) {
      EXPECT_EQ(captionOf(folder + '/' + name), areCopies ? "Ann;" : "(none);")
          << "They are of the photo that is still there.";
    }
  }
}

TEST_F(MovedFiles, ShareTheirCaptionsAlsoInsideTheCentralFolder) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  fs::create_directory(files_ / "central/best");
  take("central/1.jpg", {});
  describe("central/1.jpg", "Rome");
  runTool({"convert", files_ / "central/1.jpg", "-modulate", "103", files_ / "central/best/1.jpg"});
  fs::remove(files_ / "central/1.jpg");
  run("central");
  EXPECT_EQ(captionOf("central/best/1.jpg"), "Rome;");
}

/// As when somebody has a program brighten them all, and deletes the folder with the originals.
/// The disk with the former one may be damaged.
TEST_F(MovedFiles, ShareTheirCaptionsWithTheirBackupInTheNextCentralFolder) {
  fs::create_directories(files_ / "backup");
  take("1.jpg", {});
  copy("1.jpg", "backup/1.jpg");
  describe("1.jpg", "Rome");
  putOnOtherDisk("1.jpg");
  fs::remove(files_ / "1.jpg");
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  EXPECT_EQ(text(record(run("backup").at(0).recordID), kCaption), u"Rome");
}

TEST_F(MovedFiles, ShareTheirCaptionsWithANewFolderOfEditedOnes) {
  const std::string names[] = {"1.jpg", "2.jpg"};
  for (const char* folder : {"in", "best"}) fs::create_directory(files_ / folder);
  for (const std::string& name : names) {
    take("in/" + name, {});
    tag("in/" + name, "-SubSecTimeOriginal=2" + name.substr(0, 1));
    describe("in/" + name, name);
    const auto tag = recordOf("in/" + name);
    queryInterface<IAssetInformation>(tag.get())->setDate(kRecordModified, oiuCurrentTime() - 3600);
    EXPECT_EQ(tag->saveRecord(), S_OK);
    runTool({"convert", files_ / ("in/" + name), "-modulate", "125", files_ / ("best/" + name)});
  }
  fs::remove_all(files_ / "in");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("best/" + name), name + ';');
}

/// Cameras that write raw photos, too, give both the same name and moment.
TEST_F(MovedFiles, KeepTheCaptionsOfEditedPhotosThatAreFiledWithTheirRawOnes) {
  for (const char* folder : {"in", "out"}) fs::create_directory(files_ / folder);
  const std::string names[] = {"1.jpg", "1.tif", "2.jpg", "2.tif"};
  for (const std::string& name : names) {
    runTool({"convert", "-size", "96x72", "-seed", name.substr(0, 1), "plasma:fractal", files_ / ("in/" + name)});
    tag("in/" + name, "-Model=camera");
    tag("in/" + name, "-DateTimeOriginal=2024:05:01 10:0" + name.substr(0, 1) + ":07");
  }
  for (const std::string& name : names) {
    describe("in/" + name, name);
    catalogEarlier("in/" + name);
  }
  for (const std::string& name : names) {
    fs::rename(files_ / ("in/" + name), files_ / ("out/" + name));
    if (name.ends_with("tif")) continue;
    runTool({"convert", files_ / ("out/" + name), "-modulate", "115", files_ / "edited.jpg"});
    fs::rename(files_ / "edited.jpg", files_ / ("out/" + name));
  }
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("out/" + name), name + ';');
}

/// By programs that save new files. Many cameras only write whole seconds.
TEST_F(MovedFiles, KeepTheirRecordsWhenManyFilesOfARenamedOrFiledFolderWereEdited) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  struct File {
    std::string former;
    std::string present;
    bool isEdited = true;
  };
  const File all[] = {{"photos/1.jpg", "photos 2024/1.jpg"},        {"photos/2.jpg", "photos 2024/2.jpg"},
                      {"photos/3.jpg", "photos 2024/3.jpg", false}, {"kitchen/letter.txt", "kitchen 2024/letter.txt"},
                      {"garden/offer.txt", "old/garden/offer.txt"}, {"garden/plan.txt", "old/garden/plan.txt", false}};
  for (const char* folder : {"photos", "kitchen", "garden", "old", "new"}) fs::create_directory(files_ / folder);
  std::vector<int32_t> records;
  for (const File& file : all) {
    if (file.former.ends_with(".jpg")) {
      take(file.former, {});
      tag(file.former, "-Model=camera");
      tag(file.former, "-DateTimeOriginal=2024:05:01 10:00:1" + file.former.substr(7, 1));
    } else {
      files_.write(file.former, file.former);
    }
  }
  const auto scan = [&](const char* seed) {
    runTool({"convert", "-size", "96x72", "-seed", seed, "plasma:fractal", files_ / "garden/scan.png"});
  };
  scan("1");
  run("");
  const int32_t gone = cataloging::idOf(recordOf("garden/scan.png"));
  fs::remove(files_ / "garden/scan.png");
  run("");
  scan("2");
  for (const File& file : all) {
    records.push_back(cataloging::idOf(recordOf(file.former)));
    if (!file.isEdited) continue;
    const std::string edited = "new/" + std::string(platform::fileName(file.former));
    if (file.former.ends_with(".jpg")) {
      runTool({"convert", files_ / file.former, "-modulate", "125", files_ / edited});
    } else {
      files_.write(edited, "another text");
    }
    fs::rename(files_ / edited, files_ / file.former);
  }
  for (const File& file : all) {
    const fs::path former = files_ / file.former;
    if (fs::exists(former)) fs::rename(former.parent_path(), fs::path(files_ / file.present).parent_path());
  }
  run("");
  for (size_t index = 0; index < records.size(); ++index) {
    EXPECT_EQ(cataloging::idOf(recordOf(all[index].present)), records[index]) << all[index].present;
  }
  EXPECT_NE(cataloging::idOf(recordOf("old/garden/scan.png")), gone) << "the next one has got its name";
}

/// Such as the letters of the next month, which have the same names.
TEST_F(MovedFiles, KeepTheirRecordsWhenOthersGetTheFormerNameOfTheirFolder) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"/letter.txt", "/offer.txt", "/bills/1st.txt", "/taxes/1st.txt"};
  for (const char* outside : {"archive", "years/past"}) fs::create_directories(files_ / outside);
  // Some come after the next ones, the others before.
  for (const std::string archive :
       {"work in May", "June at work", "archive/July", "years/past/August", "years/done", "years/kept"}) {
    for (const bool areAllEdited : {false, true}) {
      const std::string folder = archive + (areAllEdited ? " 2025" : " 2024");
      for (const char* inner : {"work/bills", "work/taxes"}) fs::create_directories(files_ / inner);
      for (const std::string& name : names) {
        files_.write("work" + name, folder + name);
        describe("work" + name, CXString(folder));
      }
      run("work");
      for (const std::string& name : names) {
        if (name == names[0] && !areAllEdited) continue;
        files_.write("edited.txt", folder + name + " once more");
        fs::rename(files_ / "edited.txt", files_ / ("work" + name));
      }
      fs::rename(files_ / "work", files_ / folder);
      for (const char* inner : {"work/bills", "work/taxes"}) fs::create_directories(files_ / inner);
      // The next ones aren't written yet.
      if (archive == "years/done") run("");
      if (archive == "years/kept") run("work");
      for (const std::string& name : names) files_.write("work" + name, "the next one after " + folder + name);
      run("");
      for (const std::string& name : names) {
        EXPECT_EQ(captionOf(folder + name), folder + ';') << name;
        EXPECT_EQ(captionOf("work" + name), "(none);") << folder << name;
      }
      fs::remove_all(files_ / "work");
      run("");
    }
  }
}

/// The last ones move on before. Runs meet the folders in the order of their names.
TEST_F(MovedFiles, KeepTheirRecordsWhenSeveralFoldersGetTheNamesOfTheNextOnes) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"/letter.txt", "/offer.txt"};
  const std::vector<std::string> orders[] = {{"1 this month", "2 last month", "3 before"},
                                             {"6 this month", "5 last month", "4 before"}};
  for (const auto& folders : orders) {
    const std::string texts[] = {"June", "May", "April"};
    for (const std::string& name : names) {
      for (size_t index : {0, 1}) {
        files_.write(folders[index] + name, texts[index + 1] + name);
        describe(folders[index] + name, CXString(texts[index + 1]));
      }
      files_.write("edited.txt", "May" + name + " once more");
      fs::rename(files_ / "edited.txt", files_ / (folders[0] + name));
    }
    for (size_t index : {1, 0}) fs::rename(files_ / folders[index], files_ / folders[index + 1]);
    for (const std::string& name : names) files_.write(folders[0] + name, "June" + name);
    run("");
    for (const std::string& name : names) {
      EXPECT_EQ(captionOf(folders[0] + name), "(none);") << name;
      for (size_t index : {1, 2}) EXPECT_EQ(captionOf(folders[index] + name), texts[index] + ';') << name;
    }
  }
}

/// Scanners and recorders begin anew with the numbers.
TEST_F(MovedFiles, LeaveTheirRecordsToNoNextOnesInTheirFolderOnceItWasEmptiedAndRenamed) {
  int seed = 0;
  const auto scan = [&](const std::string& name) {
    runTool({"convert", "-seed", std::to_string(++seed), "-size", "10x8", "xc:gray50", "+noise", "Random",
             "-colorspace", "gray", "gradient:white-gray33", "-average", "-normalize", "-scale", "160x128",
             files_ / name});
  };
  fs::create_directory(files_ / "May");
  for (const std::string name : {"May/1.png", "May/2.png", "May/3.png"}) {
    scan(name);
    describe(name, "Ann");
    fs::remove(files_ / name);
  }
  fs::rename(files_ / "May", files_ / "June");
  for (const char* name : {"June/1.png", "June/2.png", "June/3.png"}) scan(name);
  run("");
  for (const char* name : {"June/1.png", "June/2.png", "June/3.png"}) EXPECT_EQ(captionOf(name), "(none);") << name;

  // Recordings may be of equal length. That a run has missed the former one tells.
  fs::create_directory(files_ / "July");
  files_.write("July/1.wav", "a recording");
  describe("July/1.wav", "Ann");
  fs::remove(files_ / "July/1.wav");
  run("");
  fs::rename(files_ / "July", files_ / "August");
  files_.write("August/1.wav", "the next one");
  run("");
  EXPECT_EQ(captionOf("August/1.wav"), "(none);");
}

/// As where the catalog comes home from a journey, on which the folder lay elsewhere on a laptop.
TEST_F(MovedFiles, ShareTheirCaptionsWithEditedPhotosInAnOlderFolderOfAnotherComputer) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"1.jpg", "2.jpg", "3.jpg"};
  for (const char* folder : {"home", "laptop"}) fs::create_directories(files_ / (std::string(folder) + "/Rome"));
  for (const std::string& name : names) {
    take("home/Rome/" + name, {});
    tag("home/Rome/" + name, "-SubSecTimeOriginal=2" + name.substr(0, 1));
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  for (const std::string& name : names) {
    copy("home/Rome/" + name, "laptop/Rome/" + name);
    describe("laptop/Rome/" + name, name);
  }
  fs::remove_all(files_ / "laptop");
  const fs::path edited = files_ / "home/Rome/2.jpg";
  runTool({"convert", edited, "-modulate", "125", edited});
  run("home");
  for (const std::string& name : names) EXPECT_EQ(captionOf("home/Rome/" + name), name + ';');
}

TEST_F(MovedFiles, ShareNoTextsThatWereChangedAtAnEditedVersionSince) {
  for (const char* folder : {"best", "in", "trip", "web"}) fs::create_directory(files_ / folder);
  const std::string photos[] = {"in/1.jpg", "in/2.jpg", "trip/3.jpg"};
  for (const std::string& photo : photos) {
    take(photo, {});
    describe(photo, "Rome");
  }
  take("trip/blurred.jpg", {});
  run("trip");
  std::vector<std::string> names;
  for (const std::string& photo : photos) {
    names.push_back(fs::path(photo).filename());
    runTool({"convert", files_ / photo, "-modulate", "103", files_ / ("best/" + names.back())});
    fs::remove(files_ / photo);
  }
  fs::remove_all(files_ / "trip");
  take("in/1.jpg", {"-negate"});  // The next photo gets the name.
  tag("in/1.jpg", "-DateTimeOriginal=2024:06:02 11:11:11");
  run("");
  for (const std::string& name : names) {
    const auto edited = recordOf("best/" + name);
    EXPECT_EQ(text(edited, kCaption), u"Rome");
    EXPECT_THAT(categoryNames(edited), testing::ElementsAre(u"best"));
    const auto values = edited.as<IAssetInformation>();
    EXPECT_EQ(values->deleteValue(kCaption), S_OK);
    EXPECT_EQ(values->setDate(kRecordModified, oiuCurrentTime() + 3600), S_OK);
    EXPECT_EQ(edited->saveRecord(), S_OK);
    runTool({"convert", files_ / ("best/" + name), "-resize", "50%", files_ / ("web/" + name)});
  }
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("web/" + name), "(none);");
}

/// A bank's letters look alike, and scanners begin with the same number in each folder.
TEST_F(MovedFiles, LeaveNoRecordToTheNextScanThatLooksAlike) {
  files_.write("May/stays.txt", "here");
  const auto scan = [&](const std::string& name, const std::string& balance) {
    fs::create_directory(files_ / name);
    runTool({"convert", "-size", "160x120", "xc:white", "-fill", "gray", "-draw", "rectangle 20,20 140,40", "-draw",
             "point " + balance + ",80", files_ / (name + "/Scan.png")});
  };
  scan("May", "20");
  describe("May/Scan.png", "paid");
  fs::remove(files_ / "May/Scan.png");
  scan("June", "40");
  EXPECT_EQ(captionOf("June/Scan.png"), "(none);");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheyAreEditedBesideANewCopy) {
  files_.write("letter.txt", "Dear Ann");
  fs::last_write_time(files_ / "letter.txt", fs::file_time_type(std::chrono::seconds(7)));
  describe("letter.txt", "Ann");
  fs::copy_file(files_ / "letter.txt", files_ / "copy.txt");
  files_.write("letter.txt", "Dear Bob and Carol");
  run("");
  EXPECT_EQ(captionOf("letter.txt"), "Ann;");
  EXPECT_EQ(captionOf("copy.txt"), "(none);");
}

/// Nobody can tell whether the file that has the name now is another letter, or the same after an edit.
TEST_F(MovedFiles, ShareTheirCaptionsWithLettersThatWereArchivedBeforeTheNextOnesGotTheirNames) {
  const struct {
    std::string folder, archived;
    std::vector<std::string> runs;
  } cases[] = {
      {"together", "1.txt", {""}},
      {"renamed", "2 Ann.txt", {""}},
      {"archive first", "Ann.txt", {"archive", "letters"}},
  };
  constexpr FourCC kMark = "Mark"_fcc;
  int32_t friends = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Friends", &friends, true), S_OK);
  for (const auto& [folder, archived, runs] : cases) {
    const std::string letter = folder + "/letters/1.txt";
    const std::string archive = folder + "/archive/" + archived;
    const std::string draft = folder + "/letters/draft.txt";
    files_.write(draft, "Dear Ann, " + folder);
    describe(draft, "Ann");
    fs::rename(files_ / draft, files_ / letter);
    run(letter);
    const auto tag = recordOf(letter);
    queryInterface<IAssetTagCategories>(tag.get())->addCategory(friends);
    CPermissions permissions(packs::record(kMark, int32_t{7}));
    ASSERT_EQ(queryInterface<IAssetInformation5>(tag.get())->setPermissions(&permissions), S_OK);
    ASSERT_EQ(tag->saveRecord(), S_OK);
    fs::create_directory(files_ / (folder + "/archive"));
    copy(letter, archive);
    fs::remove(files_ / letter);
    std::string text = "Dear Bob";
    for (const std::string& place : runs) {
      files_.write(letter, text += ", hello");
      run(folder + "/" + place);
    }
    EXPECT_EQ(captionOf(archive), "Ann;") << folder;
    EXPECT_EQ(MovedFiles::text(recordOf(archive), kRecordName), CXString(archived));
    EXPECT_THAT(categoryNames(recordOf(archive)), testing::UnorderedElementsAre(u"archive", u"Friends")) << folder;
    ASSERT_EQ(queryInterface<IAssetInformation5>(recordOf(archive).get())->getPermissions(&permissions), S_OK);
    EXPECT_EQ(packs::find<int32_t>(permissions.peekIPermissionsPack(), kMark), 7) << folder;
    EXPECT_EQ(captionOf(letter), "Ann;") << folder;
  }
}

/// Office programs save by making a new file, so nothing on the disk tells it.
TEST_F(MovedFiles, ShareTheirCaptionsWithDocumentsThatWereEditedAndFiledOrRenamed) {
  const auto save = [&](const std::string& name, const std::string& text, const std::string& origin) {
    files_.write(name, "%PDF-1.4\n" + text + "\ntrailer <</ID [<" + origin + "> <" + text + ">]>>\n%%EOF\n");
  };
  const struct {
    std::string folder, saved, name, origin;
    const char* caption;
  } cases[] = {
      {"filed", "/Offer.pdf", "/sent/Offer.pdf", "1A", "Ann;"},
      {"renamed", "/Offer.pdf", "/Offer 2024.pdf", "1A", "Ann;"},
      {"another one", "/Offer.pdf", "/sent/Offer.pdf", "2B", "(none);"},
      {"made from a copy", "/new.pdf", "/sent/Offer.pdf", "1A", "(none);"},
      {"made from the last one", "/Offer.pdf", "/Bill.pdf", "1A", "(none);"},
      {"saved elsewhere", "/sent/Offer.pdf", "/sent/Offer.pdf", "1A", "(none);"},
      {"saved under another name", "/Offer Bob.pdf", "/Offer Bob.pdf", "1A", "(none);"},
  };
  for (const auto& each : cases) {
    save(each.folder + "/Offer.pdf", "Dear Ann", each.folder + "1A");
    save(each.folder + "/draft.pdf", "Dear Bob", "3C");
    describe(each.folder + "/Offer.pdf", "Ann");
    fs::create_directory(files_ / (each.folder + "/sent"));
    fs::remove(files_ / (each.folder + each.saved));
    save(each.folder + each.saved, "Dear Ann and Bob, " + each.folder, each.folder + each.origin);
  }
  for (const std::string name : {"gone/Bill.pdf", "in/Order.pdf", "in/Note.pdf", "in/List.pdf"}) {
    save(name, "Dear Eve", "4D");
    describe(name, "Eve");
    fs::remove(files_ / name);
    save(name, "Dear Eve and Ann", "4D");
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Programs need a moment to save.
  for (const auto& [folder, saved, name, origin, caption] : cases) {
    if (saved != name) fs::rename(files_ / (folder + saved), files_ / (folder + name));
    if (folder != "made from a copy") fs::remove(files_ / (folder + "/Offer.pdf"));
    run(folder);
    EXPECT_EQ(captionOf(folder + name), caption) << folder;
  }
  fs::rename(files_ / "gone/Bill.pdf", files_ / "Bill.pdf");
  fs::remove(files_ / "gone");
  for (const char* folder : {"archive", "backup", "out"}) fs::create_directory(files_ / folder);
  copy("in/List.pdf", "backup/List.pdf");
  fs::rename(files_ / "in/List.pdf", files_ / "out/List.pdf");
  // The run meets one before the folder from which it has come, and one after that.
  fs::rename(files_ / "in/Note.pdf", files_ / "archive/Note.pdf");
  fs::rename(files_ / "in/Order.pdf", files_ / "out/Order.pdf");
  for (const char* name : {"in/Note.pdf", "in/Order.pdf"}) save(name, "Dear Fay", "5E");
  run("");
  EXPECT_EQ(captionOf("Bill.pdf"), "Eve;") << "where its former folder was deleted, too";
  for (const char* name : {"archive/Note.pdf", "out/Order.pdf"}) {
    EXPECT_EQ(captionOf(name), "Eve;") << "where the next one has got its name";
  }
  for (const char* name : {"in/Note.pdf", "in/Order.pdf"}) EXPECT_EQ(captionOf(name), "(none);");
  EXPECT_EQ(captionOf("out/List.pdf"), "Eve;") << "where a copy was cataloged first";
}

/// Viewers save improved pictures as new files, too, and not all of these tell when they were taken.
TEST_F(MovedFiles, ShareTheirCaptionsWithPicturesThatWereImprovedAndFiled) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto save = [this](const std::string& name, const std::string& seed, const std::string& levels) {
    // Around both is the window of one program.
    runTool({"convert", "-size", "160x120", "-seed", "1", "plasma:fractal", "(", "-size", "120x90", "-seed", seed,
             "plasma:fractal", ")", "-geometry", "+40+30", "-composite", "-level", levels, files_ / "draft.png"});
    fs::rename(files_ / "draft.png", files_ / name);
  };
  for (const char* folder : {"in", "out"}) fs::create_directory(files_ / folder);
  for (const std::string name : {"improved", "another one"}) {
    save("in/" + name + ".png", "7", "0,100%");
    describe("in/" + name + ".png", "Ann");
    save("in/" + name + ".png", name == "improved" ? "7" : "8", "5%,95%");
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Programs need a moment to save.
  for (const std::string name : {"improved.png", "another one.png"}) {
    fs::rename(files_ / ("in/" + name), files_ / ("out/" + name));
  }
  run("");
  EXPECT_EQ(captionOf("out/improved.png"), "Ann;");
  EXPECT_EQ(captionOf("out/another one.png"), "(none);");
}

/// People keep each version of a plan under its date, too.
TEST_F(MovedFiles, KeepTheirCaptionsWhenEachVersionIsCopied) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const std::string folder : {"Lake House", "2401 Lake House"}) {
    files_.write("Lake House/plan.txt", "Ground floor of " + folder);
    describe("Lake House/plan.txt", "Ann");
    catalogEarlier("Lake House/plan.txt");
    copy("Lake House/plan.txt", "Lake House/plan of May.txt");
    files_.write("Lake House/plan.txt", "Ground floor with a terrace of " + folder);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));  // Disks don't tell what happens at once.
    copy("Lake House/plan.txt", "Lake House/plan of June.txt");
    if (folder != "Lake House") fs::rename(files_ / "Lake House", files_ / folder);
    run("");
    EXPECT_EQ(captionOf(folder + "/plan.txt"), "Ann;") << folder;
    EXPECT_EQ(captionOf(folder + "/plan of May.txt"), "Ann;") << folder << ", which is what Ann was entered for";
    EXPECT_EQ(captionOf(folder + "/plan of June.txt"), "(none);") << folder;
    fs::remove_all(files_ / folder);
  }
}

/// Such as those of an older catalog that was converted. Its program counted by the clock of its time.
TEST_F(MovedFiles, KeepTheirRecordsWhenTheyComeFromAnotherSystem) {
  constexpr platform::Timestamp kWritten{1'000'000'000, 534'123'400};
  constexpr int64_t kHour = 3600;
  struct Letter {
    std::string name;
    int64_t later;
    FourCC key;
    CXString folder;
    CXString disk;
  };
  const Letter letters[] = {{"Ann.txt", 0, "LocP"_fcc, u"D:\\Letters", u"DATA"},
                            {"Bob.txt", kHour, "LocP"_fcc, u"D:\\Letters", u"DATA"},
                            {"Dan.txt", 0, "UNCP"_fcc, u"\\\\No server\\Letters", u"Letters"},
                            {"Eve.txt", kHour / 2, "LocP"_fcc, u"D:\\Letters", u"DATA"},
                            {"Fay.txt", kHour / 2, "LocP"_fcc, u"D:" + CXString(files_.path()), kRootVolumeLabel}};
  for (const auto& [name, later, key, folder, disk] : letters) {
    const std::string path = files_.write(name, "Dear " + name);
    ASSERT_TRUE(platform::setFileTimes(path, kWritten, {}));
    const auto type = static_cast<uint8_t>(key == "UNCP"_fcc ? DriveType::kRemote : DriveType::kFixed);
    Pack place = Pack::record();
    place.putBytes("DTyp"_fcc, {&type, 1});
    place.putString("VlLb"_fcc, disk);
    place.putString(key, folder + u'\\' + CXString(name));
    CInterfacePtr<IAssetTag> tag;
    CInterfacePtr<IAsset> asset;
    CInterfacePtr<IAssetRef> reference;
    ASSERT_TRUE(SUCCEEDED(catalog()->newAssetTag(tag.out())) && SUCCEEDED(env_->assetStoreMgr->NewAsset(asset.out())) &&
                SUCCEEDED(asset->SetFromAssetAccess(access(name))) && SUCCEEDED(asset->GetRef(0, 0, reference.out())) &&
                upkSwap(place.get(), false) && SUCCEEDED(reference->LoadFromPack(newMemoryStream(place.bytes()))) &&
                SUCCEEDED(tag->setAsset(asset)));
    const auto values = queryInterface<IAssetInformation>(tag.get());
    values->setString(kAssetName, name);
    values->setString(kCaption, name);
    values->setLong(kDataSize, static_cast<int32_t>(fs::file_size(path)));
    values->setDate(kAssetModified, static_cast<uint32_t>(kWritten.seconds + later));
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  for (const std::string name : {"Ann.txt", "Bob.txt", "Dan.txt"}) EXPECT_EQ(captionOf(name), name + ';');
  EXPECT_EQ(captionOf("Eve.txt"), "(none);") << "another letter under the name";
  EXPECT_EQ(captionOf("Fay.txt"), "Fay.txt;") << "where the disk itself has come here";
  EXPECT_NE(text(recordOf("Ann.txt"), kFileFormat), u"(none)") << "has yet to be read";
}

TEST_F(MovedFiles, KeepTheirRecordsFromAnotherSystemInACatalogThatHasOthersForThem) {
  for (const std::string name : {"Letters/filed.txt", "Best/chosen.txt"}) {
    files_.write(name, "a letter");
    describe(name, "Ann");
    changeReference(name, [&, kind = static_cast<uint8_t>(DriveType::kFixed)](Pack& reference) {
      reference = Pack::record();
      reference.putBytes("DTyp"_fcc, {&kind, 1});
      reference.putString("LocP"_fcc, u"E:\\Letters\\" + CXString(platform::fileName(name)));
    });
    CRefPtr<CRecords> records;
    ASSERT_TRUE(collection_->getRecords(records.out()) && records->exportRecords(files_ / "list.kre", /*utf8=*/true));
    run(name);
    const auto present = recordOf(name);
    ASSERT_EQ(queryInterface<IAssetInformation>(present.get())->setString(kCaption, u"Bob"), S_OK);
    ASSERT_EQ(present->saveRecord(), S_OK);
    ASSERT_TRUE(collection_->importRecords({}, {}, files_ / "list.kre"));
    EXPECT_EQ(captionOf(name), name == "Letters/filed.txt" ? "Bob;Ann;" : "Bob;") << name << ": others may be copies";
  }
}

TEST_F(MovedFiles, KeepTheirRecordsFromAnotherSystemWhenTheyHaveOtherTimesOrNewTexts) {
  for (const bool isTagged : {false, true}) {
    const std::string home = isTagged ? "tagged/" : "copied/";
    fs::create_directories(files_ / "D/Rome");
    take("D/Rome/1.jpg", {"-sigmoidal-contrast", "20x50%"});
    fs::last_write_time(files_ / "D/Rome/1.jpg", fs::file_time_type(std::chrono::seconds(0)));
    describe("D/Rome/1.jpg", CXString(home));
    drawAnew("D/Rome/1.jpg", 0);
    changeReference("D/Rome/1.jpg", [](Pack& reference) {
      reference = Pack::record();
      reference.putString("LocP"_fcc, u"D:\\Photos\\Rome\\1.jpg");
    });
    fs::create_directory(files_ / home);
    fs::rename(files_ / "D/Rome", files_ / (home + "Rome"));
    if (isTagged) tag(home + "Rome/1.jpg", "-Keywords=holiday");
    fs::last_write_time(files_ / (home + "Rome/1.jpg"), fs::file_time_type::clock::now());
    fs::create_directory(files_ / (home + "Best"));
    fs::copy_file(files_ / (home + "Rome/1.jpg"), files_ / (home + "Best/1.jpg"));
    EXPECT_EQ(captionOf(home + "Best/1.jpg"), "(none);") << "a selection";
    EXPECT_EQ(captionOf(home + "Rome/1.jpg"), home + ";");
  }
}

/// Cameras and sticks keep no parts of a second.
TEST_F(MovedFiles, KeepTheirRecordsFromAnotherSystemThatHasDrawnThemLighter) {
  fs::create_directory(files_ / "Rome");
  take("1.jpg", {});
  fs::last_write_time(files_ / "1.jpg", fs::file_time_type(std::chrono::seconds(0)));
  describe("1.jpg", "Forum");
  drawAnew("1.jpg", 40);
  changeReference("1.jpg", [](Pack& reference) {
    reference = Pack::record();
    reference.putString("LocP"_fcc, u"D:\\Photos\\1.jpg");
  });
  fs::rename(files_ / "1.jpg", files_ / "Rome/1.jpg");
  EXPECT_EQ(captionOf("Rome/1.jpg"), "Forum;");
}

TEST_F(MovedFiles, LeaveTheRecordsOfAnOlderCatalogToAStickThatIsAway) {
  take("1.jpg", {});
  describe("1.jpg", "Forum");
  const std::vector<int32_t> onStick = recordsOf("1.jpg").value();
  changeReference("1.jpg", [](Pack& reference) {
    const auto type = static_cast<uint8_t>(DriveType::kRemovable);
    reference = Pack::record();
    reference.putBytes("DTyp"_fcc, {&type, 1});
    reference.putString("VlLb"_fcc, u"PHOTOS");
    reference.putString("LocP"_fcc, u"E:\\Rome\\1.jpg");
  });
  fs::create_directory(files_ / "Selection");
  fs::rename(files_ / "1.jpg", files_ / "Selection/1.jpg");
  EXPECT_EQ(captionOf("Selection/1.jpg"), "Forum;");
  EXPECT_NE(recordsOf("Selection/1.jpg"), onStick);
}

/// Which this one reaches over the network.
TEST_F(MovedFiles, KeepTheirRecordsOnTheDiskOfAnotherComputer) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const char* folder : {"scans", "filed"}) fs::create_directory(files_ / folder);
  std::vector<int32_t> ids;
  for (const std::string name : {"scans/1.txt", "scans/2.txt"}) {
    files_.write(name, name);
    ids.push_back(run(name).at(0).recordID);
    putOnOtherDisk(name, u"the other computer's", "FDsk"_fcc);
  }
  fs::rename(files_ / "scans/1.txt", files_ / "filed/Smith.txt");
  run("filed/Smith.txt");
  EXPECT_EQ(recordsOf("filed/Smith.txt"), std::vector{ids[0]});
  fs::rename(files_ / "scans", files_ / "office");
  run("office/2.txt");
  EXPECT_NE(recordsOf("office/2.txt"), std::vector{ids[1]}) << "The other one may have it mounted at the former place.";
}

/// Most external disks don't tell their files apart for long, nor when one was moved, but when a folder has got one.
TEST_F(MovedFiles, KeepTheirRecordsOnDisksThatTellLittleWhenTheNextOneGetsTheName) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  constexpr std::chrono::hours kHour(1);
  const auto now = fs::file_time_type::clock::now();
  fs::create_directory(files_ / "filed");
  for (const std::string name : {"moved.txt", "copied.txt"}) {
    const std::string file = files_.write("letters/" + name, "Dear Ann");
    fs::last_write_time(file, now - kHour);
    describe("letters/" + name, "Ann");
    changeReference("letters/" + name, [](Pack& reference) { reference.remove("Idty"_fcc); });
    const auto tag = recordOf("letters/" + name);
    queryInterface<IAssetInformation>(tag.get())->setDate(kRecordCreated, oiuCurrentTime() + 3600);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  }
  fs::rename(files_ / "letters/moved.txt", files_ / "filed/moved.txt");
  std::this_thread::sleep_for(std::chrono::seconds(1));
  copy("letters/copied.txt", "filed/copied.txt");
  fs::last_write_time(files_ / "filed/copied.txt", now - kHour);
  for (const std::string name : {"moved.txt", "copied.txt"}) files_.write("letters/" + name, "Dear Bob and Cid");
  fs::last_write_time(files_ / "filed", now + 2 * kHour);
  run("");
  EXPECT_EQ(captionOf("filed/moved.txt"), "Ann;");
  EXPECT_EQ(captionOf("letters/moved.txt"), "(none);");
  EXPECT_EQ(captionOf("letters/copied.txt"), "Ann;") << "Somebody goes on with it.";
}

/// Those who reach a disk over the network see its files born at other times, and written at coarser ones.
TEST_F(MovedFiles, KeepTheirRecordsWhicheverComputerCatalogsThem) {
  const std::string file = files_.write("scans/1.txt", "an offer");
  const std::string identity = platform::lastingIdentityOnDisk(file);
  if (identity.empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  platform::setFileTimes(file, platform::Timestamp{1'700'000'000, 123'456'789}, std::nullopt);
  const int32_t id = run("scans/1.txt").at(0).recordID;
  const std::string birth = identity.ends_with("00") ? " 1700000000 123456789" : " 1700000000 123456700";
  const std::string onOther = identity.substr(0, identity.find(' ')) + birth;
  changeReference("scans/1.txt", [&](Pack& reference) {
    reference.putBytes("Idty"_fcc, std::span(reinterpret_cast<const uint8_t*>(onOther.data()), onOther.size()));
  });
  platform::setFileTimes(file, platform::Timestamp{1'700'000'000, 123'456'700}, std::nullopt);

  fs::create_directory(files_ / "filed");
  fs::rename(file, files_ / "filed/Smith.txt");
  files_.write("scans/1.txt", "the next letter");
  run("filed/Smith.txt");
  EXPECT_EQ(recordsOf("filed/Smith.txt"), std::vector{id});
  EXPECT_EQ(run("scans/1.txt").at(0).method, kAssetAdded);
}

/// Somebody shares a card or a stick, whose files have other numbers for those who reach them over the network.
TEST_F(MovedFiles, KeepTheirRecordsWhenTheyAreEditedBeforeSomebodyElseCatalogsThem) {
  std::vector<int32_t> ids;
  for (const std::string name : {"1.jpg", "2.jpg"}) {
    take(name, {"-rotate", name[0] == '1' ? "0" : "90"});
    ids.push_back(run(name).at(0).recordID);
    const auto values = queryInterface<IAssetInformation>(recordOf(name).get());
    for (const GUID& number : {kAssetID, kUnixFileIdentifier}) values->setLong(number, ids.back());
    EXPECT_EQ(queryInterface<IAssetTag>(values.get())->saveRecord(), S_OK);
  }
  tag("2.jpg", "-Title=Ann");
  run(".");
  EXPECT_EQ(recordsOf("1.jpg"), std::vector{ids[0]});
  EXPECT_EQ(recordsOf("2.jpg"), std::vector{ids[1]});
}

std::string tableOfSize(size_t size) {
  std::string table(size, ' ');
  for (size_t place = 0; place < size; place += 3) table[place] = static_cast<char>('a' + place % 26);
  return table;
}

/// Such as next month's table or slides, which many programs write with the same size.
TEST_F(MovedFiles, GiveNothingToOthersThatDifferInAFewBytes) {
  for (const auto& [ending, size] : {std::pair(".xls", 100'000), {".ppt", 2'000'000}}) {
    std::string table = tableOfSize(size);
    const auto named = [&](const std::string& name) { return name + ending; };
    files_.write(named("March"), table);
    describe(named("March"), "March");
    fs::copy_file(files_ / named("March"), files_ / named("copy"));
    table[36'000] = '!';
    files_.write(named("April"), table);
    fs::remove(files_ / named("March"));
    EXPECT_EQ(captionOf(named("April")), "(none);") << ending;
    EXPECT_EQ(captionOf(named("copy")), "March;") << ending;
  }
}

/// Next month's slides may share the parts that it has read.
TEST_F(MovedFiles, KeepTheirRecordsOfAFormerVersionInCopiesOfTheirNames) {
  std::string slides = tableOfSize(2'000'000);
  files_.write("March.ppt", slides);
  describe("March.ppt", "March");
  readByFormerVersion("March.ppt");
  fs::create_directory(files_ / "new");
  fs::copy_file(files_ / "March.ppt", files_ / "new/March.ppt");
  fs::remove(files_ / "March.ppt");
  slides[36'000] = '!';
  files_.write("April.ppt", slides);
  EXPECT_EQ(captionOf("April.ppt"), "(none);");
  EXPECT_EQ(captionOf("new/March.ppt"), "March;");
}

/// Archives keep the times of files, which tell enough then.
TEST_F(MovedFiles, LeaveCaptionsOfAFormerVersionToArchives) {
  files_.write("1.wav", tableOfSize(100'000));
  describe("1.wav", "Ann");
  readByFormerVersion("1.wav");
  runTool({"zip", "-qj", files_ / "a.zip", files_ / "1.wav"});
  fs::remove(files_ / "1.wav");
  EXPECT_EQ(text(record(run("a.zip").back().recordID), kCaption), u"Ann");
}

/// Where somebody locates one of several missing files, another folder may have files of their names and sizes.
TEST_F(MovedFiles, OfAFormerVersionAreToldFromOthersOfTheirSize) {
  std::string sound = tableOfSize(100'000);
  files_.write("1.wav", sound);
  describe("1.wav", "Ann");
  readByFormerVersion("1.wav");
  const auto tag = recordOf("1.wav");
  EXPECT_EQ(cataloging::holdsContentsOf(env_, tag, files_.write("copy.wav", sound)), true);
  sound[10] = '!';
  EXPECT_EQ(cataloging::holdsContentsOf(env_, tag, files_.write("other.wav", sound)), false);
}

/// As programs do that name songs by their tags.
TEST_F(MovedFiles, AreKnownByTagsThatWereWrittenUnderTheFormerTime) {
  std::string song = tableOfSize(100'000);
  files_.write("1.mp3", song);
  describe("1.mp3", "Ann");
  const auto time = fs::last_write_time(files_ / "1.mp3");
  song[10] = '!';
  files_.write("1.mp3", song);
  fs::last_write_time(files_ / "1.mp3", time);
  fs::rename(files_ / "1.mp3", files_ / "Ann.mp3");
  run(".");
  fs::create_directory(files_ / "new");
  fs::copy_file(files_ / "Ann.mp3", files_ / "new/2.mp3");
  fs::remove(files_ / "Ann.mp3");
  EXPECT_EQ(captionOf("new/2.mp3"), "Ann;");
}

/// Programs write many small files within one step of the clock, so that time and size are those of all.
TEST_F(MovedFiles, LeaveNoRecordToOthersThatWereWrittenAtOnce) {
  for (const std::string name : {"in/1.txt", "in/2.txt", "in/3.txt", "out/4.txt"}) {
    files_.write(name, name);
    fs::last_write_time(files_ / name, fs::last_write_time(files_ / "in/1.txt"));
  }
  describe("in/1.txt", "Ann");
  describe("in/3.txt", "Bob");
  run("in");
  fs::remove(files_ / "in/1.txt");
  copy("in/2.txt", "out/2.txt");
  EXPECT_EQ(captionOf("out/2.txt"), "(none);");
  copy("out/4.txt", "in/4.txt");
  EXPECT_EQ(captionOf("in/4.txt"), "(none);");

  // Somebody has written into this one under its time.
  files_.write("new/3.txt", "IN/3.txt");
  fs::last_write_time(files_ / "new/3.txt", fs::last_write_time(files_ / "in/3.txt"));
  fs::remove(files_ / "in/3.txt");
  EXPECT_EQ(captionOf("new/3.txt"), "Bob;");
}

/// Somebody has copied all to a new disk, and given the old one away.
TEST_F(MovedFiles, ShareTheirCaptionsWithCopiesWhileTheirDiskIsAway) {
  // Somebody had deleted one.
  files_.write("old/noise.mp3", "Ta ta ta");
  run("old");
  fs::remove(files_ / "old/noise.mp3");
  run("old");
  take("old/dated.jpg", {});
  runTool({"convert", "-size", "160x120", "-seed", "8", "plasma:fractal", files_ / "old/scan.png"});
  files_.write("old/form.txt", "Name:");
  // This had come from the computer before.
  files_.write("old/song.mp3", "La la la");
  fs::last_write_time(files_ / "old/song.mp3", fs::file_time_type::clock::now() - std::chrono::hours(24));
  for (const std::string name : {"dated.jpg", "scan.png", "form.txt", "song.mp3"}) {
    describe("old/" + name, "Ann");
    putOnOtherDisk("old/" + name);
  }
  fs::copy(files_ / "old", files_ / "new");
  fs::create_directory(files_ / "party");
  copy("old/song.mp3", "party/song.mp3");
  fs::last_write_time(files_ / "new/song.mp3", fs::last_write_time(files_ / "old/song.mp3"));
  // A backup may only be rated.
  fs::create_directory(files_ / "backup");
  copy("old/dated.jpg", "backup/dated.jpg");
  const auto backup = record(run("backup/dated.jpg").at(0).recordID);
  ASSERT_EQ(queryInterface<IAssetInformation>(backup.get())->deleteValue(kCaption), S_OK);
  ASSERT_EQ(queryInterface<IAssetInformation>(backup.get())->setStringListValue(kRating, 3), S_OK);
  ASSERT_EQ(backup->saveRecord(), S_OK);
  putOnOtherDisk("backup/dated.jpg", u"the backup disk");
  // One more disk has a folder of that name, with something else.
  files_.write("third/minutes.txt", "Present: Bob");
  run("third/minutes.txt");
  putOnOtherDisk("third/minutes.txt", u"the third disk");
  const auto minutes = recordOf("third/minutes.txt");
  ASSERT_EQ(minutes.as<IAssetInformation>()->setString(kFolderName, text(recordOf("old/song.mp3"), kFolderName)), S_OK);
  ASSERT_EQ(minutes->saveRecord(), S_OK);
  for (const std::string folder : {"old", "backup", "third"}) fs::remove_all(files_ / folder);
  EXPECT_EQ(captionOf("new/dated.jpg"), "Ann;");
  EXPECT_EQ(captionOf("new/scan.png"), "Ann;");
  EXPECT_EQ(captionOf("new/form.txt"), "(none);") << "It may be the next copy of a template.";
  EXPECT_EQ(captionOf("party/song.mp3"), "(none);") << "So may this.";
  EXPECT_EQ(captionOf("new/song.mp3"), "Ann;");

  const auto copied = recordOf("new/dated.jpg");
  EXPECT_EQ(copied.as<IAssetInformation>()->deleteValue(kCaption), S_OK);
  EXPECT_EQ(copied.as<IAssetInformation>()->setString(kKeywords, u"print"), S_OK);
  EXPECT_EQ(copied->saveRecord(), S_OK);
  EXPECT_EQ(captionOf("new/dated.jpg"), "(none);") << "Somebody has deleted it.";
}

/// Not all ways of copying a disk keep the times of its files.
TEST_F(MovedFiles, ShareTheirCaptionsWithCopiesOfNewTimesThatLieWhereTheyDidOnTheirDisk) {
  const std::vector<std::string> letters = {"1.txt", "2.txt", "3.txt"};
  const auto putAway = [&](const std::string& name, const CXString& disk) {
    describe(name, "Ann");
    putOnOtherDisk(name, disk);
    const auto letter = recordOf(name);
    ASSERT_EQ(letter.as<IAssetInformation>()->setString(kFolderName, CXString((files_ / "new").substr(1))), S_OK);
    ASSERT_EQ(letter->saveRecord(), S_OK);
  };
  for (const std::string& name : letters) {
    files_.write("old/" + name, "Dear " + name);
    putAway("old/" + name, u"the old disk");
  }
  // Another disk has a folder of that name.
  for (const std::string name : {"third/7.txt", "third/8.txt", "third/9.txt"}) {
    files_.write(name, name);
    putAway(name, u"the third disk");
  }
  for (const char* folder : {"old", "third"}) fs::remove_all(files_ / folder);
  for (const std::string name : {"4.txt", "5.txt", "6.txt"}) files_.write("new/" + name, name);
  files_.write("new/1.txt", "Dear 1.txt");
  run("new");
  EXPECT_EQ(captionOf("new/1.txt"), "(none);") << "It may be the next project's copy of a form.";
  for (const std::string& name : letters) files_.write("new/" + name, "Dear " + name);
  run("new");
  for (const std::string name : {"2.txt", "3.txt"}) EXPECT_EQ(captionOf("new/" + name), "Ann;") << name;
}

/// Each project begins with a copy of the same folder.
TEST_F(MovedFiles, LeaveCaptionsOfFormsToTheirProjectsWhileTheirDiskIsAway) {
  const auto written = fs::file_time_type::clock::now() - std::chrono::hours(24);
  const auto begin = [&](const std::string& project) {
    fs::create_directories(files_ / (project + "/forms"));
    files_.write(project + "/forms/order.txt", "Name:");
    fs::last_write_time(files_ / (project + "/forms/order.txt"), written);
  };
  const std::vector<std::string> projects = {"backup/Ann", "backup/Bob", "Ann", "Bob"};
  for (const std::string& project : projects) {
    begin(project);
    describe(project + "/forms/order.txt", CXString(project));
  }
  for (const std::string& project : projects) {
    const bool isBackup = project.starts_with("backup");
    putOnOtherDisk(project + "/forms/order.txt", isBackup ? u"the backup disk" : u"the old disk", "FDsk"_fcc);
    fs::remove_all(files_ / project);
  }
  begin("Cid");
  begin("new/Bob");
  EXPECT_EQ(captionOf("Cid/forms/order.txt"), "(none);");
  EXPECT_EQ(captionOf("new/Bob/forms/order.txt"), "Bob;");
}

/// Who selects some for an album puts them into a folder of another name.
TEST_F(MovedFiles, ShareTheirCaptionsWithCopiesThatWereEditedWhileTheirDiskIsAway) {
  fs::create_directories(files_ / "old/May");
  take("old/May/1.jpg", {});
  const auto draw = [&](const std::string& name, const std::string& bar) {
    runTool({"convert", "-size", "640x480", "-seed", "8", "plasma:", "-fill", "gray", "-draw",
             "rectangle 300,200 " + bar, files_ / name});
  };
  for (const std::string name : {"old/May/scan.jpg", "old/May/chart.jpg"}) draw(name, "304,204");
  fs::copy(files_ / "old", files_ / "new", fs::copy_options::recursive);
  for (const std::string name : {"old/May/1.jpg", "old/May/scan.jpg", "old/May/chart.jpg"}) {
    describe(name, "Ann");
    putOnOtherDisk(name);
  }
  fs::remove_all(files_ / "old");
  for (const std::string name : {"new/May/1.jpg", "new/May/scan.jpg"}) tag(name, "-Keywords=print");
  draw("new/May/chart.jpg", "316,216");
  EXPECT_EQ(captionOf("new/May/scan.jpg"), "Ann;");
  EXPECT_EQ(captionOf("new/May/chart.jpg"), "(none);") << "It may be the next one.";
  fs::create_directory(files_ / "album");
  copy("new/May/1.jpg", "album/1.jpg");
  fs::copy(files_ / "new/May", files_ / "Rome");
  fs::remove(files_ / "Rome/chart.jpg");
  EXPECT_EQ(captionOf("album/1.jpg"), "(none);");
  EXPECT_EQ(captionOf("Rome/1.jpg"), "Ann;");
  EXPECT_EQ(captionOf("new/May/1.jpg"), "Ann;");

  const auto selected = recordOf("album/1.jpg");
  EXPECT_EQ(selected.as<IAssetInformation>()->setString(kCaption, u"Anna"), S_OK);
  EXPECT_EQ(selected->saveRecord(), S_OK);
  fs::create_directories(files_ / "filed/May");
  fs::rename(files_ / "album/1.jpg", files_ / "filed/May/1.jpg");
  tag("filed/May/1.jpg", "-Keywords=best");
  EXPECT_EQ(captionOf("filed/May/1.jpg"), "Anna;") << "The old disk may have former captions.";
}

/// The new disk was cataloged before the old one was put away.
TEST_F(MovedFiles, ShareTheirCaptionsWithFormerCopiesOnceTheirDiskIsAway) {
  const std::string copies[] = {"new/dated.jpg", "new/scan.png", "Adams/logo.png", "Smith/logo.png"};
  for (const char* folder : {"old", "new", "Adams", "Smith"}) fs::create_directories(files_ / folder);
  take("old/dated.jpg", {});
  runTool({"convert", "-size", "160x120", "-seed", "8", "plasma:fractal", files_ / "old/scan.png"});
  runTool({"convert", "-size", "160x120", "-seed", "9", "plasma:fractal", files_ / "old/logo.png"});
  for (const std::string name : {"old/dated.jpg", "old/scan.png", "old/logo.png"}) describe(name, "Ann");
  for (const std::string& name : copies) {
    copy("old/" + fs::path(name).filename().string(), name);
    EXPECT_EQ(captionOf(name), "(none);") << name;
  }
  for (const std::string name : {"old/dated.jpg", "old/scan.png", "old/logo.png"}) putOnOtherDisk(name);
  fs::remove_all(files_ / "old");
  for (const std::string& name : copies) {
    EXPECT_EQ(captionOf(name), name.starts_with("new/") ? "Ann;" : "(none);") << name;
  }
}

TEST_F(MovedFiles, ShareTheCaptionsInsideArchivesWithCopiesWhileTheirDiskIsAway) {
  for (const char* folder : {"old", "backup", "new"}) fs::create_directory(files_ / folder);
  for (const std::string name : {"before.zip", "afterwards.zip"}) {
    const std::string letters = files_ / ("in/of " + name);
    runTool({"zip", "-qj", letters, files_.write("in/1.txt", name)});
    runTool({"zip", "-qj", files_ / ("old/" + name), letters});
    const auto all = run("old/" + name);
    ASSERT_EQ(all.size(), 3u);
    const auto letter = record(all.back().recordID);
    letter.as<IAssetInformation>()->setString(kCaption, u"Ann");
    ASSERT_EQ(letter->saveRecord(), S_OK);
    for (const std::string folder : {"backup/", "new/"}) copy("old/" + name, folder + name);
    const auto backup = run("backup/" + name);
    std::vector<Report> copied;
    if (name == "before.zip") copied = run("new/" + name);
    const cataloging::SubAssetLinks links(env_, [this](int32_t id) { return record(id); });
    for (const auto& [folder, archive] : {std::pair("old/", all[0]), {"backup/", backup.at(0)}}) {
      putOnOtherDisk(folder + name);
      ASSERT_TRUE(links.updateXRefFields(record(archive.recordID), /*oldDepth=*/0));
      fs::remove(files_ / (folder + name));
    }
    const auto last = run("new/" + name);
    if (copied.empty()) copied = last;
    ASSERT_EQ(copied.size(), 3u);
    EXPECT_EQ(text(record(copied.back().recordID), kCaption), u"Ann") << name;
  }
}

TEST_F(MovedFiles, ShareTheCaptionsInsideArchivesWithCopiesAlsoWhereSomeAreUnpackedToo) {
  const std::vector<std::string> letters = {"1.txt", "2.txt"};
  for (const std::string& name : letters) files_.write("old/" + name, "Dear " + name);
  runTool({"zip", "-qj", files_ / "old/all.zip", files_ / "old/1.txt", files_ / "old/2.txt"});
  fs::remove(files_ / "old/2.txt");
  fs::create_directory(files_ / "new");
  for (const std::string name : {"1.txt", "all.zip"}) copy("old/" + name, "new/" + name);
  const auto all = run("old/all.zip");
  ASSERT_EQ(all.size(), 3u);
  for (const Report& each : all) {
    const auto tag = record(each.recordID);
    tag.as<IAssetInformation>()->setString(kCaption, u"Ann");
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  describe("old/1.txt", "Ann");
  for (const std::string name : {"1.txt", "all.zip"}) putOnOtherDisk("old/" + name);
  const cataloging::SubAssetLinks links(env_, [this](int32_t id) { return record(id); });
  ASSERT_TRUE(links.updateXRefFields(record(all[0].recordID), /*oldDepth=*/0));
  fs::remove_all(files_ / "old");
  const auto copied = run("new/all.zip");
  ASSERT_EQ(copied.size(), 3u);
  for (const Report& each : copied) EXPECT_EQ(text(record(each.recordID), kCaption), u"Ann");
}

TEST_F(MovedFiles, ShareTheirCaptionsWithPackedAndUnpackedCopiesWhileTheirDiskIsAway) {
  for (const char* folder : {"old", "in", "packed"}) fs::create_directory(files_ / folder);
  take("old/1.jpg", {});
  for (const std::string name : {"letter.txt", "form.txt"}) files_.write("old/" + name, name);
  fs::last_write_time(files_ / "old/form.txt", fs::file_time_type::clock::now() - std::chrono::hours(24));
  const std::string names[] = {"1.jpg", "letter.txt", "form.txt"};
  for (const std::string& name : names) describe("old/" + name, "Ann");
  take("in/packed.jpg", {"-negate"});
  runTool({"zip", "-qrj", files_ / "packed/all.zip", files_ / "old", files_ / "in"});
  for (const std::string& name : names) putOnOtherDisk("old/" + name);
  for (const char* folder : {"old", "in"}) fs::remove_all(files_ / folder);
  std::map<std::string, std::string> captions;
  for (const Report& each : run("packed/all.zip")) {
    const auto tag = record(each.recordID);
    const std::string name = text(tag, kAssetName).toUtf8();
    captions[name] = text(tag, kCaption).toUtf8();
    if (name != "packed.jpg") continue;
    tag.as<IAssetInformation>()->setString(kCaption, u"Bob");
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  EXPECT_EQ(captions["1.jpg"], "Ann");
  EXPECT_EQ(captions["letter.txt"], "Ann");
  EXPECT_EQ(captions["form.txt"], "(none)") << "Another project may have begun with it.";

  putOnOtherDisk("packed/all.zip");
  const cataloging::SubAssetLinks links(env_, [this](int32_t id) { return record(id); });
  ASSERT_TRUE(links.updateXRefFields(recordOf("packed/all.zip"), /*oldDepth=*/0));
  runTool({"unzip", "-q", files_ / "packed/all.zip", "-d", files_ / "unpacked"});
  fs::remove_all(files_ / "packed");
  EXPECT_EQ(captionOf("unpacked/packed.jpg"), "Bob;");
}

/// Whoever deletes all that lay on the old disk would lose the copies, too.
TEST_F(MovedFiles, ShareNoCategoriesOfFoldersThatTheirRecordsHaveBroughtFromAnotherCatalog) {
  fs::create_directories(files_ / "old/May");
  take("old/May/1.jpg", {});
  describe("old/May/1.jpg", "Ann");
  int32_t sources = 0;
  int32_t folder = 0;
  int32_t friends = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"$Sources", &sources, true), S_OK);
  ASSERT_EQ(queryInterface<ICategories2>(categories())->makeMasterCategory(sources, true), S_OK);
  ASSERT_EQ(categories()->createCategory(sources, u"May", &folder), S_OK);
  ASSERT_EQ(categories()->createCategoryPath(u"Friends", &friends, true), S_OK);
  const auto original = recordOf("old/May/1.jpg");
  for (const int32_t category : {folder, friends}) {
    ASSERT_EQ(original.as<IAssetTagCategories>()->addCategory(category), S_OK);
  }
  ASSERT_EQ(original->saveRecord(), S_OK);
  putOnOtherDisk("old/May/1.jpg");
  fs::rename(files_ / "old", files_ / "new");
  EXPECT_EQ(captionOf("new/May/1.jpg"), "Ann;");
  const auto copied = recordOf("new/May/1.jpg").as<IAssetTagCategories>();
  EXPECT_TRUE(cataloging::isInCategory(copied, friends));
  EXPECT_FALSE(cataloging::isInCategory(copied, folder));
}

/// The third one has only been hidden from some people.
TEST_F(MovedFiles, ShareOnlyTheirOwnCaptionsWithCopiesWhileTheirDiskIsAway) {
  constexpr FourCC kMark = "Mark"_fcc;
  const std::string names[] = {"Ann/1.jpg", "Bob/1.jpg", "Zoe/1.jpg"};
  CPermissions permissions(packs::record(kMark, int32_t{7}));
  for (const std::string& name : names) {
    fs::create_directories(fs::path(files_ / ("old/" + name)).parent_path());
    take("old/" + name, {});
    if (name == names[2]) {
      const auto tag = record(run("old/" + name).at(0).recordID);
      ASSERT_EQ(queryInterface<IAssetInformation5>(tag.get())->setPermissions(&permissions), S_OK);
      ASSERT_EQ(tag->saveRecord(), S_OK);
    } else {
      describe("old/" + name, name);
    }
    putOnOtherDisk("old/" + name);
  }
  fs::rename(files_ / "old", files_ / "new");
  for (const std::string& name : names) {
    EXPECT_EQ(captionOf("new/" + name), name == names[2] ? "(none);" : name + ';');
    ASSERT_EQ(queryInterface<IAssetInformation5>(recordOf("new/" + name).get())->getPermissions(&permissions), S_OK);
    EXPECT_EQ(packs::find<int32_t>(permissions.peekIPermissionsPack(), kMark).value_or(0), name == names[2] ? 7 : 0);
  }
}

TEST_F(MovedFiles, DontShareCaptionsWithThoseWhoMaySeeOnlyTheNewRecords) {
  files_.write("letters/1.txt", "Dear Ann");
  describe("letters/1.txt", "secret");
  fs::create_directory(files_ / "archive");
  copy("letters/1.txt", "archive/1.txt");
  files_.write("letters/1.txt", "Dear Bob, hello");
  // New records get the permissions of the only template.
  const auto grants = packs::record(permission_key::kNames, packs::record(1, u"P:$ViewRecords", 2, u"ann"),
                                    permission_key::kGrants, packs::record(1, std::vector{2}));
  CRefPtr<CNamedSets> templates;
  ASSERT_TRUE(CNamedSets::createNamedSets(model_.session, false, set_kind::kPermissionTemplate, templates.out()) &&
              templates->createSet(u"Guests", false, grants));
  EXPECT_EQ(captionOf("archive/1.txt"), "(none);");
}

TEST_F(MovedFiles, DontShareCaptionsWhereTheyWereMadeFromOneTemplate) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("template.txt", "To whom it may concern");
  fs::last_write_time(files_ / "template.txt", fs::file_time_type::clock::now() - std::chrono::hours(24));
  for (const bool keepsTime : {false, true}) {
    const std::string folder = keepsTime ? "with its time/" : "with their own times/";
    files_.write(folder + "1/letter.txt", "To whom it may concern");
    fs::create_directory(files_ / (folder + "2"));
    const auto make = [&](const std::string& name, int hour) {
      fs::remove(files_ / name);
      copy("template.txt", name);
      if (!keepsTime) fs::last_write_time(files_ / name, fs::file_time_type::clock::now() + std::chrono::hours(hour));
    };
    make(folder + "1/letter.txt", 1);
    describe(folder + "1/letter.txt", "Ann");
    files_.write(folder + "1/letter.txt", "Dear Ann");
    make(folder + "2/letter.txt", 2);
    run(folder);
    EXPECT_EQ(captionOf(folder + "1/letter.txt"), "Ann;") << folder;
    EXPECT_EQ(captionOf(folder + "2/letter.txt"), "(none);") << folder;
  }
}

TEST_F(MovedFiles, KeepTheirRecordsWhenPhotosAreConverted) {
  // Not all machines can write real ones.
  for (const auto& [original, converted] :
       {std::pair("1.HEIC", "1.jpg"), {"2.NEF", "2.dng"}, {"3.tif", "3.jpg"}, {"6.CR2", "6.jpg"}}) {
    take("photo.jpg", {});
    fs::rename(files_ / "photo.jpg", files_ / original);
    describe(original, CXString(original));
    take("photo.jpg", {"-quality", "60"});
    fs::rename(files_ / "photo.jpg", files_ / converted);
    fs::remove(files_ / original);
    EXPECT_EQ(captionOf(converted), std::string(original) + ';');
  }
  take("7.jpg", {});
  fs::copy_file(files_ / "7.jpg", files_ / "7.dng");
  fs::rename(files_ / "7.jpg", files_ / "7.NEF");
  describe("7.NEF", u"7.NEF");
  fs::remove(files_ / "7.NEF");
  take("7.jpg", {"-quality", "60"});
  EXPECT_EQ(captionOf("7.jpg"), "(none);") << "beside the raw photo's successor";
  EXPECT_EQ(captionOf("7.dng"), "7.NEF;");
  for (const auto& [name, change] : {std::pair("4.tif", "-flip"), {"5.tif", "-flop"}}) {
    take(name, {change});
    describe(name, u"master");
  }
  take("4.jpg", {"-flip"});
  take("4.tif", {"-flip", "-solarize", "30%"});
  take("5.tif", {"-flop", "-solarize", "30%"});
  EXPECT_EQ(captionOf("4.jpg"), "(none);") << "while somebody works on the original";
  EXPECT_EQ(captionOf("4.tif"), "master;");
}

/// As by this program, whose new files don't tell when a photo was taken.
TEST_F(MovedFiles, ShareTheirCaptionsWithWhatSomebodyHasMadeOfThemElsewhere) {
  for (const char* folder : {"in", "kept", "web"}) fs::create_directory(files_ / folder);
  const struct {
    std::string original, made;
    const char* picture;
  } photos[] = {{"in/7.tif", "web/7.jpg", "-negate"},       {"in/7 (1).tif", "web/7 (1).jpg", "-negate"},
                {"in/1.jpg", "web/1.jpg", "-flip"},         {"in/2.tif", "web/2.jpg", "-flop"},
                {"in/3.jpg", "in/3 (1).jpg", "-transpose"}, {"in/4.jpg", "web/4.jpg", "-transverse"}};
  for (const auto& [original, made, picture] : photos) {
    take(original, {picture, "-resize", "400%"});
    describe(original, CXString(original));
    runTool({"convert", files_ / original, "-strip", "-resize", "50%", files_ / made});
  }
  take("in/5.jpg", {"-negate"});
  describe("in/5.jpg", "in/5.jpg");
  runTool({"convert", "-size", "160x120", "-seed", "5", "plasma:fractal", files_ / "web/5.jpg"});
  // Programs that develop raw photos keep their moments.
  take("in/6.jpg", {});
  take("web/6.jpg", {"-quality", "60"});
  runTool({"exiftool", "-q", "-m", "-overwrite_original", "-Model=Camera", files_ / "in/6.jpg", files_ / "web/6.jpg"});
  fs::rename(files_ / "in/6.jpg", files_ / "in/6.ARW");
  describe("in/6.ARW", "in/6.ARW");
  fs::rename(files_ / "in/4.jpg", files_ / "kept/4.jpg");
  for (const char* name : {"in/1.jpg", "in/2.tif", "in/3.jpg", "in/5.jpg", "in/6.ARW", "in/7.tif", "in/7 (1).tif"}) {
    fs::remove(files_ / name);
  }
  run("");
  for (const auto& [original, made, picture] : std::span(photos).first(5)) EXPECT_EQ(captionOf(made), original + ';');
  EXPECT_EQ(captionOf("kept/4.jpg") + captionOf("web/4.jpg"), "in/4.jpg;(none);") << "The original is still there.";
  EXPECT_EQ(captionOf("web/5.jpg"), "(none);") << "another photo";
  EXPECT_EQ(captionOf("web/6.jpg"), "in/6.ARW;");
  const auto developed = recordOf("web/6.jpg");
  EXPECT_EQ(developed.as<IAssetInformation>()->deleteValue(kCaption), S_OK);
  EXPECT_EQ(developed.as<IAssetInformation>()->setDate(kRecordModified, oiuCurrentTime() + 3600), S_OK);
  EXPECT_EQ(developed->saveRecord(), S_OK);
  take("kept/6.tif", {});
  EXPECT_EQ(captionOf("kept/6.tif"), "(none);") << "Somebody has deleted it.";
}

/// Scans have no moments, and the next one may get the name of one that was deleted.
TEST_F(MovedFiles, KeepTheirRecordsWhenScansAreConverted) {
  const auto convert = [this](const std::string& from, const std::string& to) {
    runTool({"convert", from, "-quality", "80", files_ / to});
  };
  const std::string scans[] = {files_ / "scans/1.png", files_ / "scans/2.png"};
  fs::create_directory(files_ / "scans");
  for (const std::string& scan : scans) {
    const std::string seed = std::to_string(&scan - scans + 7);
    runTool({"convert", "-size", "320x240", "-seed", seed, "plasma:fractal", scan});
  }
  for (const char* name : {"converted.tif", "replaced.png", "kept.tif", "filed.tif"}) {
    convert(scans[0], name);
    describe(name, CXString(name));
  }
  convert(scans[1], "drawing.bmp");
  describe("drawing.bmp", "drawing.bmp");
  // Its grain comes out darker in the thumbnail of another format.
  const std::string slide = files_ / "scans/3.png";
  runTool({"convert", "-size", "360x270", "-seed", "3", "plasma:fractal", "-attenuate", "1.5", "+noise", "Impulse",
           "-colorspace", "Gray", "-scale", "300%", slide});
  convert(slide, "slide.tif");
  describe("slide.tif", "slide.tif");
  // The next photo of the same trees, after some wind.
  const std::string trees[] = {files_ / "scans/4.png", files_ / "scans/5.png"};
  runTool({"convert", "-size", "80x60", "-seed", "7", "xc:", "+noise", "Random", "-colorspace", "Gray", "-blur", "0x1",
           "-normalize", "-resize", "800x600!", "-splice", "0x80", trees[0]});
  const std::string wind = files_ / "scans/wind.png";
  runTool({"convert", "-size", "80x68", "-seed", "4", "xc:", "+noise", "Random", "-colorspace", "Gray", "-resize",
           "800x680!", wind});
  runTool({"convert", trees[0], wind, "-compose", "displace", "-set", "option:compose:args", "10x10", "-composite",
           trees[1]});
  convert(trees[0], "trees.tif");
  describe("trees.tif", "trees.tif");
  convert(scans[0], "converted.jpg");
  convert(slide, "slide.jpg");
  convert(trees[1], "trees.jpg");
  convert(scans[1], "drawing.png");
  convert(scans[1], "replaced.jpg");
  convert(scans[0], "kept.jpg");
  for (const char* name : {"converted.tif", "slide.tif", "trees.tif", "drawing.bmp", "replaced.png"}) {
    fs::remove(files_ / name);
  }
  EXPECT_EQ(captionOf("converted.jpg"), "converted.tif;");
  EXPECT_EQ(captionOf("slide.jpg"), "slide.tif;");
  EXPECT_EQ(captionOf("drawing.png"), "drawing.bmp;");
  EXPECT_EQ(captionOf("replaced.jpg"), "(none);");
  EXPECT_EQ(captionOf("trees.jpg"), "(none);");
  EXPECT_EQ(captionOf("kept.jpg"), "(none);");

  const auto master = recordsOf("filed.tif");
  convert(scans[0], "filed.jpg");
  fs::create_directory(files_ / "masters");
  fs::rename(files_ / "filed.tif", files_ / "masters/filed.tif");
  EXPECT_EQ(captionOf("filed.jpg"), "filed.tif;");
  EXPECT_EQ(captionOf("masters/filed.tif"), "filed.tif;");
  EXPECT_EQ(recordsOf("masters/filed.tif"), master);
}

/// Each program gives a film a new moment.
TEST_F(MovedFiles, KeepTheirRecordsWhenFilmsAndSoundsAreConverted) {
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kDuration, u"Duration", {BaseType::kReal, {}}),
            S_OK);
  const auto make = [this](const std::string& name, const std::string& source) {
    runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", source, "-metadata",
             "creation_time=2024-05-01T10:00:0" + name.substr(0, 1) + 'Z', files_ / name});
  };
  const std::string film = "testsrc=s=160x128:d=";
  const struct {
    std::string original, converted, source, present;
    bool isSame;
  } cases[] = {
      {"1.avi", "1.mp4", film + '2', film + '2', true},
      {"2.avi", "2.mp4", film + '2', film + '4', false},
      {"3.avi", "3.mp4", film + '2', "mandelbrot=s=160x128,trim=end=2", false},
      {"4.wav", "4.mp3", "sine=d=2", "sine=d=2", true},
      {"5.wav", "5.mp3", "sine=d=2", "sine=d=3", false},
  };
  for (const auto& [original, converted, source, present, isSame] : cases) {
    make(original, source);
    describe(original, "Ann");
    make(converted, present);
    fs::remove(files_ / original);
    EXPECT_EQ(captionOf(converted), isSame ? "Ann;" : "(none);") << converted;
  }
  make("6.wav", "sine=d=2");
  describe("6.wav", "Ann");
  fs::remove(files_ / "6.wav");
  run("");
  make("6.mp3", "sine=d=2");
  EXPECT_EQ(captionOf("6.mp3"), "(none);") << "which may be the next song";
}

TEST_F(MovedFiles, ShareTheirCaptionsWithFilmsAndSoundsThatGotTitlesAndWereFiled) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kDuration, u"Duration", {BaseType::kReal, {}}),
            S_OK);
  const auto make = [this](const std::string& name, const std::string& source, const std::string& title) {
    runTool({"ffmpeg", "-y", "-loglevel", "error", "-f", "lavfi", "-i", source, "-metadata", "title=" + title,
             files_ / name});
  };
  const struct {
    std::string name, former, present;
    const char* caption;
  } cases[] = {
      {"same.mp4", "testsrc=s=160x128:d=2", "testsrc=s=160x128:d=2", "Ann;"},
      {"other.mp4", "testsrc=s=160x128:d=2", "mandelbrot=s=160x128,trim=end=2", "(none);"},
      {"same.mp3", "sine=d=2", "sine=d=2", "Ann;"},
      {"other.mp3", "sine=d=2", "sine=d=3", "(none);"},
  };
  for (const auto& [name, former, present, caption] : cases) {
    make(name, former, "");
    describe(name, "Ann");
    fs::remove(files_ / name);
    make(name, present, "Rome");
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Programs need a moment to save.
  fs::create_directory(files_ / "filed");
  for (const auto& each : cases) fs::rename(files_ / each.name, files_ / ("filed/" + each.name));
  run("");
  for (const auto& each : cases) EXPECT_EQ(captionOf("filed/" + each.name), each.caption) << each.name;
}

TEST_F(MovedFiles, ShareTheirCaptionsWithSongsThatWereFiledAndThenGotTitles) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kDuration, u"Duration", {BaseType::kReal, {}}),
            S_OK);
  const auto make = [this](const std::string& name, const std::string& sound, const std::string& title) {
    runTool({"ffmpeg", "-y", "-loglevel", "error", "-f", "lavfi", "-i", "sine=" + sound, "-metadata", "title=" + title,
             files_ / name});
  };
  const struct {
    std::string name, former, present;
    const char* caption;
  } cases[] = {{"same.mp3", "300:d=2", "300:d=2", "Ann;"},
               {"other.mp3", "300:d=2", "300:d=2.1", "(none);"},
               {"on a stick.mp3", "500:d=2", "500:d=2", "Ann;"},
               {"next.mp3", "300:d=2", "400:d=2", "(none);"}};
  fs::create_directory(files_ / "filed");
  for (const auto& [name, former, present, caption] : cases) {
    make(name, former, "");
    describe(name, "Ann");
  }
  for (const auto& [name, former, present, caption] : cases) {
    fs::remove(files_ / name);
    make("filed/" + name, present, "Rome");
  }
  // A device has made this one, and somebody has copied it with its time.
  fs::last_write_time(files_ / "filed/next.mp3", fs::file_time_type::clock::now() - std::chrono::hours(1));
  // There, times are cut off to two seconds.
  const std::string coarse = files_ / "filed/on a stick.mp3";
  fs::last_write_time(coarse, fs::last_write_time(coarse) - std::chrono::seconds(1));
  run("");
  for (const auto& each : cases) EXPECT_EQ(captionOf("filed/" + each.name), each.caption) << each.name;
}

/// Programs add signatures and remarks at the end. The next bill may have been made from the former one.
TEST_F(MovedFiles, ShareTheirCaptionsWithDocumentsThatWereFiledAndThenSigned) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto save = [](const std::string& text) {
    return "%PDF-1.4\n" + text + "\ntrailer <</ID [<12ab> <" + text + ">]>>\n%%EOF\n";
  };
  fs::create_directory(files_ / "filed");
  for (const std::string name : {"bill.pdf", "contract.pdf"}) {
    files_.write(name, save("Ann"));
    describe(name, "Ann");
  }
  for (const std::string name : {"bill.pdf", "contract.pdf"}) fs::remove(files_ / name);
  files_.write("filed/bill.pdf", save("Bob"));
  files_.write("filed/contract.pdf", save("Ann") + save("signed"));
  run("");
  EXPECT_EQ(captionOf("filed/bill.pdf"), "(none);");
  EXPECT_EQ(captionOf("filed/contract.pdf"), "Ann;");
}

/// Cameras begin anew with their numbers, and each customer has an offer.
TEST_F(MovedFiles, KeepTheirCaptionsAlsoWhereManyOthersHaveTheirNames) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto save = [&](const std::string& job, const std::string& text) {
    files_.write("new", "%PDF-1.4\n" + text + "\ntrailer <</ID [<" + job + "> <" + text + ">]>>\n%%EOF\n");
    fs::rename(files_ / "new", files_ / ("jobs/" + job + "/offer.pdf"));
  };
  for (const char* folder : {"done", "jobs", "sent"}) fs::create_directory(files_ / folder);
  take("1.jpg", {});
  const std::string photo = files_.read("1.jpg");
  fs::remove(files_ / "1.jpg");
  for (int job = 10; job < 35; ++job) {
    const std::string name = std::to_string(job);
    std::string own = photo;
    own.replace(own.find("10:00:07"), 5, "10:" + name);
    files_.write("jobs/" + name + "/IMG_1.jpg", own);
    save(name, "Dear Ann");
    if (job > 13) continue;
    describe("jobs/" + name + "/IMG_1.jpg", "photo " + CXString(name));
    describe("jobs/" + name + "/offer.pdf", "offer " + CXString(name));
  }
  run("");
  for (const std::string job : {"10", "11", "12", "13"}) {
    const std::string file = "jobs/" + job + "/IMG_1.jpg";
    runTool({"convert", files_ / file, "-modulate", "103", files_ / "new.jpg"});
    fs::rename(files_ / "new.jpg", files_ / file);
    save(job, "Dear Ann and Bob");
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Programs need a moment to save.
  for (const std::string name : {"/IMG_1.jpg", "/offer.pdf"}) {
    fs::rename(files_ / ("jobs/10" + name), files_ / ("sent" + name));
  }
  fs::rename(files_ / "jobs/11", files_ / "jobs/Bob");
  fs::rename(files_ / "jobs/12/offer.pdf", files_ / "done/offer.pdf");
  fs::rename(files_ / "jobs/13", files_ / "done/Cleo");
  for (const std::string next : {"12", "13"}) {
    files_.write("jobs/" + next + "/offer.pdf", "%PDF-1.4\nDear Dan\ntrailer <</ID [<99> <" + next + ">]>>\n%%EOF\n");
  }
  run("");
  EXPECT_EQ(captionOf("sent/IMG_1.jpg"), "photo 10;");
  EXPECT_EQ(captionOf("sent/offer.pdf"), "offer 10;");
  EXPECT_EQ(captionOf("jobs/Bob/IMG_1.jpg"), "photo 11;");
  EXPECT_EQ(captionOf("jobs/Bob/offer.pdf"), "offer 11;");
  EXPECT_EQ(captionOf("done/offer.pdf") + captionOf("jobs/12/offer.pdf"), "offer 12;(none);");
  EXPECT_EQ(captionOf("done/Cleo/offer.pdf") + captionOf("jobs/13/offer.pdf"), "offer 13;(none);");
}

/// As from a template, or of a recording in which most tracks are silent most of the time.
TEST_F(MovedFiles, KeepTheirRecordsBesideOthersThatHoldNearlyTheSame) {
  const std::string names[] = {"1", "2", "3"};
  const std::string silence(100'000, ' ');
  for (const std::string& before : {std::string(), silence}) {
    const auto write = [&](const std::string& name) {
      files_.write(name + ".wav", before.substr(0, 10'000) + (before.empty() ? "a template" : name.substr(3)) + before);
    };
    for (const std::string& name : names) {
      write("in/" + name);
      describe("in/" + name + ".wav", name);
    }
    // To another disk, where they are numbered anew.
    fs::create_directory(files_ / "out");
    for (const auto& [from, to] : {std::pair("1", "2"), {"2", "3"}, {"3", "1"}}) {
      copy(std::string("in/") + from + ".wav", std::string("out/") + to + ".wav");
    }
    fs::remove_all(files_ / "in");
    run("");
    EXPECT_EQ(captionOf("out/2.wav") + captionOf("out/3.wav") + captionOf("out/1.wav"), "1;2;3;");
    fs::remove_all(files_ / "out");
    if (before.empty()) continue;
    write("in/4");
    EXPECT_EQ(captionOf("in/4.wav"), "(none);");
  }
}

TEST_F(MovedFiles, KeepTheirRecordsWhenAProgramHasWrittenIntoThemAndKeptTheirTime) {
  files_.write("in/1.mp3", "a song by Ann");
  describe("in/1.mp3", "song");
  const auto time = fs::last_write_time(files_ / "in/1.mp3");
  files_.write("in/1.mp3", "a song by Bob");
  fs::last_write_time(files_ / "in/1.mp3", time);
  run("");
  fs::create_directory(files_ / "out");
  copy("in/1.mp3", "out/Bob.mp3");
  fs::remove_all(files_ / "in");
  EXPECT_EQ(captionOf("out/Bob.mp3"), "song;");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheyAreEditedAfterACopyOverTheirFormerBackup) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const std::string name : {"letter.txt", "backup.txt"}) {
    files_.write(name, name);
    describe(name, name);
  }
  for (const bool keepsTime : {false, true}) {
    const auto time = fs::last_write_time(files_ / "letter.txt");
    files_.write("backup.txt", files_.read("letter.txt"));
    if (keepsTime) fs::last_write_time(files_ / "backup.txt", time);
    files_.write("letter.txt", files_.read("letter.txt") + " for Ann");
    run("");
    for (const std::string name : {"letter.txt", "backup.txt"}) EXPECT_EQ(captionOf(name), name + ";") << keepsTime;
  }
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheyAreEditedOrRenamedAfterACopyThatReplacesAnother) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const std::string folder : {"edited", "renamed"}) {
    const bool isRenamed = folder == "renamed";
    const std::string letter = folder + (isRenamed ? "/drafts/letter.txt" : "/letter.txt");
    const std::string report = folder + "/report.txt";
    for (const std::string& name : {letter, report}) {
      files_.write(name, name);
      describe(name, name);
    }
    fs::copy_file(files_ / letter, files_ / "copy");
    fs::rename(files_ / "copy", files_ / report);
    const std::string present = isRenamed ? folder + "/drafts/Ann.txt" : letter;
    fs::rename(files_ / letter, files_ / present);
    if (!isRenamed) files_.write(letter, "a longer letter");
    run(folder);
    EXPECT_EQ(captionOf(report), report + ";");
    EXPECT_EQ(captionOf(present), letter + ";");
  }
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheyReplaceCopiesInAnotherFolder) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"soup.jpg", "soup.txt", "stew.txt"};
  for (const std::string folder : {"phone", "winter"}) fs::create_directory(files_ / folder);
  take("phone/soup.jpg", {});
  for (const std::string name : {"soup.txt", "stew.txt"}) files_.write("phone/" + name, name);
  for (const std::string& name : names) {
    describe("phone/" + name, name);
    copy("phone/" + name, "winter/" + name);
  }
  run("");
  for (const std::string& name : names) fs::rename(files_ / ("phone/" + name), files_ / ("winter/" + name));
  run("");
  files_.write("winter/new.txt", "new");  // Must not bring the copies' records back.
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("winter/" + name), name + ";");
}

TEST_F(MovedFiles, KeepTheirRecordsBesideNewCopiesInFoldersThatComeFirst) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("photos/1.txt", "a photo");
  describe("photos/1.txt", "Rome");
  fs::rename(files_ / "photos/1.txt", files_ / "photos/Rome.txt");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  fs::create_directory(files_ / "album");
  fs::copy_file(files_ / "photos/Rome.txt", files_ / "album/Rome.txt");
  run("");
  EXPECT_EQ(captionOf("photos/Rome.txt"), "Rome;");
  EXPECT_EQ(captionOf("album/Rome.txt"), "(none);");
}

TEST_F(MovedFiles, KeepTheirRecordsApartWhenAlbumsWithOnePhotoGetNewTimes) {
  const std::string albums[] = {"Ann/1.txt", "Bob/1.txt", "Carol/1.txt"};
  for (const std::string& photo : albums) {
    files_.write("albums/" + photo, "a photo");
    describe("albums/" + photo, photo);
  }
  fs::copy(files_ / "albums", files_ / "disk", fs::copy_options::recursive);
  fs::remove_all(files_ / "albums");
  for (const std::string album : {"disk/Carol", "disk"}) run(album);
  for (const std::string& photo : albums) EXPECT_EQ(captionOf("disk/" + photo), photo + ";");
}

TEST_F(MovedFiles, KeepTheirRecordsOnDisksWithCoarserTimes) {
  using std::chrono::nanoseconds;
  const fs::file_time_type written(std::chrono::seconds(1) + nanoseconds(308'118'246));
  const std::pair<std::string, int64_t> disks[] = {
      {"NTFS", 1'308'118'200}, {"exFAT", 1'300'000'000}, {"HFS", 1'000'000'000}, {"FAT", 0}, {"other", 1'307'000'000}};
  const std::string names[] = {"/Ann.txt", "/Bob.txt"};
  for (const auto& [disk, time] : disks) {
    const std::string home = "home " + disk;
    for (const std::string& name : names) {
      for (const std::string& folder : {home, disk}) files_.write(folder + name, "Dear" + name);
      fs::last_write_time(files_ / (home + name), written);
      fs::last_write_time(files_ / (disk + name), fs::file_time_type(nanoseconds(time)));
      describe(home + name, name);
    }
    fs::remove_all(files_ / home);
    for (const std::string& name : names) {
      EXPECT_EQ(captionOf(disk + name), name + ";") << disk;
    }
  }
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheyAreNumberedAnewOnDisksWithCoarserTimes) {
  using std::chrono::nanoseconds;
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto taken = [](int number) { return fs::file_time_type(std::chrono::hours(-1'300'000 + number)); };
  const auto nameOf = [](int number) { return "/Take " + std::to_string(number) + ".txt"; };
  const std::pair<std::string, int64_t> disks[] = {{"NTFS", 308'118'200}, {"FAT", 0}};
  for (const auto& [disk, fraction] : disks) {
    const std::string home = "home " + disk;
    for (const int number : {1, 2, 3, 4}) {
      const std::string present = disk + nameOf(number > 2 ? number - 1 : number);  // The second one was no good.
      for (const std::string& name : {home + nameOf(number), present}) {
        files_.write(name, disk + " sound " + std::to_string(number));
      }
      fs::last_write_time(files_ / (home + nameOf(number)), taken(number) + nanoseconds(308'118'246));
      fs::last_write_time(files_ / present, taken(number) + nanoseconds(fraction));
      describe(home + nameOf(number), std::to_string(number));
    }
    fs::remove_all(files_ / home);
    run(disk);
    EXPECT_EQ(captionOf(disk + nameOf(1)), "1;") << disk;
    EXPECT_EQ(captionOf(disk + nameOf(2)), "3;") << disk;
    EXPECT_EQ(captionOf(disk + nameOf(3)), "4;") << disk;
  }
}

/// Recorders write one file for each microphone.
TEST_F(MovedFiles, KeepTheirRecordsWhenTheyWereRecordedAtOnceAndGetNames) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const auto written = std::chrono::floor<std::chrono::seconds>(fs::file_time_type::clock::now());
  for (const std::string number : {"1", "2"}) {
    files_.write("Track " + number + ".txt", "sound " + number);
    fs::last_write_time(files_ / ("Track " + number + ".txt"), written - std::chrono::hours(1));
    describe("Track " + number + ".txt", number);
  }
  fs::rename(files_ / "Track 1.txt", files_ / "Voice.txt");
  fs::rename(files_ / "Track 2.txt", files_ / "Bass.txt");
  run("");
  EXPECT_EQ(captionOf("Voice.txt"), "1;");
  EXPECT_EQ(captionOf("Bass.txt"), "2;");
}

TEST_F(MovedFiles, KeepTheirRecordsBesideCopiesThatComeFirst) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  fs::create_directory(files_ / "new");
  fs::create_directory(files_ / "best");
  take("new/1.jpg", {});
  files_.write("new/letter.txt", "Dear Ann");
  for (const std::string name : {"new/1.jpg", "new/letter.txt"}) {
    describe(name, "Rome");
    catalogEarlier(name);
  }
  copy("new/1.jpg", "best/Ann.jpg");
  copy("new/letter.txt", "best/letter.txt");
  fs::rename(files_ / "new", files_ / "photos");
  EXPECT_EQ(run("").size(), 4U);
  for (const std::string name : {"photos/1.jpg", "photos/letter.txt"}) EXPECT_EQ(captionOf(name), "Rome;") << name;
  for (const std::string name : {"best/Ann.jpg", "best/letter.txt"}) EXPECT_EQ(captionOf(name), "(none);") << name;
}

/// As of a calendar that nobody has cataloged. On the new disk, all are copies.
TEST_F(MovedFiles, KeepTheirRecordsBesideCopiesThatComeFirstWhenAllGoToANewDisk) {
  using Names = std::pair<std::string, std::string>;
  const auto move = [&](const std::string& disk) {
    for (const auto& [folder, name] : {Names("/photos", "/3.txt"), Names("/summer", "/1.txt")}) {
      const std::string place = disk + folder;
      for (const std::string each : {"old/photos/1.txt", "old/photos/2.txt"}) {
        files_.write(each, place + each);
        describe(each, "Anna");
      }
      for (const std::string& inner : {std::string("/calendar"), folder})
        fs::create_directories(files_ / (place + inner));
      copy("old/photos/1.txt", place + "/calendar/1.txt");
      copy("old/photos/1.txt", place + folder + name);
      copy("old/photos/2.txt", place + folder + "/2.txt");
      fs::remove_all(files_ / "old");
      run(place);
      EXPECT_EQ(captionOf(place + folder + name), "Anna;");
      EXPECT_EQ(captionOf(place + "/calendar/1.txt"), "(none);") << "beside " << place + folder;
    }
  };
  move("disk");

  const std::string disk = files_ / "disk without birth times";
  fs::create_directory(disk);
  if (::unshare(CLONE_NEWNS) != 0 || ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
      ::mount("ramfs", disk.c_str(), "ramfs", 0, nullptr) != 0) {
    GTEST_SKIP() << "This process may not mount.";
  }
  const ScopeGuard unmounted([&] { ::umount2(disk.c_str(), MNT_DETACH); });
  move("disk without birth times");
}

TEST_F(MovedFiles, KeepTheirRecordsBesideCopiesThatComeFirstWhenTheyAreNumberedAnew) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const std::string number : {"1", "2", "3"}) {
    files_.write("letters/" + number + ".txt", "Dear number " + number);
    describe("letters/" + number + ".txt", number);
  }
  fs::rename(files_ / "letters/2.txt", files_ / "letters/1.txt");
  fs::rename(files_ / "letters/3.txt", files_ / "letters/2.txt");
  fs::create_directory(files_ / "backup");
  for (const std::string name : {"/1.txt", "/2.txt"}) copy("letters" + name, "backup" + name);
  run("");
  EXPECT_EQ(captionOf("letters/1.txt"), "2;");
  EXPECT_EQ(captionOf("letters/2.txt"), "3;");
  EXPECT_EQ(captionOf("backup/1.txt"), "(none);");
}

/// A stick between two computers brings back what was filed on one of them.
TEST_F(MovedFiles, KeepTheirRecordsWhenEqualOnesAreFiledAndACopyComesBack) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("lessons/lava.txt", "Name the volcanoes");
  copy("lessons/lava.txt", "lessons/volcano.txt");
  for (const std::string name : {"lava", "volcano"}) describe("lessons/" + name + ".txt", CXString(name));
  fs::rename(files_ / "lessons", files_ / "2026");
  fs::create_directory(files_ / "lessons");
  copy("2026/volcano.txt", "lessons/volcano.txt");
  run("");
  EXPECT_EQ(captionOf("2026/lava.txt"), "lava;");
  EXPECT_EQ(captionOf("2026/volcano.txt"), "volcano;");
  EXPECT_EQ(captionOf("lessons/volcano.txt"), "(none);");
}

/// People archive a folder, and go on with a copy of it, or of most of its files. Or they copy a backup back. So what
/// they had entered belongs to both.
TEST_F(MovedFiles, KeepTheirRecordsWhenACopyGetsTheFormerNameOfTheirFolder) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::vector<std::string> names{"/letter.txt", "/list.txt", "/plan.txt", "/May/1.jpg", "/May/2.jpg"};
  const std::vector<std::string> copied{"/letter.txt", "/list.txt", "/May/1.jpg", "/May/2.jpg"};
  for (const std::string archive : {"work 2025", "2025 work"}) {  // One comes after the copy, the other before it.
    fs::create_directories(files_ / "work/May");
    for (const std::string& name : names) {
      if (name.ends_with(".txt")) files_.write("work" + name, archive + name);
      if (name.ends_with(".jpg")) take("work" + name, {"-resize", name[5] == '1' ? "100%" : "50%"});
      describe("work" + name, CXString(archive));
    }
    run("work");
    fs::rename(files_ / "work", files_ / archive);
    fs::create_directories(files_ / "work/May");
    for (const std::string& name : copied) copy(archive + name, "work" + name);
    take("work/May/2.jpg", {"-resize", "50%", "-modulate", "103"});
    run("");
    for (const std::string& name : names) EXPECT_EQ(captionOf(archive + name), archive + ';') << name;
    for (const std::string& name : copied) EXPECT_EQ(captionOf("work" + name), archive + ';') << name;
    fs::remove_all(files_ / "work");
    run("");
  }
}

TEST_F(MovedFiles, KeepTheirRecordsUnderNewNamesWhenTheirBackupIsCatalogedFirst) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const char* folder : {"trip", "backup"}) fs::create_directory(files_ / folder);
  take("trip/1.jpg", {});
  files_.write("trip/2.txt", "Dear Ann");
  for (const std::string name : {"1.jpg", "2.txt"}) {
    describe("trip/" + name, "Ann");
    copy("trip/" + name, "backup/" + name);
    fs::rename(files_ / ("trip/" + name), files_ / ("trip/Rome " + name));
  }
  run("backup");
  run("");
  for (const std::string name : {"trip/Rome 1.jpg", "trip/Rome 2.txt"}) EXPECT_EQ(captionOf(name), "Ann;") << name;
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheirFolderGetsItsNameBackFromACopy) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("work/letter.txt", "Dear Ann");
  describe("work/letter.txt", "Ann");
  const auto records = recordsOf("work/letter.txt");
  replaceByCopy("work", "former");
  EXPECT_EQ(captionOf("work/letter.txt"), "Ann;");
  EXPECT_NE(recordsOf("work/letter.txt"), records);
  fs::remove_all(files_ / "work");
  fs::rename(files_ / "former", files_ / "work");
  run("work");
  EXPECT_EQ(recordsOf("work/letter.txt"), records);
}

/// People go on with a copy of a folder, and delete the original. The records of that one stay.
TEST_F(MovedFiles, KeepWhatWasEnteredLastWhenTheyComeToThePlacesOfTheirOriginals) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  fs::create_directories(files_ / "trip");
  fs::create_directories(files_ / "best");
  take("trip/1.jpg", {});
  files_.write("trip/letter.txt", "Dear Ann");
  const auto enter = [&](const std::string& name, const CXString& caption) {
    run(name);
    const auto tag = recordOf(name);
    queryInterface<IAssetInformation>(tag.get())->setString(kCaption, caption);
    EXPECT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kStoreOnly, true));
  };
  const std::string names[] = {"/1.jpg", "/letter.txt"};
  for (const std::string& name : names) {
    enter("trip" + name, "old");
    copy("trip" + name, "best" + name);
  }
  run("best");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  for (const std::string& name : names) enter("best" + name, "new");
  fs::remove_all(files_ / "trip");
  fs::rename(files_ / "best", files_ / "trip");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("trip" + name), "new;");

  fs::rename(files_ / "trip", files_ / "album");
  run("");
  fs::create_directories(files_ / "trip");
  for (const std::string& name : names) fs::rename(files_ / ("album" + name), files_ / ("trip/my " + name.substr(1)));
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf("trip/my " + name.substr(1)), "new;");
}

/// People copy a folder, give the best copies stars or keywords, and delete the original.
TEST_F(MovedFiles, KeepTheirCaptionsWhenMarkedCopiesComeToTheirPlaces) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const char* folder : {"trip", "best"}) fs::create_directories(files_ / folder);
  take("trip/1.jpg", {});
  take("trip/2.jpg", {"-negate"});
  tag("trip/2.jpg", "-DateTimeOriginal=2024:05:02 10:00:00");
  files_.write("trip/letter.txt", "Dear Ann");
  const std::string names[] = {"/1.jpg", "/2.jpg", "/letter.txt"};
  for (const std::string& name : names) {
    describe("trip" + name, "Rome");
    copy("trip" + name, "best" + name);
  }
  run("best");
  const auto enter = [&](const std::string& name, const GUID& field, const CXString& value) {
    const auto changed = recordOf(name);
    EXPECT_EQ(changed.as<IAssetInformation>()->setString(field, value), S_OK);
    EXPECT_TRUE(duSaveAssetTag(env_, changed, tWriteMetaMode::kStoreOnly, true));
  };
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  for (const std::string& name : names) enter("best" + name, kKeywords, u"print");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));
  enter("trip/2.jpg", kCaption, u"Rome by night");
  fs::remove_all(files_ / "trip");
  fs::rename(files_ / "best", files_ / "trip");
  run("");
  EXPECT_EQ(captionOf("trip/1.jpg") + captionOf("trip/2.jpg") + captionOf("trip/letter.txt"),
            "Rome;Rome by night;Rome;");
  for (const char* name : {"trip/1.jpg", "trip/2.jpg"}) EXPECT_EQ(text(recordOf(name), kKeywords), u"print") << name;
}

/// They had got them from the originals.
TEST_F(MovedFiles, GetNoCaptionsBackThatSomebodyHasDeletedWhenCopiesComeToTheirPlaces) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const char* folder : {"trip", "best"}) fs::create_directories(files_ / folder);
  take("trip/1.jpg", {});
  describe("trip/1.jpg", "Rome");
  copy("trip/1.jpg", "best/my 1.jpg");
  run("best");
  fs::remove(files_ / "trip/1.jpg");
  run("");
  ASSERT_EQ(captionOf("best/my 1.jpg"), "Rome;");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  const auto cleared = recordOf("best/my 1.jpg");
  EXPECT_EQ(cleared.as<IAssetInformation>()->deleteValue(kCaption), S_OK);
  EXPECT_TRUE(duSaveAssetTag(env_, cleared, tWriteMetaMode::kStoreOnly, true));
  fs::rename(files_ / "best/my 1.jpg", files_ / "trip/1.jpg");
  run("");
  EXPECT_EQ(captionOf("trip/1.jpg"), "(none);");
}

/// People copy a card again with which they have gone on. What they print or delete by its marks should stay one photo.
TEST_F(MovedFiles, KeepTheirCaptionsForThemselvesWhenTheyAreFiledAndTheCardIsCopiedAgain) {
  fs::create_directories(files_ / "album");
  fs::create_directories(files_ / "camera");
  take("camera/1.jpg", {});
  describe("camera/1.jpg", "Rome");
  fs::rename(files_ / "camera/1.jpg", files_ / "album/1.jpg");
  fs::remove(files_ / "camera");
  fs::create_directories(files_ / "camera");
  copy("album/1.jpg", "camera/1.jpg");
  run("");
  EXPECT_EQ(captionOf("album/1.jpg"), "Rome;");
  EXPECT_EQ(captionOf("camera/1.jpg"), "(none);");
}

/// The catalog shows the copy in their place before the next run, too.
TEST_F(MovedFiles, ShareWithTheBackupInTheirPlacesWhatIsEnteredThere) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const std::string name : {"work/letter.txt", "work/list.txt"}) {
    files_.write(name, name);
    describe(name, "Ann");
  }
  replaceByCopy("work", "damaged");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  const auto letter = recordOf("work/letter.txt");
  queryInterface<IAssetInformation>(letter.get())->setString(kCaption, u"Bob");
  EXPECT_TRUE(duSaveAssetTag(env_, letter, tWriteMetaMode::kStoreOnly, true));
  run("");
  EXPECT_EQ(captionOf("work/letter.txt"), "Bob;");
  EXPECT_EQ(captionOf("work/list.txt"), "Ann;");
}

TEST_F(MovedFiles, ShareTheirCaptionsWithTheBackupInTheirPlacesAlsoWhenTheirFolderIsCatalogedFirst) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string names[] = {"/1.jpg", "/2.jpg", "/letter.txt"};
  fs::create_directories(files_ / "work");
  for (const std::string& name : names) {
    if (name.ends_with(".jpg")) take("work" + name, {"-resize", name[1] == '1' ? "100%" : "50%"});
    if (name == "/letter.txt") files_.write("work/letter.txt", "Dear Ann");
    describe("work" + name, CXString(name));
  }
  replaceByCopy("work", "damaged");
  tag("work/2.jpg", "-Keywords=holiday");
  run("damaged");
  run("work");
  for (const std::string& name : names) EXPECT_EQ(captionOf("work" + name), name + ';');
}

TEST_F(MovedFiles, KeepTheirCaptionsForThemselvesWhenTheNextProjectIsCatalogedAfterTheirs) {
  for (const std::string name : {"new/letter.txt", "new/logo.txt", "new/offer.txt"}) {
    files_.write(name, name);
    describe(name, "Ann");
  }
  fs::rename(files_ / "new", files_ / "Ann");
  files_.write("new/letter.txt", "Dear Bob");
  copy("Ann/logo.txt", "new/logo.txt");
  run("Ann");
  run("new");
  EXPECT_EQ(captionOf("Ann/logo.txt"), "Ann;");
  EXPECT_EQ(captionOf("new/logo.txt"), "(none);");
}

/// Programs save what somebody has filled in as a new file.
TEST_F(MovedFiles, KeepTheirCaptionsForThemselvesWhenTheyWereMadeFromABlankForm) {
  files_.write("forms/order.txt", "Order");
  std::this_thread::sleep_for(std::chrono::milliseconds(20));  // Disks may tell whole ticks of the system's clock.
  files_.write("Ann/order.txt", "Order");
  describe("Ann/order.txt", "Ann");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  files_.write("Ann/new.txt", "Order of Ann");
  fs::rename(files_ / "Ann/new.txt", files_ / "Ann/order.txt");
  EXPECT_EQ(captionOf("forms/order.txt"), "(none);");
}

/// Somebody has asked for what has changed before. That adds no records, and leaves these with the backup.
TEST_F(MovedFiles, ShareTheirCaptionsWithTheBackupInTheirPlacesAlsoAfterAnUpdate) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  files_.write("work/letter.txt", "Dear Ann");
  describe("work/letter.txt", "Ann");
  replaceByCopy("work", "damaged");
  const auto letter = recordOf("work/letter.txt");
  CCataloger cataloger(env_, catalog(), categories());
  CInterfacePtr<IAsset> asset;
  CXString state;
  bool isUnchanged = false;
  EXPECT_TRUE(SUCCEEDED(letter->createAsset(env_->assetStoreMgr, asset.out())) &&
              cataloger.StartUpdatingAssetTags(1, false, false) &&
              cataloger.GetAssetModID(access("work/letter.txt"), &state) &&
              cataloger.UpdateAssetInCatalog(letter, asset, state, &isUnchanged));
  EXPECT_EQ(captionOf("work/letter.txt"), "Ann;");
  EXPECT_EQ(captionOf("damaged/letter.txt"), "Ann;");
}

/// Photos are often filed in an album that is younger than their records.
TEST_F(MovedFiles, LeaveTheirRecordsWithEditedPhotosWhenTheyAreFiledBesideTheAlbum) {
  fs::create_directories(files_ / "originals");
  take("1.jpg", {});
  describe("1.jpg", "Anna");
  catalogEarlier("1.jpg");
  fs::create_directories(files_ / "album");
  fs::rename(files_ / "1.jpg", files_ / "album/1.jpg");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  run("album");
  fs::rename(files_ / "album/1.jpg", files_ / "originals/1.jpg");
  take("album/1.jpg", {"-modulate", "120"});
  run("");
  EXPECT_EQ(captionOf("album/1.jpg"), "Anna;");
  EXPECT_EQ(captionOf("originals/1.jpg"), "(none);");
}

/// The former disk is still there for a while, as is what the link has led to.
TEST_F(MovedFiles, LeaveTheirRecordsWithTheCopiesOnANewDiskOrBehindALink) {
  const auto prepare = [&](const std::string& folder) {
    files_.write(folder + "/letter.txt", folder);
    describe(folder + "/letter.txt", "Anna");
    files_.write(folder + "/further.txt", "further");
  };
  fs::create_directories(files_ / "2024");
  fs::create_directories(files_ / "2025");
  fs::create_directory_symlink("2024", files_ / "latest");
  prepare("latest");
  copy("2024/letter.txt", "2025/letter.txt");
  fs::remove(files_ / "latest");
  fs::create_directory_symlink("2025", files_ / "latest");
  EXPECT_EQ(captionOf("latest/letter.txt"), "Anna;");

  const std::string disk = files_ / "disk";
  const std::string former = files_ / "former disk";
  for (const std::string& each : {disk, former}) fs::create_directory(each);
  const auto mount = [&] { return ::mount(nullptr, disk.c_str(), "tmpfs", 0, nullptr) == 0; };
  if (::unshare(CLONE_NEWNS) != 0 || ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 || !mount()) {
    GTEST_SKIP() << "This process may not mount.";
  }
  const ScopeGuard unmounted([&] {
    for (const std::string& each : {disk, former}) ::umount2(each.c_str(), MNT_DETACH);
  });
  prepare("disk");
  ASSERT_EQ(::mount(disk.c_str(), former.c_str(), nullptr, MS_MOVE, nullptr), 0);
  ASSERT_TRUE(mount());
  copy("former disk/letter.txt", "disk/letter.txt");
  EXPECT_EQ(captionOf("disk/letter.txt"), "Anna;");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenOnlyAFolderWithCopiesIsCataloged) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  fs::create_directories(files_ / "2024");
  fs::create_directories(files_ / "best");
  files_.write("new/letter.txt", "Dear Ann");
  take("new/1.jpg", {});
  take("new/edited.jpg", {"-resize", "50%"});
  describe("new/edited.jpg", "Rome");
  const std::string names[] = {"/1.jpg", "/letter.txt"};
  std::map<std::string, std::optional<std::vector<int32_t>>> records;
  for (const std::string& name : names) {
    describe("new" + name, "Rome");
    records[name] = recordsOf("new" + name);
  }
  fs::rename(files_ / "new", files_ / "2024/Rome");
  runTool({"convert", files_ / "2024/Rome/edited.jpg", "-modulate", "103", files_ / "best/edited.jpg"});
  EXPECT_EQ(captionOf("best/edited.jpg"), "Rome;");
  for (const std::string& name : names) {
    copy("2024/Rome" + name, "best" + name);
    EXPECT_EQ(captionOf("best" + name), "Rome;") << name;
    EXPECT_EQ(captionOf("2024/Rome" + name), "Rome;") << name;
    EXPECT_EQ(recordsOf("2024/Rome" + name), records[name]) << name;
  }
}

TEST_F(MovedFiles, KeepTheirRecordsWhenABackupOnAnotherDiskIsCatalogedFirst) {
  const platform::TemporaryFolder disk("backup", "/dev/shm");
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  if (!disk) GTEST_SKIP() << "There is no second disk.";
  fs::create_directory_symlink(disk.path(), files_ / "backup");
  files_.write("new/letter.txt", "Dear Ann");
  describe("new/letter.txt", "Rome");
  const auto records = recordsOf("new/letter.txt");
  fs::rename(files_ / "new", files_ / "Rome");
  copy("Rome/letter.txt", "backup/letter.txt");
  EXPECT_EQ(captionOf("backup/letter.txt"), "Rome;");
  EXPECT_EQ(captionOf("Rome/letter.txt"), "Rome;");
  EXPECT_EQ(recordsOf("Rome/letter.txt"), records);
}

TEST_F(MovedFiles, KeepTheirRecordsWhenANewVersionWasCatalogedBeforeItWasWhole) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  for (const std::string unfinished : {"A1B2C300", "letter.txt.part"}) {
    const std::string file = "of " + unfinished + ".txt";
    files_.write(file, "first");
    describe(file, "Rome");
    files_.write(unfinished, "the second");
    run("");
    fs::rename(files_ / unfinished, files_ / file);
    EXPECT_EQ(captionOf(file), "Rome;") << unfinished;
  }
  // What people have under another ending is another file.
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kDuration, u"Duration", {BaseType::kReal, {}}),
            S_OK);
  const std::map<std::string, std::string> others{
      {"other.txt", "deleted.txt"}, {"idea.md", "letter.txt"}, {"saved.jfif", "portrait.jpg"}, {"sea.mov", "boat.mp4"}};
  const auto film = [&](const std::string& name, const std::string& color) {
    runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", "color=" + color + ":s=64x48:d=0.1", files_ / name});
  };
  files_.write("deleted.txt", "first");
  files_.write("letter.txt", "the first");
  runTool({"convert", "-size", "160x120", "gradient:red-blue", files_ / "portrait.jpg"});
  film("boat.mp4", "red");
  for (const auto& [other, deleted] : others) describe(deleted, "Rome");
  files_.write("other.txt", "another one");
  files_.write("idea.md", "an idea");
  runTool({"convert", "-size", "160x120", "gradient:white-black", "jpg:" + (files_ / "saved.jfif")});
  film("sea.mov", "blue");
  run("");
  for (const auto& [other, deleted] : others) {
    fs::rename(files_ / other, files_ / deleted);
    EXPECT_EQ(captionOf(deleted), "(none);") << other;
  }
}

TEST_F(MovedFiles, KeepTheirRecordsWhenALinkLeadsToThemOnceTheyHaveExchangedTheirNames) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::string one = "Pictures/1.txt";
  const std::string two = "Pictures/2.txt";
  files_.write(one, "of Rome");
  files_.write(two, "of Paris, too");
  fs::create_directory_symlink("Pictures", files_ / "link");
  describe(one, "Rome");
  describe("link/2.txt", "Paris");
  for (const char* folder : {"link", "Pictures"}) {
    fs::rename(files_ / one, files_ / "between");
    fs::rename(files_ / two, files_ / one);
    fs::rename(files_ / "between", files_ / two);
    run(folder);
    EXPECT_EQ(captionOf(one), files_.read(one) == "of Rome" ? "Rome;" : "Paris;") << folder;
    EXPECT_EQ(captionOf(two), files_.read(two) == "of Rome" ? "Rome;" : "Paris;") << folder;
  }
}

TEST_F(MovedFiles, LeaveTheirRecordsToEditedPhotosUnderOtherNamesOnceTheyAreGone) {
  if (platform::identityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const std::vector<std::string> brighter{"-modulate", "125"};
  const std::vector<std::string> cropped{"-gravity", "center", "-crop", "70%x70%+0+0", "+repage"};
  for (const auto& [folder, edit] :
       {std::pair("brighter", brighter), {"cropped", cropped}, {"brighter, kept", brighter}, {"kept", {}}}) {
    const bool isKept = std::string_view(folder).ends_with("kept");
    const std::string former = std::string(folder) + '/' + folder + ".jpg";
    const std::string edited = std::string(folder) + "/Rome.jpg";
    fs::create_directories(files_ / (std::string(folder) + "/originals"));
    take(former, {"-roll", '+' + std::to_string(5 * former.size()) + "+0"});
    runTool({"exiftool", "-q", "-overwrite_original", "-SubSecTimeOriginal=42", files_ / former});
    describe(former, "Rome");
    std::vector<std::string> command{"convert", files_ / former, "-quality", "80"};
    command.insert(command.end(), edit.begin(), edit.end());
    command.push_back(files_ / edited);
    runTool(command);
    const std::string original = std::string(folder) + "/originals/1.jpg";
    if (isKept) fs::rename(files_ / former, files_ / original);
    fs::remove(files_ / former);
    EXPECT_EQ(captionOf(edited), isKept ? "(none);" : "Rome;") << folder;
    EXPECT_TRUE(!isKept || captionOf(original) == "Rome;") << folder;
  }
}

TEST_F(MovedFiles, LeaveRecordsToPhotosWhoseClockWasCorrectedSinceABackup) {
  take("1.jpg", {});
  describe("1.jpg", "Rome");
  copy("1.jpg", "0 backup.jpg");
  tag("1.jpg", "-AllDates+=1:07");
  run("");
  EXPECT_EQ(captionOf("1.jpg"), "Rome;");
  EXPECT_EQ(captionOf("0 backup.jpg"), "(none);");
}

TEST_F(MovedFiles, LeaveRecordsToEditedPhotosBesideWhichACopyWasKept) {
  for (const std::string copied : {"IMG_1_1.jpg", "IMG_1~2.jpg"}) {
    take("IMG_1.jpg", {});
    describe("IMG_1.jpg", "Rome");
    copy("IMG_1.jpg", copied);
    runTool({"mogrify", "-negate", files_ / "IMG_1.jpg"});
    run("");
    EXPECT_EQ(captionOf("IMG_1.jpg"), "Rome;") << copied;
    EXPECT_EQ(captionOf(copied), "(none);");
  }
}

TEST_F(MovedFiles, AreToldFromOthersOfTheirSecondByTheirPictures) {
  const std::string numbers[] = {"1", "2", "3", "4"};
  for (const std::string& number : numbers) {
    const std::string name = number + ".tif";
    take(name, {"-crop", "120x90+" + number + "+" + number, "+repage", "-compress", "none"});
    fs::last_write_time(files_ / name, fs::file_time_type(std::chrono::seconds(0)));
    describe(name, number);
  }
  for (const std::string& number : numbers)
    fs::rename(files_ / (number + ".tif"), files_ / ("Rome " + number + ".tif"));
  run("");
  for (const std::string& number : numbers) EXPECT_EQ(captionOf("Rome " + number + ".tif"), number + ";");

  fs::remove(files_ / "Rome 4.tif");
  fs::create_directory(files_ / "best");
  copy("Rome 1.tif", "best/Rome 1.tif");
  EXPECT_EQ(captionOf("best/Rome 1.tif"), "(none);") << "a copy of a photo that is still there";
}

TEST_F(MovedFiles, AreToldFromNewPagesThatLookAlike) {
  const auto scan = [this](const std::string& name, const char* seed) {
    runTool({"convert", "-seed", seed, "-size", "40x30", "xc:gray50", "-attenuate", ".15", "+noise", "Gaussian",
             "-colorspace", "gray", "-scale", "160x120", files_ / name});
  };
  scan("1.png", "1");
  describe("1.png", "Ann");
  fs::rename(files_ / "1.png", files_ / "Ann.png");
  scan("1.png", "2");
  run("");
  EXPECT_EQ(captionOf("Ann.png"), "Ann;");
  EXPECT_EQ(captionOf("1.png"), "(none);");
}

/// A new version and the next letter look alike to everybody who has not seen that the former one was missing.
TEST_F(MovedFiles, TakeNoCaptionsOfThoseThatWereMissingBefore) {
  const std::string name = "New/Scan.pdf";
  fs::create_directory(files_ / "New");
  const auto save = [&](const std::string& text) {
    files_.write("saved", text);
    fs::rename(files_ / "saved", files_ / name);
  };
  save("Dear Ann");
  describe(name, "Ann");
  save("Dear Ann, dear Ben");
  EXPECT_EQ(captionOf(name), "Ann;");

  fs::rename(files_ / name, files_ / "basket");
  run("New");
  fs::rename(files_ / "basket", files_ / name);
  run("New");
  save("Dear Ann, dear Ben, dear Carl");
  EXPECT_EQ(captionOf(name), "Ann;") << "It had come back before";

  fs::rename(files_ / "New", files_ / "open");
  fs::create_directory(files_ / "New");
  fs::last_write_time(files_ / "New", fs::file_time_type::clock::now() - std::chrono::hours(1));
  run("New");
  fs::remove(files_ / "New");
  fs::rename(files_ / "open", files_ / "New");
  save("Dear Ann, dear Ben, dear Carl, dear Dan");
  EXPECT_EQ(captionOf(name), "Ann;") << "Its drive was closed";

  putOnOtherDisk(name);
  fs::rename(files_ / name, files_ / "desktop");
  files_.write("New/List.txt", "of the laptop");
  run("New");
  fs::rename(files_ / "desktop", files_ / name);
  save("Dear Ann, dear Ben, dear Carl, dear Dan, dear Eva");
  EXPECT_EQ(captionOf(name), "Ann;") << "Another computer with the same catalog has other files there";

  files_.write("Scan.jpg", "as an asset action has made it");
  ASSERT_TRUE(addSubRecord(env_, catalog(), recordsOf(name)->at(0), run("Scan.jpg").at(0).recordID, u"Scan.jpg",
                           kVariantRelation));
  fs::copy_file(files_ / name, files_ / "backup");
  fs::remove(files_ / name);
  run("New");
  save("Dear Dora");
  EXPECT_EQ(captionOf(name), "(none);");
  fs::rename(files_ / "backup", files_ / name);
  EXPECT_EQ(captionOf(name), "Ann;");
}

/// Who cuts a film saves it beside the whole one, deletes that, and gives the new one its name.
TEST_F(MovedFiles, LeaveTheirCaptionsToNewVersionsOnceTheyAreInAWasteBasket) {
  for (const std::string basket : {".Trash-1000", "#recycle", "@Recycle", "$Recycle.Bin"}) {
    const std::string share = "of " + basket;
    const std::string name = share + "/Films/Talk.txt";
    files_.write(name, "the whole talk " + share);
    describe(name, u"Talk");
    fs::create_directories(files_ / (share + '/' + basket + "/Films"));
    fs::rename(files_ / name, files_ / (share + '/' + basket + "/Films/Talk.txt"));
    files_.write(name, "the talk " + share);
    run(share);
    EXPECT_EQ(captionOf(name), "Talk;") << basket;
  }

  // The next one of a recorder.
  const std::string name = "of #recycle/Films/REC0001.wav";
  files_.write(name, "the first rehearsal");
  describe(name, u"First");
  fs::rename(files_ / name, files_ / "of #recycle/#recycle/Films/REC0001.wav");
  files_.write(name, "the second one");
  fs::last_write_time(files_ / name, fs::file_time_type::clock::now() - std::chrono::hours(1));
  run("of #recycle");
  EXPECT_EQ(captionOf(name), "(none);");
}

TEST_F(MovedFiles, AreMissingNoMoreOnceTheyAreBackWhereRecordsAreNotUpdated) {
  files_.write("New/Plan.pdf", "first");
  describe("New/Plan.pdf", "Plan");
  CRefPtr<CAssetHandlingSets> sets;
  ASSERT_TRUE(CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
              sets->createSet(u"Add only", false, packs::record(handling_key::kAddAndUpdate, int32_t{0})) &&
              model_.session->getAppEnv("Add only", &env_));
  fs::rename(files_ / "New/Plan.pdf", files_ / "basket");
  run("New");
  fs::rename(files_ / "basket", files_ / "New/Plan.pdf");
  run("New");
  fs::rename(files_.write("saved", "second"), files_ / "New/Plan.pdf");
  EXPECT_EQ(captionOf("New/Plan.pdf"), "Plan;");
}

/// No scanner gives their names to others, or their pictures tell.
TEST_F(MovedFiles, MayComeBackChangedAfterTheyWereMissing) {
  const std::vector<std::string> names{"Offer.docx", "Form.docm", "Logo.png", "Trip.zip"};
  const auto make = [&](const std::string& version) {
    runTool({"convert", "-size", "64x48", "gradient:navy-white", "-set", "comment", version, files_ / "Logo.png"});
    files_.write("Form.docm", version);
    runTool({"zip", "-qj", files_ / "Trip.zip", files_.write("Offer.docx", version)});
  };
  make("first");
  for (const std::string& name : names) describe(name, CXString(name));
  for (const std::string& name : names) fs::remove(files_ / name);
  run("");
  make("second");
  for (const std::string& name : names) EXPECT_EQ(captionOf(name), name + ';');
}

/// Documents have any name again and again, but say when they were begun, some programs only to the minute. Filled
/// forms say when the blank one was.
TEST_F(MovedFiles, LeaveNothingToDocumentsThatWereBegunAfterTheyHadGone) {
  const std::vector<std::string> names{"letters/Letter.docx", "letters/Bill.pdf"};
  files_.write("in/[Content_Types].xml", "<Types/>");
  const auto save = [&](const std::string& begun, const std::string& text, const std::string& form) {
    files_.write(names[1], form);
    files_.write("in/docProps/core.xml", "<dcterms:created>" + begun + "</dcterms:created>" + text);
    runTool({"sh", "-c", "cd '" + files_ / "in" + "' && zip -qr '" + files_ / names[0] + "' ."});
  };
  const auto fill = [](const std::string& text) {
    return "%PDF-1.4\n" + text + "\ntrailer <</ID [<12ab> <" + text + ">]>>\n%%EOF\n";
  };
  const auto takeAway = [&] {
    for (const std::string& name : names) fs::remove(files_ / name);
    run("letters");
  };
  save("2024-05-01T10:07:00Z", "Dear Ann", fill("Ann"));
  for (const std::string& name : names) describe(name, "Ann");
  takeAway();
  save("2024-05-01T10:07:00Z", "Dear Ann, see you in May", fill("Ann") + fill("signed"));
  for (const std::string& name : names) EXPECT_EQ(captionOf(name), "Ann;") << name;
  takeAway();
  save("2024-06-02T09:00:00Z", "Dear Bob", fill("Bob"));
  for (const std::string& name : names) EXPECT_EQ(captionOf(name), "(none);") << name;
}

TEST_F(MovedFiles, KeepTheirRecordsWhenOtherScansGetTheirNames) {
  const auto scan = [this](const std::string& name, const char* colour) {
    fs::create_directories((files_ / name).substr(0, (files_ / name).rfind('/')));
    runTool({"convert", "-size", "80x60", std::string("gradient:") + colour, files_ / name});
  };
  const std::string all[] = {"edited/", "renamed/", "emptied/", "filed/", "sorted/", "kept apart/Scans/"};
  for (const std::string& folder : all) scan(folder + "new/1.png", "red-white");
  fs::copy(files_ / "edited/new", files_ / "edited/backup", fs::copy_options::recursive);
  fs::last_write_time(files_ / "edited/backup/1.png", fs::last_write_time(files_ / "edited/new/1.png"));
  for (const std::string& folder : all) describe(folder + "new/1.png", "Ann");

  if (platform::identityOnDisk(files_ / "edited/new/1.png").empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  fs::rename(files_ / "renamed/new", files_ / "renamed/Ann");
  fs::create_directory(files_ / "emptied/Ann");
  fs::rename(files_ / "emptied/new/1.png", files_ / "emptied/Ann/1.png");
  fs::create_directories(files_ / "filed/archive/2026/May");
  fs::rename(files_ / "filed/new/1.png", files_ / "filed/archive/2026/May/1.png");
  fs::rename(files_ / "sorted/new/1.png", files_ / "sorted/new/1 Ann.png");
  fs::create_directories(files_ / "kept apart/Pictures/Slides");
  fs::rename(files_ / "kept apart/Scans/new/1.png", files_ / "kept apart/Pictures/Slides/1.png");
  fs::remove(files_ / "edited/new/1.png");
  for (const std::string& folder : all) scan(folder + "new/1.png", "blue-black");
  for (const std::string name :
       {"renamed/Ann/1.png", "emptied/Ann/1.png", "filed/archive/2026/May/1.png", "sorted/new/1 Ann.png"}) {
    EXPECT_EQ(captionOf(name.substr(0, name.find('/')) + "/new/1.png"), "(none);") << name;
    EXPECT_EQ(captionOf(name), "Ann;") << name;
  }
  EXPECT_EQ(captionOf("kept apart/Scans/new/1.png"), "(none);");
  EXPECT_EQ(captionOf("kept apart/Pictures/Slides/1.png"), "Ann;");
  EXPECT_EQ(captionOf("edited/new/1.png"), "Ann;") << "beside a backup";
}

TEST_F(MovedFiles, KeepTheirRecordsOnDisksWithoutBirthTimesWhenOtherScansGetTheirNames) {
  fs::create_directory(files_ / "disk");
  const std::string disk = files_ / "disk";
  if (::unshare(CLONE_NEWNS) != 0 || ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
      ::mount("ramfs", disk.c_str(), "ramfs", 0, nullptr) != 0) {
    GTEST_SKIP() << "This process may not mount.";
  }
  const ScopeGuard unmounted([&] { ::umount2(disk.c_str(), MNT_DETACH); });
  const auto scan = [&](const std::string& name, const char* seed, const char* shades) {
    runTool({"convert", "-seed", seed, "-size", "10x8", "xc:gray50", "+noise", "Random", "-colorspace", "gray",
             "-scale", "160x128", "+level", shades, files_ / name});
  };
  constexpr const char* kPhoto = "0,100%";
  constexpr const char* kPage = "88%,100%";
  for (const auto& [folder, shades] :
       {std::pair("disk/photos/", kPhoto), {"disk/pages/", kPage}, {"disk/edited photos/", kPhoto}}) {
    const bool isEdited = std::string_view(folder).starts_with("disk/edited");
    const std::string name = std::string(folder) + "1.png";
    const std::string filed = std::string(folder) + "Ann/1.png";
    fs::create_directories(files_ / (std::string(folder) + "Ann"));
    scan(name, "1", shades);
    describe(name, "Ann");
    catalogEarlier(name);
    copy(name, filed);
    if (isEdited) {
      runTool({"mogrify", "-gravity", "center", "-crop", "80%x80%+0+0", "+repage", files_ / name});
    } else {
      scan(name, "2", shades);
    }
    run("disk");
    EXPECT_EQ(captionOf(filed), "Ann;") << folder;
    EXPECT_EQ(captionOf(name), isEdited ? "Ann;" : "(none);") << folder;
  }
}

/// A program that keeps folders alike may write files anew that somebody has moved on another computer. That computer
/// may have cataloged them, too.
TEST_F(MovedFiles, KeepTheirRecordsWhenAnotherComputerSendsFiledPagesAndTheNextOnes) {
  const auto receive = [&](const std::string& name, const char* seed) {
    fs::create_directories(platform::parentPath(files_ / name));
    runTool({"convert", "-seed", seed, "-size", "10x8", "xc:gray50", "+noise", "Random", "-colorspace", "gray",
             "-scale", "160x128", "+level", "88%,100%", "-define", "png:exclude-chunks=date,time",
             files_ / "arriving.png"});
    platform::setFileTimes(files_ / "arriving.png", platform::Timestamp{1'700'000'000 + *seed}, std::nullopt);
    fs::rename(files_ / "arriving.png", files_ / name);
  };
  for (const std::string folder : {"letters/", "cataloged letters/"}) {
    const std::string name = folder + "Scan 1.png";
    const std::string filed = folder + "Ann/Scan 1.png";
    receive(name, "1");
    if (platform::identityOnDisk(files_ / name).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
    describe(name, "Ann");
    catalogEarlier(name);
    const int32_t id = cataloging::idOf(recordOf(name));
    receive(filed, "1");
    receive(name, "2");
    const bool isCataloged = folder.starts_with("cataloged");
    for (const std::string& each : isCataloged ? std::vector{name, filed} : std::vector<std::string>()) {
      CInterfacePtr<IAssetTag> other;
      ASSERT_TRUE(SUCCEEDED(catalog()->newAssetTag(other.out())) &&
                  cataloging::setReference(other, cataloging::assetOf(env_, access(each)), nullptr) &&
                  SUCCEEDED(other->saveRecord()) &&
                  CCataloger(env_, catalog(), categories()).UpdateAssetRef(other, access(each), false));
    }
    run(folder);
    EXPECT_EQ(captionOf(name), "(none);") << folder;
    EXPECT_EQ(captionOf(filed), isCataloged ? "(none);" : "Ann;") << folder;
    EXPECT_EQ(text(record(id), kCaption), u"Ann") << folder;
  }
}

/// Another photo of the folder has been edited, so that the run compares all there before it meets the original.
TEST_F(MovedFiles, KeepTheirRecordsWhenTheyAreFiledAndLeaveCopies) {
  for (const char* folder : {"in", "later"}) fs::create_directory(files_ / folder);
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  take("in/1.jpg", {});
  take("in/2.jpg", {"-negate"});
  describe("in/1.jpg", "Ann");
  describe("in/2.jpg", "Ben");
  copy("in/1.jpg", "in/1 (copy).jpg");
  fs::rename(files_ / "in/1.jpg", files_ / "later/1.jpg");
  tag("in/2.jpg", "-Keywords=best");
  run("");
  EXPECT_EQ(captionOf("later/1.jpg") + captionOf("in/1 (copy).jpg"), "Ann;(none);");

  // Where another computer has renamed a photo, some programs put the former file into a backup.
  copy("in/2.jpg", "in/Ben.jpg");
  fs::rename(files_ / "in/2.jpg", files_ / "later/2.jpg");
  tag("in/1 (copy).jpg", "-Keywords=best");
  run("in");
  EXPECT_EQ(captionOf("in/Ben.jpg"), "Ben;");
}

/// On another disk, where nothing tells the original from a copy.
TEST_F(MovedFiles, ShareTheirCaptionsWhenTheyAreFiledElsewhereAndLeaveEditedVersions) {
  for (const char* folder : {"in", "later"}) fs::create_directory(files_ / folder);
  take("in/1.jpg", {});
  tag("in/1.jpg", "-Model=X100");
  describe("in/1.jpg", "Ann");
  runTool({"convert", files_ / "in/1.jpg", "-modulate", "125", files_ / "in/Ann.jpg"});
  copy("in/1.jpg", "later/1.jpg");
  fs::remove(files_ / "in/1.jpg");
  run("");
  EXPECT_EQ(captionOf("in/Ann.jpg") + captionOf("later/1.jpg"), "Ann;Ann;");
}

/// The backup has all that the folder had, as a renamed one would, but some still lie in their places.
TEST_F(MovedFiles, LeaveNoRecordToABackupOfTheirFolderWhenTheBestAreTaggedAndFiled) {
  for (const char* folder : {"in", "backup", "best"}) fs::create_directory(files_ / folder);
  const std::string names[] = {"/1.jpg", "/2.jpg", "/3.jpg"};
  for (const std::string& name : names) {
    take("in" + name, {"-rotate", std::to_string(90 * (name[1] - '1'))});
    tag("in" + name, "-DateTimeOriginal=2024:05:0" + name.substr(1, 1) + " 10:00:00");
  }
  describe("in/1.jpg", "Ann");
  run("in");
  tag("in/1.jpg", "-Keywords=best");
  for (const std::string& name : names) copy("in" + name, "backup" + name);
  fs::rename(files_ / "in/1.jpg", files_ / "best/1.jpg");
  run("");
  EXPECT_EQ(captionOf("best/1.jpg") + captionOf("backup/1.jpg"), "Ann;(none);");
}

/// Which looks as if another computer had moved the photo there.
TEST_F(MovedFiles, LeaveNoRecordToBackupsWhenTheyAreRenamedAndEdited) {
  for (const char* folder : {"in", "backup"}) fs::create_directory(files_ / folder);
  take("in/1.jpg", {});
  describe("in/1.jpg", "Ann");
  catalogEarlier("in/1.jpg");
  copy("in/1.jpg", "backup/1.jpg");
  fs::rename(files_ / "in/1.jpg", files_ / "in/Ann.jpg");
  tag("in/Ann.jpg", "-Keywords=best");
  take("in/1.jpg", {"-negate"});
  tag("in/1.jpg", "-DateTimeOriginal=2024:06:01 12:00:00");
  fs::last_write_time(files_ / "in/1.jpg", fs::file_time_type::clock::now() - std::chrono::hours(1));
  run("in");
  EXPECT_EQ(captionOf("in/Ann.jpg") + captionOf("in/1.jpg"), "Ann;(none);");
}

/// As scanners save a letter.
std::string scannedDocument(const std::string& jpeg, int width = 240, int height = 320, const std::string& font = "") {
  const auto stream = [](const std::string& entries, const std::string& data) {
    return "<</Length " + std::to_string(data.size()) + entries + ">>stream\n" + data + "\nendstream endobj\n";
  };
  const std::string format = "/Subtype/Image/Width " + std::to_string(width) + "/Height " + std::to_string(height) +
                             "/ColorSpace/DeviceGray/BitsPerComponent 8";
  return "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
         "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Resources<</XObject<</P 4 0 R>>" +
         (font.empty() ? font : "/Font<</F<</Type/Font/Subtype/TrueType/BaseFont/" + font + ">>>>") +
         ">>/Contents 5 0 R>>endobj\n4 0 obj" + stream(format + "/Filter/DCTDecode", jpeg) + "5 0 obj" +
         stream("", "595 0 0 842 0 0 cm /P Do") + "trailer<</Root 1 0 R>>\n%%EOF\n";
}

/// One written page alone doesn't tell whether it was cleaned. Recognized words have a font that nobody sees, while
/// others tell that people may have gone on writing. Programs that recognize them straighten crooked pages.
TEST_F(MovedFiles, KeepTheirRecordsWhenLettersAreArchivedOnAnotherDiskAndOthersGetTheirNames) {
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kFonts, u"Fonts", {BaseType::kString, {}}), S_OK);
  const auto scan = [&](const std::string& folder, const std::string& ending, const std::string& font, int letter,
                        const char* shades, bool isCrooked = false) {
    fs::create_directories(files_ / folder);
    for (const std::string name : {"/1", "/2", "/3"}) {
      const std::string page = files_ / (ending == ".pdf" ? "new.jpg" : "new.png");
      runTool({"convert", "-seed", std::to_string(letter++), "-size", "60x80", "xc:gray50", "+noise", "Random",
               "-colorspace", "gray", "-threshold", "50%", "-scale", "240x320", "+level", shades, page});
      if (isCrooked) runTool({"mogrify", "-distort", "SRT", "9", page});
      if (ending == ".pdf") files_.write("new.jpg", scannedDocument(readTestFile(page), 240, 320, font));
      fs::rename(page, files_ / (folder + name + ending));
    }
  };
  scan("recognized", ".pdf", "", 1, "82%,100%", /*isCrooked=*/true);
  for (const std::string name : {"1", "2", "3"}) describe("recognized/" + name + ".pdf", "Ann");
  scan("recognized", ".pdf", "ABCDEF+GlyphLessFont", 1, "62%,90%");
  run("recognized");
  for (const std::string name : {"1", "2", "3"}) EXPECT_EQ(captionOf("recognized/" + name + ".pdf"), "Ann;");

  const std::pair<std::string, std::string> documents[] = {
      {".png", ""}, {".pdf", ""}, {".pdf", "ABCDEF+GlyphLessFont"}, {".pdf", "Helvetica"}};
  for (const auto& [ending, font] : documents) {
    for (const std::string kind : {"filed", "cleaned"}) {
      const bool isCleaned = kind == "cleaned";
      const std::string folder = kind + font + ending;
      const std::string names[] = {"/1" + ending, "/2" + ending, "/3" + ending};
      scan(folder, ending, font, 1, "82%,100%");
      fs::create_directories(files_ / (folder + " archive"));
      for (const std::string& name : names) {
        describe(folder + name, "Ann");
        copy(folder + name, folder + " archive" + name);
      }
      scan(folder, ending, font, isCleaned ? 1 : 4, isCleaned ? "62%,90%" : "82%,100%");
      run(folder);
      for (const std::string& name : names) {
        EXPECT_EQ(captionOf(folder + name), isCleaned || font == "Helvetica" ? "Ann;" : "(none);") << folder;
      }
    }
  }
}

/// Programs draw turned pages a little beside their places.
TEST_F(MovedFiles, KeepTheirRecordsWhenScannedLettersAreTurned) {
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kFonts, u"Fonts", {BaseType::kString, {}}), S_OK);
  const std::string names[] = {"1.pdf", "2.pdf", "3.pdf"};
  const auto scan = [&](const std::string& turn) {
    for (const std::string& name : names) {
      std::minstd_rand random(name.front());
      std::string text;
      for (int word = 1; word < 400; ++word) {
        text += std::string(1 + random() % 9, static_cast<char>('a' + random() % 26)) + (word % 12 == 0 ? "\n" : " ");
      }
      runTool({"convert", "-size", "1240x1754", "xc:white", "-pointsize", "21", "-annotate", "+130+260", text,
               "-rotate", turn, files_ / "new.jpg"});
      files_.write("new.jpg", scannedDocument(readTestFile(files_ / "new.jpg"), 1240, 1754));
      fs::rename(files_ / "new.jpg", files_ / name);
    }
  };
  scan("0");
  for (const std::string& name : names) describe(name, "Ann");
  scan("180");
  run("");
  for (const std::string& name : names) EXPECT_EQ(captionOf(name), "Ann;");
}

TEST_F(MovedFiles, KeepTheirRecordsWhenTheNextFilmsGetTheirNames) {
  const auto film = [this](const std::string& colour, const std::string& time) {
    fs::create_directory(files_ / "New");
    runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", "color=" + colour + ":s=64x48:d=0.1", "-metadata",
             "creation_time=" + time, files_ / "New/1.mp4"});
  };
  film("red", "2024-05-01T10:00:00Z");
  describe("New/1.mp4", "Ann");
  if (platform::identityOnDisk(files_ / "New/1.mp4").empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  fs::rename(files_ / "New", files_ / "Seen");
  film("blue", "2024-06-01T10:00:00Z");
  run("");
  EXPECT_EQ(captionOf("New/1.mp4"), "(none);");
  EXPECT_EQ(captionOf("Seen/1.mp4"), "Ann;");
}

/// Also where the former one has gone to another disk. Trimming writes a film anew, which may begin with other
/// pictures.
TEST_F(MovedFiles, KeepTheirRecordsOffTheNextFilmThatIsCopiedThere) {
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kDuration, u"Duration", {BaseType::kReal, {}}),
            S_OK);
  const auto film = [this](const std::string& file, const std::string& seed) {
    runTool({"convert", "-seed", seed, "-size", "10x8", "xc:gray50", "+noise", "Random", "-colorspace", "gray",
             "-normalize", "-scale", "160x128", files_ / "frame.png"});
    runTool({"ffmpeg", "-loglevel", "error", "-y", "-loop", "1", "-i", files_ / "frame.png", "-t", "1", "-r", "5",
             "-metadata", "creation_time=2024-05-0" + seed + "T10:00:00Z", files_ / "new.mp4"});
    fs::remove(files_ / "frame.png");
    fs::rename(files_ / "new.mp4", files_ / file);
  };
  for (const bool isCopied : {false, true}) {
    const std::string name = isCopied ? "1.mp4" : "2.mp4";
    film(name, "1");
    describe(name, "Ann");
    film(name, "2");
    const fs::path path = files_ / name;
    if (isCopied) fs::last_write_time(path, fs::last_write_time(path) - std::chrono::hours(1));
    run("");
    EXPECT_EQ(captionOf(name), isCopied ? "(none);" : "Ann;");
  }
}

/// The disk with the archive may be cataloged later, or never.
TEST_F(MovedFiles, KeepTheirRecordsWhenScansAreArchivedOnAnotherDiskAndOthersGetTheirNames) {
  const std::string names[] = {"/1.png", "/2.png", "/3.png", "/4.png"};
  int seed = 0;
  const auto scan = [&](const std::string& folder) {
    fs::create_directories(files_ / folder);
    for (const std::string& name : names) {
      // Lighter above, like most photos.
      runTool({"convert", "-seed", std::to_string(++seed), "-size", "10x8", "xc:gray50", "+noise", "Random",
               "-colorspace", "gray", "gradient:white-gray33", "-average", "-normalize", "-scale", "160x128", "-spread",
               "10", files_ / (folder + name)});
    }
  };
  const auto archive = [&](const std::string& folder) {
    fs::create_directories(files_ / (folder + " archive"));
    for (const std::string& name : names) {
      copy(folder + name, folder + " archive" + name);
      fs::remove(files_ / (folder + name));
    }
  };
  const std::string all[] = {"later", "before", "edited"};
  for (const std::string& folder : all) {
    scan(folder);
    for (const std::string& name : names) describe(folder + name, folder + name);
  }
  archive("later");
  scan("later");
  archive("before");
  scan("before");
  run("before archive");
  const std::vector<std::string> edits[] = {
      {"-crop", "120x100+30+20", "+repage", "-negate", "-gamma", "1.5"},
      {"-bordercolor", "white", "-border", "30"},
      {"-rotate", "90", "-bordercolor", "black", "-border", "20"},
      {"-crop", "90x72+35+28", "+repage", "-gravity", "center", "-background", "white", "-extent", "160x128"}};
  for (size_t index = 0; index < std::size(edits); ++index) {
    const std::string file = files_ / ("edited" + names[index]);
    const std::string saved = files_ / "saved.png";
    std::vector<std::string> command{"convert", file};
    command.insert(command.end(), edits[index].begin(), edits[index].end());
    command.push_back(saved);
    runTool(command);
    fs::rename(saved, file);
  }
  run("edited");
  for (const std::string& name : names) {
    EXPECT_EQ(captionOf("later" + name), "(none);") << name;
    EXPECT_EQ(captionOf("before" + name), "(none);") << name;
    EXPECT_EQ(captionOf("later archive" + name), "later" + name + ";");
    EXPECT_EQ(captionOf("before archive" + name), "before" + name + ";");
    EXPECT_EQ(captionOf("edited" + name), "edited" + name + ";");
  }
}

/// Recorders note when they began. Where nobody does, the lengths of several sounds tell. People go on working on one
/// of their songs elsewhere, and copy it back.
TEST_F(MovedFiles, KeepTheirRecordsWhenSoundsAreArchivedOnAnotherDiskAndOthersGetTheirNames) {
  using Texts = std::vector<std::string>;
  int pitch = 400;  // No two sounds are the same.
  const auto record = [&](const std::string& folder, const std::string& ending, const Texts& lengths,
                          const Texts& notes) {
    fs::create_directory(files_ / folder);
    for (size_t index = 0; index < lengths.size(); ++index) {
      Texts command{"ffmpeg",
                    "-loglevel",
                    "error",
                    "-f",
                    "lavfi",
                    "-i",
                    "sine=f=" + std::to_string(++pitch) + ":r=8000:d=" + lengths[index]};
      for (const std::string& note : notes) command.insert(command.end(), {"-metadata", note});
      if (notes.size() > 1) command.insert(command.end(), {"-write_bext", "1"});
      command.push_back(files_ / ("new" + ending));
      runTool(command);
      fs::rename(command.back(), files_ / (folder + '/' + std::to_string(index) + ending));
    }
  };
  const Texts first{"origination_date=2024-05-01", "origination_time=10:00:00", "time_reference=288000000"};
  const Texts next{"origination_date=2024-05-01", "origination_time=11:12:00", "time_reference=322560000"};
  const Texts mixed{"origination_date=2024-05-01", "origination_time=10:00:00", "time_reference=0"};
  const Texts mixedAgain{"origination_date=2024-05-01", "origination_time=11:12:00", "time_reference=0"};
  const Texts memo{"creation_time=2024-05-01T10:00:00Z"};
  const Texts nextMemo{"creation_time=2024-05-01T11:12:00Z"};
  const struct {
    std::string folder, ending;
    Texts lengths, notes, laterLengths, laterNotes;
    bool isKept, isArchiveFirst = false, isCopied = false;
  } cases[] = {
      {"recorded", ".wav", {"1"}, first, {"2"}, next, false},
      {"cut", ".wav", {"2"}, first, {"1"}, first, true},
      {"exported", ".wav", {"2"}, first, {"1"}, {}, true},
      {"mixed", ".wav", {"1"}, mixed, {"2"}, mixedAgain, true},
      {"takes", ".wav", {"1", "2", "3"}, {}, {"2", "1", "4"}, {}, false},
      {"cut takes", ".wav", {"2", "3", "4"}, {}, {"1", "1", "1"}, {}, true},
      {"memos", ".m4a", {"1", "2", "3"}, memo, {"2", "1", "4"}, nextMemo, false, true},
      {"one memo", ".m4a", {"2"}, memo, {"1"}, nextMemo, false, false, true},
      {"exported elsewhere", ".m4a", {"2"}, memo, {"1.9"}, nextMemo, true, false, true},
      {"with music", ".wav", {"1"}, {}, {"2"}, {}, true},
      {"cut elsewhere", ".wav", {"2"}, {}, {"1"}, {}, true, false, true},
      {"lengthened elsewhere", ".wav", {"1"}, {}, {"2"}, {}, true, false, true},
  };
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kDuration, u"Duration", {BaseType::kReal, {}}),
            S_OK);
  for (const auto& [folder, ending, lengths, notes, laterLengths, laterNotes, isKept, isArchiveFirst, isCopied] :
       cases) {
    const std::string name = "/0" + ending;
    record(folder, ending, lengths, notes);
    describe(folder + name, "Ann");
    run(folder);
    fs::rename(files_ / folder, files_ / "former");
    fs::create_directory(files_ / (folder + " archive"));
    copy("former" + name, folder + " archive" + name);
    record(folder, ending, laterLengths, laterNotes);
    if (isCopied) {
      fs::last_write_time(files_ / (folder + name), fs::file_time_type::clock::now() - std::chrono::hours(1));
    }
    fs::remove_all(files_ / "former");
    run(isArchiveFirst ? folder + " archive" : folder);
    EXPECT_EQ(captionOf(folder + name), isKept ? "Ann;" : "(none);") << folder;
    EXPECT_EQ(captionOf(folder + " archive" + name), isKept ? "(none);" : "Ann;") << folder;
  }
}

TEST_F(MovedFiles, ShareNoCaptionsOfFilledFormsWithBlankOnes) {
  files_.write("form.pdf", "a blank form");
  fs::last_write_time(files_ / "form.pdf", fs::file_time_type::clock::now() - std::chrono::hours(24));
  copy("form.pdf", "Ann.pdf");
  describe("Ann.pdf", "Ann");
  catalogEarlier("Ann.pdf");
  files_.write("Ann.pdf", "the form that Ann has filled in");
  copy("form.pdf", "Bob.pdf");
  run("");
  EXPECT_EQ(captionOf("Ann.pdf"), "Ann;");
  EXPECT_EQ(captionOf("Bob.pdf"), "(none);");
}

/// A program that keeps the folders of two computers alike brings each as a new file.
TEST_F(MovedFiles, KeepTheirRecordsWhenTheyReplaceOthersOnAnotherComputerBeforeTheNextOnesAreWritten) {
  files_.write("menu.txt", "soup");
  describe("menu.txt", "first week");
  files_.write("next menu.txt", "fish and chips");
  describe("next menu.txt", "second week");
  copy("next menu.txt", "brought");
  fs::rename(files_ / "brought", files_ / "menu.txt");
  files_.write("brought", "the pizza of the third week");
  fs::rename(files_ / "brought", files_ / "next menu.txt");
  run("");
  EXPECT_EQ(captionOf("menu.txt"), "second week;");
  EXPECT_EQ(captionOf("next menu.txt"), "(none);");
}

}  // namespace
