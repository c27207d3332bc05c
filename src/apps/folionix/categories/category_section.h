// One catalog's part of a category tree: a root row with the catalog's name, then its categories. It keeps counts only;
// the catalog's category object answers for the rows and knows what is expanded. Rows count from the root row, 0.
//
// A command that shows a dialog holds on to its section, which may be released meanwhile: the catalog then refuses
// changes. Main thread only.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "apps/folionix/categories/category_row.h"
#include "apps/folionix/categories/category_watcher.h"
#include "base/containers/list_of.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "model/catalog/same_catalog.h"

/// False stops the walk.
using CategoryRowVisitor = std::function<bool(const CategoryRow&)>;

class CCategoryRec : public std::enable_shared_from_this<CCategoryRec> {
 public:
  CCategoryRec(ICatalog* catalog, int32_t catalogID) : catalog_(catalog), catalogID_(catalogID) {}
  ~CCategoryRec() { Release(); }

  /// Shows all categories, through the object that the collection keeps for the catalog.
  bool Open(ICategories* categories, CategoryWatcher::Handler onChange);
  /// Shows what lies below the master category of that name, through an object of its own.
  bool OpenBelowMaster(const CXString& master, CategoryWatcher::Handler onChange);
  /// After `OpenBelowMaster`. Nothing stands for a catalog without such a master category.
  void ApplyMasterFilter(std::optional<int32_t> masterID) { masterID_ = masterID; }
  void Release();

  ICatalog* GetCatalog() const { return catalog_; }
  ICategories* GetCategories() const { return categories_; }
  int32_t GetCatalogID() const { return catalogID_; }
  const CXString& GetName() const { return name_; }
  bool RefreshName();
  /// Also true for another window's section of the catalog, whose catalog ID may differ.
  bool IsSameCatalog(const CCategoryRec& other) const { return isSameCatalog(catalog_, other.catalog_); }

  // ---- Rows. The counts include the root row, and are those of the last RecountSection.
  void RecountSection();
  int32_t CountVisibleRows() const { return visibleRows_; }
  int32_t CountAllRows() const { return totalRows_; }
  /// False when the visitor has stopped the walk.
  bool EnumerateRows(int32_t first, int32_t count, const CategoryRowVisitor& visit);
  /// `kNoRow` below a collapsed row.
  int32_t GetRowOfCategory(int32_t categoryID) const;
  /// Whether or not it is in sight. Its row and level are not filled in.
  std::optional<CategoryRow> Describe(int32_t categoryID);
  /// Whether the category has a row once its ancestors are expanded.
  bool CanShow(int32_t categoryID) const;
  bool IsBelow(int32_t categoryID, int32_t ancestorID) const;
  /// The parent for what is put under a row. Nothing for the root row of a catalog that lacks the master category.
  std::optional<int32_t> ParentFor(int32_t categoryID) const;
  std::vector<int32_t> GetKids(int32_t parentID) const;

  // ---- The categories that a find or the user has left in the view. Call RecountSection after a change.
  /// Empty when the view holds all of the catalog's.
  CListOf<int32_t> GetNarrowedView() const;
  void NarrowView(const CListOf<int32_t>& categoryIDs);

  // ---- Expansion. Call RecountSection afterwards.
  void SetExpanded(int32_t categoryID, bool expanded);
  void SetSubtreeExpanded(int32_t categoryID, bool expanded);
  void RevealCategory(int32_t categoryID);
  /// With `kRootCategory` for the root row.
  std::vector<int32_t> GetExpanded() const;

 private:
  CategoryRow RootRow();
  int32_t ShownParent(int32_t parentID) const;
  int32_t CountCategories(bool visibleOnly) const;
  /// In the catalog's own count; `kNoRow` for a category that the walk does not come to.
  int32_t WalkRowOf(int32_t categoryID, bool visibleOnly) const;
  int32_t LastWalkRowBelow(int32_t categoryID, bool visibleOnly) const;

  const CInterfacePtr<ICatalog> catalog_;
  const int32_t catalogID_;
  CInterfacePtr<ICategories> categories_;
  CInterfacePtr<CategoryWatcher> watcher_;
  CXString name_;
  std::optional<int32_t> masterID_;
  /// The root row stands for the master category, whose own row is left out.
  bool hideMasterLevel_ = false;
  /// What is added to a row of the catalog's visible walk to get the section's.
  int32_t rowShift_ = 1;
  bool ownsCategories_ = false;
  bool rootExpanded_ = true;
  int32_t visibleRows_ = 1;
  int32_t totalRows_ = 1;
};
