/*
 * Turns the rows of one catalog's walk through its categories into the rows of a section that
 * begins with a root row. Open or OpenBelowMaster fetches the name, starts the watcher and counts;
 * from then on the row methods convert between section rows and walk rows by rowShift_, which
 * RecountSection sets together with the counts. Expansion and narrowing change the catalog's
 * category object, so shift and counts are out of date until RecountSection runs again. Below a
 * master category, the root row takes the place of the master's own row.
 */
#include "apps/folionix/categories/category_section.h"

#include "base/containers/value_list.h"
#include "base/memory/handle.h"
#include "base/values/value_objects.h"
#include "interfaces/fields/table_names.h"

bool CCategoryRec::Open(ICategories* categories, CategoryWatcher::Handler onChange) {
  if (!categories || !RefreshName()) return false;
  categories_ = categories;
  watcher_ = makeObject<CategoryWatcher>();
  if (!watcher_->start(catalog_, categories_, std::move(onChange))) return false;
  categories_->collapseAll();
  RecountSection();
  return true;
}

// A missing master category is no failure: masterID_ stays empty and the section opens with its
// root row alone.
bool CCategoryRec::OpenBelowMaster(const CXString& master, CategoryWatcher::Handler onChange) {
  int32_t masterID = ICategories2::kNoMasterCategory;
  hideMasterLevel_ = true;
  if (FAILED(catalog_->newCategories(categories_.out()))) return false;
  // Set before the steps that can still fail, so that Release closes the object after those
  // failures too.
  ownsCategories_ = true;
  if (FAILED(categories_.as<ICategories2>()->findMasterCategory(master, &masterID))) return false;
  if (masterID != ICategories2::kNoMasterCategory) masterID_ = masterID;
  return Open(categories_, std::move(onChange));
}

void CCategoryRec::Release() {
  const ErrorSilencer silence;
  // The watcher stops before the category object closes. The exchange lets the destructor call
  // Release again without closing twice.
  if (watcher_) watcher_->stop();
  if (std::exchange(ownsCategories_, false)) categories_->close();
}

bool CCategoryRec::RefreshName() { return SUCCEEDED(catalog_->getCatalogName(&name_)); }

// ---- Rows

int32_t CCategoryRec::WalkRowOf(int32_t categoryID, bool visibleOnly) const {
  int32_t row = kNoRow;
  return SUCCEEDED(categories_->getCategory(visibleOnly, categoryID, &row, nullptr, nullptr, nullptr, nullptr))
             ? row
             : kNoRow;
}

/// Goes down along the last kids that the walk comes to.
int32_t CCategoryRec::LastWalkRowBelow(int32_t categoryID, bool visibleOnly) const {
  // Tries the kids from last to first, since a narrowed view may lack the last ones. A kid with a
  // walk row becomes the new parent, and the index starts over with its kids; a kid without one
  // only leads to the sibling before it. With visibleOnly the descent ends at a collapsed
  // category. A category without kids answers its own row.
  int32_t index = 0;
  categories_->countKids(categoryID, &index);
  for (int32_t kid = 0; index > 0 && SUCCEEDED(categories_->getIndKid(categoryID, --index, &kid));) {
    if (WalkRowOf(kid, visibleOnly) != kNoRow) {
      categoryID = kid;
      categories_->countKids(categoryID, &index);
    }
    uint32_t flags = 0;
    categories_->getCategory(false, categoryID, nullptr, nullptr, &flags, nullptr, nullptr);
    if (visibleOnly && !(flags & kwExpanded)) break;
  }
  return WalkRowOf(categoryID, visibleOnly);
}

int32_t CCategoryRec::CountCategories(bool visibleOnly) const {
  int32_t count = 0;
  if (!hideMasterLevel_) categories_->countCategories(visibleOnly, &count);
  // Descendants follow their ancestor in the walk, so a master at walk row 4 whose last descendant
  // is at row 9 has 5 of them. A hidden level without a master leaves the count at 0.
  if (masterID_) count = LastWalkRowBelow(*masterID_, visibleOnly) - WalkRowOf(*masterID_, visibleOnly);
  return std::max(count, 0);
}

void CCategoryRec::RecountSection() {
  const ErrorSilencer silence;
  uint32_t masterFlags = 0;
  // A collapsed master would keep its kids out of the visible walk, and it has no row here on
  // which the user could expand it.
  if (masterID_ && SUCCEEDED(categories_.as<ICategories2>()->getCategoryType(*masterID_, &masterFlags)) &&
      !(masterFlags & kwExpanded)) {
    categories_->expand(*masterID_);
  }
  // With the master at walk row 4 the shift is -4, and its first kid, at walk row 5, gets row 1.
  // Without a master, walk row 0 becomes row 1, just below the root row.
  rowShift_ = masterID_ ? -WalkRowOf(*masterID_, true) : 1;
  totalRows_ = 1 + CountCategories(false);
  visibleRows_ = 1 + (rootExpanded_ ? CountCategories(true) : 0);
}

CategoryRow CCategoryRec::RootRow() {
  const uint32_t flags = (totalRows_ > 1 ? uint32_t{kwHasKids} : 0) | (rootExpanded_ ? uint32_t{kwExpanded} : 0);
  return {.section = shared_from_this(), .key = {kRootCategory, catalogID_}, .row = 0, .flags = flags, .name = name_};
}

int32_t CCategoryRec::ShownParent(int32_t parentID) const {
  return parentID == kTopLevelCategory || parentID == masterID_ ? kRootCategory : parentID;
}

bool CCategoryRec::EnumerateRows(int32_t first, int32_t count, const CategoryRowVisitor& visit) {
  // The sum is made in 64 bits because a count such as INT32_MAX would overflow with a first above
  // 0. With first 0, count 10 and 4 visible rows, end is 4: the root row is reported, then 3 rows
  // from row 1 on.
  const auto end = static_cast<int32_t>(std::min<int64_t>(int64_t{first} + count, visibleRows_));
  if (first == 0 && end > 0 && !visit(RootRow())) return false;
  first = std::max(first, 1);
  if (first >= end) return true;

  CategoryRow row{.section = shared_from_this(), .key = {}, .name = {}};
  const auto report = [&](const KeywordRecord& category, bool, std::u16string_view name) {
    row.key = {category.id, catalogID_};
    row.parentID = ShownParent(category.parentID);
    row.row = category.row + rowShift_;
    // The root row adds a level above the categories, unless it stands in for a master whose level
    // the depth already includes.
    row.level = category.depth + (hideMasterLevel_ ? 0 : 1);
    row.flags = category.flags;
    row.name = name;
    return visit(row);
  };
  return SUCCEEDED(categories_->traverseCategories(true, first - rowShift_, end - first, report));
}

int32_t CCategoryRec::GetRowOfCategory(int32_t categoryID) const {
  if (categoryID == kRootCategory) return 0;
  const int32_t walkRow = WalkRowOf(categoryID, true);
  const int32_t row = walkRow + rowShift_;
  // With a shift of -4 and 6 visible rows, walk row 3 gives -1 and walk row 10 gives 6: both lie
  // outside the master's subtree. Under a collapsed root row visibleRows_ is 1, so no category
  // passes.
  return walkRow != kNoRow && row > 0 && row < visibleRows_ ? row : kNoRow;
}

std::optional<CategoryRow> CCategoryRec::Describe(int32_t categoryID) {
  if (categoryID == kRootCategory) return RootRow();
  CategoryRow row{.section = shared_from_this(), .key = {categoryID, catalogID_}, .name = {}};
  if (FAILED(categories_->getCategory(false, categoryID, nullptr, &row.parentID, &row.flags, &row.name, nullptr))) {
    return std::nullopt;
  }
  row.parentID = ShownParent(row.parentID);
  return row;
}

bool CCategoryRec::CanShow(int32_t categoryID) const {
  if (categoryID == kRootCategory) return true;
  // The master itself does not count, as IsBelow never puts a category below itself.
  if (hideMasterLevel_) return masterID_ && IsBelow(categoryID, *masterID_);
  bool exists = false;
  return SUCCEEDED(categories_->categoryExists(categoryID, &exists)) && exists;
}

bool CCategoryRec::IsBelow(int32_t categoryID, int32_t ancestorID) const {
  if (categoryID == kRootCategory) return false;
  if (ancestorID == kRootCategory) return true;
  while (categoryID != kTopLevelCategory && SUCCEEDED(categories_->getParent(categoryID, &categoryID))) {
    if (categoryID == ancestorID) return true;
  }
  return false;
}

std::optional<int32_t> CCategoryRec::ParentFor(int32_t categoryID) const {
  if (categoryID != kRootCategory) return categoryID;
  return hideMasterLevel_ ? masterID_ : kTopLevelCategory;
}

std::vector<int32_t> CCategoryRec::GetKids(int32_t parentID) const {
  int32_t count = 0;
  std::vector<int32_t> kids;
  categories_->countKids(parentID, &count);
  for (int32_t index = 0, kid = 0; index < count && SUCCEEDED(categories_->getIndKid(parentID, index, &kid)); ++index) {
    kids.push_back(kid);
  }
  return kids;
}

// ---- The view

CListOf<int32_t> CCategoryRec::GetNarrowedView() const {
  const ErrorSilencer silence;
  CInterfacePtr<ICategories> whole;
  int32_t total = 0;
  // A category object fresh from the catalog serves as the measure of the whole. If it can't be
  // made, total stays 0 and the view passes for complete.
  if (SUCCEEDED(catalog_->newCategories(whole.out()))) {
    whole->countCategories(false, &total);
    whole->close();
  }
  CListOf<int32_t> ids;
  if (CountCategories(false) >= total) return ids;
  categories_->traverseCategories(false, 0, INT32_MAX, [&](const KeywordRecord& category, bool, std::u16string_view) {
    if (!(category.flags & kwReadOnly)) ids.append(category.id);
    return true;
  });
  return ids;
}

void CCategoryRec::NarrowView(const CListOf<int32_t>& categoryIDs) {
  const ErrorSilencer silence;
  const auto view = categories_.as<IEnterpriseCategories>();
  // A query for no records empties the view, and then the wanted categories are added. If any step
  // fails, all categories are shown, so that the user isn't left with an empty tree.
  const auto nothing = newQuery(table_name::kCategories);
  int32_t added = 0;
  if (!nothing || FAILED(nothing->setQueryType(QueryType::kNoRecords)) ||
      FAILED(view->findCategoriesByQuery(nothing)) ||
      FAILED(view->addCategoriesToView(categoryIDs.data(), static_cast<int32_t>(categoryIDs.size()), &added, true))) {
    view->showAllCategories();
  }
}

// ---- Expansion

void CCategoryRec::SetExpanded(int32_t categoryID, bool expanded) {
  if (categoryID == kRootCategory) {
    rootExpanded_ = expanded;
  } else if (expanded) {
    categories_->expand(categoryID);
  } else {
    categories_->collapse(categoryID);
  }
}

void CCategoryRec::SetSubtreeExpanded(int32_t categoryID, bool expanded) {
  if (categoryID == kRootCategory) {
    rootExpanded_ = expanded;
    expanded ? categories_->expandAll() : categories_->collapseAll();
  } else if (OwnedHandle ids; SUCCEEDED(categories_->getThisAndAllKids(categoryID, ids.out()))) {
    for (const int32_t id : handleItems<int32_t>(ids.get())) SetExpanded(id, expanded);
  }
}

void CCategoryRec::RevealCategory(int32_t categoryID) {
  if (categoryID == kRootCategory) return;
  rootExpanded_ = true;
  // Each pass climbs to the parent and expands it; the category itself keeps its state.
  while (SUCCEEDED(categories_->getParent(categoryID, &categoryID)) && categoryID != kTopLevelCategory) {
    categories_->expand(categoryID);
  }
}

std::vector<int32_t> CCategoryRec::GetExpanded() const {
  std::vector<int32_t> ids;
  if (rootExpanded_) ids.push_back(kRootCategory);
  categories_->traverseCategories(false, 0, INT32_MAX, [&](const KeywordRecord& category, bool, std::u16string_view) {
    if ((category.flags & kwExpanded) && (category.flags & kwHasKids)) ids.push_back(category.id);
    return true;
  });
  return ids;
}
