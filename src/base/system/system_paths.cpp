/*
 * Derives the folders from two roots. The installation root comes from the place of the library's
 * file and is worked out once; the working root is the server's folder or the user's data folder
 * and is looked up at each call. ospSetServerFolder therefore affects later calls, and it moves
 * the preferences as well.
 */
#include "base/system/system_paths.h"

#include "base/file/file_operations.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "platform/system/settings_place.h"

namespace {

constexpr uint32_t kPrivateFolder = 0700;
constexpr std::string_view kDefaultProductFolder = "Pictara 7";

CXString inInstallation(const CXString& name) { return ofiAppendFileOrFolder(getAppFolderPath(), name); }

// Never deleted, so the reference stays valid even while other statics are destroyed at exit.
CXString& serverFolder() {
  static CXString& folder = *new CXString;
  return folder;
}

CXString inWorkingFolder(const CXString& name) {
  // Both are needed: a product that is no server ignores a folder that was set.
  const bool isOwn = productInfo().isServer && !serverFolder().isEmpty();
  return ofiAppendFileOrFolder(isOwn ? serverFolder() : ospGetAppDataDir(), name);
}

}  // namespace

const CXString& getLibraryPath() {
  // Its address lies inside this library, which is how the module's path is found. It has to stay
  // in this library's code.
  static constexpr char kInsideLibrary = 0;
  static const CXString& path = *new CXString(platform::modulePathOf(&kInsideLibrary));
  return path;
}

const CXString& getAppFolderPath() {
  static const CXString& folder = *new CXString(ofiGetDirName(getLibraryPath()));
  return folder;
}

CXString ospGetLibDir() { return getAppFolderPath(); }
CXString ospGetConfDir() { return inInstallation(u"conf"); }
CXString ospGetEtcDir() { return ospGetConfDir(); }
CXString ospGetUpdateDir() { return inInstallation(u"Updates"); }
CXString ospGetAssetsDir() { return inInstallation(u"Assets"); }
CXString ospGetUserConfDir() { return inWorkingFolder(u"conf"); }
CXString ospGetLogsDir() { return inWorkingFolder(u"logs"); }

void ospSetServerFolder(const CXString& folder) {
  serverFolder() = folder;
  platform::useSettingsFile(platform::joinPath(nativePath(folder), "preferences"));
}

CXString ospGetCatalogsDir() {
  if (productInfo().isServer) return inWorkingFolder(u"catalogs");
  // Both spellings are tried, as names on Linux file systems usually differ by case.
  for (const char16_t* name : {u"catalogs", u"Catalogs"}) {
    if (ofiExistsFolder(inInstallation(name))) return inInstallation(name);
  }
  return getAppFolderPath();
}

CXString ospGetAppDataDir() {
  CXString maker = u"__COMPANY__";
  maker.AdaptToProduct();
  const std::string_view keyName = productInfo().name();
  // Only the part before the first comma names the folder: "Name 7,extra" gives "Name 7".
  const std::string_view product = keyName.empty() ? kDefaultProductFolder : keyName.substr(0, keyName.find(','));
  const std::string folder = platform::joinPath(platform::joinPath(platform::dataHome(), maker.toUtf8()), product);
  platform::createFolders(folder, kPrivateFolder);
  return folder;
}

bool ospGetTempDir(bool noFallback, CXString* path) {
  if (GetTempPath_Unicode(path)) return true;
  if (noFallback) return false;
  *path = ofiGetDirName(ofiGetAppPath());
  return true;
}
