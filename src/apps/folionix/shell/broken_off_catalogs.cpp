#include "apps/folionix/shell/broken_off_catalogs.h"

#include <fcntl.h>

#include <algorithm>
#include <array>
#include <map>

#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "interfaces/database/database.h"
#include "model/catalog/catalog.h"
#include "platform/system/file.h"
#include "services/databases/unsaved_changes.h"

namespace shell {
namespace {

/// By the paths of their files.
using Databases = std::map<CXString, CInterfacePtr<IDatabase>>;

Databases brokenOffIn(const CCollectionWindow& window) {
  Databases found;
  for (int32_t index = 0; index < window.CountCatalogs(); ++index) {
    const auto catalog = window.GetCatalogAt(index);
    const auto database = databaseOf(catalog);
    if (duIsBrokenOff(database)) found.emplace(pathOf(catalog), database);
  }
  return found;
}

/// Asks the disk itself, as the system still has in memory what it has read before.
bool canBeRead(const CXString& path) {
  const auto file = platform::File::open(path.toUtf8(), platform::FileAccess::kRead);
  if (!file) return false;
  posix_fadvise(file.descriptor(), 0, 0, POSIX_FADV_DONTNEED);
  std::array<char, 4096> start{};
  return file.readAt(0, start.data(), start.size()) == start.size();
}

}  // namespace

std::vector<CXString> reopenBrokenOffCatalogs(std::vector<CCollectionWindow*> windows) {
  Databases databases;
  std::erase_if(windows, [&](const CCollectionWindow* window) {
    auto found = brokenOffIn(*window);
    const bool isSound = found.empty();
    databases.merge(found);
    return isSound;
  });
  const auto isReady = [](const auto& entry) { return canBeRead(entry.first); };
  // A run ends soon, as it can't save anything.
  if (windows.empty() || std::ranges::any_of(windows, &CCollectionWindow::IsCataloging) ||
      !std::ranges::all_of(databases, isReady)) {
    return {};
  }

  std::ranges::for_each(windows, &CCollectionWindow::PrepareReopening);
  {
    const ErrorSilencer latestChangesAreLost;
    for (const auto& [path, database] : databases) database->closeCatalog();
  }
  if (std::ranges::count_if(windows, &CCollectionWindow::GoOnWithFiles) == 0) return {};
  std::vector<CXString> files;
  for (const auto& [path, database] : databases) files.push_back(path);
  return files;
}

}  // namespace shell
