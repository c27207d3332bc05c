// Records whose files the user has led them to, after these were edited, moved and cataloged anew.
#include <chrono>
#include <filesystem>

#include "model/fields/field_def.h"
#include "model/fields/plug_in_fields.h"
#include "operations/selection/relocated_files.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/central_folder.h"
#include "tests/support/test_pictures.h"

namespace {

namespace fs = std::filesystem;
using namespace record_field_uid;

class LocatedFiles : public CatalogingTest {
 protected:
  void photograph(const std::string& name, const std::string& second) const {
    fs::create_directories(fs::path(files_ / name).parent_path());
    runTool({"convert", "-size", "160x120", "-seed", second, "plasma:fractal", files_ / name});
    write(name, "-DateTimeOriginal=2024:05:01 10:00:" + second);
  }
  void write(const std::string& name, const std::string& value) const {
    runTool({"exiftool", "-q", "-m", "-overwrite_original", value, files_ / name});
  }
  std::vector<int32_t> recordsOf(const std::string& name) {
    return CCataloger::recordsOfAsset(env_, catalog(), categories(), access(name)).value();
  }
  /// Answers the record's number.
  int32_t enter(const std::string& name, const GUID& field, const CXString& value) {
    run(name);
    const int32_t id = recordsOf(name).at(0);
    const auto tag = record(id);
    queryInterface<IAssetInformation>(tag.get())->setString(field, value);
    EXPECT_EQ(tag->saveRecord(), S_OK);
    return id;
  }
  /// Answers whether the record has come to a file. Without one that the user has `shown`, the others tell.
  bool locate(int32_t id, const std::string& shown = {}) {
    const SelectedRecord missing{
        .session = model_.session, .env = env_, .catalog = catalog(), .categories = categories(), .tag = record(id)};
    const auto file = shown.empty() ? relocated_.find(missing) : access(shown);
    if (!file) return false;
    relocated_.add(missing, file);
    return CCataloger(env_, catalog(), categories()).leadToFile(missing.tag, file, mayJoin_);
  }
  std::string valuesOf(const std::string& name, const GUID& field) {
    std::string all;
    for (const int32_t id : recordsOf(name)) all += text(record(id), field).toUtf8() + ';';
    return all;
  }

  std::function<bool(int32_t)> mayJoin_ = [](int32_t) { return true; };

 private:
  RelocatedFiles relocated_;
};

TEST_F(LocatedFiles, LeadToTheOthersOfTheirFolderAndTakeOverTheirNewRecords) {
  std::vector<int32_t> ids;
  for (const std::string number : {"1", "2", "3", "4"}) {
    photograph("Rome/" + number + ".jpg", "1" + number);
    ids.push_back(enter("Rome/" + number + ".jpg", kCaption, "Rome " + number));
  }
  fs::copy(files_ / "Rome", files_ / "Italy");  // A run follows a renamed folder by itself.
  fs::remove_all(files_ / "Rome");
  photograph("Italy/4.jpg", "44");
  for (const char* name : {"Italy/1.jpg", "Italy/2.jpg", "Italy/3.jpg"}) {
    runTool({"mogrify", "-modulate", "110", files_ / name});
    write(name, "-IPTC:Keywords=holiday");
  }
  run("Italy");
  enter("Italy/2.jpg", kKeywords, u"holiday\rsun");
  enter("Italy/3.jpg", kCaption, "Forum");

  EXPECT_TRUE(locate(ids[0], "Italy/1.jpg"));
  EXPECT_TRUE(locate(ids[1]));
  EXPECT_TRUE(locate(ids[2]));
  EXPECT_FALSE(locate(ids[3])) << "a photo of another moment";
  EXPECT_EQ(valuesOf("Italy/1.jpg", kCaption), "Rome 1;");
  EXPECT_EQ(valuesOf("Italy/1.jpg", kKeywords), "holiday;");
  EXPECT_EQ(categoryNames(record(ids[0])), categoryNames(record(ids[1])));
  EXPECT_EQ(valuesOf("Italy/2.jpg", kCaption), "Rome 2;");
  EXPECT_EQ(valuesOf("Italy/2.jpg", kKeywords), "holiday\rsun;");
  EXPECT_EQ(valuesOf("Italy/3.jpg", kCaption), "Rome 3;Forum;") << "Nobody but the user can choose.";
  EXPECT_EQ(valuesOf("Italy/4.jpg", kCaption), "(none);");
}

TEST_F(LocatedFiles, KeepTheirDescribedRecordsWhenTheUserHasChosenAnotherOne) {
  int32_t friends = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Friends", &friends, true), S_OK);
  photograph("1.jpg", "11");
  photograph("next of a burst.jpg", "11");
  write("next of a burst.jpg", "-Artist=Ann");
  enter("next of a burst.jpg", kCaption, "Paris");
  photograph("2.jpg", "12");
  run("2.jpg");
  const auto sorted = record(recordsOf("2.jpg").at(0));
  queryInterface<IAssetTagCategories>(sorted.get())->addCategory(friends);
  ASSERT_EQ(sorted->saveRecord(), S_OK);
  const int32_t missing = enter("1.jpg", kKeywords, "Rome");
  fs::remove(files_ / "1.jpg");
  for (const char* chosen : {"next of a burst.jpg", "2.jpg"}) {
    EXPECT_TRUE(locate(missing, chosen));
    EXPECT_EQ(recordsOf(chosen).size(), 2U) << chosen;
  }
}

/// Uncompressed ones have the same size, and the next ones get the same names.
TEST_F(LocatedFiles, AreNotOtherScansOfTheirSize) {
  const auto scan = [&](const std::string& name, const std::string& seed) {
    fs::create_directories(fs::path(files_ / name).parent_path());
    runTool({"convert", "-size", "160x120", "-seed", seed, "plasma:fractal", files_ / name});
  };
  std::vector<int32_t> ids;
  for (const std::string number : {"1", "2", "3"}) {
    scan("scans/" + number + ".bmp", number);
    ids.push_back(enter("scans/" + number + ".bmp", kCaption, "Letter " + number));
  }
  photograph("scans/4.jpg", "14");
  ids.push_back(enter("scans/4.jpg", kCaption, "Rome"));
  scan("filed/2.bmp", "22");
  for (const std::string name : {"1.bmp", "2.bmp", "3.bmp"}) {
    if (name != "2.bmp") fs::copy_file(files_ / ("scans/" + name), files_ / ("filed/" + name));
    fs::last_write_time(files_ / ("filed/" + name), fs::file_time_type(std::chrono::hours(1)));
  }
  fs::rename(files_ / "scans/4.jpg", files_ / "filed/4.jpg");
  write("filed/4.jpg", "-DateTimeOriginal=2024:05:01 11:30:14");
  fs::remove_all(files_ / "scans");
  EXPECT_TRUE(locate(ids[0], "filed/1.bmp"));
  EXPECT_FALSE(locate(ids[1]));
  EXPECT_TRUE(locate(ids[2]));
  EXPECT_TRUE(locate(ids[3])) << "Only its clock was corrected.";
}

/// A scanner has given the name again, and then both scans have gone with their folder.
TEST_F(LocatedFiles, AreNotThoseOfScansThatHadTheirPlaceBefore) {
  const auto scan = [&](const std::string& seed) {
    runTool({"convert", "-seed", seed, "-size", "10x8", "xc:gray50", "+noise", "Random", "-colorspace", "gray",
             "-normalize", "-scale", "160x128", files_ / "in/1.png"});
  };
  fs::create_directory(files_ / "in");
  scan("1");
  const int32_t former = enter("in/1.png", kCaption, "Letter");
  fs::remove(files_ / "in/1.png");
  scan("2");
  const int32_t present = enter("in/1.png", kKeywords, "Bill");
  fs::rename(files_ / "in", files_ / "out");
  runTool({"mogrify", "-modulate", "110", files_ / "out/1.png"});
  ASSERT_NE(former, present);
  EXPECT_TRUE(locate(present, "out/1.png"));
  EXPECT_FALSE(locate(former));
}

/// A camera has given the name again, and then both photos have gone with their folder.
TEST_F(LocatedFiles, AreNotThoseOfRecordsThatHadTheirPlaceBefore) {
  photograph("card/1.jpg", "11");
  const int32_t former = enter("card/1.jpg", kCaption, "Rome");
  fs::remove(files_ / "card/1.jpg");
  photograph("card/1.jpg", "22");
  const int32_t present = enter("card/1.jpg", kCaption, "Paris");
  ASSERT_NE(former, present);
  fs::rename(files_ / "card", files_ / "disk");
  write("disk/1.jpg", "-IPTC:Keywords=holiday");
  EXPECT_TRUE(locate(present, "disk/1.jpg"));
  EXPECT_FALSE(locate(former));
}

/// Somebody has put the best photos of a burst into a new folder, where each has got another one's name.
TEST_F(LocatedFiles, AreNotThoseOfTheirMomentWhereNamesHaveChanged) {
  std::vector<int32_t> ids;
  for (const std::string number : {"1", "2"}) {
    photograph("Rome/" + number + ".jpg", "11");
    ids.push_back(enter("Rome/" + number + ".jpg", number == "1" ? kCaption : kKeywords, "Rome " + number));
  }
  fs::create_directory(files_ / "best");
  fs::rename(files_ / "Rome/1.jpg", files_ / "best/2.jpg");
  write("best/2.jpg", "-IPTC:Keywords=holiday");
  fs::remove_all(files_ / "Rome");
  EXPECT_TRUE(locate(ids[0], "best/2.jpg"));
  EXPECT_FALSE(locate(ids[1]));
}

TEST_F(LocatedFiles, KeepBothRecordsWhenTheirFolderIsRenamed) {
  photograph("Rome/1.jpg", "11");
  const int32_t id = enter("Rome/1.jpg", kCaption, "Rome");
  runTool({"sleep", "1"});                                   // So that the disk tells when the copy was made.
  runTool({"cp", "-r", files_ / "Rome", files_ / "Italy"});  // As many programs do, without its time.
  enter("Italy/1.jpg", kCaption, "Forum");
  fs::remove_all(files_ / "Rome");
  EXPECT_TRUE(locate(id, "Italy/1.jpg"));
  fs::rename(files_ / "Italy", files_ / "Holidays");
  run("Holidays");
  EXPECT_EQ(valuesOf("Holidays/1.jpg", kCaption), "Rome;Forum;");
}

/// Each of the two keeps the photo, and what was entered there, whatever comes next.
TEST_F(LocatedFiles, KeepTheirNewRecordsUnlessTheUserAgrees) {
  const std::string names[] = {"1.jpg", "2.jpg"};
  std::vector<int32_t> former;
  for (const std::string& name : names) {
    photograph("Rome/" + name, "1" + name.substr(0, 1));
    former.push_back(enter("Rome/" + name, kCaption, "Rome"));
  }
  runTool({"sleep", "1"});  // So that the disk tells when the copies were made.
  runTool({"cp", "-a", files_ / "Rome", files_ / "Italy"});
  for (const std::string& name : names) enter("Italy/" + name, kKeywords, "sun");
  fs::remove_all(files_ / "Rome");

  int asked = 0;
  mayJoin_ = [&asked](int32_t) {
    ++asked;
    return false;
  };
  EXPECT_TRUE(locate(former[0], "Italy/1.jpg"));
  EXPECT_EQ(asked, 1);
  mayJoin_ = nullptr;  // There is nobody to ask.
  EXPECT_TRUE(locate(former[1]));

  const auto expectBoth = [&](const std::string& folder) {
    for (const std::string& name : names) {
      EXPECT_EQ(valuesOf(folder + name, kCaption), "Rome;(none);") << folder << name;
      EXPECT_EQ(valuesOf(folder + name, kKeywords), "(none);sun;") << folder << name;
    }
  };
  run("Italy");
  expectBoth("Italy/");
  fs::rename(files_ / "Italy", files_ / "Holidays");
  run("Holidays");
  expectBoth("Holidays/");
  fs::create_directory(files_ / "best");
  for (const std::string& name : names) fs::rename(files_ / ("Holidays/" + name), files_ / ("best/" + name));
  run("best");
  expectBoth("best/");
  for (const std::string& name : names) write("best/" + name, "-Artist=Ann");
  run("best");
  expectBoth("best/");
}

/// Such as the words that it has read in a scan.
TEST_F(LocatedFiles, KeepWhatAProgramHasEnteredInTheRecordThatGoes) {
  ASSERT_TRUE(addPlugInFields(catalog()));
  CFieldDef order;
  ASSERT_TRUE(order.initialize(env_, catalog(), LayoutKind::kRecords, GUID::generate(), true, false) && order.Save());
  photograph("Rome/1.jpg", "11");
  const int32_t former = enter("Rome/1.jpg", kCaption, "Rome");
  fs::copy(files_ / "Rome", files_ / "Italy");
  run("Italy");
  enter("Italy/1.jpg", order.uid(), "paid");
  enter("Italy/1.jpg", kDocumentText, "FORVM");
  fs::remove_all(files_ / "Rome");
  EXPECT_TRUE(locate(former, "Italy/1.jpg"));
  EXPECT_EQ(valuesOf("Italy/1.jpg", order.uid()), "paid;");
  EXPECT_EQ(valuesOf("Italy/1.jpg", kDocumentText), "FORVM;");
}

/// The photos of a journey are often cataloged at home before their records come from the laptop's catalog.
TEST_F(LocatedFiles, JoinARecordFromAnotherCatalogWithTheOneThatWasThereBefore) {
  photograph("home/1.jpg", "11");
  runTool({"cp", "-a", files_ / "home", files_ / "laptop"});
  enter("home/1.jpg", kKeywords, "sun");
  const int32_t brought = enter("laptop/1.jpg", kCaption, "Rome");
  const auto tag = record(brought);
  ASSERT_EQ(queryInterface<IAssetInformation>(tag.get())->setDate(kRecordCreated, 1700000000), S_OK);
  ASSERT_EQ(tag->saveRecord(), S_OK);
  fs::remove_all(files_ / "laptop");
  EXPECT_TRUE(locate(brought, "home/1.jpg"));
  EXPECT_EQ(valuesOf("home/1.jpg", kCaption), "Rome;");
  EXPECT_EQ(valuesOf("home/1.jpg", kKeywords), "sun;");
}

/// An older program has read no captions.
TEST_F(LocatedFiles, HaveTheTextsOfTheirFilesAlsoInRecordsOfOlderCatalogs) {
  photograph("archive/1.jpg", "11");
  write("archive/1.jpg", "-IPTC:Caption-Abstract=Rome");
  CInterfacePtr<IAssetTag> old;
  ASSERT_EQ(catalog()->newAssetTag(old.out()), S_OK);
  const auto values = queryInterface<IAssetInformation>(old.get());
  values->setString(kDescription, "Box 7");
  values->setLong(kDataSize, static_cast<int32_t>(fs::file_size(files_ / "archive/1.jpg")));
  ASSERT_EQ(old->setAsset(cataloging::assetOf(env_, access("archive/1.jpg"))), S_OK);
  ASSERT_EQ(old->saveRecord(), S_OK);
  runTool({"cp", "-a", files_ / "archive", files_ / "photos"});
  fs::remove_all(files_ / "archive");
  run("photos");
  EXPECT_TRUE(locate(cataloging::idOf(old), "photos/1.jpg"));
  EXPECT_EQ(valuesOf("photos/1.jpg", kDescription), "Box 7;");
  EXPECT_EQ(valuesOf("photos/1.jpg", kCaption), "Rome;");
}

/// The card may come again with new photos.
TEST_F(LocatedFiles, AreNotCopiedAgainIntoTheCentralFolderOnceTheirRecordsAreJoined) {
  photograph("card/1.jpg", "11");
  runTool({"cp", "-a", files_ / "card", files_ / "laptop"});
  const int32_t brought = enter("laptop/1.jpg", kCaption, "Rome");
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  run("card");
  fs::remove_all(files_ / "laptop");
  EXPECT_TRUE(locate(brought, "central/1.jpg"));
  EXPECT_EQ(valuesOf("central/1.jpg", kCaption), "Rome;");
  EXPECT_EQ(run("card").at(0).method, kAssetIgnored);
}

/// A synced folder has another path on each of two computers, and the catalog in it goes from one to the other.
TEST_F(LocatedFiles, JoinTheFormerRecordThatTheOtherComputerHasLeftThere) {
  const std::string names[] = {"1.jpg", "2.jpg", "3.jpg"};
  for (const std::string& name : names) {
    photograph("eva/" + name, "1" + name.substr(0, 1));
    enter("eva/" + name, kCaption, "Rome");
  }
  const int32_t former = recordsOf("eva/1.jpg").at(0);
  runTool({"cp", "-a", files_ / "eva", files_ / "tom"});
  const int32_t ids[] = {enter("tom/1.jpg", kKeywords, "sun"), enter("tom/2.jpg", kCaption, "Forum"),
                         enter("tom/3.jpg", kKeywords, "sun")};
  fs::remove_all(files_ / "tom");

  EXPECT_TRUE(locate(ids[0], "eva/1.jpg"));
  EXPECT_EQ(recordsOf("eva/1.jpg"), std::vector{former});
  EXPECT_EQ(valuesOf("eva/1.jpg", kCaption), "Rome;");
  EXPECT_EQ(valuesOf("eva/1.jpg", kKeywords), "sun;");
  EXPECT_TRUE(locate(ids[1], "eva/2.jpg"));
  EXPECT_EQ(valuesOf("eva/2.jpg", kCaption), "Rome;Forum;") << "Nobody but the user can choose.";
  mayJoin_ = [](int32_t) { return false; };
  EXPECT_TRUE(locate(ids[2], "eva/3.jpg"));
  EXPECT_EQ(recordsOf("eva/3.jpg").size(), 2U);
}

TEST_F(LocatedFiles, DontJoinTheRecordOfAScanThatWasReplacedThere) {
  const auto scan = [&](const std::string& seed) {
    runTool({"convert", "-size", "160x120", "-seed", seed, "plasma:fractal", files_ / "1.png"});
  };
  scan("1");
  enter("1.png", kCaption, "Letter");
  scan("2");
  fs::copy_file(files_ / "1.png", files_ / "copy.png");
  run("copy.png");
  const int32_t present = recordsOf("copy.png").at(0);
  fs::remove(files_ / "copy.png");
  EXPECT_TRUE(locate(present, "1.png"));
  EXPECT_EQ(text(record(present), kCaption), "(none)");
}

/// The question may stay open for long.
TEST_F(LocatedFiles, TakeOverWhatAColleagueEntersDuringTheQuestion) {
  photograph("Rome/1.jpg", "11");
  const int32_t id = enter("Rome/1.jpg", kCaption, "Rome");
  runTool({"cp", "-a", files_ / "Rome", files_ / "Italy"});
  run("Italy");
  fs::remove_all(files_ / "Rome");
  mayJoin_ = [&](int32_t) {
    enter("Italy/1.jpg", kKeywords, "sun");
    return true;
  };
  EXPECT_TRUE(locate(id, "Italy/1.jpg"));
  EXPECT_EQ(valuesOf("Italy/1.jpg", kCaption), "Rome;");
  EXPECT_EQ(valuesOf("Italy/1.jpg", kKeywords), "sun;");
}

TEST_F(LocatedFiles, HaveTheKeywordsOfBothRecordsOnce) {
  photograph("Rome/1.jpg", "11");
  const int32_t id = enter("Rome/1.jpg", kKeywords, u"Rome\rsun");
  fs::remove_all(files_ / "Rome");
  photograph("Italy/1.jpg", "11");
  runTool({"mogrify", "-modulate", "110", files_ / "Italy/1.jpg"});
  enter("Italy/1.jpg", kKeywords, "sun");
  EXPECT_TRUE(locate(id, "Italy/1.jpg"));
  EXPECT_EQ(valuesOf("Italy/1.jpg", kKeywords), "Rome\rsun;");
}

TEST_F(LocatedFiles, HaveOneRecordAlsoWhereNewOnesAreFilledFromATemplate) {
  fillCaptions("to do");
  photograph("Rome/1.jpg", "11");
  photograph("Rome/2.jpg", "12");
  const int32_t described = enter("Rome/1.jpg", kCaption, "Forum");
  run("Rome/2.jpg");
  const int32_t untouched = recordsOf("Rome/2.jpg").at(0);
  fs::rename(files_ / "Rome", files_ / "Italy");
  for (const char* photo : {"Italy/1.jpg", "Italy/2.jpg"}) runTool({"mogrify", "-modulate", "110", files_ / photo});
  run("Italy/1.jpg");
  enter("Italy/2.jpg", kCaption, "Tiber");
  ASSERT_TRUE(model_.session->getDefaultAppEnvByICatalog(catalog(), &env_));
  EXPECT_TRUE(locate(described, "Italy/1.jpg"));
  EXPECT_TRUE(locate(untouched, "Italy/2.jpg"));
  EXPECT_EQ(valuesOf("Italy/1.jpg", kCaption), "Forum;");
  EXPECT_EQ(valuesOf("Italy/2.jpg", kCaption), "Tiber;");
}

}  // namespace
