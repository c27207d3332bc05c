// What the program is asked to open. No state.
#pragma once

#include <span>
#include <string>
#include <vector>

namespace shell {

enum class DocumentKind { kCatalog, kCollection, kRecordExport, kCategoryExport, kQuery, kOther };

/// Absolute, so that they also hold in another process.
std::vector<std::string> pathsOfArguments(std::span<const char* const> arguments);

/// By the extension.
DocumentKind documentKindOf(const std::string& path);

}  // namespace shell
