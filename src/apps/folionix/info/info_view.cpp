/*
 * Keeps an information view in step with its collection window: it decides which records or
 * categories the contents show and puts that into a title. SyncToSelection compares the window's
 * selection with the shown items and, when edits are pending, has the contents ask before anything
 * is replaced. If the user stays, the shown items are selected again and the outcome is remembered
 * in keptSelection_. Views register in one static list, which ViewsOf and EditedViews filter. The
 * shown items and their edits live in CInfoContents.
 */
#include "apps/folionix/info/info_view.h"

#include <algorithm>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_header.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/resources/module_resources.h"
#include "platform/gui/kept_input.h"
#include "services/preferences/application_preferences.h"
#include "ui/list/list_types.h"

using info::Text;

namespace {

constexpr int32_t kHeaderPadding = 6;

std::vector<CInfoView*>& liveViews() {
  static std::vector<CInfoView*> views;
  return views;
}

CTreeView* treeOf(const CCollectionWindow& window) {
  return window.GetCategoryView() ? window.GetCategoryView()->GetCurrentTree() : nullptr;
}

// Both settings of a pair must be on: with one window for all but synchronizing off, an unforced
// sync changes nothing.
bool followsSelection(const CApplicationPreferences& preferences, bool records) {
  return records ? preferences.getRecordShowAllInOneWindow() && preferences.getRecordSynchronizeToSelection()
                 : preferences.getCategoryShowAllInOneWindow() && preferences.getCategorySynchronizeToSelection();
}

}  // namespace

CInfoView::CInfoView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                     CCollectionWindow& window, LayoutKind kind, const CXString& viewSetName, int32_t labelWidth)
    : ZT_View(superview, info), ZT_M_Commander(superCommander), window_(window), viewSetName_(viewSetName) {
  const int32_t headerHeight = gui::Font().lineHeight() + kHeaderPadding;
  header_ = new CInfoHeader(this, {0, 0, Width(), headerHeight}, labelWidth);
  header_->SetBindings({.left = true, .top = true, .right = true});
  header_->AddListener(this);
  // The contents take the label width that the header reports, not labelWidth itself, so that both
  // start aligned.
  contents_ =
      new CInfoContents(this, this, {0, headerHeight, Width(), Height()}, window, kind, header_->GetLabelWidth());
  contents_->SetBindings(kZT_BindAllEdges);
  contents_->RebuildItems(viewSetName);
  SetBindings(kZT_BindAllEdges);
  liveViews().push_back(this);
}

CInfoView::~CInfoView() {
  // Off the list first, so that a lookup made while the panes are being deleted does not find a
  // view half gone. The panes go here, while the view's fields still exist.
  std::erase(liveViews(), this);
  DeleteSubPanes();
}

std::vector<CInfoView*> CInfoView::ViewsOf(const CCollectionWindow& window) {
  // A copy, so a view that opens or closes while the caller loops does not disturb the loop. A
  // pointer to a view deleted meanwhile must not be used.
  std::vector<CInfoView*> views = liveViews();
  std::erase_if(views, [&](const CInfoView* view) { return &view->window_ != &window; });
  return views;
}

std::vector<CInfoView*> CInfoView::EditedViews() {
  std::vector<CInfoView*> views = liveViews();
  std::erase_if(views, [](const CInfoView* view) { return !view->GetContents().IsModified(); });
  return views;
}

bool CInfoView::IsInOwnWindow() const { return contents_->GetContainingWindow() != &window_; }

CTreeView* CInfoView::Tree() const { return treeOf(window_); }

// ---- What is shown

std::vector<tRecordRec> CInfoView::SelectionOf(const CCollectionWindow& window, LayoutKind kind) {
  if (kind == LayoutKind::kRecords) return window.GetSelectedRecords();
  std::vector<tRecordRec> categories;
  if (CTreeView* tree = treeOf(window)) {
    for (const CategoryKey& key : tree->GetOutline().selection().keys()) {
      // A tRecordRec takes the catalog first and holds the category's ID as its recordID.
      // CategoryKey takes its two IDs the other way round, as in SelectShownItems.
      categories.push_back({key.catalogID, key.categoryID});
    }
  }
  return categories;
}

void CInfoView::ShowRecords(std::vector<tRecordRec> items) {
  if (const auto first = items.empty() ? ItemAt(0) : std::nullopt) items.push_back(*first);
  contents_->ShowItems(std::move(items));
}

void CInfoView::SyncToSelection(bool force, WithoutSelection otherwise) {
  // A window that has lost its catalogs closes in a moment, and then says what is lost.
  if (window_.IsCutOff() || window_.CountCatalogs() == 0) return;
  // Null skips the check below, so a forced sync goes on whatever the user prefers.
  const auto preferences = force ? nullptr : contents_->GetPreferences();
  if (preferences && !followsSelection(*preferences, GetShownItems().areRecords())) return;
  // Read again after a question to the user, as the selection may be another by then.
  const auto wanted = [&] {
    std::vector<tRecordRec> items = SelectionOf(window_, GetShownItems().kind());
    const bool takesFirst = items.empty() && otherwise == WithoutSelection::kFirstItem && CountItems() > 0;
    if (const auto first = takesFirst ? ItemAt(0) : std::nullopt) items.push_back(*first);
    return items;
  };
  std::vector<tRecordRec> selected = wanted();
  // When the connection is cut meanwhile, nothing seems to be selected. The next one brings all this up again.
  if (window_.IsCutOff() || selected == GetShownItems().ids() || contents_->HoldsItems()) return;
  if (contents_->IsModified()) {
    // What could not be selected again is no reason to ask again.
    if (selected == keptSelection_) return;
    const bool mayLeave = contents_->ConfirmSaveChanges();
    if (window_.IsCutOff()) return;
    if (!mayLeave) {
      // What he has typed behind his step was meant for the next items.
      gui::giveUpKeptInput();
      SelectShownItems();
      // This may differ from what is shown. If record 7 is edited but no longer in the list,
      // nothing gets selected; the next sync finds the same empty selection and returns without
      // asking.
      keptSelection_ = wanted();
      return;
    }
    selected = wanted();
    if (window_.IsCutOff()) return;
  }
  // No edits are being kept any more, so a selection that was turned down earlier may raise the
  // question again.
  keptSelection_.reset();
  contents_->ShowItems(std::move(selected));
}

/// Whoever goes on editing sees what, and commands go to the same items.
void CInfoView::SelectShownItems() {
  const std::vector<tRecordRec>& items = GetShownItems().ids();
  if (GetShownItems().areRecords()) {
    CRecordView* records = window_.GetCurrentRecordView();
    if (records && records->GetRecordList()) records->GetRecordList()->SelectRecords(items);
  } else if (CTreeView* tree = Tree()) {
    std::vector<CategoryKey> keys;
    for (const tRecordRec& item : items) keys.push_back({item.recordID, item.catalogID});
    tree->SelectForOthers(keys);
  }
}

bool CInfoView::SwitchViewSet(const CXString& name) {
  // The set already shown needs no rebuilding, and so no question about unsaved edits.
  if (name == viewSetName_) return true;
  if (!contents_->ConfirmSaveChanges()) return false;
  viewSetName_ = name;
  contents_->RebuildItems(name);
  return true;
}

CXString CInfoView::BuildTitle() const {
  const bool records = GetShownItems().areRecords();
  const auto item = GetShownItems().only();
  if (!item) {
    return CXString::formatted(moduleString(records ? Text::kTitleOfRecords : Text::kTitleOfCategories),
                               static_cast<int32_t>(GetShownItems().size()));
  }
  const CXString name = item->name();
  if (name.isEmpty()) return moduleString(records ? Text::kTitleOfUnnamedRecord : Text::kTitleOfUnnamedCategory);
  return CXString::formatted(moduleString(records ? Text::kTitleOfRecord : Text::kTitleOfCategory), name);
}

void CInfoView::ListenForMessage(ZT_Message& message) {
  if (message.GetType() != kMessageType_ColumnResizing && message.GetType() != kMessageType_ColumnResized) return;
  // The header's width is the one that counts. It is copied on both messages, so the rows follow
  // while the column is still being resized.
  contents_->SetLabelWidth(header_->GetLabelWidth());
  header_->FitValueColumn();
  window_.MarkChanged();
}
