// What somebody finds in the fields of the information panel who types on without waiting for the program.
#include <filesystem>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_pane.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/info/info_window.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/print/print_commands.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/slideshow/texts.h"
#include "framework/commander/commands.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/controls/push_button.h"
#include "framework/text/text_field.h"
#include "model/fields/field_def.h"
#include "platform/gui/combo_widget.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/kept_input.h"
#include "tests/support/test_resources.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using records_testing::OpenCatalog;

// Each test works on a catalog file of its own, in a window whose information panel shows the
// records. `open` comes first, since the other helpers use `desk`. Expectations look in two
// places: `field` gives what the panel shows, `stored` what the catalog holds.
class InfoTyping : public testing::Test {
 protected:
  // Writes the file, closes it and opens it again through a window, then selects all records and
  // waits until the panel has compared them. `fill` gets each new record's values and its index.
  void open(int32_t records, const std::function<void(IAssetInformation&, int32_t)>& fill = {}) {
    OpenCatalog catalog(path);
    for (int32_t index = 0; index < records; ++index) {
      catalog.add("r", [&](IAssetTag* tag) {
        if (fill) fill(*queryInterface<IAssetInformation>(tag), index);
      });
    }
    // The test of dates types into this field, so its definition is made editable before a window
    // opens the file.
    CFieldDef date;
    require(date.initialize(nullptr, catalog.catalog, LayoutKind::kRecords, kAssetModified));
    date.SetIsEditable(true);
    require(date.Save());
    catalog.collection->close();
    desk.emplace(std::vector{path});
    desk->window->DoMenuCommand(kCmd_SelectAll);
    require(desk->runUntil([&] {
      return std::ssize(desk->contents().GetShownItems().ids()) == records && !desk->contents().IsLoading();
    }));
  }

  ZT_TextField_SingleLine& field(const GUID& uid) const {
    return dynamic_cast<ZT_TextField_SingleLine&>(*desk->contents().FindRow(uid)->GetEditor());
  }
  void focus(const GUID& uid) const {
    // There is no window manager to give the keyboard back after a dialog.
    desk->window->GetPlatformWindow()->activateWindow();
    settleEvents();
    desk->contents().FocusRow(*desk->contents().FindRow(uid));
  }
  // Reads through items of its own, past the panel and its unsaved edits. The position is that in
  // the present order: a record that a save has moved in a sorted list is found at its new place.
  ShownItem record(int32_t position) const {
    ShownItems items(desk->contents().GetCollectionData(), LayoutKind::kRecords);
    items.assign({desk->contents().GetCollectionData().GetRecordAt(position).value()});
    return items.only().value();
  }
  std::string stored(int32_t position, const GUID& uid) const {
    return std::get<CXString>(record(position).read(uid, BaseType::kString).value_or(CXString())).toUtf8();
  }
  /// Answers how often it was asked something.
  int save(int32_t answer) const {
    int questions = 0;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      ++questions;
      clickItem(dialog, answer);
    });
    desk->window->DoMenuCommand(kCmd_SaveChanges);
    return questions;
  }

  // The order matters: members are destroyed from the last to the first, so the window goes before
  // the folder with its file, and the model goes last.
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::string path = folder / "Test.kcf";
  std::optional<InfoDesk> desk;
};

// What a button does depends on the question. The first one saves, adds the entry to the old text
// or clears the values; where a test needs a refusal, the second one leaves the edit unsaved.
constexpr int32_t kFirstButton = 1;
constexpr int32_t kSecondButton = 2;

// The row's own last entry must not count as somebody else's, nor may loading overwrite what is
// typed meanwhile. The stored text grows from "(c) Anna" to "(c) Anna Meyer"; the "!" comes after
// the last save, so only the field has it.
TEST_F(InfoTyping, GoesOnAfterASaveOfManyRecords) {
  constexpr int32_t kRecords = 1500;
  open(kRecords);
  focus(kCaption);
  typeText(u"(c) Anna");
  settleEvents();
  EXPECT_EQ(save(kSecondButton), 0);
  // The records are being compared now, unless the machine is quick.
  typeText(u" Meyer");
  settleEvents();
  EXPECT_EQ(save(kSecondButton), 0);
  EXPECT_TRUE(desk->runUntil([&] { return !desk->contents().IsLoading(); }));
  typeText(u"!");
  settleEvents();
  EXPECT_EQ(field(kCaption).GetTextAsString(), "(c) Anna Meyer!");
  for (const int32_t position : {0, kRecords - 1}) EXPECT_EQ(stored(position, kCaption), "(c) Anna Meyer");
}

// So many records keep the comparison going long enough to look at the panel during it. If it is
// over too soon, the assertion on `IsLoading` fails, so the test cannot pass without having tried
// anything.
TEST_F(InfoTyping, ListsAndRowsStayAsTheyAreWhileManyRecordsAreCompared) {
  constexpr int32_t kRecords = 8000;
  open(kRecords);
  desk->show({0});
  const auto rows = desk->contents().GetRows();
  desk->window->DoMenuCommand(kCmd_SelectAll);
  require(desk->runUntil([&] { return desk->contents().GetShownItems().ids().size() == kRecords; }));
  ASSERT_TRUE(desk->contents().IsLoading());
  EXPECT_EQ(desk->contents().GetRows(), rows);
  desk->contents().FocusRow(*desk->contents().FindRow(kLabel));
  const auto& list = dynamic_cast<ZT_ComboPopupMenu&>(*desk->contents().FindRow(kLabel)->GetEditor());
  const int16_t entries = list.CountItemsInMenu();
  pressKey("Alt+Down");
  ASSERT_TRUE(desk->runUntil(gui::isListOpen));
  bool later = false;
  // Keeps the event loop running while the list is open, to give the comparison a chance to change
  // it. Only after Escape may the list lose an entry.
  gui::Timer wait([&] { later = true; });
  wait.startOnce(std::chrono::milliseconds(300));
  require(desk->runUntil([&] { return later; }));
  EXPECT_EQ(list.CountItemsInMenu(), entries);
  pressKey("Escape");
  EXPECT_TRUE(desk->runUntil([&] { return list.CountItemsInMenu() == entries - 1; }));
}

// The click chooses a label, but the keyboard stays with the caption, so Down must not pick the
// next label.
TEST_F(InfoTyping, TheArrowsLeaveALabelThatWasChosenWithTheMouse) {
  open(1);
  focus(kCaption);
  CInfoItem& label = *desk->contents().FindRow(kLabel);
  click(*label.GetEditor()->GetPlatformWindow(), {30, 10});
  ASSERT_TRUE(desk->runUntil(gui::isListOpen));
  for (const char* key : {"Home", "Return"}) pressKey(key);
  ASSERT_TRUE(desk->runUntil([] { return !gui::isListOpen(); }));
  const CXString chosen = label.PrintText();
  EXPECT_TRUE(label.IsModified());
  pressKey("Down");
  settleEvents();
  EXPECT_EQ(label.PrintText(), chosen);
  EXPECT_TRUE(field(kCaption).IsCurrentTarget());
}

// While "Roof" is unsaved, the preview may go on to record 1, but the window must keep record 0
// selected, or the panel would leave it in the middle of the typing. After a save the selection
// goes along with the preview again.
TEST_F(InfoTyping, GoesOnInTheSamePhotoAfterALookAtItsNeighbours) {
  open(3);
  desk->show({0});
  focus(kCaption);
  typeText(u"Roof");
  settleEvents();
  const std::vector<tRecordRec> first{record(0).id()};
  COrvidPreviewView& preview = CPreviewWindow::OpenForRecord(first[0], *desk->window)->GetPreviewView();
  preview.GoToRecord(kCmd_PreviewNextRecord);
  EXPECT_EQ(preview.GetRecord(), record(1).id());
  EXPECT_EQ(desk->window->GetSelectedRecords(), first) << "or the rest of the text goes to the neighbour";

  preview.GoToRecord(kCmd_PreviewNextRecord);
  desk->window->DoMenuCommand(kCmd_SaveChanges);
  preview.GoToRecord(kCmd_PreviewPreviousRecord);
  EXPECT_EQ(desk->window->GetSelectedRecords(), std::vector{record(1).id()}) << "or its caption goes to the first";

  desk->show({1});
  focus(kCaption);
  typeText(u"Garden");
  settleEvents();
  // This time the save comes from the preview. "Garden" still belongs to record 1, and the
  // selection then catches up with record 2.
  preview.GoToRecord(kCmd_PreviewNextRecord);
  preview.DoMenuCommand(kCmd_SaveChanges);
  EXPECT_EQ(stored(1, kCaption), "Garden");
  EXPECT_EQ(desk->window->GetSelectedRecords(), std::vector{record(2).id()});
}

// "dawn" is unsaved on record 0 when record 1 gets selected and "sunset" is typed. Those keys are
// kept back until the question about the edit is answered. Cancel stays with record 0, so they
// have to be dropped, or its field would read "dawnsunset".
TEST_F(InfoTyping, WhoeverStaysWithAPhotoFindsNothingThereThatHeTypedForTheNext) {
  open(2);
  desk->show({0});
  focus(kCaption);
  typeText(u"dawn");
  settleEvents();
  desk->select({1});
  // As while a server stands still.
  typeText(u"sunset");
  bool isBusy = true;
  while (!gui::isInputKept()) {
    gui::processEvents(false, [&](const gui::Message& input) {
      if (input.code != gui::MessageCode::kKeyDown || !gui::keepForLater(input, [&] { return isBusy; }))
        gui::deliverInput(input);
    });
  }
  isBusy = false;
  {
    const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kDialogCancel); });
    desk->view().SyncToSelection(true);
  }
  require(desk->runUntil([] { return !gui::isInputKept(); }));
  settleEvents();
  EXPECT_EQ(field(kCaption).GetTextAsString(), "dawn");
}

// Left puts the caret before the last letter. The hyphen lands there only if Return and Escape
// neither move the caret nor restore the old text.
TEST_F(InfoTyping, ReturnAndEscapeLeaveALineAsItIs) {
  open(1);
  focus(kRecordName);
  typeText(u"Ships");
  for (const char* key : {"Left", "Return", "Escape"}) pressKey(key);
  typeText(u"-");
  settleEvents();
  EXPECT_EQ(field(kRecordName).GetTextAsString(), "Ship-s");
}

// The names differ, so the save asks, once for both records. The first button puts the entry after
// each old name, with a space between.
TEST_F(InfoTyping, WhatIsAddedInALineStaysInSight) {
  open(2, [](IAssetInformation& values, int32_t index) { values.setString(kRecordName, index == 0 ? u"a" : u"b"); });
  focus(kRecordName);
  typeText(u"new");
  settleEvents();
  EXPECT_EQ(save(kFirstButton), 1);
  EXPECT_EQ(stored(0, kRecordName) + ", " + stored(1, kRecordName), "a new, b new");
}

// A digit typed and taken back leaves an empty entry, which would clear both dates. Return at the
// question must keep them and end the edit; in the second round the first button deletes them.
TEST_F(InfoTyping, DifferentDatesAreNotDeletedUnasked) {
  open(2, [](IAssetInformation& values, int32_t index) { values.setDate(kAssetModified, 1'000'000'000u + index); });
  focus(kAssetModified);
  typeText(u"5");
  pressKey("Backspace");
  settleEvents();
  {
    // Once more if that was too early.
    gui::Timer later([] { pressKey("Return"); });
    const WhenDialogShows user([&](CUI_Dialog&) { later.start(std::chrono::seconds(1)); });
    desk->window->DoMenuCommand(kCmd_SaveChanges);
  }
  EXPECT_TRUE(record(1).read(kAssetModified, BaseType::kDate));
  EXPECT_FALSE(desk->contents().IsModified());
  focus(kAssetModified);
  typeText(u"5");
  pressKey("Backspace");
  settleEvents();
  EXPECT_EQ(save(kFirstButton), 1);
  EXPECT_FALSE(record(1).read(kAssetModified, BaseType::kDate));
}

// Saving "z" over "a" moves the record from the first to the last place. The step must still lead
// to "b", its neighbour before the save; counted from the new place, there would be no next one.
TEST_F(InfoTyping, AStepGoesToTheNextRecordAlthoughItsSaveHasMovedThisOne) {
  open(3, [](IAssetInformation& values, int32_t index) {
    values.setString(kRecordName, CXString(std::u16string(1, u'a' + index)));
  });
  desk->window->GetFirstRecordView()->SortByField(kRecordName);
  desk->show({0});
  const auto name = [&] { return desk->contents().GetShownItems().only().value().name().toUtf8(); };
  ASSERT_EQ(name(), "a");
  focus(kRecordName);
  typeText(u"z");
  settleEvents();
  const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kFirstButton); });
  desk->view().DoMenuCommand(kCmd_NextItem);
  EXPECT_EQ(name(), "b");
  EXPECT_EQ(stored(2, kRecordName), "z");
}

// Without a selection the pane shows the first record, "a". Renamed to "z" it becomes the second,
// behind "b". The click must not make the pane catch up with that: "Zoo" belongs to the record on
// show, now at position 1.
TEST_F(InfoTyping, AClickIntoAFieldLeavesTheShownRecordWhereNoneIsSelected) {
  open(2, [](IAssetInformation& values, int32_t index) {
    values.setString(kRecordName, CXString(std::u16string(1, u'a' + index)));
  });
  CRecordView& records = *desk->window->GetCurrentRecordView();
  records.SortByField(kRecordName);
  desk->select({});
  desk->window->DoMenuCommand(kCmd_ShowInformationView);
  CInfoContents& contents = records.GetInfoPane()->GetInfoView().GetContents();
  // The fixture's `field` and `focus` work on the small panel, whereas this is the view in place
  // of the record list.
  const auto editor = [&](const GUID& uid) -> ZT_TextField_SingleLine& {
    return dynamic_cast<ZT_TextField_SingleLine&>(*contents.FindRow(uid)->GetEditor());
  };
  desk->window->GetPlatformWindow()->activateWindow();
  settleEvents();
  contents.FocusRow(*contents.FindRow(kRecordName));
  typeText(u"z");
  settleEvents();
  ASSERT_TRUE(contents.SaveChanges());
  ASSERT_TRUE(desk->runUntil([&] { return stored(1, kRecordName) == "z"; }));
  click(*editor(kCaption).GetPlatformWindow(), {8, 8});
  typeText(u"Zoo");
  settleEvents();
  EXPECT_TRUE(contents.SaveChanges());
  EXPECT_EQ(stored(0, kCaption), "");
  EXPECT_EQ(stored(1, kCaption), "Zoo");
}

// The deletion leaves the pane empty, and the click has to fill it with the first remaining
// record. `record(0)` therefore means a different record before and after.
TEST_F(InfoTyping, AClickShowsARecordAgainOnceTheShownOneIsDeletedWhereNoneIsSelected) {
  open(2);
  desk->select({});
  desk->window->DoMenuCommand(kCmd_ShowInformationView);
  CInfoContents& contents = desk->window->GetCurrentRecordView()->GetInfoPane()->GetInfoView().GetContents();
  ASSERT_TRUE(desk->runUntil([&] { return contents.GetShownItems().size() == 1; }));
  ASSERT_OK(record(0).tag()->deleteRecord());
  ASSERT_TRUE(desk->runUntil([&] { return contents.GetShownItems().empty(); }));
  click(*contents.GetPlatformWindow(), {8, 8});
  EXPECT_TRUE(desk->runUntil([&] { return contents.GetShownItems().ids() == std::vector{record(0).id()}; }));
}

// The step starts in the name field, and the same row must still have the keyboard when the other
// category is shown.
TEST_F(InfoTyping, AStepToAnotherCategoryLeavesTheKeyboardToTheField) {
  open(1);
  const ShownItem any = record(0);
  const int32_t catalogID = any.id().catalogID;
  std::vector<int32_t> ids(2);
  for (int32_t& id : ids) {
    require(SUCCEEDED(any.catalog().categories->createCategory(kTopLevelCategory, u"Boats", &id)));
  }
  desk->window->DoMenuCommand(kCmd_ToggleCategoryInfoPane);
  settleEvents();
  CInfoView& view = desk->view(LayoutKind::kCategories);
  const auto isShown = [&](int32_t id) {
    return view.GetShownItems().ids() == std::vector<tRecordRec>{{catalogID, id}};
  };
  // A `CategoryKey` has the category first and the catalog second, the `tRecordRec` above the
  // other way round.
  desk->window->GetCategoryView()->GetCurrentTree()->SelectEntries(std::array{CategoryKey{ids[0], catalogID}});
  ASSERT_TRUE(desk->runUntil([&] { return isShown(ids[0]); }));

  CInfoItem& name = *view.GetContents().FindRow(category_field_uid::kName);
  view.GetContents().FocusRow(name);
  // The test does not rely on the order of two categories with the same name: it steps in the
  // direction that is possible.
  view.DoMenuCommand(view.CanDo(kCmd_NextItem) == true ? kCmd_NextItem : kCmd_PreviousItem);
  EXPECT_FALSE(isShown(ids[0]));
  EXPECT_TRUE(name.IsTargetInside());
}

// The record has changed in the catalog since it was loaded, but not in the edited field. So the
// caption is saved without a question, and the other change survives and shows up in the panel.
TEST_F(InfoTyping, AChangeOfAnotherFieldIsNoReasonToAsk) {
  open(1);
  focus(kCaption);
  typeText(u"Harbour");
  settleEvents();
  const ShownItem rated = record(0);
  ASSERT_TRUE(rated.write(kDescription, CXString("new")) && rated.store());
  EXPECT_EQ(save(kSecondButton), 0);
  EXPECT_EQ(stored(0, kCaption), "Harbour");
  EXPECT_TRUE(desk->runUntil([&] { return field(kDescription).GetTextAsString() == "new"; }));
}

// The panel enables its button in idle time, hence the wait before the click. What is typed after
// the save must go on at the old caret, so " Meyer" follows "Anna" and does not replace it.
TEST_F(InfoTyping, AClickOnSaveLeavesTheKeyboardToTheField) {
  open(1);
  focus(kCaption);
  typeText(u"Anna");
  require(desk->runUntil([&] { return desk->contents().IsModified(); }));
  auto& panel = dynamic_cast<CInfoSubView&>(*desk->window->FindMiniView(CInfoSubView::ViewID(LayoutKind::kRecords)));
  const std::function<ZT_PushButton*(ZT_View&)> buttonIn = [&](ZT_View& view) -> ZT_PushButton* {
    for (ZT_Pane* pane : view.GetSubPaneList()) {
      if (auto* button = dynamic_cast<ZT_PushButton*>(pane)) return button;
      auto* inner = dynamic_cast<ZT_View*>(pane);
      if (ZT_PushButton* button = inner ? buttonIn(*inner) : nullptr) return button;
    }
    return nullptr;
  };
  ZT_PushButton* const button = buttonIn(panel);
  ASSERT_TRUE(button && desk->runUntil([&] { return button->IsEnabled(); }));
  click(*button->GetPlatformWindow(), {8, 8});
  EXPECT_TRUE(desk->runUntil([&] { return stored(0, kCaption) == "Anna"; }));
  typeText(u" Meyer");
  settleEvents();
  EXPECT_EQ(field(kCaption).GetTextAsString(), "Anna Meyer");
}

// At the click the panel still shows record 0. It has to follow the selection before the field
// takes the input, or "Harbour" would end up in the wrong record.
TEST_F(InfoTyping, AClickIntoAFieldIsMeantForTheSelectedRecord) {
  open(2);
  desk->show({0});
  desk->select({1});
  // In one step of the event loop, before the panel has followed by itself.
  click(*field(kCaption).GetPlatformWindow(), {8, 8});
  typeText(u"Harbour");
  settleEvents();
  EXPECT_EQ(save(kSecondButton), 0);
  EXPECT_EQ(stored(0, kCaption), "");
  EXPECT_EQ(stored(1, kCaption), "Harbour");
}

// The clicked record is selected already, so the selection does not change. The window, which has
// gone on to record 1, must come back all the same.
TEST_F(InfoTyping, AClickOnTheSelectedRecordBringsBackAWindowThatHasGoneOn) {
  open(2);
  desk->show({0});
  const std::vector<tRecordRec> first{record(0).id()};
  CInfoView& view = *CInfoWindow::OpenInfoWindow(*desk->window, LayoutKind::kRecords, first)->GetInfoView();
  view.DoMenuCommand(kCmd_NextItem);
  ASSERT_EQ(view.GetShownItems().only().value().id(), record(1).id());
  CRecordListView& list = *desk->window->GetCurrentRecordView()->GetRecordList();
  ZT_Rect place;
  ASSERT_TRUE(list.GetItemRect(0, place));
  click(*list.GetPlatformWindow(), {place.left() + 20, place.top() + 20});
  EXPECT_TRUE(desk->runUntil([&] { return view.GetShownItems().ids() == first; })) << "or its caption goes to the next";
}

// The preview goes on to record 1 while "Heron" is unsaved on record 0, so the next click asks.
// With the first button "Heron" is saved and "Gull" goes to record 1. With Cancel the window stays
// at record 0: record 1 gets nothing, and another click must not ask again.
TEST_F(InfoTyping, AClickIntoAnInformationWindowIsMeantForThePhotoInThePreview) {
  for (const int32_t answer : {kFirstButton, kDialogCancel}) {
    SCOPED_TRACE(answer);
    open(2);
    desk->show({0});
    const std::vector<tRecordRec> first{record(0).id()};
    CInfoView& view = *CInfoWindow::OpenInfoWindow(*desk->window, LayoutKind::kRecords, first)->GetInfoView();
    const auto write = [&](const char16_t* text) {
      click(*view.GetContents().FindRow(kCaption)->GetEditor()->GetPlatformWindow(), {8, 8});
      typeText(text);
      settleEvents();
    };
    write(u"Heron");
    CPreviewWindow::OpenForRecord(first[0], *desk->window)->GetPreviewView().GoToRecord(kCmd_PreviewNextRecord);
    int questions = 0;
    {
      const WhenDialogShows user([&](CUI_Dialog& dialog) {
        ++questions;
        clickItem(dialog, answer);
      });
      write(u"Gull");
      if (answer == kDialogCancel) write(u"s");
    }
    EXPECT_EQ(questions, 1) << "whoever goes on with his caption is asked only once";
    view.DoMenuCommand(kCmd_SaveChanges);
    if (answer == kFirstButton) {
      EXPECT_EQ(stored(0, kCaption), "Heron");
    }
    EXPECT_EQ(stored(1, kCaption), answer == kFirstButton ? "Gull" : "");
    // The window has to let go of the file before it is removed, since the next round creates its
    // catalog at the same path.
    desk.reset();
    std::filesystem::remove(path);
  }
}

// Typing and deleting "a" leaves record 0 unmodified, but with something to undo. Had the field
// kept that for record 1, Ctrl+Z would bring the "a" back there.
TEST_F(InfoTyping, UndoBringsBackNothingOfAnotherRecord) {
  open(2);
  desk->show({0});
  focus(kCaption);
  typeText(u"a");
  pressKey("Backspace");
  settleEvents();
  ASSERT_FALSE(desk->contents().IsModified());
  desk->show({1});
  focus(kCaption);
  pressKey("Ctrl+Z");
  settleEvents();
  EXPECT_EQ(field(kCaption).GetTextAsString(), "");
}

// The second button refuses, so the edit outlives each round.
TEST_F(InfoTyping, WhatTakesRecordsElsewhereAsksAboutEditsFirst) {
  open(1);
  for (const int32_t command : {kCmd_Copy, kCmd_CopyAssets, kCmd_MailAssets, kCmd_ExportFoundRecords}) {
    focus(kCaption);
    typeText(u"a");
    settleEvents();
    int questions = 0;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      ++questions;
      clickItem(dialog, kSecondButton);
    });
    command != kCmd_ExportFoundRecords ? void(desk->window->GetCurrentRecordView()->HandleCommand(command))
                                       : void(desk->window->DoMenuCommand(command));
    EXPECT_EQ(questions, 1) << command;
    EXPECT_TRUE(desk->contents().IsModified());
  }
}

// False from `settleEditsBefore` tells the caller not to go on, here because the second button was
// chosen.
TEST_F(InfoTyping, WhatMakesSomethingOfStoredTextsAsksAboutEditsFirst) {
  open(1);
  focus(kCaption);
  typeText(u"a");
  settleEvents();
  for (const int32_t command : {kCmd_ConvertAssets, kCmd_AssetActionFirst, kCmd_PrintSelection, kCmd_SlideShow}) {
    const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kSecondButton); });
    EXPECT_FALSE(info::settleEditsBefore(command, desk->window)) << command;
  }
  CTreeView& tree = *desk->window->GetCategoryView()->GetCurrentTree();
  // Selects the first line of the tree for the category commands. They count as handled even if
  // the user refuses, so only `isAsked` shows that the question came.
  tree.GetOutline().SelectRange(0, 0);
  for (const int32_t command : {kCmd_ExportSelectedCategories, kCmd_CopyCategoryAssets}) {
    bool isAsked = false;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      isAsked = true;
      clickItem(dialog, kSecondButton);
    });
    EXPECT_TRUE(tree.HandleCommand(command));
    EXPECT_TRUE(isAsked) << command;
  }
  EXPECT_TRUE(desk->contents().IsModified());
}

}  // namespace
