/*
 * Finds the user's folders from the environment, and the files of running code from /proc and the
 * dynamic linker. A variable that is of no use gives way to a default, for the home folder first
 * the account's and then "/".
 */
#include "platform/system/folders.h"

#include <dlfcn.h>
#include <link.h>

#include <cstdlib>

#include "platform/system/accounts.h"
#include "platform/system/file_system.h"

namespace platform {
namespace {

/// A relative path in such a variable counts as none.
std::optional<std::string> folderFromVariable(const char* name) {
  const char* value = std::getenv(name);
  // An empty value fails here too, as its first character is the closing zero.
  if (!value || value[0] != '/') return std::nullopt;
  return absolutePath(value);
}

std::string userFolder(const char* variable, std::string_view belowHome) {
  if (auto folder = folderFromVariable(variable)) return *folder;
  return joinPath(homeFolder(), belowHome);
}

}  // namespace

std::string homeFolder() {
  if (auto folder = folderFromVariable("HOME")) return *folder;
  const auto account = currentAccount();
  return account ? account->home : "/";
}

std::string configHome() { return userFolder("XDG_CONFIG_HOME", ".config"); }
std::string dataHome() { return userFolder("XDG_DATA_HOME", ".local/share"); }
std::string cacheHome() { return userFolder("XDG_CACHE_HOME", ".cache"); }
std::string temporaryFolder() { return folderFromVariable("TMPDIR").value_or("/tmp"); }

const std::string& executablePath() {
  // Resolved once, at the first call, and kept even if the program's file is moved later.
  static const std::string path = realPath("/proc/self/exe").value_or("");
  return path;
}

std::string modulePathOf(const void* address) {
  Dl_info info{};
  void* details = nullptr;
  if (::dladdr1(address, &info, &details, RTLD_DL_LINKMAP) == 0) return {};
  const std::string name = static_cast<const link_map*>(details)->l_name;
  // The linker's map has an empty name for the main program.
  if (name.empty()) return executablePath();
  return realPath(name).value_or(absolutePath(name));
}

}  // namespace platform
