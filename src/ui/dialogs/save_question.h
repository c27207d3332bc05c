// Questions about what has been entered and isn't saved yet.
#pragma once

#include "ui/dialogs/generic_dialogs.h"

/// Like dlgShowDialog, but the program answers it with the first label when it has been told to end.
DialogLabel dlgAskToSave(const CXString& message, DialogLabel label1, DialogLabel label2, DialogLabel label3,
                         DialogLabel label4 = {});
