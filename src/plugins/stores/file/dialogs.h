// What the file store asks the user. Each question runs on the main thread, and is declined where there is no user.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/options/options.h"

enum class Wanted { kFile, kFolder, kFileOrFolder, kFilesOrFolder };

/// Empty when the user cancels.
std::vector<CXString> askForPaths(Wanted wanted, const CXString& title);

/// True to try again.
bool askToInsertMedium(const CXString& label);

HRESULT setUpFileStore(IOptions* options, bool* changed);
