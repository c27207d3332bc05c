#include "access/manager/server_volumes.h"

#include <algorithm>

#include "access/database/installed_selectors.h"
#include "access/manager/catalog_list.h"
#include "base/config/config_keys.h"
#include "base/error/error.h"
#include "base/file/path.h"
#include "base/memory/handle.h"
#include "base/pack/pack_view.h"
#include "base/settings/prefs.h"
#include "base/system/system_paths.h"
#include "base/values/value_objects.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"

namespace server_volumes {
namespace {

std::vector<Volume> favorites() {
  const auto& name = config::kFavorites.preference;
  // Somebody may have deleted the preferences, and an empty list would open all volumes.
  if (!CPrefs().prefValueExists(name)) return {{ospGetCatalogsDir(), {}, {}}};
  OwnedHandle stored;
  if (!CPrefs().getPrefHdl(name, stored.out())) return {};
  std::vector<Volume> volumes;
  for (const PackItem& place : PackView(stored.get())) {
    const auto path = place.value.getString(config::kPlacePath);
    if (path) volumes.push_back({*path, place.value.getString(config::kPlaceName).value_or(u""), {}});
  }
  return volumes;
}

bool holdsFiles(const platform::Mount& mount) { return mount.source.starts_with('/') || mount.isNetwork(); }

std::vector<Volume> mountedVolumes() {
  std::vector<Volume> volumes{{u"/", {}, {}}};
  for (const platform::Mount& mount : platform::mounts()) {
    if (mount.folder != "/" && holdsFiles(mount) && platform::isFolder(mount.folder)) {
      volumes.push_back({mount.folder, {}, mount.label()});
    }
  }
  return volumes;
}

bool isOnAny(const std::vector<Volume>& volumes, const std::string& resolved) {
  return std::ranges::any_of(volumes, [&](const Volume& volume) {
    const auto folder = platform::realPath(nativePath(volume.path));
    return folder && platform::pathBelow(resolved, *folder);
  });
}

}  // namespace

std::vector<Volume> list() {
  auto volumes = favorites();
  return volumes.empty() ? mountedVolumes() : volumes;
}

std::optional<std::string> resolve(const CXString& path) {
  const std::string native = nativePath(path);
  if (!native.starts_with('/')) return std::nullopt;
  std::string clean = native;
  while (clean.size() > 1 && clean.ends_with('/')) clean.pop_back();

  auto resolved = platform::realPath(clean);
  if (!resolved) {
    // A link that leads nowhere could still be followed when something is made in its place.
    const std::string_view name = platform::fileName(clean);
    const auto parent = platform::realPath(platform::parentPath(clean));
    if (!parent || name == ".." || name == "." || platform::fileStatus(clean, platform::Links::kKeep)) {
      return std::nullopt;
    }
    resolved = platform::joinPath(*parent, name);
  }
  return isOnAny(list(), *resolved) ? resolved : std::nullopt;
}

bool mayHoldCopies(const CXString& path) {
  const auto resolved = resolve(path);
  const auto listed = resolved ? CatalogList().load() : std::nullopt;
  // The file may be away, as when its disk is not mounted.
  return listed && std::ranges::none_of(*listed, [&](const ListedCatalog& entry) {
           return resolve(catalogPath(entry.location)) == resolved;
         });
}

bool isOnFavorite(const std::string& resolved) { return isOnAny(favorites(), resolved); }

bool isVolume(const std::string& resolved) {
  return std::ranges::any_of(
      list(), [&](const Volume& volume) { return platform::realPath(nativePath(volume.path)) == resolved; });
}

bool isCatalogFile(const std::string& path) {
  static CInstalledSelectors& engines = *new CInstalledSelectors;
  const ErrorSilencer quiet;
  const auto* installed = engines.engines();
  const auto file = newFileRef(path);
  return installed && file && std::ranges::any_of(*installed, [&](const InstalledEngine& engine) {
           const auto commands = engines.getDBCommandsByCLSID(engine.id);
           bool recognised = false;
           return commands && SUCCEEDED(commands->checkCatalogFile(file, &recognised)) && recognised;
         });
}

bool holdsCatalog(const std::string& folder) {
  std::vector<std::string> folders{folder};
  while (!folders.empty()) {
    const std::string current = std::move(folders.back());
    folders.pop_back();
    const auto names = platform::listFolder(current);
    if (!names) return true;  // Who knows.
    for (const std::string& name : *names) {
      const std::string path = platform::joinPath(current, name);
      const auto status = platform::fileStatus(path, platform::Links::kKeep);
      if (!status) continue;
      if (status->kind == platform::FileKind::kFolder) folders.push_back(path);
      // An open catalog is held, and then cannot be read.
      if (status->kind == platform::FileKind::kRegular && (platform::isFileHeld(path) || isCatalogFile(path))) {
        return true;
      }
    }
  }
  return false;
}

}  // namespace server_volumes
