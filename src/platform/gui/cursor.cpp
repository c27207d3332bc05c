/*
 * Translates the program's cursor numbers into Qt's shapes through one table, and shows a cursor
 * over the whole program as Qt's override cursor. showCursor() remembers what is shown and answers
 * the previous one, so a caller can bring that back by passing it in again. It keeps at most one
 * entry of its own on Qt's stack of override cursors.
 */
#include "platform/gui/cursor.h"

#include <QCursor>
#include <QGuiApplication>
#include <QThread>
#include <algorithm>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

struct Shape {
  Cursor cursor;
  Qt::CursorShape shape;
};

constexpr Shape kShapes[] = {
    {Cursor::kSplit, Qt::SplitHCursor},
    {Cursor::kHand, Qt::OpenHandCursor},
    {Cursor::kArrow, Qt::ArrowCursor},
    {Cursor::kIBeam, Qt::IBeamCursor},
    {Cursor::kWait, Qt::WaitCursor},
    {Cursor::kCross, Qt::CrossCursor},
    {Cursor::kUpArrow, Qt::UpArrowCursor},
    {Cursor::kSizeFallingDiagonal, Qt::SizeFDiagCursor},
    {Cursor::kSizeRisingDiagonal, Qt::SizeBDiagCursor},
    {Cursor::kSizeHorizontal, Qt::SizeHorCursor},
    {Cursor::kSizeVertical, Qt::SizeVerCursor},
    {Cursor::kSizeAll, Qt::SizeAllCursor},
    {Cursor::kForbidden, Qt::ForbiddenCursor},
    {Cursor::kPointingHand, Qt::PointingHandCursor},
    {Cursor::kBusy, Qt::BusyCursor},
    {Cursor::kHelp, Qt::WhatsThisCursor},
};

/// The arrow stands for "whatever the widget under the mouse shows".
Cursor shown = Cursor::kArrow;

const Shape* findShape(Cursor cursor) {
  const Shape* found = std::ranges::find(kShapes, cursor, &Shape::cursor);
  return found == std::end(kShapes) ? nullptr : found;
}

}  // namespace

Qt::CursorShape toQt(Cursor cursor) {
  const Shape* found = findShape(cursor);
  // A value that is not in the table becomes the arrow.
  return found ? found->shape : Qt::ArrowCursor;
}

std::optional<Cursor> cursorWithNumber(uint32_t number) {
  // The enumeration has a fixed underlying type, so it may hold any number. The search in the
  // table is what rejects those without a cursor, such as 0.
  const Shape* found = findShape(Cursor{number});
  return found ? std::optional(found->cursor) : std::nullopt;
}

Cursor showCursor(Cursor cursor) {
  // The model asks for the wait cursor on whichever thread it runs.
  if (!isApplicationStarted() || QThread::currentThread() != qApp->thread()) return Cursor::kArrow;
  // Must come before the steps below: an arrow on top of an arrow would otherwise take away an
  // override that was not set here.
  if (cursor == shown) return shown;
  // From arrow to wait, an entry is pushed. From wait to hand, it is replaced. From hand to arrow,
  // it is popped. Pushing in the second case would leave the wait cursor behind after the single
  // pop.
  if (cursor == Cursor::kArrow) {
    QGuiApplication::restoreOverrideCursor();
  } else if (shown == Cursor::kArrow) {
    QGuiApplication::setOverrideCursor(toQt(cursor));
  } else {
    QGuiApplication::changeOverrideCursor(toQt(cursor));
  }
  return std::exchange(shown, cursor);
}

Cursor shownCursor() { return shown; }

}  // namespace gui
