/*
 * Drives a record view in a window with clicks, keys and commands, and checks which records its
 * list shows, in what order and with which selection. The tests of the view first fill the
 * catalog, then call show(), which builds the view over a collection holding that catalog, and
 * then act. settleEvents() works off what the input has set going, while runUntil() waits for what
 * comes by a timer or from another thread. List indices follow the current order, whereas
 * catalog.record() takes ids counted from 1 in order of adding. The last tests need no window.
 */
#include "apps/folionix/records/record_view.h"

#include <thread>

#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/records/rating.h"
#include "apps/folionix/records/record_drag.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/related_records_view.h"
#include "apps/folionix/shell/commands.h"
#include "base/values/value_objects.h"
#include "framework/graphics/canvas_scope.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/gui.h"
#include "tests/support/late_input.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/generic_dialogs.h"

using namespace records_testing;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Positions in ShownRecord::values, which has one value for each field of the view set, in the
// same order. They serve as column numbers too, so a change to the fields of the view set these
// tests start with shifts them.
constexpr int32_t kPictureField = 0;
constexpr int32_t kNameField = 1;
constexpr int32_t kRatingField = 2;

// Pure red in 24 bits, three bytes a pixel. A row takes 256 * 3 = 768 bytes and is written without
// padding.
CInterfacePtr<IPixmap> redPicture() {
  constexpr uint32_t kWidth = 256;
  constexpr uint32_t kHeight = 192;
  std::vector<uint8_t> pixels;
  for (uint32_t count = 0; count < kWidth * kHeight; ++count) pixels.insert(pixels.end(), {255, 0, 0});
  CInterfacePtr<IPixmap> picture;
  require(SUCCEEDED(componentsFactory()->newPixmap(picture.out())));
  const auto operations = picture.as<IPixmapOperations>();
  require(SUCCEEDED(operations->setFormat(24, kWidth, kHeight)));
  require(SUCCEEDED(operations->setPixels(24, kWidth, kHeight, pixels.size(), pixels.data(), 0, 0, kWidth, kHeight)));
  return picture;
}

class RecordView : public GuiTest {
 protected:
  // The view is not made here, so that a test can fill the catalog before show() reads it.
  RecordView() {
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    require(collection->addCatalogCollection(catalog.collection));
    window = openWindow(u"Records", {740, 460});
  }

  // The window goes before the collection is closed, since the view opened in it works on that
  // collection.
  ~RecordView() override {
    delete window;
    collection->close();
  }

  void add(std::initializer_list<const char*> names) {
    for (const char* name : names) catalog.add(name);
  }

  // May be called again with a saved layout, but the former view must have been deleted by then,
  // because `view` and `list` are simply overwritten. The focus goes to the records so that keys
  // pressed next reach the list.
  void show(IPack* layout = nullptr) {
    view = new CRecordView(window, window, collection, layout);
    view->SetSize(window->GetSize());
    require(view->initialize());
    list = view->GetRecordList();
    view->FocusRecords();
    settleEvents();
  }

  // Takes the list as a parameter so that it can also read the one of a related records view.
  static std::vector<std::string> namesIn(CRecordListView* records) {
    std::vector<std::string> shown;
    for (int32_t index = 0; index < records->GetItemCount(); ++index) {
      shown.push_back(records->GetShownRecord(index)->values[kNameField].text.toUtf8());
    }
    return shown;
  }

  std::vector<std::string> names() const { return namesIn(list); }
  std::string status() const { return view->GetStatusItem()->GetText().toUtf8(); }

  void clickItem(int32_t index) {
    ZT_Rect place;
    require(list->GetItemRect(index, place));
    click(*list->GetPlatformWindow(), {place.left() + 20, place.top() + 10});
    settleEvents();
  }

  // WidthOfColumns(1) is the width of the picture column in front, so the click lands 50 pixels
  // into the name column.
  void clickNameColumn() {
    click(*list->GetWindowListHeader()->GetPlatformWindow(), {list->WidthOfColumns(kNameField) + 50, 8});
    settleEvents();
  }

  // Goes the user's way, through the field and Return. Tests search repeatedly and count on the
  // new words replacing the old: "blue" typed after "red" must find "blue sky".
  void search(std::u16string_view words) {
    view->HandleCommand(kCmd_QuickSearch);
    typeText(words);
    pressKey("Return");
    settleEvents();
  }

  // The order matters, as members are destroyed from the last to the first: the catalog goes
  // before the folder its file lies in, and the model goes after both.
  StartedModel model;
  TempFolder folder;
  OpenCatalog catalog{folder / "pictures.kcf"};
  CRefPtr<CMultiCatalogCollection> collection;
  ZT_Window* window = nullptr;
  CRecordView* view = nullptr;
  CRecordListView* list = nullptr;
};

TEST_F(RecordView, DrawsThumbnailsAndReadsOnlyThoseInSight) {
  const auto picture = redPicture();
  for (int index = 0; index < 200; ++index) {
    catalog.add("Picture " + std::to_string(index), [&](IAssetTag* tag) {
      queryInterface<IAssetInformation>(tag)->setPixmap(record_field_uid::kThumbnail, picture);
    });
  }
  show();
  EXPECT_EQ(status(), "200 records");
  // One cached record for each drawn item means that none of the 200 was read without being in
  // sight.
  EXPECT_EQ(list->CountCachedRecords(), static_cast<size_t>(list->GetDrawnItems()));

  const ZT_CanvasPrep drawing(list);
  // A third of the way into the first item and 50 pixels down lies inside its thumbnail. The
  // limits for red and green leave room for scaling.
  const gui::Color topLeft = drawing.GetPlatformPort()->pixel({list->GetItemWidth() / 3, 50});
  EXPECT_GT(topLeft.red, 200);
  EXPECT_LT(topLeft.green, 60);
}

TEST_F(RecordView, SortsByAClickedColumnAndComesBackAsItWas) {
  add({"pear", "apple", "quince"});
  show();
  view->HandleCommand(kCmd_ShowDetails);
  settleEvents();
  // Selects "apple", second in order of adding. The selection must go with the record: to index 0
  // when sorted upwards and to 2 when sorted downwards.
  clickItem(1);
  clickNameColumn();
  EXPECT_THAT(names(), ElementsAre("apple", "pear", "quince"));
  EXPECT_EQ(list->GetTheOnlySelectedItem(), 0);
  clickNameColumn();
  EXPECT_THAT(names(), ElementsAre("quince", "pear", "apple"));
  EXPECT_EQ(list->GetTheOnlySelectedItem(), 2);

  view->SwitchViewSet(u"Large Thumbnails");
  auto widths = list->GetColumnWidths();
  widths[kNameField] = 333;
  list->SetColumnWidths(widths);
  CInterfacePtr<IPack> layout;
  ASSERT_TRUE(view->GetLayout(layout.out()));
  // These changes come after GetLayout(), so the new view shows them only if the layout was not a
  // snapshot, or was not applied.
  view->SwitchViewSet(u"Standard");
  view->SortByField(record_field_uid::kDataSize);
  delete view;

  show(layout);
  EXPECT_EQ(view->GetViewKind(), tPreferredView::kDetails);
  EXPECT_EQ(view->GetCurrentViewSetName(), u"Large Thumbnails");
  EXPECT_EQ(list->GetColumnWidths(), widths);
  EXPECT_THAT(names(), ElementsAre("quince", "pear", "apple"));
}

TEST_F(RecordView, SearchesAndKeepsTheOrder) {
  add({"red sky", "blue sky", "red sea"});
  show();
  view->SortByField(record_field_uid::kRecordName);
  search(u"sky");
  EXPECT_THAT(names(), ElementsAre("blue sky", "red sky"));
  EXPECT_EQ(status(), "2 of 3 records");
  search(u"desert");
  EXPECT_THAT(names(), IsEmpty());
  pressKey("Escape");
  settleEvents();
  EXPECT_THAT(names(), ElementsAre("blue sky", "red sea", "red sky"));
  // As from an empty category.
  view->FindRecords([&] { return collection->findNoRecords(); });
  ASSERT_THAT(names(), IsEmpty());
  pressKey("Escape");
  settleEvents();
  EXPECT_THAT(names(), ElementsAre("blue sky", "red sea", "red sky"));
}

TEST_F(RecordView, TheLiveFilterStaysWithinWhatWasFound) {
  add({"red sky", "blue sky", "red sea"});
  show();
  // Finds "red sky" and "blue sky". The filter "red" must then leave one record; were it applied
  // to the whole catalog, "red sea" would make it two.
  view->QuickSearch(u"sky");
  view->HandleCommand(kCmd_LiveFilter);
  typeText(u"red");
  ASSERT_TRUE(runUntil([&] { return list->GetItemCount() == 1; }));
  EXPECT_THAT(names(), ElementsAre("red sky"));
  search(u"blue");
  EXPECT_THAT(names(), ElementsAre("blue sky"));
  // What is edited stays in sight, but not when it is asked for again.
  for (const auto& [id, name] : {std::pair(1, "blue evening sky"), std::pair(2, "grey sky")}) {
    // Record 1 is "red sky", outside the filter "blue", and record 2 is "blue sky", within it. The
    // edits turn both round: the first now matches and the second no longer does.
    const auto record = catalog.record(id);
    ASSERT_TRUE(fieldOf(record, record_field_uid::kRecordName)->setValue(CXString(name)) && record->save());
  }
  // Only record 2 is listed, under its new name. Record 1 is not brought in although it matches by
  // now.
  EXPECT_TRUE(runUntil([&] { return names() == std::vector<std::string>{"grey sky"}; }));
  search(u"blue");
  EXPECT_THAT(names(), ElementsAre("blue evening sky"));
  // Switches the filter off again, which brings back what the search for "sky" found; both new
  // names still contain the word.
  view->HandleCommand(kCmd_LiveFilter);
  EXPECT_THAT(names(), ElementsAre("blue evening sky", "grey sky"));
}

TEST_F(RecordView, WhoeverLeavesTheSearchFieldComesToWhatHeHasTyped) {
  add({"red sky", "blue sky", "red sea"});
  show();
  view->HandleCommand(kCmd_LiveFilter);
  typeText(u"blue");
  // Comes while the typing pause is still running. The field must report the pause before it
  // reports being left, or the list would still show all three records here.
  pressKey("Down");
  settleEvents();
  EXPECT_THAT(names(), ElementsAre("blue sky"));
}

TEST_F(RecordView, FollowsAWorkerAndKeepsTheSelection) {
  add({"middle"});
  show();
  view->SortByField(record_field_uid::kRecordName);
  clickItem(0);
  {
    // The thread is joined at the end of the block, also when the assertion fails, so no record is
    // added after that.
    const std::jthread worker([this] {
      for (int index = 0; index < 150; ++index) add({"before", "past"});
    });
    ASSERT_TRUE(runUntil([&] { return list->GetItemCount() == 301; }));
  }
  view->CatchUp();
  // 150 records named "before" sort ahead of "middle" and 150 named "past" behind it, so the
  // selected record has moved from index 0 to 150.
  EXPECT_EQ(list->GetTheOnlySelectedItem(), 150);
  EXPECT_EQ(list->GetFocusedItem(), 150);
  EXPECT_EQ(status(), "301 records, 1 selected");
}

TEST_F(RecordView, ARangeAfterASearchBeginsAmongWhatWasFound) {
  add({"a1", "b1", "b2", "b3", "a2", "a3"});
  show();
  clickItem(5);
  search(u"b");
  ASSERT_EQ(list->GetItemCount(), 3);
  // The click on index 5 set a range start that a list of three no longer has. From item 0,
  // Shift+Right may take in items 0 and 1 but not more.
  list->SetFocusedItem(0);
  pressKey("Shift+Right");
  settleEvents();
  EXPECT_LE(list->CountSelected(), 2);
}

TEST_F(RecordView, TheRecordsInSightStayWhereTheyAreWhileOthersAddSome) {
  for (int index = 0; index < 200; ++index) catalog.add("m" + std::to_string(1000 + index));
  show();
  view->HandleCommand(kCmd_ShowDetails);
  view->SortByField(record_field_uid::kRecordName);
  settleEvents();
  list->VScrollTo(50, true);
  settleEvents();
  const auto top = [&] { return list->GetShownRecord(list->GetFirstVisItem())->values[kNameField].text.toUtf8(); };
  const std::string before = top();
  // All three sort ahead of the "m" names, so the index of the top record grows by three while the
  // record itself must stay at the top.
  add({"a", "b", "c"});
  EXPECT_TRUE(runUntil([&] { return list->GetItemCount() == 203; }));
  EXPECT_EQ(top(), before);

  // Somebody who points at a record is given the time to click it.
  ZT_Point point(20, 60);
  // Taken before the mouse is reported, so that the measured time cannot come out shorter than the
  // time the list held back.
  const auto start = std::chrono::steady_clock::now();
  list->OnMouseOn(point);
  add({"d"});
  EXPECT_TRUE(runUntil([&] { return list->GetItemCount() == 204; }));
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(400));
  EXPECT_EQ(top(), before);

  // So is he on his way there from another pane.
  EXPECT_FALSE(list->IsPointedAt());
  bool isPointedAt = false;
  moveMouse(*view->GetPlatformWindow(), {2, 2});
  // Asked while the events are being worked off, because the state lasts for a limited time and
  // may have lapsed once settleEvents() returns.
  thenRun([&] { isPointedAt = list->IsPointedAt(); });
  settleEvents();
  EXPECT_TRUE(isPointedAt);

  // An edit, too, moves a record under the mouse.
  EXPECT_FALSE(list->HaveRowsMoved());
  // Record 1 is "m1000", at index 4 behind a, b, c and d. Named "z" it goes to the end, index 203,
  // and the rows between move up by one.
  const auto edited = catalog.record(1);
  ASSERT_TRUE(fieldOf(edited, record_field_uid::kRecordName)->setValue(CXString("z")) && edited->save());
  EXPECT_TRUE(list->HaveRowsMoved());
}

TEST_F(RecordView, AClickThatHadToWaitHitsWhatWasSeenThen) {
  add({"c", "a", "d", "b"});
  show();
  view->HandleCommand(kCmd_ShowDetails);
  // A late click is matched with what had been drawn, so all four rows must have been drawn before
  // the moment is taken.
  ASSERT_TRUE(runUntil([&] { return list->GetDrawnRecord(3).has_value(); }));
  const auto whenUnsorted = momentOfClick();
  const auto clickRow = [&](int32_t row, bool withShift) {
    ZT_Rect place;
    ASSERT_TRUE(list->GetItemRect(row, place));
    clickLate(*list->GetPlatformWindow(), {place.left() + 20, place.top() + 10}, whenUnsorted, withShift);
    settleEvents();
  };
  clickNameColumn();
  ASSERT_THAT(names(), ElementsAre("a", "b", "c", "d"));

  // Row 0 showed "c" before the sorting, and "c" is now at index 2.
  clickRow(0, false);
  EXPECT_EQ(list->GetTheOnlySelectedItem(), 2);
  // The range, too, is that of the old order: rows 0 to 2 were c, a and d, now at indices 2, 0 and
  // 3. "b" stays out although it lies between them now.
  clickRow(2, true);
  const bool selected[] = {list->IsSelected(0), list->IsSelected(1), list->IsSelected(2), list->IsSelected(3)};
  EXPECT_THAT(selected, ElementsAre(true, false, true, true));
}

TEST_F(RecordView, TheMenuOfARecordThatHasGoneIsForNoOther) {
  add({"a", "b"});
  show();
  clickItem(0);
  ASSERT_TRUE(runUntil([&] { return list->GetDrawnRecord(1).has_value(); }));
  ZT_Rect place;
  ASSERT_TRUE(list->GetItemRect(1, place));
  ASSERT_OK(view->GetCollectionData()->GetAssetTag(*list->GetDrawnRecord(1))->deleteRecord());
  bool hasOpened = false;
  // An open menu would keep DoContextMenu() from returning, so this timer would fire and close it.
  // If the call returns at once, the timer has had no chance and `hasOpened` stays false.
  gui::Timer user([&] {
    hasOpened = true;
    pressKey("Escape");
  });
  user.startOnce(std::chrono::milliseconds(300));
  EXPECT_TRUE(list->DoContextMenu(place.GetLeftTop() + ZT_Point(20, 10), /*fromKeyboard=*/false));
  EXPECT_FALSE(hasOpened);
  EXPECT_EQ(list->GetTheOnlySelectedItem(), 0);
}

TEST_F(RecordView, RatesLabelsAndRemovesTheSelection) {
  add({"one", "two", "three"});
  show();
  // Nothing is selected yet: the command counts as handled but must rate no record, which the zero
  // stars of record 0 confirm below.
  EXPECT_TRUE(view->HandleCommand(kCmd_RatingFirst + 2));
  clickItem(1);
  pressKey("Shift+Right");
  settleEvents();
  view->HandleCommand(kCmd_RatingFirst + 4);
  view->HandleCommand(kCmd_LabelFirst + 1);
  EXPECT_EQ(list->GetShownRecord(0)->values[kRatingField].stars, 0);
  EXPECT_EQ(list->GetShownRecord(2)->values[kRatingField].stars, 4);
  EXPECT_EQ(list->GetSpokenText(2), u"three, Rating: 4");
  EXPECT_EQ(list->GetShownRecord(1)->label, (gui::Color{0xFF, 0x79, 0x6B}));
  // The first label command takes the label away; the colours begin at the one after it.
  view->HandleCommand(kCmd_LabelFirst);
  EXPECT_FALSE(list->GetShownRecord(1)->label);

  // The two records leave what the view shows but not the catalog, hence "1 of 3".
  view->HandleCommand(kCmd_RemoveFromCollection);
  EXPECT_THAT(names(), ElementsAre("one"));
  EXPECT_EQ(status(), "1 of 3 records");
}

TEST_F(RecordView, ArrowKeysGoOnFromWhereARatedRecordWas) {
  add({"a", "b", "c", "d", "e"});
  show();
  view->SortByField(record_field_uid::kRating);
  clickItem(0);
  // Rated records sort by stars, with unrated ones behind. After "b" gets 3 stars it moves from
  // index 1 to 0, ahead of "a"; Right must go on to "c" at index 2, not back to "a".
  for (int32_t stars = 4; stars > 0; --stars) {
    view->HandleCommand(kCmd_RatingFirst + stars);
    settleEvents();
    pressKey("Right");
    settleEvents();
  }
  EXPECT_THAT(names(), ElementsAre("d", "c", "b", "a", "e"));
  EXPECT_EQ(list->GetTheOnlySelectedItem(), 4);
  pressKey("Left");
  settleEvents();
  // Left went from "e" to "a" at index 3. With one star "a" moves to index 0, and Shift+Right then
  // selects "a" and "d". Counted from the old place, the range would reach much further.
  view->HandleCommand(kCmd_RatingFirst + 1);
  settleEvents();
  EXPECT_THAT(names(), ElementsAre("a", "d", "c", "b", "e"));
  pressKey("Shift+Right");
  settleEvents();
  EXPECT_EQ(list->CountSelected(), 2) << "a range goes to the record itself";
}

TEST_F(RecordView, AsksBeforeItOpensManyFiles) {
  add({"a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k"});
  show();
  clickItem(0);
  pressKey("Shift+End");
  settleEvents();
  bool asked = false;
  // The command does not return until the dialog has been answered, so the answer must be arranged
  // beforehand.
  const WhenDialogShows user([&](CUI_Dialog&) {
    asked = dlgIsVisible();
    pressKey("Return");
  });
  view->HandleCommand(kCmd_OpenAssets);
  EXPECT_TRUE(asked);
}

TEST_F(RecordView, RelatedRecordsFollowTheSelection) {
  add({"one", "two"});
  show();
  auto* related = new CRelatedRecordsView(window, window, *view);
  ASSERT_TRUE(related->initialize());
  EXPECT_THAT(namesIn(related->GetRecordList()), IsEmpty());
  // The related view follows after a short delay, so the result has to be waited for.
  list->SelectOne(1);
  ASSERT_TRUE(runUntil([&] { return related->GetRecordList()->GetItemCount() > 0; }));
  EXPECT_THAT(namesIn(related->GetRecordList()), ElementsAre("two"));

  // The related view closes its own collection when it goes. The master must go on finding new
  // records in the same catalog.
  delete related;
  add({"three"});
  view->CatchUp();
  EXPECT_THAT(names(), ElementsAre("one", "two", "three"));
}

TEST(Rating, AnEntryBehindTheLastTakesNoStarsAway) {
  EXPECT_EQ(rating::starsOf({{1, "1"}, {2, "0"}, {3, "three"}}, 1), 0);
  EXPECT_EQ(rating::mostStarsOf({{1, "1"}, {2, "2"}, {3, "3"}, {4, "4"}, {5, "5"}, {6, "3 stars"}}), 5);
  const std::vector<tValueListEntry> added{{1, "1"}, {2, "2"}, {4, "4"}, {6, "3"}, {7, "-1"}};
  // The result is a position, not an id: "3" stands at position 3 and has the id 6. Entries need
  // not be in order of their stars.
  EXPECT_EQ(rating::entryFor(added, 3), 3);
  EXPECT_EQ(rating::mostStarsOf(added), 4) << "a rejected picture has none";
}

TEST(ShownRecordCache, DropsWhatWasUsedLongestAgo) {
  ShownRecord shown;
  shown.values.resize(1);
  shown.values[kPictureField].picture = gui::Image({64, 64}, gui::kBlack);
  // Room for exactly two such records, so the third must push one out. Finding {1, 1} in between
  // makes {1, 2} the one unused for longest.
  ShownRecordCache cache(2 * shown.byteCount());
  cache.add({1, 1}, shown);
  cache.add({1, 2}, shown);
  cache.find({1, 1});
  cache.add({2, 2}, shown);
  EXPECT_TRUE(cache.find({1, 1}));
  EXPECT_FALSE(cache.find({1, 2}));
  EXPECT_EQ(cache.size(), 2u);
}

TEST(RecordDrag, RefusesBytesThatDoNotAddUp) {
  const std::vector<tRecordRec> records{{1, 7}, {2, 9}};
  gui::DataBytes bytes = packRecords(records, 5);
  uint32_t collection = 0;
  EXPECT_EQ(unpackRecords(bytes, &collection), records);
  EXPECT_EQ(collection, 5u);
  // One byte short, the data must be refused whole; the first record, though complete, is not
  // returned either.
  bytes.pop_back();
  EXPECT_THAT(unpackRecords(bytes), IsEmpty());
}

}  // namespace
