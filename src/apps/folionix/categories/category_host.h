// What the category pane needs of the window around it. The collection outlives the pane; every function must be set.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "apps/folionix/categories/category_row.h"
#include "interfaces/catalog/super_collection_types.h"

class CMultiCatalogCollection;
class CUI_Menu;
struct CategoryChanges;

struct CategoryHost {
  CMultiCatalogCollection* collection = nullptr;
  std::function<void(const CListOf<tQueryRec>&)> findRecords;
  /// Catalogs files into the row's catalog and, unless it is a root row, files them under its category.
  std::function<void(std::vector<CXString> paths, CategoryKey target)> catalogPaths;
  /// Meanwhile no catalog can be closed.
  std::function<bool()> isBusy;
  std::function<void(int32_t catalogID)> closeCatalog;
  /// Something that is saved with the window has changed.
  std::function<void()> markChanged;
  std::function<void()> selectionChanged;
  /// Categories have been renamed or deleted, so whatever shows their names is out of date.
  std::function<void()> namesChanged;
  /// To be called before a command, which may take what is stored while somebody is still editing it. False when it is
  /// not to go on. This one may be null.
  std::function<bool(int32_t command)> settleEdits{};
  /// To be called before a command, and before something is dropped. The result is kept until that is done. This one
  /// may be null.
  std::function<std::shared_ptr<void>()> startWork{};
  /// No name can be typed where the user has asked for that. This one may be null.
  std::function<void()> editDidNotStart{};
  /// A category did not get the name that was typed for it, perhaps because it `isGone`. This one may be null.
  std::function<void(const CXString& name, bool isGone)> nameWasRefused{};
  /// Categories of the catalog have changed, as the tree of that tab shows. This one may be null.
  std::function<void(int32_t tabID, int32_t catalogID, const CategoryChanges&)> categoriesChanged{};
  /// Lets others add to the menu before it is shown. The result is kept until it has closed. This one may be null.
  std::function<std::shared_ptr<void>(CUI_Menu& menu, int32_t tabID, bool ofSelection)> extendContextMenu{};
  /// Of the tab that a tree belongs to.
  int32_t tabID = -1;
};
