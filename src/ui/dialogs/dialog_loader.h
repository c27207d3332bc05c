// Reads a dialog's XML description into measured items, which are not laid out yet. Main thread only.
#pragma once

#include "ui/dialogs/dialog_item.h"

namespace dialogs {

/// The bytes that a stored text may take, with its terminator.
inline constexpr size_t kItemTextBytes = 256;

/// False, with an error that names the file, when it is missing or damaged.
bool LoadDialogItems(const CXString& name, const osFileSpec& module, DialogDescription* dialog);

/// Whether the developer preference is set that makes dialogs ignore their caches and report their faults.
bool isDeveloperMode();

}  // namespace dialogs
