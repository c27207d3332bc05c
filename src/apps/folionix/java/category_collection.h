// What Java sees of the category tree of one tab of a collection window. Rows are the visible ones, from 0 across all
// catalogs. The object names its tree by numbers, so it may outlive it. Main thread only.
#pragma once

#include <cstdint>
#include <vector>

#include "services/heap/object_heap.h"

class CategoryOutline;
class CCategories;
class CCategory;
class CCollectionWindow;
class CRecordCollection;
class CTreeView;
class CUI_Menu;
class CXString;
struct CategoryRow;

class CCategoryCollection final : public CObjectHeap {
 public:
  CCategoryCollection(int32_t windowID, int32_t tabID)
      : CObjectHeap("CategoryCollection"), windowID_(windowID), tabID_(tabID) {}
  void reset() override {}

  /// For any thread, also once the tree is gone.
  int32_t getID() const { return tabID_; }
  /// 0 once the tree is gone.
  uint32_t hashCode() const;
  bool equals(const CCategoryCollection* other) const { return hashCode() == other->hashCode(); }
  bool getMasterCategoryName(CXString* name) const;
  bool getRecordCollection(CRecordCollection** records) const;

  // ---- Categories
  bool getCatalogIDs(std::vector<int32_t>* ids) const;
  bool getCategoriesByCatalogID(int32_t catalogID, CCategories** categories) const;
  /// Copies the category, with all below it, to the top level of its catalog.
  bool addCategory(int32_t catalogID, int32_t categoryID);
  bool removeCategory(int32_t catalogID, int32_t categoryID);
  /// -1 for a category out of sight.
  bool getCategoryIndex(int32_t catalogID, int32_t categoryID, int32_t* row) const;
  /// `count` may be null.
  bool findCategories(const CXString& text, uint32_t mode, int32_t* count);
  bool findAllCategories();
  bool exportCategories(const CXString& path, bool utf8, bool selectedOnly) const;
  bool importCategories(int32_t catalogID, const CXString& path);

  // ---- The selection
  bool countSelectedCategories(int32_t* count) const;
  bool getSelectedCategory(int32_t index, CCategory** category) const;
  bool isCategorySelected(int32_t row, bool* selected) const;
  bool selectCategory(int32_t row);
  bool deselectCategory(int32_t row);
  bool selectAll();
  bool deselectAll();

  // ---- Expansion
  bool isExpanded(int32_t row, bool* expanded) const;
  bool expand(int32_t row) { return setExpanded(row, true); }
  bool collapse(int32_t row) { return setExpanded(row, false); }
  bool expandAll();
  bool collapseAll();

  /// For the selected categories, or for none.
  bool getContextMenu(bool ofSelection, CUI_Menu** menu) const;

 private:
  /// These two report that the window, the tree or the row is not there.
  CTreeView* findTreeView(CCollectionWindow** window = nullptr) const;
  bool findRow(int32_t row, CTreeView** tree, CategoryRow* found) const;
  bool setExpanded(int32_t row, bool expanded);

  const int32_t windowID_;
  const int32_t tabID_;
};
