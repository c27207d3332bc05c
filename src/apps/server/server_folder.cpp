#include "apps/server/server_folder.h"

#include "apps/server/server_error.h"
#include "base/file/path.h"
#include "base/system/system_paths.h"
#include "base/xml/xml_files.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace {

/// The configuration holds the digest of the administrator's password.
constexpr uint32_t kPrivateFolder = 0700;
constexpr char kLockFile[] = "server.lock";

struct DefaultFile {
  const char16_t* name;
  const char* content;
};

constexpr DefaultFile kDefaultFiles[] = {
    {u"server.xml",
     "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!DOCTYPE Config>\n"
     "<Config xmlns=\"http://www.orvid.example/ns/ServerConfig/1.0\">\n"
     "  <PortNumber>9287</PortNumber>\n</Config>\n"},
    {u"databases.xml",
     "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!DOCTYPE Databases>\n"
     "<Databases xmlns=\"http://www.orvid.example/ns/DatabasesConfig/1.0\"/>\n"},
};

std::string serverFolder() { return platform::parentPath(nativePath(ospGetUserConfDir())); }

}  // namespace

bool useServerFolder(const std::string& folder) {
  ospSetServerFolder(folder.empty() ? ospGetAppDataDir() : CXString(platform::absolutePath(folder)));
  for (const CXString& needed : {ospGetUserConfDir(), ospGetCatalogsDir(), ospGetLogsDir()}) {
    if (!platform::createFolders(nativePath(needed), kPrivateFolder))
      return fail(ServerError::kCannotUseFolder, needed);
  }
  return true;
}

platform::File lockServerFolder() {
  auto lock = platform::File::open(platform::joinPath(serverFolder(), kLockFile), platform::FileAccess::kWrite,
                                   platform::FileCreation::kOpenOrCreate);
  if (lock && lock.tryLock(platform::FileLock::kExclusive)) return lock;
  fail(ServerError::kFolderInUse, CXString(serverFolder()));
  return {};
}

bool completeConfiguration() {
  for (const auto& [name, content] : kDefaultFiles) {
    const CXString path = configFilePath(ConfigFolder::kCommon, name);
    if (platform::exists(nativePath(path))) continue;
    platform::AtomicFile file(nativePath(path));
    if (!file.write(content, std::strlen(content)) || !file.commit()) return fail(ServerError::kCannotUseFolder, path);
  }
  return true;
}
