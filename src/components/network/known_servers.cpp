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
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

std::string inSmallLetters(std::string_view name) {
  CXString text{std::string(name)};
  text.toLower();
  return text.toUtf8();
}

/// People write such lines too, with tabs or with editors that leave marks of their own.
std::string_view takeWord(std::string_view& line) {
  constexpr std::string_view kBlanks = " \t\r";
  line.remove_prefix(std::min(line.find_first_not_of(kBlanks), line.size()));
  const std::string_view word = line.substr(0, line.find_first_of(kBlanks));
  line.remove_prefix(word.size());
  return word;
}

std::optional<std::string> readAll(platform::File& file) {
  const auto size = file.size();
  std::string content(size.value_or(0), '\0');
  const auto count = size ? file.read(content.data(), content.size()) : std::nullopt;
  if (!count) return std::nullopt;
  content.resize(*count);
  return content;
}

}  // namespace

KnownServers::KnownServers() : path_(ofiAppendFileOrFolder(ospGetUserConfDir(), kFileName)) {}

std::string KnownServers::nameOf(const CXString& host, uint16_t port) {
  return inSmallLetters((host + u':' + CXString::fromNumber(port)).toUtf8());
}

KnownServers::Entry KnownServers::find(std::string_view list, const std::string& server) {
  if (list.starts_with(kByteOrderMark)) list.remove_prefix(kByteOrderMark.size());
  for (int32_t number = 1; !list.empty(); ++number) {
    std::string_view line = list.substr(0, list.find('\n'));
    list.remove_prefix(std::min(list.size(), line.size() + 1));
    if (inSmallLetters(takeWord(line)) == server) return {takeWord(line), number};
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
  if (known.line == 0 || (!known.key.empty() && known.key == key)) return true;
  return fail(HandshakeError::kServerChanged,
              CXString::formatted(moduleString(HandshakeText::kLineOfFile), CXString::fromNumber(known.line), path_));
}

bool KnownServers::remember(const std::string& server, const std::string& key) const {
  const std::string path = nativePath(path_);
  platform::createFolders(platform::parentPath(path), kPrivateFolder);
  auto file = platform::File::open(path, platform::FileAccess::kReadWrite, platform::FileCreation::kOpenOrCreate);
  if (!file || !file.lock(platform::FileLock::kExclusive)) return true;
  const auto list = readAll(file);
  // What is written now would take the place of other servers' lines.
  if (!list) return true;
  if (find(*list, server).line != 0) return check(*list, server, key);
  const bool isTorn = !list->empty() && list->back() != '\n';
  if (file.write((isTorn ? "\n" : "") + server + ' ' + key + '\n')) file.sync();
  return true;
}

}  // namespace network
