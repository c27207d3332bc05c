// Asks the user for the files that the shell's commands read and write. Main thread only.
#pragma once

#include <optional>
#include <vector>

#include "apps/folionix/shell/command_line.h"
#include "apps/folionix/shell/texts.h"
#include "base/text/cxstring.h"

namespace shell {

std::optional<CXString> askFileToOpen(Text title, DocumentKind kind);
/// With `isNew` the name is only proposed where no other file has it.
std::optional<CXString> askFileToSave(Text title, DocumentKind kind, const CXString& name, bool isNew = true);
std::optional<CXString> askOldCatalog();
/// Both are empty for a cancel.
std::vector<CXString> askFilesToCatalog();
std::vector<CXString> askFolderToCatalog();

}  // namespace shell
