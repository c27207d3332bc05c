// Records that come into a catalog which knows the same files.
#include <gmock/gmock.h>

#include <filesystem>

#include "model/record/record.h"
#include "model/record/records.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

// Lets a test switch between the collection it starts with and others that it creates. Typically
// the other catalog captions a file, its records go to list.kre, and main imports them;
// captionsOf() then shows which captions have come together at one file.
class MergedCatalogs : public CatalogingTest {
 protected:
  // captionsOf() passes env_ along with catalog(), so collection and environment have to change
  // together.
  void useCatalog(const CRefPtr<CCatalogCollection>& other) {
    collection_ = other;
    ASSERT_TRUE(model_.session->getDefaultAppEnvByICatalog(catalog(), &env_));
  }
  // The new collection becomes the current one. A test that needs the former again must hold it,
  // as with main.
  CRefPtr<CCatalogCollection> beginOther(const std::string& name = "other") {
    CRefPtr<CCatalogCollection> other;
    EXPECT_TRUE(model_.session->newCatalogCollection(files_ / (name + ".kcf"), other.out()));
    useCatalog(other);
    return other;
  }
  void exportList(const CRefPtr<CCatalogCollection>& from) {
    CRefPtr<CRecords> records;
    EXPECT_TRUE(from->getRecords(records.out()) && records->exportRecords(files_ / "list.kre", /*utf8=*/true));
  }
  // Captions the first record of the run, so the name should stand for a single file.
  void describe(const std::string& name, const CXString& caption) {
    const auto tag = record(run(name).at(0).recordID);
    ASSERT_OK(queryInterface<IAssetInformation>(tag.get())->setString(kCaption, caption));
    ASSERT_OK(tag->saveRecord());
  }
  // Starts from the file that has this name now, not from the path a record was made with, and
  // gives one caption for each record found.
  std::vector<std::string> captionsOf(const std::string& name) {
    const auto found = CCataloger::recordsOfAsset(env_, catalog(), categories(), access(name));
    std::vector<std::string> captions;
    for (const int32_t id : found.value()) captions.push_back(text(record(id), kCaption).toUtf8());
    return captions;
  }
};

// Both catalogs caption new/1.txt; then its folder is renamed, and a different letter takes the
// old place. In the first round main catalogs the file where it is now, in the second the other
// catalog does. A match by path alone would give one of the captions to the next letter.
TEST_F(MergedCatalogs, KeepCaptionsWithMovedFilesWhoseNewPlaceOnlyOneOfThemKnows) {
  const auto main = collection_;
  // The word also names the folder, the .kcf file and the content, so the rounds do not get in
  // each other's way.
  for (const std::string knowing : {"main", "other"}) {
    files_.write("new/1.txt", "a letter for " + knowing);
    describe("new/1.txt", u"Ann");
    const auto other = beginOther(knowing);
    describe("new/1.txt", u"Bob");

    std::filesystem::rename(files_ / "new", files_ / knowing);
    files_.write("new/1.txt", "the next letter for " + knowing);
    useCatalog(knowing == "main" ? main : other);
    run(knowing);
    exportList(other);
    other->reset();
    useCatalog(main);
    ASSERT_TRUE(main->importRecords({}, {}, files_ / "list.kre"));
    EXPECT_THAT(captionsOf(knowing + "/1.txt"), testing::UnorderedElementsAre("Ann", "Bob")) << knowing;
  }
}

// The list is written before the rename, so it has the old path and was made from the old content.
// Main sees the file only afterwards, which leaves neither path nor content the same on both
// sides.
TEST_F(MergedCatalogs, KeepCaptionsWithFilesThatWereMovedAndWrittenInto) {
  const auto main = collection_;
  files_.write("new.txt", "a letter");
  const auto other = beginOther();
  describe("new.txt", u"Bob");
  exportList(other);
  std::filesystem::rename(files_ / "new.txt", files_ / "filed.txt");
  files_.write("filed.txt", "a letter with a postscript");
  useCatalog(main);
  describe("filed.txt", u"Ann");
  ASSERT_TRUE(main->importRecords({}, {}, files_ / "list.kre"));
  EXPECT_THAT(captionsOf("filed.txt"), testing::UnorderedElementsAre("Ann", "Bob"));
}

// Main sees the photos before the first rating and after the second, the other catalog only in
// between. The list thus describes a state on which main has never run.
TEST_F(MergedCatalogs, KeepCaptionsWithPhotosThatOnlyOneOfThemHasSeenBetweenTwoChanges) {
  const auto main = collection_;
  const auto changeAll = [&](const std::string& rating) {
    for (const char* name : {"in/1.jpg", "in/2.jpg"}) {
      runTool({"exiftool", "-q", "-overwrite_original", "-XMP:Rating=" + rating, files_ / name});
    }
  };
  for (const std::string day : {"1", "2"}) {
    const std::string name = "in/" + day + ".jpg";
    const auto photo = makePicture("-seed " + day + " -size 64x48 plasma:", "jpeg");
    files_.write(name, std::string(photo.begin(), photo.end()));
    // Each photo has its own picture and its own day, the 1st or 2nd of June, and its own caption
    // below, so a mix-up would show.
    runTool(
        {"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:06:0" + day + " 12:00:07", files_ / name});
  }
  run("in");
  changeAll("1");
  const auto other = beginOther();
  describe("in/1.jpg", u"Ann");
  describe("in/2.jpg", u"Bob");
  exportList(other);
  changeAll("2");
  useCatalog(main);
  ASSERT_TRUE(main->importRecords({}, {}, files_ / "list.kre"));
  run("in");
  // "(none)" comes from main's own record, which nobody has captioned.
  EXPECT_THAT(captionsOf("in/1.jpg"), testing::UnorderedElementsAre("(none)", "Ann"));
  EXPECT_THAT(captionsOf("in/2.jpg"), testing::UnorderedElementsAre("(none)", "Bob"));
}

TEST_F(MergedCatalogs, KeepCaptionsInsideMovedArchives) {
  const auto main = collection_;
  runTool({"zip", "-qj", files_ / "new.zip", files_.write("1.txt", "a letter")});
  const auto other = beginOther();
  // The packed letter has the last record of the run. describe() takes the first, so it does not
  // serve here.
  const auto packed = record(run("new.zip").back().recordID);
  ASSERT_OK(queryInterface<IAssetInformation>(packed.get())->setString(kCaption, u"Bob"));
  ASSERT_OK(packed->saveRecord());
  exportList(other);
  std::filesystem::rename(files_ / "new.zip", files_ / "filed.zip");
  useCatalog(main);
  // The import adds its records behind this ID: last + 1 for the archive, last + 2 for the letter
  // in it.
  const int32_t last = run("filed.zip").back().recordID;
  ASSERT_TRUE(main->importRecords({}, {}, files_ / "list.kre"));
  const auto letter = record(last + 2);  // Behind the archive.
  EXPECT_EQ(text(letter, kCaption), u"Bob");
  // The list was written when the archive was still new.zip, a name that is gone by now.
  EXPECT_TRUE(cataloging::accessOf(env_, letter));
}

TEST_F(MergedCatalogs, KeepCaptionsWithMovedFilesAlsoWhenAProgramCopiesTheRecords) {
  const auto main = collection_;
  CRefPtr<CRecords> source;
  CRefPtr<CRecords> target;
  CRefPtr<CRecord> original;
  CRefPtr<CRecord> copy;
  files_.write("new.txt", "a letter");
  const auto other = beginOther();
  describe("new.txt", u"Bob");
  std::filesystem::rename(files_ / "new.txt", files_ / "filed.txt");
  useCatalog(main);
  describe("filed.txt", u"Ann");
  ASSERT_TRUE(other->getRecords(source.out()) && main->getRecords(target.out()));
  // Copies Bob's record straight from one collection into the other, without list.kre, so the
  // moved file has to be recognized by addRecord() too.
  ASSERT_TRUE(source->getRecord(0, {}, original.out()) && target->addRecord(original, {}, copy.out()));
  EXPECT_THAT(captionsOf("filed.txt"), testing::UnorderedElementsAre("Ann", "Bob"));
}

}  // namespace
