// What lies in an archive or a document keeps its records when another program makes these files anew.
#include <gmock/gmock.h>

#include <filesystem>

#include "base/values/stream_access.h"
#include "interfaces/assets/zip_assets.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace cataloging;
using Files = std::vector<std::pair<std::string, std::string>>;

Files documentWith(const Files& pictures) {
  Files files{
      {"META-INF/manifest.xml",
       "<?xml version=\"1.0\"?><manifest><file-entry full-path='/' "
       "media-type='application/vnd.oasis.opendocument.text'/><file-entry full-path='content.xml'/></manifest>"},
      {"content.xml", "<?xml version=\"1.0\"?><document-content><body/></document-content>"},
      {"meta.xml", "<?xml version=\"1.0\"?><document-meta><meta/></document-meta>"}};
  files.insert(files.end(), pictures.begin(), pictures.end());
  return files;
}

class RenumberedContents : public CatalogingTest {
 protected:
  /// Packs the files and catalogs the archive.
  std::vector<Report> save(const std::string& archive, const Files& contents) {
    std::filesystem::remove(files_ / archive);
    for (const auto& [name, text] : contents) {
      files_.write("in/" + name, text);
      EXPECT_EQ(
          std::system(("cd '" + files_ / "in" + "' && zip -qX '" + files_ / archive + "' '" + name + "'").c_str()), 0);
    }
    return run(archive);
  }
  /// In a ZIP archive or a document.
  std::vector<Report> savePictures(const std::string& name, const Files& pictures) {
    return save(name, name.ends_with(".zip") ? pictures : documentWith(pictures));
  }

  /// What the record's asset holds now; empty when it has gone.
  std::string contentOf(int32_t id) const {
    const ErrorSilencer quiet;
    const auto asset = accessOf(env_, record(id));
    CInterfacePtr<IDataStream> data;
    if (!asset || FAILED(asset->OpenDataStream(StreamMode::kRead, data.out()))) return {};
    const auto bytes = streams::readAll(data);
    return bytes ? std::string(bytes->begin(), bytes->end()) : "(unreadable)";
  }
};

TEST_F(RenumberedContents, LeadTheRecordsOfAnArchiveToTheirOwnFiles) {
  const auto all = save("a.zip", {{"1.txt", "one"}, {"2.txt", "two"}, {"3.txt", "three"}, {"copy.txt", "three"}});
  ASSERT_EQ(all.size(), 5u);
  struct Case {
    const char* change;
    Files files;
    std::vector<std::string> found;
    size_t added = 0;
  };
  const Case cases[] = {
      {"the first is deleted",
       {{"1.txt", "two"}, {"2.txt", "three"}, {"copy.txt", "three"}},
       {"", "two", "three", "three"}},
      {"a new one comes to its place", {{"1.txt", "new"}, {"2.txt", "two"}}, {"", "two", "", ""}, 1},
      {"it is back", {{"1.txt", "one"}, {"2.txt", "two"}}, {"one", "two", "", ""}},
      {"it is edited", {{"1.txt", "ONE"}, {"2.txt", "two"}}, {"ONE", "two", "", ""}},
      {"another has a new folder", {{"1.txt", "ONE"}, {"b/2.txt", "two"}}, {"ONE", "two", "", ""}},
      {"and is edited there", {{"1.txt", "ONE"}, {"b/2.txt", "TWO"}}, {"ONE", "TWO", "", ""}},
  };
  for (const Case& each : cases) {
    const auto reports = save("a.zip", each.files);
    EXPECT_EQ(std::ranges::count(reports, kAssetAdded, &Report::method), each.added) << each.change;
    for (size_t index = 0; index < each.found.size(); ++index) {
      EXPECT_EQ(contentOf(all[index + 1].recordID), each.found[index]) << each.change << ", record " << index + 1;
    }
  }
}

/// As those that people copy to a folder of the best.
TEST_F(RenumberedContents, StayWithTheirCopyOfAFile) {
  const auto all = save("a.zip", {{"all/1.txt", "one"}, {"all/2.txt", "two"}, {"best/1.txt", "one"}});
  ASSERT_EQ(all.size(), 4u);
  const auto placeOf = [&](size_t index) {
    const auto member = accessOf(env_, record(all[index].recordID)).as<IZipAssetAccess>();
    CXString path;
    if (member) member->GetMemberPath(&path);
    return path.toUtf8();
  };
  const std::pair<Files, std::vector<std::string>> cases[] = {
      {{{"Top/1.txt", "one"}, {"all/1.txt", "one"}, {"all/2.txt", "two"}}, {"all/1.txt", "all/2.txt", "Top/1.txt"}},
      {{{"Top/1.txt", "one"}, {"b/1.txt", "one"}, {"b/2.txt", "two"}}, {"b/1.txt", "b/2.txt", "Top/1.txt"}},
      {{{"b/1.txt", "one"}, {"b/2.txt", "two"}}, {"b/1.txt", "b/2.txt", ""}},
  };
  for (const auto& [files, places] : cases) {
    const auto reports = save("a.zip", files);
    EXPECT_EQ(std::ranges::count(reports, kAssetAdded, &Report::method), 0);
    EXPECT_THAT((std::vector{placeOf(1), placeOf(2), placeOf(3)}), testing::ElementsAreArray(places));
  }
}

TEST_F(RenumberedContents, StayWithPhotosThatAreExportedAgain) {
  const auto photo = [&](int second, const std::string& artist) {
    const auto bytes = makePicture(quadrantArguments(40 + 8 * second, 48), "jpg");
    const std::string file = files_.write("photo.jpg", std::string(bytes.begin(), bytes.end()));
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:0" + std::to_string(second),
             "-Artist=" + artist, file});
    return files_.read("photo.jpg");
  };
  const auto all = save("a.zip", {{"1.jpg", photo(1, "")}, {"2.jpg", photo(2, "")}, {"3.jpg", photo(3, "")}});
  ASSERT_EQ(all.size(), 4u);
  const std::string first = photo(1, "Ann");
  const std::string third = photo(3, "Ann");
  const auto reports = save("a.zip", {{"1.jpg", first}, {"2.jpg", third}});
  EXPECT_EQ(std::ranges::count(reports, kAssetAdded, &Report::method), 0);
  EXPECT_TRUE(contentOf(all[1].recordID) == first);
  EXPECT_EQ(contentOf(all[2].recordID), "") << "left out this time";
  EXPECT_TRUE(contentOf(all[3].recordID) == third);
}

TEST_F(RenumberedContents, KnowWhatHasComeToThemSince) {
  const std::string one = "Pictures/1.png";
  const std::string two = "Pictures/2.png";
  for (const std::string name : {"a.zip", "a.odt"}) {
    const auto put = [&](const Files& pictures) { return savePictures(name, pictures); };
    const auto first = put({{one, "red"}});
    ASSERT_EQ(first.size(), 2u);
    const int32_t red = first[1].recordID;
    put({{one, "red"}, {two, "blue"}});
    put({{one, "blue"}});
    EXPECT_EQ(contentOf(red), "") << name << ": the record of a picture that was deleted";
    put({{one, "red"}, {two, "blue"}});
    put({{one, "pink"}, {two, "blue"}});
    EXPECT_EQ(contentOf(red), "pink") << name << ": it has come back, and was edited";
    put({{one, "pink"}, {two, "pink"}});
    put({{one, "rose"}, {two, "pink"}});
    EXPECT_EQ(contentOf(red), "rose") << name << ": a copy of it stays as it was";
  }
}

TEST_F(RenumberedContents, GiveNoRecordToAnotherPhotoOfItsName) {
  const auto photo = [&](int width, const std::string& taken, const std::string& artist) {
    const auto bytes = makePicture(quadrantArguments(width, 48), "jpg");
    const std::string file = files_.write("photo.jpg", std::string(bytes.begin(), bytes.end()));
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=" + taken, "-Artist=" + artist, file});
    return files_.read("photo.jpg");
  };
  const std::string rome = photo(64, "2024:05:01 10:00:07", "");
  const std::string corrected = photo(64, "2024:05:01 10:07:03", "Ann");
  const std::string edited = photo(32, "2024:05:01 12:07:03", "Ann");
  const std::string paris = photo(80, "2025:07:14 11:30:00", "");
  for (const std::string name : {"a.zip", "a.odt"}) {
    const auto put = [&](const std::string& data) { return savePictures(name, {{"Pictures/1.jpg", data}}); };
    const auto first = put(rome);
    ASSERT_EQ(first.size(), 2u) << name;
    for (const std::string& data : {corrected, edited}) {
      put(data);
      EXPECT_TRUE(contentOf(first[1].recordID) == data) << name;
    }
    EXPECT_EQ(put(paris).back().method, kAssetAdded) << name;
    EXPECT_EQ(contentOf(first[1].recordID), "") << name;
    put(edited);
    EXPECT_TRUE(contentOf(first[1].recordID) == edited) << name << ": it is back";
  }
}

TEST_F(RenumberedContents, GiveNoRecordToAnotherScanOfItsName) {
  const auto scan = [](const std::string& arguments) {
    const auto bytes = makePicture(arguments, "png");
    return std::string(bytes.begin(), bytes.end());
  };
  const std::string rose = scan("rose: -resize 160x120!");
  const std::string darker = scan("rose: -resize 160x120! -modulate 80");
  const std::string logo = scan("logo: -resize 160x120!");
  for (const std::string name : {"a.zip", "a.odt"}) {
    const auto put = [&](const std::string& data) { return savePictures(name, {{"Pictures/1.png", data}}); };
    const auto first = put(rose);
    ASSERT_EQ(first.size(), 2u) << name;
    put(darker);
    EXPECT_TRUE(contentOf(first[1].recordID) == darker) << name;
    EXPECT_EQ(put(logo).back().method, kAssetAdded) << name;
    EXPECT_EQ(contentOf(first[1].recordID), "") << name;
  }
}

/// One written page alone doesn't tell whether it was cleaned.
TEST_F(RenumberedContents, GiveNoRecordsToThePagesOfTheNextArchive) {
  const auto scan = [](int letter, const std::string& shades) {
    Files pages;
    for (const std::string name : {"Pictures/1.png", "Pictures/2.png", "Pictures/3.png"}) {
      const auto bytes = makePicture("-seed " + std::to_string(letter++) +
                                         " -size 60x80 xc:gray50 +noise Random -colorspace gray -threshold 50%"
                                         " -scale 240x320 +level " +
                                         shades,
                                     "png");
      pages.emplace_back(name, std::string(bytes.begin(), bytes.end()));
    }
    for (const std::string name : {"Filed/1.png", "Filed/2.png", "Filed/3.png", "Filed/4.png"}) {
      pages.emplace_back(name, name);  // Says nothing of the others.
    }
    return pages;
  };
  const Files cleaned = scan(1, "62%,90%");
  const Files next = scan(4, "82%,100%");
  for (const std::string name : {"a.zip", "a.odt"}) {
    const auto first = savePictures(name, scan(1, "82%,100%"));
    ASSERT_GE(first.size(), 4u) << name;
    savePictures(name, cleaned);
    const std::string former = files_.read(name);
    for (size_t page = 0; page < 3; ++page) {
      EXPECT_TRUE(contentOf(first[page + 1].recordID) == cleaned[page].second) << name;
    }
    const auto reports = savePictures(name, next);
    EXPECT_EQ(std::ranges::count(reports, kAssetAdded, &Report::method), 3) << name;
    for (size_t page = 0; page < 3; ++page) EXPECT_TRUE(contentOf(first[page + 1].recordID).empty()) << name;
    files_.write(name, former);
    run(name);
    for (const Report& report : reports) {
      EXPECT_TRUE(report.method != kAssetAdded || contentOf(report.recordID).empty()) << name << " is back";
    }
    for (size_t page = 0; page < 3; ++page) {
      EXPECT_TRUE(contentOf(first[page + 1].recordID) == cleaned[page].second) << name << " is back";
    }
  }
}

/// Programs that trim photos may enlarge them to their former size again.
TEST_F(RenumberedContents, StayWithPicturesThatAreAllEdited) {
  const auto save = [this](const std::string& kind, const std::string& change) {
    Files pictures;
    for (const std::string number : {"1", "2", "3"}) {
      const auto bytes = makePicture("-seed " + number + " -size 240x160 " + kind + change, "png");
      pictures.emplace_back(number + ".png", std::string(bytes.begin(), bytes.end()));
    }
    return std::pair(savePictures("a.zip", pictures), pictures);
  };
  const std::string photo = "plasma:fractal -colorspace gray -normalize";
  const std::pair<std::string, std::string> cases[] = {
      {photo, " -gravity center -crop 200x134+0+0 +repage -resize 240x160!"},
      {photo, " -flop"},
      {"xc:wheat", " -level 0,70%"},  // The backs of old photos.
  };
  for (const auto& [kind, change] : cases) {
    const auto first = save(kind, "").first;
    ASSERT_EQ(first.size(), 4u) << kind;
    const auto edited = save(kind, change).second;
    for (size_t index = 0; index < 3; ++index) {
      EXPECT_TRUE(contentOf(first[index + 1].recordID) == edited[index].second) << kind << change;
    }
  }
}

TEST_F(RenumberedContents, StayWithAnEditedPhotoAmongOthersThatAreReplaced) {
  const auto photo = [](const std::string& seed, const std::string& change) {
    const auto bytes = makePicture(
        "-seed " + seed + " -size 30x20 xc:gray50 +noise Random -colorspace gray -scale 240x160" + change, "png");
    return std::string(bytes.begin(), bytes.end());
  };
  const std::string darker = photo("4", " -modulate 80");
  const auto first = savePictures(
      "a.zip",
      {{"1.png", photo("1", "")}, {"2.png", photo("2", "")}, {"3.png", photo("3", "")}, {"4.png", photo("4", "")}});
  ASSERT_EQ(first.size(), 5u);
  savePictures("a.zip",
               {{"1.png", photo("5", "")}, {"2.png", photo("6", "")}, {"3.png", photo("7", "")}, {"4.png", darker}});
  for (size_t index = 1; index < 4; ++index) EXPECT_EQ(contentOf(first[index].recordID), "");
  EXPECT_TRUE(contentOf(first[4].recordID) == darker);
}

TEST_F(RenumberedContents, KeepRecordsWithTheirOwnArchiveInAnother) {
  const auto archiveOf = [&](const std::string& text) {
    std::filesystem::remove(files_ / "day.zip");
    files_.write("in/p.txt", text);
    runTool({"zip", "-qjX", files_ / "day.zip", files_ / "in/p.txt"});
    return files_.read("day.zip");
  };
  const std::string monday = archiveOf("Monday");
  const std::string tuesday = archiveOf("Tuesday");
  const auto first = save("days.zip", {{"1.zip", monday}});
  ASSERT_EQ(first.size(), 3u);
  const auto second = save("days.zip", {{"1.zip", monday}, {"2.zip", tuesday}});
  ASSERT_EQ(second.size(), 5u);
  save("days.zip", {{"1.zip", tuesday}});
  EXPECT_EQ(contentOf(first[2].recordID), "");
  EXPECT_EQ(contentOf(second[4].recordID), "Tuesday");
  save("days.zip", {{"1.zip", archiveOf("Friday")}});
  EXPECT_EQ(contentOf(first[2].recordID), "");
}

/// As the document itself does.
TEST_F(RenumberedContents, LeaveTheirCaptionsToTheCopiesOfTheirDocument) {
  const Files pictures{{"Pictures/1.png", "red"}, {"Pictures/2.png", "blue"}};
  const auto captionsIn = [&](const std::vector<Report>& reports) {
    std::vector<std::string> captions;
    for (const Report& each : reports) {
      const CXString caption = text(record(each.recordID), record_field_uid::kCaption);
      if (caption != u"(none)") captions.push_back(caption.toUtf8());
    }
    return captions;
  };
  const auto enter = [&](const std::vector<Report>& reports, const CXString& caption) {
    const auto picture = record(reports.back().recordID);
    const auto values = picture.as<IAssetInformation>();
    EXPECT_EQ(caption.isEmpty() ? values->deleteValue(record_field_uid::kCaption)
                                : values->setString(record_field_uid::kCaption, caption),
              S_OK);
    EXPECT_EQ(picture->saveRecord(), S_OK);
  };
  enter(savePictures("a.odt", pictures), u"Ann");
  std::filesystem::copy_file(files_ / "a.odt", files_ / "copy.odt");
  const auto copied = run("copy.odt");
  EXPECT_THAT(captionsIn(copied), testing::IsEmpty()) << "the original is still there";
  std::filesystem::remove(files_ / "a.odt");
  run("copy.odt");
  EXPECT_THAT(captionsIn(copied), testing::ElementsAre("Ann"));
  enter(copied, {});
  run("copy.odt");
  EXPECT_THAT(captionsIn(copied), testing::IsEmpty()) << "Somebody has deleted it.";

  enter(copied, u"Bob");
  runTool({"zip", "-qj", files_ / "packed.zip", files_ / "copy.odt"});
  std::filesystem::remove(files_ / "copy.odt");
  const auto packed = run("packed.zip");
  EXPECT_THAT(captionsIn(packed), testing::ElementsAre("Bob"));
}

}  // namespace
