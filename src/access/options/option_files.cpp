#include "access/options/option_files.h"

#include "access/access_error.h"
#include "access/options/option_kinds.h"
#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/file/plain_name.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/security/md5.h"
#include "base/system/event_log.h"
#include "base/system/system_paths.h"
#include "base/thread/thread_action.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "base/xml/pack_xml.h"
#include "interfaces/options/option_keys.h"
#include "platform/system/accounts.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "services/utilities/identifiers.h"
#include "ui/dialogs/generic_dialogs.h"

namespace options {
namespace {

using platform::Existing;
using platform::joinPath;

/// The parameter is the path that the file has now.
enum class OptionsText : uint32_t { kSetAside = 3113 };

constexpr int kMaxSetAside = 1000;
constexpr int32_t kLongestFileName = 255;
constexpr int32_t kKeptOfLongName = 200;

std::string optionsFolder() { return joinPath(nativePath(ospGetUserConfDir()), "Options"); }

std::string parentOf(Owner owner) { return joinPath(optionsFolder(), owner == Owner::kUser ? "Users" : "Roles"); }

CXString escapeName(const CXString& name) {
  constexpr std::string_view kKeptMarks = "-_.!~'()";
  CXString escaped;
  for (const char byte : name.toUtf8()) {
    const bool kept = (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z') ||
                      kKeptMarks.find(byte) != std::string_view::npos;
    escaped += kept ? CXString(byte) : CXString::formatted(u"%%%02x", static_cast<uint8_t>(byte));
  }
  return escaped;
}

CXString lowerCase(CXString text) {
  text.toLower();
  return text;
}

/// What no file system takes keeps its beginning, so that people still recognise it.
CXString fittingName(const CXString& name) {
  if (name.length() <= kLongestFileName) return name;
  CXString fitting = name.substring(0, kKeptOfLongName) + u"~";
  for (const uint8_t byte : md5Of(bytesOf(name.toUtf8()))) fitting += CXString::formatted(u"%02x", byte);
  return fitting;
}

std::string_view asText(ByteSpan bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

Pack containerOrNone(Pack pack) { return pack_type::isContainer(pack.view().type()) ? std::move(pack) : Pack(); }

/// No pack when the bytes make none; nothing when they can't be read, with the reason in `errno`.
std::optional<Pack> readXML(const std::string& path) {
  const auto text = platform::readFile(path);
  if (!text) return std::nullopt;
  const ErrorSilencer silence;
  Pack pack;
  xmlBufferToPack(text->data(), text->size(), pack.out());
  return containerOrNone(std::move(pack));
}

/// A cache bears a time that only its XML file leads to. Any other one is that of a file that was edited, or comes from
/// a backup or another machine. Both files get the same time when somebody copies them at once.
platform::Timestamp timeOfCache(platform::Timestamp xmlTime) {
  constexpr int64_t kDay = 24 * 60 * 60;
  xmlTime.seconds -= kDay;
  return xmlTime;
}

Pack readCache(const std::string& path, platform::Timestamp xmlTime) {
  const auto status = platform::fileStatus(path);
  if (!status || status->modified != timeOfCache(xmlTime)) return {};
  const auto bytes = platform::readFile(path);
  return bytes ? containerOrNone(Pack::fromBytes(bytesOf(*bytes))) : Pack();
}

/// Nothing is lost when it fails. The file has its time before it gets its name: another program may replace it at any
/// moment, and then an older cache would get the time of the new file.
void writeCache(const std::string& path, PackView pack, platform::Timestamp xmlTime) {
  const ErrorSilencer silence;
  const Pack swapped = Pack::copyOf(pack);
  platform::AtomicFile cache(path);
  if (!swapped || !upkSwap(swapped.get(), false) || !cache.write(asText(swapped.bytes())) || !cache.file().sync() ||
      !platform::setFileTimes(cache.temporaryPath(), timeOfCache(xmlTime), std::nullopt) || !cache.commit()) {
    platform::removeFile(path);
  }
}

/// Who misses his sets would not look for them there. A user hears of it later, since the store is locked now.
void tellOfFileAside(const CXString& path) {
  const CXString text = CXString::formatted(moduleString(OptionsText::kSetAside), path);
  oslReportEvent(EventKind::kError, EventNumber::kErrorText, text);
  if (updGetProductHasUI()) postToMainThread([text] { dlgMessageBox2(nullptr, text); });
}

/// Under the first free name that begins so. Nothing, with the reason in `errno`, when it stays.
std::optional<std::string> moveToFreeName(const std::string& path, const std::string& beginning) {
  for (int number = 0; number < kMaxSetAside; ++number) {
    const std::string aside = beginning + (number == 0 ? "" : std::to_string(number));
    if (platform::movePath(path, aside, Existing::kKeep)) return aside;
    if (errno != EEXIST) break;
  }
  return std::nullopt;
}

/// False when the file is still there and might be written over.
bool moveAside(const std::string& path) {
  const auto aside = moveToFreeName(path, path + ".damaged");
  if (!aside) return errno == EEXIST || errno == EROFS || errno == EACCES || errno == EPERM;
  tellOfFileAside(*aside);
  return true;
}

/// As `readXML`, for a file whose bytes make no pack.
std::optional<Pack> recover(const std::string& path) {
  const std::string backup = path + ".bak";
  auto pack = readXML(backup);
  if ((!pack && !platform::meansMissing(errno)) || !moveAside(path)) return std::nullopt;
  if (!pack) return Pack();
  if (*pack) platform::movePath(backup, path, Existing::kKeep);
  return pack;
}

/// As `readXML`, where a missing file makes no pack either.
std::optional<Pack> readKind(const std::string& base, FileOrigin origin) {
  const std::string path = base + ".xml";
  const auto status = platform::fileStatus(path);
  if (status) {
    if (Pack cached = readCache(base + ".pack", status->modified)) return cached;
  }
  auto pack = status ? readXML(path) : std::nullopt;
  if (!pack && platform::meansMissing(errno)) return Pack();
  if (!pack || origin == FileOrigin::kForeign) return pack;
  if (!*pack) pack = recover(path);
  if (pack && *pack) writeCache(base + ".pack", *pack, status->modified);
  return pack;
}

/// What the machine's user has saved under another login name, as on his former computer: a program that is no server
/// keeps the options of nobody else. Empty where accounts still have their names, or several have gone.
std::string folderOfFormerLogin() {
  const std::string users = parentOf(Owner::kUser);
  const std::string prefix = lowerCase(escapeName(kLocalUserIDPrefix)).toUtf8();
  const std::string pattern = lowerCase(kDefaultUserName).toUtf8();
  std::string found;
  for (const std::string& name : platform::listFolder(users).value_or(std::vector<std::string>())) {
    const std::string login = name.starts_with(prefix) ? name.substr(prefix.size()) : std::string();
    const bool isEscaped = login.find('%') != std::string::npos;
    if (login.empty() || login == pattern || isEscaped || platform::hasAccount(login) != false) continue;
    if (!found.empty()) return {};
    found = joinPath(users, name);
  }
  return found;
}

bool isMachinesUser(const CXString& key) {
  return !productInfo().isAnyServer() && key == getUserUIDByName(getLocalUserName());
}

/// As after a first look at the program, which keeps preferences and recent values by itself, and empty lists of sets.
bool holdsNoSets(const std::string& folder) {
  return std::ranges::all_of(kKinds, [&](const Kind& kind) {
    const std::string base = joinPath(folder, kind.fileStem);
    if (kind.code == set_kind::kModulePreferences || platform::isMissing(base + ".xml")) return true;
    const auto sets = readKind(base, FileOrigin::kForeign);
    return sets && *sets && sets->view().count() == 0;
  });
}

}  // namespace

std::string sharedFolder() { return joinPath(optionsFolder(), "Server"); }

std::optional<std::string> folderOf(Owner owner, const CXString& key) {
  const CXString name = fittingName(lowerCase(escapeName(key)));
  if (isPlainFileName(name)) return joinPath(parentOf(owner), name.toUtf8());
  fail(AccessError::kBadArgument);
  return std::nullopt;
}

std::optional<std::string> claimFolderOf(Owner owner, const CXString& key, const CXString& name) {
  auto folder = folderOf(owner, key);
  const bool mayHaveOtherLogin = folder && owner == Owner::kUser && isMachinesUser(key);
  // Many start the program on a new computer before they copy their files there.
  if (mayHaveOtherLogin && platform::isFolder(*folder) && holdsNoSets(*folder) && !folderOfFormerLogin().empty()) {
    const ErrorSilencer itStays;
    retireUserFolder(*folder);
  }
  const CXString earlierName = fittingName(escapeName(name));
  // A name with a colon could be taken for the key of somebody else.
  if (!folder || !platform::isMissing(*folder) || !isPlainFileName(earlierName) || name.contains(u":{")) return folder;
  const std::string parent = parentOf(owner);
  for (const std::string& earlier :
       {joinPath(parent, earlierName.toUtf8()), joinPath(parent, lowerCase(earlierName).toUtf8()),
        mayHaveOtherLogin ? folderOfFormerLogin() : std::string()}) {
    if (earlier.empty() || platform::isMissing(earlier)) continue;
    if (platform::movePath(earlier, *folder, Existing::kKeep)) break;
    // Where nothing can be renamed, it can still be read.
    if (!platform::meansMissing(errno)) return earlier;
  }
  return folder;
}

bool createFolder(const std::string& folder) {
  return platform::createFolders(folder) || failFileOperation(Error::kFileError, folder);
}

bool retireUserFolder(const std::string& folder) {
  if (platform::isMissing(folder)) return true;
  const std::string former = joinPath(optionsFolder(), "Former Users");
  return createFolder(former) && (moveToFreeName(folder, joinPath(former, platform::fileName(folder))) ||
                                  failFileOperation(Error::kFileError, folder));
}

std::optional<Pack> loadKind(const std::string& folder, std::string_view stem, FileOrigin origin) {
  const std::string base = joinPath(folder, stem);
  auto pack = readKind(base, origin);
  if (!pack) failFileOperation(Error::kReadWriteFailed, base + ".xml");
  return pack;
}

Pack loadFolder(const std::string& folder, FileOrigin origin) {
  Pack options = Pack::record();
  for (const Kind& kind : kKinds) {
    const auto list = loadKind(folder, kind.fileStem, origin);
    if (!list || (*list && !options.putPack(kind.code, *list))) return {};
  }
  return options;
}

bool writeKind(const std::string& folder, std::string_view stem, PackView pack) {
  const std::string base = joinPath(folder, stem);
  const auto stream = newMemoryStream();
  const Pack copy = Pack::copyOf(pack);
  if (!stream || !copy || !xmlPackToXMLDataStream(copy.get(), XMLEncoding::kUTF8, true, stream)) {
    return fail(AccessError::kBadArgument);
  }
  const auto text = streams::readAll(stream);
  if (!text || !createFolder(folder)) return false;

  // File times are too coarse to tell the old cache from a new one after a crash.
  platform::removeFile(base + ".pack");
  if (!platform::replaceFile(base + ".xml", asText(*text))) {
    return failFileOperation(Error::kReadWriteFailed, base + ".xml");
  }
  if (const auto status = platform::fileStatus(base + ".xml")) writeCache(base + ".pack", pack, status->modified);
  return true;
}

}  // namespace options
