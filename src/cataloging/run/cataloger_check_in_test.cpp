// Records follow the versions of their assets.
#include <fstream>

#include "interfaces/values/id_list.h"
#include "model/fields/layout_table.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/versions.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "tests/support/versioning_stores.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

namespace {

using namespace record_field_uid;

// Each test starts with one cataloged file, plan.txt, and the number of its record in ids_.
// stores_ is built on the access to that same file, and the folder work receives the working
// copies.
class VersionedRecord : public TestProgram, public CatalogingTest {
 protected:
  void SetUp() override {
    files_.write("plan.txt", "one");
    files_.write("work/keep", "");
    ids_ = {run("plan.txt").at(0).recordID};
    stores_.emplace(env_, access("plan.txt"));
  }

  // No field for the user is made, so tryToCheckInAsset has to find checked-out records by the
  // date. It searches only by an indexed field; without the last two steps it would return before
  // looking at a record.
  void addCheckOutFields() {
    CInterfacePtr<ITableLayout> layout = layoutOf(catalog(), LayoutKind::kRecords);
    ASSERT_EQ(layout->createField(kCheckOutAsset, u"Copy", {BaseType::kData, {}}), S_OK);
    ASSERT_EQ(layout->createField(kCheckOutDate, u"Since", {BaseType::kDate, {}}), S_OK);
    ASSERT_EQ(layout->setIndexKind(kCheckOutDate, index_bits::kWholeValue), S_OK);
    ASSERT_EQ(layout->buildIndex(kCheckOutDate, index_bits::kWholeValue, nullptr, false), S_OK);
  }

  CSelectionHelper helper(IAssetAccess* destination = nullptr) {
    return {model_.session, env_,  catalog(),   collection_->peekIAssetTagCollection(),
            categories(),   &ids_, destination, false};
  }

  int32_t storedSize() const {
    int32_t size = -1;
    record(ids_[0]).as<IAssetInformation>()->getLong(kDataSize, &size);
    return size;
  }

  int32_t countRecords() const {
    int32_t count = -1;
    database_.table().as<IIDList>()->getCount(&count);
    return count;
  }

  /// Presses the button of the history dialog for the oldest version, and agrees to every question.
  void useHistory(int32_t button) {
    constexpr int32_t kList = 11;
    constexpr int32_t kAgree = 2;
    const WhenDialogShows user([&](CUI_Dialog& history) {
      history.GetItemPane<CUI_ListControl>(kList)->GetListview()->SelectOne(std::ssize(stores_->asset->versions) - 1);
      // The button may bring up a question that holds up ListenForMessage until it is answered. So
      // the timer has to run before the message is sent, and looks every 20 ms for a visible
      // dialog in front that isn't the history itself.
      gui::Timer agree([&] {
        CUI_Dialog* front = frontDialog();
        if (front != &history && front->GetWindow()->IsVisible()) clickItem(*front, kAgree);
      });
      agree.start(std::chrono::milliseconds(20));
      ZT_Message message(nullptr, kMessageType_Control, button);
      history.ListenForMessage(message);
      history.EndDialog(kDialogOK);
    });
    EXPECT_TRUE(helper().ShowHistoryOfSelectedAssets());
    EXPECT_EQ(pendingErrorCode(), 0);
  }

  std::vector<int32_t> ids_;
  std::optional<VersioningStores> stores_;
};

TEST_F(VersionedRecord, IsCheckedInByCatalogingItsWorkingCopyOrOnRequest) {
  addCheckOutFields();
  for (const bool byCataloging : {true, false}) {
    SCOPED_TRACE(byCataloging);
    // The two texts differ in length, 6 and 9 bytes, so the stored size shows in both rounds
    // whether the record was read again.
    const std::string content = byCataloging ? "second" : "the third";
    ASSERT_TRUE(helper(access("work")).CheckOutSelectedAssets());
    ASSERT_FALSE(CSelectionHelper::isNotCheckedOut(catalog(), record(ids_[0]), false));
    files_.write("work/plan.txt", content);
    const CXString user = u"ann";
    if (byCataloging) {
      run("work/plan.txt");
    } else {
      EXPECT_TRUE(helper().CheckInSelectedAssets(env_, &user, &user, false));
    }
    EXPECT_TRUE(CSelectionHelper::isNotCheckedOut(catalog(), record(ids_[0]), false));
    EXPECT_EQ(files_.read("plan.txt"), content);
    EXPECT_EQ(storedSize(), std::ssize(content));
    // A second record would mean that the working copy was cataloged as an asset of its own.
    EXPECT_EQ(countRecords(), 1);
  }
  EXPECT_EQ(stores_->asset->versions.size(), 3u);
}

TEST_F(VersionedRecord, StaysCheckedOutWhileItsWorkingCopyIsWritten) {
  addCheckOutFields();
  ASSERT_TRUE(helper(access("work")).CheckOutSelectedAssets());
  // The open stream stands for an editor that is still writing. The run has to leave both the file
  // and the state of the record alone.
  std::ofstream editor(files_.write("work/plan.txt", "half"), std::ios::app);
  run("work/plan.txt");
  EXPECT_EQ(files_.read("work/plan.txt"), "half");
  EXPECT_FALSE(CSelectionHelper::isNotCheckedOut(catalog(), record(ids_[0]), false));

  editor << " and the rest";
  // Closing writes out the buffered text and releases the file, so that the next run can check it
  // in.
  editor.close();
  run("work/plan.txt");
  EXPECT_EQ(files_.read("plan.txt"), "half and the rest");
  EXPECT_EQ(countRecords(), 1);
}

TEST_F(VersionedRecord, IsReadAgainWhenAVersionGoesAndDeletedWithTheLast) {
  constexpr int32_t kDelete = 4;
  stores_->asset->versions = {{1}, {2}};
  // The new text has 7 bytes where the cataloged one had 3, so the size tells that deleting one of
  // the two versions made the record read the file again.
  files_.write("plan.txt", "changed");
  useHistory(kDelete);
  EXPECT_EQ(storedSize(), 7);
  useHistory(kDelete);
  EXPECT_EQ(countRecords(), 0);
}

}  // namespace
