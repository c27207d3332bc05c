// Where the settings of this process lie.
#pragma once

#include <string>

namespace platform {

/// Makes `SettingsStore::user` answer the store in that file from now on; an empty path ends that.
void useSettingsFile(const std::string& path);

}  // namespace platform
