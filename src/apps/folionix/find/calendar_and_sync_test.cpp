/*
 * Runs a real window on a catalog of files from a temporary folder, to check the calendar, dragged
 * categories and automatic synchronizing. The fixture writes files with chosen times, catalogs
 * their folder and keeps the program's events running until the work is done. Tests of due
 * categories pass the time in, so they need not wait for a clock. Files are added after cataloging
 * to show what a later synchronization takes in.
 */
#include <semaphore>
#include <thread>

#include "apps/folionix/categories/auto_sync.h"
#include "apps/folionix/categories/calendar_view.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/find/window_test_support.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "base/time/time_value.h"
#include "framework/menus/menu.h"
#include "platform/system/file_system.h"
#include "tests/support/gui_input.h"
#include "tests/support/results.h"
#include "tests/support/silent_disk.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/dialog.h"

namespace {

constexpr uint32_t kHour = 3600;
constexpr uint32_t kSyncStart = 1'000'000;

class CatalogedFolder : public WindowOnCatalog {
 protected:
  // The content follows from the name, which lets a test recognize a copy. The given time is the
  // one the calendar test counts by.
  void addFile(const std::string& name, uint32_t time) {
    ASSERT_TRUE(platform::setFileTimes(folder.write(name, "Text of " + name), platform::Timestamp{time}, {}));
  }
  void catalogFolder() {
    open();
    window->CatalogPaths({folder.path()});
    finishCataloging();
  }
  // Cataloging goes on while events are handled, so the test has to run them until it ends.
  void finishCataloging() {
    ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  }
  /// A busy machine may take its time to answer for the folder.
  void finishDueSynchronising() {
    // The check is repeated, since one call may return before the folder has answered. It stops as
    // soon as cataloging begins.
    ASSERT_TRUE(program.runUntil([&] {
      window->GetAutoSync()->AutoSyncCheckAll(kSyncStart + 1);
      return window->IsCataloging();
    }));
    finishCataloging();
  }
  int32_t folderCategory() {
    int32_t category = 0;
    // Goes in as the room for one result and comes back as the number found.
    int32_t count = 1;
    EXPECT_OK(categories()->findCategoriesByName(category_match::kEquals, platform::fileName(folder.path()), &category,
                                                 &count));
    EXPECT_EQ(count, 1);
    return category;
  }
  /// From `kSyncStart` on, each hour.
  void synchronise(int32_t category) {
    using namespace category_field_uid;
    ASSERT_OK(categories()->setBoolValue(category, kAutoSyncOn, true));
    ASSERT_OK(categories()->setDateValue(category, kAutoSyncNextStart, kSyncStart));
    // The period is in milliseconds, while the start is in seconds.
    ASSERT_OK(categories()->setLongValue(category, kAutoSyncPeriod, kHour * 1000));
  }
  CInterfacePtr<ICategories> categories() { return finding::membersOf(window->GetCollection()).front().categories; }
  int32_t countRecords() { return window->GetFirstRecordView()->GetCollectionData()->CountTotalRecords(); }

  const TempFolder folder;
};

TEST(CalendarPage, KnowsItsDaysAndItsLimits) {
  EXPECT_EQ((CalendarPage{2024, 2}).countCells(), 29);
  // 1 September 2024 is a Sunday: the last column if weeks begin on Monday (0), the first if they
  // begin on Sunday (6).
  EXPECT_EQ((CalendarPage{2024, 9}).firstColumn(0), 6);
  EXPECT_EQ((CalendarPage{2024, 9}).firstColumn(6), 0);
  // December 2105 and January 1971 are the outermost pages.
  EXPECT_FALSE((CalendarPage{2105, 12}).canStep(1));
  EXPECT_FALSE((CalendarPage{1971, 1}).canStep(-1));
  CalendarPage page{2024, 1};
  // Going back from January crosses into December 2023, whose last second is the one before 1
  // January 2024.
  page.step(-1);
  EXPECT_EQ(page.wholePeriod().last + 1, uiuTimeFromDate(2024, 1, 1));
}

TEST_F(CatalogedFolder, TheCalendarCountsAndFindsTheFilesOfEachDay) {
  addFile("first.txt", uiuTimeFromDate(2020, 3, 1));
  addFile("noon.txt", uiuTimeFromDate(2020, 3, 31) + 12 * kHour);
  // The last second of March, next to a file of the first second of April, shows that the days are
  // divided exactly at midnight.
  addFile("last.txt", uiuTimeFromDate(2020, 4, 1) - 1);
  addFile("april.txt", uiuTimeFromDate(2020, 4, 1));
  addFile("june.txt", uiuTimeFromDate(2020, 6, 9));
  catalogFolder();
  window->DoMenuCommand(kCmd_ToggleCalendar);
  auto* calendar = dynamic_cast<CCalenderSubView*>(window->FindMiniView(CCalenderSubView::kViewID));
  ASSERT_TRUE(calendar);
  const ZT_Ref<ZT_Menu> fields(new ZT_Menu);
  fields->CreateNewPlatformMenu(0, {});
  calendar->FillViewSetMenu(fields.get());
  const auto& items = fields->GetMenuHandle()->items;
  // Found by its text, because the command numbers belong to the calendar.
  const auto modified = std::ranges::find(items, u"Asset Modification Date", &gui::MenuItem::text);
  ASSERT_NE(modified, items.end());
  calendar->OnViewSetChosen(modified->command, 0, fields.get());

  const auto clickCell = [&](int32_t cell) {
    click(*calendar->GetPlatformWindow(), calendar->GetCellRect(cell).GetLeftTop() + ZT_Point(4, 4));
    settleEvents();
  };
  calendar->ShowPage({2020, 3, false});
  calendar->ReadCounts();
  EXPECT_EQ(calendar->GetCount(1), 1);
  EXPECT_EQ(calendar->GetCount(30), 0);
  EXPECT_EQ(calendar->GetCount(31), 2);
  clickCell(1);
  ZT_M_Commander::SwitchTarget(calendar);
  for (const char* key : {"Right", "Return"}) pressKey(key);
  settleEvents();
  EXPECT_EQ(found(), 2);

  // A page of a whole year, whose cells are months: March holds three files and the title counts
  // all five.
  calendar->ShowPage({2020, 1, true});
  calendar->ReadCounts();
  EXPECT_EQ(calendar->GetCount(3), 3);
  EXPECT_EQ(calendar->GetCount(CCalenderSubView::kTitleCell), 5);
  // Dragged backwards, from May to March.
  dragMouse(*calendar->GetPlatformWindow(), calendar->GetCellRect(5).GetLeftTop() + ZT_Point(4, 4),
            calendar->GetCellRect(3).GetLeftTop() + ZT_Point(4, 4));
  settleEvents();
  // The range is kept as its first month and the month after its last. It covers March to May, so
  // it finds 3 + 1 files and not the one of June.
  EXPECT_EQ(calendar->GetSelection(), (std::set{3, 6}));
  EXPECT_TRUE(calendar->SearchSelected());
  EXPECT_EQ(found(), 4);

  close();
  open();
  calendar = dynamic_cast<CCalenderSubView*>(window->FindMiniView(CCalenderSubView::kViewID));
  ASSERT_TRUE(calendar);
  EXPECT_EQ(calendar->GetPage().year, 2020);
}

TEST_F(CatalogedFolder, ADraggedCategoryIsAFolderThatFillsAtTheDrop) {
  addFile("a.txt", kHour);
  catalogFolder();
  const finding::Member member = finding::membersOf(window->GetCollection()).front();
  const int32_t category = folderCategory();
  // A name that would lead out of the folder if it were used as a path. The copy is called "__"
  // instead.
  ASSERT_OK(member.categories->renameCategory(category, ".."));
  CTreeView& tree = *window->GetCategoryView()->GetCurrentTree();
  tree.SelectEntries(std::array{CategoryKey{category, member.catalogID}});

  std::vector<std::string> copies;
  // Once the path is asked for before the drop, when the folder must still be empty, and once only
  // after it.
  for (const bool asksBeforeTheDrop : {true, false}) {
    DraggedFolders dragged;
    const auto path = [&] { return dragged.GetPaths(window->GetSession(), tree.GetOutline()).value().at(0); };
    EXPECT_TRUE(!asksBeforeTheDrop || platform::listFolder(path()).value().empty());
    dragged.NoteDrop(window->GetSession(), tree.GetOutline());
    copies.push_back(path());
    EXPECT_EQ(platform::fileName(copies.back()), "__");
  }
  // A file manager may still be copying both.
  for (const std::string& copy : copies) EXPECT_EQ(platform::readFile(copy + "/a.txt", 100), "Text of a.txt");
}

TEST(AutoSync, TheNextStartMovesByWholePeriods) {
  // The period of 10,000 ms is 10 seconds: from 1000 the starts are 1010, 1020 and 1030, and 1030
  // is the first after 1025.
  EXPECT_EQ(AutoSyncNextStart(1000, 10'000, 1025), 1030u);
  // A start that lies ahead stays as it is.
  EXPECT_EQ(AutoSyncNextStart(2000, 10'000, 1025), 2000u);
  // A period below one second, or a negative one, gives the current time.
  EXPECT_EQ(AutoSyncNextStart(1000, 999, 1025), 1025u);
  EXPECT_EQ(AutoSyncNextStart(1000, -5000, 1025), 1025u);
}

TEST_F(CatalogedFolder, ADueFolderCategoryTakesInANewFileEvenBehindOneThatCannotStart) {
  // This category is due as well but has no folder to read, and it must not keep the other from
  // its turn.
  const int32_t plain = catalog.addCategory("No folder");
  addFile("old.txt", kSyncStart);
  catalogFolder();
  const int32_t category = folderCategory();
  for (const int32_t id : {plain, category}) synchronise(id);
  addFile("new.txt", kSyncStart);

  // One second too early, so nothing may start.
  window->GetAutoSync()->AutoSyncCheckAll(kSyncStart - 1);
  EXPECT_FALSE(window->IsCataloging());
  finishDueSynchronising();
  EXPECT_EQ(countRecords(), 2);
  uint32_t next = 0;
  ASSERT_OK(categories()->getDateValue(category, category_field_uid::kAutoSyncNextStart, &next));
  EXPECT_GT(next, kSyncStart);
  // The next start stays on the hourly grid counted from kSyncStart.
  EXPECT_EQ((next - kSyncStart) % kHour, 0u);
}

TEST_F(CatalogedFolder, ALockedCatalogAsksForItsPasswordBeforeItTakesInWhatSomebodySynchronizes) {
  const auto givePassword = [](CUI_Dialog& dialog) {
    constexpr int32_t kPassword = 11;
    dialog.SetItemText(kPassword, "sesame");
    dialog.EnableButtons();
    clickItem(dialog, kDialogOK);
  };
  std::optional<WhenDialogShows> user(std::in_place, givePassword);
  ASSERT_OK(catalog->setWriteAccessPassword("sesame"));
  addFile("old.txt", kHour);
  catalogFolder();
  close();
  open();
  // Puts a new helper in place to answer the password dialog of the reopened window.
  user.emplace(givePassword);
  addFile("new.txt", kHour);
  const int32_t catalogID = finding::membersOf(window->GetCollection()).front().catalogID;
  window->GetCategoryView()->GetCurrentTree()->SelectEntries(std::array{CategoryKey{folderCategory(), catalogID}});
  window->GetAutoSync()->AutoSyncRunSelected();
  // Waits for the record itself, since cataloging need not have begun when the call returns.
  ASSERT_TRUE(program.runUntil([&] { return countRecords() == 2; }));
  finishCataloging();
}

TEST_F(CatalogedFolder, ADueFolderOnASilentDiskHoldsNobodyUp) {
  addFile("old.txt", kSyncStart);
  catalogFolder();
  synchronise(folderCategory());
  addFile("new.txt", kSyncStart);
  SilentDisk disk(folder.path());
  // Left before the thread starts, since a thread that is not joined would end the program.
  if (!disk.isMounted()) GTEST_SKIP() << "may not mount";

  std::binary_semaphore checked(0);
  std::thread end([&] {
    // If the check hangs on the disk, the wait fails after a minute and the disk is removed
    // anyway, so the test fails instead of standing still.
    EXPECT_TRUE(checked.try_acquire_for(std::chrono::minutes(1)));
    disk.remove();
  });
  window->GetAutoSync()->AutoSyncCheckAll(kSyncStart + 1);
  checked.release();
  end.join();
  // With the disk gone the folder answers again, and the category that is still due takes in the
  // new file.
  finishDueSynchronising();
  EXPECT_EQ(countRecords(), 2);
}

}  // namespace
