#include "ui/images/image_well.h"

#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/canvas_scope.h"
#include "platform/gui/accessibility.h"
#include "ui/helpers/drawing.h"

namespace {

constexpr int16_t kFrameMargin = 2;
/// A well with a picture is this much larger, to the right and below.
constexpr int16_t kPictureMargin = 2;

}  // namespace

CUI_ImageWell::CUI_ImageWell(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& imageName, bool framed,
                             const osFileSpec* module)
    : ZT_Pane(superview, info), framed_(framed) {
  CreatePaneChildWindow();
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kPicture);
  alive_ = GetPlatformWindow()->weak();
  showsPixmap_ =
      module && !imageName.isEmpty() && image_.initialize(imageName, module) && image_.getIPixmap(pixmap_.out());
}

CInterfacePtr<IPixmap> CUI_ImageWell::GetPixmap() const {
  const std::scoped_lock guard(lock_);
  return pixmap_;
}

void CUI_ImageWell::SetPixmap(IPixmap* pixmap, bool force) {
  {
    const std::scoped_lock guard(lock_);
    if (!force && pixmap_.get() == pixmap) return;
    pixmap_ = pixmap;
  }
  if (isMainThread()) return ShowPixmap();
  postToMainThread([this, alive = alive_] {
    if (!alive.expired()) ShowPixmap();
  });
}

void CUI_ImageWell::ShowPixmap() {
  const CInterfacePtr<IPixmap> pixmap = GetPixmap();
  const bool shows = pixmap.get() != nullptr;
  if (std::exchange(showsPixmap_, shows) != shows) {
    const ZT_Size margin(kPictureMargin, kPictureMargin);
    ResizeBy(shows ? margin : -margin);
  }
  image_.setIPixmap(pixmap);
  DoRefresh();
}

ZT_Rect CUI_ImageWell::GetImageContentBounds() const {
  ZT_Rect bounds = GetContentBounds();
  if (framed_) bounds.Inset(kFrameMargin, kFrameMargin);
  bounds.Inset(ZT_Rect(0, 0, kPictureMargin, kPictureMargin));
  return bounds;
}

void CUI_ImageWell::DrawFocus(const ZT_Rect& rect) {
  if (!IsCurrentTarget()) return;
  const ZT_CanvasPrep drawing(this);
  drawing.GetPlatformPort()->drawFocusRect(rect);
}

void CUI_ImageWell::OnDrawSelf(ZT_Region&) {
  ZT_Rect shown = GetImageContentBounds();
  if (showsPixmap_) {
    const ZT_Size natural = image_.getSize();
    const bool fits = natural.Width() <= shown.Width() && natural.Height() <= shown.Height();
    shown = {shown.GetLeftTop(), fits ? natural : ZT_Size(scaledToFit(natural, shown.GetSize()))};
    image_.Draw(GetCanvas(), shown);
  }
  DrawFocus(shown);
  if (!framed_) return;
  shown.Expand(1, 1);
  GetCanvas()->SetBackgroundColor(GetEffectiveBackgroundColor());
  Draw3DFrameEx(GetCanvas(), shown, false, 1, 0);
}
