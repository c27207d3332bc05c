#include "apps/folionix/java/category_collection.h"

#include "apps/folionix/categories/category_files.h"
#include "apps/folionix/categories/category_search.h"
#include "apps/folionix/categories/category_tabs.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/find/category_find.h"
#include "apps/folionix/java/event_manager.h"
#include "apps/folionix/java/java_texts.h"
#include "apps/folionix/java/record_collection.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "model/catalog/catalog_collection.h"
#include "model/categories/categories.h"
#include "model/categories/category.h"
#include "model/session/pictara_session.h"
#include "operations/query/query_strings.h"

namespace {

/// Reports that the window has no such catalog.
CRefPtr<CCatalogCollection> catalogOf(const CCollectionWindow& window, int32_t catalogID) {
  CRefPtr<CCatalogCollection> catalog;
  const bool found = [&] {
    const ErrorSilencer silence;
    return window.GetCollection()->getCatalogCollectionByCatalogID(catalogID, catalog.out());
  }();
  if (!found) reportError(JavaHostError::kNotThere);
  return found ? catalog : nullptr;
}

}  // namespace

CTreeView* CCategoryCollection::findTreeView(CCollectionWindow** window) const {
  const CApplication* application = CApplication::Instance();
  CCollectionWindow* found = application ? application->FindCollectionWindow(windowID_) : nullptr;
  if (!found) {
    reportError(JavaHostError::kNoWindow);
    return nullptr;
  }
  CTreeView* tree = found->GetCategoryView() ? found->GetCategoryView()->GetTreeOfTab(tabID_) : nullptr;
  if (!tree) reportError(Error::kCatalogNotOpen);
  if (window) *window = found;
  return tree;
}

bool CCategoryCollection::findRow(int32_t row, CTreeView** tree, CategoryRow* found) const {
  *tree = findTreeView();
  const auto info = *tree && row >= 0 ? (*tree)->GetOutline().GetRowInfo(row) : std::nullopt;
  if (info) *found = *info;
  return info || (*tree && reportError(JavaHostError::kNoSuchIndex));
}

uint32_t CCategoryCollection::hashCode() const {
  const ErrorSilencer silence;
  const CTreeView* tree = findTreeView();
  return tree ? identityHash(tree->GetSerial()) : 0;
}

bool CCategoryCollection::getMasterCategoryName(CXString* name) const {
  CCollectionWindow* window = nullptr;
  if (!findTreeView(&window)) return false;
  const tCategoryTabRec* tab = window->GetCategoryView()->GetTabs()->FindTabRecordById(tabID_);
  if (tab && tabID_ != CCategoryTab::kAllTabID) *name = tab->name;
  return true;
}

bool CCategoryCollection::getRecordCollection(CRecordCollection** records) const {
  return findTreeView() && SUCCEEDED(makeObject<CRecordCollection>(windowID_).handOut(records));
}

// ---- Categories

bool CCategoryCollection::getCatalogIDs(std::vector<int32_t>* ids) const {
  CCollectionWindow* window = nullptr;
  return findTreeView(&window) && window->GetCollection()->getCatalogIDs(ids);
}

bool CCategoryCollection::getCategoriesByCatalogID(int32_t catalogID, CCategories** categories) const {
  CCollectionWindow* window = nullptr;
  const auto catalog = findTreeView(&window) ? catalogOf(*window, catalogID) : nullptr;
  return catalog && catalog->getCategories(categories);
}

bool CCategoryCollection::addCategory(int32_t catalogID, int32_t categoryID) {
  CRefPtr<CCategories> categories;
  CRefPtr<CCategory> category;
  return getCategoriesByCatalogID(catalogID, categories.out()) &&
         categories->getCategoryByID(categoryID, category.out()) && categories->addCategory({}, category, nullptr);
}

bool CCategoryCollection::removeCategory(int32_t catalogID, int32_t categoryID) {
  CRefPtr<CCategories> categories;
  return getCategoriesByCatalogID(catalogID, categories.out()) && categories->removeCategoryByID(categoryID, {});
}

bool CCategoryCollection::getCategoryIndex(int32_t catalogID, int32_t categoryID, int32_t* row) const {
  CTreeView* tree = findTreeView();
  if (!tree) return false;
  if (!tree->GetOutline().FindCatalogSection(catalogID)) return fail(JavaHostError::kNotThere);
  *row = tree->GetOutline().GetRowOfCategory({categoryID, catalogID});
  return true;
}

bool CCategoryCollection::findCategories(const CXString& text, uint32_t mode, int32_t* count) {
  constexpr uint32_t kCombineBits = 0x3;
  CCollectionWindow* window = nullptr;
  CTreeView* tree = findTreeView(&window);
  CListOf<tQueryRec> queries;
  if (!tree || !quQueryListFromString(text, oiuGetModuleDefaultLanguage(),
                                      window->GetCollection()->peekIAssetTagSuperCollection(), true,
                                      categories::searchFlagsOf(window->GetSession()), &queries)) {
    return false;
  }
  tree->ChangeSelection([](CategoryOutline& outline) { outline.selection().clear(); });
  if (!finding::findCategoriesInTab(*window, tabID_, queries, static_cast<tQueryCombine>(mode & kCombineBits))) {
    return false;
  }
  if (count) *count = 0;
  for (const auto& section : tree->GetOutline().GetSections()) {
    int32_t found = 0;
    if (FAILED(section->GetCategories()->countCategories(false, &found))) return false;
    if (count) *count += found;
  }
  return true;
}

bool CCategoryCollection::findAllCategories() {
  CTreeView* tree = findTreeView();
  if (tree) tree->ChangeExpansion([](CategoryOutline& outline) { outline.ShowAllCategories(); });
  return tree != nullptr;
}

bool CCategoryCollection::exportCategories(const CXString& path, bool utf8, bool selectedOnly) const {
  CCollectionWindow* window = nullptr;
  CTreeView* tree = findTreeView(&window);
  return tree && categories::exportCategories(window->GetCollection(), tree->GetOutline(), path, utf8, selectedOnly);
}

bool CCategoryCollection::importCategories(int32_t catalogID, const CXString& path) {
  CCollectionWindow* window = nullptr;
  return findTreeView(&window) && catalogOf(*window, catalogID) &&
         window->GetCollection()->importCategories(catalogID, path);
}

// ---- The selection

bool CCategoryCollection::countSelectedCategories(int32_t* count) const {
  CTreeView* tree = findTreeView();
  if (tree) *count = tree->GetOutline().selection().size();
  return tree != nullptr;
}

bool CCategoryCollection::getSelectedCategory(int32_t index, CCategory** category) const {
  CCollectionWindow* window = nullptr;
  CTreeView* tree = findTreeView(&window);
  if (!tree) return false;
  const auto& selected = tree->GetOutline().selection().keys();
  if (index < 0 || index >= std::ssize(selected)) return fail(JavaHostError::kNoSuchIndex);
  const CategoryKey key = selected[index];
  const auto catalog = catalogOf(*window, key.catalogID);
  return catalog && CCategory::createCategory(catalog, window->GetSession(), catalog,
                                              key.isRoot() ? CCategory::kRoot : key.categoryID, category);
}

bool CCategoryCollection::isCategorySelected(int32_t row, bool* selected) const {
  CTreeView* tree = nullptr;
  CategoryRow found;
  if (!findRow(row, &tree, &found)) return false;
  *selected = tree->GetOutline().selection().contains(found.key);
  return true;
}

bool CCategoryCollection::selectCategory(int32_t row) {
  CTreeView* tree = nullptr;
  CategoryRow found;
  if (!findRow(row, &tree, &found)) return false;
  if (tree->GetOutline().selection().contains(found.key)) return true;
  tree->ChangeSelection([&](CategoryOutline& outline) { outline.selection().add(found.key); });
  return true;
}

bool CCategoryCollection::deselectCategory(int32_t row) {
  CTreeView* tree = nullptr;
  CategoryRow found;
  if (!findRow(row, &tree, &found)) return false;
  if (!tree->GetOutline().selection().contains(found.key)) return true;
  tree->ChangeSelection([&](CategoryOutline& outline) { outline.selection().toggle(found.key); });
  return true;
}

bool CCategoryCollection::selectAll() {
  CTreeView* tree = findTreeView();
  if (tree) tree->ChangeSelection([](CategoryOutline& outline) { outline.SelectRange(0, outline.CountRows() - 1); });
  return tree != nullptr;
}

bool CCategoryCollection::deselectAll() {
  CTreeView* tree = findTreeView();
  if (tree) tree->ChangeSelection([](CategoryOutline& outline) { outline.selection().clear(); });
  return tree != nullptr;
}

// ---- Expansion

bool CCategoryCollection::isExpanded(int32_t row, bool* expanded) const {
  CTreeView* tree = nullptr;
  CategoryRow found;
  if (!findRow(row, &tree, &found)) return false;
  *expanded = found.isExpanded();
  return true;
}

bool CCategoryCollection::setExpanded(int32_t row, bool expanded) {
  CTreeView* tree = nullptr;
  CategoryRow found;
  if (!findRow(row, &tree, &found)) return false;
  tree->ChangeExpansion(
      [&](CategoryOutline& outline) { expanded ? outline.ExpandRow(found.key) : outline.CollapseRow(found.key); });
  if (row == 0) tree->FocusSelection();
  return true;
}

bool CCategoryCollection::expandAll() {
  CTreeView* tree = findTreeView();
  if (tree) tree->ChangeExpansion([](CategoryOutline& outline) { outline.ExpandAll(); });
  return tree != nullptr;
}

bool CCategoryCollection::collapseAll() {
  CTreeView* tree = findTreeView();
  if (tree) tree->ChangeExpansion([](CategoryOutline& outline) { outline.CollapseAll(); });
  return tree != nullptr;
}

bool CCategoryCollection::getContextMenu(bool ofSelection, CUI_Menu** menu) const {
  CTreeView* tree = findTreeView();
  CJavaEventManager* events = CJavaEventManager::Instance();
  const ContextMenuPlace place{.windowID = windowID_, .tabID = tabID_, .isSelectionMenu = ofSelection};
  return tree && events &&
         SUCCEEDED(
             events->GetContextMenus().get(place, [&] { return tree->MakeContextMenu(ofSelection); }).handOut(menu));
}
