// Where the desktop puts new windows, and how it stacks and tiles the regular ones.
#include <algorithm>

#include "framework/menus/menu_bar.h"
#include "framework/windows/desktop.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/gui/screen.h"

namespace {

constexpr int16_t kBorder = 2;
constexpr int16_t kGap = 4;
constexpr ZT_Size kStackedSize{800, 450};
// Left free beside a column and below a row of tiles, for the scroll bars and the status bar.
constexpr int16_t kColumnAllowance = 26;
constexpr int16_t kRowAllowance = 49;

bool canBePlaced(const ZT_Window* window) { return window && window->GetWindowState() == gui::WindowState::kNormal; }

int16_t menuBarHeight() { return ZT_MenuBar::Instance()->Height(); }

/// The area that the window moves in, in the coordinates of its location.
ZT_Rect areaOf(const ZT_Window& window) {
  const bool inFrame = window.GetShell() && window.GetShell()->isMdiChild() && ZT_MDIMainWindow::GetMDIClientWindow();
  if (!inFrame) return ZT_Rect(gui::workArea());
  return {ZT_ZERO_POINT, ZT_Size(ZT_MDIMainWindow::GetMDIClientWindow()->size())};
}

/// The windows to arrange, each brought back to its normal state.
ZT_Desktop::WindowList restoreAll(ZT_Desktop::WindowList windows) {
  std::erase_if(windows, [](const ZT_Window* window) { return window->IsCloseInProgress(); });
  for (ZT_Window* window : windows) window->SetWindowState(gui::WindowState::kNormal);
  return windows;
}

/// Puts the window there, or as far to the left as it needs to end before `limit`. Answers where its frame ends.
ZT_Point placeTile(ZT_Window& window, const ZT_Point& corner, int32_t limit) {
  const gui::Size frame = window.GetShell()->frame().size();
  const int32_t left = std::max<int32_t>(std::min<int32_t>(corner.h(), limit - frame.width), 0);
  window.DoMoveTo({left, corner.v()});
  return {left + frame.width, corner.v() + frame.height};
}

}  // namespace

int16_t ZT_Desktop::Width() const { return ZT_Rect(gui::workArea()).Width(); }

int16_t ZT_Desktop::Height() const { return ZT_Rect(gui::workArea()).Height(); }

ZT_Point ZT_Desktop::GetStackOffset() const {
  const int32_t step = kBorder + gui::titleBarHeight() + 1;
  return {step, step};
}

void ZT_Desktop::PosWindow(ZT_Window* window, ZT_E_WINDOW_POSITIONING positioning) {
  if (positioning == kPositioning_Stagger) PosWindow_Stagger(window);
  if (positioning == kPositioning_Dialog) PosWindow_Dialog(window);
  if (positioning == kPositioning_Center) PosWindow_Center(window);
}

void ZT_Desktop::PosWindow_Stagger(ZT_Window* window) {
  if (!canBePlaced(window)) return;
  if (regularList_.size() == 1 || staggerPoint_ == ZT_ZERO_POINT) staggerPoint_.Set(0, menuBarHeight());
  staggerPoint_ += GetStackOffset();
  window->DoMoveTo(staggerPoint_);
}

void ZT_Desktop::PosWindow_Center(ZT_Window* window) {
  if (!canBePlaced(window)) return;
  const ZT_Rect area = areaOf(*window);
  const int32_t freeHeight = area.Height() - window->Height() - menuBarHeight() - window->TitleBarHeight();
  window->DoMoveTo(area.GetLeftTop() +
                   ZT_Point((area.Width() - window->Width()) / 2, freeHeight / 2 + menuBarHeight()));
}

void ZT_Desktop::PosWindow_Dialog(ZT_Window* window) {
  if (!canBePlaced(window)) return;
  const ZT_MDIMainWindow* frame = ZT_MDIMainWindow::Instance();
  const bool overFrame = frame && window->GetShell() && !window->GetShell()->isMdiChild();
  const ZT_Rect limits = overFrame ? ZT_Rect(frame->GetShell()->workAreaOfScreen()) : areaOf(*window);
  const ZT_Rect area = overFrame ? frame->GetFrameRect() : limits;
  const int32_t freeHeight = area.Height() - window->Height() - menuBarHeight() - window->TitleBarHeight();
  const int32_t h = area.left() + (area.Width() - window->Width()) / 2;
  const int32_t v = area.top() + freeHeight / 3 + menuBarHeight();
  // A frame that has not been shown has no title bar yet.
  const int32_t bottom = limits.bottom() - (window->TitleBarHeight() > 0 ? 0 : gui::titleBarHeight());
  window->DoMoveTo({std::max<int32_t>(std::min(h, limits.right() - window->Width()), limits.left()),
                    std::max<int32_t>(std::min(v, bottom - window->Height()), limits.top())});
}

void ZT_Desktop::PosWindow_Fill(ZT_Window* window, const ZT_Point& inset) {
  if (!canBePlaced(window)) return;
  const ZT_Rect area = areaOf(*window);
  const int32_t top = window->TitleBarHeight() + menuBarHeight();
  window->SetSize({area.Width() - 2 * inset.h(), area.Height() - inset.v() - top}, true);
  window->DoMoveTo(area.GetLeftTop() + ZT_Point(inset.h(), top));
}

void ZT_Desktop::DoStackWindows() {
  const ZT_Window* front = GetTopRegularWindow();
  if (!front) return;
  const WindowList windows = restoreAll(regularList_);
  staggerPoint_.Set(kGap, front->TitleBarHeight() + menuBarHeight() + kGap);
  ZT_Window* previous = nullptr;
  for (ZT_Window* window : windows) {
    window->SetSize(kStackedSize, true);
    window->DoMoveTo(staggerPoint_);
    staggerPoint_ += GetStackOffset();
    if (previous) previous->Deactivate();
    window->BringToTop();
    previous = window;
  }
  if (previous && previous->IsVisible()) previous->Activate();
}

ZT_Size ZT_Desktop::GetTiledWindowSize(const ZT_Rect& area, const ZT_Point& grid) const {
  return {area.Width() / grid.h(), (area.Height() - kGap * grid.v() - menuBarHeight()) / grid.v()};
}

void ZT_Desktop::DoTileWindowsHorizontally() {
  ZT_Window* front = GetTopRegularWindow();
  if (!front || front->IsCloseInProgress()) return;
  const WindowList windows = restoreAll(regularList_);
  const ZT_Rect room = areaOf(*front);
  const ZT_Rect area(kGap, front->TitleBarHeight() + menuBarHeight() + kGap, room.Width(), room.Height());
  const ZT_Size tile = GetTiledWindowSize(area, {1, std::ssize(windows)});
  ZT_Point corner = room.GetLeftTop() + ZT_Point(0, menuBarHeight());
  for (ZT_Window* window : windows) {
    const int32_t borders = 2 * window->FrameWidth();
    window->SetSize(tile - ZT_Size(borders + kColumnAllowance, borders + kGap + window->TitleBarHeight()), true);
    window->DoMoveTo(corner);
    corner.Offset(0, window->Height());
  }
  front->Select();
}

void ZT_Desktop::DoTileWindowsVertically() {
  ZT_Window* front = GetTopRegularWindow();
  if (!front || front->IsCloseInProgress()) return;
  const WindowList windows = restoreAll(regularList_);
  const ZT_Rect room = areaOf(*front);
  const ZT_Rect area(kGap, front->TitleBarHeight() + menuBarHeight() + kGap, room.Width(),
                     room.Height() + menuBarHeight());
  const ZT_Size tile = GetTiledWindowSize(area, {std::ssize(windows), 1});
  ZT_Point corner = room.GetLeftTop() + ZT_Point(0, menuBarHeight());
  for (ZT_Window* window : windows) {
    const int32_t borders = 2 * window->FrameWidth();
    window->SetSize(tile - ZT_Size(borders + kGap, borders + window->TitleBarHeight() + kRowAllowance), true);
    corner.SetH(placeTile(*window, corner, room.right()).h());
  }
  front->Select();
}
