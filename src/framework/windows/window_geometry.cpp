// Where a window is and how large.
#include <algorithm>

#include "framework/windows/window.h"

ZT_Rect ZT_Window::GetStructureBounds() const { return shell_ ? ZT_Rect(shell_->frame()) : ZT_ZERO_RECT; }

ZT_Rect ZT_Window::GetGlobalBounds() const { return shell_ ? ZT_Rect(shell_->frameOnScreen()) : ZT_ZERO_RECT; }

// What the content leaves of the width is split over two sides: a width of 208 around a content of
// 200 gives 4.
int16_t ZT_Window::FrameWidth() const {
  return static_cast<int16_t>(shell_ ? (Width() - shell_->contentSize().width) / 2 : 0);
}

// Counts the bottom edge as thick as the sides: a height of 231, a content of 200 and a frame of 4
// leave 23.
int16_t ZT_Window::TitleBarHeight() const {
  return static_cast<int16_t>(shell_ ? Height() - shell_->contentSize().height - 2 * FrameWidth() : 0);
}

void ZT_Window::DoMoveTo(const ZT_Point& location, bool redraw) {
  ClearLastPrepareDrawPane();
  OnMoveTo(location, redraw);
}

void ZT_Window::OnMoveTo(const ZT_Point& location, bool redraw) {
  if (shell_) shell_->move(location);
  // Recorded even without a shell, so the location is not lost.
  savableLocation_ = location;
  RefreshIf(redraw);
}

ZT_Size ZT_Window::ClampToLimits(const ZT_Size& size) const {
  const ZT_Size& minimum = property_.minSize;
  const ZT_Size& maximum = property_.maxSize;
  // The maximum is applied last and would win over a larger minimum; OnSetMinMaxSize keeps the two
  // from crossing.
  return {std::min(std::max(size.Width(), minimum.Width()), maximum.Width()),
          std::min(std::max(size.Height(), minimum.Height()), maximum.Height())};
}

void ZT_Window::SetSize(const ZT_Size& size, bool redraw) {
  ClearLastPrepareDrawPane();
  OnSetSize(ClampToLimits(size));
  RefreshIf(redraw);
}

void ZT_Window::OnSetSize(const ZT_Size& size) {
  if (!shell_) return ZT_View::OnSetSize(size);
  // The limits go first, so that the shell has the current pair when the size arrives.
  shell_->setContentLimits(property_.minSize, property_.maxSize);
  shell_->setContentSize(size);
  // A hidden widget hears of its new size only when it is shown.
  if (ZT_Size(shell_->contentSize()) != size_) OnSizeMessage();
}

void ZT_Window::SetMinMaxSize(const ZT_Size& minimum, const ZT_Size& maximum, bool redraw) {
  if (minimum != property_.minSize || maximum != property_.maxSize) OnSetMinMaxSize(minimum, maximum, redraw);
}

void ZT_Window::OnSetMinMaxSize(const ZT_Size& minimum, const ZT_Size& maximum, bool redraw) {
  property_.minSize = minimum;
  // A maximum below the minimum is raised to it: minimum 300 with maximum 200 stores 300 for both.
  property_.maxSize.Set(std::max(minimum.Width(), maximum.Width()), std::max(minimum.Height(), maximum.Height()));
  if (ClampToLimits(size_) != size_) {
    // This path hands the limits to the shell too, through OnSetSize. When the size already fits,
    // they must be passed on separately.
    SetSize(ClampToLimits(size_), redraw);
  } else if (shell_) {
    shell_->setContentLimits(property_.minSize, property_.maxSize);
  }
}

void ZT_Window::SetGlobalBounds(const ZT_Rect& bounds) {
  OnMoveTo(bounds.GetLeftTop(), true);
  // SetSize clamps, so the window can end up with another size than the bounds ask for.
  SetSize(bounds.GetSize(), true);
}

void ZT_Window::InitGrip() {
  if (shell_ && property_.resizable && property_.hasSizeGrip) shell_->showSizeGrip();
}
