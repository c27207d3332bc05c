#include "tests/support/late_input.h"

#include <QtGui/qevent.h>

#include <QApplication>
#include <QWidget>
#include <QWindow>
#include <thread>

#include "platform/gui/qt_conversions.h"
#include "platform/gui/widget.h"

std::chrono::steady_clock::time_point momentOfClick() {
  constexpr std::chrono::milliseconds kPause{2};
  std::this_thread::sleep_for(kPause);
  const auto moment = std::chrono::steady_clock::now();
  std::this_thread::sleep_for(kPause);
  return moment;
}

void clickLate(gui::Widget& widget, gui::Point point, std::chrono::steady_clock::time_point when, bool withShift) {
  const QWidget& native = *widget.native();
  QWindow* const window = native.window()->windowHandle();
  const QPoint inWindow = native.mapTo(native.window(), gui::toQt(point));
  const auto stamp = std::chrono::duration_cast<std::chrono::milliseconds>(when.time_since_epoch()).count();
  for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
    // Posted, so that the release is there when the press asks for it.
    auto* event = new QMouseEvent(type, inWindow, native.mapToGlobal(gui::toQt(point)), Qt::LeftButton,
                                  type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton,
                                  withShift ? Qt::ShiftModifier : Qt::NoModifier);
    event->setTimestamp(stamp);
    QCoreApplication::postEvent(window, event);
  }
}
