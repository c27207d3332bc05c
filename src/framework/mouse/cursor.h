// Shows a mouse cursor, chosen by number, for a stretch of code. An unknown number changes nothing,
// and neither does any call off the main thread or without a user interface.
#pragma once

#include <optional>

#include "platform/gui/cursor.h"

class ZT_Cursor {
 public:
  /// With `restore`, the cursor from before comes back when the object goes.
  explicit ZT_Cursor(gui::Cursor cursor = gui::Cursor::kArrow, bool restore = false) : restore_(restore) {
    Set(cursor);
  }
  explicit ZT_Cursor(uint32_t number, bool restore = false) : ZT_Cursor(gui::Cursor{number}, restore) {}
  virtual ~ZT_Cursor();
  ZT_Cursor(const ZT_Cursor&) = delete;
  ZT_Cursor& operator=(const ZT_Cursor&) = delete;

  void Set(gui::Cursor cursor);
  void Set(uint32_t number) { Set(gui::Cursor{number}); }
  static uint32_t CurrentID() { return static_cast<uint32_t>(gui::shownCursor()); }

 private:
  const bool restore_;
  std::optional<gui::Cursor> previous_;
};
