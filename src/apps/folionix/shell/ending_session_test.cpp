// What is left of people's typing when the computer is shut down.
#include <algorithm>

#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "model/catalog/catalog.h"
#include "model/record/records_test_support.h"
#include "platform/gui/idle_timer.h"
#include "services/databases/unsaved_changes.h"
#include "tests/support/failing_disk.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/test_catalog.h"

namespace {

// Types a caption into two catalogs, ends the session and reads the captions back from the files.
// Without an argument the first catalog's disk goes on failing to the end; with "answers again" it
// recovers before the session ends; with "locked" it never fails, but that catalog has a password.
const ProcessStep kEndSession("endSession", [](const StepArguments& arguments) {
  const bool isBack = std::ranges::count(arguments, "answers again") > 0;
  const bool isLocked = std::ranges::count(arguments, "locked") > 0;
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const TestCatalog failing;
  const TestCatalog sound;
  const ZT_Startup startup(nullptr, u"", gui::WindowState::kNormal, true);
  CApplication application({}, nullptr);
  ZT_M_Commander::SwitchTarget(&application);
  application.SetMainFrameWindow(new ZT_MDIMainWindow(&application, {20, 20}, {1400, 1000}, "Test"));
  bool isLate = false;
  gui::Timer limit([&isLate] { isLate = true; });
  limit.startOnce(std::chrono::minutes(2));
  // Also returns once the two minutes are over, so what was waited for has to be checked
  // afterwards where it matters.
  const auto runUntil = [&](const auto& done) {
    while (!isLate && !done()) application.HandleNextEvent(true);
  };
  // Leaves the typed caption unsaved in the information panel: the row still has the focus and the
  // contents count as modified when the window is returned.
  const auto openAndType = [&](const TestCatalog& catalog) -> CCollectionWindow& {
    catalog.addRecord("photo");
    // The address tells the two catalogs apart; only the first is ever locked.
    if (isLocked && &catalog == &failing) catalog->setWriteAccessPassword("sesame");
    catalog->closeCatalog();
    CCollectionWindow* const window = application.OpenLocalCatalog(catalog.path());
    window->DoMenuCommand(kCmd_SelectAll);
    const auto* panel = dynamic_cast<CInfoSubView*>(window->FindMiniView(CInfoSubView::ViewID(LayoutKind::kRecords)));
    CInfoContents& contents = panel->GetInfoView()->GetContents();
    // The selection reaches the panel through events. Before its one record is loaded, the
    // caption's row may not be there to be focused.
    runUntil([&] { return contents.GetShownItems().size() == 1 && !contents.IsLoading(); });
    window->GetPlatformWindow()->activateWindow();
    settleEvents();
    contents.FocusRow(*contents.FindRow(record_field_uid::kCaption));
    typeText(u"typed");
    settleEvents();
    EXPECT_TRUE(contents.IsModified());
    return *window;
  };

  // Held only to reach the database in the loop below, and let go before the session ends.
  CRefPtr<CCatalog> catalog = openAndType(failing).GetCatalogAt(0);
  openAndType(sound);
  std::optional<FailingDisk> disk;
  // One failed read need not break off the database, so each round puts a failing disk in place
  // and tries to save a record, until the break shows or 100 rounds are over. A round whose new
  // record already fails goes straight to the next check.
  for (int attempt = 0; !isLocked && attempt < 100 && !duIsBrokenOff(shell::databaseOf(catalog)); ++attempt) {
    const ErrorSilencer mayFail;
    CInterfacePtr<IAssetTag> tag;
    disk.emplace(failing.path(), FailingDisk::Fails::kReading, 2);
    if (FAILED(catalog->peekICatalog()->newAssetTag(tag.out()))) continue;
    tag.as<IAssetInformation>()->setString(record_field_uid::kRecordName, u"lost");
    tag->saveRecord();
  }
  // Tells a database that broke off from a loop that merely ran out of rounds.
  ASSERT_TRUE(isLocked || duIsBrokenOff(shell::databaseOf(catalog)));
  catalog = nullptr;
  // Without an argument the disk is replaced by one with the default way of failing. For "locked"
  // there is none yet, and the reset does nothing. The cast to void gives both branches the same
  // type.
  isBack || isLocked ? disk.reset() : void(disk.emplace(failing.path()));
  gui::IdleTimer idle([&application] { application.OnIdle(); });
  idle.start(std::chrono::milliseconds(100));
  // The longer time is for the run in which the first catalog is expected to be saved as well.
  application.EndSession(std::chrono::seconds(isBack ? 60 : 1));
  runUntil([&] { return application.IsQuitting() && application.GetCollectionWindows().empty(); });
  EXPECT_TRUE(application.IsQuitting());

  for (const TestCatalog* catalog : {&sound, &failing}) {
    // What became of the first catalog is only checked after its disk has recovered, not in the
    // "locked" run.
    if (catalog == &failing && !isBack) continue;
    const records_testing::OpenCatalog saved(catalog->path(), /*create=*/false);
    CInterfacePtr<IAssetTag> photo;
    CXString caption;
    // ID 1 is the record that openAndType added.
    ASSERT_TRUE(SUCCEEDED(saved.collection->peekIAssetTagCollection()->getAssetTagByID(1, nullptr, photo.out())));
    EXPECT_TRUE(SUCCEEDED(photo.as<IAssetInformation>()->getString(record_field_uid::kCaption, &caption)));
    EXPECT_EQ(caption, "typed");
    saved.collection->reset();
  }
});

TEST(EndingSession, SavesWhatWasTypedAlsoBesideACatalogWhoseDiskFails) { EXPECT_TRUE(kEndSession.run()); }

TEST(EndingSession, SavesWhatWasTypedAlsoBesideACatalogThatWantsItsPassword) {
  EXPECT_TRUE(kEndSession.run({"locked"}));
}

TEST(EndingSession, SavesWhatWasTypedOnceTheDiskAnswersAgain) { EXPECT_TRUE(kEndSession.run({"answers again"})); }

}  // namespace
