// The commands with which a collection window opens previews, and those that come back to it. Main thread only.
#pragma once

#include <cstdint>

class CCollectionWindow;
class ZT_M_MenuEnabler;

/// Both answer false for any other command.
bool doPreviewCommand(CCollectionWindow& window, int32_t command);
bool updatePreviewCommand(const CCollectionWindow& window, int32_t command, ZT_M_MenuEnabler* enabler);

/// For the windows that belong to a collection window. Both answer false for any other command.
bool doOwnersCommand(CCollectionWindow& owner, int32_t command);
bool updateOwnersCommand(int32_t command, ZT_M_MenuEnabler* enabler);

/// Words the menu item of `command` for a step: 0 to 3 are to the first, previous, next and last record or category.
void SetMenuCommandText(ZT_M_MenuEnabler* enabler, int32_t command, int32_t step, bool ofRecords);
