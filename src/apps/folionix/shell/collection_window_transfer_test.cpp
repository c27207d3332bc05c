// Records between windows, and what a window's panels and extensions see of it.
#include <gmock/gmock.h>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_transfer.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/java_host.h"
#include "apps/folionix/shell/panel_row.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "framework/text/text_field.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_notifications.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "platform/system/file.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"

using records_testing::require;
using testing::ElementsAre;

namespace {

/// Notes whether the window took input when the compaction of its catalog began.
class CompactionWatch final : public ComObject<INotifyDBProperties> {
 public:
  // The window is held by reference, so the watch must not outlive it.
  explicit CompactionWatch(const ZT_Window& window) : window_(window) {}

  HRESULT nameChanged(const CXString&) override { return S_OK; }
  HRESULT writeAccessPasswordChanged() override { return S_OK; }
  HRESULT catalogPropertiesChanged() override { return S_OK; }
  HRESULT isDamaged() override { return S_OK; }
  HRESULT userPermsChanged() override { return S_OK; }
  // The notice that access is lost comes as the compaction starts, so the window is asked at that
  // very moment. The later notice that access is back leaves the value as it is.
  HRESULT accessibleHasChanged(bool accessible) override {
    if (!accessible) tookInput = !window_.IsInputBlocked();
    return S_OK;
  }

  // Stays empty until access is lost. An empty value is equal to neither true nor false, so a
  // compaction that never begins fails the test too.
  std::optional<bool> tookInput;

 private:
  const ZT_Window& window_;
};

// Gives each test two catalog files, the first with the records a to d and the second empty, and
// closes every window that went through keep() at the end.
class Windows : public GuiTest {
 protected:
  Windows() {
    // Names of one letter let namesIn() show both the records and their order in one short string.
    for (const char* name : {"a", "b", "c", "d"}) first.addRecord(name);
    first->closeCatalog();
    second->closeCatalog();
  }

  ~Windows() override {
    // A test that stops early at an ASSERT leaves its host installed. That host is a local of the
    // test and already gone by now, so it has to be out before closing the windows could call it.
    JavaHost::install(nullptr);
    // A window may have gone already, which its weak pointer tells. After DoClose events run until
    // the last owner has let go, so that no window reaches into the next test.
    for (const auto& each : opened) {
      if (const auto window = each.lock()) window->DoClose();
      runUntil([&] { return each.expired(); });
    }
  }

  // Notes the window for the destructor and lets waiting events run, so that a test begins with a
  // window at rest. Windows made in other ways than by open(), such as a duplicate, have to pass
  // through here as well.
  CCollectionWindow* keep(CCollectionWindow* window) {
    require(window != nullptr);
    opened.push_back(window->GetWeakPointer());
    settleEvents();
    return window;
  }

  // Each call builds a collection of its own around the catalog file, so two windows share records
  // only through the catalog or the clipboard. The pointer returned does not own the window.
  CCollectionWindow* open(const TestCatalog& catalog) {
    CRefPtr<CMultiCatalogCollection> collection;
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    require(collection->addCatalogCollection(shell::openCatalogFile(catalog.path())));
    auto* window = new CCollectionWindow(&application);
    require(window->OpenCollection(collection, nullptr));
    return keep(window);
  }

  static CRecordListView& listOf(CCollectionWindow* window) { return *window->GetFirstRecordView()->GetRecordList(); }

  // Joins the names in the order of the collection, so the untouched first catalog gives "abcd"
  // and an empty one "". The count comes from the view's data, the records from the collection.
  static std::string namesIn(CCollectionWindow* window) {
    std::string names;
    CRefPtr<CRecord> record;
    for (int32_t index = 0; index < window->GetFirstRecordView()->GetCollectionData()->CountRecords(); ++index) {
      require(window->GetCollection()->getRecord(index, record.out()));
      names += records_testing::nameOf(record);
    }
    return names;
  }

  // Positions count from 0 in the order shown: {0, 2} of "abcd" selects a and c. They are turned
  // into records before the selection changes.
  static void select(CCollectionWindow* window, std::initializer_list<int32_t> positions) {
    std::vector<tRecordRec> records;
    for (const int32_t index : positions) {
      records.push_back(window->GetFirstRecordView()->GetCollectionData()->GetRecordAt(index).value());
    }
    listOf(window).SelectRecords(records);
  }

  // Drags what is selected in one list onto the item at a position of the other, at an offset of
  // 30 and 60 from its top left corner. It drops only if the target accepts on entering, and
  // otherwise leaves, so each entering has its end. The result is the effect offered on entering.
  static uint32_t drag(CCollectionWindow* from, CCollectionWindow* to, int32_t position) {
    ZT_Rect place;
    require(listOf(to).GetItemRect(position, place));
    const gui::DragState state{listOf(to).GetPlatformWindow()->toScreen(place.GetLeftTop() + ZT_Point(30, 60)), 0,
                               gui::kDropCopy};
    const auto& data = static_cast<ZT_IDataObject&>(*listOf(from).GetIDataObject());
    CDropTarget& target = *listOf(to).GetDropTarget();
    const uint32_t effect = target.dragEnter(data, state);
    effect == gui::kDropNone ? target.dragLeave() : void(target.drop(data, state));
    return effect;
  }

  records_testing::StartedModel model;
  TestCatalog first;
  TestCatalog second;
  // Weak, so that the fixture keeps no window alive and the destructor can see when one is really
  // gone.
  std::vector<std::weak_ptr<ZT_Window>> opened;
};

// Cutting takes records out of one window's collection but leaves them in the catalog. That is why
// the twin can paste a and c while the first window still shows "bd".
TEST_F(Windows, CutRecordsComeBackOnceUnlessTheyHaveBeenDeleted) {
  CCollectionWindow* window = open(first);
  select(window, {0, 2});
  window->DoMenuCommand(kCmd_Cut);
  EXPECT_EQ(namesIn(window), "bd");

  CCollectionWindow* twin = keep(window->DuplicateWindow());
  EXPECT_EQ(namesIn(twin), "bd");
  twin->DoMenuCommand(kCmd_Paste);
  // The second paste finds both records there already and must not add them again.
  twin->DoMenuCommand(kCmd_Paste);
  // Only the set of names counts here, not where the paste puts the records.
  EXPECT_THAT(namesIn(twin), testing::UnorderedElementsAre('a', 'b', 'c', 'd'));
  EXPECT_EQ(namesIn(window), "bd");

  // The paste leaves its two records selected. The first of them, a, is now deleted from the
  // catalog, so of the two on the clipboard only c can still come back.
  const CCollectionData& data = *twin->GetFirstRecordView()->GetCollectionData();
  ASSERT_EQ(data.CountSelected(), 2);
  ASSERT_EQ(data.GetAssetTag(data.GetSelectedRecords().front())->deleteRecord(), S_OK);
  window->DoMenuCommand(kCmd_Paste);
  EXPECT_THAT(namesIn(window), testing::UnorderedElementsAre('b', 'c', 'd'));
}

// The target window does not have the catalog of the copied records, so pasting has to bring
// copies into its own catalog, and it asks before doing so.
TEST_F(Windows, RecordsOfAnotherCatalogAreImportedAfterAQuestion) {
  CCollectionWindow* source = open(first);
  CCollectionWindow* target = open(second);
  select(source, {1, 3});
  source->DoMenuCommand(kCmd_Copy);
  // In the second round b and d are in the target's catalog already, but a search that matches
  // nothing has emptied the list. The pasted records must show all the same, though they do not
  // match the search.
  for (const bool amongFound : {false, true}) {
    if (amongFound) target->GetFirstRecordView()->QuickSearch("lost");
    ASSERT_EQ(namesIn(target), "");
    // The answer has to stand ready before the paste, which brings up the question.
    const WhenDialogShows answer([](CUI_Dialog& dialog) { clickItem(dialog, kDialogOK); });
    target->DoMenuCommand(kCmd_Paste);
    // The import may go on after the command has returned, so its result is waited for.
    EXPECT_TRUE(runUntil([&] { return namesIn(target) == "bd"; })) << amongFound;
  }
  EXPECT_EQ(namesIn(source), "abcd");

  const CCollectionData& data = *source->GetFirstRecordView()->GetCollectionData();
  const gui::DataBytes ids = gui::clipboardData(record_transfer::idFormat()).value();
  // Each cut-off form of the clipboard data, from no bytes to one byte short, must give no records
  // at all rather than the first few.
  for (size_t length = 0; length < ids.size(); ++length) {
    EXPECT_TRUE(record_transfer::unpackIDs(data, std::span(ids).first(length)).own.empty()) << length;
  }
}

// The caption is typed into the panel and never saved by the test. The copy in the other catalog
// must have it nevertheless.
TEST_F(Windows, RecordsTakeAlongWhatIsBeingEdited) {
  CCollectionWindow* source = open(first);
  CCollectionWindow* target = open(second);
  select(source, {1});
  source->DoMenuCommand(kCmd_Copy);
  auto& panel = dynamic_cast<CInfoSubView&>(*source->FindMiniView(CInfoSubView::ViewID(LayoutKind::kRecords)));
  const CInfoContents& contents = panel.GetInfoView()->GetContents();
  // The panel fills itself while events run. Its caption row can be looked up only once the
  // selected record is shown.
  ASSERT_TRUE(runUntil([&] { return contents.GetShownItems().size() == 1; }));
  dynamic_cast<ZT_TextField_SingleLine&>(*contents.FindRow(record_field_uid::kCaption)->GetEditor())
      .SetText_Unicode("Harbour");
  // Confirms whichever dialog is in front when it fires, so the test need not know which ones come
  // up or when.
  gui::Timer agreeable([] {
    if (CUI_Dialog* dialog = frontDialog()) clickItem(*dialog, kDialogOK);
  });
  agreeable.start(std::chrono::milliseconds(50));
  target->DoMenuCommand(kCmd_Paste);
  ASSERT_TRUE(runUntil([&] { return namesIn(target) == "b"; }));
  const CCollectionData& data = *target->GetFirstRecordView()->GetCollectionData();
  CXString caption;
  data.GetAssetTag(data.GetRecordAt(0).value())
      .as<IAssetInformation>()
      ->getString(record_field_uid::kCaption, &caption);
  EXPECT_EQ(caption, "Harbour");
}

// The clipboard stands for the records, not for their state when they were copied: b is copied,
// then renamed and saved as "B", and arrives under its new name.
TEST_F(Windows, CopiedRecordsArriveAsTheyAreByThenUnlessTheyHaveBeenDeleted) {
  CCollectionWindow* source = open(first);
  CCollectionWindow* target = open(second);
  const CCollectionData& data = *source->GetFirstRecordView()->GetCollectionData();
  // Pastes into the target, agrees to the question and waits for the names that the target should
  // then have.
  const auto paste = [&](const std::string& expected) {
    const WhenDialogShows answer([](CUI_Dialog& dialog) { clickItem(dialog, kDialogOK); });
    target->DoMenuCommand(kCmd_Paste);
    EXPECT_TRUE(runUntil([&] { return namesIn(target) == expected; })) << namesIn(target);
  };
  select(source, {1});
  source->DoMenuCommand(kCmd_Copy);
  const auto edited = data.GetAssetTag(data.GetRecordAt(1).value());
  edited.as<IAssetInformation>()->setString(record_field_uid::kRecordName, "B");
  ASSERT_EQ(edited->saveRecord(), S_OK);
  paste("B");

  select(source, {2, 3});
  source->DoMenuCommand(kCmd_Copy);
  ASSERT_EQ(data.GetAssetTag(data.GetRecordAt(2).value())->deleteRecord(), S_OK);
  paste("Bcd");
}

// The clipboard holds records of two catalogs here, of which the target window has only one.
TEST_F(Windows, AMixedPasteTellsOfTheRecordsThatItLeavesOut) {
  CCollectionWindow* target = open(second);
  CCollectionWindow* source = open(first);
  select(source, {0});
  source->DoMenuCommand(kCmd_Copy);
  {
    const WhenDialogShows answer([](CUI_Dialog& dialog) { clickItem(dialog, kDialogOK); });
    target->DoMenuCommand(kCmd_Paste);
    // The target's catalog now has its own copy of a, which later is the one record of the mixed
    // selection that belongs there.
    ASSERT_TRUE(runUntil([&] { return namesIn(target) == "a"; }));
  }
  ASSERT_TRUE(source->AddCatalogCollection(shell::openCatalogFile(second.path())));
  // The added catalog's record is in the list only after finding again: a to d from the first
  // catalog and the copy of a from the second make five.
  source->GetFirstRecordView()->FindRecords();
  select(source, {0, 1, 2, 3, 4});
  source->DoMenuCommand(kCmd_Copy);
  // An error that is pending keeps out others until the program has shown it, which no program does here.
  gui::post([] { uerResetError_func(); });
  target->DoMenuCommand(kCmd_Paste);
  std::optional<int32_t> told;
  // The reset above is only queued, so the code is read through the queue as well, behind it. Read
  // directly, it could still be that of an older error.
  gui::post([&] { told = pendingErrorCode(); });
  ASSERT_TRUE(runUntil([&] { return told.has_value(); }));
  EXPECT_EQ(told, static_cast<int32_t>(shell::ShellError::kForeignRecordsLeftOut));
  // The four records of the first catalog stay out, and the copy of a is there already, so nothing
  // is added.
  EXPECT_EQ(namesIn(target), "a");
}

// The window opened last is in front at first. Dropping a file on the one behind must change that.
TEST_F(Windows, ComeToTheFrontForTheExportThatIsDroppedOnThem) {
  CCollectionWindow* target = open(first);
  CCollectionWindow* front = open(second);
  ASSERT_EQ(ZT_Desktop::Instance()->GetTopRegularWindow(), front);
  target->DropFiles({"/tmp/Records.kre"});
  EXPECT_TRUE(runUntil([&] { return ZT_Desktop::Instance()->GetTopRegularWindow() == target; }));
}

TEST_F(Windows, TakeNoInputWhileTheirCatalogIsCompacted) {
  CCollectionWindow* window = open(first);
  const auto watch = makeObject<CompactionWatch>(*window);
  const auto source = shell::databaseOf(window->GetCatalogAt(0)).as<IUpdateSource>();
  // The listener is known by this interface pointer, so the same cast is used to take it off
  // again.
  ASSERT_EQ(source->addListener(INotifyDBProperties::kIID, static_cast<INotifyDBProperties*>(watch.get())), S_OK);
  const WhenDialogShows answer([](CUI_Dialog& dialog) { clickItem(dialog, kDialogOK); });
  window->DoMenuCommand(kCmd_CompactCatalog);
  // No events run between the command and these checks: when it returns, the compaction has begun
  // and the window takes input again.
  EXPECT_EQ(watch->tookInput, false);
  EXPECT_FALSE(window->IsInputBlocked());
  // The watch refers to the window and must get no more notices once the test has ended.
  source->removeListener(static_cast<INotifyDBProperties*>(watch.get()));
}

TEST_F(Windows, DraggingReordersOnlyUnsortedRecords) {
  CCollectionWindow* window = open(first);
  select(window, {0, 1});
  // Records cannot be dropped on one of themselves: b is among those dragged.
  EXPECT_EQ(drag(window, window, 1), gui::kDropNone);
  // Both go behind c and keep their order, which turns "abcd" into "cabd".
  drag(window, window, 2);
  EXPECT_EQ(namesIn(window), "cabd");
  bool isTold = false;
  const WhenDialogShows reader([&](CUI_Dialog& dialog) {
    isTold = true;
    clickItem(dialog, kDialogOK);
  });
  // The notice may come after the drop has returned, so it is waited for before the next drag.
  EXPECT_TRUE(runUntil([&] { return isTold; })) << "only a saved collection keeps the order";
  settleEvents();  // A record goes beside the one that is drawn there.
  select(window, {1, 3});
  drag(window, window, 0);
  EXPECT_EQ(namesIn(window), "adcb");

  // Sorting by name settles the place of each record, so even a drop on a record that is not being
  // dragged is refused.
  window->GetFirstRecordView()->SortByField(record_field_uid::kRecordName);
  select(window, {0});
  EXPECT_EQ(drag(window, window, 2), gui::kDropNone);
}

// Cutting and pasting within the list of a category changes only the list, not what is filed under
// the category. The user is told so, but just once.
TEST_F(Windows, WhoeverMovesRecordsFromTheListOfACategoryHearsOnceThatThisFilesNothing) {
  CCollectionWindow* window = open(first);
  const CCollectionData& data = *window->GetFirstRecordView()->GetCollectionData();
  CTreeView& tree = *window->GetCategoryView()->GetCurrentTree();
  const auto section = tree.GetOutline().GetSections().front();
  int32_t category = 0;
  // The category "Rome" gets the records a and b, so its list is "ab" and can be told from that of
  // the whole catalog.
  require(SUCCEEDED(section->GetCategories()->createCategory(kTopLevelCategory, "Rome", &category)));
  for (const int32_t position : {0, 1}) {
    const auto record = data.GetAssetTag(data.GetRecordAt(position).value());
    require(SUCCEEDED(record.as<IAssetTagCategories>()->addCategory(category)) && SUCCEEDED(record->saveRecord()));
  }
  int32_t notices = 0;
  const WhenDialogShows reader([&](CUI_Dialog& dialog) {
    ++notices;
    clickItem(dialog, kDialogOK);
  });
  // Always cuts the first record, checks what is left and puts the record back. Events run after
  // each step, which gives a notice the chance to appear.
  const auto cutAndPaste = [&](const std::string& left) {
    select(window, {0});
    window->DoMenuCommand(kCmd_Cut);
    settleEvents();
    EXPECT_EQ(namesIn(window), left);
    window->DoMenuCommand(kCmd_Paste);
    settleEvents();
  };
  cutAndPaste("bcd");
  EXPECT_EQ(notices, 0) << "nobody means a category";

  tree.SelectForOthers({{{category, section->GetCatalogID()}}});
  window->DoMenuCommand(kCmd_FindCategoryRecords);
  ASSERT_EQ(namesIn(window), "ab");
  cutAndPaste("b");
  // The notice is waited for here, so that the next round shows whether a second one follows.
  EXPECT_TRUE(runUntil([&] { return notices > 0; }));
  // The paste has put a behind b, so the first record is now b and cutting it leaves a.
  cutAndPaste("a");
  EXPECT_EQ(notices, 1);
}

// Follows the widths in the window's row through showing two small views, resizing and hiding them
// again.
TEST_F(Windows, SmallViewsShareAColumnAndOnlyTheRecordsGiveRoom) {
  // An empty panel. It takes its ID in the constructor, because ToggleMiniView finds a panel by it
  // when it is to be hidden.
  struct Panel final : CUI_BaseView {
    Panel(ZT_View* superview, const ZT_Size& size, const GUID& id) : CUI_BaseView(superview, "TEST"_fcc, size) {
      id_ = id;
    }
    bool initialize() override { return true; }
  };
  CCollectionWindow* window = open(first);
  // Clears away the small views shown from the start, one by one until their column is gone, so
  // that the row begins with two widths.
  while (const CUI_SplitView* column = static_cast<CPanelRow*>(window->GetSplitView())->FindColumn()) {
    window->RemovePanel(column->GetListOfSubViews().front());
  }
  window->SetWindowState(gui::WindowState::kNormal);
  window->SetSize({1000, 500});
  settleEvents();
  const auto toggle = [&](const GUID& id) {
    window->ToggleMiniView(id, [&](ZT_View* superview, const ZT_Size& size) { return new Panel(superview, size, id); });
  };
  const auto widths = [&] {
    std::vector<int32_t> all;
    for (const CUI_BaseView* panel : window->GetSplitView()->GetListOfSubViews()) all.push_back(panel->Width());
    return all;
  };
  const std::vector<int32_t> before = widths();
  const GUID ids[] = {GUID::generate(), GUID::generate()};
  for (const GUID& id : ids) toggle(id);
  const std::vector<int32_t> beside = widths();
  // Two more panels add just one width, that of their common column. The first view keeps its
  // width, and the second, the records, becomes narrower.
  ASSERT_THAT(beside, ElementsAre(before[0], testing::Lt(before[1]), window->FindMiniView(ids[1])->Width()));

  window->SetSize({1100, 500});
  settleEvents();
  // The 100 that the window gains go to the records alone.
  EXPECT_THAT(widths(), ElementsAre(beside[0], beside[1] + 100, beside[2]));
  window->SetSize({520, 500});
  settleEvents();
  // Even in a narrow window the column keeps a width of at least 160.
  EXPECT_GE(widths().back(), 160);
  window->SetSize({1100, 500});
  settleEvents();
  // Being narrow for a while leaves no trace: at 1100 the widths are the same as before.
  EXPECT_THAT(widths(), ElementsAre(beside[0], beside[1] + 100, beside[2]));
  for (const GUID& id : ids) toggle(id);
  // With both panels hidden the column is gone too, and the records have its room again. The 100
  // more come from the window, which was 1000 wide when first measured.
  EXPECT_THAT(widths(), ElementsAre(before[0], before[1] + 100));
}

TEST_F(Windows, RelatedRecordsFollowTheCatalogsAndTheirSelectionCountsOnceTheyHaveTheKeyboard) {
  CCollectionWindow* window = open(second);
  window->DoMenuCommand(kCmd_ToggleRelatedRecords);
  ASSERT_TRUE(window->AddCatalogCollection(shell::openCatalogFile(first.path())));
  int32_t emptyCatalog = 0;
  window->GetCatalogAt(0, &emptyCatalog);
  window->RemoveCatalog(emptyCatalog);
  // The file is let go only when each collection that has the catalog has dropped it, that of the
  // related records included.
  EXPECT_TRUE(runUntil([&] { return !platform::isFileHeld(second.path()); }));

  CRecordView* records = window->GetFirstRecordView();
  CUI_SplitView* panels = window->GetSplitView();
  // Looked up only now, because a change of catalogs may replace this view with a new one. It
  // stands directly behind the record view.
  auto& related = dynamic_cast<CRecordView&>(*panels->GetListOfSubViews().at(panels->getIndex(records) + 1));
  select(window, {1, 2});
  ASSERT_TRUE(runUntil([&] { return related.GetRecordList()->GetItemCount() == 2; }));
  related.FocusRecords();
  related.GetRecordList()->SelectOne(1);
  // Related are b and c, so the second of them is c, which the window has at position 2. The
  // selection must come back with the window's own catalog numbers.
  const tRecordRec third = records->GetCollectionData()->GetRecordAt(2).value();
  EXPECT_THAT(window->GetSelectedRecords(), ElementsAre(third));
  ZT_M_Commander::SwitchTarget(window->GetCategoryView()->GetCurrentTree());
  // The tree has the keyboard now, so neither list of records has it, and the one that had it last
  // stays current.
  EXPECT_EQ(window->GetCurrentRecordView(), &related);
  window->DoMenuCommand(kCmd_ToggleRelatedRecords);
  // Without the related view, the selection of the record view counts again, which still has b and
  // c.
  EXPECT_EQ(window->GetSelectedRecords().size(), 2u);
}

// True from the host means that it has dealt with the matter, so the window does nothing more
// itself.
TEST_F(Windows, AnExtensionMayTakeOverACommandOrTheClosingOfACatalog) {
  struct Host final : JavaHost {
    bool HandleCommand(int32_t command) override { return command == kCmd_RemoveFromCollection; }
    bool FireCatalogClosed(int32_t, int32_t) override { return true; }
    void FireCatalogOpened(int32_t, int32_t catalogID) override { catalogs.push_back(catalogID); }
    std::vector<int32_t> catalogs;
  } host;
  // Installed before the first window opens, so that it hears of both catalogs and learns the IDs
  // that CloseCatalog needs.
  JavaHost::install(&host);
  CCollectionWindow* window = open(first);
  ASSERT_TRUE(window->AddCatalogCollection(shell::openCatalogFile(second.path())));
  select(window, {0});
  window->GetFirstRecordView()->DoMenuCommand(kCmd_RemoveFromCollection);
  EXPECT_EQ(namesIn(window), "abcd");

  ASSERT_EQ(host.catalogs.size(), 2u);
  window->CloseCatalog(host.catalogs[0]);
  EXPECT_EQ(window->CountCatalogs(), 2);
  // Without the host the same call does close the catalog. What remains is the second one, which
  // has no records.
  JavaHost::install(nullptr);
  window->CloseCatalog(host.catalogs[0]);
  EXPECT_EQ(window->CountCatalogs(), 1);
  EXPECT_EQ(namesIn(window), "");
}

}  // namespace
