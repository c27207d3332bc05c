// The preview that can stand in for a record view's list. It shows the first selected record.
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "base/error/error.h"

void CRecordView::ShowPreview(bool show) {
  if (!show && !preview_) return;
  const bool hadKeys = HasKeyboard();
  // The list stays where it is, since it goes on keeping the selection, and the preview covers it.
  if (!preview_) preview_ = new COrvidPreviewView(this, this, {list_->GetLocation(), list_->GetSize()}, *this);
  if (preview_->GetViewSetName() != viewSetName_) preview_->SwitchViewSet(viewSetName_);
  if (show) {
    preview_->Show();
    PreviewSelection(true);
  } else {
    preview_->LoadPreview(std::nullopt);
    preview_->Hide();
  }
  if (hadKeys) FocusRecords();
}

void CRecordView::PreviewSelection(bool replaced) {
  if (!preview_ || viewKind_ != tPreferredView::kPreview) return;
  const auto selected = data_->GetSelectedRecords(1);
  if (selected.empty() && preview_->IsLoadPending()) return;
  const auto& shown = preview_->GetRecord();
  if (selected.empty() && shown) {
    if (data_->IndexOf(*shown)) return;
    const ErrorSilencer mayBeDeleted;
    if (!replaced || !data_->GetAssetTag(*shown)) return preview_->GoToSuccessor();
  }
  const auto first = data_->CountRecords() > 0 ? data_->GetRecordAt(0) : std::nullopt;
  const auto record = selected.empty() ? first : selected.front();
  if (record == preview_->GetRecord()) return;
  if (record) return preview_->SetPendingRecord(*record);
  preview_->LoadPreview(std::nullopt);
}
