// How the find window finds, and what it says of the result.
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/find/category_find.h"
#include "apps/folionix/find/find_window.h"
#include "apps/folionix/find/texts.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "framework/controls/native_button.h"
#include "framework/controls/static_text.h"
#include "framework/mouse/cursor.h"
#include "framework/text/text_field.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_file.h"

using namespace finding;

namespace {

// Runs the window's query against a collection window and reports how much that window then shows.
// DoFind turns the rows or the complex text into queries for one set of catalogs and passes them
// to RunFind, together with either the owner or a window newly opened on a copy of its collection.
// RunFind picks the search for records or for categories, and ShowResult writes the count. A query
// is remembered only after it has found something, whereas the settings are saved before each
// attempt.
bool findRecords(CCollectionWindow& window, const CListOf<tQueryRec>& queries, tQueryCombine method) {
  CRecordView& view = *window.GetFirstRecordView();
  const auto find = [&] {
    return view.FindRecords([&] { return view.GetCollectionData()->FindRecords(queries, method); });
  };
  const bool found = method == tQueryCombine::kExtend ? window.AddToShown(find) : find();
  view.UpdateSortIndicator();
  return found;
}

/// In the tree of the tab that is shown.
bool findCategories(CCollectionWindow& window, const CListOf<tQueryRec>& queries, tQueryCombine method) {
  // countCategories allows for a window without a category view. Here the pane is shown first, and
  // the view is then used without a test.
  window.ShowCategoryPane(true);
  // The keyboard stays with the query.
  window.GetCategoryView()->GetCurrentTree()->ChangeSelection([](CategoryOutline& tree) { tree.SelectEntries({}); });
  return findCategoriesInTab(window, window.GetCategoryView()->GetCurrentTabID(), queries, method);
}

// Each section takes one row off the total, so 12 rows in 2 sections count as 10 categories.
int32_t countCategories(CCollectionWindow& window) {
  if (!window.GetCategoryView()) return 0;
  const CategoryOutline& outline = window.GetCategoryView()->GetCurrentTree()->GetOutline();
  return outline.CountAllRows() - static_cast<int32_t>(outline.GetSections().size());
}

CXString countText(int32_t count, Text none, Text one, Text many) {
  return CXString::formatted(moduleString(count == 0 ? none : count == 1 ? one : many), count);
}

}  // namespace

bool CFindWindow::DoFind() {
  SaveSettings();
  // The complex view gets an empty list rather than no list, as a missing one means below that the
  // rows could not be read.
  const auto conditions = complex_ ? Conditions() : ReadRows();
  CXString unknownName;
  // Reads `*conditions`, so it may be called only once these are known to exist. It is a function
  // because a new window needs the same query built again for its own scope.
  const auto queriesIn = [&](const SearchScope& scope) {
    return complex_ ? queriesFor(scope, complexField_->GetTextAsString_Unicode(), &unknownName)
                    : queriesFor(scope, *conditions, &unknownName);
  };
  const Queries queries = conditions ? queriesIn(scope_) : std::nullopt;
  bool found = false;
  if (queries && !GetButton(kInNewWindow).GetControlVal()) {
    found = RunFind(owner_, queries);
  } else if (CCollectionWindow* target = queries ? OpenResultWindow() : nullptr) {
    // Its collection numbers the catalogs in its own way.
    found = RunFind(target, queriesIn(SearchScope(target->GetCollection(), scope_.table())));
    // A window opened just for this result is of no use without one.
    if (!found) target->DoClose();
  }
  if (!found) return false;
  RememberQuery();
  tellUnknownName(unknownName);
  return true;
}

bool CFindWindow::RunFind(CCollectionWindow* target, const Queries& queries) {
  if (!queries) return false;
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  // The group counts its buttons from 1 and the enum from 0, so the third button gives 2. The
  // buttons must therefore join the group in the order of the enum.
  const auto method = static_cast<tQueryCombine>(methods_.GetOnButton() - 1);
  const bool found = scope_.table() == LayoutKind::kRecords ? findRecords(*target, *queries, method)
                                                            : findCategories(*target, *queries, method);
  ShowResult(target);
  // What is shown then has not been found.
  if (!found) result_->SetText({});
  return found;
}

/// It starts with the records that are selected in the owner, or else with those that this shows.
CCollectionWindow* CFindWindow::OpenResultWindow() {
  const auto selected = owner_->GetSelectedRecords();
  CRefPtr<CMultiCatalogCollection> copy;
  CCollectionSpec spec;
  // Both are obtained before a window is made, so a failure here leaves no window behind.
  if (!owner_->GetCollectionSpec(&spec) ||
      !owner_->GetCollection()->clone(copy.out(), /*keepFound=*/selected.empty(), selected)) {
    return nullptr;
  }
  auto* window = new CCollectionWindow(owner_->GetSuperCommander());
  return window->OpenCollection(copy, &spec) ? window : nullptr;
}

// Stores the texts of both views, whichever is shown. The hidden rows may be invalid, hence
// ReadValidRows, which reports nothing.
void CFindWindow::RememberQuery() {
  FindSettings settings = Settings();
  settings.SetLRUText(settings.windowKey("query"), queryText(ReadValidRows(), QueryForm::kStored));
  settings.SetLRUText(settings.windowKey("complex.query"), complexField_->GetTextAsString_Unicode());
  if (complex_) return;
  for (const auto& row : rows_) row->RememberFieldValue();
}

// Works on the owner even when results are to go to a new window.
void CFindWindow::FindAll() {
  if (scope_.table() == LayoutKind::kRecords) {
    owner_->GetFirstRecordView()->FindRecords();
  } else {
    owner_->ShowAllCategories();
  }
  ShowResult(owner_);
}

void CFindWindow::ShowResult(CCollectionWindow* target) {
  using enum Text;
  result_->SetText(scope_.table() == LayoutKind::kRecords
                       ? countText(target->GetFirstRecordView()->GetCollectionData()->CountRecords(), kNoRecordFound,
                                   kOneRecordFound, kRecordsFound)
                       : countText(countCategories(*target), kNoCategoryFound, kOneCategoryFound, kCategoriesFound));
  // Behind another window nobody would see it, but take for it what is in front.
  if (target != owner_ || !FindWindowBefore()) return;
  // The order matters: the find window is selected last and so keeps the keyboard.
  owner_->BringToFront();
  Select();  // whoever types on means the next query
}

CXString CFindWindow::GetResultText() const { return result_->GetText(); }
