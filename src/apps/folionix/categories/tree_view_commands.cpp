// The commands and the context menus of a category tree.
#include <algorithm>
#include <set>

#include "apps/folionix/categories/category_dialogs.h"
#include "apps/folionix/categories/category_files.h"
#include "apps/folionix/categories/category_search.h"
#include "apps/folionix/categories/texts.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/print/print_commands.h"
#include "apps/folionix/print/tree_print_view.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/java_host.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "cataloging/tag/tag_context.h"
#include "framework/commander/commands.h"
#include "framework/mouse/cursor.h"
#include "framework/windows/window.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/progress.h"
#include "model/collection/multi_catalog_collection.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/menus/menu_item.h"
#include "ui/menus/menu_loader.h"

using categories::CategoryError;
using categories::Text;

namespace {

constexpr int32_t kPlainMenuID = 137;
constexpr int32_t kSelectionMenuID = 138;
// Used when a menu is called up from the keyboard and no selected row gives it a better place.
constexpr int16_t kMenuOffset = 10;
/// Beyond so many selected rows, a menu item is enabled without asking each of them.
constexpr int32_t kMostRowsAsked = 50;
// Of eleven related categories, the question names eight and ends in an ellipsis.
constexpr size_t kMostNamed = 8;

// The call that switches shortcuts off also returns the former setting, which is put back before
// the result is looked at, so a failed load doesn't affect later menus. Callers must reckon with
// null.
CUI_MenuPtr loadContextMenu(const CXString& name, int32_t id) {
  const CUI_MenuPtr menu(new CUI_Menu);
  const bool withShortcuts = createAcceleratorsWhileLoading(false);
  const bool loaded = loadMenuFromXML(name, &GetModuleRsrcFile()->module, id, menu, MenuKind::kPopup);
  createAcceleratorsWhileLoading(withShortcuts);
  return loaded ? menu : nullptr;
}

/// Related categories go with their original. Elsewhere in the tree nobody expects that, and records may have been
/// filed under that name alone.
std::vector<CXString> relatedElsewhere(const CategoryOutline& outline, const std::set<CategoryKey>& branches) {
  // This only gathers text for a question, so a category that can't be read is just left out of
  // the list.
  const ErrorSilencer silence;
  std::vector<CXString> paths;
  // A related category is worth naming if it is neither selected itself nor filed under something
  // that goes anyway. Say 5 and its child 6 go, and with them the related 9 and 10: 9 lies under 6
  // and is skipped, 10 lies under 3 and is listed by its path.
  for (const CategoryKey& key : branches) {
    const auto section = outline.FindCatalogSection(key.catalogID);
    if (!section || outline.selection().contains(key)) continue;
    // The view may hide them.
    const auto tree = cataloging::categoriesInUse(section->GetCatalog(), section->GetCategories());
    int32_t parentID = 0;
    uint32_t flags = 0;
    CXString path;
    if (SUCCEEDED(tree->getCategory(false, key.categoryID, nullptr, &parentID, &flags, nullptr, nullptr)) &&
        (flags & kwAlias) && !branches.contains({parentID, key.catalogID}) &&
        SUCCEEDED(tree->getCategoryPath(key.categoryID, &path))) {
      paths.push_back(path);
    }
  }
  return paths;
}

// True only if the button for deleting was chosen. The dialog hands back the address of the chosen
// text, so that text has to outlive the call and is compared as a pointer, not by its wording.
bool confirmDeletion(const std::optional<CategoryRow>& only, int32_t count, std::span<const CXString> related) {
  CXString question = only ? CXString::formatted(moduleString(Text::kAskDeleteOne), only->name)
                           : CXString::formatted(moduleString(Text::kAskDeleteSeveral), count);
  if (!related.empty()) question += u"\n\n" + moduleString(Text::kRelatedGoToo);
  for (const CXString& path : related.first(std::min(related.size(), kMostNamed))) question += u"\n" + path;
  if (related.size() > kMostNamed) question += u"\n\u2026";
  const CXString remove = moduleString(only ? Text::kDeleteOne : Text::kDeleteSeveral);
  return dlgShowDialog(kDlgIconWarning, question, kDlgCancel, &remove) == &remove;
}

}  // namespace

// ---- What is possible

bool CTreeView::CanDeleteSelection() const {
  // Asks about the first selected row alone, so the cost doesn't grow with the selection. What the
  // others permit comes out in DeleteSelection, which stops at the first refusal. The test for an
  // empty selection must come before front(), which needs an element.
  const CategorySelection& selection = outline_.selection();
  const auto first = selection.empty() ? std::nullopt : outline_.Describe(selection.keys().front());
  return first && !first->isRoot() && EditorOf(*first).Allows(permission::kDeleteCategories, first->key.categoryID);
}

// Goes by catalog, so the permission is asked once for each section rather than for each row.
// Where creating is allowed, only the root may not be selected; elsewhere nothing of that catalog
// may be. If catalog 1 allows it and 2 doesn't, {7, 1} and {8, 1} can be duplicated, but adding
// {3, 2} disables the command.
bool CTreeView::CanDuplicateSelection() const {
  const CategorySelection& selection = outline_.selection();
  return !selection.empty() && std::ranges::all_of(outline_.GetSections(), [&](const auto& section) {
    const int32_t catalogID = section->GetCatalogID();
    if (CategoryEditor(Session(), section).Allows(permission::kCreateCategories)) {
      return !selection.contains({kRootCategory, catalogID});
    }
    return std::ranges::count(selection.keys(), catalogID, &CategoryKey::catalogID) == 0;
  });
}

// True and false are answers for the tree's own commands; no value means that the tree doesn't
// know the command. Callers pass only the unknown ones further up. A new command needs a case here
// as well as in Run, since HandleCommand runs nothing that isn't enabled here.
std::optional<bool> CTreeView::IsCommandEnabled(int32_t command) const {
  const ErrorSilencer silence;
  const CategorySelection& selection = outline_.selection();
  const auto only = outline_.GetOnlySelected();
  // Stands before each AnySelected below and spares it for large selections. The price is that an
  // item may be enabled though no row fits it.
  const bool many = selection.size() >= kMostRowsAsked;
  switch (command) {
    case kCmd_Clear:
    case kCmd_DeleteCategories:
      return !IsEditing() && CanDeleteSelection();
    case kCmd_SelectAll:
      return !IsEditing() && selection.size() < outline_.CountRows();
    case kCmd_DeselectAll:
      return !IsEditing() && !selection.empty();
    case kCmd_Cut:
    case kCmd_Copy:
    case kCmd_Paste:
      // Whoever uses them here means categories. Further up they would go for the selected records.
      return false;
    case kCmd_NewCategory:
      return only && EditorOf(*only).CanCreateUnder(only->key.categoryID);
    case kCmd_RenameCategory:
      return only && CanModifyRow(*only);
    case kCmd_DuplicateCategories:
      return CanDuplicateSelection();
    case kCmd_ShowOriginalCategories:
    case kCmd_ShowRelatedCategories:
    case kCmd_PreviousCategory:
    case kCmd_NextCategory:
    case kCmd_ParentCategory:
    case kCmd_SubCategory:
    case kCmd_ExportSelectedCategories:
      return !selection.empty();
    case kCmd_ShowCategoriesContaining:
    case kCmd_ShowAllCategories:
      return !outline_.GetSections().empty();
    case kCmd_FindCategoryRecords:
    case kCmd_CopyCategoryAssets:
      // The commands themselves refuse any inaccessible row.
      return !selection.empty() && (many || !outline_.AnySelected(&CategoryRow::isInaccessible));
    case kCmd_ExpandCategories:
      return many ||
             outline_.AnySelected([](const CategoryRow& row) { return row.isExpandable() && !row.isExpanded(); });
    case kCmd_CollapseCategories:
      return many || outline_.AnySelected(&CategoryRow::isExpanded);
    case kCmd_ExpandAllCategories:
      return outline_.CountRows() < outline_.CountAllRows();
    // A fully collapsed tree still has one root row for each section. With two catalogs open, two
    // rows leave nothing to collapse, while a third enables the item.
    case kCmd_CollapseAllCategories:
      return outline_.CountRows() > std::ssize(outline_.GetSections());
    case kCmd_RemoveCategories:
      // Files that are cataloged into a hidden category would seem to be missing. A server's catalogs are too large to
      // be shown whole.
      return host_.collection->isRemote() &&
             (many || outline_.AnySelected([](const CategoryRow& row) { return !row.isRoot() && !row.isMaster(); }));
    // At least two catalogs must be open, so the last one can't be closed this way. Run takes the
    // catalog from the front key, which is why a root has to be the only selected row.
    case kCmd_CloseCatalog:
      return outline_.GetSections().size() > 1 && only && only->isRoot() && !host_.isBusy();
    default:
      return std::nullopt;
  }
}

// Only switches items on; a disabled one is left as the enabler has it. The result says whether
// the tree knows the command, not whether it is enabled.
bool CTreeView::UpdateCommandStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  const auto enabled = IsCommandEnabled(command);
  if (enabled.value_or(false)) enabler->EnableMenuCommand(command);
  return enabled.has_value();
}

// Print commands are settled here because IsCommandEnabled doesn't know them. A command that the
// tree knows but disables isn't passed to the base class, which might enable it for something
// else.
void CTreeView::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (isPrintCommand(command)) {
    if (!printsSelection(command) || !outline_.selection().empty()) enabler->EnableMenuCommand(command);
  } else if (!UpdateCommandStatus(command, enabler)) {
    ZT_M_Commander::UpdateMenuStatus(command, enabler);
  }
}

// The order counts. The token is taken first, because settling edits or running the command may
// destroy the tree, and it is tested before Run and before the note at the end. The work object is
// held until the function returns. Edits are settled only for an enabled command, so a disabled
// one doesn't disturb them. Both callbacks of the host may be unset.
bool CTreeView::HandleCommand(int32_t command) {
  const auto alive = Alive();
  const auto work = host_.startWork ? host_.startWork() : nullptr;
  const auto enabled = IsCommandEnabled(command);
  const bool goesOn = enabled.value_or(false) && (!host_.settleEdits || host_.settleEdits(command));
  if (goesOn && !alive.expired()) Run(command);
  // These commands can leave a name field open. The note is also made if the command was disabled
  // or the edits weren't settled.
  const bool asksForName =
      command == kCmd_NewCategory || command == kCmd_RenameCategory || command == kCmd_DuplicateCategories;
  if (asksForName && !alive.expired()) NoteUnlessEditing();
  return enabled.has_value();
}

// Java gets the first chance, then printing, then the tree's own commands; the rest goes to the
// base class. Printing has to be caught before HandleCommand, which would report it as unknown. A
// disabled command of the tree counts as handled.
int16_t CTreeView::DoMenuCommand(int32_t command) {
  if (DispatchCommandToJava(command)) return kCommandHandled;
  // The tree prints only while it has the keyboard; otherwise the records are meant.
  if (isPrintCommand(command)) {
    EndInPlaceEdit();
    ZT_Window* window = GetContainingWindow();
    auto view = std::make_unique<CTreePrintView>(*this, window->GetTitle_Unicode(), printsSelection(command));
    CPrintView::PrintOrPreview(previewsPrint(command), std::move(view), window);
    return kCommandHandled;
  }
  return HandleCommand(command) ? kCommandHandled : ZT_M_Commander::DoMenuCommand(command);
}

// ---- Carrying out

void CTreeView::Run(int32_t command) {
  // Relies on IsCommandEnabled having said yes. A waiting rename and an open name field are dealt
  // with first, since the commands below may change the rows under them.
  renameTimer_.stop();
  EndInPlaceEdit();
  // Ties each change of expansion to the OnExpansionChanged that follows it, so that no case can
  // forget the second half.
  const auto expand = [this](void (CategoryOutline::*change)()) {
    (outline_.*change)();
    OnExpansionChanged();
  };
  switch (command) {
    case kCmd_Clear:
    case kCmd_DeleteCategories:
      return DeleteSelection(DeletionMode::kFromCatalog);
    case kCmd_RemoveCategories:
      return DeleteSelection(DeletionMode::kFromView);
    case kCmd_SelectAll:
      // Both ends are included: twelve rows give 0 to 11. The range can't be empty, since the
      // command needs more rows than are selected.
      outline_.SelectRange(0, outline_.CountRows() - 1);
      return OnSelectionChanged();
    case kCmd_DeselectAll:
      return DeselectAll();
    case kCmd_NewCategory:
      return NewCategory();
    case kCmd_RenameCategory:
      return StartInPlaceEdit();
    case kCmd_DuplicateCategories:
      return DuplicateSelection();
    case kCmd_ShowOriginalCategories:
      return SelectOrTell(categories::originalsOfSelection(outline_), Text::kNoOriginals);
    case kCmd_ShowRelatedCategories:
      return SelectOrTell(categories::relatedOfSelection(outline_), Text::kNoRelated);
    case kCmd_ShowCategoriesContaining:
      return ShowContaining();
    case kCmd_FindCategoryRecords:
      return FindRecords();
    case kCmd_CopyCategoryAssets:
      return categories::askAndCopyAssets(Session(), outline_, GetContainingWindow());
    case kCmd_ExportSelectedCategories:
      return categories::ExportCategories(host_.collection, outline_, GetContainingWindow());
    case kCmd_ExpandCategories:
      return expand(&CategoryOutline::ExpandSelected);
    case kCmd_CollapseCategories:
      return expand(&CategoryOutline::CollapseSelected);
    case kCmd_ExpandAllCategories:
      return expand(&CategoryOutline::ExpandAll);
    case kCmd_CollapseAllCategories:
      return expand(&CategoryOutline::CollapseAll);
    case kCmd_ShowAllCategories:
      return expand(&CategoryOutline::ShowAllCategories);
    case kCmd_PreviousCategory:
      return StepAndFind(gui::kKeyUp);
    case kCmd_NextCategory:
      return StepAndFind(gui::kKeyDown);
    case kCmd_ParentCategory:
      return StepAndFind(gui::kKeyLeft);
    case kCmd_SubCategory:
      return StepAndFind(gui::kKeyRight);
    case kCmd_CloseCatalog:
      return host_.closeCatalog(outline_.selection().keys().front().catalogID);
  }
}

// Where renaming is allowed, the category is created under a stock name and its name field opened
// afterwards. Otherwise the dialog comes first, and without a name nothing is created. The
// permission is asked of the parent, as the new category has no ID yet.
void CTreeView::NewCategory() {
  const auto parent = outline_.GetOnlySelected();
  if (!parent) return;
  CategoryEditor editor = EditorOf(*parent);
  // Who may not rename has to give the name beforehand.
  const bool nameInPlace = editor.Allows(permission::kModifyCategories, parent->key.categoryID);
  const CXString proposed = moduleString(Text::kNewCategory);
  const auto name = nameInPlace ? proposed : RunNewCategoryDialog(proposed);
  const auto id = name ? editor.Create(parent->key.categoryID, *name) : std::nullopt;
  if (!id) return;
  SelectEntries({{{*id, parent->key.catalogID}}});
  if (nameInPlace) StartInPlaceEdit();
}

// Works through a copy of the keys, so changes to the selection can't disturb the loop. It stops
// at the first failure but keeps what was made: if the second of three fails, the first duplicate
// is still selected for renaming. If nothing was made, the selection stays as it was.
void CTreeView::DuplicateSelection() {
  std::vector<CategoryKey> duplicates;
  for (const CategoryKey& key : std::vector(outline_.selection().keys())) {
    const auto row = outline_.Describe(key);
    const auto id = row ? EditorOf(*row).Duplicate(key.categoryID) : std::nullopt;
    if (!id) break;
    duplicates.push_back({*id, key.catalogID});
  }
  if (duplicates.empty()) return;
  SelectEntries(duplicates);
  StartInPlaceEdit();
}

// Deleting for good lists what would go, asks, and lists again before anything is touched.
// Removing from the view skips the question; both its lists are empty, so the comparison lets it
// pass.
void CTreeView::DeleteSelection(DeletionMode mode) {
  const auto alive = Alive();
  const std::vector keys = outline_.selection().keys();
  const bool forGood = mode == DeletionMode::kFromCatalog;
  const auto listBranches = [&] {
    // A set, because one selected category may lie in the branch of another: if the branch of 5 is
    // {5, 6}, selecting 6 as well adds nothing. Its sorted order is also what
    // std::ranges::includes needs further down.
    std::set<CategoryKey> branches;
    for (const CategoryKey& key : keys) {
      const auto row = key.isRoot() || !forGood ? std::nullopt : outline_.Describe(key);
      if (!row) continue;
      for (const int32_t id : EditorOf(*row).BranchOf(key.categoryID, mode)) branches.insert({id, key.catalogID});
    }
    return branches;
  };
  const auto seen = listBranches();
  if (forGood && !confirmDeletion(outline_.GetOnlySelected(), static_cast<int32_t>(keys.size()),
                                  relatedElsewhere(outline_, seen))) {
    return;
  }
  // The tree may have been closed while the dialog was open.
  if (alive.expired()) return;

  const ErrorCollector errors;
  // Others may have moved theirs there while the question was open.
  if (!std::ranges::includes(seen, listBranches())) {
    // Only additions lead here. With {5, 6} seen before the question, {5} may go on, but {5, 6, 9}
    // is refused, because nobody was asked about 9.
    fail(CategoryError::kFilledMeanwhile);
    uerCollectLastError();
    return;
  }
  const auto progress = categories::newProgress(moduleString(forGood ? Text::kDeleting : Text::kRemoving), keys.size());
  // Runs over the local copy from the last key to the first. Each key is described anew and
  // skipped if it has no row any more, as an earlier step may have taken it along. The token is
  // tested before each step, since members can't be used once the tree has gone. The first failure
  // is recorded under the category's name and ends the loop.
  for (auto key = keys.rbegin(); key != keys.rend() && !alive.expired(); ++key) {
    const auto row = outline_.Describe(*key);
    if (row && !EditorOf(*row).Delete(key->categoryID, mode, progress)) {
      uerCollectLastError(row->name);
      break;
    }
  }
}

// With nothing to select, the present selection stays and the message explains why.
void CTreeView::SelectOrTell(std::span<const CategoryKey> keys, Text message) {
  if (keys.empty()) return dlgMessageBox2(GetContainingWindow(), moduleString(message));
  SelectEntries(keys);
}

void CTreeView::ShowContaining() {
  const auto alive = Alive();
  const auto text = RunShowContainingDialog();
  if (!text || alive.expired()) return;
  SelectOrTell(categories::findContaining(outline_, *text), Text::kNothingContains);
}

void CTreeView::FindRecords() {
  // Lasts until the function returns, so it covers both the building of the queries and the host's
  // search. Without queries the host isn't called.
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  const auto queries = categories::queriesForSelection(outline_, categories::searchFlagsOf(Session()));
  if (queries) host_.findRecords(*queries);
}

bool CTreeView::OpenSelection() {
  // HandleCommand also returns true for a disabled command, so the result doesn't tell whether
  // records were looked for.
  return DispatchCommandToJava(kCmd_FindCategoryRecords) || HandleCommand(kCmd_FindCategoryRecords);
}

void CTreeView::StepAndFind(uint16_t key) {
  // Has to be read before Navigate changes the selection. From a single category the step goes on
  // to the records of the next one; from several it only moves.
  const bool single = outline_.selection().size() == 1;
  Navigate(key, 0);
  if (single) OpenSelection();
}

// ---- Context menus

CUI_MenuPtr CTreeView::MakeContextMenu(bool ofSelection) const {
  if (!ofSelection) return loadContextMenu(u"Menu Context Category", kPlainMenuID);
  CUI_MenuPtr menu = loadContextMenu(u"Menu Context Sel Category", kSelectionMenuID);
  // Both insertions go to position 0, so the separator has to be added first to end up beneath the
  // item.
  if (const auto only = outline_.GetOnlySelected(); menu && only && only->isRoot()) {
    const CUI_MenuItemPtr close = new CUI_MenuItem;
    close->initialize(kCmd_CloseCatalog, moduleString(Text::kCloseCatalog));
    menu->addSeparator(0);
    menu->addMenuItem(0, close);
  }
  return menu;
}

bool CTreeView::DoContextMenu(const ZT_Point& point, bool fromKeyboard) {
  // A reference, so the tests further down see the selection as SelectRow leaves it.
  const CategorySelection& selection = outline_.selection();
  // Looked up before the edit ends, as that may change what lies under the pointer.
  const auto clicked = fromKeyboard ? std::nullopt : ClickedAt(point);
  renameTimer_.stop();
  EndInPlaceEdit();
  TakeKeyboard();
  // A click on a selected row keeps the whole selection, so that the menu can serve several rows
  // at once.
  if (clicked && !clicked->isInaccessible() && !selection.contains(clicked->key)) SelectRow(*clicked, 0);

  const CUI_MenuPtr menu = MakeContextMenu(!selection.empty());
  if (!menu) return false;

  // From the keyboard, the menu opens under the text of the first selected row, or at a fixed spot
  // near the corner if there is none.
  ZT_Point where = fromKeyboard ? ZT_Point(kMenuOffset, kMenuOffset) : point;
  if (const auto first = outline_.GetRowInfo(selection.empty() ? kNoRow : RowOf(selection.keys().front()));
      first && fromKeyboard) {
    where.Set(GetTextRect(*first).left(), GetTextRect(*first).bottom());
  }
  // Declared outside the condition because the menu is shown in the last line: what the host
  // returns for its additions has to live until then.
  std::shared_ptr<void> extension;
  if (host_.extendContextMenu) extension = host_.extendContextMenu(*menu, host_.tabID, !selection.empty());
  AttachContextMenu(menu->getZTMenu());
  return ZT_View::DoContextMenu(where, fromKeyboard);
}
