/*
 * Shows the rows that a derived class supplies for the selected tab, sorted by text. Each row
 * carries a key, which is stored with its list item, so selected rows can be handed back for
 * opening or removing whatever their position. A change of tab, or a removal, fills the list anew
 * from the derived class. Setting the tabs does not call for new rows itself, so whoever does that
 * has to see to the list as well.
 */
#include "apps/folionix/info/tabbed_list_item.h"

#include <algorithm>

#include "apps/folionix/categories/category_tabs.h"
#include "apps/folionix/controls/text_room.h"
#include "framework/commander/commands.h"
#include "framework/controls/tabbed_view.h"
#include "framework/graphics/theme.h"
#include "ui/list/checkbox_list.h"
#include "ui/list/list_control.h"

namespace info {
namespace {

constexpr int16_t kTabPadding = 3;
constexpr int32_t kScrollBarRoom = 22;

// Leaves the decision on dropped data, and the dropping, to the row that owns it. Clicks reach the
// row too, as it listens to the list view.
class CInfoItemList final : public CUI_ListControl {
 public:
  CInfoItemList(TabbedListItem& owner, const ZT_S_PaneInfo& place)
      : CUI_ListControl(&owner, &owner, place, false), owner_(owner) {
    CUI_Listview& list = *GetListview();
    list.SetBindings(kZT_BindAllEdges);
    list.SetNonVirtual();
    list.InsertColumn(0, {.width = Width()});
    list.SetTextHeight(CUI_Listview::TextHeightFor(nullptr));
    list.SetViewMode(kListviewMode_Report, true);
    list.AddListener(&owner);
  }

  bool CanDrop(IDataObject* data, const ZT_Point&, uint32_t* effect) override {
    const bool accepted = owner_.CanDrop(data);
    *effect = accepted ? gui::kDropCopy : gui::kDropNone;
    return accepted;
  }
  void Drop(IDataObject* data, const ZT_Point&) override { owner_.Drop(data); }

 private:
  TabbedListItem& owner_;
};

}  // namespace

int32_t tabStripHeight() { return roomForText(24); }

ZT_TabbedView* makeTabStrip(CInfoItem& row, const ZT_S_PaneInfo& place) {
  auto* tabs = new ZT_TabbedView(&row, ZT_S_TabbedViewProperty(place, 0, kTabStyle_ToolTips));
  tabs->SetSuperCommander(&row);
  tabs->SetTabSize(0, tabStripHeight());
  tabs->SetPadding(kTabPadding);
  tabs->AddListener(&row);
  return tabs;
}

TabbedListItem::TabbedListItem(CInfoContents& contents, const tViewFieldInfo& field) : CInfoItem(contents, field) {
  const int32_t listHeight = CUI_CheckboxList::CalcHeightForCheckboxes(nullptr, field.lines);
  tabs_ = makeTabStrip(*this, FirstPlace(tabStripHeight()));
  list_ = new CInfoItemList(*this, FirstPlace(listHeight));
  // The editor's height covers strip and list together, because `PlaceEditor` divides the same
  // area between them.
  SetEditor(list_, tabStripHeight() + listHeight);
}

CUI_Listview& TabbedListItem::List() const { return *list_->GetListview(); }

void TabbedListItem::SetTabs(const std::vector<CXString>& titles) {
  // Equal titles leave the strip untouched, and with it the selection.
  if (std::exchange(titles_, titles) == titles) return;
  // Has to be read before the tabs are deleted. If the third of three tabs was selected and two
  // remain, the first is selected instead.
  const size_t selected = SelectedTab();
  tabs_->DeleteAllTabs();
  for (const CXString& title : titles) tabs_->InsertTab(tabs_->GetNumberTabs() + 1, ZT_S_TabInfo(title));
  SelectTab(selected < titles.size() ? selected : 0);
}

// The strip counts from 1. Anything below that also gives 0, so this cannot tell a missing
// selection from the first tab.
size_t TabbedListItem::SelectedTab() const { return std::max(tabs_->GetSelectedTab() - 1, 0); }

void TabbedListItem::SelectTab(size_t tab) {
  tabs_->SelectTab(static_cast<int16_t>(tab + 1), true, false);
  fitTabTitles(*tabs_);
}

void TabbedListItem::FillList() {
  std::vector<Row> rows = Rows();
  // Stable, so rows whose texts differ only in case keep the order in which `Rows` gave them.
  std::ranges::stable_sort(rows,
                           [](const Row& a, const Row& b) { return a.text.compareTo(b.text, kCompareIgnoreCase) < 0; });
  List().DeleteAllItems();
  ResetColumn();
  for (const Row& row : rows) List().SetItemData(List().InsertTextItem(row.text, List().GetItemCount()), row.key);
  // `RowsAreRemovable` may be overridden and depend on the tab, so the colours are set again with
  // each filling.
  ShowAccess();
}

std::vector<int32_t> TabbedListItem::SelectedKeys() const {
  std::vector<int32_t> keys;
  // `GetNextSelect` moves `row` on to the next selected item and ends the loop when there is none,
  // hence no step here.
  for (int32_t row = kNoItem; List().GetNextSelect(row);) keys.push_back(static_cast<int32_t>(List().GetItemData(row)));
  return keys;
}

bool TabbedListItem::CanDo(int32_t command) const {
  return command == kCmd_Clear && RowsAreRemovable() && List().CountSelected() > 0;
}

// The command is not looked at, since `CanDo` admits none but Clear. The keys are collected before
// `FillList` discards the selection.
void TabbedListItem::Do(int32_t) {
  RemoveRows(SelectedKeys());
  FillList();
}

void TabbedListItem::ListenForMessage(ZT_Message& message) {
  if (message.GetSender() == tabs_ && message.GetType() == kMessageType_Selection) {
    fitTabTitles(*tabs_);
    FillList();
  }
  // A click that leaves nothing selected opens nothing.
  if (message.GetType() == kMessageType_ListClick && List().CountSelected() > 0) OpenRows(SelectedKeys());
}

std::vector<ZT_M_Commander*> TabbedListItem::GetTabStops() {
  // A single tab offers no choice, so the strip is then no stop for the Tab key.
  if (tabs_->GetNumberTabs() < 2) return {this};
  return {tabs_, this};
}

void TabbedListItem::ShowAccess() {
  const bool readOnly = !RowsAreRemovable();
  list_->AdaptColorToReadOnly(!readOnly, readOnly);
}

void TabbedListItem::PlaceEditor(const ZT_Rect& area) {
  tabs_->SetPortBoundsRect({area.left(), area.top(), area.right(), area.top() + tabStripHeight()}, true);
  if (!titles_.empty()) fitTabTitles(*tabs_);
  list_->SetPortBoundsRect({area.left(), area.top() + tabStripHeight(), area.right(), area.bottom()}, true);
  ResetColumn();
}

/// A long row widens the column again.
void TabbedListItem::ResetColumn() {
  // Columns count from 1. A list 300 wide gets a column of 278, which leaves room for the scroll
  // bar; a very narrow one still gets 1, never a negative width.
  List().SetColumnInfo(1, {.width = static_cast<int16_t>(std::max(list_->Width() - kScrollBarRoom, 1))});
}

void TabbedListItem::SetTargetSelf() {
  CInfoItem::SetTargetSelf();
  // Gives the keyboard a row to start from, but keeps a selection that is already there.
  if (List().GetItemCount() > 0 && List().CountSelected() == 0) List().SelectOne(0);
}

CXString TabbedListItem::PrintText() const {
  CXString lines;
  // Takes the rows from the list, so the text has the order on screen and covers the selected tab
  // alone. The separator goes before each row but the first, so none is left at the end.
  for (int32_t row = 0; row < List().GetItemCount(); ++row) {
    CXString text;
    List().GetItemText(row, text);
    lines += row > 0 ? u"\r" + text : text;
  }
  return lines;
}

}  // namespace info
