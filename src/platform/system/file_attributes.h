// Extended attributes in the "user." namespace, which hold comments and Finder data.
#pragma once

#include "platform/system/file.h"

namespace platform {

/// Copies as many as the target's file system takes.
void copyUserAttributes(const File& source, File& target);

std::optional<std::string> readAttribute(const std::string& path, const char* name);
bool writeAttribute(const std::string& path, const char* name, std::string_view value);

}  // namespace platform
