// What a record has from its file goes with the file's own text, and what people have entered stays.
#include <gmock/gmock.h>

#include <filesystem>

#include "base/values/value_objects.h"
#include "cataloging/run/asset_notes.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "model/fields/field_def.h"
#include "platform/system/file_on_disk.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using testing::AllOf;
using testing::Contains;
using testing::IsSupersetOf;
using testing::Not;

class AssetNotes : public CatalogingTest {
 protected:
  void write(const char* color) const {
    const auto picture = makePicture("-size 8x8 xc:" + std::string(color), "jpg");
    files_.write("a.jpg", std::string(picture.begin(), picture.end()));
  }
  void describe(std::vector<std::string> tags) const {
    tags.insert(tags.begin(), {"exiftool", "-q", "-overwrite_original"});
    tags.push_back(files_ / "a.jpg");
    runTool(tags);
  }
  void enter(int32_t id, const GUID& field, const CXString& value) const {
    const auto tag = record(id);
    EXPECT_EQ(tag.as<IAssetInformation>()->setString(field, value), S_OK);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  }
  void linkCategoriesToKeywords() const {
    CFieldDef field;
    ASSERT_TRUE(field.initialize(env_, catalog(), LayoutKind::kRecords, kCategories) &&
                field.AddLink(0, CLSID_XmpPacketReader, kKeywords) && field.AddLink(0, CLSID_IptcReader, kKeywords) &&
                field.Save());
  }
  CXString now(int32_t id, const GUID& field) const { return text(record(id), field); }
  /// The caption and the keywords, once another program has written that into the photo.
  CXString textsAfter(int32_t id, const std::vector<std::string>& tags) {
    describe(tags);
    run("a.jpg");
    return now(id, kCaption) + u"; " + now(id, kKeywords);
  }
};

TEST_F(AssetNotes, WhatTheFileHasNoMoreGoes) {
  write("red");
  describe({"-XMP-dc:Description=Boats", "-IPTC:CopyrightNotice=(c) 2019", "-XMP-dc:Subject=Port"});
  const int32_t id = run("a.jpg").at(0).recordID;
  ASSERT_EQ(now(id, kCaption), u"Boats");
  ASSERT_EQ(now(id, kCopyrightNotice), u"(c) 2019");
  enter(id, kKeywords, u"Our port");

  describe({"-XMP-dc:Description="});
  run("a.jpg");
  EXPECT_EQ(now(id, kCaption), u"(none)");
  EXPECT_EQ(now(id, kCopyrightNotice), u"(c) 2019");

  describe({"-all="});
  run("a.jpg");
  EXPECT_EQ(now(id, kCopyrightNotice), u"(none)");
  EXPECT_EQ(now(id, kKeywords), u"Our port");
}

/// As that of many cameras, which their owners delete.
TEST_F(AssetNotes, AThumbnailThatSomebodyHasChosenStaysUntilItIsDeleted) {
  write("red");
  const int32_t id = run("a.jpg").at(0).recordID;
  const auto brightness = [&] { return std::stoi(now(id, kThumbnailMean).toUtf8()); };
  const int32_t own = brightness();
  const auto choose = [&](IPixmap* picture) {
    const auto tag = record(id);
    const auto values = tag.as<IAssetInformation>();
    EXPECT_EQ(picture ? values->setPixmap(kThumbnail, picture) : values->deleteValue(kThumbnail), S_OK);
    EXPECT_TRUE(cataloging::AssetNotes::noteThumbnail(tag, picture != nullptr));
    EXPECT_EQ(tag->saveRecord(), S_OK);
  };
  CInterfacePtr<IPixmap> black;
  componentsFactory()->newPixmap(black.out());
  ASSERT_EQ(black.as<IPixmapOperations>()->setFormat(24, 8, 8), S_OK);
  choose(black);
  for (const char* caption : {"Boats", "Ships"}) {
    describe({"-XMP-dc:Description=" + std::string(caption)});
    run("a.jpg");
    EXPECT_EQ(now(id, kCaption), CXString(caption));
    EXPECT_LT(brightness(), own / 2) << caption;
  }
  choose(nullptr);
  describe({"-XMP-dc:Description=Port"});
  run("a.jpg");
  EXPECT_EQ(brightness(), own);
}

TEST_F(AssetNotes, ATextThatSomebodyHasDeletedStaysAwayUntilTheFileHasAnother) {
  write("red");
  describe({"-XMP-dc:Description=DIGITAL CAMERA"});
  const int32_t id = run("a.jpg").at(0).recordID;
  ASSERT_EQ(now(id, kCaption), u"DIGITAL CAMERA");
  enter(id, kCaption, u"");
  ASSERT_TRUE(CCataloger(env_, catalog(), categories()).UpdateAssetRef(record(id), access("a.jpg"), false, {}));
  for (const char* label : {"Red", "Blue"}) {
    describe({"-XMP:Label=" + std::string(label)});
    EXPECT_EQ(run("a.jpg").at(0).method, kAssetUpdated);
    EXPECT_EQ(now(id, kCaption), u"(none)");
  }
  describe({"-XMP-dc:Description=Boats"});
  run("a.jpg");
  EXPECT_EQ(now(id, kCaption), u"Boats");
}

/// Programs then remove the place of the texts, too, as one does that makes files smaller.
TEST_F(AssetNotes, WhatATemplateHasGivenStaysUntilTheFileHasAnotherText) {
  write("red");
  describe({"-XMP-dc:Description=DIGITAL CAMERA"});
  fillCaptions("Trip");
  const int32_t id = run("a.jpg").at(0).recordID;
  describe({"-XMP:Label=Red"});
  run("a.jpg");
  EXPECT_EQ(now(id, kCaption), u"Trip");
  describe({"-XMP-dc:Description=Boats"});
  run("a.jpg");
  EXPECT_EQ(now(id, kCaption), u"Boats");
}

TEST_F(AssetNotes, AllTextsGoThatSomebodyHasDeletedInAScan) {
  write("red");
  describe({"-Software=Scanner", "-XMP-dc:Description=Boats", "-XMP-dc:Subject=Port"});
  const int32_t id = run("a.jpg").at(0).recordID;
  describe({"-XMP-dc:all="});
  run("a.jpg");
  EXPECT_EQ(now(id, kCaption), u"(none)");
  EXPECT_EQ(now(id, kKeywords), u"(none)");
}

TEST_F(AssetNotes, TextsStayWhenAProgramSavesAPictureWithoutAny) {
  linkCategoriesToKeywords();
  const std::string moment = "-DateTimeOriginal=2024:05:01 10:00:07";
  const std::string scanner = "-Software=Scanner";
  struct Case {
    std::string before;
    std::string after;
    const char* color = "darkred";
  };
  // Programs that only make a file smaller leave the picture as it is.
  for (const auto& [before, after, color] :
       {Case{moment, moment}, Case{moment, ""}, Case{scanner, ""}, Case{scanner, "", "red"}}) {
    SCOPED_TRACE(before + after + color);
    write("red");
    describe({before, "-XMP-dc:Description=Boats", "-XMP-dc:Subject=Port"});
    const int32_t id = run("a.jpg").at(0).recordID;
    write(color);
    if (!after.empty()) describe({after});
    run("a.jpg");
    describe({"-XMP-dc:Subject=Ann"});
    run("a.jpg");
    EXPECT_EQ(now(id, kCaption), u"Boats");
    EXPECT_EQ(now(id, kKeywords), u"Ann\rPort");
    EXPECT_THAT(categoryNames(record(id)), IsSupersetOf({u"Ann", u"Port"}));
    describe({"-XMP-dc:Description=Ships"});
    run("a.jpg");
    EXPECT_EQ(now(id, kCaption), u"Ships");
    describe({"-XMP-dc:Description="});
    run("a.jpg");
    EXPECT_EQ(now(id, kCaption), u"(none)") << "Somebody has deleted it.";
  }
}

/// As many programs save, and as all do on disks that don't tell which file it is.
TEST_F(AssetNotes, TextsStayWhenAProgramMakesANewFileOfAScanButNotAtTheNextOne) {
  const auto save = [&](const std::vector<std::string>& picture) {
    std::vector<std::string> command{"convert"};
    command.insert(command.end(), picture.begin(), picture.end());
    command.push_back(files_ / "new.jpg");
    runTool(command);
    std::filesystem::rename(files_ / "new.jpg", files_ / "a.jpg");
  };
  const auto captionNow = [&] { return now(run("a.jpg").at(0).recordID, kCaption); };
  // As old prints on the black lid of a scanner.
  const auto scan = [&](const std::string& seed) {
    save({"-size", "200x140", "-seed", seed, "plasma:fractal", "-bordercolor", "white", "-border", "8", "-bordercolor",
          "black", "-border", "16"});
  };
  scan("7");
  for (const auto& [option, value] : {std::pair("-modulate", "115"), {"-rotate", "180"}}) {
    SCOPED_TRACE(option);
    describe({"-XMP-dc:Description=Boats", "-XMP-dc:Subject=Port"});
    EXPECT_EQ(captionNow(), u"Boats");
    save({files_ / "a.jpg", "-strip", option, value});
    EXPECT_EQ(captionNow(), u"Boats");
    describe({"-XMP-dc:Description=Ships"});
    EXPECT_EQ(captionNow(), u"Ships");
  }
  scan("8");
  EXPECT_EQ(captionNow(), u"(none)");
}

/// It begins as before, and so does its thumbnail.
TEST_F(AssetNotes, TextsStayWhenAProgramShortensAFilm) {
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kDuration, u"Duration", {BaseType::kReal, {}}),
            S_OK);
  const std::string film = files_ / "a.mp4";
  runTool({"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "testsrc=s=64x48:d=2", "-c:v", "mpeg4", "-metadata",
           "creation_time=2024-05-01T10:00:07Z", film});
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=Boats", film});
  const int32_t id = run("a.mp4").at(0).recordID;
  ASSERT_EQ(now(id, kCaption), u"Boats");
  runTool({"ffmpeg", "-v", "error", "-i", film, "-map_metadata", "0", "-c", "copy", "-t", "1", files_ / "new.mp4"});
  std::filesystem::rename(files_ / "new.mp4", film);
  run("a.mp4");
  EXPECT_EQ(now(id, kCaption), u"Boats");
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=Ships", film});
  run("a.mp4");
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=", film});
  run("a.mp4");
  EXPECT_EQ(now(id, kCaption), u"(none)") << "Somebody has deleted it.";
}

TEST_F(AssetNotes, ATextCountsThatAProgramHasCorrectedWithoutChangingTheTimeOrSizeOfTheFile) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  write("red");
  describe({"-XMP-dc:Description=Boats", "-XMP-dc:Subject=2023"});
  const auto wholeSecond = std::chrono::floor<std::chrono::seconds>(std::filesystem::last_write_time(files_ / "a.jpg"));
  std::filesystem::last_write_time(files_ / "a.jpg", wholeSecond - std::chrono::hours(1));
  const int32_t id = run("a.jpg").at(0).recordID;
  enter(id, kKeywords, u"2023\rOur port");
  describe({"-P", "-XMP-dc:Description=Ships", "-XMP-dc:Subject=2024"});
  EXPECT_EQ(run("a.jpg").at(0).method, kAssetUpdated);
  EXPECT_EQ(now(id, kCaption), u"Ships");
  EXPECT_EQ(now(id, kKeywords), u"2024\rOur port");

  // As out of a backup.
  runTool({"cp", "-p", files_ / "a.jpg", files_ / "b.jpg"});
  std::filesystem::rename(files_ / "b.jpg", files_ / "a.jpg");
  EXPECT_EQ(run("a.jpg").at(0).method, kAssetIgnored);
}

/// Each of them is a value of its own.
TEST_F(AssetNotes, KeywordsOfOtherProgramsJoinThoseThatPeopleHaveEntered) {
  write("red");
  describe({"-XMP-dc:Subject=Sky", "-XMP-dc:Subject=Sea"});
  const int32_t id = run("a.jpg").at(0).recordID;
  const auto after = [&](const std::string& tag) {
    describe({tag});
    run("a.jpg");
    return now(id, kKeywords);
  };
  enter(id, kKeywords, u"Sky\rSea\rOur port");
  EXPECT_EQ(after("-XMP-dc:Subject+=Ann"), u"Sky\rSea\rAnn\rOur port");
  EXPECT_EQ(after("-XMP-dc:Subject-=Sea"), u"Sky\rAnn\rOur port");
  enter(id, kKeywords, u"Ann\rOur port");
  EXPECT_EQ(after("-XMP-dc:Subject+=Bob"), u"Ann\rBob\rOur port") << "Somebody has taken the sky out.";
  enter(id, kKeywords, u"");
  EXPECT_EQ(after("-XMP-dc:Subject+=Tim"), u"Tim");
  EXPECT_EQ(after("-XMP-dc:Subject-=Tim"), u"(none)");
  EXPECT_EQ(after("-XMP-dc:Subject="), u"(none)");
  enter(id, kKeywords, u"Our port");
  EXPECT_EQ(after("-XMP-dc:Subject=Ann"), u"Ann\rOur port");
  enter(id, kKeywords, u"Our port\rAnn");
  EXPECT_EQ(after("-XMP:Label=Red"), u"Our port\rAnn") << "in their order";
  EXPECT_EQ(after("-XMP-dc:Subject="), u"Our port") << "the last ones, too";
  EXPECT_EQ(after("-XMP-dc:Subject=Tim"), u"Tim\rOur port");
}

/// Many programs keep the texts of a photo in XMP and in IPTC, and some change only one of these.
TEST_F(AssetNotes, TheNewTextCountsWhereAProgramHasChangedOneOfTwoPlaces) {
  write("red");
  describe(
      {"-XMP-dc:Description=Boats", "-XMP-dc:Subject=Port", "-IPTC:Caption-Abstract=Boats", "-IPTC:Keywords=Port"});
  const int32_t id = run("a.jpg").at(0).recordID;
  EXPECT_EQ(textsAfter(id, {"-IPTC:Caption-Abstract=Ships", "-IPTC:Keywords+=Sea"}), u"Ships; Port\rSea");
  EXPECT_EQ(textsAfter(id, {"-XMP:City=Kiel"}), u"Ships; Port\rSea");
  EXPECT_EQ(textsAfter(id, {"-XMP-dc:Description=Kiel", "-XMP-dc:Subject-=Port", "-XMP-dc:Subject+=Wind"}),
            u"Kiel; Wind\rSea");
  EXPECT_EQ(textsAfter(id, {"-IPTC:Caption-Abstract=Ulm", "-IPTC:Keywords-=Sea"}), u"Ulm; Wind");
  // Some programs put all keywords into one.
  for (const std::string last : {"Ice", "Fog"}) {
    const CXString expected("Ulm; Port; " + last);
    EXPECT_EQ(textsAfter(id, {"-XMP-dc:Subject=Port; " + last, "-IPTC:Keywords=Port", "-IPTC:Keywords=" + last}),
              expected);
  }
  EXPECT_EQ(textsAfter(id, {"-XMP-dc:Subject="}), u"Ulm; Port\rFog");
  EXPECT_EQ(textsAfter(id, {"-CodedCharacterSet=UTF8", "-XMP-dc:Subject=Möwe", "-IPTC:Keywords=Mo\u0308we"}),
            u"Ulm; Möwe");

  // Whoever makes the XMP may not know the former keywords, or take over some and drop the others.
  for (const auto& [subject, expected] :
       {std::pair("-XMP-dc:Subject=Wind", u"(none); Wind\rPort\rSea"), {"-XMP-dc:Subject=Port", u"(none); Port"}}) {
    EXPECT_EQ(textsAfter(id, {"-all=", "-IPTC:Keywords=Port", "-IPTC:Keywords=Sea"}), u"(none); Port\rSea");
    EXPECT_EQ(textsAfter(id, {subject}), expected);
    EXPECT_EQ(textsAfter(id, {"-XMP:City=Kiel"}), expected);
  }
}

TEST_F(AssetNotes, TheNewTextCountsAlsoAtAPlaceThatWasEmptyBefore) {
  const std::string xmp = "-XMP-dc:Description=";
  const std::string iptc = "-IPTC:Caption-Abstract=";
  for (const auto& [first, second] : {std::pair(xmp, iptc), {iptc, xmp}}) {
    SCOPED_TRACE(first);
    write("red");
    describe({"-XMP:City=Kiel", "-IPTC:City=Kiel", first + "Boats"});
    const int32_t id = run("a.jpg").at(0).recordID;
    for (const auto& [place, caption] : {std::pair(second, "Ships"), {first, "Ulm"}, {second, "Port"}}) {
      EXPECT_EQ(textsAfter(id, {place + caption}), CXString(caption) + u"; (none)");
    }
    EXPECT_EQ(textsAfter(id, {second}), u"(none); (none)") << "No old text comes back.";
  }
}

/// Programs that know only XMP leave the old texts in IPTC.
TEST_F(AssetNotes, DeletingTheNewestTextsBringsNoOldOnesBack) {
  linkCategoriesToKeywords();
  write("red");
  describe({"-XMP:Label=Red", "-XMP-dc:Description=Boats", "-XMP-dc:Subject=Port", "-XMP-dc:Subject=Sea",
            "-IPTC:Caption-Abstract=Boats", "-IPTC:Keywords=Port", "-IPTC:Keywords=Sea"});
  const int32_t id = run("a.jpg").at(0).recordID;
  EXPECT_EQ(textsAfter(id, {"-XMP-dc:Description=Ships", "-XMP-dc:Subject=Wind"}), u"Ships; Wind");
  EXPECT_THAT(categoryNames(record(id)), AllOf(Contains(u"Wind"), Not(Contains(u"Port")), Not(Contains(u"Sea"))));
  EXPECT_EQ(textsAfter(id, {"-XMP-dc:Description=", "-XMP-dc:Subject="}), u"(none); (none)");
  enter(id, kKeywords, u"Our port");
  EXPECT_EQ(textsAfter(id, {"-XMP:Label=Blue"}), u"(none); Our port");
  EXPECT_EQ(textsAfter(id, {"-IPTC:Caption-Abstract=Kiel", "-IPTC:Keywords+=Ice"}), u"Kiel; Ice\rOur port");
  EXPECT_THAT(categoryNames(record(id)), AllOf(Contains(u"Ice"), Not(Contains(u"Port")), Not(Contains(u"Sea"))));
}

/// Photoshop notes in its files whether IPTC was changed later than XMP, which says nothing about each of the texts.
TEST_F(AssetNotes, NoOldTextComesBackFromAPlaceWhereAProgramHasChangedAnotherOne) {
  write("red");
  describe(
      {"-XMP-dc:Description=Boats", "-XMP-dc:Subject=Port", "-IPTC:Caption-Abstract=Boats", "-IPTC:Keywords=Port"});
  describe({"-Photoshop:IPTCDigest=new"});
  for (const auto& [tags, expected] : std::vector<std::pair<std::vector<std::string>, CXString>>{
           {{"-XMP-dc:Description=Ships", "-XMP-dc:Subject=Sea"}, u"Ships; Sea"},
           {{"-IPTC:Keywords+=Wind"}, u"Ships; Wind\rSea"},
           {{"-XMP-dc:Description=Kiel"}, u"Kiel; Wind\rSea"}}) {
    describe(tags);
    const int32_t id = run("a.jpg").at(0).recordID;
    EXPECT_EQ(now(id, kCaption) + u"; " + now(id, kKeywords), expected);
  }
}

/// As when a program has saved it without texts, and it comes back out of a backup. Catalogs of the first versions say
/// as little about the two places.
TEST_F(AssetNotes, NoOldTextComesBackWhereTheRecordDoesNotTellWhatWasInThePhoto) {
  const std::string moment = "-DateTimeOriginal=2024:05:01 10:00:07";
  write("red");
  describe({moment, "-XMP-dc:Description=Ships", "-IPTC:Caption-Abstract=Boats"});
  const std::string whole = files_.read("a.jpg");
  const int32_t id = run("a.jpg").at(0).recordID;
  write("darkred");
  EXPECT_EQ(textsAfter(id, {moment}), u"Ships; (none)");
  files_.write("a.jpg", whole);
  EXPECT_EQ(textsAfter(id, {"-XMP:Label=Red"}), u"Ships; (none)");
}

TEST_F(AssetNotes, CategoriesGoWithTheirKeywordsUnlessTheyWereThereBefore) {
  linkCategoriesToKeywords();
  write("red");
  const int32_t id = run("a.jpg").at(0).recordID;
  int32_t sky = 0;
  const auto tag = record(id);
  ASSERT_EQ(categories()->createCategoryPath("Sky", &sky, false), S_OK);
  ASSERT_EQ(tag.as<IAssetTagCategories>()->addCategory(sky), S_OK);
  ASSERT_EQ(tag->saveRecord(), S_OK);

  describe({"-XMP-dc:Subject=Sky", "-XMP-dc:Subject=Sea"});
  for (int time = 0; time < 2; ++time) {
    run("a.jpg");
    EXPECT_THAT(categoryNames(record(id)), IsSupersetOf({u"Sky", u"Sea"}));
    describe({"-XMP-dc:Description=" + std::to_string(time)});
  }
  describe({"-XMP-dc:Subject="});
  run("a.jpg");
  EXPECT_THAT(categoryNames(record(id)), Contains(u"Sky"));
  EXPECT_THAT(categoryNames(record(id)), Not(Contains(u"Sea")));
}

TEST_F(AssetNotes, ACategoryThatSomebodyHasTakenTheRecordFromComesBackOnlyWithANewKeyword) {
  linkCategoriesToKeywords();
  write("red");
  describe({"-XMP-dc:Subject=Sky", "-XMP-dc:Subject=Sea"});
  const int32_t id = run("a.jpg").at(0).recordID;
  leaveCategory(id, u"Sea");
  ASSERT_TRUE(CCataloger(env_, catalog(), categories()).UpdateAssetRef(record(id), access("a.jpg"), false, {}));
  for (const char* label : {"Red", "Blue"}) {
    describe({"-XMP:Label=" + std::string(label)});
    EXPECT_EQ(run("a.jpg").at(0).method, kAssetUpdated);
    EXPECT_THAT(categoryNames(record(id)), AllOf(Contains(u"Sky"), Not(Contains(u"Sea"))));
  }
  describe({"-XMP-dc:Subject=Sky"});
  run("a.jpg");
  describe({"-XMP-dc:Subject=Sky", "-XMP-dc:Subject=Sea"});
  run("a.jpg");
  EXPECT_THAT(categoryNames(record(id)), IsSupersetOf({u"Sky", u"Sea"}));
}

TEST_F(AssetNotes, KeywordsOfANewVersionDontGoToTheFormerOne) {
  linkCategoriesToKeywords();
  write("red");
  std::filesystem::create_directory(files_ / "kept");
  const int32_t id = run("a.jpg").at(0).recordID;
  enter(id, kCaption, u"Boats");
  enter(id, kKeywords, u"Our port");
  runTool({"cp", "-p", files_ / "a.jpg", files_ / "kept/a.jpg"});
  write("blue");
  describe({"-XMP-dc:Subject=Sea"});
  run("");
  const auto ids = CCataloger::recordsOfAsset(env_, catalog(), categories(), access("kept/a.jpg"));
  ASSERT_TRUE(ids && ids->size() == 1);
  EXPECT_EQ(now(ids->front(), kCaption), u"Boats");
  EXPECT_EQ(now(ids->front(), kKeywords), u"Our port");
  EXPECT_THAT(categoryNames(record(ids->front())), Not(Contains(u"Sea")));
}

/// A keyword may be a path, or hold a colon of its own.
TEST_F(AssetNotes, CategoriesOfKeywordsWithColonsStayOverUpdates) {
  linkCategoriesToKeywords();
  int32_t elsewhere = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Fauna:Gull", &elsewhere, false), S_OK);
  for (const bool areUnique : {true, false}) {
    SCOPED_TRACE(areUnique);
    CInterfacePtr<ICatalogProperties> properties;
    ASSERT_EQ(catalog()->getPropertiesObject(properties.out()), S_OK);
    ASSERT_EQ(properties->setKeepCategoryNamesUnique(areUnique), S_OK);
    write("red");
    describe({"-XMP-dc:Subject=Birds:Gull", "-XMP-dc:Subject=12::30"});
    const int32_t id = run("a.jpg").at(0).recordID;
    const auto before = categoryNames(record(id));
    EXPECT_THAT(before, IsSupersetOf({u"Gull", u"12:30"}));
    for (const char* label : {"Red", "Blue"}) {
      describe({"-XMP:Label=" + std::string(label)});
      EXPECT_EQ(run("a.jpg").at(0).method, kAssetUpdated);
      EXPECT_EQ(categoryNames(record(id)), before);
    }
  }
}

TEST_F(AssetNotes, WhatNobodyCouldReadStays) {
  linkCategoriesToKeywords();
  write("red");
  describe({"-XMP-dc:Description=Boats", "-XMP-dc:Subject=Sea"});
  const int32_t id = run("a.jpg").at(0).recordID;
  const std::string whole = files_.read("a.jpg");

  // Whose updates are switched off, may differ from its file.
  CFieldDef keywords;
  ASSERT_TRUE(keywords.initialize(env_, catalog(), LayoutKind::kRecords, kKeywords) &&
              keywords.SetWhenUpdating(false) && keywords.Save());
  std::string damaged = whole;
  const size_t end = damaged.find("</rdf:RDF>");
  ASSERT_NE(end, damaged.npos);
  damaged.replace(end, 10, "<<<<<<<<<<");
  files_.write("a.jpg", damaged);
  run("a.jpg");
  EXPECT_EQ(now(id, kCaption), u"Boats");
  EXPECT_THAT(categoryNames(record(id)), Contains(u"Sea"));

  files_.write("a.jpg", whole.substr(0, 100));
  run("a.jpg");
  EXPECT_EQ(now(id, kCaption), u"Boats");

  files_.write("a.jpg", whole);
  describe({"-XMP-dc:all=", "-XMP:Label=Red"});
  run("a.jpg");
  EXPECT_EQ(now(id, kCaption), u"(none)");
  EXPECT_EQ(now(id, kKeywords), u"Sea");
}

TEST_F(AssetNotes, WhatAnEpsFileHasNoMoreGoes) {
  const auto picture = makePicture("-size 8x8 xc:red", "eps3");
  const std::string path = files_ / "a.eps";
  files_.write("a.eps", std::string(picture.begin(), picture.end()));
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=Boats", "-XMP-dc:Rights=(c) 2019", path});
  const int32_t id = run("a.eps").at(0).recordID;
  ASSERT_EQ(now(id, kCaption), u"Boats");

  runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=", path});
  const std::string whole = files_.read("a.eps");
  files_.write("a.eps", whole.substr(0, whole.size() / 4));
  run("a.eps");
  EXPECT_EQ(now(id, kCaption), u"Boats") << "the file is cut off";
  files_.write("a.eps", whole);
  run("a.eps");
  EXPECT_EQ(now(id, kCaption), u"(none)");
  EXPECT_EQ(now(id, kCopyrightNotice), u"(c) 2019");
}

}  // namespace
