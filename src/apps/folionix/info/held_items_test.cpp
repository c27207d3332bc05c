// What somebody is choosing for a record while others delete it.
#include "apps/folionix/info/info_pane.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/shell/commands.h"
#include "platform/gui/combo_widget.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using namespace std::chrono_literals;

/// The information stands in for the list, and goes on to the next record by itself.
class HeldItems : public testing::Test {
 protected:
  HeldItems() {
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    records_testing::OpenCatalog catalog(path_);
    for (const char* name : {"gone", "left"}) catalog.add(name, [](IAssetTag*) {});
    catalog.collection->close();
    desk_.emplace(std::vector{path_});
    desk_->select({0});
    desk_->window->DoMenuCommand(kCmd_ShowInformationView);
    require(desk_->runUntil([&] { return shown() == "gone" && !contents().IsLoading(); }));
  }

  CInfoContents& contents() const {
    return desk_->window->GetCurrentRecordView()->GetInfoPane()->GetInfoView().GetContents();
  }
  std::string shown() const {
    const auto item = contents().GetShownItems().only();
    return item ? item->name().toUtf8() : "";
  }
  void othersDeleteTheRecord() const {
    const ShownItems& items = contents().GetShownItems();
    ASSERT_EQ(items.fetch(items.ids().front())->tag()->deleteRecord(), S_OK);
  }
  /// Longer than the program takes to follow.
  void wait() {
    bool isOver = false;
    gui::Timer end([&] { isOver = true; });
    end.startOnce(700ms);
    require(desk_->runUntil([&] { return isOver; }));
  }

  const records_testing::StartedModel model_;
  const TempFolder folder_;
  const std::string path_ = folder_ / "Test.kcf";
  std::optional<InfoDesk> desk_;
};

TEST_F(HeldItems, AnEntryOfAnOpenListGoesToNoOtherRecord) {
  contents().FocusRow(*contents().FindRow(kLabel));
  pressKey("Alt+Down");
  ASSERT_TRUE(desk_->runUntil(gui::isListOpen));
  othersDeleteTheRecord();
  wait();
  for (const char* key : {"Home", "Return"}) pressKey(key);
  EXPECT_TRUE(desk_->runUntil([] { return !gui::isListOpen(); }));
  EXPECT_TRUE(contents().FindRow(kLabel)->IsModified());
  EXPECT_NE(shown(), "left");

  const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, 1); });
  EXPECT_TRUE(desk_->runUntil([&] { return shown() == "left"; }));
  EXPECT_FALSE(contents().IsModified());
}

TEST_F(HeldItems, ADialogIsAboutTheRecordForWhichItWasOpened) {
  bool hasMovedOn = false;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    othersDeleteTheRecord();
    wait();
    hasMovedOn = shown() == "left";
    clickItem(dialog, 1);
  });
  dlgShowDialog(kDlgIconQuestion, u"Record a sound", kDlgOK);
  EXPECT_FALSE(hasMovedOn);
  EXPECT_TRUE(desk_->runUntil([&] { return shown() == "left"; }));
}

}  // namespace
