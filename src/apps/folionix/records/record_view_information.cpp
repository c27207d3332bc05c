// The information view that can stand in for a record view's list.
#include "apps/folionix/info/info_pane.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"

void CRecordView::ShowInformation(bool show) {
  if (!show && !information_) return;
  const bool hadKeys = HasKeyboard();
  // It covers the list, as the preview does.
  if (!information_) {
    information_ = new CInfoPane(*this, *CCollectionWindow::Containing(this), {list_->GetLocation(), list_->GetSize()});
  }
  information_->GetInfoView().SwitchViewSet(viewSetName_);
  information_->SetSwitchedOn(show);
  if (hadKeys) FocusRecords();
}

bool CRecordView::CanShowInformation() { return IsMainView() && CCollectionWindow::Containing(this); }

bool CRecordView::MayLeaveInformation() {
  return !information_ || information_->GetInfoView().GetContents().ConfirmSaveChanges();
}

void CRecordView::FocusInformation() { SwitchTarget(&information_->GetInfoView()); }
