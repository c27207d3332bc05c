/*
 * Makes pop-ups in two steps: makeChoicePopup gives an empty one sized for the current font, and
 * setChoices hands it a freshly built menu, for instance of the names that setNamesIn collects.
 */
#include "apps/folionix/controls/choice_popup.h"

#include <algorithm>

#include "apps/folionix/controls/text_room.h"
#include "framework/menus/menu.h"
#include "services/sets/named_sets.h"

ZT_PopupMenu* makeChoicePopup(ZT_View* superview, const ZT_Size& size, ZT_M_Listener* listener) {
  const ZT_Size room(roomForText(size.Width()), roomForText(size.Height()));
  auto* popup = new ZT_PopupMenu(superview, {ZT_ZERO_POINT, room}, {}, nullptr, 0);
  popup->AddListener(listener);
  return popup;
}

void setChoices(ZT_PopupMenu& popup, const std::vector<CXString>& texts) {
  const ZT_Ref<ZT_Menu> menu = new ZT_Menu;
  menu->CreateNewPlatformMenu(0, {});
  // The count is taken before the item is added, so commands run from 1 in the order of the texts.
  for (const CXString& text : texts) menu->AppendItem_Unicode(text, menu->GetNumberItems() + 1);
  popup.AttachMenu(menu.get());
}

std::vector<CXString> setNamesIn(const CPrefsSetList* sets) {
  std::vector<CXString> names;
  for (int32_t index = 0; sets && index < sets->countSets(); ++index) {
    CXString name;
    // Sets whose name cannot be read are left out, and the first of several equal names keeps its
    // place.
    if (sets->getIndSetName(index, &name) && std::ranges::count(names, name) == 0) names.push_back(name);
  }
  return names;
}
