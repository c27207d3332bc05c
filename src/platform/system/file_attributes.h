// Extended attributes in the "user." namespace, which hold comments and Finder data.
#pragma once

#include "platform/system/file.h"

namespace platform {

/// Copies as many as the target's file system takes.
void copyUserAttributes(const File& source, File& target);

}  // namespace platform
