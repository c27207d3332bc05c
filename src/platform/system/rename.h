// Renaming within one volume, for the other files of this folder.
#pragma once

#include <string>

#include "platform/system/file_system.h"

namespace platform {

/// Fails with EEXIST when the target is to be kept, and with EBUSY when it is held locked.
bool renamePath(const std::string& source, const std::string& target, Existing existing);

}  // namespace platform
