/*
 * Drives the find window as a person would and checks the outcome by counting the records or
 * categories that the catalog window then shows. A query passes through several forms here: rows,
 * the complex text, a saved entry and a file; the tests turn one into another and expect the same
 * query or the same hits. The counts rest on the records and categories that the fixture creates
 * before it opens the window, so changing those shifts expected numbers in many tests. Events are
 * settled after steps whose effect on focus, layout or lists arrives through the event loop.
 */
#include "apps/folionix/find/find_window.h"

#include <filesystem>

#include "apps/folionix/categories/category_tabs.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/find/menu_buttons.h"
#include "apps/folionix/find/query_dialogs.h"
#include "apps/folionix/find/query_menu.h"
#include "apps/folionix/find/texts.h"
#include "apps/folionix/find/value_text.h"
#include "apps/folionix/find/window_test_support.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "framework/controls/native_button.h"
#include "framework/text/text_field.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/database/string_list_table.h"
#include "operations/catalogs/catalog_files.h"
#include "tests/support/gui_input.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_resources.h"
#include "ui/list/list_control.h"

namespace {

using namespace finding;
using enum CFindCondition::Part;

class FindWindow : public WindowOnCatalog {
 protected:
  void SetUp() override {
    // Two names contain "red" and two contain "car", with "red car" in both groups, so joining,
    // narrowing and extending give different counts. The fourth name holds both kinds of quotes
    // and parentheses, which also have a meaning in query text. The order matters too: a later
    // test takes record 1 to be "red car".
    for (const char* name : {"red rose", "red car", "blue car", "Tom's \"hat\" (old)"}) catalog.addRecord(name);
    // The inner call runs first and yields the parent, which gives the path Flowers:Tulips.
    catalog.addCategory("Tulips", catalog.addCategory("Flowers"));
    open();
  }

  CFindWindow& show(LayoutKind table = LayoutKind::kRecords) {
    CFindWindow* find = window->ShowFindWindow(table);
    settleEvents();
    return *find;
  }

  // Sets the value without keystrokes, so it works whichever control has the keyboard. Tests about
  // focus use typeText instead.
  static void enter(CFindWindow& find, int32_t row, const CXString& value) {
    find.GetCondition(row).GetPart(kValue).SetText_Unicode(value);
  }
  /// As somebody does who confirms the proposed name, and then the answer that a question proposes.
  static void saveWithTwoReturns(CFindWindow& find) {
    // Declared before the handler that fills it, so it outlives that handler. The answer to the
    // question is set up inside the first dialog's callback, before EndDialog, because the
    // question can appear as soon as the name is confirmed. If no question comes, the second
    // handler simply goes unused.
    std::optional<WhenDialogShows> confirming;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      confirming.emplace([](CUI_Dialog&) { pressKey("Return"); });
      dialog.EndDialog(kDialogOK);
    });
    find.SaveQuery();
  }
};

TEST_F(FindWindow, TwoRowsFindWhatTheQueryTextFindsAndAgainWhenSavedAndReopened) {
  CFindWindow& find = show();
  // Typed without choosing a control first, so this also checks that a window just shown has the
  // keyboard in the first row's value.
  typeText(u"red");
  settleEvents();
  find.DoMenuCommand(kCmd_InsertConditionBelow);
  // Value 1 of the join control is "and", as the query text below confirms.
  find.GetCondition(1).GetPart(kJoin).SetControlVal(1);
  enter(find, 1, "car");
  pressKey("Return");
  settleEvents();
  EXPECT_EQ(find.GetResultText(), "1 record found");
  int32_t count = 0;
  // The same search in the syntax of the complex view, run by the collection itself. Only "red
  // car" satisfies both parts: "red rose" lacks car and "blue car" lacks red.
  ASSERT_TRUE(window->GetCollection()->find("'Record Name' ? red && 'Record Name' ? car", 0, &count));
  EXPECT_EQ(count, 1);

  const QueryText query = *find.GetQueryText();
  // In the stored form a row is join, field, comparison and value, separated by tabs, and \r
  // separates rows. The first row has nothing to join to, hence the leading tab.
  EXPECT_EQ(query.text, "\tRecord Name\tcontains\tred\rand\tRecord Name\tcontains\tcar");
  ASSERT_TRUE(find.GetSavedQueries().save("Red cars", query, false));
  close();
  open();
  EXPECT_EQ(show().GetQueryText(), query);
  // All four records are still there: the reopened window shows the last query again but doesn't
  // run it. Only RunSavedQuery brings the count down to 1.
  EXPECT_EQ(found(), 4);
  EXPECT_TRUE(RunSavedQuery(window, *show().GetSavedQueries().load({"Red cars"})));
  EXPECT_EQ(found(), 1);
}

TEST_F(FindWindow, FindsAPastedLineWithoutTheBreakThatNobodySees) {
  CFindWindow& find = show();
  // With "is", a break left at the end of the value would make it differ from the name "red car",
  // and with "contains" it would be part of the text looked for, so either would find nothing.
  for (const char* comparison : {"contains", "is"}) {
    ASSERT_TRUE(find.SetQueryText(CXString("\tRecord Name\t") + comparison + "\tx"));
    settleEvents();
    // The "x" only served to give the row a value; it has to go before the paste, or it would be
    // searched for as well.
    find.GetCondition(0).GetPart(kValue).SetText_Unicode({});
    ZT_M_Commander::SwitchTarget(&find.GetCondition(0).GetPart(kValue));
    gui::setClipboardText(u"red car\n");
    pressKey("Ctrl+V");
    settleEvents();
    EXPECT_TRUE(find.DoFind());
    EXPECT_EQ(found(), 1) << comparison;
  }
}

TEST_F(FindWindow, ANarrowOneShowsAllItsControlsBesideEachOther) {
  CFindWindow& find = show();
  const int32_t usual = find.GetSize().Width();
  // Far smaller than the controls need, so the window has to settle on its own least width. The
  // row inserted afterwards shows that new rows are laid out for the narrow window too.
  find.SetSize({1, 1});
  find.DoMenuCommand(kCmd_InsertConditionBelow);
  settleEvents();
  EXPECT_LT(find.GetSize().Width(), usual);
  // The right edge is position plus width. The strict comparisons below demand a gap of at least
  // one unit between neighbours, not just that they don't overlap.
  const auto right = [](const ZT_Pane& pane) { return pane.GetLocation().h() + pane.GetSize().Width(); };
  for (int32_t row = 0; row < find.CountConditions(); ++row) {
    const CFindCondition& condition = find.GetCondition(row);
    EXPECT_LT(right(condition.GetPart(kField)), condition.GetPart(kComparison).GetLocation().h());
    EXPECT_LT(right(condition.GetPart(kComparison)), condition.GetPart(kValue).GetLocation().h());
    EXPECT_LT(right(condition.GetPart(kValue)), find.GetButton(CFindWindow::kInsertAbove).GetLocation().h());
  }
  for (const auto item : {CFindWindow::kRemove, CFindWindow::kFind}) {
    EXPECT_LT(right(find.GetButton(item)), find.GetSize().Width());
  }
}

TEST_F(FindWindow, TheConditionThatIsClickedGetsTheKeyboard) {
  CFindWindow& find = show();
  find.DoMenuCommand(kCmd_InsertConditionBelow);
  // Row 0 is clicked twice, so it ends with "aa" and row 1 with "a". The second visit must add to
  // the text already there, so a click may not select the whole value for overwriting.
  for (const int32_t row : {0, 1, 0}) {
    settleEvents();
    click(*find.GetCondition(row).GetPart(kValue).GetPlatformWindow(), {10, 10});
    typeText(u"a");
    settleEvents();
  }
  EXPECT_EQ(find.GetCondition(0).GetPart(kValue).GetText(), "aa");
  EXPECT_EQ(find.GetCondition(1).GetPart(kValue).GetText(), "a");
}

TEST_F(FindWindow, ManyConditionsScrollToWhatGetsTheKeyboard) {
  CFindWindow& find = show();
  // Together with the row that is there from the start this makes 60, too many for the screen; the
  // window must stay within the work area and scroll instead.
  for (int32_t row = 1; row < 60; ++row) find.DoMenuCommand(kCmd_InsertConditionBelow);
  settleEvents();
  const gui::Rect frame = find.GetShell()->frame();
  const gui::Rect screen = find.GetShell()->workAreaOfScreen();
  EXPECT_TRUE(frame.top >= screen.top && frame.bottom <= screen.bottom);
  for (const auto item : {CFindWindow::kFind, CFindWindow::kQueries, CFindWindow::kRemove}) {
    ZT_NativeButton& button = find.GetButton(item);
    // Making the button the target is the only step that can bring it into view. Its top and
    // bottom are then converted to screen coordinates, because the frame is given in those.
    ZT_M_Commander::SwitchTarget(&button);
    settleEvents();
    ZT_Point top(0, 0);
    ZT_Point bottom(0, button.Height());
    button.PortToGlobal(top);
    button.PortToGlobal(bottom);
    EXPECT_TRUE(top.v() >= frame.top && bottom.v() <= frame.bottom) << item;
  }
}

TEST_F(FindWindow, QuotesSurviveEveryFormOfAQuery) {
  CFindWindow& find = show();
  ASSERT_TRUE(find.SetQueryText("\tRecord Name\tis\tx"));
  enter(find, 0, "Tom's \"hat\" (old)");
  const std::string file = catalog.folder() / "Hat.kqe";
  // The first pass runs the row as it was entered, the second the text that the complex view makes
  // of it, where the quotes in the name have to survive being quoted themselves.
  for (const bool complex : {false, true}) {
    find.SetComplexView(complex);
    EXPECT_TRUE(find.DoFind());
    EXPECT_EQ(found(), 1);
    ASSERT_TRUE(WriteQueryFile(file, find.GetQueryText()->text));
    EXPECT_EQ(ReadQueryFile(file), find.GetQueryText());
    // Shows all records again, so that the count of 1 below can only come from the file and not
    // from the find before it.
    find.FindAll();
    EXPECT_TRUE(RunQueryFile(window, file));
    EXPECT_EQ(found(), 1);
  }
  // Text without the tabs of the stored form is taken for a complex query.
  EXPECT_TRUE(ReadQueryFile(catalog.folder().write("Typed.kqe", "Rating >= 3\n"))->complex);
  // A copy that no window has open: writing a query over a catalog must be refused by what the
  // file is, even when nobody is using it.
  const std::string closed = catalog.folder() / "Closed.kcf";
  std::filesystem::copy_file(catalog.path(), closed);
  EXPECT_FALSE(WriteQueryFile(closed, "Rating >= 3"));
  EXPECT_TRUE(isPendingError(CatalogFileError::kWouldReplaceCatalog));
}

TEST_F(FindWindow, NarrowsExtendsAndRefusesWhatIsWrongWithoutLosingTheResult) {
  CFindWindow& find = show();
  // Leaves the result of DoFind aside on purpose, so that a find that fails can be checked by the
  // count it leaves behind.
  const auto findBy = [&](CFindWindow::Item method, const char* word) {
    find.GetButton(method).SetControlVal(1);
    enter(find, 0, word);
    find.DoFind();
    return found();
  };
  // Replacing gives "red rose" and "red car"; narrowing by "car" leaves "red car"; extending by
  // "blue" adds "blue car", which makes 2 again.
  EXPECT_EQ(findBy(CFindWindow::kReplaceFound, "red"), 2);
  EXPECT_EQ(findBy(CFindWindow::kNarrowFound, "car"), 1);
  EXPECT_EQ(findBy(CFindWindow::kExtendFound, "blue"), 2);

  const ErrorKeeper keep;
  // An empty value is an error for this comparison, not a search that matches everything, so the
  // two records from the previous step stay.
  EXPECT_EQ(findBy(CFindWindow::kReplaceFound, ""), 2);
  EXPECT_TRUE(isPendingError(FindError::kValueMissing));
  // Clears the pending error, so that the next check can't be satisfied by this one.
  uerResetError_func();
  find.SetComplexView(true);
  find.GetComplexField().SetText_Unicode("Nonsense is (");
  EXPECT_FALSE(find.DoFind());
  EXPECT_NE(pendingErrorCode(), 0);
  EXPECT_EQ(found(), 2);
  uerResetError_func();

  // Four lines, of which one names an unknown field and the last is cut short. The call reports
  // failure yet leaves three rows, so a damaged query isn't lost altogether.
  EXPECT_FALSE(find.SetQueryText("\tRecord Name\tis\ta\ror\tRecord Name\thas a value\t\rand\tNonsense\tis\tb\ror\tx"));
  EXPECT_EQ(find.CountConditions(), 3);
  uerResetError_func();
}

TEST_F(FindWindow, FindsCategoriesAndBringsThemAllBack) {
  CFindWindow& find = show(LayoutKind::kCategories);
  const CategoryOutline& outline = window->GetCategoryView()->GetCurrentTree()->GetOutline();
  const int32_t all = outline.CountAllRows();
  const CCategoryTab& tabs = *window->GetCategoryView()->GetTabs();
  const size_t tabCount = tabs.GetTabs().size();
  enter(find, 0, "Tulip");
  // Remembered to show that neither finding nor FindAll takes the keyboard away from the value,
  // even though the tree is rebuilt or filtered meanwhile.
  const ZT_M_Commander* const typedInto = ZT_M_Commander::GetCurrentTarget();
  ASSERT_TRUE(find.DoFind());
  settleEvents();
  EXPECT_EQ(ZT_M_Commander::GetCurrentTarget(), typedInto);
  // Of the fixture's categories only Tulips contains the word; a count of 2 fits its parent
  // Flowers staying visible above it.
  EXPECT_EQ(find.GetResultText(), "2 categories shown");
  EXPECT_EQ(tabs.GetTabs().size(), tabCount);
  find.FindAll();
  settleEvents();
  EXPECT_EQ(ZT_M_Commander::GetCurrentTarget(), typedInto);
  EXPECT_EQ(outline.CountAllRows(), all);

  int32_t id = 0;
  // Both paths share their first part, so the second call adds only Roses below it. "Tulip bulbs"
  // matches the word that is still in the row and Roses doesn't.
  for (const char* path : {"$Keywords:Tulip bulbs", "$Keywords:Roses"}) {
    ASSERT_OK(outline.GetSections().front()->GetCategories()->createCategoryPath(path, &id, false));
  }
  settleEvents();
  // The tab is chosen before finding because the find is expected to narrow only the selected tab.
  window->GetCategoryView()->ShowTab("$Keywords");
  ASSERT_EQ(tabs.GetSelectedRecord()->name, "$Keywords");
  ASSERT_TRUE(find.DoFind());
  EXPECT_EQ(find.GetResultText(), "1 category shown");
  EXPECT_EQ(outline.CountAllRows(), all + 2) << "the other tabs stay as they are";
}

TEST_F(FindWindow, DroppedCategoriesAndRecordsBecomeValues) {
  const Member member = membersOf(window->GetCollection()).front();
  const tRecordRec car = window->GetFirstRecordView()->GetCollectionData()->GetRecordAt(1).value();
  int32_t namesake = 0;
  // A second Tulips at the top level, beside Flowers:Tulips. "red car" is put into this one and
  // "red rose" into the nested one, so a search by name and a search by identity give different
  // counts.
  ASSERT_OK(member.categories->createCategory(0, "Tulips", &namesake));
  CInterfacePtr<IAssetTag> tag;
  ASSERT_OK(window->GetCollection()->peekIAssetTagSuperCollection()->getAssetTag(car.catalogID, car.recordID, nullptr,
                                                                                 tag.out()));
  const CategoryOutline& outline = window->GetCategoryView()->GetCurrentTree()->GetOutline();
  const CategoryRow tulips = outline.Describe({namesake, member.catalogID}).value();
  ASSERT_TRUE(CategoryEditor(window->GetSession(), tulips.section).Assign(namesake, tag));
  const tRecordRec rose = window->GetFirstRecordView()->GetCollectionData()->GetRecordAt(0).value();
  int32_t nested = 0;
  ASSERT_OK(member.categories->findCategoryByPath("Flowers:Tulips", 0, &nested));
  ASSERT_OK(window->GetCollection()->peekIAssetTagSuperCollection()->getAssetTag(rose.catalogID, rose.recordID, nullptr,
                                                                                 tag.out()));
  ASSERT_OK(tag.as<IAssetTagCategories>()->addCategory(nested));
  // The added category counts for searches only once the record is saved.
  ASSERT_OK(tag->saveRecord());

  CFindWindow& find = show();
  // Returns -1 for a find that fails, so it can't be mistaken for one that finds nothing.
  const auto count = [&] { return find.DoFind() ? found() : -1; };
  find.GetCondition(0).DropRecord(car);
  EXPECT_EQ(find.GetCondition(0).Read().value().value, "red car");
  // "is" means exactly the dropped category and finds only "red car"; "contains" goes by the name
  // and finds the records of both namesakes.
  for (const auto& [comparison, expected] : {std::pair{"is", 1}, {"contains", 2}}) {
    ASSERT_TRUE(find.SetQueryText(CXString("\tCategories\t") + comparison + "\tx"));
    find.GetCondition(0).DropCategory(tulips);
    EXPECT_EQ(count(), expected) << comparison;
    // Sends the row through its text and back. The text alone must still tell the dropped category
    // from its namesake.
    ASSERT_TRUE(find.SetQueryText(find.GetQueryText()->text));
    EXPECT_EQ(count(), expected) << comparison << ", read back";
  }
}

TEST_F(FindWindow, ARowTellsEntriesApartThatDifferInCase) {
  CInterfacePtr<IStringListTable> list;
  const auto layout = layoutOf(membersOf(window->GetCollection()).front().catalog, LayoutKind::kRecords);
  ASSERT_OK(layout->getStringListTable(record_field_uid::kStatus, nullptr, list.out()));
  int32_t id = 0;
  // Two entries of one list that differ in nothing but case, which a lookup that ignores case
  // would merge.
  for (const char* entry : {"Ready", "ready"}) ASSERT_OK(list->appendString(0, entry, &id));
  CFindWindow& find = show();
  for (const char* entry : {"ready", "Ready"}) {
    const CXString query = CXString("\tStatus\tis\t") + entry;
    ASSERT_TRUE(find.SetQueryText(query));
    EXPECT_EQ(find.GetQueryText()->text, query);
    // The inserted row takes over the value of the row above, so copying has to keep the case as
    // well. SetQueryText in the second pass starts from one row again.
    find.DoMenuCommand(kCmd_InsertConditionBelow);
    EXPECT_EQ(find.GetCondition(1).Read()->value, entry);
  }
}

TEST_F(FindWindow, ValuesReadBackExactlyAndBadOnesAreRefused) {
  using enum ValueInterpretation;
  const SearchScope scope(window->GetCollection(), LayoutKind::kRecords);
  // A case without a stored value must be refused. "2 mb" is 2 * 1024 * 1024 = 2097152. A single
  // comma counts as the decimal sign, as in "0,123456789012", while "1,500,000" is refused rather
  // than guessed at. "3000000000" exceeds 2147483647, the largest 32-bit integer, whereas the
  // larger "12345678901" fits the 64-bit type. A time of midnight is kept, since a date with a
  // time differs from a date alone.
  const struct {
    BaseType type;
    ValueInterpretation interpretation;
    const char* typed;
    std::optional<CXString> stored;
  } cases[] = {
      {BaseType::kInteger, kDataSize, "2 mb", "2097152"},
      {BaseType::kInt64, kDataSize, "12345678901", "12345678901"},
      {BaseType::kReal, kNone, "0,123456789012", "0.123456789012"},
      {BaseType::kReal, kResolution, "300 dpi", "300"},
      {BaseType::kReal, kLength, "1.23456789", "1.23456789"},
      {BaseType::kDate, kNone, "2024-02-29", "2024-02-29"},
      {BaseType::kDate, kNone, "2024-02-29 18:30:05", "2024-02-29 18:30:05"},
      {BaseType::kDate, kNone, "5 Jan 2024", "2024-01-05"},
      {BaseType::kDate, kNone, "5 Jan 2024 14:30", "2024-01-05 14:30:00"},
      {BaseType::kDate, kNone, "2024-01-05 00:00:00", "2024-01-05 00:00:00"},
      {BaseType::kDate, kNone, "$today-7", "$today-7"},
      {BaseType::kPicture, kNone, ":12:34", ":12:34"},
      {BaseType::kPicture, kNone, "no such record", std::nullopt},
      {BaseType::kDate, kNone, "soon", std::nullopt},
      {BaseType::kInteger, kNone, "12x", std::nullopt},
      {BaseType::kInteger, kDataSize, "1,500,000", std::nullopt},
      {BaseType::kReal, kLength, "12 345 cm", std::nullopt},
      {BaseType::kInteger, kNone, "3000000000", std::nullopt},
  };
  const ErrorSilencer silence;
  for (const auto& [type, interpretation, typed, stored] : cases) {
    const Field field{{}, "Field", type, interpretation};
    EXPECT_EQ(storedValue(scope, field, typed), stored) << typed;
    // What a stored value is shown as must turn back into the same stored value, so display may
    // not round: opening and saving a query would otherwise change it. Refused cases have nothing
    // to show and are skipped.
    EXPECT_TRUE(!stored || storedValue(scope, field, shownValue(scope, field, *stored)) == stored) << typed;
  }
}

TEST_F(FindWindow, ASavedQueryIsReplacedMovedToTheSharedOnesLoadedAndDeleted) {
  const SavedQueries saved(window->GetSession(), LayoutKind::kRecords);
  // One name is saved four times, the third time as shared and then as own again. Since names()
  // lists it once after each round, saving in one place must remove it from the other.
  for (const auto& [text, shared] : {std::pair{"one", false}, {"two", false}, {"three", true}, {"four", false}}) {
    ASSERT_TRUE(saved.save("Mine", {text, true}, shared)) << text;
    EXPECT_EQ(saved.names(), std::vector<CXString>{"Mine"});
    EXPECT_EQ(saved.load({"Mine"}), (QueryText{text, true}));
  }
  const auto pickFirst = [](CUI_Dialog& dialog) {
    CUI_Listview& list = *dialog.GetItemPane<CUI_ListControl>(4)->GetListview();
    list.SelectOne(0);
    // Selecting alone tells nobody; the message is what a click would send, and the dialog acts on
    // it. No EndDialog follows here.
    list.BroadcastMessage(ZT_Message(&list, kMessageType_ListClick, 0));
  };
  {
    CFindWindow& find = show();
    // Lives only in this block, so it is gone before the handler for the delete dialog is set up.
    const WhenDialogShows user(pickFirst);
    find.LoadQuery();
    EXPECT_EQ(find.GetQueryText(), (QueryText{"four", true}));
  }
  std::optional<WhenDialogShows> confirming;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    // Set up before the pick, because the question about deleting comes up while the click is
    // still being handled.
    confirming.emplace([](CUI_Dialog& question) { question.EndDialog(1); });
    pickFirst(dialog);
  });
  EXPECT_TRUE(RunChooseQueryDialog(QueryChoice::kDelete, window, saved));
  EXPECT_TRUE(saved.names().empty());
}

TEST_F(FindWindow, WhoeverConfirmsWhatIsProposedReplacesNoEarlierQuery) {
  // Each round saves one more query under the proposed name. Were the second proposal the same as
  // the first, the confirmed question would replace that query and the count would stay at 1.
  for (const size_t count : {1, 2}) {
    CFindWindow& find = show();
    ASSERT_TRUE(find.SetQueryText("\tRecord Name\tcontains\t" + CXString(static_cast<int32_t>(count))));
    std::optional<WhenDialogShows> confirming;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      confirming.emplace([](CUI_Dialog& question) { question.EndDialog(kDialogOK); });
      dialog.EndDialog(kDialogOK);
    });
    find.SaveQuery();
    EXPECT_EQ(SavedQueries(window->GetSession(), LayoutKind::kRecords).names().size(), count);
    close();
    open();
  }
}

TEST_F(FindWindow, ASavedQueryTellsOfACategoryOrEntryThatHasAnotherNameNow) {
  const QueryText queries[] = {{"\tCategories\tis not\tFlowers"},
                               {"\tCategories\tdoes not contain\tFlower"},
                               {"'Record Name' ? red && Categories != Tulips", true},
                               {"\tStatus\tis not\tLent"},
                               {"'Record Name' ? red && Status != Lent", true}};
  const Member catalogNow = membersOf(window->GetCollection()).front();
  CInterfacePtr<IStringListTable> list;
  int32_t lent = 0;
  ASSERT_OK(layoutOf(catalogNow.catalog, LayoutKind::kRecords)
                ->getStringListTable(record_field_uid::kStatus, nullptr, list.out()));
  ASSERT_OK(list->appendString(0, "Lent", &lent));
  // The first pass runs with the names intact and must raise no error. The names are changed at
  // its end, so the second pass meets queries whose names are gone: they still run but leave
  // kNoSuchName pending.
  for (const bool isRenamed : {false, true}) {
    for (const QueryText& query : queries) {
      EXPECT_TRUE(RunSavedQuery(window, query)) << query.text.toUtf8();
      EXPECT_EQ(isPendingError(FindError::kNoSuchName), isRenamed) << query.text.toUtf8();
      // Drops the error so that each query is judged by its own.
      uerIgnoreError();
    }
    for (const char* name : {"Flowers", "Tulips"}) {
      int32_t id = 0;
      if (isRenamed || catalogNow.categories->findCategoryByName(name, &id) != S_OK) continue;
      // Flowers becomes "Flo 2025" and Tulips "Tul 2025". Three letters are kept, so not even the
      // condition on "Flower" matches any more.
      ASSERT_OK(catalogNow.categories->renameCategory(id, CXString(name).substring(0, 3) + " 2025"));
    }
    ASSERT_OK(list->setString(lent, 0, "On loan"));
  }
}

TEST_F(FindWindow, AQueryThatIsShownInPartDoesNotReplaceTheWhole) {
  const SavedQueries saved(window->GetSession(), LayoutKind::kRecords);
  // The second row asks for a field that this catalog doesn't have, so the window can't show the
  // query faithfully.
  const QueryText whole{"\tRecord Name\tis\ta\rand\tField of another catalog\tis\tb", false};
  ASSERT_TRUE(saved.save("Orders", whole, false));
  CFindWindow& find = show();
  {
    const ErrorSilencer theUserIsTold;
    find.LoadQuery({"Orders"});
  }
  // What remains is only part of "Orders". Saving it with every proposal accepted must not
  // overwrite the stored whole.
  find.RemoveCondition(1);
  saveWithTwoReturns(find);
  EXPECT_EQ(saved.load({"Orders"}), whole);

  // Nor does one that was loaded from a file replace that which was shown before.
  const QueryText part{"\tRecord Name\tis\ta", false};
  ASSERT_TRUE(saved.save("Mine", part, false));
  ASSERT_TRUE(WriteQueryFile(GetQueryFolderPath(LayoutKind::kRecords) + "/Theirs.kqe", "\tRecord Name\tis\tb"));
  // "Mine" comes first, so that its name would be the one proposed if loading the file failed to
  // forget it.
  find.LoadQuery({"Mine"});
  find.LoadQuery({"Theirs.kqe", true});
  saveWithTwoReturns(find);
  EXPECT_EQ(saved.load({"Mine"}), part);
}

TEST_F(FindWindow, ATextFollowsTheRowsOrReplacesNoQueryThatWasSavedFromThem) {
  const SavedQueries saved(window->GetSession(), LayoutKind::kRecords);
  const QueryText churches{"\tRecord Name\tis\tchurch", false};
  ASSERT_TRUE(saved.save("Churches", churches, false));
  CFindWindow& find = show();
  ASSERT_TRUE(find.SetQueryText("\tRecord Name\tis\tharbour"));
  // Switching there and back fills the complex text from the rows, but nobody edits it. It must
  // therefore follow when other rows are loaded.
  find.SetComplexView(true);
  find.SetComplexView(false);
  find.LoadQuery({"Churches"});
  find.SetComplexView(true);
  EXPECT_TRUE(find.GetQueryText()->text.contains("church"));

  // Now the text has been edited, so loading rows may not overwrite it. It no longer belongs to
  // "Churches" either, and saving it must leave that query alone.
  find.GetComplexField().SetText_Unicode("'Record Name' ? harbour");
  find.LoadQuery({"Churches"});
  find.SetComplexView(true);
  EXPECT_EQ(find.GetQueryText()->text, "'Record Name' ? harbour");
  saveWithTwoReturns(find);
  EXPECT_EQ(saved.load({"Churches"}), churches);
}

TEST_F(FindWindow, AFieldRemembersItsLastTwentyValues) {
  FindSettings settings(window->GetSession(), LayoutKind::kRecords);
  // These are 21 values, v0 to v20, so the limit of twenty pushes out v0. "V5" then replaces "v5"
  // regardless of case and moves to the front; if it counted as new, v1 would drop out and v2
  // would be last.
  for (int32_t number = 0; number <= 20; ++number) settings.rememberFieldValue({}, "v" + CXString(number));
  settings.rememberFieldValue({}, "V5");
  const std::vector<CXString> history = settings.valueHistory({});
  ASSERT_EQ(history.size(), 20u);
  EXPECT_EQ(history.front(), "V5");
  EXPECT_EQ(history.back(), "v1");
}

using NewCatalog = WindowOnCatalog;

TEST_F(NewCatalog, APressPhotoIsFoundByItsTitleAndItsCity) {
  const TempFolder folder;
  const auto picture = makePicture("-size 64x48 xc:red", "jpg");
  const std::string photo = folder.write("photo.jpg", std::string(picture.begin(), picture.end()));
  // The title goes into XMP and the city into IPTC, so that both kinds of metadata have to reach
  // their fields.
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP:Title=Harbour at dawn", "-IPTC:City=Kiel", photo});
  // Holds the same words as the photo's metadata, yet each query below must find one record only.
  folder.write("note.txt", "Harbour, Kiel");
  ASSERT_TRUE(shell::createDefaultCatalogIfMissing());
  openFile(shell::defaultCatalogPath());
  window->CatalogPaths({folder.path()});
  // Cataloging goes on while events are handled, so the test waits for its end before searching.
  ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  CFindWindow& find = *window->ShowFindWindow(LayoutKind::kRecords);
  settleEvents();
  for (const char* query : {"\tTitle\tcontains\tharbour", "\tCity\tis\tKiel"}) {
    ASSERT_TRUE(find.SetQueryText(query));
    EXPECT_TRUE(find.DoFind());
    EXPECT_EQ(found(), 1) << query;
  }
}

TEST(QueryText, InsertionsSetThemselvesApart) {
  // No blank is put before a word that follows "(", but one is after "word". An empty selection at
  // 2 gets "()" with the cursor at 3, between the two.
  EXPECT_EQ(insertionOfWord("(", {1, 1}, "\"A b\"").text, "\"A b\" ");
  EXPECT_EQ(insertionOfWord("word", {4, 4}, "&&").text, " && ");
  EXPECT_EQ(insertionOfParentheses("a word", {2, 6}).text, "(word) ");
  EXPECT_EQ(insertionOfParentheses("a word", {2, 2}).cursor, 3);
}

}  // namespace
