// Which files go with their records.
#include <filesystem>

#include "interfaces/assets/medium_reference.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/operations_error.h"
#include "operations/selection/selection_test_support.h"
#include "platform/system/file_system.h"
#include "tests/support/central_folder.h"
#include "tests/support/program_with_user.h"

namespace {

using namespace selection_testing;
using std::filesystem::exists;

// Fixture that gives the records a known state of their files first, since the tests below show
// that a file which differs from what its record last read is not deleted.
class Deletion : public SelectionTest {
 protected:
  /// The files get their records, with all that is known of them.
  int32_t addKnown(OpenCatalog& catalog, const std::string& name) {
    const int32_t id = add(catalog, name, "picture");
    // Reads the files into the records again, so that a later refusal cannot come from a file that
    // its record does not know yet.
    require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
    return id;
  }

  // The helper gets the address of chosen_, a member rather than a local variable, so the ids are
  // still there once this method has returned. The next call replaces them.
  CSelectionHelper onOne(OpenCatalog& catalog, int32_t id) {
    chosen_ = {id};
    return {session, env,      catalog.catalog, catalog.collection->peekIAssetTagCollection(),
            nullptr, &chosen_, nullptr,         false};
  }

 private:
  std::vector<int32_t> chosen_;
};

TEST_F(Deletion, AFileStaysWithTheLastOfItsRecords) {
  const int32_t one = addKnown(first, "a.jpg");
  const int32_t two = addKnown(first, "a.jpg");
  // Returns true although the file had to stay. The reason is left as the pending error, which has
  // to be cleared before the next step can check its own.
  EXPECT_TRUE(onOne(first, one).DeleteSelectedAssetTagsAndAssets());
  EXPECT_TRUE(isPendingError(SelectionError::kAssetOfOtherRecord));
  uerResetError_func();
  // Of the two records one is gone, while the file is kept for the other.
  EXPECT_TRUE(total() == 1 && exists(files / "a.jpg"));
  const int32_t three = addKnown(first, "a.jpg");
  // Deletion through the record itself, without a selection, follows the same rule.
  EXPECT_REFUSED(first.record(three)->deleteRecord(true), SelectionError::kAssetOfOtherRecord);
  EXPECT_EQ(pathOf(first, two), files / "a.jpg");

  addKnown(second, "a.jpg");
  // Now the records of both catalogs are chosen together, so none outside of the choice is left to
  // hold the file back.
  EXPECT_TRUE(onAll().DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_TRUE(total() == 0 && !exists(files / "a.jpg"));
}

TEST_F(Deletion, AFileThatBelongsToAnotherStaysWithARecordOfItsOwn) {
  for (const char* companion : {"a.jpg.tag", "a.xmp"}) {
    const int32_t picture = addKnown(first, "a.jpg");
    // The companion's record is in the other catalog, so the deletion has to look beyond the
    // catalog of the picture.
    const int32_t own = addKnown(second, companion);
    int32_t catalogID = 0;
    ASSERT_TRUE(duGetDatabaseID(first.catalog.get(), &catalogID));
    CSelectionHelper helper(both, nullptr, false, nullptr);
    // Chooses the picture alone. If the companion's record were chosen too, its file could rightly
    // go.
    helper.SetExternalWorkingList({{catalogID, picture}});
    EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
    EXPECT_EQ(pendingErrorCode(), 0);
    EXPECT_TRUE(!exists(files / "a.jpg") && exists(files / companion));
    // With its own record the companion goes as well, which shows that nothing but this record
    // kept it.
    EXPECT_TRUE(second.record(own)->deleteRecord(true));
    EXPECT_FALSE(exists(files / companion));
  }
}

TEST_F(Deletion, AFileThatTheRecordHasNeverShownStays) {
  const int32_t id = addKnown(first, "a.jpg");
  // The new text has another length, and the fixed time differs from that of the first writing
  // even if both happen within one tick of the clock.
  require(platform::setFileTimes(files.write("a.jpg", "another picture"), platform::Timestamp{1'000'000'000}, {}));
  EXPECT_REFUSED(first.record(id)->deleteRecord(true), SelectionError::kChangedSinceCataloged);
  EXPECT_TRUE(total() == 1 && exists(files / "a.jpg"));
  // After the records have read the new state, the call that was refused above succeeds.
  require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  EXPECT_TRUE(first.record(id)->deleteRecord(true));
  EXPECT_FALSE(exists(files / "a.jpg"));
}

/// A drive that has lost its connection can't tell either, nor a folder that others have closed.
TEST_F(Deletion, KeepsTheRecordOfAFileThatNobodyCanLookFor) {
  addKnown(first, "a.jpg");
  std::filesystem::remove(files / "a.jpg");
  // A link that names itself cannot be followed, so looking for the file fails in another way than
  // for a missing one. That must not count as proof that the file is gone.
  std::filesystem::create_symlink("a.jpg", files / "a.jpg");
  onAll().DeleteSelectedAssetTagsAndAssets();
  EXPECT_EQ(pendingErrorCode(), kOutOfReachError);
  uerResetError_func();
  EXPECT_EQ(total(), 1);
}

/// The question may stay open for long.
TEST_F(Deletion, HeedsWhatAColleagueDoesDuringTheQuestion) {
  const ProgramWithUser program;
  // The colleague deletes the record of a.jpg in the first round and protects it in the second.
  for (const bool deletes : {true, false}) {
    const int32_t id = addKnown(first, "a.jpg");
    addKnown(first, "b.jpg");
    bool isFirst = true;
    CXString asked;
    // The deletion waits inside its dialog, so this timer plays both the user and the colleague
    // while the question is open.
    gui::Timer user([&] {
      CUI_Dialog* const shown = frontDialog();
      // A tick may come before the dialog is there, or while it is hidden.
      if (!shown || !shown->GetWindow()->IsVisible()) return;
      // The colleague acts once, at the first question. Later ticks just answer.
      if (std::exchange(isFirst, false)) {
        const auto record = stored(first, id);
        record->setBool(uid::kDontDelete, true);
        EXPECT_OK(deletes ? record.as<IAssetTag>()->deleteRecord() : record.as<IAssetTag>()->saveRecord());
      }
      constexpr int32_t kWithAssets = 4, kDeleteFiles = 2, kMessage = 5;
      // Further dialogs overwrite the text, so the check below sees the message of the last one.
      asked = shown->GetItemText(kMessage);
      clickItem(*shown, shown->GetItemPane(kWithAssets)->IsVisible() ? kWithAssets : kDeleteFiles);
    });
    user.start(std::chrono::milliseconds(20));
    EXPECT_TRUE(onAll().DeleteSelectedAssetTags(true));
    EXPECT_TRUE(asked.contains(CXString(files / "a.jpg")))
        << "its copy elsewhere has the same name: " << asked.toUtf8();
    EXPECT_NE(pendingErrorCode(), 0);
    uerResetError_func();
    // The first round ends without records, as the colleague has deleted one and the run the
    // other. In the second the protected one remains. The file a.jpg survives both, because the
    // colleague's deletion took the record alone.
    EXPECT_EQ(total(), deletes ? 0 : 1);
    EXPECT_TRUE(exists(files / "a.jpg") && !exists(files / "b.jpg"));
  }
}

TEST_F(Deletion, TellsWhatAColleagueHasTakenOutOfTheSearch) {
  addKnown(first, "a.jpg");
  const int32_t id = addKnown(first, "b.jpg");
  const ProgramWithUser program;
  ASSERT_TRUE(both->find("\"Record Name\" contains \"jpg\"", 0, nullptr));
  ASSERT_OK(selection()->selectAll(true));
  const auto record = stored(first, id);
  // The new name no longer contains "jpg", so the record drops out of the search after it was
  // selected.
  record->setString(uid::kRecordName, "Wanted");
  ASSERT_OK(record.as<IAssetTag>()->saveRecord());
  CXString asked;
  gui::Timer user([&] {
    CUI_Dialog* const shown = frontDialog();
    if (!shown || !shown->GetWindow()->IsVisible()) return;
    constexpr int32_t kCancel = 1, kWithAssets = 4, kMessage = 5;
    asked = shown->GetItemText(kMessage);
    // Cancels the question that follows the first one, so both calls below leave the records in
    // place and the total is still 2 at the end.
    clickItem(*shown, shown->GetItemPane(kWithAssets)->IsVisible() ? kWithAssets : kCancel);
  });
  user.start(std::chrono::milliseconds(20));
  CSelectionHelper helper(both, nullptr, true, nullptr);
  helper.DeleteSelectedAssetTags(true);
  EXPECT_TRUE(asked.contains(u"\"Wanted\"")) << asked.toUtf8();

  int32_t catalogID = 0;
  ASSERT_TRUE(duGetDatabaseID(first.catalog.get(), &catalogID));
  // The same record is now named by catalog and id instead of by the search, so its new name is no
  // reason to mention it apart.
  helper.SetExternalWorkingList({{catalogID, id}});
  helper.DeleteSelectedAssetTags(true);
  EXPECT_TRUE(asked.contains(CXString(files / "b.jpg")) && !asked.contains(u"\"Wanted\""))
      << "picked out of the list, it is meant: " << asked.toUtf8();
  EXPECT_EQ(total(), 2);
}

TEST_F(Deletion, HeedsAColleagueWhileItAsksAboutAMissingFile) {
  const int32_t id = addKnown(first, "a.jpg");
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env, first.catalog, files.path(), CentralFolderUse::kStrict));
  std::filesystem::remove(files / "a.jpg");
  const ProgramWithUser program;
  const WhenDialogShows user([&](CUI_Dialog& shown) {
    // The protection is saved while the question is open, so what the run knew of the record
    // before asking is out of date when the answer comes.
    const auto record = stored(first, id);
    record->setBool(uid::kDontDelete, true);
    EXPECT_OK(record.as<IAssetTag>()->saveRecord());
    clickItem(shown, 2);
  });
  onOne(first, id).DeleteSelectedAssetTagsAndAssets();
  EXPECT_TRUE(isPendingError(DataError::kRecordProtected));
  EXPECT_EQ(total(), 1);
}

TEST_F(Deletion, ByOthersEndsNoExport) {
  const int32_t id = add(first, "a.jpg");
  CSelectionHelper helper = onAll();
  std::vector<tRecordRec> records = helper.CreateWorkingList(true).value();
  // No record has the id after the last one, just as if others had deleted it once the list was
  // made. It stands first, so the export has to get past it to reach a.jpg.
  records.insert(records.begin(), {records.front().catalogID, id + 1});
  helper.SetExternalWorkingList(records);
  // The target exists already, so the export has to replace its text.
  const osFileSpec exported = target.write("records.kre", "former");
  EXPECT_TRUE(helper.ExportSelectedAssetTags(env, exported, true, false, true));
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_EQ(helper.countFailedRecords(), 0);
  EXPECT_NE(target.read("records.kre").find("a.jpg"), std::string::npos);
}

}  // namespace
