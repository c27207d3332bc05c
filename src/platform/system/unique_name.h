// Exclusive creation under a random name, for the other files of this folder.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/system/file.h"

namespace platform {

// `path` receives folder/prefix + random letters + suffix, and stays as it is on failure.
File createUniqueFile(std::string_view folder, std::string_view prefix, std::string_view suffix, uint32_t permissions,
                      std::string* path);
bool createUniqueFolder(std::string_view folder, std::string_view prefix, std::string* path);

}  // namespace platform
