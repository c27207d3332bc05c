/*
 * Asks Qt for the measures of screens and title bars and turns them into this layer's values.
 * Whatever asks Qt calls ensureApplication first, as there are no screens or style to ask before
 * that; contentRoomOn only reckons with its argument.
 */
#include "platform/gui/screen.h"

#include <QApplication>
#include <QScreen>
#include <QStyle>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"

namespace gui {

Rect workArea() {
  ensureApplication();
  return fromQt(QApplication::primaryScreen()->availableGeometry());
}

Rect workAreaAround(const Rect& frame) {
  ensureApplication();
  const QRect place = toQt(frame);
  const auto shownOn = [&](const QScreen* screen) {
    // Without any overlap this is empty and counts as 0.
    const QRect part = screen->geometry() & place;
    return int64_t{part.width()} * part.height();
  };
  const QScreen* best = QApplication::primaryScreen();
  for (const QScreen* screen : QApplication::screens()) {
    // Only a larger share wins, so the main screen keeps a tie. With 300 of a frame's 800 columns
    // there and 500 on another screen, the other is taken.
    if (shownOn(screen) > shownOn(best)) best = screen;
  }
  return fromQt(best->availableGeometry());
}

Size mainScreenSize() {
  ensureApplication();
  return fromQt(QApplication::primaryScreen()->geometry()).size();
}

Size virtualScreenSize() {
  ensureApplication();
  return fromQt(QApplication::primaryScreen()->virtualGeometry()).size();
}

double screenScale() {
  ensureApplication();
  return QApplication::primaryScreen()->devicePixelRatio();
}

int32_t screenDepth() {
  ensureApplication();
  return QApplication::primaryScreen()->depth();
}

int32_t verticalDotsPerInch() {
  ensureApplication();
  return qRound(QApplication::primaryScreen()->logicalDotsPerInchY());
}

int32_t titleBarHeight() {
  ensureApplication();
  return QApplication::style()->pixelMetric(QStyle::PM_TitleBarHeight);
}

Size contentRoomOn(Size workArea) {
  // As much as a window manager draws around a window, or more.
  constexpr Size kDecorations{10, 45};
  return {workArea.width - kDecorations.width, workArea.height - kDecorations.height};
}

}  // namespace gui
