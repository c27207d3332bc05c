#include "components/network/known_servers.h"

#include <cerrno>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "base/system/system_paths.h"
#include "components/network/server_key.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"

namespace network {
namespace {

constexpr char16_t kFileName[] = u"known-servers";
constexpr uint32_t kPrivateFolder = 0700;

std::string readAll(platform::File& file) {
  std::string content(file.size().value_or(0), '\0');
  content.resize(file.read(content.data(), content.size()).value_or(0));
  return content;
}

}  // namespace

KnownServers::KnownServers() : path_(ofiAppendFileOrFolder(ospGetUserConfDir(), kFileName)) {}

std::string KnownServers::nameOf(const CXString& host, uint16_t port) {
  CXString name = host + u':' + CXString::fromNumber(port);
  name.toLower();
  return name.toUtf8();
}

KnownServers::Entry KnownServers::find(std::string_view list, const std::string& server) {
  for (int32_t number = 1; !list.empty(); ++number) {
    std::string_view line = list.substr(0, list.find('\n'));
    list.remove_prefix(std::min(list.size(), line.size() + 1));
    if (!line.starts_with(server) || !line.substr(server.size()).starts_with(' ')) continue;
    line.remove_prefix(server.size() + 1);
    return {line.substr(0, line.find_last_not_of(" \r") + 1), number};
  }
  return {};
}

bool KnownServers::read() {
  auto content = platform::readFile(nativePath(path_));
  if (!content && errno != ENOENT) return fail(HandshakeError::kListUnreadable, path_, SystemError{errno});
  list_ = std::move(content).value_or(std::string());
  return true;
}

bool KnownServers::check(std::string_view list, const std::string& server, const std::string& key) const {
  const Entry known = find(list, server);
  if (known.line == 0 || known.key == key) return true;
  return fail(HandshakeError::kServerChanged,
              CXString::formatted(moduleString(HandshakeText::kLineOfFile), CXString::fromNumber(known.line), path_));
}

bool KnownServers::remember(const std::string& server, const std::string& key) const {
  const std::string path = nativePath(path_);
  platform::createFolders(platform::parentPath(path), kPrivateFolder);
  auto file = platform::File::open(path, platform::FileAccess::kReadWrite, platform::FileCreation::kOpenOrCreate);
  if (!file || !file.lock(platform::FileLock::kExclusive)) return true;
  const std::string list = readAll(file);
  if (find(list, server).line != 0) return check(list, server, key);
  const bool isTorn = !list.empty() && list.back() != '\n';
  if (file.write((isTorn ? "\n" : "") + server + ' ' + key + '\n')) file.sync();
  return true;
}

}  // namespace network
