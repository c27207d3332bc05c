/*
 * Joins the category trees of several catalogs into one list of rows and keeps a selection in step
 * with it. Each section counts its own rows, and the outline turns a row number into a section and
 * an offset by adding up the counts of the sections before it. Whatever alters expansion or
 * filters must therefore recount before rows are read again. Selected keys name categories, not
 * row numbers, so they survive renumbering; collapsing, changing masters and removing a catalog
 * drop the keys they hide. Changes in a catalog arrive through Follow, which updates counts and
 * selection before it tells the owner.
 */
#include "apps/folionix/categories/category_outline.h"

#include "apps/folionix/categories/texts.h"
#include "base/resources/module_resources.h"
#include "interfaces/catalog/asset_tag_super_collection.h"

using categories::Text;

// ---- Sections

void CategoryOutline::RebuildSections(IAssetTagSuperCollection* collection) {
  int32_t count = 0;
  std::set<int32_t> present;
  // Without a collection the count stays 0, nothing is marked as present, and the second loop
  // removes every section. A catalog that cannot be fetched is not marked either, so a section it
  // already had goes too.
  if (collection) collection->countCatalogs(&count);
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<ICatalog> catalog;
    CInterfacePtr<ICategories> categories;
    int32_t catalogID = 0;
    if (FAILED(collection->getIndCatalog(index, catalog.out(), &catalogID, nullptr, categories.out()))) continue;
    present.insert(catalogID);
    if (const Section section = FindCatalogSection(catalogID)) {
      section->RefreshName();
    } else {
      AddSection(catalog, catalogID, categories);
    }
  }
  // Walks a copy, because RemoveSection erases from sections_ and would invalidate the iterators
  // of a loop over it.
  for (const Section& section : std::vector(sections_)) {
    if (!present.contains(section->GetCatalogID())) RemoveSection(section->GetCatalogID());
  }
  // RefreshName may have changed names, so the order is made anew each time. The sort is stable:
  // catalogs whose names differ only in case stay in the order they had.
  std::ranges::stable_sort(sections_, [](const Section& a, const Section& b) {
    return a->GetName().compareTo(b->GetName(), kCompareIgnoreCase) < 0;
  });
  RecountRows();
}

void CategoryOutline::AddSection(ICatalog* catalog, int32_t catalogID, ICategories* categories) {
  auto section = std::make_shared<CCategoryRec>(catalog, catalogID);
  // Captures a bare this, so sections must be released before the outline goes; the destructor
  // does that through ReleaseSections.
  const auto follow = [this, catalogID](const CategoryChanges& changes) { Follow(catalogID, changes); };
  // A section that fails to open is not kept, so the next RebuildSections tries its catalog again.
  if (master_.isEmpty() ? section->Open(categories, follow) : section->OpenBelowMaster(master_, follow)) {
    sections_.push_back(std::move(section));
  }
}

void CategoryOutline::RemoveSection(int32_t catalogID) {
  // This pointer keeps the section alive until the end of the method. Its selected keys go with
  // it, which other methods rely on when they use the section of a selected key without a check.
  const Section section = FindCatalogSection(catalogID);
  if (!section) return;
  section->Release();
  std::erase(sections_, section);
  selection_.removeIf([&](const CategoryKey& key) { return key.catalogID == catalogID; });
}

void CategoryOutline::ReleaseSections() {
  while (!sections_.empty()) RemoveSection(sections_.back()->GetCatalogID());
}

CategoryOutline::Section CategoryOutline::FindCatalogSection(int32_t catalogID) const {
  const auto found = std::ranges::find(sections_, catalogID, &CCategoryRec::GetCatalogID);
  return found == sections_.end() ? nullptr : *found;
}

void CategoryOutline::SetMasters(const CXString& name, std::span<const CategoryKey> masters) {
  master_ = name;
  for (const Section& section : sections_) {
    const auto master = std::ranges::find(masters, section->GetCatalogID(), &CategoryKey::catalogID);
    // A catalog with no entry in masters is given an empty filter value; it does not keep its
    // former master. The selection is tested only after all sections have their new filter.
    section->ApplyMasterFilter(master == masters.end() ? std::nullopt : std::optional(master->categoryID));
  }
  RecountRows();
  selection_.removeIf(
      [&](const CategoryKey& key) { return !FindCatalogSection(key.catalogID)->CanShow(key.categoryID); });
}

void CategoryOutline::ShowAllCategories() {
  // RestoreExpansion puts this back at the end. It starts with CollapseAll, so the selection is
  // lost here.
  const CListOf<tRecordRec> expanded = SaveExpansion();
  for (const Section& section : sections_) {
    queryInterface<IEnterpriseCategories>(section->GetCategories())->showAllCategories();
  }
  RestoreExpansion(expanded);
}

CListOf<CListOf<int32_t>> CategoryOutline::SaveShownCategories() const {
  CListOf<CListOf<int32_t>> shown;
  for (const Section& section : sections_) shown.append(section->GetNarrowedView());
  // Holds one list per section, in section order. If none is narrowed, the result has no entries
  // at all, and ApplyExpandedList leaves the sections as they are because the sizes differ.
  if (std::ranges::all_of(shown, &CListOf<int32_t>::empty)) shown.removeAll();
  return shown;
}

void CategoryOutline::ApplyExpandedList(const CListOf<CListOf<int32_t>>& shown) {
  // Lists are matched to sections by position, not by catalog ID, so they fit only the same
  // catalogs in the same order. An empty list skips its section but still takes up a place.
  if (std::cmp_not_equal(shown.size(), sections_.size())) return;
  auto section = sections_.begin();
  for (const CListOf<int32_t>& ids : shown) {
    if (!ids.empty()) (*section)->NarrowView(ids);
    ++section;
  }
  RecountRows();
}

void CategoryOutline::Follow(int32_t catalogID, const CategoryChanges& changes) {
  // Held for the whole method: after RemoveSection the outline has let go of the section, yet
  // onChange_ is still given a reference to it.
  const Section section = FindCatalogSection(catalogID);
  if (changes.catalogClosed) {
    RemoveSection(catalogID);
  } else {
    if (changes.reset) section->SetExpanded(kRootCategory, true);
    section->RecountSection();
  }
  if (changes.reset || !changes.deleted.empty() || !changes.moved.empty()) {
    selection_.removeIf(
        [&](const CategoryKey& key) { return key.catalogID == catalogID && !section->CanShow(key.categoryID); });
  }
  if (onChange_) onChange_(*section, changes);
}

// ---- Rows

void CategoryOutline::RecountRows() {
  for (const Section& section : sections_) section->RecountSection();
}

int32_t CategoryOutline::CountRows() const {
  int32_t count = 0;
  for (const Section& section : sections_) count += section->CountVisibleRows();
  return count;
}

int32_t CategoryOutline::CountAllRows() const {
  int32_t count = 0;
  for (const Section& section : sections_) count += section->CountAllRows();
  return count;
}

void CategoryOutline::EnumerateRows(int32_t first, int32_t count, const CategoryRowVisitor& visit) const {
  // Limiting the count to the rows there are also keeps a huge count from overflowing the sum.
  const int32_t end = first + std::min(count, CountRows());
  int32_t base = 0;
  const auto renumber = [&](CategoryRow row) {
    row.row += base;
    return visit(row);
  };
  for (const Section& section : sections_) {
    // With sections of 5 and 4 rows, first 3 and count 4, end is 7. The first section is asked for
    // 4 rows from its row 3 and has two, 3 and 4; the second, with base 5, is asked for 2 from its
    // row 0, which become 5 and 6. The requested count can exceed what a section has, or be
    // negative once end is passed, so the section has to clip it.
    const int32_t from = std::max(first - base, 0);
    if (!section->EnumerateRows(from, end - base - from, renumber)) return;
    base += section->CountVisibleRows();
  }
}

// kNoRow finds nothing: first is -1, end is at most 0, and no section is asked for more than 0
// rows.
std::optional<CategoryRow> CategoryOutline::GetRowInfo(int32_t row) const {
  std::optional<CategoryRow> found;
  EnumerateRows(row, 1, [&](const CategoryRow& info) {
    found = info;
    return false;
  });
  return found;
}

int32_t CategoryOutline::GetRowOfCategory(const CategoryKey& key) const {
  int32_t base = 0;
  for (const Section& section : sections_) {
    if (section->GetCatalogID() == key.catalogID) {
      const int32_t row = section->GetRowOfCategory(key.categoryID);
      // kNoRow must not be shifted: with base 5, -1 would become 4, the last row of the section
      // above.
      return row == kNoRow ? kNoRow : base + row;
    }
    base += section->CountVisibleRows();
  }
  return kNoRow;
}

std::optional<CategoryRow> CategoryOutline::Describe(const CategoryKey& key) const {
  const Section section = FindCatalogSection(key.catalogID);
  return section ? section->Describe(key.categoryID) : std::nullopt;
}

int32_t CategoryOutline::FindRowByPrefix(CXString prefix) const {
  prefix.toUpper();
  int32_t best = kNoRow;
  CXString bestName;
  EnumerateRows(0, CountRows(), [&](const CategoryRow& row) {
    CXString name = row.name;
    name.toUpper();
    const bool begins = name.startsWith(prefix);
    // For "MO", the rows Night, Nature, Mountains are taken in turn: Night sorts after the prefix,
    // Nature sorts before Night, and Mountains begins with it and ends the search. Of equal names
    // the first stays.
    if (begins || (name > prefix && (best == kNoRow || name < bestName))) {
      best = row.row;
      bestName = std::move(name);
    }
    return !begins;
  });
  return best;
}

CXString CategoryOutline::GetCountText() const {
  // The row that stands for a catalog is no category.
  const auto catalogs = static_cast<int32_t>(std::ranges::count_if(sections_, [this](const Section& section) {
    return GetRowOfCategory({kRootCategory, section->GetCatalogID()}) != kNoRow;
  }));
  const int32_t all = CountAllRows() - catalogs;
  CXString text = CXString::formatted(u"%d %s", all, moduleString(all == 1 ? Text::kCategory : Text::kCategories));
  if (CountRows() != CountAllRows())
    text = CXString::formatted(u"%d %s %s", CountRows() - catalogs, moduleString(Text::kOf), text);
  if (!selection_.empty()) text += CXString::formatted(u" (%d %s)", selection_.size(), moduleString(Text::kSelected));
  return text;
}

// ---- Expansion

void CategoryOutline::SetExpanded(const CategoryKey& key, bool expanded, ExpansionDepth depth) {
  const Section section = FindCatalogSection(key.catalogID);
  if (!section) return;
  if (depth == ExpansionDepth::kWholeSubtree) {
    section->SetSubtreeExpanded(key.categoryID, expanded);
  } else {
    section->SetExpanded(key.categoryID, expanded);
  }
}

void CategoryOutline::ExpandRow(const CategoryKey& key, ExpansionDepth depth) {
  SetExpanded(key, true, depth);
  RecountRows();
}

void CategoryOutline::CollapseRow(const CategoryKey& key, ExpansionDepth depth) {
  SetExpanded(key, false, depth);
  RecountRows();
  selection_.removeIf([&](const CategoryKey& selected) {
    return selected.catalogID == key.catalogID &&
           FindCatalogSection(key.catalogID)->IsBelow(selected.categoryID, key.categoryID);
  });
}

void CategoryOutline::ExpandAll() {
  for (const Section& section : sections_) section->SetSubtreeExpanded(kRootCategory, true);
  RecountRows();
}

void CategoryOutline::CollapseAll() {
  selection_.clear();
  for (const Section& section : sections_) section->SetSubtreeExpanded(kRootCategory, false);
  RecountRows();
}

void CategoryOutline::ExpandSelected() {
  for (const CategoryKey& key : selection_.keys()) SetExpanded(key, true, ExpansionDepth::kOneLevel);
  RecountRows();
}

void CategoryOutline::CollapseSelected() {
  for (const CategoryKey& key : selection_.keys()) SetExpanded(key, false, ExpansionDepth::kOneLevel);
  RecountRows();
  // Pruned after the loop, which walks the selection itself, and after the recount, which gives
  // GetRowOfCategory the new state.
  selection_.removeIf([&](const CategoryKey& key) { return GetRowOfCategory(key) == kNoRow; });
}

CListOf<tRecordRec> CategoryOutline::SaveExpansion() const {
  CListOf<tRecordRec> expanded;
  for (const Section& section : sections_) {
    for (const int32_t id : section->GetExpanded()) expanded.append({section->GetCatalogID(), id});
  }
  return expanded;
}

void CategoryOutline::RestoreExpansion(const CListOf<tRecordRec>& expanded) {
  CollapseAll();
  for (const tRecordRec& entry : expanded) {
    // The order turns round here: SaveExpansion writes the catalog first, while CategoryKey takes
    // the category first. Entries of catalogs that have no section now are passed over.
    SetExpanded({entry.recordID, entry.catalogID}, true, ExpansionDepth::kOneLevel);
  }
  RecountRows();
}

// ---- Selection

void CategoryOutline::SelectRange(int32_t a, int32_t b) {
  selection_.clear();
  // Both ends are included: 7 and 4 give 4 rows from row 4.
  EnumerateRows(std::min(a, b), std::abs(a - b) + 1, [&](const CategoryRow& row) {
    if (!row.isInaccessible()) selection_.add(row.key);
    return true;
  });
}

void CategoryOutline::SelectEntries(std::span<const CategoryKey> keys) {
  // Cleared before keys is read, so keys must not be a view of this very selection.
  selection_.clear();
  RecountRows();
  for (const CategoryKey& key : keys) {
    const Section section = FindCatalogSection(key.catalogID);
    if (!section || !section->CanShow(key.categoryID)) continue;
    section->RevealCategory(key.categoryID);
    selection_.add(key);
  }
  RecountRows();
}

std::optional<CategoryRow> CategoryOutline::GetOnlySelected() const {
  return selection_.size() == 1 ? Describe(selection_.keys().front()) : std::nullopt;
}

bool CategoryOutline::AnySelected(const std::function<bool(const CategoryRow&)>& matches) const {
  return std::ranges::any_of(selection_.keys(), [&](const CategoryKey& key) {
    // A key that can no longer be described counts as no match.
    const auto row = Describe(key);
    return row && matches(*row);
  });
}
