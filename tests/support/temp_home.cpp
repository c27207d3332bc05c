/*
 * Points the home, configuration, data and temporary folders of the process at subfolders of a
 * temporary folder, through environment variables. empty() later clears the contents but keeps the
 * folders themselves, so the variables stay valid.
 */
#include "tests/support/temp_home.h"

#include <cstdlib>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

struct Location {
  const char* variable;
  const char* folder;
  bool emptied;
};

// What lies in the last two may belong to something that outlives one test.
constexpr Location kLocations[] = {
    {"HOME", "home", true},
    {"XDG_CONFIG_HOME", "config", true},
    {"XDG_CONFIG_DIRS", "common-config", true},
    {"XDG_DATA_HOME", "data", true},
    {"XDG_STATE_HOME", "state", true},
    {"XDG_CACHE_HOME", "cache", true},
    {"XDG_RUNTIME_DIR", "run", false},
    {"TMPDIR", "tmp", false},
};

}  // namespace

TempHome::TempHome() {
  for (const Location& location : kLocations) {
    const std::string path = folder_ / location.folder;
    fs::create_directory(path);
    // The XDG rules demand that the runtime folder be open to its owner alone.
    fs::permissions(path, fs::perms::owner_all);
    setenv(location.variable, path.c_str(), 1);
  }
  setenv("LC_ALL", "C.UTF-8", 1);
  // The final 0 keeps a platform already chosen in the environment, whereas the other variables
  // are overwritten.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
}

void TempHome::empty() const {
  std::error_code ignored;
  for (const Location& location : kLocations) {
    if (!location.emptied) continue;
    for (const auto& entry : fs::directory_iterator(folder_ / location.folder, ignored)) fs::remove_all(entry, ignored);
  }
}
