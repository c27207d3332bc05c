#include "plugins/stores/file/file_manager.h"

#include <cstdlib>

#include "base/system/desktop.h"
#include "base/text/url_escape.h"
#include "platform/system/file_system.h"
#include "platform/system/process.h"

namespace {

/// All punctuation is escaped, so no name can end the argument's one item or add another.
std::string addressOf(const std::string& path) {
  if (path == "/") return "file://";
  return addressOf(platform::parentPath(path)) + '/' + EscapeSpecialChars(platform::fileName(path));
}

bool selectInFileManager(const std::string& path) {
  // Without a session bus, the call would start one.
  if (!std::getenv("DBUS_SESSION_BUS_ADDRESS") || path.size() <= 1) return false;
  return platform::runProgram({"dbus-send", "--print-reply=literal", "--reply-timeout=5000",
                               "--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                               "org.freedesktop.FileManager1.ShowItems", "array:string:" + addressOf(path),
                               "string:"}) == 0;
}

}  // namespace

bool showInFileManager(const std::string& path) {
  return selectInFileManager(path) || ShellExecute_Unicode(platform::parentPath(path));
}
