#include "apps/folionix/info/info_pane.h"

#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/record_view.h"
#include "platform/gui/input.h"

namespace {

constexpr int32_t kLabelWidth = 150;
constexpr std::chrono::milliseconds kFollowDelay{20};

}  // namespace

CInfoPane::CInfoPane(CRecordView& records, CCollectionWindow& window, const ZT_S_PaneInfo& info)
    : ZT_View(&records, info),
      view_(new CInfoView(this, &records, {ZT_ZERO_POINT, GetSize()}, window, LayoutKind::kRecords,
                          records.GetCurrentViewSetName(), kLabelWidth)) {
  // Where none is selected, another record may have become the first one, but the user clicks into what he sees.
  view_->GetContents().FollowBeforeInput([this] {
    if (follower_.isRunning() || view_->GetShownItems().empty()) ShowSelection();
  });
}

void CInfoPane::OnSubPaneRemoved(ZT_Pane*) {
  on_ = false;
  follower_.stop();
}

void CInfoPane::SetSwitchedOn(bool on) {
  on_ = on;
  info::setShown(*this, on);
  if (on) return Follow();
  follower_.stop();
  view_->GetContents().ShowItems({});
}

void CInfoPane::FollowSelection() {
  if (on_) follower_.startOnce(kFollowDelay);
}

void CInfoPane::Follow() {
  // A press may be the start of a drag to this view.
  if (view_->GetContents().HoldsItems() || CInfoContents::WaitsForRun() || view_->GetContents().IsBeingTyped() ||
      (gui::currentKeyState() & gui::kLeftButton)) {
    return FollowSelection();
  }
  ShowSelection();
}

void CInfoPane::ShowSelection() { view_->SyncToSelection(true, CInfoView::WithoutSelection::kFirstItem); }
