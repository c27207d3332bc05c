#include "platform/gui/color_dialog.h"

#include <QColorDialog>
#include <QScreen>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"

namespace gui {

std::optional<Color> chooseColor(Color initial) {
  if (!isInteractive()) return std::nullopt;
  ensureApplication();
  QColorDialog dialog(toQt(initial));
  const QRect screen = dialog.screen()->availableGeometry();
  const QSize spare = screen.size() - dialog.sizeHint();
  dialog.move(screen.topLeft() + QPoint(spare.width() / 2, spare.height() / 3));
  if (dialog.exec() != QDialog::Accepted) return std::nullopt;
  return fromQt(dialog.selectedColor());
}

}  // namespace gui
