#include "framework/mouse/cursor.h"

ZT_Cursor::~ZT_Cursor() {
  if (restore_ && previous_) gui::showCursor(*previous_);
}

void ZT_Cursor::Set(gui::Cursor cursor) {
  if (!gui::cursorWithNumber(static_cast<uint32_t>(cursor))) return;
  const gui::Cursor replaced = gui::showCursor(cursor);
  if (!previous_) previous_ = replaced;
}
