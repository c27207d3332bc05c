// The information view that can stand in for a record view's list. It shows the selected records, or else the first.
// Main thread only.
#pragma once

#include "framework/panes/view.h"
#include "platform/gui/event_loop.h"

class CCollectionWindow;
class CInfoView;
class CRecordView;

class CInfoPane final : public ZT_View {
 public:
  CInfoPane(CRecordView& records, CCollectionWindow& window, const ZT_S_PaneInfo& info);
  ~CInfoPane() override { DeleteSubPanes(); }

  CInfoView& GetInfoView() const { return *view_; }
  /// A pane that is switched off shows no records.
  void SetSwitchedOn(bool on);
  /// Catches up from the event loop, since it may have to ask about unsaved edits.
  void FollowSelection();

 private:
  void OnSubPaneRemoved(ZT_Pane* pane) override;
  void Follow();
  void ShowSelection();

  CInfoView* view_;
  bool on_ = false;
  gui::Timer follower_{[this] { Follow(); }};
};
