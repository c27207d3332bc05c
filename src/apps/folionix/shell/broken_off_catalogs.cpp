/*
 * Collects the broken-off databases and awaited files of some windows, tests whether each file can
 * be read again, then closes the databases and lets the windows go on. Closing waits until all the
 * files have passed, so a call that comes too early leaves the windows as they were and can be
 * repeated.
 */
#include "apps/folionix/shell/broken_off_catalogs.h"

#include <fcntl.h>

#include <algorithm>
#include <array>
#include <map>
#include <set>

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
  if (isOnOtherDisk(path)) return false;
  const auto file = platform::File::open(path.toUtf8(), platform::FileAccess::kRead);
  if (!file) return false;
  posix_fadvise(file.descriptor(), 0, 0, POSIX_FADV_DONTNEED);
  std::array<char, 4096> start{};
  // A file shorter than 4096 bytes counts as unreadable, since the read must fill the whole
  // buffer.
  return file.readAt(0, start.data(), start.size()) == start.size();
}

}  // namespace

std::vector<CXString> reopenBrokenOffCatalogs(std::vector<CCollectionWindow*> windows) {
  Databases databases;
  std::set<CXString> files;
  std::erase_if(windows, [&](const CCollectionWindow* window) {
    const auto& awaited = window->GetAwaitedFiles();
    auto found = brokenOffIn(*window);
    // Must come before merge(), which moves entries out of `found`. A database shown in two
    // windows stays in `databases` once and is closed once.
    const bool isSound = awaited.empty() && found.empty();
    files.insert(awaited.begin(), awaited.end());
    databases.merge(found);
    return isSound;
  });
  for (const auto& [path, database] : databases) files.insert(path);
  // A run ends soon, as it can't save anything.
  if (windows.empty() || std::ranges::any_of(windows, &CCollectionWindow::IsCataloging) ||
      !std::ranges::all_of(files, canBeRead)) {
    return {};
  }

  for (CCollectionWindow* window : windows) {
    // A window that still awaits files was prepared by an earlier call and keeps that state.
    if (window->GetAwaitedFiles().empty()) window->PrepareReopening({files.begin(), files.end()});
  }
  {
    const ErrorSilencer latestChangesAreLost;
    for (const auto& [path, database] : databases) database->closeCatalog();
  }
  const auto goOn = [](CCollectionWindow* window) {
    const bool goesOn = window->GoOnWithFiles();
    if (!window->GetAwaitedFiles().empty()) window->ShowCutOff();
    return goesOn;
  };
  // count_if gives every window its turn, where any_of would stop at the first that goes on.
  if (std::ranges::count_if(windows, goOn) == 0) return {};
  return {files.begin(), files.end()};
}

}  // namespace shell
