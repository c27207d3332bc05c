#include "platform/system/unique_name.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <random>

#include "platform/system/errno_keeper.h"
#include "platform/system/file_system.h"
#include "platform/system/path_at.h"

namespace platform {
namespace {

std::string randomName(std::string_view prefix, std::string_view suffix) {
  constexpr std::string_view kLetters = "abcdefghijklmnopqrstuvwxyz0123456789";
  constexpr int kLetterCount = 8;
  std::random_device random;
  std::string name(prefix);
  for (int i = 0; i < kLetterCount; ++i) name += kLetters[random() % kLetters.size()];
  name += suffix;
  std::ranges::replace(name, '/', '_');  // The name must not lead out of its folder.
  return name;
}

template <typename Create>
bool createUnique(std::string_view folder, std::string_view prefix, std::string_view suffix, std::string* path,
                  Create create) {
  constexpr int kAttempts = 100;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    const std::string candidate = joinPath(folder, randomName(prefix, suffix));
    if (create(PathAt(candidate))) {
      *path = candidate;
      return true;
    }
    if (errno != EEXIST) break;
  }
  return false;
}

}  // namespace

File createUniqueFile(std::string_view folder, std::string_view prefix, std::string_view suffix, uint32_t permissions,
                      std::string* path) {
  File file;
  createUnique(folder, prefix, suffix, path, [&](const PathAt& at) {
    file = File(::openat(at.folder(), at.name(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, permissions));
    return static_cast<bool>(file);
  });
  return file;
}

bool createUniqueFolder(std::string_view folder, std::string_view prefix, std::string* path) {
  return createUnique(folder, prefix, "", path,
                      [](const PathAt& at) { return ::mkdirat(at.folder(), at.name(), S_IRWXU) == 0; });
}

}  // namespace platform
