#include "ui/list/list_control.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"

namespace {

constexpr ZT_Size kCorner(4, 4);

class CListControlView final : public CUI_Listview {
 public:
  CListControlView(CUI_ListControl& control, const ZT_S_PaneInfo& info, bool withHeader)
      : CUI_Listview(&control, &control, info, withHeader, nullptr, true), control_(control) {}

  bool CanDrop(IDataObject* data, const ZT_Point& point, uint32_t* effect) override {
    return control_.CanDrop(data, point, effect);
  }
  void Drop(IDataObject* data, const ZT_Point& point) override { control_.Drop(data, point); }

 protected:
  void SetTargetSelf() override {
    CUI_Listview::SetTargetSelf();
    control_.DoRefresh();
  }
  void StopBeingTargetSelf() override {
    CUI_Listview::StopBeingTargetSelf();
    control_.DoRefresh();
  }

 private:
  CUI_ListControl& control_;
};

}  // namespace

CUI_ListControl::CUI_ListControl(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                                 bool withHeader)
    : ZT_View(superview, info), ZT_M_Commander(superCommander) {
  // The list shows whenever the control does.
  const ZT_S_PaneInfo inner(kInset, kInset, Width() - kInset, Height() - kInset, true, info.transparent);
  list_ = new CListControlView(*this, inner, withHeader);
}

void CUI_ListControl::OnSubPaneRemoved(ZT_Pane* pane) {
  if (pane == list_) list_ = nullptr;
}

void CUI_ListControl::SetTargetSelf() { SwitchTarget(list_); }

void CUI_ListControl::AdaptColorToReadOnly(bool wasReadOnly, bool readOnly) {
  if (wasReadOnly == readOnly) return;
  list_->SetBackColor(kListviewMode_Report, readOnly ? gui::SystemColor::kButtonFace : gui::SystemColor::kWindow);
  list_->DoRefresh();
  DoRefresh();
}

void CUI_ListControl::OnDrawSelf(ZT_Region&) {
  if (!list_) return;
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  const gui::PortStateGuard state(port);
  port.state().pen = {IsEnabled() && list_->IsCurrentTarget() ? theme::accent() : theme::line()};
  port.state().brush = {list_->GetBackColor(list_->GetViewMode())};
  port.drawRoundedRectangle(GetVisibleBounds(), kCorner);
}
