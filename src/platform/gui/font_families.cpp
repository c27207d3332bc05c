/*
 * Lists the font families that Qt knows, once ensureApplication has run, since QFontDatabase needs
 * an application object.
 */
#include "platform/gui/font_families.h"

#include <QFontDatabase>

#include "platform/gui/application.h"

namespace gui {

std::vector<std::u16string> fontFamilies() {
  ensureApplication();
  std::vector<std::u16string> names;
  for (const QString& family : QFontDatabase::families()) names.push_back(family.toStdU16String());
  return names;
}

}  // namespace gui
