/*
 * Exercises the information rows of records and categories against real catalog files and real
 * windows, using simulated keys, clicks, menu commands and answers to dialogs. A test typically
 * fills a catalog through an open handle, closes it, opens the same file in a window, selects
 * records by position, edits their rows and saves. Results are read back from the collection data
 * and not from the rows, so what is shown and what is stored are checked apart. Much of the
 * window's work arrives through the event loop, which is why tests settle events or run until a
 * condition holds before they look.
 */
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_pane.h"
#include "apps/folionix/info/info_print_view.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/info/info_window.h"
#include "apps/folionix/info/value_text.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/audio_field.h"
#include "framework/commander/commands.h"
#include "framework/controls/check_box.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/controls/tabbed_view.h"
#include "framework/text/text_field.h"
#include "framework/windows/desktop.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "interfaces/values/components_factory.h"
#include "model/fields/field_def.h"
#include "model/fields/plug_in_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/preferences/field_list.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/test_resources.h"
#include "ui/buttons/image_button.h"
#include "ui/list/checkbox_list.h"
#include "ui/list/radio_button_list.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using records_testing::OpenCatalog;

// The buttons of the questions, by their items.
constexpr int32_t kSave = 1;
constexpr int32_t kCancel = 2;
constexpr int32_t kDiscard = 3;
// Item numbers belong to one dialog each, so equal numbers answer different questions: 2 cancels
// the question about saving but says no in a yes/no one, and the question about joining texts has
// its cancel at 4. Pick the constant by the dialog that is expected.
constexpr int32_t kReplaceTheirs = 1;
constexpr int32_t kAddAfter = 1;
constexpr int32_t kReplace = 3;
constexpr int32_t kCancelJoining = 4;
constexpr int32_t kYes = 1;
constexpr int32_t kNo = 2;

/// It offers the status as radio buttons.
constexpr char kOtherViewSet[] = "Large Thumbnails";

template <class Pane>
std::vector<Pane*> panesIn(const ZT_View& view) {
  std::vector<Pane*> panes;
  for (ZT_Pane* pane : view.GetSubPaneList()) {
    if (auto* wanted = dynamic_cast<Pane*>(pane)) panes.push_back(wanted);
  }
  return panes;
}

// Begins with an open, empty catalog and no window. Records and field definitions are set up
// through the catalog; reopen() then trades it for the window, after which catalog is empty and
// the helpers that go through desk may be used.
class InfoViewTest : public testing::Test {
 protected:
  InfoViewTest() {
    // The 0 leaves a platform that the environment already names in force, so a run can still be
    // sent to another one.
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    catalog.emplace(path);
  }

  // Without notes the description stays unset instead of becoming an empty text, so storedText()
  // reports "-" for it. The result is the number by which relations in the same catalog refer to
  // the record.
  int32_t add(const CXString& name, const CXString& notes = {}) {
    return catalog->add(name, [&](IAssetTag* tag) {
      if (!notes.isEmpty()) queryInterface<IAssetInformation>(tag)->setString(kDescription, notes);
    });
  }

  // Loads the existing definition, changes it and saves it to the open catalog, so it has to run
  // before reopen() gives that catalog up.
  void define(const GUID& uid, const std::function<void(CFieldDef&)>& change) {
    CFieldDef definition;
    require(definition.initialize(nullptr, catalog->catalog, LayoutKind::kRecords, uid));
    change(definition);
    require(definition.Save());
  }

  /// Closes the catalog, and opens its file in a new window.
  void reopen() {
    // In a second call there is no catalog left to close and just the window is replaced. That is
    // how a test proves that values came from the file and not from rows still in memory.
    if (catalog) catalog->collection->close();
    catalog.reset();
    desk.reset();
    desk.emplace(std::vector{path});
  }

  // Needs a row that exists. A test that expects a field to have no row must ask FindRow() itself
  // and compare with null.
  CInfoItem& row(const GUID& field) const {
    require(desk->contents().FindRow(field) != nullptr);
    return *desk->contents().FindRow(field);
  }
  // The cast to a reference throws when the row has another kind of editor, so naming the type
  // also checks which control the field got.
  template <class Editor = ZT_TextField_SingleLine>
  Editor& editor(const GUID& field) const {
    return dynamic_cast<Editor&>(*row(field).GetEditor());
  }
  std::string shownText(const GUID& field) const { return editor(field).GetTextAsString(); }

  void type(const GUID& field, std::u16string_view text) {
    // There is no window manager to give the keyboard back after a dialog.
    desk->window->GetPlatformWindow()->activateWindow();
    settleEvents();
    desk->contents().FocusRow(row(field));
    // Typed text takes the place of what the row held: after "first", typing "edited" shows
    // "edited" alone. An empty text therefore needs one Backspace to clear the row.
    text.empty() ? pressKey("Backspace") : typeText(text);
    settleEvents();
  }

  // The answer must be prepared before the command, because the dialog is answered while
  // DoMenuCommand() runs. A command that asks nothing fails here; where no question is expected,
  // tests call DoMenuCommand() or SaveChanges() directly.
  void command(int32_t number, int32_t answer) {
    bool asked = false;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      asked = true;
      clickItem(dialog, answer);
    });
    desk->window->DoMenuCommand(number);
    EXPECT_TRUE(asked);
  }

  // Makes a fresh item from the collection data, independent of the rows and their unsaved edits.
  // The position counts in the window's present order, so after a sort, a search or a deletion the
  // same number can mean another record.
  ShownItem stored(int32_t position) const {
    const CCollectionData& data = desk->contents().GetCollectionData();
    ShownItems items(data, LayoutKind::kRecords);
    items.assign({data.GetRecordAt(position).value()});
    return items.only().value();
  }
  /// Into the first record, which the window shows already.
  void othersEnter(const GUID& field, const CXString& text) const {
    // This item goes past the rows, so the contents meet the new value as a change made elsewhere.
    const ShownItem item = stored(0);
    EXPECT_TRUE(item.write(field, text) && item.store());
  }
  // A missing value reads as "-", which keeps it apart from a stored empty text. Tests use this to
  // show that clearing a row removes the value.
  std::string storedText(int32_t position, const GUID& field) const {
    return std::get<CXString>(stored(position).read(field, BaseType::kString).value_or(CXString("-"))).toUtf8();
  }
  // A missing value and an empty list look the same here.
  StringListValue storedList(int32_t position, const GUID& field) const {
    return std::get<StringListValue>(stored(position).read(field, BaseType::kStringList).value_or(StringListValue()));
  }

  // The order matters: members are destroyed from the last to the first, so the window and the
  // catalog go before the folder that holds their files, and the model outlives them. The path
  // needs the folder, and the constructor opens the catalog from the path.
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::string path = folder / "Test.kcf";
  std::optional<OpenCatalog> catalog;
  std::optional<InfoDesk> desk;
};

TEST_F(InfoViewTest, AClickOnEmptyRoomRatesAndTicksNothing) {
  add("a");
  reopen();
  desk->show({0});
  for (const GUID& field : {kRating, kDontDelete}) {
    desk->contents().FocusRow(row(field));
    settleEvents();
    // The row's own window gets the click, 12 pixels inside its right edge and at half its height.
    // In a row 300 wide that is x = 288, beyond the control.
    click(*row(field).GetPlatformWindow(), {row(field).Width() - 12, row(field).Height() / 2});
    settleEvents();
    EXPECT_FALSE(row(field).IsModified()) << row(field).GetField().displayName.toUtf8();
  }
}

TEST_F(InfoViewTest, EditsThreeRecordsAtOnce) {
  add("a", "old");
  add("b", "Old");
  add("c");
  add("d", "untouched");
  reopen();
  // Nothing is selected yet, so there is no record that could take an edit.
  EXPECT_TRUE(row(kCaption).IsReadOnly());
  desk->show({0, 1, 2});
  // "old", "Old" and no text at all count as different, and the row then shows nothing instead of
  // one record's text.
  EXPECT_TRUE(row(kDescription).ValuesDiffer());
  EXPECT_EQ(shownText(kDescription), "");

  type(kCaption, u"Harbour");
  type(kDescription, u"new");
  desk->contents().ScrollToRow(0);
  click(*row(kRating).GetEditor()->GetPlatformWindow(), {40, 10});
  // Clicking the rating does not move the keyboard into its row, so the row is focused explicitly
  // before the key is pressed. Click and key together end at the third entry, at(2).
  EXPECT_FALSE(row(kRating).IsTargetInside());
  desk->contents().FocusRow(row(kRating));
  pressKey("Right");
  // Menu items count from 1 and the value list from 0, so item 2 is stored as at(1).
  editor<ZT_ComboPopupMenu>(kLabel).SetControlVal(2);
  settleEvents();
  // Cancelling the question about joining descriptions holds back the whole save, including the
  // caption, about which there was nothing to ask.
  command(kCmd_SaveChanges, kCancelJoining);
  EXPECT_EQ(storedText(0, kCaption), "-");
  command(kCmd_SaveChanges, kAddAfter);
  EXPECT_FALSE(desk->contents().IsModified());

  reopen();
  // Adding puts a break between the old text and the new one. The third record had no text, so it
  // gets "new" without a leading break.
  const char* const notes[] = {"old\rnew", "Old\rnew", "new"};
  const CCollectionData& data = desk->contents().GetCollectionData();
  for (int32_t position = 0; position < 3; ++position) {
    EXPECT_EQ(storedText(position, kCaption), "Harbour");
    EXPECT_EQ(storedText(position, kDescription), notes[position]);
    EXPECT_EQ(storedList(position, kRating), StringListValue{data.GetValueList(kRating).at(2).id});
    EXPECT_EQ(storedList(position, kLabel), StringListValue{data.GetValueList(kLabel).at(1).id});
  }
  EXPECT_EQ(storedText(3, kDescription), "untouched");

  desk->show({0, 3});
  EXPECT_FALSE(desk->contents().IsModified());
  type(kDescription, u"one");
  // The last item of the menu stands for no label: the stored list is empty afterwards, while the
  // rating, which was not touched, stays.
  editor<ZT_ComboPopupMenu>(kLabel).SetControlVal(editor<ZT_ComboPopupMenu>(kLabel).CountItemsInMenu());
  command(kCmd_SaveChanges, kReplace);
  EXPECT_EQ(storedText(3, kDescription), "one");
  EXPECT_TRUE(storedList(0, kLabel).empty());
  EXPECT_FALSE(storedList(0, kRating).empty());

  desk->show({0, 1});
  // The two descriptions differ, so the row already looks empty. Typing a letter and removing it
  // turns that emptiness into an edit, which after a yes clears both records.
  type(kDescription, u"x");
  type(kDescription, u"");
  command(kCmd_SaveChanges, kYes);
  EXPECT_EQ(storedText(0, kDescription), "-");
  EXPECT_EQ(storedText(1, kDescription), "-");
}

TEST_F(InfoViewTest, ListsWhatPlugInsReadOnlyWhereARecordHasIt) {
  require(addPlugInFields(catalog->catalog));
  define(press_field_uid::kCity, [](CFieldDef& field) { field.SetIsMandatory(true); });
  catalog->add("a", [&](IAssetTag* tag) {
    queryInterface<IAssetInformation>(tag)->setString(kAuthor, u"Ann");
    queryInterface<IAssetInformation>(tag)->setString(press_field_uid::kHeadline, u"Storm");
  });
  add("b");
  reopen();
  // A row can exist without being listed: row() finds one for each field asked about here, while
  // GetRows() holds those on display.
  const auto isListed = [&](const GUID& field) {
    return std::ranges::count(desk->contents().GetRows(), &row(field)) != 0;
  };
  // Goes to the second record, the first and the second again, so that the optional rows must
  // appear and also disappear. Author and headline were both set on "a" alone, hence the one flag
  // for both.
  for (const auto& [position, hasAuthor] : {std::pair{1, false}, {0, true}, {1, false}}) {
    desk->show({position});
    EXPECT_EQ(isListed(kAuthor), hasAuthor);
    EXPECT_FALSE(isListed(kSource));
    EXPECT_TRUE(isListed(kTitle));  // Anything can be given a title.
    EXPECT_TRUE(isListed(press_field_uid::kCity)) << "no other field could be saved without it";
    EXPECT_EQ(isListed(press_field_uid::kHeadline), hasAuthor);
    desk->contents().FocusRow(row(kTitle));
    // Tab has to lead from the title to the caption whether or not the optional rows are listed.
    pressKey("Tab");
    settleEvents();
    EXPECT_TRUE(row(kCaption).IsTargetInside()) << "or the caption replaces a headline";
  }
}

TEST_F(InfoViewTest, AsksBeforeItLeavesAnEdit) {
  add("a", "first");
  add("b", "second");
  reopen();
  desk->show({0});
  type(kDescription, u"edited");
  const auto selection = [&] { return CInfoView::SelectionOf(*desk->window, LayoutKind::kRecords); };
  // Unlike command(), this waits: the question may come from the event loop after select() has
  // returned. Waiting for the contents to be no longer busy ensures that the answer has taken
  // effect before the test goes on.
  const auto selectAndAnswer = [&](int32_t position, int32_t answer) {
    bool asked = false;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      asked = true;
      clickItem(dialog, answer);
    });
    desk->select({position});
    ASSERT_TRUE(desk->runUntil([&] { return asked && !desk->contents().IsBusy(); }));
  };
  selectAndAnswer(1, kCancel);
  EXPECT_EQ(shownText(kDescription), "edited");
  command(kCmd_CloseWindow, kCancel);
  EXPECT_FALSE(desk->window->IsClosing());
  selectAndAnswer(1, kDiscard);
  EXPECT_EQ(shownText(kDescription), "second");
  // Discarding must leave the first record as it was, and the row must already show the second
  // one.
  EXPECT_EQ(storedText(0, kDescription), "first");

  type(kDescription, u"");
  // The save on leaving belongs to the record being left: "b" loses its description although "a"
  // is the one now selected.
  selectAndAnswer(0, kSave);
  EXPECT_EQ(storedText(1, kDescription), "-");
  EXPECT_EQ(storedText(0, kDescription), "first");

  // Who keeps editing has the same records selected.
  desk->show({0, 1});
  type(kCaption, u"kept");
  selectAndAnswer(1, kCancel);
  // The selection is put back after the cancel, not necessarily during it, so the test waits until
  // it matches the shown records again.
  EXPECT_TRUE(desk->runUntil([&] { return desk->view().GetShownItems().ids() == selection(); }));
  EXPECT_EQ(selection().size(), 2u);
  // Neither record has a caption, so there is nothing to join or replace. command() would fail
  // here because it insists on a question.
  desk->window->DoMenuCommand(kCmd_SaveChanges);
  EXPECT_EQ(storedText(0, kCaption), "kept");

  // By the time of the question, a search may have left the record out.
  desk->show({0});
  type(kDescription, u"no longer found");
  CRecordView& records = *desk->window->GetFirstRecordView();
  // From here position 0 counts in the search result and no longer means the record being edited.
  // The save has to reach that record by its identity, and FindRecords() brings it back so that
  // position 0 means "a" again.
  records.QuickSearch(u"b");
  selectAndAnswer(0, kSave);
  records.FindRecords();
  EXPECT_EQ(storedText(0, kDescription), "no longer found");
}

TEST_F(InfoViewTest, RefusesBadValuesAndKeepsTheOtherEdits) {
  define(kAssetModified, [](CFieldDef& field) { field.SetIsEditable(true); });
  define(kRecordName, [](CFieldDef& field) { field.SetIsMandatory(true); });
  // A text of this length makes the row read-only, so it cannot be edited; 100,001 characters, in
  // the paste test, still can.
  add("a", std::u16string(200'001, u'x'));
  reopen();
  desk->show({0});
  EXPECT_TRUE(editor(kDescription).IsReadOnly());

  type(kCaption, u"kept");
  type(kRecordName, u"");
  // An emptied mandatory field stops the save with a message that has just an OK. The caption
  // remains an edit.
  command(kCmd_SaveChanges, kDialogOK);
  type(kRecordName, u"b");
  type(kAssetModified, u"soon");
  // A text that is no date leads to a choice. No stores nothing and keeps the edits in their rows;
  // yes stores the good values and leaves the bad one out.
  command(kCmd_SaveChanges, kNo);
  EXPECT_EQ(storedText(0, kCaption), "-");
  EXPECT_EQ(shownText(kCaption), "kept");
  command(kCmd_SaveChanges, kYes);
  EXPECT_EQ(storedText(0, kCaption), "kept");
  // The overlong description must come through a save of other fields at its full length.
  EXPECT_EQ(storedText(0, kDescription).size(), 200'001u);
  EXPECT_FALSE(stored(0).read(kAssetModified, BaseType::kDate));
}

TEST_F(InfoViewTest, TakesAllOfALongTextThatIsPasted) {
  add("a");
  reopen();
  desk->show({0});
  gui::setClipboardText(std::u16string(100'000, u'x'));
  type(kCaption, u"y");
  // The paste goes in after the typed letter: 1 + 100,000 characters.
  editor(kCaption).DoMenuCommand(kCmd_Paste);
  ASSERT_TRUE(desk->contents().SaveChanges());
  EXPECT_EQ(storedText(0, kCaption).size(), 100'001u);
  EXPECT_FALSE(editor(kCaption).IsReadOnly());
}

TEST_F(InfoViewTest, PastesALineWithoutTheBreakThatNobodySees) {
  add("a");
  reopen();
  desk->show({0});
  // The same clipboard text gives two results. In the name, the two breaks after "Rome" become one
  // space and the one at the end vanishes. In the keywords each break, whether "\r\n" or "\n", is
  // kept as "\r", including the last.
  gui::setClipboardText(u"Rome\r\n\r\nLazio\n");
  for (const GUID& field : {kRecordName, kKeywords}) {
    desk->contents().FocusRow(row(field));
    editor(field).DoMenuCommand(kCmd_Paste);
  }
  ASSERT_TRUE(desk->contents().SaveChanges());
  EXPECT_EQ(storedText(0, kRecordName), "Rome Lazio");
  EXPECT_EQ(storedText(0, kKeywords), "Rome\r\rLazio\r");
}

TEST_F(InfoViewTest, ChangesOnlyTheBoxesAndCategoriesThatTheUserTouches) {
  // Allowing several values turns the label's menu into a list of check boxes.
  define(kLabel, [](CFieldDef& field) { field.setValueInterpretation(info::kSeveralValues); });
  add("a");
  add("b");
  reopen();
  const auto entries = desk->contents().GetCollectionData().GetValueList(kLabel);
  std::array<int32_t, 2> ids{};
  stored(0).catalog().categories->createCategory(0, "Both", &ids[0]);
  stored(0).catalog().categories->createCategory(0, "One", &ids[1]);
  for (const int32_t position : {0, 1}) {
    const ShownItem item = stored(position);
    // The first record gets "Both", the second gets "Both" and "One". Their labels differ as well:
    // entry 0 for the first, entry 1 for the second.
    for (int32_t index = 0; index <= position; ++index) item.tag().as<IAssetTagCategories>()->addCategory(ids[index]);
    ASSERT_TRUE(item.write(kLabel, StringListValue{entries.at(position).id}) && item.store());
  }
  desk->show({0, 1});
  // Brings the changes that were just stored past the rows into the display now, so the checks
  // below need not wait for them.
  desk->contents().ApplyPendingChanges();

  auto& boxes = editor<CUI_CheckboxList>(kLabel);
  // Box 1 is entry 0, which one of the two records has, so it is mixed. It is not touched, and the
  // save must leave each record's own state for it.
  EXPECT_EQ(boxes.GetItemControlVal(1), CUI_CheckboxList::kMixed);
  boxes.SetItemControlVal(2, CUI_CheckboxList::kOn);
  // Of the two categories the list shows the one that both records share.
  ASSERT_EQ(editor<CUI_ListControl>(kCategories).GetListview()->GetItemCount(), 1);
  desk->contents().FocusRow(row(kCategories));
  pressKey("Delete");
  settleEvents();
  ASSERT_TRUE(desk->contents().SaveChanges());

  // Ticking box 2 adds entry 1 to the first record, which keeps entry 0. The second record had
  // entry 1 already and must not receive entry 0 from the mixed box.
  EXPECT_EQ(storedList(0, kLabel), (StringListValue{entries[0].id, entries[1].id}));
  EXPECT_EQ(storedList(1, kLabel), StringListValue{entries[1].id});
  int32_t left = 0;
  stored(1).tag().as<IAssetTagCategories>()->getCategoryID(0, &left);
  EXPECT_EQ(left, ids[1]);
  // With the categories focused, Delete must take away a category and not the records themselves.
  EXPECT_EQ(desk->contents().GetCollectionData().CountRecords(), 2);
}

TEST_F(InfoViewTest, TellsCategoriesOfTheSameNameApart) {
  add("a");
  reopen();
  const ShownItem item = stored(0);
  ICategories& categories = *item.catalog().categories.get();
  for (const char* path : {"Families:Hill", "Places:Hill", "Places:Brook"}) {
    int32_t id = 0;
    ASSERT_EQ(categories.createCategoryPath(path, &id, false), S_OK);
    item.tag().as<IAssetTagCategories>()->addCategory(id);
  }
  ASSERT_TRUE(item.store());
  desk->show({0});
  desk->contents().ApplyPendingChanges();
  // The parent is added in brackets where the bare name would be ambiguous, as for the two called
  // "Hill"; "Brook" occurs once and stays plain.
  EXPECT_EQ(row(kCategories).PrintText(), u"Brook\rHill (Families)\rHill (Places)");
}

TEST_F(InfoViewTest, AChoiceOfOneValueHidesNoneOfSeveral) {
  CInterfacePtr<IStringListTable> list;
  int32_t second = 0;
  // The list must have a second entry so that one record can hold two values in a field whose
  // control offers one choice. It is added while the catalog is still open.
  ASSERT_TRUE(SUCCEEDED(catalog->layout->getStringListTable(kStatus, nullptr, list.out())) &&
              SUCCEEDED(list->appendString(0, u"Second", &second)));
  add("a");
  reopen();
  const auto entries = desk->contents().GetCollectionData().GetValueList(kStatus);
  const ShownItem item = stored(0);
  ASSERT_TRUE(item.write(kStatus, StringListValue{entries.at(0).id, second}) && item.store());
  desk->show({0});
  desk->contents().ApplyPendingChanges();
  // The menu shows both names joined by a comma, and the radio buttons of the other view set show
  // no choice, 0. Showing such a value must not count as an edit, or a save could reduce it to
  // one.
  EXPECT_EQ(editor<ZT_ComboPopupMenu>(kStatus).GetText_Unicode(), entries[0].text + u", Second");
  ASSERT_TRUE(desk->view().SwitchViewSet(kOtherViewSet));
  EXPECT_EQ(editor<CUI_RadiobuttonList>(kStatus).GetControlVal(), 0);
  EXPECT_FALSE(desk->contents().IsModified());
}

TEST_F(InfoViewTest, ATemplateFillsTheRowsAndOnlyASaveStoresIt) {
  require(addPlugInFields(catalog->catalog));
  add("a", "old");
  reopen();
  ASSERT_TRUE(desk->view().SwitchViewSet(kOtherViewSet));
  desk->show({0});
  const int32_t status = desk->contents().GetCollectionData().GetValueList(kStatus).at(0).id;
  const auto entries = newListPack();
  // Packs one entry of the template: the field's identifier as text, the type of its value and the
  // value itself. The status is passed as a bare number although its type is a string list.
  const auto fill = [&](const GUID& field, BaseType type, const auto& value) {
    entries->listAppendPack(packs::record("GUID"_fcc, CXString(field.toString()), "FTyp"_fcc, type, "Valu"_fcc, value,
                                          "FilM"_fcc, int32_t{1}));
  };
  fill(kDescription, BaseType::kString, CXString("more"));
  fill(press_field_uid::kCaptionWriter, BaseType::kString, CXString("Ann"));
  fill(kDontDelete, BaseType::kBool, int32_t{1});
  fill(kStatus, BaseType::kStringList, status);
  CRefPtr<CPrefsFieldList> values;
  ASSERT_TRUE(CPrefsFieldList::createFieldList(desk->window->GetSession(), false, entries, values.out()));

  // The view set leaves it out.
  ASSERT_EQ(desk->contents().FindRow(press_field_uid::kCaptionWriter), nullptr);
  // Applying the template creates the missing row, so that a value for a field outside the view
  // set can be seen before it is saved.
  desk->contents().ApplyMetadataTemplate(*values);
  EXPECT_EQ(shownText(press_field_uid::kCaptionWriter), "Ann");
  // Buttons count from 1, so button 1 is the list entry at 0.
  EXPECT_EQ(editor<CUI_RadiobuttonList>(kStatus).GetControlVal(), 1);
  // Nothing has been stored so far, so resetting brings back "old" and the unticked box.
  desk->contents().ResetModified();
  EXPECT_EQ(shownText(kDescription), "old");
  EXPECT_EQ(editor<ZT_CheckBox>(kDontDelete).GetControlVal(), kCheckState_Off);

  // The second round meets its own result: "more" is already part of the description, so it must
  // not be added again and the text stays "old\rmore".
  for (int time = 0; time < 2; ++time) {
    desk->contents().ApplyMetadataTemplate(*values);
    ASSERT_TRUE(desk->contents().SaveChanges());
  }
  EXPECT_EQ(storedText(0, kDescription), "old\rmore");
  EXPECT_EQ(storedText(0, press_field_uid::kCaptionWriter), "Ann");
  EXPECT_EQ(storedList(0, kStatus), StringListValue{status});
  EXPECT_TRUE(stored(0).read(kDontDelete, BaseType::kBool) == FieldValue(true));
  // Once its value is saved, the extra row goes again, because the view set does not include the
  // field.
  EXPECT_EQ(desk->contents().FindRow(press_field_uid::kCaptionWriter), nullptr);
}

TEST_F(InfoViewTest, TheKeyboardRemovesASoundAndARelationOnlyWhenSaved) {
  const int32_t other = add("a");
  add("b");
  reopen();
  Pack samples = Pack::record();
  samples.putBytes("DATA"_fcc, std::vector<uint8_t>(8, 1));
  CAudioField sound;
  ASSERT_TRUE(sound.setData(samples.bytes()));
  CAssetXRefField relations;
  relations.appendAssetXRefThisCatalog("found", other, kContainmentRelation);
  relations.appendAssetXRefThisCatalog("made", other, kVariantRelation);
  const ShownItem item = stored(1);
  ASSERT_TRUE(item.write(kAnnotation, sound.getData()) && item.write(kRelatedSubAssets, relations.getData()) &&
              item.store());
  desk->show({1});
  desk->contents().ApplyPendingChanges();

  // Focuses the row anew for each call, so a key sequence starts from the same place. Events are
  // settled after each key because the next one depends on where the focus has moved. The result
  // says whether the row is modified by now, not whether these keys did it.
  const auto changes = [&](const GUID& field, const std::vector<const char*>& keys) {
    desk->contents().FocusRow(row(field));
    for (const char* key : keys) {
      pressKey(key);
      settleEvents();
    }
    return row(field).IsModified();
  };
  const auto removeBoth = [&] {
    // The sequence that must change nothing comes first, since the row stays modified once the
    // other has run. After going left, Delete removes nothing; after going right, it removes one
    // of the two relations.
    EXPECT_FALSE(changes(kRelatedSubAssets, {"Shift+Tab", "Left", "Left", "Tab", "Delete"}));
    EXPECT_TRUE(changes(kRelatedSubAssets, {"Shift+Tab", "Right", "Right", "Tab", "Delete"}));
    EXPECT_TRUE(changes(kAnnotation, {"Tab", "Tab", "Space"}));
  };
  removeBoth();
  // Restores both rows so that the same removal can be repeated, and shows that the stored sound
  // was still there before the save.
  desk->contents().ResetModified();
  EXPECT_TRUE(stored(1).read(kAnnotation, BaseType::kAudio));
  removeBoth();
  ASSERT_TRUE(desk->contents().SaveChanges());
  EXPECT_FALSE(stored(1).read(kAnnotation, BaseType::kAudio));
  ASSERT_TRUE(relations.initFromAssetTagField(stored(1).tag(), kRelatedSubAssets));
  EXPECT_EQ(relations.countXRefAssets(), 1u);
}

TEST_F(InfoViewTest, OpensARelatedRecordOfAnotherCatalog) {
  CAssetXRefField relations;
  {
    OpenCatalog other(folder / "Other.kcf");
    // This record shares the other catalog with the related one. The window that opens must list
    // one record, so it has to leave this one out.
    other.add("unrelated");
    // A record's number has meaning within its own catalog, so the relation also carries a
    // reference to the catalog. That catalog is then closed, and following the relation has to
    // open its file.
    relations.appendAssetXRef("far", catalogReferenceOf(other.catalog).value(), other.add("far"), kContainmentRelation);
    other.collection->close();
  }
  catalog->add("a", [&](IAssetTag* tag) { relations.saveToAssetTagField(tag, kRelatedSubAssets); });
  reopen();
  desk->show({0});
  desk->contents().FocusRow(row(kRelatedSubAssets));
  // Hands the row the message of a click on the first entry directly, so the test does not depend
  // on where that entry is drawn.
  ZT_Message opened(editor<CUI_ListControl>(kRelatedSubAssets).GetListview(), kMessageType_ListClick, 0);
  row(kRelatedSubAssets).ListenForMessage(opened);

  settleEvents();
  const auto* window = dynamic_cast<CCollectionWindow*>(desk->frame->GetActiveChild());
  ASSERT_TRUE(window && window != desk->window);
  EXPECT_EQ(window->CountCatalogs(), 2);
  EXPECT_EQ(window->GetCurrentRecordView()->GetCollectionData()->CountRecords(), 1);
}

TEST_F(InfoViewTest, StandsInForTheRecordListAndKeepsItsEdits) {
  add("a");
  add("b");
  reopen();
  // This separate window is there to show that a view set chosen in the record view reaches it
  // too.
  CInfoWindow* window = CInfoWindow::OpenInfoWindow(*desk->window, LayoutKind::kRecords, {});
  desk->window->DoMenuCommand(kCmd_ShowInformationView);
  CRecordView& records = *desk->window->GetCurrentRecordView();
  CInfoView& view = records.GetInfoPane()->GetInfoView();
  EXPECT_EQ(view.GetShownItems().only().value().name(), "a");
  // Stepping inside the information view also moves the selection of the records it stands in for.
  view.DoMenuCommand(kCmd_GoToLastItem);
  EXPECT_EQ(records.GetCollectionData()->GetSelectedRecords(), std::vector{stored(1).id()});

  records.SwitchViewSet(kOtherViewSet);
  EXPECT_EQ(view.GetViewSetName(), kOtherViewSet);
  EXPECT_TRUE(desk->runUntil([&] { return window->GetInfoView()->GetViewSetName() == kOtherViewSet; }));
  EXPECT_EQ(desk->window->DuplicateWindow()->GetCurrentRecordView()->GetViewKind(), tPreferredView::kInfo);

  // type() works on the rows of the desk's own panel, so the text of this view is set directly; it
  // counts as an edit all the same, as the question below shows.
  dynamic_cast<ZT_TextField_SingleLine&>(*view.GetContents().FindRow(kCaption)->GetEditor()).SetText_Unicode("new");
  command(kCmd_ShowThumbnails, kCancel);
  EXPECT_EQ(records.GetViewKind(), tPreferredView::kInfo);
  command(kCmd_ShowThumbnails, kSave);
  EXPECT_EQ(storedText(1, kCaption), "new");
}

TEST_F(InfoViewTest, TurnsCopiesAndPastesThumbnailsAtTheirStoredSize) {
  CInterfacePtr<IPixmap> picture;
  componentsFactory()->newPixmap(picture.out());
  // 401 wide and 300 high: the sides differ, so a quarter turn shows in the width.
  picture.as<IPixmapOperations>()->setFormat(24, 401, 300);
  catalog->add("a", [&](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setPixmap(kThumbnail, picture); });
  add("b");
  reopen();
  const auto widthAndTurns = [&](int32_t position) {
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    // Without a stored picture the width stays 0, which is how the checks below recognise a
    // removed one.
    if (const auto kept = stored(position).readPicture(kThumbnail)) kept->getDimensions(&depth, &width, &height);
    return std::pair(width, storedList(position, kThumbnailRotation));
  };
  desk->show({0, 1});
  // With two records shown, turning has no effect.
  desk->view().DoMenuCommand(kCmd_RotateRight);
  EXPECT_FALSE(desk->contents().IsModified());

  desk->show({0});
  // The first turn swaps the sides to a width of 300 and stores rotation 1; the second gives 401
  // again and rotation 2. Each is saved before the next, so turns add up across saves.
  for (const auto& expected : {std::pair(300u, StringListValue{1}), std::pair(401u, StringListValue{2})}) {
    desk->view().DoMenuCommand(kCmd_RotateRight);
    ASSERT_TRUE(desk->contents().SaveChanges());
    EXPECT_EQ(widthAndTurns(0), expected);
  }
  desk->contents().FocusRow(row(kThumbnail));
  for (const int32_t answer : {kNo, kYes}) {
    const WhenDialogShows user([&](CUI_Dialog& dialog) { clickItem(dialog, answer); });
    desk->view().DoMenuCommand(kCmd_Clear);
    EXPECT_EQ(desk->contents().IsModified(), answer == kYes) << "who presses Delete may mean the record";
  }
  // Takes back the clearing that was agreed to, so that there is a picture to cut.
  row(kThumbnail).RevertDisplay();
  desk->view().DoMenuCommand(kCmd_Cut);
  ASSERT_TRUE(desk->contents().SaveChanges());
  EXPECT_EQ(widthAndTurns(0), std::pair(0u, StringListValue{0}));
  desk->show({1});
  desk->contents().FocusRow(row(kThumbnail));
  desk->view().DoMenuCommand(kCmd_Paste);
  ASSERT_TRUE(desk->contents().SaveChanges());
  // The full 401 pixels arrive, so the clipboard carried the stored picture and not a reduced one
  // from the display.
  EXPECT_EQ(widthAndTurns(1).first, 401u);

  desk->show({0, 1});
  desk->contents().FocusRow(row(kThumbnail));
  desk->view().DoMenuCommand(kCmd_Paste);
  command(kCmd_SaveChanges, kCancel);
  EXPECT_EQ(widthAndTurns(0).first, 0u) << "one picture replaces those of several records only after a question";
  EXPECT_TRUE(desk->contents().IsModified());
  command(kCmd_SaveChanges, kSave);
  EXPECT_EQ(widthAndTurns(0).first, 401u);
}

TEST_F(InfoViewTest, AWindowStepsThroughTheRecordsAndFollowsChanges) {
  add("a");
  add("b");
  reopen();
  desk->show({0});
  const auto open = [&] {
    return CInfoWindow::OpenInfoWindow(*desk->window, LayoutKind::kRecords, desk->view().GetShownItems().ids());
  };
  CInfoWindow* window = open();
  // Asking again for the same records gives back the window that is already open.
  EXPECT_EQ(open(), window);
  CInfoView& view = *window->GetInfoView();
  EXPECT_EQ(view.CanDo(kCmd_PreviousItem), false);

  type(kRecordName, u"renamed");
  ASSERT_TRUE(desk->contents().SaveChanges());
  // The rename was saved in the desk's panel; the other window hears of it through events, so its
  // title is waited for.
  EXPECT_TRUE(desk->runUntil([&] { return window->GetTitle_Unicode().contains("renamed"); }));
  window->DoMenuCommand(kCmd_NextItem);
  EXPECT_EQ(view.GetShownItems().only().value().name(), "b");
  EXPECT_EQ(view.CanDo(kCmd_LastItem), false);
  stored(1).tag()->deleteRecord();
  EXPECT_TRUE(desk->runUntil([&] { return view.GetShownItems().empty(); }));

  CInfoPrintView pages(desk->contents());
  EXPECT_TRUE(pages.PrintToFile(folder / "Information.pdf"));

  window->SetSize({500, 300});
  // Closing the owner also closes this window, which leaves the plain pointer dangling. The weak
  // pointer tells when it has gone.
  const auto alive = window->GetWeakPointer();
  desk->window->DoClose();
  EXPECT_TRUE(desk->runUntil([&] { return alive.expired(); }));
  // The size outlives the window: it is kept per kind of layout and can be asked for without one.
  EXPECT_EQ(CInfoWindow::GetPlacement(LayoutKind::kRecords).width, 500);
}

TEST_F(InfoViewTest, PrintsATextThatIsLongerThanAPageToItsEnd) {
  // The 200 lines run from 100 to 299. With three digits throughout, no line's text is the
  // beginning of another's, as "Line1" would be of "Line10", so a missing line cannot be
  // overlooked.
  constexpr int kFirst = 100;
  constexpr int kEnd = 300;
  std::string letter;
  for (int line = kFirst; line < kEnd; ++line) letter += "Line" + std::to_string(line) + '\r';
  add("a", letter);
  reopen();
  desk->show({0});
  CInfoPrintView pages(desk->contents());
  ASSERT_TRUE(pages.PrintToFile(folder / "Letter.pdf"));
  // Needs the pdftotext tool on the machine. It writes its result beside the input with the ending
  // .txt, which is read next.
  ASSERT_EQ(std::system(("pdftotext -layout '" + folder / "Letter.pdf" + "'").c_str()), 0);
  const std::string printed = folder.read("Letter.txt");
  for (int line = kFirst; line < kEnd; ++line) EXPECT_THAT(printed, testing::HasSubstr("Line" + std::to_string(line)));
}

TEST_F(InfoViewTest, StepsToWhatWasNextAlthoughASavedEditHasMovedTheRecord) {
  for (const char* name : {"a", "b", "c", "d"}) add(name);
  reopen();
  desk->window->GetFirstRecordView()->SortByField(kRecordName);
  const auto order = [&] { return desk->contents().GetCollectionData().GetRecordsAt(0, 4); };
  const std::vector<tRecordRec> records = order();
  desk->show({0});
  CInfoView& panel = desk->view();
  CInfoView& window =
      *CInfoWindow::OpenInfoWindow(*desk->window, LayoutKind::kRecords, panel.GetShownItems().ids())->GetInfoView();
  for (size_t index = 0; index < 3; ++index) {
    // The new names run backwards, z, y, x, so each renamed record moves behind those not yet
    // renamed. Renaming "a" to "z" gives b, c, d, z; then "b" to "y" gives c, d, y, z.
    type(kRecordName, std::u16string(1, static_cast<char16_t>(u'z' - index)));
    ASSERT_TRUE(desk->contents().SaveChanges());
    settleEvents();
    ASSERT_EQ(order().front(), records[index + 1]);
    for (CInfoView* view : {&window, &panel}) {
      // The renamed record is no longer first in the list, yet the view goes by the place it had:
      // there is no previous record, and next leads to the one that followed it, not past the end.
      EXPECT_EQ(view->CanDo(kCmd_PreviousItem), false);
      EXPECT_EQ(view->CanDo(kCmd_FirstItem), true);
      view->DoMenuCommand(kCmd_NextItem);
      EXPECT_EQ(view->GetShownItems().ids(), std::vector{records[index + 1]});
    }
  }
}

TEST_F(InfoViewTest, WhatWasEnteredForACatalogThatHasGoneCanBeTaken) {
  add("a");
  catalog->collection->close();
  const std::string other = folder / "Other.kcf";
  // Makes a second, empty catalog, so that the window still has one after the first is removed.
  // Both are closed before the window opens their files.
  catalog.emplace(other);
  catalog->collection->close();
  catalog.reset();
  desk.emplace(std::vector{path, other});
  desk->show({0});
  type(kCaption, u"Harbour");
  std::optional<CXString> entered;
  info::takeOrphanedEdits(*desk->window, &entered);
  // While the catalog is still there, its edit is not orphaned and must stay where it is.
  EXPECT_FALSE(entered);

  const int32_t id = desk->contents().GetShownItems().ids().front().catalogID;
  ASSERT_TRUE(desk->window->GetCollection()->removeCatalogCollectionByCatalogID(id));
  // Now the text is handed over and the row no longer counts as modified, so the edit cannot be
  // reported twice.
  info::takeOrphanedEdits(*desk->window, &entered);
  EXPECT_TRUE(entered == CXString("Harbour") && !desk->contents().IsModified());
}

TEST_F(InfoViewTest, ASaveAsksFirstWhenOthersHaveChangedTheRecord) {
  add("a");
  reopen();
  desk->show({0});
  type(kCaption, u"Harbour");
  // The change comes between typing and saving. After a cancel both values survive, theirs in the
  // catalog and the typed one in the row.
  othersEnter(kCaption, u"theirs");
  command(kCmd_SaveChanges, kCancel);
  EXPECT_EQ(storedText(0, kCaption), "theirs");
  EXPECT_EQ(shownText(kCaption), "Harbour");
  command(kCmd_SaveChanges, kReplaceTheirs);
  EXPECT_EQ(storedText(0, kCaption), "Harbour");

  type(kCaption, u"Port");
  othersEnter(kCaption, u"theirs");
  int questions = 0;
  {
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      ++questions;
      clickItem(dialog, kCancel);
    });
    EXPECT_FALSE(desk->contents().ConfirmSaveChanges());
    // The question was just cancelled; handling the pending changes must not put it a second time.
    desk->contents().ApplyPendingChanges();
  }
  EXPECT_EQ(questions, 1);
}

TEST_F(InfoViewTest, ASaveAlsoAsksWhenNobodyCouldTellWhichRecordsOthersHaveChanged) {
  constexpr int32_t kMany = 40;
  for (int32_t index = 0; index < kMany; ++index) add("a");
  reopen();
  std::vector<int32_t> all(kMany);
  std::iota(all.begin(), all.end(), 0);
  desk->show(all);
  type(kCaption, u"Harbour");
  const auto goOnAfterACut = [&] { desk->contents().GoOn(std::vector(desk->contents().GetShownItems().ids())); };
  othersEnter(kDescription, u"theirs");
  goOnAfterACut();
  // Others changed the description while the edit is in the caption, so the two do not conflict
  // and the save goes through. Below, the caption itself has changed, and the save has to ask.
  ASSERT_TRUE(desk->contents().SaveChanges());

  type(kCaption, u"Port");
  othersEnter(kCaption, u"theirs");
  goOnAfterACut();
  command(kCmd_SaveChanges, kCancel);
  EXPECT_EQ(storedText(0, kCaption), "theirs");
}

TEST_F(InfoViewTest, KeywordsJoinThoseThatRecordsHave) {
  catalog->add("a", [](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setString(kKeywords, u"boat\nsea"); });
  add("b");
  reopen();
  desk->show({0});
  // Typing replaces the whole row, which means: remove "boat" and "sea", add "sun". Applied to
  // what others have stored meanwhile, this leaves their new keyword in place and gives "theirs"
  // and "sun", without a question.
  type(kKeywords, u"sun");
  othersEnter(kKeywords, u"boat\nsea\ntheirs");
  EXPECT_TRUE(desk->contents().SaveChanges());
  EXPECT_EQ(storedText(0, kKeywords), "theirs\rsun");

  desk->show({0, 1});
  type(kKeywords, u"theirs");
  command(kCmd_SaveChanges, kAddAfter);
  // The first record already has the keyword, so it is not added twice; the second record receives
  // it.
  EXPECT_EQ(storedText(0, kKeywords), "theirs\rsun");
  EXPECT_EQ(storedText(1, kKeywords), "theirs");
}

TEST_F(InfoViewTest, WhatWasEnteredForADeletedRecordCanBeCopied) {
  add("a");
  add("b");
  add("c");
  reopen();
  constexpr int32_t kCopy = 2;
  // Three ways in which the contents can learn that the record has gone. Each must offer to copy
  // the entered text. Each round deletes the front record, so the three rounds use up the three
  // records.
  const std::function<void()> hears[] = {[&] { EXPECT_TRUE(desk->contents().ConfirmSaveChanges()); },
                                         [&] { EXPECT_TRUE(desk->contents().SaveChanges()); },
                                         [&] { desk->contents().ApplyPendingChanges(); }};
  for (const auto& hear : hears) {
    desk->show({0});
    type(kCaption, u"Harbour");
    // Emptied so that a copy from an earlier round cannot pass for this one.
    gui::setClipboardText(u"");
    bool asked = false;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      asked = true;
      clickItem(dialog, kCopy);
    });
    stored(0).tag()->deleteRecord();
    hear();
    EXPECT_TRUE(asked && desk->contents().GetShownItems().empty() && !desk->contents().IsModified());
    EXPECT_TRUE(gui::clipboardText() == u"Harbour");
  }
}

TEST_F(InfoViewTest, AWindowComesBackAsItWasLeftButFitsTheScreen) {
  add("a");
  reopen();
  const auto open = [&] { return CInfoWindow::OpenInfoWindow(*desk->window, LayoutKind::kRecords, {stored(0).id()}); };
  desk->window->SetWindowState(gui::WindowState::kMaximized);
  CInfoWindow* window = open();
  // The owner is maximized, but the new window must not take that state over.
  EXPECT_FALSE(window->IsWindowMaximized());
  EXPECT_TRUE(window->GetWindowProperty().GetShellStyle().resizable);
  // 5000 is meant to be higher than the screen. The width comes back as it was left, the height
  // cut to fit.
  window->SetSize({450, 5000});
  window->CloseForOwner();
  window = open();
  EXPECT_EQ(window->GetSize().Width(), 450);
  EXPECT_LT(window->GetSize().Height(), ZT_Desktop::Instance()->Height());

  window->SetWindowState(gui::WindowState::kMinimized);
  window->CloseForOwner();
  window = open();
  EXPECT_TRUE(window->IsWindowMinimized());
  // A window that is created again returns minimized, as it was left. Asking for it while it
  // exists means that somebody wants to see it, so it is restored.
  EXPECT_FALSE(open()->IsWindowMinimized());
}

TEST_F(InfoViewTest, EditsCategoriesButNotTheCatalogsOwnRow) {
  add("a");
  reopen();
  const ShownItem record = stored(0);
  int32_t id = 0;
  record.catalog().categories->createCategory(0, "Boats", &id);
  desk->window->DoMenuCommand(kCmd_ToggleCategoryInfoPane);
  CInfoView& view = desk->view(LayoutKind::kCategories);
  CInfoItem& name = *view.GetContents().FindRow(category_field_uid::kName);
  auto& text = dynamic_cast<ZT_TextField_SingleLine&>(*name.GetEditor());
  const auto show = [&](int32_t category, const char* expected) {
    settleEvents();
    // The key pairs the category with its catalog, since a category's number alone does not tell
    // which catalog it belongs to.
    desk->window->GetCategoryView()->GetCurrentTree()->SelectEntries(
        std::array{CategoryKey{category, record.id().catalogID}});
    return desk->runUntil([&] { return text.GetTextAsString() == expected; });
  };
  // The root row carries the catalog's own name, "Test" as in Test.kcf, and may not be renamed
  // here.
  ASSERT_TRUE(show(kRootCategory, "Test"));
  EXPECT_TRUE(name.IsReadOnly());
  ASSERT_TRUE(show(id, "Boats"));
  // No record has been put into this category, so there is nothing to open.
  EXPECT_EQ(view.CanDo(kCmd_OpenAssets), false);

  text.SetText_Unicode("Ships");
  desk->window->DoMenuCommand(kCmd_SaveChanges);
  CXString storedName;
  record.catalog().categories->getCategoryName(id, &storedName);
  EXPECT_EQ(storedName, "Ships");
  // Renames past the row, as another user would; the display has to follow by itself.
  record.catalog().categories->renameCategory(id, "Yachts");
  EXPECT_TRUE(desk->runUntil([&] { return text.GetTextAsString() == "Yachts"; }));
}

TEST_F(InfoViewTest, FindsADifferenceFarDownALongSelection) {
  constexpr int32_t kRecords = 3000;
  for (int32_t index = 1; index <= kRecords; ++index) {
    catalog->add("same", [&](IAssetTag* tag) {
      // Just the last of the 3000 records differs, so a comparison that stopped early would report
      // one common caption.
      queryInterface<IAssetInformation>(tag)->setString(kCaption, index < kRecords ? "usual" : "odd");
    });
  }
  reopen();
  desk->window->DoMenuCommand(kCmd_SelectAll);
  // A long selection is loaded in steps. Until that has finished, a row may not yet know that its
  // values differ.
  ASSERT_TRUE(
      desk->runUntil([&] { return desk->view().GetShownItems().size() == kRecords && !desk->contents().IsLoading(); }));
  EXPECT_EQ(shownText(kRecordName), "same");
  EXPECT_TRUE(row(kCaption).ValuesDiffer());
  EXPECT_FALSE(row(kDescription).ValuesDiffer());

  // The last record is changed from outside, so the row must notice a difference that arises after
  // loading as well.
  const ShownItem last = stored(kRecords - 1);
  ASSERT_TRUE(last.write(kDescription, CXString("new")) && last.store());
  EXPECT_TRUE(desk->runUntil([&] { return row(kDescription).ValuesDiffer(); }));
}

}  // namespace
