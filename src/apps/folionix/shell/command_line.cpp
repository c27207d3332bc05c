/*
 * Turns the program's arguments into absolute paths and tells from a path's extension which kind
 * of document it names.
 */
#include "apps/folionix/shell/command_line.h"

#include "base/text/cxstring.h"
#include "platform/system/file_system.h"

namespace shell {

std::vector<std::string> pathsOfArguments(std::span<const char* const> arguments) {
  std::vector<std::string> paths;
  for (const std::string_view argument : arguments) {
    // Only exactly "-debug" is left out; any other argument counts as a path, even one that begins
    // with a dash.
    if (!argument.empty() && argument != "-debug") paths.push_back(platform::absolutePath(argument));
  }
  return paths;
}

DocumentKind documentKindOf(const std::string& path) {
  constexpr std::pair<const char*, DocumentKind> kExtensions[] = {
      {".kcf", DocumentKind::kCatalog},      {".kfe", DocumentKind::kCollection},
      {".kre", DocumentKind::kRecordExport}, {".kce", DocumentKind::kCategoryExport},
      {".kqe", DocumentKind::kQuery},
  };
  for (const auto& [extension, kind] : kExtensions) {
    // Case does not matter, so "A.KCF" is a catalog.
    if (CXString(path).endsWith(extension, kCompareIgnoreCase)) return kind;
  }
  return DocumentKind::kOther;
}

}  // namespace shell
