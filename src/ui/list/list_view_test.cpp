/*
 * Drives real list views in a test window through messages, key presses and drags, and checks what
 * a user would notice: selection, focus, scrolling, tips and the messages sent. The fixture sets
 * up a report list without a header, and its helpers act on whatever `list` points to, so a test
 * may point it at the list inside another control. Key presses are followed by settling the
 * events, so that the checks see the finished state. Rows and indexes of the list count from 0,
 * while the check box and radio controls number their items from 1.
 */
#include "ui/list/list_view.h"

#include <gmock/gmock.h>

#include <set>

#include "framework/commander/commands.h"
#include "framework/files/file_spec.h"
#include "framework/tooltips/tool_tips_manager.h"
#include "tests/support/gui.h"
#include "tests/support/message_log.h"
#include "ui/list/checkbox_list.h"
#include "ui/list/radio_button_list.h"

namespace {

using testing::ElementsAre;

// A height of 200 holds eleven whole rows of 18.
constexpr int32_t kRow = 18;

// The window is declared before the list because the list is created in it. The constructor's body
// runs after both.
struct ListView : GuiTest {
  /// Eleven rows are in sight.
  ListView() {
    list->SetTextHeight(kRow);
    list->SetViewMode(kListviewMode_Report, true);
    list->InsertColumn(0, {.title = "Name", .width = 120});
  }

  void clickRow(int32_t row, uint16_t keyState = 0, gui::MessageCode code = gui::MessageCode::kLeftButtonDown) {
    // Five pixels into the row: row 4 begins at 72 and is hit at 77. A row beyond the last item
    // hits the empty space below. Just the press is sent, no release.
    list->HandleWinProcMessage(
        {.code = code, .window = list->GetPlatformWindow(), .position = {20, row * kRow + 5}, .keyState = keyState});
  }

  void press(const std::string& keys) {
    // Keys go to the current target, so the list has to be it first.
    ZT_M_Commander::SwitchTarget(list);
    pressKey(keys);
    settleEvents();
  }

  std::vector<int> selected() const {
    std::vector<int> items;
    for (int32_t index = kNoItem; list->GetNextSelect(index);) items.push_back(index);
    return items;
  }

  ZT_Window* window = openWindow("List", {400, 300});
  CUI_Listview* list = new CUI_Listview(window, window, {0, 0, 300, 200}, false);
};

TEST_F(ListView, AsksAVirtualOwnerOnlyForWhatComesIntoSight) {
  std::set<int> asked;
  list->SetItemInfoFuncs([&](int32_t item, int32_t, tListItemRec*, CXString& text, auto...) {
    asked.insert(item);
    text = CXString(item);
  });
  list->InsertItems(0, 1'000'000);
  // Goes far from the top, so that Home has to bring in eleven new rows.
  press("Shift+End");
  asked.clear();
  press("Home");
  EXPECT_EQ(asked.size(), 11u);
  // Eleven different items with 10 as the highest can be none but 0 to 10.
  EXPECT_EQ(*asked.rbegin(), 10);

  asked.clear();
  list->HandleWinProcMessage({.code = gui::MessageCode::kVerticalScroll, .scroll = gui::ScrollCode::kLineDown});
  const gui::Image scrolled = list->GetPlatformWindow()->grab();
  // Scrolling one line down brings row 11 into sight, and the owner is asked for that one alone.
  // The full redraw after it must give the same picture, which shows that the rows that were not
  // asked for again stand where they should.
  EXPECT_THAT(asked, ElementsAre(11));
  list->DoRefresh();
  EXPECT_TRUE(list->GetPlatformWindow()->grab() == scrolled);

  press("Shift+End");
  EXPECT_EQ(list->CountSelected(), 1'000'000);
  EXPECT_EQ(list->GetFirstVisItem(), 1'000'000 - 11);
}

TEST_F(ListView, KeysMoveThroughTiles) {
  list->SetThumbnailSize(kListviewMode_Tiles, 60);
  list->SetMinItemHeight(50);
  list->SetViewMode(kListviewMode_Tiles);
  list->InsertItems(0, 25);
  list->SetFocusAndAnchor(kNoItem);
  ASSERT_EQ(list->GetVisItems(), 12);
  // Each step gives the key, the item selected after it and the first item in sight. Four tiles
  // stand in a line and three lines are in sight. PgUp takes 24 to 16 in the top line in sight,
  // but 15, already in that line, a full three lines up to 3. Down from 21 would be 25, past the
  // last item 24, so nothing moves.
  const std::tuple<const char*, int, int> steps[] = {
      {"Down", 0, 0},   {"Right", 1, 0}, {"Up", 1, 0},      {"PgDown", 9, 0}, {"Down", 13, 4},  {"PgDown", 21, 12},
      {"Down", 21, 12}, {"End", 24, 16}, {"Right", 24, 16}, {"PgUp", 16, 16}, {"Left", 15, 12}, {"PgUp", 3, 0}};
  for (const auto& [key, item, first] : steps) {
    press(key);
    EXPECT_THAT(selected(), ElementsAre(item)) << key;
    EXPECT_EQ(list->GetFirstVisItem(), first) << key;
  }
  // Ctrl with an arrow moves the focus from 3 to 7 without selecting, and Ctrl+Space adds 7.
  // Shift+Right then draws a range from 7, which drops 3.
  press("Ctrl+Down");
  press("Ctrl+Space");
  EXPECT_THAT(selected(), ElementsAre(3, 7));
  press("Shift+Right");
  EXPECT_THAT(selected(), ElementsAre(7, 8));

  // Here the focus is already on item 0 with everything selected. The key cannot move it further,
  // yet must narrow the selection.
  for (const char* key : {"Home", "Up"}) {
    press("End");
    press("Shift+Home");
    press(key);
    EXPECT_THAT(selected(), ElementsAre(0)) << key;
  }
}

TEST_F(ListView, PagesTurnFromWhereAnItemWasBeforeItMoved) {
  list->InsertItems(0, 100);
  for (const auto& [key, end] : {std::pair("PgDown", 99), {"PgUp", 0}}) {
    list->SelectOne(50);
    list->AssureFocusedItemIsVisible();
    // The focus goes along to an end of the list, but the page must turn from place 50. Counted
    // from the new place, the result would lie outside 25 to 75.
    list->MoveItem(50, end);
    press(key);
    EXPECT_GT(list->GetFocusedItem(), 25) << key;
    EXPECT_LT(list->GetFocusedItem(), 75) << key;
    EXPECT_THAT(selected(), ElementsAre(list->GetFocusedItem())) << key;
  }
}

TEST_F(ListView, ArrowKeysGoToWhatWasBesideAnItemBeforeItMoved) {
  list->SetThumbnailSize(kListviewMode_Tiles, 60);
  list->SetMinItemHeight(50);
  list->SetViewMode(kListviewMode_Tiles);
  list->InsertItems(0, 12);
  const int32_t perLine = list->GetItemsPerRowItem();
  ASSERT_EQ(perLine, 4);
  // In three lines of four, item 5 has a neighbour on each side: 4, 6, 1 and 9.
  constexpr int32_t kFrom = 5;
  for (const auto& [key, distance] : {std::pair("Left", -1), {"Right", 1}, {"Up", -perLine}, {"Down", perLine}}) {
    for (int32_t to = 0; to < 12; ++to) {
      list->SelectOne(kFrom);
      list->MoveItem(kFrom, to);
      press(key);
      // The neighbour may have shifted through the move: with 5 moved to 0, the former 4 stands at
      // 5, and Left must select that.
      const int32_t wanted = CUI_Listview::IndexAfterMove(kFrom + distance, kFrom, to);
      EXPECT_THAT(selected(), ElementsAre(wanted)) << key << ", moved to " << to;
    }
  }
}

TEST_F(ListView, ClicksSelect) {
  list->InsertItems(0, 8);
  clickRow(1);
  clickRow(4, gui::kShift);
  // Shift has selected 1 to 4, and Ctrl takes 2 out again.
  clickRow(2, gui::kControl);
  EXPECT_THAT(selected(), ElementsAre(1, 3, 4));
  clickRow(3);
  EXPECT_THAT(selected(), ElementsAre(3));

  const MessageLog log(*list);
  // Row 9 lies below the eight items. The click there clears the selection with a single message
  // and leaves the focus on 3.
  clickRow(9);
  EXPECT_EQ(list->CountSelected(), 0);
  EXPECT_EQ(list->GetFocusedItem(), 3);
  EXPECT_EQ(log.count(kListMessage_SelectionChanged), 1);
}

TEST_F(ListView, OnlyTwoClicksOnTheSameItemAreADoubleClick) {
  list->InsertItems(0, 8);
  const MessageLog log(*list);
  const auto clickAgain = [this](int32_t row) { clickRow(row, 0, gui::MessageCode::kLeftDoubleClick); };
  clickRow(1);
  // The system reports a double click, but on another row than the first click, so it must count
  // as a plain one.
  clickAgain(2);
  EXPECT_THAT(selected(), ElementsAre(2));
  // After this another item stands in row 2, so the next double click there is again a first click
  // on its item.
  list->MoveItem(2, 5);
  clickAgain(2);
  EXPECT_THAT(selected(), ElementsAre(2));
  EXPECT_EQ(log.count(kListMessage_DoubleClick), 0);
  clickAgain(2);
  EXPECT_EQ(log.count(kListMessage_DoubleClick), 1);
}

TEST_F(ListView, TheSelectionStaysWithItsItems) {
  list->InsertItems(0, 100);
  list->SelectOne(50);
  list->MoveItem(50, 70);
  list->DeleteItem(20);
  list->InsertItems(30, 2);
  // Moved to 70, then 69 after a deletion above it, then 71 after two insertions above it.
  EXPECT_THAT(selected(), ElementsAre(71));
  EXPECT_EQ(list->GetFocusedItem(), 71);

  list->DeleteAllItems();
  list->SetNonVirtual();
  for (const char* text : {"d", "A", "C"}) list->InsertTextItem(text, list->GetItemCount());
  list->SelectOne(0);
  list->SetSorted(true);
  // The wish for position 0 gives way to the sorting, which ignores case: A, b, C, d. The selected
  // "d" thereby ends at 3.
  EXPECT_EQ(list->InsertTextItem("b", 0), 1);
  EXPECT_THAT(selected(), ElementsAre(3));
  press("C");
  EXPECT_THAT(selected(), ElementsAre(2));
  list->ExternalFastSelectAll(true);
  EXPECT_EQ(list->CountSelected(), 4);
}

TEST_F(ListView, TheHeaderSortsAndResizes) {
  auto* report = new CUI_Listview(window, window, {0, 0, 300, 200}, true);
  report->InsertColumn(0, {.title = "Name", .width = 100});
  report->InsertColumn(1, {.title = "Size", .width = 100});
  CUI_WindowListHeader& header = *report->GetWindowListHeader();
  settleEvents();
  for (const bool ascending : {true, false}) {
    // A drag that ends where it began is a click. At 150 it hits the second column, which the
    // header counts as 2, and the second click turns the order round.
    dragMouse(*header.GetPlatformWindow(), {150, 8}, {150, 8});
    settleEvents();
    EXPECT_EQ(header.GetAscending(2), ascending);
  }
  // Drags the border between the columns from 100 to 260. The columns then take 260 + 100 = 360 in
  // a list 300 wide, which leaves 60 to scroll, and the header must move along.
  dragMouse(*header.GetPlatformWindow(), {100, 8}, {260, 8});
  settleEvents();
  EXPECT_EQ(report->GetColumnInfo(1).width, 260);
  report->HandleWinProcMessage({.code = gui::MessageCode::kHorizontalScroll, .scroll = gui::ScrollCode::kPageDown});
  EXPECT_EQ(report->GetHScrollpos(), 60);
  EXPECT_EQ(header.GetLocation().h(), -60);
}

TEST_F(ListView, CheckBoxesCycleThroughTheStatesThatAllAllow) {
  auto* boxes = new CUI_CheckboxList(window, window, {0, 0, 200, 100});
  boxes->AppendItem_Unicode("Two states");
  boxes->InsertItem_Unicode("Three states", 0);
  boxes->SetItemControlMax(1, CUI_CheckboxList::kMixed);
  // From here clickRow and press act on the list inside the control.
  list = boxes->GetListview();
  for (const int value : {1, 2, 0, 1}) {
    clickRow(0);
    EXPECT_EQ(boxes->GetItemControlVal(1), value);
  }
  boxes->DoMenuCommand(kCmd_SelectAll);
  // Both items are selected. The first is at 1 and could go on to 2, but the other allows two
  // states only, so they go to off together.
  press("Space");
  EXPECT_EQ(boxes->GetItemControlVal(1), CUI_CheckboxList::kOff);
  boxes->SetReadOnly(true);
  clickRow(0);
  EXPECT_EQ(boxes->GetItemControlVal(1), CUI_CheckboxList::kOff);
}

TEST_F(ListView, ARadioChoiceFollowsItsItem) {
  auto* radios = new CUI_RadiobuttonList(window, window, {0, 0, 200, 100});
  for (const char* text : {"One", "Two", "Three"}) radios->AppendItem_Unicode(text);
  radios->SetControlVal(radios->FindItem_Unicode("Three"));
  // Removes "Two", so the choice moves from 3 to 2 with its item. Removing item 2 next takes the
  // chosen one itself, and 0 means that none is left.
  radios->RemoveItem(2);
  EXPECT_EQ(radios->GetText_Unicode(), u"Three");
  radios->RemoveItem(2);
  EXPECT_EQ(radios->GetControlVal(), 0);
}

TEST_F(ListView, LeavesFilesThatItDoesNotWantToItsWindow) {
  struct FileWindow : ZT_Window {
    using ZT_Window::ZT_Window;
    void OnDroppedFile(ZT_FileSpec& file) override { files.push_back(file.GetFullPath().toUtf8()); }
    std::vector<std::string> files;
  };
  struct OneFile : gui::DataSource {
    std::vector<gui::DataFormat> formats() const override { return {gui::kFormatFiles}; }
    std::optional<gui::DataBytes> data(gui::DataFormat) const override {
      return gui::packFileList(std::array{std::string("/a.jpg")});
    }
  } dragged;

  auto* receiver = openWindow<FileWindow>("Files");
  auto* control = new CUI_ListControl(receiver, receiver, {0, 0, 200, 100}, false);
  CDropTarget& target = *control->GetListview()->GetDropTarget();
  const gui::DragState state{control->GetPlatformWindow()->toScreen({50, 50}), 0, gui::kDropCopy};
  receiver->SetWindowCanAcceptDraggedFiles(true);
  // The list has no use for files, yet accepts the drag as a copy because its window takes them.
  // The drop must then arrive there.
  EXPECT_EQ(target.dragEnter(dragged, state), gui::kDropCopy);
  target.drop(dragged, state);
  EXPECT_THAT(receiver->files, ElementsAre("/a.jpg"));
}

TEST_F(ListView, TipsAndContextMenusConcernTheItemUnderTheMouse) {
  ZT_ToolTipsManager tips;
  list->InsertItems(0, 3);
  list->ShowToolTips([](int32_t item, void*) { return CXString(item); });
  // The second round shows that the tip changes while the mouse stays inside the list.
  for (const int32_t row : {1, 2}) {
    ZT_Point point(20, row * kRow + 5);
    list->OnMouseOn(point);
    ASSERT_TRUE(runUntil([&] { return tips.IsToolTipShown(); }));
    EXPECT_EQ(tips.GetToolTipsWindow()->GetText(), CXString(row));
  }
  // Nothing is under the mouse and nothing is selected, so there is no menu.
  EXPECT_FALSE(list->DoContextMenu({20, 9 * kRow}, false));
  list->DoContextMenu({20, kRow + 5}, false);
  EXPECT_THAT(selected(), ElementsAre(1));
}

TEST_F(ListView, SnapsASizeToItsColumnsAndRows) {
  list->InsertColumn(1, {.width = 90});
  // The columns end at 120 and 210. Widths 20 away from a border snap to it, while 165 and 260, at
  // 45 and 50, stay. The height goes from 87 to five full rows, 90.
  for (const auto& [wanted, snapped] : {std::pair{100, 120}, {140, 120}, {165, 165}, {230, 210}, {260, 260}}) {
    ZT_Size size(wanted, 5 * kRow - 3);
    list->OptimizeSize(size);
    EXPECT_EQ(size, ZT_Size(snapped, 5 * kRow));
  }
}

}  // namespace
