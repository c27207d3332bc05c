/*
 * Builds a strip of tabs from the master categories of an outline's catalogs and keeps records_ in
 * step with it, one record for each tab in the same order. ReloadCategories collects the masters,
 * merges those of equal name, hands out IDs by comparing with the old records, sorts by title and
 * then rebuilds the strip. Tabs count from 1 and records from 0, so conversions between them shift
 * by one. Titles are shortened for display only, and are fitted again after a selection or a
 * change of size.
 */
#include "apps/folionix/categories/category_tabs.h"

#include "apps/folionix/categories/category_outline.h"
#include "apps/folionix/categories/texts.h"
#include "apps/folionix/controls/text_room.h"
#include "base/resources/module_resources.h"

using categories::Text;

namespace {

constexpr int16_t kTabPadding = 3;
constexpr int32_t kTabHeight = 24;

// A known name gets its text from the resources, whatever its case; another one merely loses a
// leading dollar sign, so "$Events" becomes "Events".
CXString titleOf(const CXString& name) {
  static constexpr std::pair<const char16_t*, Text> kTitles[] = {{CCategoryTab::kAllTabName, Text::kTabAll},
                                                                 {u"$Categories", Text::kTabCategories},
                                                                 {u"$Keywords", Text::kTabKeywords},
                                                                 {u"$Sources", Text::kTabSources}};
  for (const auto& [known, title] : kTitles) {
    if (name.equals(known, kCompareIgnoreCase)) return moduleString(title);
  }
  return name.startsWith(u"$") ? name.substring(1) : name;
}

// As a template it serves both constant and changeable lists, and the pointer it returns is
// constant or not to match. It is good until the list grows or is replaced.
template <class Tabs>
auto* findByName(Tabs& tabs, const CXString& name) {
  const auto found =
      std::ranges::find_if(tabs, [&](const auto& tab) { return tab.name.equals(name, kCompareIgnoreCase); });
  return found == tabs.end() ? nullptr : &*found;
}

void addMasters(ICategories& categories, int32_t catalogID, std::vector<tCategoryTabRec>& tabs) {
  int32_t count = 0;
  categories.countKids(kTopLevelCategory, &count);
  for (int32_t index = 0, id = 0; index < count && SUCCEEDED(categories.getIndKid(kTopLevelCategory, index, &id));
       ++index) {
    CategoryRow row;
    categories.getCategory(false, id, nullptr, nullptr, &row.flags, &row.name, nullptr);
    if (!row.isMaster() || row.isInaccessible()) continue;
    // Catalogs share a tab when the names differ only in case: "$Events" in one and "$events" in
    // the next give one tab with two keys, spelled as it was first met.
    tCategoryTabRec* tab = findByName(tabs, row.name);
    if (!tab) tab = &tabs.emplace_back(tCategoryTabRec{.name = row.name});
    tab->categories.push_back({id, catalogID});
  }
}

bool lacksAny(CCategoryRec& section, const std::vector<tCategoryTabRec>& tabs) {
  const auto isMissing = [&](const CategoryKey& key) {
    return key.catalogID == section.GetCatalogID() && !section.CanShow(key.categoryID);
  };
  return std::ranges::any_of(tabs, [&](const auto& tab) { return std::ranges::any_of(tab.categories, isMissing); });
}

std::vector<tCategoryTabRec> collectMasters(const CategoryOutline& outline, const std::vector<tCategoryTabRec>& known) {
  std::vector<tCategoryTabRec> tabs;
  for (const auto& section : outline.GetSections()) {
    // A master category that a find has only taken out of the view keeps its tab.
    CInterfacePtr<ICategories> whole;
    // The extra category object is made only if a category that had a tab can't be shown in this
    // section. It sees the whole catalog, so it tells a hidden master from a deleted one. If it
    // can't be made, the section's own object is used.
    if (lacksAny(*section, known)) section->GetCatalog()->newCategories(whole.out());
    addMasters(whole ? *whole.get() : *section->GetCategories(), section->GetCatalogID(), tabs);
    if (whole) whole->close();
  }
  return tabs;
}

}  // namespace

CCategoryTab::CCategoryTab(ZT_View* superview, const ZT_S_PaneInfo& info)
    : ZT_TabbedView(superview, ZT_S_TabbedViewProperty(info, 0, kTabStyle_ToolTips)) {
  SetTabSize(0, roomForText(kTabHeight));
  SetPadding(kTabPadding);
}

void CCategoryTab::GiveIDs(std::vector<tCategoryTabRec>& tabs) {
  for (tCategoryTabRec& tab : tabs) {
    // Runs while records_ still holds the old tabs. An equal name keeps its ID. Otherwise a tab
    // with exactly the same categories passes for a renamed one: if "$Events" with ID 101 is now
    // "$Trips", it stays 101, unless a tab named "$Events" still exists. Anything else takes a new
    // number.
    const auto renamed = std::ranges::find(records_, tab.categories, &tCategoryTabRec::categories);
    if (const tCategoryTabRec* namesake = FindTabByName(tab.name)) {
      tab.id = namesake->id;
    } else {
      tab.id = renamed != records_.end() && !findByName(tabs, renamed->name) ? renamed->id : nextTabID_++;
    }
  }
}

void CCategoryTab::ReloadCategories(const CategoryOutline& outline, const std::vector<CXString>* permitted) {
  const auto refused = [&](const CXString& name) { return permitted && std::ranges::count(*permitted, name) == 0; };
  std::vector<tCategoryTabRec> tabs = collectMasters(outline, records_);
  std::erase_if(tabs, [&](const tCategoryTabRec& tab) { return refused(tab.name); });
  GiveIDs(tabs);
  // Comes after GiveIDs because this tab's ID is fixed. It is also added against the permitted
  // names when no other tab is left, so that the strip is never empty.
  if (tabs.empty() || !refused(kAllTabName)) tabs.push_back({kAllTabID, kAllTabName});
  std::ranges::stable_sort(tabs, [](const tCategoryTabRec& a, const tCategoryTabRec& b) {
    return titleOf(a.name).compareTo(titleOf(b.name), kCompareIgnoreCase) < 0;
  });

  // Must be read before records_ is replaced, since the selected tab number is an index into the
  // old records.
  const int32_t selectedID = GetSelectedRecord() ? GetSelectedRecord()->id : kAllTabID;
  records_ = std::move(tabs);
  DeleteAllTabs();
  for (const tCategoryTabRec& tab : records_) InsertTab(GetNumberTabs() + 1, ZT_S_TabInfo(titleOf(tab.name)));
  SelectTabById(selectedID);
}

const tCategoryTabRec* CCategoryTab::FindTabRecordById(int32_t id) const {
  const auto found = std::ranges::find(records_, id, &tCategoryTabRec::id);
  return found == records_.end() ? nullptr : &*found;
}

const tCategoryTabRec* CCategoryTab::FindTabByName(const CXString& name) const { return findByName(records_, name); }

bool CCategoryTab::HoldsCategory(const CategoryKey& key) const {
  return std::ranges::any_of(records_, [&](const auto& tab) { return std::ranges::count(tab.categories, key) > 0; });
}

const tCategoryTabRec* CCategoryTab::GetSelectedRecord() const {
  const int16_t selected = GetSelectedTab();
  return selected >= 1 && selected <= std::ssize(records_) ? &records_[selected - 1] : nullptr;
}

void CCategoryTab::SelectTabById(int32_t id) {
  const tCategoryTabRec* tab = FindTabRecordById(id);
  if (!tab) tab = FindTabRecordById(kAllTabID);
  // The distance from the first record is an index from 0, and the strip wants a number from 1.
  SelectTab(static_cast<int16_t>(tab ? tab - records_.data() + 1 : 1), true, false);
  FitTabTitles();
}

void fitTabTitles(ZT_TabbedView& tabs) {
  const int16_t count = tabs.GetNumberTabs();
  const auto showAtMost = [&](uint32_t length) {
    for (int16_t n = 1; n <= count; ++n) {
      const CXString& title = tabs.GetTabProperty(n)->title;
      // A title just one character over the limit stays whole, as the ellipsis would take the
      // place of that character. With a length of 7, "Keywords" stays; with 6 it becomes
      // "Keywor…".
      const bool whole = n == tabs.GetSelectedTab() || title.length() <= length + 1;
      tabs.TabCtrl_SetItem_Unicode(n - 1, whole ? title : title.substring(0, length) + u'…');
    }
  };
  uint32_t length = 0;
  for (int16_t n = 1; n <= count; ++n) length = std::max(length, tabs.GetTabProperty(n)->title.length());
  // Shows the full titles first, so that a strip that has become wider gets back what was cut
  // earlier. The loop then takes one character at a time until the last tab ends within the width.
  // Without tabs, length is 0 and no bounds are asked for.
  showAtMost(length);
  // Shorter ones would say nothing; the row scrolls.
  constexpr uint32_t kShortestTitle = 6;
  while (length > kShortestTitle && tabs.GetTabBounds(count).right() - tabs.GetTabBounds(1).left() > tabs.Width())
    showAtMost(--length);
  tabs.UpdateSpinControl();
}

void CCategoryTab::OnSetSize(const ZT_Size& size) {
  ZT_TabbedView::OnSetSize(size);
  FitTabTitles();
}
