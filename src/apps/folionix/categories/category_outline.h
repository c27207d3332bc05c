// What a category tree shows, without its looks: a section for each catalog of a collection, one below the other, and
// the selection. Rows count from 0 across all sections. Main thread only.
#pragma once

#include <span>

#include "apps/folionix/categories/category_section.h"
#include "apps/folionix/categories/category_selection.h"
#include "interfaces/catalog/super_collection_types.h"

struct IAssetTagSuperCollection;

enum class ExpansionDepth { kOneLevel, kWholeSubtree };

class CategoryOutline {
 public:
  using Section = std::shared_ptr<CCategoryRec>;
  /// Called from the event loop, once counts and selection have followed the changes of a catalog.
  using ChangeHandler = std::function<void(CCategoryRec&, const CategoryChanges&)>;

  /// With a `master`, it shows only what lies below the master categories of that name.
  CategoryOutline(CXString master, ChangeHandler onChange)
      : master_(std::move(master)), onChange_(std::move(onChange)) {}
  CategoryOutline(const CategoryOutline&) = delete;
  CategoryOutline& operator=(const CategoryOutline&) = delete;
  ~CategoryOutline() { ReleaseSections(); }

  // ---- Sections, in the order of their names
  /// Keeps the sections of catalogs that are still there. A new one shows its top level.
  void RebuildSections(IAssetTagSuperCollection* collection);
  void RemoveSection(int32_t catalogID);
  void ReleaseSections();
  const std::vector<Section>& GetSections() const { return sections_; }
  Section FindCatalogSection(int32_t catalogID) const;
  /// Follows a change of the master categories that the outline stands for.
  void SetMasters(const CXString& name, std::span<const CategoryKey> masters);

  /// Brings back the categories that a find or the user has taken out of the view.
  void ShowAllCategories();
  /// For each section the categories in its view; none where that is all of them, so that later ones appear too.
  CListOf<CListOf<int32_t>> SaveShownCategories() const;
  void ApplyExpandedList(const CListOf<CListOf<int32_t>>& shown);

  // ---- Rows
  void RecountRows();
  int32_t CountRows() const;
  /// Expanded or not.
  int32_t CountAllRows() const;
  void EnumerateRows(int32_t first, int32_t count, const CategoryRowVisitor& visit) const;
  std::optional<CategoryRow> GetRowInfo(int32_t row) const;
  int32_t GetRowOfCategory(const CategoryKey& key) const;
  /// Also of a category that is out of sight.
  std::optional<CategoryRow> Describe(const CategoryKey& key) const;
  /// The first row whose name begins with the text, in any case; else the one whose name sorts next.
  int32_t FindRowByPrefix(CXString prefix) const;
  CXString GetCountText() const;

  // ---- Expansion. Rows that go out of sight lose their selection.
  void ExpandRow(const CategoryKey& key, ExpansionDepth depth = ExpansionDepth::kOneLevel);
  void CollapseRow(const CategoryKey& key, ExpansionDepth depth = ExpansionDepth::kOneLevel);
  void ExpandAll();
  void CollapseAll();
  void ExpandSelected();
  void CollapseSelected();
  /// Pairs of catalog ID and category ID.
  CListOf<tRecordRec> SaveExpansion() const;
  void RestoreExpansion(const CListOf<tRecordRec>& expanded);

  // ---- Selection
  CategorySelection& selection() { return selection_; }
  const CategorySelection& selection() const { return selection_; }
  /// Replaces the selection by the accessible rows between the two, which may come in either order.
  void SelectRange(int32_t a, int32_t b);
  /// Replaces the selection, and expands what hides its rows.
  void SelectEntries(std::span<const CategoryKey> keys);
  /// Nothing unless exactly one entry is selected.
  std::optional<CategoryRow> GetOnlySelected() const;
  bool AnySelected(const std::function<bool(const CategoryRow&)>& matches) const;

 private:
  void AddSection(ICatalog* catalog, int32_t catalogID, ICategories* categories);
  void Follow(int32_t catalogID, const CategoryChanges& changes);
  void SetExpanded(const CategoryKey& key, bool expanded, ExpansionDepth depth);

  CXString master_;
  const ChangeHandler onChange_;
  std::vector<Section> sections_;
  CategorySelection selection_;
};
