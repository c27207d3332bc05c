/*
 * Shows the colour dialog with the desktop's floating windows deactivated and disabled, then
 * undoes both steps in reverse order, whether or not a colour was chosen.
 */
#include "framework/graphics/color_chooser.h"

#include "framework/windows/desktop.h"
#include "platform/gui/color_dialog.h"

bool ZT_ChooseColor_Dialog::ChooseColorA(const ZT_RGBColor& initial, ZT_RGBColor& result) {
  ZT_Desktop& desktop = *ZT_Desktop::Instance();
  desktop.ActivateFloatingWindows(false);
  desktop.DisableFloaters(true);
  const std::optional<gui::Color> chosen = gui::chooseColor(initial);
  desktop.DisableFloaters(false);
  desktop.ActivateFloatingWindows(true);
  if (chosen) result = *chosen;
  return chosen.has_value();
}
