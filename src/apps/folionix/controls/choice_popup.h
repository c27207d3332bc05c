// The pop-ups of a record view, which offer plain lists of texts. Main thread only.
#pragma once

#include <vector>

#include "framework/controls/popup_menu.h"

class CPrefsSetList;
class ZT_M_Listener;

/// An empty pop-up whose choices `listener` hears. It is larger where the font is.
ZT_PopupMenu* makeChoicePopup(ZT_View* superview, const ZT_Size& size, ZT_M_Listener* listener);
void setChoices(ZT_PopupMenu& popup, const std::vector<CXString>& texts);
/// Each name once. `sets` may be null.
std::vector<CXString> setNamesIn(const CPrefsSetList* sets);
