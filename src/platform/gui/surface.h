// The backing image of a widget, the port that draws into it, and what of it is out of date. The
// image is made when first drawn on. Main thread only.
#pragma once

#include <QPointer>
#include <QRegion>
#include <QWidget>

#include "platform/gui/message.h"
#include "platform/gui/port.h"

namespace gui {

/// Only there so that the image is made before the port that refers to it.
struct SurfacePixels {
  Image pixels;
};

class Surface final : private SurfacePixels, public Port {
 public:
  using Painter = std::function<void(const Rect& area, bool erase)>;

  Surface(QWidget* widget, bool transparent) : Port(pixels), widget_(widget), transparent_(transparent) {}

  QWidget* widget() const { return widget_; }
  double scale() const override;

  void invalidate(const QRegion& area, bool erase);
  void scroll(int32_t dx, int32_t dy, const QRect& area);
  /// Has `painter` draw what is invalid, with the port in its initial state and clipped to that.
  void validate(const Painter& painter);
  /// Inside the widget's paint event: puts the image on screen.
  void present(const QRegion& area);
  /// Brings the widget on screen now, unless some widget is being painted.
  void flush();
  /// Frees the image of a widget that is out of sight.
  void discard() { pixels = Image(); }

 private:
  void prepareImage(bool changing) override;
  const QRegion* paintArea() const override { return paintArea_; }
  bool fitsWidget() const;
  void clear(const QRegion& area);

  QPointer<QWidget> widget_;
  const bool transparent_;
  QSize size_;
  QRegion invalid_;
  bool erase_ = true;
  const QRegion* paintArea_ = nullptr;
};

}  // namespace gui
