// Builds menus from a module's XML resources (see docs/resources.md). A file that is missing or damaged gives an error
// that names it. Main thread only.
#pragma once

#include "base/text/cxstring.h"

class CUI_Menu;

/// Appends the menus of a file such as "MBar Main.xml" to the menu bar, stopping at the first that fails.
bool loadMenuBarFromXML(const CXString& fileName, const osFileSpec* module);

enum class MenuKind {
  kOfBar,
  kPopup,
  kSubMenu,  ///< Already initialized by its parent: it only gets its title.
};

/// Fills `menu` from `name`.xml and the string list `name`.Strings.
bool loadMenuFromXML(const CXString& name, const osFileSpec* module, int32_t id, CUI_Menu* menu, MenuKind kind);

/// Context menus are loaded with this off, so that they get no shortcuts. Answers the previous setting.
bool createAcceleratorsWhileLoading(bool create);
bool usingAcceleratorsWhileLoading();

/// Appends a tab and the shortcut's text, if the key and the ShortcutModifier bits make one.
void modifyMenuItem(uint32_t modifiers, uint16_t key, CXString& text);
