#include "apps/server/server_folder.h"

#include "apps/server/server_error.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "base/system/system_paths.h"
#include "base/xml/xml_files.h"
#include "base/xml/xml_nodes.h"
#include "platform/system/accounts.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace {

/// The configuration holds the digest of the administrator's password, and the users catalog those of the others.
constexpr uint32_t kPrivateFolder = 0700;
constexpr uint32_t kRightsOfOthers = 0007;
constexpr char kLockFile[] = "server.lock";

constexpr char16_t kSettingsFile[] = u"server.xml";

struct DefaultFile {
  const char16_t* name;
  const char* content;
};

constexpr DefaultFile kDefaultFiles[] = {
    {kSettingsFile,
     "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!DOCTYPE Config>\n"
     "<Config xmlns=\"http://www.orvid.example/ns/ServerConfig/1.0\">\n"
     "  <PortNumber>9287</PortNumber>\n</Config>\n"},
    {u"databases.xml",
     "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!DOCTYPE Databases>\n"
     "<Databases xmlns=\"http://www.orvid.example/ns/DatabasesConfig/1.0\"/>\n"},
};

/// Call it while `errno` has the reason.
bool failToUse(std::string path) {
  const int reason = errno;
  if (reason == EACCES || reason == EPERM) {
    // What lies in a folder that is closed to this account cannot be asked for its owner.
    auto owner = platform::ownerOf(path);
    while (!owner && path != "/") {
      path = platform::parentPath(path);
      owner = platform::ownerOf(path);
    }
    const auto account = platform::currentAccount();
    if (owner && (!account || *owner != account->name)) {
      return fail(ServerError::kBelongsToAnother,
                  CXString::formatted(moduleString(ServerText::kPathAndOwner), CXString(path), CXString(*owner)));
    }
  }
  return fail(ServerError::kCannotUseFolder, CXString(path), SystemError{reason});
}

/// A folder that was made by hand is often open to every account. Its group stays as it is, and so do the folders of
/// other accounts.
void closeToOthers(const std::string& folder) {
  const auto status = platform::fileStatus(folder);
  if (status && (status->permissions & kRightsOfOthers)) {
    platform::setPermissions(folder, status->permissions & ~kRightsOfOthers);
  }
}

}  // namespace

std::string serverFolder() { return platform::parentPath(nativePath(ospGetUserConfDir())); }

bool useServerFolder(const std::string& folder) {
  ospSetServerFolder(folder.empty() ? ospGetAppDataDir() : CXString(platform::absolutePath(folder)));
  for (const CXString& needed : {ospGetUserConfDir(), ospGetCatalogsDir(), ospGetLogsDir()}) {
    const std::string path = nativePath(needed);
    if (!platform::createFolders(path, kPrivateFolder)) return failToUse(path);
    closeToOthers(path);
  }
  return true;
}

platform::File lockServerFolder() {
  const std::string path = platform::joinPath(serverFolder(), kLockFile);
  auto lock = platform::File::open(path, platform::FileAccess::kWrite, platform::FileCreation::kOpenOrCreate);
  if (lock && lock.tryLock(platform::FileLock::kExclusive)) return lock;
  if (lock && errno == EWOULDBLOCK) {
    fail(ServerError::kFolderInUse, CXString(serverFolder()));
  } else {
    failToUse(path);
  }
  return {};
}

bool checkSettings() {
  const bool isDamaged = [] {
    const ErrorSilencer othersAreToldLater;
    CInterfacePtr<IDOMDocument> settings;
    return !xmlReadConfigFile(kSettingsFile, ConfigFolder::kCommon, settings.out()) && errno == EBADMSG;
  }();
  return !isDamaged ||
         fail(ServerError::kDamagedSettings, nativePath(configFilePath(ConfigFolder::kCommon, kSettingsFile)));
}

bool completeConfiguration() {
  for (const auto& [name, content] : kDefaultFiles) {
    const std::string path = nativePath(configFilePath(ConfigFolder::kCommon, name));
    if (platform::exists(path)) continue;
    platform::AtomicFile file(path);
    if (!file.write(content, std::strlen(content)) || (!file.commitAsNew() && errno != EEXIST)) return failToUse(path);
  }
  return true;
}
