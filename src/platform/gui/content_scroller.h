// Scrolls the content of a window that needs more room than the screen has. For this folder only.
#pragma once

#include <QPointer>
#include <QScrollBar>

namespace gui {

/// Its bars are children of the window's frame, like the content, and appear when they are needed.
class ContentScroller {
 public:
  explicit ContentScroller(QWidget& frame) : frame_(frame) {}
  ~ContentScroller();

  /// How large an area shows a content of that size, of which it needs `needed`, on the frame's screen.
  QSize areaFor(QSize size, QSize needed) const;
  /// Lays the content out in an area of the frame.
  void place(QWidget& content, const QRect& area, QSize needed);
  bool canScroll() const { return bars_[kVertical] && bars_[kVertical]->maximum() > 0; }
  void scroll(bool down) const;

 private:
  enum Direction { kHorizontal, kVertical };

  QSize room() const;
  int thickness() const;
  QScrollBar& bar(Direction direction);
  /// Answers whether the range has changed.
  bool showBar(Direction direction, const QRect& place, int hidden);
  void moveContent() const;
  void revealFocus() const;

  QWidget& frame_;
  QPointer<QWidget> content_;
  QRect area_;
  QPointer<QScrollBar> bars_[2];
};

}  // namespace gui
