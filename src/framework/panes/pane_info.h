// What a pane is made from. Plain values.
#pragma once

#include "framework/geometry/rect.h"

/// The edges of its superview that a pane keeps its distance to.
struct ZT_S_BoolRect {
  bool left = false;
  bool top = false;
  bool right = false;
  bool bottom = false;

  bool operator==(const ZT_S_BoolRect&) const = default;
};

inline constexpr ZT_S_BoolRect kZT_BindAllEdges{true, true, true, true};
inline constexpr int32_t kZT_NoPaneID = -1;

struct ZT_S_PaneInfo {
  ZT_S_PaneInfo() = default;
  ZT_S_PaneInfo(const ZT_Point& location, const ZT_Size& size, bool visible = true, bool transparent = false,
                bool clipSiblings = false)
      : location(location), size(size), visible(visible), transparent(transparent), clipSiblings(clipSiblings) {}
  ZT_S_PaneInfo(int32_t left, int32_t top, int32_t right, int32_t bottom, bool visible = true, bool transparent = false,
                bool clipSiblings = false)
      : ZT_S_PaneInfo({left, top}, {right - left, bottom - top}, visible, transparent, clipSiblings) {}

  ZT_Point location;
  ZT_Size size;
  bool visible = true;
  /// The superview shows through wherever the pane draws nothing.
  bool transparent = false;
  /// The pane stays below the siblings that were made before it.
  bool clipSiblings = false;
  ZT_S_BoolRect bindings;
  int32_t paneID = kZT_NoPaneID;
};
