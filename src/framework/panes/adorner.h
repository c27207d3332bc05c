// Decorations that draw before or after a pane's own contents. Reference counted: the panes that
// an adorner is added to own it. Main thread only.
#pragma once

#include <cstdint>

#include "framework/core/reference_counted.h"

class ZT_Canvas;
class ZT_Pane;

class ZT_Adorner : public ZT_M_ReferenceCounted {
 public:
  virtual void OnDrawAdorner(ZT_Canvas&, ZT_Pane*) {}
  /// Has the pane drawn again; called when the adorner comes or goes.
  virtual void Refresh(ZT_Pane* pane);
};

/// A frame in the pen's colour, `margin` outside the pane's bounds.
class ZT_Adorner_Border : public ZT_Adorner {
 public:
  explicit ZT_Adorner_Border(int16_t margin = 0, int16_t penWidth = 1) : margin_(margin), penWidth_(penWidth) {}

  void OnDrawAdorner(ZT_Canvas& canvas, ZT_Pane* pane) override;
  void Refresh(ZT_Pane*) override {}

 private:
  int16_t margin_;
  int16_t penWidth_;
};

/// Marks the pane that has the focus. It draws nothing, since controls show their focus themselves.
class ZT_Adorner_FocusBorder : public ZT_Adorner {
 public:
  void Refresh(ZT_Pane*) override {}
};
