// Records stay with photos whose clock was corrected, though others of their folder were taken as much later.
#include <gtest/gtest.h>

#include <filesystem>

#include "base/pack/pack.h"
#include "base/pixels/jpeg_utilities.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/medium_reference.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/selection_helper.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

class CorrectedClocks : public CatalogingTest {
 protected:
  void SetUp() override {
    const char* const moments[] = {"09:00:00", "09:00:00", "10:00:01", "10:07:01", "11:00:01"};
    for (int number = 1; number <= 5; ++number) {
      const std::string file = files_ / nameOf(number);
      if (number == 2) {  // The next one of a burst.
        runTool({"convert", files_ / nameOf(1), "-attenuate", "0.3", "+noise", "Gaussian", file});
      } else {
        runTool({"convert", "-size", "96x72", "-seed", std::to_string(number), "plasma:fractal", file});
      }
      runTool({"exiftool", "-q", "-overwrite_original",
               std::string("-DateTimeOriginal=2024:05:01 ") + moments[number - 1], file});
      const int32_t id = run(nameOf(number)).at(0).recordID;
      const auto tag = record(id);
      queryInterface<IAssetInformation>(tag.get())->setString(kCaption, std::to_string(number));
      ASSERT_EQ(tag->saveRecord(), S_OK);
    }
  }
  /// As if the files had been cataloged from a disk that is plugged in.
  void moveToExternalDisk() {
    for (int number = 1; number <= 5; ++number) {
      const auto ids = CCataloger::recordsOfAsset(env_, catalog(), categories(), access(nameOf(number)));
      ASSERT_TRUE(ids && ids->size() == 1);
      const auto tag = record(ids->front());
      CInterfacePtr<IAsset> asset;
      CInterfacePtr<IAssetRef> reference;
      ASSERT_EQ(env_->assetStoreMgr->NewAsset(asset.out()), S_OK);
      ASSERT_EQ(asset->SetFromAssetAccess(access(nameOf(number))), S_OK);
      ASSERT_EQ(asset->GetRef(0, 0, reference.out()), S_OK);
      ASSERT_EQ(reference.as<IMediumReference>()->NameDisk(true), S_OK);
      const auto stream = newMemoryStream();
      ASSERT_EQ(reference->SaveToPack(stream), S_OK);
      Pack pack = Pack::fromBytes(streams::readAll(stream).value());
      const auto disk = pack.view().getString("FDsk"_fcc);
      ASSERT_TRUE(disk && pack.putString("VUID"_fcc, *disk) && pack.remove("FDsk"_fcc));
      ASSERT_EQ(reference->LoadFromPack(newMemoryStream(pack.bytes())), S_OK);
      ASSERT_EQ(tag->setAsset(asset), S_OK);
      ASSERT_EQ(tag->saveRecord(), S_OK);
    }
  }
  static std::string nameOf(int number) { return "IMG_" + std::to_string(number) + ".jpg"; }
  /// Of the records of each file in turn.
  std::string captions(const std::string& folder = "") {
    run("");
    std::string all;
    for (int number = 1; number <= 5; ++number) {
      const auto ids = CCataloger::recordsOfAsset(env_, catalog(), categories(), access(folder + nameOf(number)));
      for (const int32_t id : ids.value_or(std::vector<int32_t>())) all += text(record(id), kCaption).toUtf8();
      all += ' ';
    }
    return all;
  }
};

TEST_F(CorrectedClocks, KeepCaptionsWithTheirPhotosAlsoWhereSomeWereEdited) {
  for (const char* correction : {"-AllDates+=1", "-AllDates+=0:7"}) {
    for (const int edited : {1, 4}) {
      runTool({"exiftool", "-q", "-overwrite_original", correction, files_ / ""});
      runTool({"mogrify", "-negate", files_ / nameOf(edited)});
      EXPECT_EQ(captions(), "1 2 3 4 5 ") << correction << ", and an edit of " << edited;
    }
  }
}

TEST_F(CorrectedClocks, KeepCaptionsWithPhotosThatWereTurned) {
  const std::string file = files_ / "beach.jpg";
  runTool({"convert", "-size", "320x240", "-seed", "7", "plasma:fractal", "+noise", "Gaussian", file});
  runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 12:00:00", file});
  const std::vector<int32_t> ids{run("beach.jpg").at(0).recordID};
  CSelectionHelper photo(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(), &ids,
                         nullptr, false);
  const auto expectSameRecord = [&](const char* correction) {
    runTool({"exiftool", "-q", "-overwrite_original", correction, file});
    run("");
    EXPECT_EQ(CCataloger::recordsOfAsset(env_, catalog(), categories(), access("beach.jpg")), ids) << correction;
  };
  ASSERT_TRUE(photo.RotateSelectedThumbnails(1));
  expectSameRecord("-AllDates+=1");
  ASSERT_TRUE(photo.TransformSelectedOriginalJPEGs(JpegTransform::kRotate270));
  expectSameRecord("-AllDates+=0:7");
}

TEST_F(CorrectedClocks, KeepCaptionsWithThePhotosOfAnExternalDisk) {
  moveToExternalDisk();
  runTool({"exiftool", "-q", "-overwrite_original", "-AllDates+=1", files_ / ""});
  EXPECT_EQ(captions(), "1 2 3 4 5 ");
}

TEST_F(CorrectedClocks, AreNotSeenInPhotosOfAnExternalDiskThatWereNumberedAnewAndTagged) {
  moveToExternalDisk();
  std::filesystem::rename(files_ / nameOf(1), files_ / nameOf(6));
  for (int number = 1; number <= 5; ++number) {
    std::filesystem::rename(files_ / nameOf(number + 1), files_ / nameOf(number));
  }
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Subject=sea", files_ / ""});
  EXPECT_EQ(captions(), "2 3 4 5 1 ");
}

TEST_F(CorrectedClocks, AreNotSeenInTheNextPhotosOfACameraThatStandsStill) {
  const std::string next = files_ / "next.jpg";
  for (int number = 1; number <= 5; ++number) {
    // It takes most of them at even steps, and others when something moves.
    const std::string later = number == 5 ? "-AllDates+=0:0:14 3:5" : "-AllDates+=0:0:14 3:23";
    runTool({"convert", files_ / nameOf(number), "-attenuate", "0.3", "+noise", "Gaussian", next});
    runTool({"exiftool", "-q", "-overwrite_original", later, next});
    // As the camera has written them, or copied by a program that doesn't keep their times.
    if (number > 3) runTool({"touch", "-d", "2024-05-15 12:00", next});
    std::filesystem::rename(next, files_ / nameOf(number));
  }
  EXPECT_EQ(captions(), "(none) (none) (none) (none) (none) ");
}

/// Somebody exports the photos of a book in portions, and each portion begins with the same name.
TEST_F(CorrectedClocks, AreNotSeenInOtherPagesOfAnOldBook) {
  const auto exportPage = [&](const std::string& page) {
    const std::string file = files_ / "1.jpg";
    runTool({"convert", "-size", "280x200", "xc:gray75", "-seed", page, "+noise", "Gaussian", "-blur", "0x1.5",
             "-bordercolor", "gray20", "-border", "20", file});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 12:00:0" + page, file});
    run("1.jpg");
    return CCataloger::recordsOfAsset(env_, catalog(), categories(), access("1.jpg"));
  };
  const auto first = exportPage("1");
  std::filesystem::remove(files_ / "1.jpg");
  EXPECT_NE(exportPage("2"), first);
}

TEST_F(CorrectedClocks, KeepCaptionsWithTheirPhotosAlsoWhereTheseAreNamedByTheirTimes) {
  runTool({"exiftool", "-q", "-overwrite_original", "-AllDates+=0:7:23", files_ / ""});
  const auto newNameOf = [](int number) { return "2024-05-01 " + std::to_string(6 - number) + ".jpg"; };
  for (int number = 1; number <= 5; ++number) {
    std::filesystem::rename(files_ / nameOf(number), files_ / newNameOf(number));
  }
  run("");
  for (int number = 1; number <= 5; ++number) {
    const auto ids = CCataloger::recordsOfAsset(env_, catalog(), categories(), access(newNameOf(number)));
    ASSERT_EQ(ids.value_or(std::vector<int32_t>()).size(), 1U);
    EXPECT_EQ(text(record(ids->front()), kCaption), std::to_string(number));
  }
}

TEST_F(CorrectedClocks, KeepCaptionsWithTheirPhotosAlsoWhereTheFolderIsRenamed) {
  const std::filesystem::path home = files_ / "";
  std::filesystem::create_directory(home / "Rome");
  for (int number = 1; number <= 5; ++number)
    std::filesystem::rename(home / nameOf(number), home / "Rome" / nameOf(number));
  ASSERT_EQ(captions("Rome/"), "1 2 3 4 5 ");
  runTool({"exiftool", "-q", "-overwrite_original", "-AllDates+=1", home / "Rome"});
  std::filesystem::rename(home / "Rome", home / "Italy");
  EXPECT_EQ(captions("Italy/"), "1 2 3 4 5 ");

  // The camera begins to count anew.
  std::filesystem::remove_all(home / "Italy");
  std::filesystem::create_directory(home / "Paris");
  for (int number = 1; number <= 5; ++number) {
    const std::string file = home / "Paris" / nameOf(number);
    runTool({"convert", "-size", "96x72", "-seed", std::to_string(10 + number), "plasma:fractal", file});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:06:01 09:00:00", file});
  }
  EXPECT_EQ(captions("Paris/"), "(none) (none) (none) (none) (none) ");
}

}  // namespace
