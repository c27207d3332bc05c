// The selection, the mouse and the commands of a preview picture.
#include <algorithm>
#include <cmath>

#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_pixmap_view.h"
#include "apps/folionix/preview/preview_print_view.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/print/print_commands.h"
#include "apps/folionix/shell/java_host.h"
#include "base/pixels/windows_bitmap.h"
#include "base/system/desktop.h"
#include "framework/menus/menu_enabler.h"
#include "framework/mouse/cursor.h"
#include "framework/mouse/mouse_tracker.h"
#include "framework/windows/window.h"
#include "platform/gui/image_scaling.h"
#include "platform/gui/port.h"
#include "platform/gui/transfer.h"

namespace {

constexpr int32_t kSmallestSelection = 5;
constexpr int32_t kStripePeriod = 8;
constexpr std::chrono::milliseconds kMarqueeStep{80};
constexpr char kHelpTopic[] = "w_preview";

// Gives nothing for a command that is not one of the three preview sizes. Do and UpdateMenuStatus
// rely on this to tell size commands from the rest.
std::optional<tImageViewSize> sizeOf(int32_t command) {
  if (command == kCmd_LargePreview) return tImageViewSize::kLarge;
  if (command == kCmd_MediumPreview) return tImageViewSize::kMedium;
  if (command == kCmd_SmallPreview) return tImageViewSize::kSmall;
  return std::nullopt;
}

// Makes a tile of 8 by 8 pixels in which a pixel is black when (x + y + offset) % 8 is below 4. At
// offset 0 the first row is black at x 0 to 3, the second at 0 to 2 and at 7, which gives diagonal
// stripes. The sum wraps at the tile's own size, so neighbouring tiles join without a seam. A
// larger offset moves the stripes up and to the left.
gui::Brush stripes(int32_t offset) {
  auto pattern = std::make_shared<gui::Image>(gui::Size{kStripePeriod, kStripePeriod}, gui::kWhite);
  for (int32_t y = 0; y < kStripePeriod; ++y) {
    for (int32_t x = 0; x < kStripePeriod; ++x) {
      if ((x + y + offset) % kStripePeriod < kStripePeriod / 2) pattern->setPixel({x, y}, gui::kBlack);
    }
  }
  return {.pattern = std::move(pattern)};
}

}  // namespace

// ---- The selection

void CPreviewPixmapView::SetSelection(const gui::Rect& selection) {
  // The exchange stores the new selection and compares the old one with it. While the mouse is
  // dragged this runs again and again, and an unchanged rectangle neither restarts the timer nor
  // redraws.
  if (std::exchange(selection_, selection) == selection) return;
  selection.isEmpty() ? marqueeTimer_.stop() : marqueeTimer_.start(kMarqueeStep);
  Redraw();
}

void CPreviewPixmapView::DrawMarquee(gui::Port& port) const {
  if (selection_.isEmpty()) return;
  const gui::Point origin = GetImageOrigin();
  // The selection is kept relative to the scaled picture, so the picture's place in the view is
  // added here. With the origin at (10, 20), a selection that begins at (5, 5) is framed from (15,
  // 25).
  const gui::Rect frame = gui::Rect::at({origin.x + selection_.left, origin.y + selection_.top}, selection_.size());
  port.frame(gui::Region(frame), stripes(marqueeOffset_ % kStripePeriod), 1);
}

// Maps scaled pixels back to the picture's own by dividing by the scale. The left and top are
// rounded down and the right and bottom up, so that pixels partly covered by the selection are
// included. At scale 1.5, a selection from 10 to 20 becomes 6 to 14. The rounded-up sides are held
// within the picture.
gui::Image CPreviewPixmapView::Cut(const gui::Rect& part) const {
  const auto down = [this](int32_t scaled) { return static_cast<int32_t>(scaled / scale_); };
  const auto up = [this](int32_t scaled) { return static_cast<int32_t>(std::ceil(scaled / scale_)); };
  const gui::Size own = picture_.size();
  // The whole picture skips the division, so that rounding can't cost it a row or a column at the
  // edge.
  if (part == WholePicture()) return picture_.cut(gui::Rect::at({}, own));
  return picture_.cut(
      {down(part.left), down(part.top), std::min(up(part.right), own.width), std::min(up(part.bottom), own.height)});
}

// Copies the selection, or the whole picture without one, at its size on the screen. At scale 0.5,
// a selection of 100 by 50 is cut as 200 by 100 of the picture's pixels and then resampled to 100
// by 50. When a conversion fails, the clipboard keeps what it had.
void CPreviewPixmapView::CopyToClipboard() const {
  const gui::Rect part = selection_.isEmpty() ? WholePicture() : selection_;
  OwnedPixelMap map;
  Handle dib = nullptr;
  if (!opmConvertFromWindowsBitmap(gui::resampled(Cut(part), part.size()), map) || !opmConvertToWindowsDIB(map, dib)) {
    return;
  }
  const OwnedHandle owner(dib);
  const auto bytes = handleBytes(dib);
  const gui::FormattedData picture{gui::kFormatDib, {bytes.begin(), bytes.end()}};
  gui::setClipboard({&picture, 1});
}

bool CPreviewPixmapView::PrintOrPreview(bool preview, bool selectionOnly, const tPrintViewSet* set) {
  // Both images are cut in the picture's own pixels, so the zoom doesn't coarsen the print. A null
  // selection image tells the print view that there is nothing to choose between.
  CPreviewPrintView::Content content{Cut(WholePicture()), selection_.isEmpty() ? gui::Image() : Cut(selection_),
                                     messageText_};
  return CPrintView::PrintOrPreview(preview, std::make_unique<CPreviewPrintView>(name_, content, selectionOnly),
                                    GetContainingWindow(), set);
}

// ---- The mouse

void CPreviewPixmapView::SetTargetSelf() {
  // In full screen another pane shows the picture, so this view leaves the focus alone.
  if (!stage_ && IsVisible()) GetPlatformWindow()->setFocus();
}

void CPreviewPixmapView::HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t keyState) {
  if (!HasPicture()) return;
  // Tracking lasts until the mouse button is released, and the window may be destroyed meanwhile.
  // No member may be touched after tracking before this pointer has been checked.
  const auto alive = GetPlatformWindow()->weak();
  busy_ = true;
  (keyState & gui::kAlt) && NeedsScrolling() ? TrackPanning(point) : TrackSelection(point);
  if (alive.expired()) return;
  busy_ = false;
  // Treats the drag as a plain click when both sides are too short: 4 by 4 is dropped, but a strip
  // of 3 by 40 stays.
  if (selection_.width() < kSmallestSelection && selection_.height() < kSmallestSelection) SetSelection({});
  UpdateMenus();
}

void CPreviewPixmapView::TrackSelection(ZT_Point& start) {
  // Points outside the picture are moved to its edge, so a drag beyond it selects up to the edge.
  // The upper limit is the full width or height, not one less, because the right and bottom of a
  // selection are exclusive.
  const auto inPicture = [this](const ZT_Point& point) {
    const gui::Point origin = GetImageOrigin();
    return gui::Point{std::clamp(point.h() - origin.x, 0, GetScaledWidth()),
                      std::clamp(point.v() - origin.y, 0, GetScaledHeight())};
  };
  const gui::Point anchor = inPicture(start);
  SetSelection({});
  ZT_MouseTracker(this, [&](ZT_Pane*, ZT_Point& where, void*) {
    const gui::Point corner = inPicture(where);
    // The mouse may be to the left of the anchor or above it, so the sides are put in order first.
    SetSelection(gui::ordered({anchor.x, anchor.y, corner.x, corner.y}));
  }).TrackMouse(start);
}

void CPreviewPixmapView::TrackPanning(ZT_Point& start) {
  const ZT_Cursor hand(gui::Cursor::kHand, true);
  ZT_Point last = start;
  ZT_MouseTracker(this, [&](ZT_Pane*, ZT_Point& where, void*) {
    // The step is the old place minus the new one. Dragging from 100 to 110 scrolls by -10, so the
    // picture follows the hand.
    const ZT_Point step = std::exchange(last, where) - where;
    ScrollViewByLong(step.h(), step.v(), true);
  }).TrackMouse(start);
}

gui::Result CPreviewPixmapView::HandleWinProcMessage(const gui::Message& message) {
  // The preview view gets the wheel first; the message goes on to the base class when it declines.
  if (message.code == gui::MessageCode::kMouseWheel && previewView_.OnWheel(message.value)) return 0;
  return ZT_View::HandleWinProcMessage(message);
}

bool CPreviewPixmapView::DoContextMenu(const ZT_Point& point, bool fromKeyboard) {
  AttachContextMenu(previewView_.MakeContextMenu().get());
  return ZT_View::DoContextMenu(point, fromKeyboard);
}

// ---- Commands

std::optional<bool> CPreviewPixmapView::CanDo(int32_t command) const {
  // Stands last in the conditions below, so the printer is asked about only when there is
  // something to print.
  const auto canPrint = [this] { return !stage_ && CPrintView::GetPrinter().IsPrinterAvailable(); };
  switch (command) {
    case kCmd_PreviewHelp:
      return true;
    case kCmd_Copy:
    case kCmd_SelectAll:
    case kCmd_FitPicture:
    case kCmd_FitWidth:
    case kCmd_FitHeight:
    case kCmd_ZoomIn:
    case kCmd_ZoomOut:
    case kCmd_ActualSize:
    case kCmd_RotateLeft:
    case kCmd_RotateRight:
    case kCmd_Rotate180:
      return HasPicture();
    case kCmd_DeselectAll:
      return !selection_.isEmpty();
    case kCmd_LargePreview:
    case kCmd_MediumPreview:
    case kCmd_SmallPreview:
      return HasPicture() && !previewView_.IsInPreviewWindow();
    case kCmd_PreviewFirstPage:
    case kCmd_PreviewPreviousPage:
      return GetPage() > 0;
    case kCmd_PreviewNextPage:
    case kCmd_PreviewLastPage:
      // Pages count from 0: of three pages the last is 2, where this turns false. It is also false
      // when there are no pages.
      return GetPage() < GetPageCount() - 1;
    case kCmd_Print:
    case kCmd_PrintPreview:
      return (HasPicture() || !messageText_.isEmpty()) && canPrint();
    case kCmd_PrintSelection:
    case kCmd_PreviewSelection:
      return !selection_.isEmpty() && canPrint();
    default:
      return std::nullopt;
  }
}

// Checks nothing itself: DoMenuCommand calls it only after CanDo has said yes. The page commands
// depend on that, as they go one page on or back without looking at the limits.
void CPreviewPixmapView::Do(int32_t command) {
  if (const auto size = sizeOf(command)) return SetSizeMode(*size);
  switch (command) {
    case kCmd_PreviewHelp:
      CApplicationMgr().ShowHelp(kHelpTopic);
      return;
    case kCmd_Copy:
      return CopyToClipboard();
    case kCmd_SelectAll:
      return SetSelection(WholePicture());
    case kCmd_DeselectAll:
      return SetSelection({});
    case kCmd_FitPicture:
    case kCmd_FitWidth:
    case kCmd_FitHeight:
      return FitCommand(command);
    case kCmd_ZoomIn:
      return ZoomIn();
    case kCmd_ZoomOut:
      return ZoomOut();
    case kCmd_ActualSize:
      return ShowActualSize();
    case kCmd_RotateRight:
      return Rotate(1);
    case kCmd_Rotate180:
      return Rotate(2);
    // Turns are counted in quarters to the right, so one to the left is three to the right.
    case kCmd_RotateLeft:
      return Rotate(3);
    case kCmd_PreviewFirstPage:
      return SetPage(0);
    case kCmd_PreviewPreviousPage:
      return SetPage(GetPage() - 1);
    case kCmd_PreviewNextPage:
      return SetPage(GetPage() + 1);
    case kCmd_PreviewLastPage:
      return SetPage(GetPageCount() - 1);
    default:
      // The four print commands end up here, since CanDo lets no other command through to this
      // point.
      PrintOrPreview(previewsPrint(command), printsSelection(command));
  }
}

int16_t CPreviewPixmapView::DoMenuCommand(int32_t command) {
  const auto possible = CanDo(command);
  if (!possible) return ZT_M_Commander::DoMenuCommand(command);
  // A command that can't be done now still counts as handled, so it isn't passed on to the next
  // commander. Java may take over a possible command before the view does it.
  if (*possible && !DispatchCommandToJava(command)) Do(command);
  return kCommandHandled;
}

void CPreviewPixmapView::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  const auto possible = CanDo(command);
  if (!possible) return ZT_M_Commander::UpdateMenuStatus(command, enabler);
  *possible ? enabler->EnableMenuCommand(command) : enabler->DisableMenuCommand(command);
  // sizeOf never gives kNone, so no size is marked while the user has chosen none.
  if (const auto size = sizeOf(command)) enabler->SetItemMark(command, 0, size == sizeMode_);
}
