// The commands with which a collection window opens previews. Main thread only.
#pragma once

#include <cstdint>

class CCollectionWindow;
class ZT_M_MenuEnabler;

/// Both answer false for any other command.
bool doPreviewCommand(CCollectionWindow& window, int32_t command);
bool updatePreviewCommand(const CCollectionWindow& window, int32_t command, ZT_M_MenuEnabler* enabler);
