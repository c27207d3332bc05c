#include "apps/folionix/find/query_menu.h"

#include "apps/folionix/controls/menu_button.h"
#include "apps/folionix/find/query_building.h"
#include "apps/folionix/find/texts.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "ui/menus/menu.h"
#include "ui/menus/menu_bar.h"

using namespace finding;

namespace {

// The range of an entry's command tells its kind, and its action command holds its name.
constexpr int32_t kMostEntries = 10'000;
constexpr int32_t kFirstSavedQuery = 10'000;
constexpr int32_t kFirstQueryFile = kFirstSavedQuery + kMostEntries;

void removeQueries(CUI_Menu* menu) {
  int32_t count = 0;
  menu->countMenuItems(&count);
  for (CUI_MenuItem* last = nullptr; count > 0 && menu->getMenuItem(count - 1, &last); --count) {
    if (!last->isSeparator() && !IsFindQueryCommand(last->getCommand())) return;
    menu->removeMenuItemAt(count - 1);
  }
}

}  // namespace

bool IsFindQueryCommand(int32_t command) {
  return command >= kFirstSavedQuery && command < kFirstQueryFile + kMostEntries;
}

void BuildFindQueryMenu(CUI_Menu* menu, const CCollectionWindow* window) {
  removeQueries(menu);
  if (!window) return;
  const std::vector<QueryEntry> entries = SavedQueries(window->GetSession(), LayoutKind::kRecords).entries();
  for (int32_t index = 0; index < std::min<int64_t>(std::ssize(entries), kMostEntries); ++index) {
    const QueryEntry& entry = entries[index];
    if (index == 0 || entry.isFile != entries[index - 1].isFile) menu->addSeparator();
    const CUI_MenuItemPtr item = new CUI_MenuItem;
    item->initialize((entry.isFile ? kFirstQueryFile : kFirstSavedQuery) + index, literalMenuText(entry.name));
    item->setActionCommand(entry.name);
    menu->addMenuItem(item);
  }
  ZT_M_Commander::UpdateMenu(menu->getZTMenu());
}

bool HandleFindQueryMenu(int32_t command, CCollectionWindow* window) {
  CUI_Menu* menu = nullptr;
  CUI_MenuItem* item = nullptr;
  if (!CUI_MenuBar::Instance()->getMenuAndSubMenuByID(kFindMenuID, &menu) || !menu->getMenuItemByID(command, &item)) {
    return false;
  }
  const SavedQueries saved(window->GetSession(), LayoutKind::kRecords);
  const auto query = saved.load({item->getActionCommand(), command >= kFirstQueryFile});
  return query && RunSavedQuery(window, *query);
}

bool RunSavedQuery(CCollectionWindow* window, const QueryText& query) {
  CXString unknownName;
  const auto queries = queriesFor(SearchScope(window->GetCollection(), LayoutKind::kRecords), query.text, &unknownName);
  if (!queries || !window->GetFirstRecordView()->FindRecords(*queries)) return false;
  tellUnknownName(unknownName);
  return true;
}

bool RunQueryFile(CCollectionWindow* window, const CXString& path) {
  if (!window) return fail(FindError::kNothingToSearch, path);
  const auto query = ReadQueryFile(path);
  return query && RunSavedQuery(window, *query);
}
