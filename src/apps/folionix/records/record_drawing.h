// Draws the values of records, and tells how much room they take. The port's state is left as it was.
#pragma once

#include "apps/folionix/records/shown_record.h"

namespace gui {
class Port;
}

namespace record_drawing {

/// The room for a record's fields, one below the other. The list adds the view's spacing at either side.
gui::Size tileSize(const CViewFields& view);
void drawTile(gui::Port& port, const gui::Rect& area, const CViewFields& view, const ShownRecord& record,
              gui::Color background);

int32_t rowHeight(const CViewFields& view);
int32_t columnWidth(const tViewFieldInfo& field);
void drawCell(gui::Port& port, const gui::Rect& area, const CViewFields& view, int32_t column,
              const ShownRecord& record, gui::Color background);

/// Two lines in the middle of a list without records.
void drawHint(gui::Port& port, const gui::Rect& area, const CXString& title, const CXString& advice,
              gui::Color background);

}  // namespace record_drawing
