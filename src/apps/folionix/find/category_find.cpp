#include "apps/folionix/find/category_find.h"

#include <algorithm>

#include "apps/folionix/categories/category_tabs.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/find/search_scope.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "model/collection/multi_catalog_collection.h"

bool finding::findCategoriesInTab(CCollectionWindow& window, int32_t tabID, const CListOf<tQueryRec>& queries,
                                  tQueryCombine method) {
  CTreeView* tree = window.GetCategoryView()->GetTreeOfTab(tabID);
  if (!tree) return false;
  const tCategoryTabRec* tab = window.GetCategoryView()->GetTabs()->FindTabRecordById(tabID);
  const CXString* master = tab && tabID != CCategoryTab::kAllTabID ? &tab->name : nullptr;
  CMultiCatalogCollection* collection = window.GetCollection();

  // A tab has categories objects of its own, which the collection borrows for this find.
  const std::vector<Member> members = membersOf(collection);
  const bool lent = std::ranges::all_of(tree->GetOutline().GetSections(), [&](const auto& section) {
    return collection->setICategories(section->GetCatalogID(), section->GetCategories());
  });
  const bool found = lent && window.GetFirstRecordView()->GetCollectionData()->FindCategories(master, queries, method);
  for (const Member& member : members) collection->setICategories(member.catalogID, member.categories);

  tree->GetOutline().ExpandAll();
  tree->Refresh();
  return found;
}
