/*
 * Turns "/a/f" into "/a/f/f" and back; if "/a/f" is a real folder, the longer path is an ordinary
 * file's and stays.
 */
#include "base/file/waiting_place.h"

#include "platform/system/file_system.h"

std::string waitingPlace(const std::string& path) { return platform::joinPath(path, platform::fileName(path)); }

std::string placeOfWaiting(const std::string& path) {
  const std::string outside = platform::parentPath(path);
  return path == waitingPlace(outside) && !platform::isFolder(outside) ? outside : path;
}
