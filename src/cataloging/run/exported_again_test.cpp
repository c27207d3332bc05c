// Records stay with the photos of a numbered series that a program has exported again, when no moment tells them apart.
#include <gtest/gtest.h>

#include <filesystem>

#include "model/fields/layout_table.h"
#include "operations/saving/record_saving.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

namespace fs = std::filesystem;
using namespace record_field_uid;

// The tests write files with command line tools, run the cataloger and look which record each file
// has ended up with. For that, describe() writes the number of a photo into the caption of its
// record, and captions() reads these back by file. A record that nobody has described shows as
// "(none)".
class ExportedAgain : public CatalogingTest {
 protected:
  /// Each export writes other bytes, from 1.jpg on. Without a moment the photos don't tell when they were taken.
  void exportPhotos(const std::vector<int>& photos, const std::string& moment) {
    // Counts up from 81, so that a photo exported again has other bytes but nearly the same
    // picture.
    const std::string quality = std::to_string(80 + ++exports_);
    // Clears the former export first. Otherwise, 9.jpg would stay behind when eight photos follow
    // nine.
    for (const auto& entry : fs::directory_iterator(files_ / "")) {
      if (entry.is_regular_file()) fs::remove(entry.path());
    }
    for (size_t index = 0; index < photos.size(); ++index) {
      // Names go by position and pictures by number: exporting {2, 3} writes photo 2 to 1.jpg and
      // photo 3 to 2.jpg.
      const std::string file = files_ / (std::to_string(index + 1) + ".jpg");
      // The seed makes the random picture repeatable, so that one number gives the same photo in
      // each export.
      const std::string seed = std::to_string(photos[index]);
      runTool({"convert", "-size", "96x72", "-seed", seed, "plasma:fractal", "-quality", quality, file});
      if (!moment.empty()) runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=" + moment, file});
    }
    run("");
  }
  static std::vector<std::string> names(size_t count) {
    std::vector<std::string> names;
    for (size_t index = 1; index <= count; ++index) names.push_back(std::to_string(index) + ".jpg");
    return names;
  }
  /// Of the records of each file in turn.
  std::string captions(const std::vector<std::string>& files) {
    std::string all;
    for (const std::string& file : files) {
      // A file without records adds only the space, and one with several adds their captions
      // without a gap, so that either case fails the comparison.
      const auto ids = CCataloger::recordsOfAsset(env_, catalog(), categories(), access(file));
      for (const int32_t id : ids.value_or(std::vector<int32_t>())) all += text(record(id), kCaption).toUtf8();
      all += ' ';
    }
    return all;
  }
  // Needs at least as many files as photos. A failed assertion leaves only this method, so callers
  // wrap it in ASSERT_NO_FATAL_FAILURE to stop the test as well.
  void describe(const std::vector<std::string>& files, const std::vector<int>& photos) {
    for (size_t index = 0; index < photos.size(); ++index) {
      const auto ids = CCataloger::recordsOfAsset(env_, catalog(), categories(), access(files[index]));
      ASSERT_TRUE(ids && ids->size() == 1);
      const auto tag = record(ids->front());
      queryInterface<IAssetInformation>(tag.get())->setString(kCaption, std::to_string(photos[index]));
      ASSERT_EQ(tag->saveRecord(), S_OK);
    }
  }

  int exports_ = 0;
};

TEST_F(ExportedAgain, PhotosKeepTheirRecords) {
  // Once the photos have no moment, and once all have the same one, so that it can't tell them
  // apart in either round.
  for (const std::string moment : {"", "1985:07:01 12:00:00"}) {
    SCOPED_TRACE(moment);
    // Number 5 is missing here, so that a later export can put it between the others.
    const std::vector<int> photos{1, 2, 3, 4, 6, 7, 8, 9, 10};
    exportPhotos(photos, moment);
    ASSERT_NO_FATAL_FAILURE(describe(names(photos.size()), photos));
    // Without photo 1, each other one moves to the name before its own: 2 from 2.jpg to 1.jpg, and
    // 10 from 9.jpg to 8.jpg. Records that stayed with the names would give "1 2 3" and so on.
    exportPhotos({2, 3, 4, 6, 7, 8, 9, 10}, moment);
    EXPECT_EQ(captions(names(8)), "2 3 4 6 7 8 9 10 ") << "the first one is left out";
    // Photo 5 becomes 4.jpg and pushes 6 to 10 one name further, to 5.jpg up to 9.jpg. The former
    // export ended at 8.jpg, so photo 10 is expected without its record, like the new ones 5 and
    // 11.
    exportPhotos({2, 3, 4, 5, 6, 7, 8, 9, 10, 11}, moment);
    EXPECT_EQ(captions(names(10)), "2 3 4 (none) 6 7 8 9 (none) (none) ")
        << "two more, and the last of the others has a name that no record knows";

    // The file 3.jpg holds photo 4 by now, and 4.jpg holds photo 5. The negated picture has to
    // keep its record under the unchanged name.
    runTool({"mogrify", "-negate", files_ / "3.jpg"});
    fs::remove(files_ / "4.jpg");
    run("");
    EXPECT_EQ(captions(names(3)), "2 3 4 ") << "one is edited, and another one deleted";
  }
}

/// People crop a photo, save that under another name, and delete the original.
TEST_F(ExportedAgain, PhotosKeepTheirRecordsWhenTheyAreSavedUnderNamesOfTheirOwn) {
  // The seed sets both the picture and the second of the moment, so that two calls with one seed
  // give the same photo, cropped in different ways.
  const auto take = [this](const std::string& name, const std::string& seed, const std::string& crop) {
    // Noise of 10x8 pixels is scaled up to blocks of 16x16, coarse enough to be still there in a
    // thumbnail or after a crop.
    runTool({"convert", "-seed", seed, "-size", "10x8", "xc:gray50", "+noise", "Random", "-colorspace", "gray",
             "-normalize", "-scale", "160x128", "-crop", crop, "+repage", files_ / name});
    runTool({"exiftool", "-q", "-overwrite_original", "-Model=X100", "-DateTimeOriginal=2024:05:01 10:00:0" + seed,
             files_ / name});
  };
  for (const std::string edited : {"1-edited.jpg", "1-2.jpg", "Anna.jpg", "2024-05-01 10.00.03.jpg"}) {
    // The lengths of the names give the seeds 2, 7, 8 and 3, so each round has a photo and a
    // second of its own. The last name has 23 letters, and thus the seed 3 that its own "10.00.03"
    // asks for.
    const std::string seed = std::to_string(edited.size() % 10);
    take("1.jpg", seed, "160x128+0+0");
    run("");
    ASSERT_NO_FATAL_FAILURE(describe({"1.jpg"}, {1}));
    fs::remove(files_ / "1.jpg");
    // Cuts off one column of blocks on the left, two on the right, and one row each at the top and
    // the bottom.
    take(edited, seed, "112x96+16+16");
    run("");
    EXPECT_EQ(captions({edited}), edited == "1-2.jpg" ? "(none) " : "1 ") << "which may be another one of a burst";
    fs::remove(files_ / edited);
    // Lets the cataloger see that the photo has gone before the next round uses 1.jpg again.
    run("");
  }
}

/// As the second one that somebody has cut out of a photo.
TEST_F(ExportedAgain, PhotosLeaveNoRecordToAnotherOneOfTheirMoment) {
  const auto take = [this](const std::string& name, const std::string& seed) {
    runTool({"convert", "-seed", seed, "-size", "10x8", "xc:gray50", "+noise", "Random", "-colorspace", "gray",
             "-normalize", "-scale", "160x128", files_ / name});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:07", files_ / name});
  };
  take("1.jpg", "1");
  files_.write("list.txt", "one");
  run("");
  ASSERT_NO_FATAL_FAILURE(describe({"1.jpg"}, {1}));
  fs::remove(files_ / "1.jpg");
  // Another seed gives another picture, while the time is the same to the second. The moment alone
  // would therefore hand the record of 1.jpg to this photo.
  take("2.jpg", "2");
  files_.write("list.txt", "one and two");
  run("");
  EXPECT_EQ(captions({"2.jpg"}), "(none) ");
}

/// Many cameras don't write the fraction of the second.
TEST_F(ExportedAgain, PhotosLeaveNoRecordToTheNextOneOfTheirBurst) {
  // Rolling moves the same picture sideways by some pixels, as if the camera had moved a little
  // between two photos. All get the same second and no fraction.
  const auto take = [this](const std::string& name, const std::string& step) {
    runTool({"convert", "-size", "160x128", "-seed", "7", "plasma:fractal", "-roll", '+' + step + "+0", files_ / name});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:07", files_ / name});
  };
  // In both/, the second photo is there from the first run on, and a copy of it at half the size
  // appears when the first one goes. In one/, the second photo itself appears only then, moved by
  // 16 of 160 pixels. Neither newcomer may take the record of the first photo.
  for (const std::string folder : {"both/", "one/"}) {
    fs::create_directory(files_ / folder);
    const bool isCopied = folder == "both/";
    take(folder + "1.jpg", "0");
    if (isCopied) take(folder + "2.jpg", "1");
    run(folder);
    ASSERT_NO_FATAL_FAILURE(describe({folder + "1.jpg"}, {1}));
    fs::remove(files_ / (folder + "1.jpg"));
    if (isCopied) runTool({"convert", files_ / "both/2.jpg", "-resize", "50%", files_ / "both/small.jpg"});
    if (!isCopied) take("one/2.jpg", "16");
    run(folder);
    EXPECT_EQ(captions({folder + (isCopied ? "small.jpg" : "2.jpg")}), "(none) ") << folder;
  }
}

/// All of them look alike, so only the fractions of their seconds tell which is left out.
TEST_F(ExportedAgain, PhotosOfABurstKeepTheirRecords) {
  // The number of a photo sets both how far it is moved and its fraction: 2 moves it by two pixels
  // and writes "20".
  const auto exportBurst = [this](const std::vector<int>& photos, const std::string& quality) {
    for (size_t index = 0; index < photos.size(); ++index) {
      const std::string file = files_ / (std::to_string(index + 1) + ".jpg");
      const std::string step = std::to_string(photos[index]);
      runTool({"convert", "-size", "160x128", "-seed", "7", "plasma:fractal", "-roll", '+' + step + "+0", "-quality",
               quality, file});
      runTool({"exiftool", "-q", "-overwrite_original", "-Model=X100", "-DateTimeOriginal=2024:05:01 10:00:07",
               "-SubSecTimeOriginal=" + step + '0', file});
    }
    run("");
  };
  exportBurst({0, 1, 2, 3}, "90");
  ASSERT_NO_FATAL_FAILURE(describe(names(4), {0, 1, 2, 3}));
  // This export doesn't clear the folder, and the next one has only three photos, so the fourth
  // file has to go by hand.
  fs::remove(files_ / "4.jpg");
  exportBurst({1, 2, 3}, "85");
  // Each name holds the next photo now, so records that went by names would give "0 1 2".
  EXPECT_EQ(captions(names(3)), "1 2 3 ");
}

/// Such programs write zeros for the part of the second, or name the camera in their own way.
TEST_F(ExportedAgain, PhotosKeepTheirRecordsWhenAProgramDatesThemAnew) {
  const std::string file = files_ / "1.jpg";
  // Each call also runs the cataloger, so an edit made before it is seen together with the new
  // date.
  const auto date = [&](const std::string& time, const std::string& part, const std::string& camera) {
    runTool({"exiftool", "-q", "-overwrite_original", "-Model=" + camera, "-DateTimeOriginal=2024:05:01 " + time,
             "-SubSecTimeOriginal=" + part, file});
    run("");
  };
  runTool({"convert", "-size", "160x128", "-seed", "7", "plasma:fractal", file});
  date("10:00:07", "31", "X100");
  ASSERT_NO_FATAL_FAILURE(describe({"1.jpg"}, {1}));
  // The photo is turned and saved anew, and its time goes from 10:00:07.31 to 12:00:00.00, while
  // the camera's name stays.
  runTool({"mogrify", "-rotate", "90", "-quality", "80", file});
  date("12:00:00", "00", "X100");
  EXPECT_EQ(captions({"1.jpg"}), "1 ");
  // Catalogs a fraction other than zero again, so that the next step changes only the picture and
  // the name of the camera.
  date("12:00:00", "31", "X100");
  runTool({"mogrify", "-rotate", "90", "-quality", "85", file});
  date("12:00:00", "31", "Camera X-100");
  EXPECT_EQ(captions({"1.jpg"}), "1 ");
}

/// All begin with a black picture. Somebody deletes one, has a program write into the others and closes the gap.
TEST_F(ExportedAgain, FilmsOfASeriesKeepTheirRecords) {
  // Comes before the first run, as records can keep the length of a film only if the catalog has a
  // field for it.
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(kDuration, u"Duration", {BaseType::kReal, {}}),
            S_OK);
  const std::vector<std::string> films{"1.mp4", "2.mp4", "3.mp4", "4.mp4"};
  for (size_t index = 0; index < films.size(); ++index) {
    // Film 3 lasts three seconds and was made at 10:03, so length and moment tell apart what the
    // black pictures don't.
    const std::string number = std::to_string(index + 1);
    runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", "color=black:s=64x48:d=" + number, "-metadata",
             "creation_time=2024-05-01T10:0" + number + ":00Z", files_ / films[index]});
  }
  run("");
  ASSERT_NO_FATAL_FAILURE(describe(films, {1, 2, 3, 4}));
  fs::remove(files_ / films[1]);
  // Goes upwards, as each film moves to a name that has just become free: 3.mp4 to 2.mp4, then
  // 4.mp4 to 3.mp4. The other way round, 4.mp4 would replace the third film.
  for (const size_t index : {2, 3}) {
    runTool({"exiftool", "-q", "-overwrite_original", "-Title=Rome", files_ / films[index]});
    fs::rename(files_ / films[index], files_ / films[index - 1]);
  }
  run("");
  EXPECT_EQ(captions({films[0], films[1], films[2]}), "1 3 4 ");

  fs::remove(files_ / films[0]);
  // The name 2.mp4 stands for the third film since the gap was closed, so the record with caption
  // 3 has to follow it to the new name.
  runTool({"exiftool", "-q", "-overwrite_original", "-Title=Ann", files_ / films[1]});
  fs::rename(files_ / films[1], files_ / "Ann.mp4");
  run("");
  EXPECT_EQ(captions({"Ann.mp4", films[2]}), "3 4 ") << "one has got a name of its own";
}

// The seconds differ throughout, but the last two photos of the second export show one picture, so
// that only their moments tell which of them the record belongs to.
TEST_F(ExportedAgain, PhotosKeepTheirRecordsWhereTheLastOnesLookAlike) {
  const auto exportFrom = [this](int first) {
    for (int number = 1; number <= 4; ++number) {
      const std::string photo = std::to_string(first + number);
      const std::string file = files_ / (std::to_string(number) + ".jpg");
      // Pictures end at 4: the first export shows 1, 2, 3, 4, and the second one 2, 3, 4, 4 with
      // the seconds 2 to 5.
      const std::string picture = std::to_string(std::min(first + number, 4));
      runTool({"convert", "-size", "96x72", "-seed", picture, "plasma:fractal", file});
      runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:0" + photo, file});
    }
    run("");
  };
  exportFrom(0);
  ASSERT_NO_FATAL_FAILURE(describe(names(4), {1, 2, 3, 4}));
  exportFrom(1);
  EXPECT_EQ(captions(names(3)), "2 3 4 ") << "without the first one, and with another one at the end";
}

/// Or what looks like them, while they have gone to another folder unchanged.
TEST_F(ExportedAgain, PhotosKeepTheirRecordsBesideEditedCopies) {
  const auto take = [this](const std::string& name, const std::string& seed, const std::string& date) {
    runTool({"convert", "-size", "96x72", "-seed", seed, "plasma:fractal", files_ / name});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=" + date + " 10:00:0" + seed, files_ / name});
  };
  for (const char* folder : {"Rome", "Scans", "Taxes"}) fs::create_directory(files_ / folder);
  for (const char* number : {"1", "2", "3"}) take("Rome/" + std::string(number) + ".jpg", number, "2024:05:01");
  take("Scans/1.jpg", "4", "2024:05:01");
  run("");
  ASSERT_NO_FATAL_FAILURE(describe({"Rome/1.jpg", "Rome/2.jpg", "Rome/3.jpg", "Scans/1.jpg"}, {1, 2, 3, 4}));

  fs::create_directory(files_ / "Mail");
  for (const std::string number : {"1.jpg", "2.jpg", "3.jpg"}) {
    // Brighter copies under the same names, in a folder that is new to the catalog. They compete
    // with the originals, which move in the same run.
    runTool({"convert", files_ / ("Rome/" + number), "-modulate", "115", files_ / ("Mail/" + number)});
  }
  fs::rename(files_ / "Rome", files_ / "Rome 2024");
  fs::rename(files_ / "Scans/1.jpg", files_ / "Taxes/May.jpg");
  // The same picture with another date takes the place of the scan that has just moved to Taxes.
  // The record has to go with the moved file rather than stay with the path.
  take("Scans/1.jpg", "4", "2024:06:02");
  run("");
  EXPECT_EQ(captions({"Rome 2024/1.jpg", "Rome 2024/2.jpg", "Rome 2024/3.jpg", "Taxes/May.jpg"}), "1 2 3 4 ");
  EXPECT_EQ(captions({"Mail/1.jpg", "Mail/2.jpg", "Mail/3.jpg", "Scans/1.jpg"}), "(none) (none) (none) (none) ");
}

/// The next bill looks like the last one, which may no longer look quite like itself.
TEST_F(ExportedAgain, ScansKeepTheirRecordsWhenTheyAreCroppedBeforeTheNextOneIsMade) {
  // Two scans differ only in the name of the file and one sum, a few letters on a whole page.
  const auto scan = [this](const std::string& name, const std::string& sum) {
    runTool({"convert", "-size", "1240x1754", "xc:white", "-fill", "#203060", "-draw", "rectangle 0,0 1240,160",
             "-fill", "black", "-pointsize", "34", "-annotate", "+80+300",
             "Mrs Anna Miller\nGarden Street 12\n\n\n\nDear customer, we charge you the following amounts.\n"
             "Please pay within 14 days.\n\nEnergy             " +
                 sum + "\nNetwork          21.50",
             files_ / name});
  };
  scan("January.jpg", "81.20");
  run("");
  ASSERT_NO_FATAL_FAILURE(describe({"January.jpg"}, {1}));
  // Takes 60 pixels off each side, which leaves 1120x1634. February comes at the full 1240x1754,
  // and so resembles the January that was cataloged more than the cropped file does in size.
  runTool({"mogrify", "-shave", "60x60", "+repage", files_ / "January.jpg"});
  scan("February.jpg", "77.90");
  run("");
  EXPECT_EQ(captions({"January.jpg", "February.jpg"}), "1 (none) ");
}

}  // namespace
