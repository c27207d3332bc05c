// Where things lie on this machine. The user's folders follow the XDG variables, which are read at
// every call. Nothing is created. Safe to call from any thread.
#pragma once

#include <string>

namespace platform {

std::string homeFolder();
std::string configHome();
std::string dataHome();
std::string cacheHome();
/// $TMPDIR, else /tmp.
std::string temporaryFolder();

const std::string& executablePath();
/// The absolute path of the program or shared library that holds the address.
std::string modulePathOf(const void* address);

}  // namespace platform
