// The panels that the user switches on and off beside the records.
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/records/related_records_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/generic_sub_view.h"
#include "apps/folionix/shell/panel_row.h"

CUI_SplitView* CCollectionWindow::GetSplitView() const { return splitView_; }

void CCollectionWindow::RemovePanel(CUI_BaseView* panel) {
  recordView_->FocusRecords();
  // The others keep their widths.
  for (CUI_BaseView* other : splitView_->GetListOfSubViews()) other->setFixSize(other != recordView_);
  if (auto* holder = dynamic_cast<CUI_SplitView*>(panel->GetSuperview())) {
    holder->RemoveSubView(panel, true);
  } else {
    delete panel;
  }
  for (CUI_BaseView* other : splitView_->GetListOfSubViews()) other->setFixSize(false);
  MarkChanged();
}

// ---- Small views

CUI_BaseView* CCollectionWindow::FindMiniView(const GUID& id) const {
  CUI_BaseView* panel = nullptr;
  if (splitView_) splitView_->FindSubViewByID(id, &panel);
  return panel;
}

void CCollectionWindow::ToggleMiniView(const GUID& id, const MiniViewMaker& make) {
  if (CUI_BaseView* shown = FindMiniView(id)) {
    auto* subView = dynamic_cast<CGenericSubView*>(shown);
    if (!subView || subView->MayClose()) RemovePanel(shown);
    return;
  }
  CUI_SplitView& column = splitView_->AssureColumn();
  // As high as the others are on average, which gives it an equal share.
  const int32_t others = std::max<int32_t>(static_cast<int32_t>(column.GetListOfSubViews().size()), 1);
  CUI_BaseView* panel = make(&column, {column.Width(), column.Height() / others});
  column.AddSubView(panel, true);
  splitView_->FitRecordView();
  if (!panel->initialize()) return RemovePanel(panel);
  panel->DoRefresh();
  MarkChanged();
}

// ---- Related records

CUI_BaseView* CCollectionWindow::FindRelatedRecordsView() const {
  for (CUI_BaseView* panel : splitView_->GetListOfSubViews()) {
    if (panel->getClass() == CRelatedRecordsView::kClass) return panel;
  }
  return nullptr;
}

void CCollectionWindow::ToggleRelatedRecords() {
  if (CUI_BaseView* shown = FindRelatedRecordsView()) return RemovePanel(shown);
  auto* related = new CRelatedRecordsView(splitView_, this, *recordView_);
  related->SetSize({recordView_->Width() / 3, recordView_->Height()});
  splitView_->InsertSubView(related, splitView_->getIndex(recordView_) + 1, false);
  splitView_->FitRecordView();
  if (!related->initialize()) return RemovePanel(related);
  recordView_->FocusRecords();
  MarkChanged();
}
