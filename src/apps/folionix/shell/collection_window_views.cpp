// The panels that the user switches on and off beside the records.
#include <algorithm>

#include "apps/folionix/records/record_view.h"
#include "apps/folionix/records/related_records_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/generic_sub_view.h"
#include "apps/folionix/shell/panel_row.h"

CUI_SplitView* CCollectionWindow::GetSplitView() const { return splitView_; }

// Removes a panel, whether it stands in the row itself or in a column of small views, and deletes
// it. The caller must not use the pointer afterwards.
void CCollectionWindow::RemovePanel(CUI_BaseView* panel) {
  // Takes the keyboard away from the panel before it is deleted.
  recordView_->FocusRecords();
  // The others keep their widths.
  for (CUI_BaseView* other : splitView_->GetListOfSubViews()) other->setFixSize(other != recordView_);
  // A split view has to take the panel out of its own list; a panel without one is simply deleted.
  if (auto* holder = dynamic_cast<CUI_SplitView*>(panel->GetSuperview())) {
    holder->RemoveSubView(panel, true);
  } else {
    delete panel;
  }
  // The widths were fixed only for the removal. Left so, they could not follow a change of the
  // window's size.
  for (CUI_BaseView* other : splitView_->GetListOfSubViews()) other->setFixSize(false);
  splitView_->FitRecordView();
  OnPanelsChanged();
}

// ---- Small views

CUI_BaseView* CCollectionWindow::FindMiniView(const GUID& id) const {
  CUI_BaseView* panel = nullptr;
  // There may be no split view yet, in which case no panel is shown.
  if (splitView_) splitView_->FindSubViewByID(id, &panel);
  return panel;
}

void CCollectionWindow::ToggleMiniView(const GUID& id, const MiniViewMaker& make) {
  if (CUI_BaseView* shown = FindMiniView(id)) {
    auto* subView = dynamic_cast<CGenericSubView*>(shown);
    // A panel of the generic kind may refuse to close, and then stays. Others are removed without
    // being asked.
    if (!subView || subView->MayClose()) RemovePanel(shown);
    return;
  }
  CUI_SplitView& column = splitView_->AssureColumn();
  // As high as the others are on average, which gives it an equal share.
  const int32_t others = std::max<int32_t>(static_cast<int32_t>(column.GetListOfSubViews().size()), 1);
  CUI_BaseView* panel = make(&column, {column.Width(), column.Height() / others});
  column.AddSubView(panel, true);
  splitView_->FitRecordView();
  // The panel is in the column before it is initialized, so a failure takes the same way out as
  // hiding it.
  if (!panel->initialize()) return RemovePanel(panel);
  panel->DoRefresh();
  OnPanelsChanged();
}

// ---- Related records

CRelatedRecordsView* CCollectionWindow::FindRelatedRecordsView() const {
  if (!splitView_) return nullptr;
  for (CUI_BaseView* panel : splitView_->GetListOfSubViews()) {
    if (auto* related = dynamic_cast<CRelatedRecordsView*>(panel)) return related;
  }
  return nullptr;
}

// The view that last had the keyboard stays current while the keyboard is elsewhere, such as in
// the category tree. The record view takes over when it gets the keyboard, or when the related
// view is gone or has no data.
CRecordView* CCollectionWindow::GetCurrentRecordView() const {
  CRelatedRecordsView* related = FindRelatedRecordsView();
  if (!related || !related->GetCollectionData() || recordView_->HasKeyboard()) {
    relatedRecordsAreCurrent_ = false;
  } else if (related->HasKeyboard()) {
    relatedRecordsAreCurrent_ = true;
  }
  return relatedRecordsAreCurrent_ ? related : recordView_;
}

std::vector<tRecordRec> CCollectionWindow::GetSelectedRecords(size_t limit) const {
  const CCollectionData& current = *GetCurrentRecordView()->GetCollectionData();
  return WithOwnIDs(current, current.GetSelectedRecords(limit));
}

// Translates by position: if the shown view numbers its catalogs 1, 2 and the record view 4, 7, a
// record of catalog 2 becomes one of catalog 7.
std::vector<tRecordRec> CCollectionWindow::WithOwnIDs(const CCollectionData& shown,
                                                      std::vector<tRecordRec> records) const {
  // All views have the same catalogs in the same order, but each numbers them in its own way.
  const std::vector<int32_t> from = shown.GetCatalogIDs();
  const std::vector<int32_t> to = recordView_->GetCollectionData()->GetCatalogIDs();
  if (from == to) return records;
  // Positions mean nothing while one view has a catalog more than the other, so no record is
  // returned rather than a wrong one.
  if (from.size() != to.size()) return {};
  for (tRecordRec& record : records) record.catalogID = to.at(std::ranges::find(from, record.catalogID) - from.begin());
  return records;
}

CRelatedRecordsView* CCollectionWindow::AddRelatedRecordsView(IPack* layout) {
  auto* related = new CRelatedRecordsView(splitView_, this, *recordView_, layout);
  // Without a saved layout it gets a third of the record view, 300 of 900, but not less than its
  // minimum.
  if (!layout) related->SetSize({std::max<int32_t>(recordView_->Width() / 3, related->GetMinSize().Width()), Height()});
  related->AddListener(this);
  splitView_->InsertSubView(related, splitView_->getIndex(recordView_) + 1, false);
  return related;
}

void CCollectionWindow::ToggleRelatedRecords() {
  if (CUI_BaseView* shown = FindRelatedRecordsView()) return RemovePanel(shown);
  ShowRelatedRecords(nullptr);
}

void CCollectionWindow::ShowRelatedRecords(IPack* layout) {
  CRelatedRecordsView* related = AddRelatedRecordsView(layout);
  splitView_->FitRecordView();
  if (!related->initialize()) return RemovePanel(related);
  recordView_->FocusRecords();
  OnPanelsChanged();
}

/// Their collection is a copy of the window's, which neither gains a catalog with it nor lets go of one.
void CCollectionWindow::RenewRelatedRecords() {
  CRelatedRecordsView* related = FindRelatedRecordsView();
  if (!related) return;
  CInterfacePtr<IPack> layout;
  // The layout has to be read before the panel is removed, as that deletes the view. The new one
  // takes it over.
  related->GetLayout(layout.out());
  RemovePanel(related);
  ShowRelatedRecords(layout);
}
