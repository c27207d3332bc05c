#include "apps/folionix/preview/preview_pixmap_scroll_view.h"

#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_pixmap_view.h"
#include "apps/folionix/preview/preview_view.h"
#include "framework/events/event.h"

CPreviewPixmapScrollView::CPreviewPixmapScrollView(COrvidPreviewView& previewView, const ZT_S_PaneInfo& info)
    : ZT_Scroller(&previewView, info, 0, 0, 0, 0, true, true, false, true, false),
      ZT_M_Commander(&previewView),
      previewView_(previewView) {
  pixmapView_ = new CPreviewPixmapView(this, this, {ZT_ZERO_POINT, info.size}, previewView);
  SetScrollingView(pixmapView_);
}

bool CPreviewPixmapScrollView::NeedsBars() const {
  const ZT_View* view = GetScrollingView();
  return view && (view->GetImageWidthLarge() > Width() || view->GetImageHeightLarge() > Height());
}

void CPreviewPixmapScrollView::SubImageChanged(ZT_View* view) {
  const ZT_Size room(ContentWidth(), ContentHeight());
  if (view && view == GetScrollingView() && view->GetSize() != room) view->SetSize(room);
  ZT_Scroller::SubImageChanged(view);
}

void CPreviewPixmapScrollView::OnSetSize(const ZT_Size& size) {
  ZT_Scroller::OnSetSize(size);
  if (GetScrollingView()) pixmapView_->OnRoomChanged();
}

void CPreviewPixmapScrollView::SetTargetSelf() { SwitchTarget(pixmapView_); }

bool CPreviewPixmapScrollView::ScrollBy(int32_t across, int32_t down) {
  constexpr int32_t kStep = CPreviewPixmapView::kScrollStep;
  if (previewView_.IsFullScreen()) return pixmapView_->PanFullScreen(-across * kStep, -down * kStep);
  pixmapView_->ScrollViewByLong(across * kStep, down * kStep, true);
  return across != 0 ? pixmapView_->GetImageWidthLarge() > pixmapView_->Width()
                     : pixmapView_->GetImageHeightLarge() > pixmapView_->Height();
}

bool CPreviewPixmapScrollView::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == u'0' && event.IsCtrlKeyDown()) {
    pixmapView_->DoMenuCommand(event.IsOptionKeyDown() ? kCmd_ActualSize : kCmd_FitPicture);
    return true;
  }
  if (event.IsCharacter()) return ZT_M_Commander::OnKeyDown(key, event);
  if (key == gui::kKeyUp || key == gui::kKeyDown) {
    ScrollBy(0, key == gui::kKeyUp ? -1 : 1);
    return true;
  }
  if (key != gui::kKeyLeft && key != gui::kKeyRight) return ZT_M_Commander::OnKeyDown(key, event);
  const bool steps = event.IsCtrlKeyDown() && event.IsOptionKeyDown();
  if (steps || !ScrollBy(key == gui::kKeyLeft ? -1 : 1, 0)) {
    previewView_.GoToRecord(key == gui::kKeyLeft ? kCmd_PreviewPreviousRecord : kCmd_PreviewNextRecord);
  }
  return true;
}
