/*
 * Runs the operations on selected records against real temporary catalogs and files, then checks
 * three things: which records are left, what the folders hold and which error is pending. The
 * fixture supplies two catalogs, first and second, shown together as both, and its onAll() builds
 * a helper over that joint view, with a destination where one is needed. An operation may return
 * true although single records failed, so many tests read countFailedRecords() or the pending
 * error besides the result. Tests of file permissions drop the thread's privileges, and tests of
 * failing or full disks keep the fault inside a block, so that the checks afterwards see a working
 * disk.
 */
#include "operations/selection/selection_helper.h"

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/inotify.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>
#include <thread>

#include "base/error/error_state.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "model/fields/field_def.h"
#include "model/fields/plug_in_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/operations_error.h"
#include "operations/query/query_strings.h"
#include "operations/query/quick_search.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/saving/record_saving.h"
#include "operations/saving/related_records.h"
#include "operations/selection/jpeg_orientation.h"
#include "operations/selection/linked_url.h"
#include "operations/selection/relocated_files.h"
#include "operations/selection/selection_test_support.h"
#include "operations/selection/versions.h"
#include "platform/com/com_object.h"
#include "tests/support/central_folder.h"
#include "tests/support/failing_disk.h"
#include "tests/support/full_disk.h"
#include "tests/support/program_with_user.h"
#include "tests/support/test_pictures.h"
#include "tests/support/versioned_asset.h"

namespace {

using namespace selection_testing;
using std::filesystem::exists;

// The range constructor takes the length from the iterators, so zero bytes inside a picture
// survive, as they would not in a conversion from a C string.
std::string asText(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

/// Makes the permissions of files hold for this thread, even if it is the administrator's.
class WithoutPrivileges {
 public:
  // Clears the effective capabilities and leaves the permitted ones as they were, which is what
  // lets the destructor raise them again. Without this, a test run as root would read and delete
  // files whatever their mode says.
  WithoutPrivileges() {
    syscall(SYS_capget, &header_, before_.data());
    auto reduced = before_;
    // Element 0 holds capabilities 0 to 31, among them those that override file permissions. The
    // second element goes back unchanged.
    reduced[0].effective = 0;
    syscall(SYS_capset, &header_, reduced.data());
  }
  ~WithoutPrivileges() { syscall(SYS_capset, &header_, before_.data()); }

 private:
  // A pid of 0 means the calling thread. Capabilities belong to threads on Linux, so threads that
  // already run keep theirs.
  __user_cap_header_struct header_{_LINUX_CAPABILITY_VERSION_3, 0};
  std::array<__user_cap_data_struct, _LINUX_CAPABILITY_U32S_3> before_{};
};

TEST_F(SelectionTest, WorksOnTheSelectedRowsOnly) {
  for (int i = 0; i < 6; ++i) add(i < 3 ? first : second, "file" + std::to_string(i));
  auto helper = onAll();
  const auto all = helper.CreateWorkingList(true).value();
  ASSERT_EQ(all.size(), 6u);
  // Rows 0 and 4 lose their selection, which leaves 1, 2, 3 and 5. Each catalog has three records
  // and two rows are dropped, so both catalogs are still represented and the check for a single
  // catalog must give false.
  selection()->setSelection(false, 0, 1);
  selection()->setSelection(false, 4, 1);
  EXPECT_EQ(helper.CreateWorkingList(false), (std::vector{all[1], all[2], all[3], all[5]}));

  bool one = true;
  EXPECT_TRUE(CSelectionHelper::selectionContainsOneCatalogOnly(session, records(), &one, nullptr));
  EXPECT_FALSE(one);
  ASSERT_TRUE(helper.RemoveSelectedAssetTags());
  // Passing true lists the rows whether selected or not, so the two unselected ones show up here.
  // Removing rows changes the view alone: the catalogs still hold all six records.
  EXPECT_EQ(helper.CreateWorkingList(true), (std::vector{all[0], all[4]}));
  EXPECT_EQ(total(), 6);
}

TEST_F(SelectionTest, DeletingSparesProtectedRecordsAndCopesWithMissingFiles) {
  add(first, "kept", "data", true);
  add(first, "plain");
  add(second, "missing");
  add(second, "other");
  std::filesystem::remove(files / "missing");
  auto helper = onAll();
  EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
  EXPECT_TRUE(isPendingError(DataError::kRecordProtected));
  // A file that is already gone is no failure: its record is deleted like the others. Of the four
  // records the protected one is counted as failed, and it is also the one that remains.
  EXPECT_EQ(helper.countFailedRecords(), 1);
  EXPECT_EQ(total(), 1);
  EXPECT_TRUE(exists(files / "kept"));
  EXPECT_FALSE(exists(files / "plain") || exists(files / "other"));
}

TEST_F(SelectionTest, AnUnansweredWarningDeletesNothingAndNoWarningKeepsTheFiles) {
  add(first, "a");
  add(second, "b");
  // Both calls return true, also the one whose warning nobody answers, so the number of records is
  // what tells them apart.
  EXPECT_TRUE(onAll().DeleteSelectedAssetTags(true));
  EXPECT_EQ(total(), 2);
  EXPECT_TRUE(onAll().DeleteSelectedAssetTags(false));
  EXPECT_EQ(total(), 0);
  EXPECT_TRUE(exists(files / "a") && exists(files / "b"));
}

TEST_F(SelectionTest, CopyingGoesOnAfterAMissingFileAndOverwritesNothing) {
  add(first, "missing");
  add(first, "a.txt", "one");
  add(second, "b.txt", "two");
  std::filesystem::remove(files / "missing");
  target.write("b.txt", "there before");
  EXPECT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
  EXPECT_EQ(target.read("a.txt"), "one");
  EXPECT_EQ(target.read("b.txt"), "there before");
  // The three entries are a.txt, the b.txt that was there before and the copy of the second
  // catalog's b.txt, which had to take another name.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(target.path()), {}), 3);
  EXPECT_EQ(files.read("a.txt"), "one");
}

TEST_F(SelectionTest, RecordsFollowTheirMovedFiles) {
  const int32_t a = add(first, "a.txt", "one");
  const int32_t b = add(second, "b.txt", "two");
  // In the second round the files already lie in the destination. Moving a file onto itself must
  // neither fail nor give it a new name, so the same paths are expected twice.
  for (int round = 0; round < 2; ++round) {
    EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
    EXPECT_EQ(pendingErrorCode(), 0);
    EXPECT_EQ(pathOf(first, a), target / "a.txt");
    EXPECT_EQ(pathOf(second, b), target / "b.txt");
  }
  EXPECT_EQ(target.read("b.txt"), "two");
  EXPECT_TRUE(std::filesystem::is_empty(files.path()));
}

/// The second archive would wait for the first one, on the thread that makes that.
TEST_F(SelectionTest, NoOtherCommandStartsWhileAnActionPacksAndStores) {
  add(first, "a");
  const ProgramWithUser program;
  std::vector<bool> running;
  // Filled while the first dialog is showing, because the folder dialog comes up after it. Like
  // running, it is declared before forArchive, whose callback refers to both, and so outlives it.
  std::optional<WhenDialogShows> forFolder;
  const WhenDialogShows forArchive([&](CUI_Dialog& archive) {
    running.push_back(CSelectionHelper::IsSelectionHelperRunning());
    forFolder.emplace([&](CUI_Dialog& folder) {
      running.push_back(CSelectionHelper::IsSelectionHelperRunning());
      // Cancelling the second dialog makes the whole action return false, although the first one
      // was confirmed.
      folder.EndDialog(kDialogCancel);
    });
    archive.EndDialog(kDialogOK);
  });
  EXPECT_FALSE(onAll().AssetActionForSelectedAssets("Pack into a ZIP Archive"));
  EXPECT_EQ(running, (std::vector{true, true}));
  EXPECT_FALSE(CSelectionHelper::IsSelectionHelperRunning());
}

/// As after a laptop has slept while its user was to choose a folder.
TEST_F(SelectionTest, TellsOfRecordsThatAreLeftWhenTheWindowGoesOnWithOtherCatalogs) {
  for (const char* name : {"a.txt", "b.txt"}) add(first, name);
  int32_t done = 0;
  CSelectionHelper helper = onAll();
  // The first call swaps the catalogs under the running helper and closes the former ones. The
  // callback returns true each time, so done staying at 1 shows that the closed catalog ended the
  // run, with the second record untreated and an error to tell of it.
  helper.MakeSlidesOfSelectedAssets([&](const SelectedRecord&) {
    CRefPtr<CMultiCatalogCollection> renewed;
    CRefPtr<CMultiCatalogCollection> former;
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(renewed.out()));
    // The view gets its new collection first and hands out the former one, which is closed after
    // that. The view is thus never left on a closed collection.
    both->goOnAs(renewed, former.out());
    require(former->close());
    return ++done > 0;
  });
  EXPECT_EQ(done, 1);
  EXPECT_TRUE(isPendingError(Error::kCatalogNotOpen));
}

TEST_F(SelectionTest, SetsAndClearsRatings) {
  const int32_t id = add(second, "a");
  bool present = false;
  // The order counts: the first entry stores a rating of 3, and the empty function after it clears
  // that rating. The other way round, the clearing would find nothing to clear.
  const CSelectionHelper::EntryIn choices[] = {[](int32_t) { return std::optional(3); }, nullptr};
  for (const auto& choice : choices) {
    EXPECT_TRUE(onAll().LabelOrRateSelectedRecords(uid::kRating, false, choice));
    EXPECT_EQ(pendingErrorCode(), 0);
    stored(second, id)->hasValue(uid::kRating, &present);
    EXPECT_EQ(present, choice != nullptr);
  }
}

TEST_F(SelectionTest, UpdatesAndRotatesPictures) {
  const std::string original = asText(makePicture(quadrantArguments(64, 32), "jpg"));
  const int32_t id = add(first, "a.jpg", original);
  // Asks for the record on each call instead of keeping one, so that it judges the thumbnail as
  // the last operation stored it.
  const auto thumbnailIsWide = [&] {
    CInterfacePtr<IPixmap> picture;
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    require(SUCCEEDED(stored(first, id)->getPixmap(uid::kThumbnail, picture.out())));
    picture->getDimensions(&depth, &width, &height);
    return width > height;
  };
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  EXPECT_TRUE(thumbnailIsWide());

  int32_t number = 0;
  // One quarter turn back is kept as three forward, -1 becoming 3 modulo 4, and the 64 by 32
  // thumbnail becomes 32 by 64.
  ASSERT_TRUE(onAll().RotateSelectedThumbnails(-1));
  EXPECT_FALSE(thumbnailIsWide());
  stored(first, id)->getStringListValue(uid::kThumbnailRotation, &number);
  EXPECT_EQ(number, 3);

  // The original is now turned as the thumbnail already was. If the earlier thumbnail turn were
  // applied on top of the new original, 32 by 64 would become 64 by 32 again and the thumbnail
  // would be wide.
  ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(JpegTransform::kRotate270));
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_FALSE(thumbnailIsWide());
  stored(first, id)->getLong(uid::kHorizontalPixels, &number);
  EXPECT_EQ(number, 32);
  // The rotation works on the JPEG data without decoding it to pixels, so the result can be
  // compared byte by byte with what jpegtran makes of the same original.
  runTool({"jpegtran", "-rotate", "270", "-copy", "all", "-outfile", target / "expected.jpg",
           target.write("a.jpg", original)});
  EXPECT_EQ(files.read("a.jpg"), target.read("expected.jpg"));
}

TEST_F(SelectionTest, AFullDiskLeavesOriginalAndFormerExportAlone) {
  const std::string original = asText(makePicture(quadrantArguments(64, 32), "jpg"));
  add(first, "a.jpg", original);
  const osFileSpec exported = target.write("records.kre", "former");
  auto helper = onAll();
  {
    // The disk is full for this block only. The files are prepared before it and read after it,
    // when the disk works again.
    const FullDisk disk;
    helper.TransformSelectedOriginalJPEGs(JpegTransform::kRotate90);
    // The operands are evaluated from left to right, so the count belongs to the transformation
    // and not to the export that follows on the same helper.
    require(helper.countFailedRecords() == 1 && !helper.ExportSelectedAssetTags(env, exported, true, false, true));
  }
  EXPECT_EQ(files.read("a.jpg"), original);
  EXPECT_EQ(target.read("records.kre"), "former");
}

TEST_F(SelectionTest, AnExportThatLacksARecordReplacesNone) {
  const std::string path = catalogs / "Third.kcf";
  {
    OpenCatalog third(path);
    const CXString caption(std::u16string(5000, u'x'));
    // Fifty captions of 5,000 characters make 250,000 characters, far more than the short names
    // that most tests store, so reading the records back takes real work on the disk.
    for (int i = 0; i < 50; ++i) {
      third.add("a",
                [&](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setString(uid::kCaption, caption); });
    }
    third.collection->reset();
  }
  // Opened anew after the block above has ended, so that the export goes through a catalog object
  // that did not write these records itself.
  OpenCatalog third(path, /*create=*/false);
  CSelectionHelper helper(session, env, third.catalog, third.collection->peekIAssetTagCollection(),
                          third.collection->peekICategories(), nullptr, nullptr, false);
  const osFileSpec exported = target.write("records.kre", "former");
  {
    const FailingDisk disk(path);
    // One unreadable record is enough to make the whole export fail. The file must then keep its
    // former content, since an export without some records would look complete to whoever imports
    // it.
    EXPECT_FALSE(helper.ExportSelectedAssetTags(env, exported, true, false, true));
    EXPECT_GT(helper.countFailedRecords(), 0);
  }
  EXPECT_EQ(target.read("records.kre"), "former");
  // Clears the error of the failed attempt before the same helper tries again. The success that
  // follows shows that the failure came from the disk and not from the records or the target.
  uerResetError_func();
  EXPECT_TRUE(helper.ExportSelectedAssetTags(env, exported, true, false, true));
}

TEST_F(SelectionTest, ExportsSeveralCatalogsIntoOneFile) {
  add(first, "alpha");
  add(second, "omega");
  ASSERT_TRUE(onAll().ExportSelectedAssetTags(env, target / "records.kre", false, false, true));
  const std::string text = target.read("records.kre");
  EXPECT_LT(text.find("%Data"), text.find("alpha"));
  // Needed besides the comparison above: find() gives npos, the largest value, for a missing text,
  // so that comparison would also hold if alpha were not in the file.
  EXPECT_NE(text.find("alpha"), std::string::npos);
  EXPECT_NE(text.find("omega"), std::string::npos);
  // A missing folder is not created on the way: the export fails and reports that the path was not
  // found.
  EXPECT_FALSE(onAll().ExportSelectedAssetTags(env, target / "no/folder.kre", false, false, true));
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
}

TEST_F(SelectionTest, GivenRecordsStandInForTheSelection) {
  add(first, "alpha");
  add(second, "omega");
  CSelectionHelper helper = onAll();
  const auto all = helper.CreateWorkingList(true).value();
  // With nothing selected, whatever the export writes must come from the list that is set next.
  ASSERT_EQ(selection()->selectAll(false), S_OK);
  helper.SetExternalWorkingList({all.front()});
  ASSERT_TRUE(helper.ExportSelectedAssetTags(env, target / "records.kre", false, false, true));
  const std::string text = target.read("records.kre");
  EXPECT_NE(text.find("alpha"), std::string::npos);
  EXPECT_EQ(text.find("omega"), std::string::npos);
}

TEST_F(SelectionTest, ARunGoesOnWhenTheUserSearchesForOthersMeanwhile) {
  for (const char* name : {"a", "b"}) add(first, name);
  add(second, "c");
  const int32_t deleted = add(second, "d");
  CSelectionHelper helper = onAll();
  const auto all = helper.CreateWorkingList(true).value();
  std::string treated;
  const auto treat = [&](const SelectedRecord& record) {
    // True for the first record only, since treated is filled below. At that moment all rows
    // vanish from the view and the fourth record is deleted from its catalog. The run goes on with
    // the list it began with: a, b and c are treated, and d counts as failed.
    if (treated.empty()) {
      const auto tag = stored(second, deleted).as<IAssetTag>();
      const auto shown = queryInterface<IAssetTagSuperCollection4>(records());
      EXPECT_EQ(shown->removeRecords(all.data(), static_cast<int32_t>(all.size())), S_OK);
      EXPECT_TRUE(duDeleteAssetTag(env, tag, nullptr, false, true));
    }
    treated += record.name.toUtf8();
    return true;
  };
  ASSERT_TRUE(helper.MakeSlidesOfSelectedAssets(treat));
  EXPECT_EQ(treated, "abc");
  EXPECT_EQ(helper.countFailedRecords(), 1);
}

TEST_F(SelectionTest, TheCategoriesOfSeveralCatalogsStayApartInOneFile) {
  int32_t id = 0;
  // The two catalogs have different top categories. If the second tree were written as a
  // continuation of the first, Places could end up below Animals, and the lookup of its full path
  // after the import would fail.
  first.collection->peekICategories()->createCategoryPath("Animals:Cats", &id, false);
  second.collection->peekICategories()->createCategoryPath("Places:Rome", &id, false);
  ASSERT_TRUE(both->exportCategories(target / "categories.kce", true));

  OpenCatalog third(catalogs / "Third.kcf");
  ASSERT_TRUE(third.collection->importCategories({}, target / "categories.kce"));
  for (const char* path : {"Animals:Cats", "Places:Rome"}) {
    EXPECT_EQ(third.collection->peekICategories()->findCategoryByPath(path, 0, &id), S_OK) << path;
  }
}

class QuickSearchTest : public SelectionTest {
 protected:
  /// In the first catalog.
  int32_t countMatches(const CXString& query) {
    // Takes a query along the same stages as a search: text to a list of query records, the first
    // of these to a collection in the first catalog, then the count. The list must not be empty,
    // as its first element is read without a test.
    CListOf<tQueryRec> queries;
    CInterfacePtr<IAssetTagCollection> found;
    int32_t count = 0;
    require(quQueryListFromString(query, 0, records(), false, 0, &queries));
    require(SUCCEEDED(first.catalog->newAssetTagCollection(queries[0].query, found.out())));
    found->countRecords(&count);
    found->close();
    return count;
  }
};

TEST_F(QuickSearchTest, FindsCaptionsTitlesAndTheTextOfDocuments) {
  require(addPlugInFields(first.catalog) && addPlugInFields(second.catalog));
  // Each of the four records has the text in a different field, so a count of 4 means that all
  // four fields are searched.
  for (const GUID& field : {uid::kCaption, uid::kTitle, uid::kDocumentText, slide_show_field_uid::kSlideText}) {
    first.add("a", [&](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setString(field, "Old harbour"); });
  }
  first.add("b");
  // Five records exist and the last has no text, so it is the one that -harbour finds. Case is
  // ignored and a quoted phrase may end within a word. Words are alternatives: no record contains
  // new, yet all four with harbour are found. An ideographic space or a tab separates words as a
  // blank does.
  for (const auto& [typed, expected] :
       {std::pair("harbour", 4), {"\"old har\"", 4}, {"-harbour", 1}, {"new\u3000harbour", 4}, {"new\tharbour\n", 4}}) {
    CXString query;
    ASSERT_TRUE(quConvertQuickSearch(typed, session, records(), &query));
    EXPECT_EQ(countMatches(query), expected) << typed;
  }
}

TEST_F(QuickSearchTest, TakesAWordWithAColonForAPathOnlyIfThereIsOne) {
  int32_t category = 0;
  // A doubled colon in a path stands for a colon within a category's name, so the second record's
  // category is called "Wide 16:9" and lies below Formats.
  for (const auto& [name, path] :
       {std::pair("a", "Places:Rome"), {"b", "Formats:Wide 16::9"}, {"c 16:9", "Other"}, {"d\\", "Other"}}) {
    ASSERT_OK(first.collection->peekICategories()->createCategoryPath(path, &category, false));
    first.add(name, [&](IAssetTag* tag) { queryInterface<IAssetTagCategories>(tag)->addCategory(category); });
  }
  // Records without a value in the first field are found like any other.
  const GUID fields[] = {uid::kCaption, uid::kRecordName, uid::kCategories};
  // There is no path 16:9, so it is searched as text and found in b's category and c's name; its
  // negation leaves a and d. Places:Rome exists and finds a. A lone colon does not match the
  // separator in a's path, hence 2. The backslash does not bind the blank after it, so d and a are
  // found. Of c and d, which have the category Other, the last query drops c.
  for (const auto& [typed, expected] :
       {std::pair("16:9", 2), {"-16:9", 2}, {"Places:Rome", 1}, {":", 2}, {"d\\ rome", 2}, {"other && -16:9", 1}}) {
    CXString query;
    ASSERT_TRUE(quConvertQuickSearchForFieldList(typed, fields, records(), &query));
    EXPECT_EQ(countMatches(query), expected) << typed;
  }
}

TEST_F(QuickSearchTest, LooksForWordsOnlyWhereTheyCanBeValues) {
  first.add("beach");
  // The three records differ so that a wrong reading shows: if the word beach were converted to a
  // number and became 0, the record with size 0 would match it.
  first.add("old", [](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setLong(uid::kDataSize, 0); });
  first.add("new", [](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setLong(uid::kDataSize, 1200); });
  const GUID all[] = {uid::kRecordName, uid::kDataSize, uid::kAssetModified};
  const GUID numbers[] = {uid::kDataSize};
  // A word that is no number cannot occur in a numeric field, so it finds none of the three
  // records there and its negation finds all. The minus in -1200 negates the term and is no sign:
  // it finds the two records without that size.
  for (const auto& [typed, fields, expected] : {std::tuple("beach", std::span<const GUID>(all), 1),
                                                {"1200", all, 1},
                                                {"-1200", all, 2},
                                                {"beach", numbers, 0},
                                                {"-beach", numbers, 3}}) {
    CXString query;
    ASSERT_TRUE(quConvertQuickSearchForFieldList(typed, fields, records(), &query));
    EXPECT_EQ(countMatches(query), expected) << typed;
  }
}

TEST_F(SelectionTest, AProtectedRelatedRecordStaysAndIsReported) {
  const int32_t ids[] = {add(first, "kept", "data", true), add(first, "plain")};
  // The call reports the protected record and still deletes the other one, so one record is left
  // of two.
  EXPECT_REFUSED(deleteRelatedRecords(first.catalog, ids, session, env), DataError::kRecordProtected);
  EXPECT_EQ(total(), 1);
}

TEST_F(SelectionTest, AnUnreadableFileIsNeitherCopiedNorMoved) {
  const int32_t locked = add(first, "locked");
  add(second, "open");
  std::filesystem::permissions(files / "locked", std::filesystem::perms::none);
  const WithoutPrivileges ordinaryUser;
  // Copying comes first because it leaves the file "open" in place for the second round; after a
  // move it would be gone. Each round has its own folder, so the second one cannot mistake the
  // copy of the first for its own result.
  for (const auto operation : {&CSelectionHelper::CopySelectedAssets, &CSelectionHelper::MoveSelectedAssets}) {
    const TempFolder folder;
    auto helper = onAll(file(folder.path()));
    EXPECT_TRUE((helper.*operation)(false, nullptr));
    EXPECT_EQ(helper.countFailedRecords(), 1);
    EXPECT_NE(SavedError::take().code(), 0);
    EXPECT_TRUE(exists(folder / "open"));
    EXPECT_FALSE(exists(folder / "locked"));
    // The record of the file that failed must still name the old place, or it would point to a
    // file that does not exist.
    EXPECT_EQ(pathOf(first, locked), files / "locked");
  }
}

TEST_F(SelectionTest, AFileThatCannotBeDeletedStaysWithItsRecord) {
  using std::filesystem::perms;
  const int32_t id = add(first, "a");
  files.write("a.tag", "side");
  // Without write permission on the folder its files can be read, but not removed. A move
  // therefore gets as far as the copy and fails at deleting the original.
  std::filesystem::permissions(files.path(), perms::owner_read | perms::owner_exec);
  // Declared before the privileges are dropped, hence run after they are restored. The folder
  // becomes writable again and can be cleaned up even if a check above ends the test early.
  const ScopeGuard unlock([&] { std::filesystem::permissions(files.path(), perms::owner_all); });
  const WithoutPrivileges ordinaryUser;

  onAll(file(target.path())).MoveSelectedAssets(false, nullptr);
  EXPECT_NE(SavedError::take().code(), 0);
  // An empty target means that the copy was taken back, and with it the side file a.tag. Otherwise
  // the asset would exist twice, with a record for one of them.
  EXPECT_TRUE(std::filesystem::is_empty(target.path()));
  onAll().DeleteSelectedAssetTagsAndAssets();
  EXPECT_NE(SavedError::take().code(), 0);
  // Still true after both commands: a record whose file could not be deleted is kept, since
  // without it the file would be lost to the catalog.
  EXPECT_EQ(pathOf(first, id), files / "a");
}

TEST_F(SelectionTest, WhoMayNotChangeTheRecordLeavesItsFileAlone) {
  const std::string original = asText(makePicture(quadrantArguments(64, 32), "jpg"));
  const std::string path = catalogs / "ReadOnly.kcf";
  std::vector<int32_t> ids;
  {
    OpenCatalog writable(path);
    ids.push_back(add(writable, "a.jpg", original));
  }
  // The catalog has to be closed before its mode changes, and opened again after the privileges
  // are gone, because a file opened earlier or by root would stay writable.
  std::filesystem::permissions(path, std::filesystem::perms::owner_read);
  const WithoutPrivileges ordinaryUser;
  const OpenCatalog readOnly(path, false);
  // Builds a new helper for each operation, so that no failure count or working list passes from
  // one to the next. The record is given by its id.
  const auto helper = [&] {
    return CSelectionHelper(session, env, readOnly.catalog, readOnly.collection->peekIAssetTagCollection(), nullptr,
                            &ids, file(target.path()), false);
  };
  const std::function<bool()> operations[] = {
      [&] { return helper().DeleteSelectedAssetTagsAndAssets(); },
      [&] { return helper().MoveSelectedAssets(false, nullptr); },
      [&] { return helper().TransformSelectedOriginalJPEGs(JpegTransform::kRotate90); },
  };
  // Each operation would change or remove the file and then its record. As the picture is compared
  // after every one of them, the refusal has to come before the file is touched.
  for (const auto& operation : operations) {
    operation();
    EXPECT_EQ(SavedError::take().code(), 22);
    EXPECT_EQ(files.read("a.jpg"), original);
  }
}

TEST_F(SelectionTest, AStrictCatalogKeepsRecordsAndAssetsTogether) {
  add(first, "a");
  // A fatal assertion within a called function leaves that function alone. The macro ends the test
  // too, which would otherwise go on with a catalog that is not strict.
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env, first.catalog, files.path(), CentralFolderUse::kStrict));

  onAll().DeleteSelectedAssetTags(false);
  EXPECT_EQ(SavedError::take().code(), 46069);
  onAll(file(target.path())).MoveSelectedAssets(false, nullptr);
  EXPECT_EQ(SavedError::take().code(), 46070);
  EXPECT_TRUE(total() == 1 && exists(files / "a"));
  // The same catalog lets record and file go together, since neither is left without the other.
  // The two refused commands would each have separated them.
  onAll().DeleteSelectedAssetTagsAndAssets();
  EXPECT_TRUE(total() == 0 && !exists(files / "a"));
}

TEST_F(SelectionTest, AStrictCatalogKeepsItsAssetsWhenAnotherOneShowsThemToo) {
  add(first, "a");
  const int32_t shown = add(second, "a");
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env, first.catalog, files.path(), CentralFolderUse::kStrict));
  int32_t catalogID = 0;
  ASSERT_TRUE(duGetDatabaseID(second.catalog.get(), &catalogID));
  CSelectionHelper helper(both, nullptr, false, file(target.path()));
  // An entry consists of a catalog's ID and a record's ID. It names the second catalog's record,
  // though the strict setting belongs to the first. The move must be refused all the same, or the
  // first catalog's record would lose its file.
  helper.SetExternalWorkingList({{catalogID, shown}});
  helper.MoveSelectedAssets(false, nullptr);
  EXPECT_TRUE(isPendingError(SelectionError::kMustStayInCatalog));
  EXPECT_TRUE(exists(files / "a") && std::filesystem::is_empty(target.path()));
}

TEST_F(SelectionTest, SavingOpensTheFileOnlyIfSomethingWritesBack) {
  const auto record = stored(first, add(first, "a.txt")).as<IAssetTag>();
  CAppEnv* writing = nullptr;
  ASSERT_TRUE(session->getAppEnv("Standard with Tag Files", first.catalog.get(), nullptr, &writing, false, 0));
  // Nonblocking, so that reading when nothing happened returns at once with an error instead of
  // waiting for an event that never comes.
  const int watcher = inotify_init1(IN_NONBLOCK);
  const ScopeGuard closeWatcher([watcher] { close(watcher); });
  ASSERT_GE(inotify_add_watch(watcher, files.path().c_str(), IN_ALL_EVENTS), 0);
  // Any event in the folder counts as opening the file. Reading also takes the events out of the
  // queue, so the next call judges its own save, provided that the events of one save fit into the
  // buffer.
  const auto savingOpensFile = [&](CAppEnv* handling) {
    char events[4096];
    require(duSaveAssetTag(handling, record, tWriteMetaMode::kNeverAsk, true));
    return read(watcher, events, sizeof events) > 0;
  };
  EXPECT_TRUE(savingOpensFile(writing));
  // With the tag file bridge switched off, nothing is left that writes back in this environment,
  // and the same save must no longer touch the file.
  ASSERT_OK(
      writing->assetStoreMgr.as<IAssetStoreMgr7>()->SetModuleRole(CLSID_TagFileBridge, ModuleRole::kBridge, false));
  EXPECT_FALSE(savingOpensFile(writing));

  CFieldDef caption;
  // The field is now to be written on saving. The bridge is still off, so this setting alone makes
  // the second environment open the file, while the fixture's own one still leaves it alone.
  ASSERT_TRUE(caption.initialize(env, first.catalog, LayoutKind::kRecords, uid::kCaption) &&
              caption.SetWhenSaving(true) && caption.Save(false));
  EXPECT_FALSE(savingOpensFile(env));
  EXPECT_TRUE(savingOpensFile(writing));
}

TEST_F(SelectionTest, CopiesTheAssetsOfACategory) {
  int32_t category = 0;
  ICategories* const tree = first.collection->peekICategories();
  tree->createCategoryPath("Chosen", &category, false);
  add(first, "outside");
  const auto inside = stored(first, add(first, "inside"));
  ASSERT_OK(inside.as<IAssetTagCategories>()->addCategory(category));
  // The category is added to the record object in memory. Saving puts it into the catalog, where
  // the copying has to find it.
  ASSERT_OK(inside.as<IAssetTag>()->saveRecord());
  // A side file has no record of its own, yet it must travel with the file whose name it shares.
  files.write("inside.xmp", "rating");
  EXPECT_TRUE(CopyCategoryAssetsToFolder(env, first.catalog, tree, category, target.path()));
  EXPECT_TRUE(exists(target / "inside") && exists(target / "inside.xmp") && !exists(target / "outside"));
}

TEST_F(SelectionTest, CopiesTheRestOfACategoryWhenOthersDeleteARecord) {
  constexpr int kFiles = 60;
  int32_t category = 0;
  ICategories* const tree = first.collection->peekICategories();
  tree->createCategoryPath("Chosen", &category, false);
  std::vector<int32_t> ids;
  for (int number = 0; number < kFiles; ++number) {
    ids.push_back(add(first, std::to_string(number)));
    const auto record = stored(first, ids.back());
    ASSERT_OK(record.as<IAssetTagCategories>()->addCategory(category));
    ASSERT_OK(record.as<IAssetTag>()->saveRecord());
  }
  // The last but one of 60, so that copying has a long way to go before it gets there and one file
  // still follows it.
  const auto deleted = stored(first, ids[kFiles - 2]).as<IAssetTag>();
  // Waits until the first copy exists, which shows that the operation has begun, and then deletes
  // a record still to come. If no copy ever appears, the thread's destructor requests a stop and
  // the wait ends, so the test cannot hang. Whether the deleted record's file was copied is not
  // checked, as that depends on timing.
  const std::jthread colleague([&](const std::stop_token& stop) {
    while (!stop.stop_requested() && !exists(target / "0")) std::this_thread::yield();
    EXPECT_OK(deleted->deleteRecord());
  });
  EXPECT_TRUE(CopyCategoryAssetsToFolder(env, first.catalog, tree, category, target.path()));
  EXPECT_TRUE(exists(target / std::to_string(kFiles - 1)));
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST_F(SelectionTest, CopiesTheRestOfACategoryWhenAFileIsUnreadable) {
  int32_t category = 0;
  ICategories* const tree = first.collection->peekICategories();
  tree->createCategoryPath("Chosen", &category, false);
  for (const char* name : {"a", "locked", "z"}) {
    const auto record = stored(first, add(first, name));
    ASSERT_OK(record.as<IAssetTagCategories>()->addCategory(category));
    ASSERT_OK(record.as<IAssetTag>()->saveRecord());
  }
  std::filesystem::permissions(files / "locked", std::filesystem::perms::none);
  const WithoutPrivileges ordinaryUser;
  // Gathers the errors of the run, so that the test can count them. One unreadable file must give
  // one entry, while the files before and after it are copied and the result stays true.
  const ErrorCollector toldAtTheEnd;
  EXPECT_TRUE(CopyCategoryAssetsToFolder(env, first.catalog, tree, category, target.path()));
  CInterfacePtr<IOrvidErrorList> errors;
  int32_t count = 0;
  ASSERT_TRUE(uerGetCollectedErrors(errors.out()) && SUCCEEDED(errors->getCount(&count)));
  EXPECT_EQ(count, 1);
  EXPECT_TRUE(exists(target / "a") && !exists(target / "locked") && exists(target / "z"));
}

TEST_F(SelectionTest, RecatalogingReadsTheChangedFile) {
  const int32_t id = add(second, "a.txt");
  files.write("a.txt", "longer than before");
  ASSERT_TRUE(onAll().UpdateAndRecatalogSelectedAssetTags(nullptr, false, false));
  EXPECT_EQ(pendingErrorCode(), 0);
  int32_t size = 0;
  stored(second, id)->getLong(uid::kDataSize, &size);
  // The new text "longer than before" has 18 characters. A single record afterwards means that the
  // old one was refreshed and no second one added.
  EXPECT_EQ(size, 18);
  EXPECT_EQ(total(), 1);
}

TEST_F(SelectionTest, ImportedFolderCategoriesAreUsedForCataloging) {
  int32_t imported = 0;
  ICategories* const tree = first.collection->peekICategories();
  const auto catalogInto = [&](OpenCatalog& catalog, const std::string& name) {
    CInterfacePtr<IAssetAccessCollection> assets;
    require(duGetIAssetAccessCollection(file(files.write(name, "text")), assets.out()));
    require(CCataloger(env, catalog.catalog, catalog.collection->peekICategories())
                .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr));
  };
  catalogInto(second, "a.txt");
  int32_t folder = 0;
  CXString path;
  ASSERT_OK(second.collection->peekICategories()->findWindowsDirectoryCategory(files.path(), &folder));
  ASSERT_OK(second.collection->peekICategories()->getCategoryPath(folder, &path));

  // Creates the path by name alone, as an import would, with no file cataloged into it yet.
  // Cataloging b.txt must then adopt this category for the folder instead of making another one
  // beside it.
  ASSERT_OK(tree->createCategoryPath(path, &imported, false));
  catalogInto(first, "b.txt");
  ASSERT_OK(tree->findWindowsDirectoryCategory(files.path(), &folder));
  EXPECT_EQ(folder, imported);
}

TEST_F(SelectionTest, OneLocatedFileLeadsToTheOthersOfItsFolder) {
  ICategories* const tree = first.collection->peekICategories();
  std::filesystem::create_directories(files / "old/trip/day");
  for (const char* name : {"old/trip/a.txt", "old/trip/day/b.txt", "old/c.txt"}) files.write(name, "text");
  CInterfacePtr<IAssetAccessCollection> assets;
  require(duGetIAssetAccessCollection(file(files / "old"), assets.out()));
  require(CCataloger(env, first.catalog, tree)
              .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr));
  int32_t trip = 0;
  int32_t categories = 0;
  ASSERT_OK(tree->findWindowsDirectoryCategory(files / "old/trip", &trip));
  ASSERT_OK(tree->countCategories(false, &categories));

  const auto recordOf = [&](const std::string& name) {
    SelectedRecord record{.session = session, .env = env, .catalog = first.catalog, .categories = tree};
    // The order in which the folder was cataloged is not fixed, so the record is looked up by its
    // file among the first nine IDs. That is enough for three records, and the silencer keeps
    // unused IDs from leaving an error behind.
    for (int32_t id = 1; id < 10 && !record.tag; ++id) {
      CInterfacePtr<IAssetTag> tag;
      const ErrorSilencer mayHaveNone;
      if (SUCCEEDED(first.collection->peekIAssetTagCollection()->getAssetTagByID(id, nullptr, tag.out())) &&
          referencedFile(env, tag) == ReferencedFile{files / name}) {
        record.tag = tag;
      }
    }
    require(record.tag);
    return record;
  };
  const SelectedRecord located = recordOf("old/trip/a.txt");
  const SelectedRecord inside = recordOf("old/trip/day/b.txt");
  const SelectedRecord above = recordOf("old/c.txt");
  std::filesystem::rename(files / "old", files / "new");
  RelocatedFiles relocated;
  // Nothing has been located yet, so there is no move to infer from and the result is null.
  EXPECT_FALSE(relocated.find(inside));
  const AssetPtr chosen = file(files / "new/trip/a.txt");
  // Added while the record still refers to the old path, which the next call replaces. From
  // old/trip/a.txt and new/trip/a.txt follows that old became new, as the rest of both paths is
  // the same.
  relocated.add(located, chosen);
  require(CCataloger(env, first.catalog, tree).UpdateAssetRef(located.tag, chosen, false));
  // One file lies below the located one's folder and the other above it. The second is found only
  // if the move is traced up to old and new, not just to the two trip folders.
  for (const auto& [record, name] : {std::pair(&inside, "new/trip/day/b.txt"), std::pair(&above, "new/c.txt")}) {
    const AssetPtr found = relocated.find(*record);
    ASSERT_TRUE(found);
    EXPECT_EQ(localFilePath(found), osFileSpec(files / name));
  }

  int32_t moved = 0;
  int32_t now = 0;
  // The category of the folder has to follow the move. The same ID and an unchanged count show
  // that it was given the new folder, and that no new category was made for it.
  ASSERT_OK(tree->findWindowsDirectoryCategory(files / "new/trip", &moved));
  ASSERT_OK(tree->countCategories(false, &now));
  EXPECT_EQ(moved, trip);
  EXPECT_EQ(now, categories);
  // The size is asked for first, to make the buffer fit. The stored reference is then decoded,
  // which shows that the category itself names the new folder.
  uint32_t size = 0;
  ASSERT_OK(tree->getBinarySize(trip, category_field_uid::kFolderReference, &size));
  std::vector<uint8_t> reference(size);
  ASSERT_OK(tree->getBinaryValue(trip, category_field_uid::kFolderReference, reference.data(), size, &size));
  EXPECT_EQ(localFilePath(cataloging::accessOf(cataloging::loadAsset(env, reference))), osFileSpec(files / "new/trip"));
}

TEST_F(SelectionTest, AnXMLReferenceLeadsBackToItsFile) {
  // The name contains characters that XML reserves and a letter of two bytes in UTF-8. Each has to
  // be escaped or encoded on the way out and restored on the way back for the paths to agree.
  const std::string path = files.write("a <b> & \xC3\xA9", "data");
  CXString text;
  AssetPtr found;
  ASSERT_TRUE(duAssetAccessToXMLAssetRef(env, file(path), &text, true));
  ASSERT_TRUE(text.startsWith("<?xml") && duXMLAssetRefToAssetAccess(env, text, false, found.out()));
  EXPECT_EQ(localFilePath(found), osFileSpec(path));
  EXPECT_REFUSED(duXMLAssetRefToAssetAccess(env, "<ASSET_REFERENCE/>", false, found.out()), Error::kBadArgument);
}

TEST_F(SelectionTest, ChecksOutAndIn) {
  addVersionFields();
  const int32_t id = add(first, "plan.txt");
  const auto asset = makeObject<VersionedAsset>();
  // Fetches the stored record for each use, because checking out and in changes it. The asset is
  // the same object throughout, so its refusal can be switched on and off.
  const auto record = [&] {
    const auto values = stored(first, id);
    return SelectedRecord{.session = session,
                          .env = env,
                          .catalog = first.catalog,
                          .tag = values.as<IAssetTag>(),
                          .values = values,
                          .asset = asset};
  };
  // Demands both halves of a finished check-in or a cancelled check-out: the record is not marked,
  // and no working copy is left in the folder.
  const auto isFree = [&] {
    return CSelectionHelper::isNotCheckedOut(first.catalog, record().tag, false) &&
           std::filesystem::is_empty(target.path());
  };
  const AssetPtr folder = file(target.path());

  // A check-out that the asset refuses must leave neither the mark on the record nor a copy in the
  // folder.
  asset->refuses = true;
  EXPECT_FALSE(checkOutAssetToContainer(record(), folder, true));
  EXPECT_TRUE(isFree());
  asset->refuses = false;
  ASSERT_TRUE(checkOutAssetToContainer(record(), folder, true));
  EXPECT_FALSE(checkOutAssetToContainer(record(), folder, true));
  EXPECT_TRUE(UndoCheckOutAsset(record()) && isFree());

  const AssetPtr copy = checkOutAssetToContainer(record(), folder, true);
  // The true in the braces keeps the file checked out after this version is stored, so the copy
  // stays and serves the next check-in, which leaves that value out and ends the check-out.
  ASSERT_TRUE(copy && checkinAsset(record(), copy, {"ann", "draft", true}, true));
  EXPECT_FALSE(isFree());
  EXPECT_TRUE(checkinAsset(record(), copy, {"ann", "final"}, true) && isFree());
  CXString history;
  record().values->getString(uid::kVersionHistory, &history);
  // The newest line comes first and each line ends in a carriage return, so versions 2 and 1 are
  // looked for behind one.
  EXPECT_TRUE(history.startsWith("3\t") && history.contains("\r2\t") && history.contains("\r1\t")) << history.toUtf8();
}

TEST(JpegOrientationTest, ATaggedPictureIsTurnedOnceAsItIsShown) {
  const auto plain = makePicture(quadrantArguments(64, 32), "jpg");
  for (uint8_t orientation = 1; orientation <= 8; ++orientation) {
    const uint8_t exif[] = {0xFF, 0xE1, 0, 34, 'E', 'x', 'i', 'f', 0, 0, 'M', 'M',         0, 42, 0, 0, 0, 8,
                            0,    1,    1, 18, 0,   3,   0,   0,   0, 1, 0,   orientation, 0, 0,  0, 0, 0, 0};
    auto tagged = plain;
    // Inserted behind the two bytes that start a JPEG, ahead of the segments that were there
    // before.
    tagged.insert(tagged.begin() + 2, std::begin(exif), std::end(exif));
    const auto turned = transformShownPicture(tagged, JpegTransform::kRotate90).value();
    // Both sides are compared as a viewer shows them. With orientation 6 the picture is shown
    // turned by 90 degrees, so the result must appear turned by 180. If the pixels were turned
    // that far and the old tag kept, it would appear turned by 270. Small differences of grey are
    // allowed, since the pictures are lossy.
    EXPECT_LT(largestDifference(convertPicture(turned, "-auto-orient -depth 8", "gray"),
                                convertPicture(tagged, "-auto-orient -rotate 90 -depth 8", "gray")),
              8)
        << int{orientation};
  }
}

TEST(SelectionTextsTest, LinksAndHistoryLines) {
  // The accented letter is escaped by its two UTF-8 bytes, which matches the encoding named at the
  // end of the link.
  EXPECT_EQ(linkedURL("host", "Caf\xC3\xA9 & Scans: #1+", 7).toUtf8(),
            "ShowRecord.jsp?server=host&catalogName=Caf%C3%A9%20%26%20Scans%3A%20#1+&recordID=7&encoding=UTF-8");
  // 3725 seconds are 3600 + 120 + 5, shown as 1:02:05 with minutes and seconds padded to two
  // digits.
  EXPECT_TRUE(versionHistoryLine(3, 0, {"ann", "retouched"}, 3725).endsWith("\tann\tretouched\t1:02:05\r"));
}

}  // namespace
