// Whose information is shown when the keyboard goes from the records to the related ones, each with their selection.
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/info/info_window.h"
#include "apps/folionix/records/related_records_view.h"
#include "apps/folionix/shell/commands.h"
#include "tests/support/test_resources.h"

namespace {

using namespace info_testing;
using records_testing::OpenCatalog;

TEST(InfoOfTwoRecordViews, IsThatOfTheViewWithTheKeyboard) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::string path = folder / "Test.kcf";
  {
    OpenCatalog catalog(path);
    catalog.add("album", records_testing::linksTo({catalog.add("photo")}));
    catalog.collection->close();
  }
  InfoDesk desk({path});
  desk.window->DoMenuCommand(kCmd_ToggleRelatedRecords);
  CRelatedRecordsView& related = *desk.window->FindRelatedRecordsView();
  related.SetRecordFilter(u"Contained Assets");
  desk.show({1});
  require(desk.runUntil([&] { return related.GetCollectionData()->CountRecords() == 1; }));

  const auto name = [](const CInfoView& view) {
    const auto item = view.GetShownItems().only();
    return item ? item->name() : CXString();
  };
  const CInfoView& panel = desk.view();
  const CInfoView& window =
      *CInfoWindow::OpenInfoWindow(*desk.window, LayoutKind::kRecords, panel.GetShownItems().ids())->GetInfoView();
  const auto bothShowThatOf = [&](CRecordView& records, const char* record) {
    return desk.runUntil([&] {
      // The window's activation may come late, and gives the keyboard back to where it was.
      if (!records.HasKeyboard()) records.FocusRecords();
      return name(panel) == record && name(window) == record;
    });
  };
  desk.window->Select();
  related.GetRecordList()->SelectOne(0);
  EXPECT_TRUE(bothShowThatOf(related, "photo"));
  // It is selected already, as it is for a click on it.
  EXPECT_TRUE(bothShowThatOf(*desk.window->GetFirstRecordView(), "album"));
  EXPECT_TRUE(bothShowThatOf(related, "photo"));
}

}  // namespace
