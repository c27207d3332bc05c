// Keeps a dialog's finished layout in "<name>.res": beside its description, or in the user's cache folder where that
// cannot be written. Nothing is reported into the error state. Main thread only.
//
// The file is little-endian: a header of 1048 bytes, then 708 bytes for each item.
#pragma once

#include "ui/dialogs/dialog_item.h"

namespace dialogs {

/// False unless there is a whole cache, made from the description and the texts as they are now, and for this screen,
/// font and language.
bool LoadItemList(const CXString& name, const osFileSpec& module, DialogDescription* dialog);
bool SaveItemList(const CXString& name, const osFileSpec& module, const DialogDescription& dialog);

}  // namespace dialogs
