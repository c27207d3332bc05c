/*
 * Moves numbers, colours and choices between the items of a dialog and the values of the classes
 * derived from it.
 */
#include "apps/folionix/slideshow/settings_dialog.h"

#include <charconv>

#include "base/resources/module_resources.h"
#include "framework/graphics/color_chooser.h"
#include "ui/dialogs/controls.h"

namespace slideshow {

SettingsDialog::SettingsDialog(ZT_M_Commander* commander, const CXString& name)
    : CUI_Dialog(commander, name, &GetModuleRsrcFile()->module) {}

ZT_ComboPopupMenu& SettingsDialog::Popup(int32_t id) { return *GetItemPane<ZT_ComboPopupMenu>(id); }

void SettingsDialog::ReadNumber(int32_t id, int32_t least, int32_t most, int32_t& number) {
  const std::string text = GetItemText(id).trimmed().toUtf8();
  // Writes to `number` only on success, and stops at the first character that doesn't belong:
  // "12x" gives 12, while "abc" or a number too large for the type changes nothing. The limits
  // below apply to a kept value as well.
  std::from_chars(text.data(), text.data() + text.size(), number);
  number = std::clamp(number, least, most);
}

void SettingsDialog::ShowColor(int32_t swatch, const ZT_RGBColor& color) {
  auto& pane = *GetItemPane<CUI_StaticText>(swatch);
  pane.SetBackgroundColor(color);
  pane.DoRefresh();
}

void SettingsDialog::ChooseColor(int32_t swatch, ZT_RGBColor& color) {
  if (ZT_ChooseColor_Dialog::ChooseColorA(color, color)) ShowColor(swatch, color);
}

}  // namespace slideshow
