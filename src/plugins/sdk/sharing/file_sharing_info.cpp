#include "plugins/sdk/sharing/file_sharing_info.h"

#include <algorithm>

#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/system/system_paths.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/sharing/file_sharing_format.h"

namespace {

constexpr FourCC kIsMacintosh = "bMac"_fcc;
constexpr FourCC kEncoding = "Encd"_fcc;
constexpr FourCC kEntryType = "Type"_fcc;
constexpr std::pair<FourCC, std::string tVolConfig::*> kTextItems[] = {
    {"ZNam"_fcc, &tVolConfig::zoneName},
    {"SNam"_fcc, &tVolConfig::serverName},
    {"VNam"_fcc, &tVolConfig::volumeName},
    {"VPth"_fcc, &tVolConfig::volumePath},
};

// This machine's own 8-bit text is UTF-8.
CXString decoded(const tVolConfig& entry, std::string_view bytes) {
  if (entry.encoding == kEncodingCodePage) return bytes;
  return text::decode(entry.encoding, bytes).value_or(u"");
}

std::optional<std::string> encoded(const tVolConfig& entry, const CXString& name) {
  if (entry.encoding == kEncodingCodePage) return name.toUtf8();
  return text::encode(entry.encoding, name.view());
}

std::u16string replaced(std::u16string_view text, char16_t from, char16_t to) {
  std::u16string result(text);
  std::ranges::replace(result, from, to);
  return result;
}

bool climbsOut(std::string_view path) { return ("/" + std::string(path) + "/").find("/../") != std::string::npos; }

}  // namespace

CFileSharingInfo::CFileSharingInfo() : path_(platform::joinPath(nativePath(ospGetConfDir()), "FileSharing.info")) {}

std::vector<tVolConfig> CFileSharingInfo::Reload() {
  const std::scoped_lock guard(lock_);
  const auto status = platform::fileStatus(path_);
  if (status && modified_ != std::pair(status->modified.seconds, status->modified.nanoseconds)) {
    const auto text = platform::readFile(path_);
    volumes_ = parseVolumeList(text.value_or(""));
    if (text) modified_ = {status->modified.seconds, status->modified.nanoseconds};
  }
  return volumes_;
}

std::optional<std::string> CFileSharingInfo::pathOnVolume(bool macintosh, const CXString& server,
                                                          const CXString& volume, std::u16string_view below) {
  for (const tVolConfig& entry : Reload()) {
    const auto rest = encoded(entry, below);
    if (entry.isMacintosh == macintosh && rest && !climbsOut(*rest) &&
        equalIgnoringAsciiCase(entry.serverName, encoded(entry, server).value_or("")) &&
        equalIgnoringAsciiCase(entry.volumeName, encoded(entry, volume).value_or(""))) {
      return entry.volumePath + *rest;
    }
  }
  return std::nullopt;
}

std::optional<tVolConfig> CFileSharingInfo::volumeHolding(bool macintosh, std::string_view path) {
  for (const tVolConfig& entry : Reload()) {
    if (entry.isMacintosh == macintosh && path.starts_with(entry.volumePath) && !climbsOut(path)) return entry;
  }
  return std::nullopt;
}

std::optional<std::string> CFileSharingInfo::UNCToUnixPath(const CXString& networkName) {
  const PathParts parts = cruSplitPath_Unicode(replaced(networkName.view(), u'\\', u'/'));
  if (!parts.isUNC || (parts.folders.isEmpty() && parts.file.isEmpty())) return std::nullopt;
  const CXString below = parts.folders.isEmpty() ? parts.file : parts.folders + u'/' + parts.file;
  return pathOnVolume(false, parts.server, parts.share, below.view());
}

std::optional<std::string> CFileSharingInfo::MacPathToUnixPath(const CXString& server, const CXString& volume,
                                                               const CXString& path) {
  return pathOnVolume(true, server, volume, replaced(path.view(), u':', u'/'));
}

std::optional<CXString> CFileSharingInfo::UnixPathToUNCPath(std::string_view path) {
  const auto entry = volumeHolding(false, path);
  if (!entry) return std::nullopt;
  const std::string_view rest = path.substr(entry->volumePath.size());
  return decoded(*entry, "//" + entry->serverName + "/" + entry->volumeName + "/" + std::string(rest));
}

std::optional<MacLocation> CFileSharingInfo::UnixPathToMacPath(std::string_view path) {
  const auto entry = volumeHolding(true, path);
  if (!entry) return std::nullopt;
  return MacLocation{decoded(*entry, entry->zoneName), decoded(*entry, entry->serverName),
                     decoded(*entry, entry->volumeName),
                     replaced(decoded(*entry, path.substr(entry->volumePath.size())).view(), u'/', u':')};
}

bool CFileSharingInfo::UnixPathToMacName(std::string_view path, CXString* name) {
  const auto entry = volumeHolding(true, path);
  *name = decoded(entry.value_or(tVolConfig()), path.substr(path.rfind('/') + 1));
  return entry.has_value();
}

bool CFileSharingInfo::GetSFMZoneAndServer(CXString* zone, CXString* server) {
  const auto volumes = Reload();
  const auto entry = std::ranges::find_if(volumes, &tVolConfig::isMacintosh);
  if (entry == volumes.end()) return false;
  *zone = entry->zoneName.empty() ? CXString("*") : decoded(*entry, entry->zoneName);
  *server = decoded(*entry, entry->serverName);
  return true;
}

std::optional<MacVolume> CFileSharingInfo::FindSFMVolumeForPath(std::string_view path) {
  const auto entry = volumeHolding(true, path);
  if (!entry) return std::nullopt;
  return MacVolume{decoded(*entry, entry->volumeName), entry->volumePath};
}

Pack CFileSharingInfo::GetVolumeList() {
  Pack list = Pack::list();
  for (const tVolConfig& entry : Reload()) {
    Pack item = Pack::record();
    const bool built =
        std::ranges::all_of(
            kTextItems,
            [&](auto& text) { return item.putString(text.first, decoded(entry, entry.*text.second).view()); }) &&
        item.putGUID("GUID"_fcc, GUID::generate()) && item.putBool(kIsMacintosh, entry.isMacintosh) &&
        item.putLong(kEncoding, entry.encoding) && item.putLong("Escp"_fcc, 0) && item.putLong(kEntryType, 0);
    if (!built || !list.appendPack(item)) return {};
  }
  return list;
}

bool CFileSharingInfo::SaveVolumeList(PackView list) {
  std::vector<tVolConfig> volumes;
  for (const PackItem& item : list) {
    if (item.value.getLong(kEntryType).value_or(0) != 0) continue;
    tVolConfig& entry = volumes.emplace_back();
    entry.isMacintosh = item.value.getBool(kIsMacintosh).value_or(false);
    entry.encoding = item.value.getLong(kEncoding).value_or(kEncodingCodePage);
    for (const auto& [key, member] : kTextItems) {
      const auto value = encoded(entry, item.value.getString(key).value_or(u""));
      if (!value || value->find_first_of("\r\n") != value->npos) return fail(Error::kBadArgument);
      entry.*member = *value;
    }
  }
  const std::scoped_lock guard(lock_);
  modified_ = {};
  return platform::replaceFile(path_, formatVolumeList(volumes), platform::FilePrivacy::kOwnerOnly) ||
         failFileOperation(Error::kReadWriteFailed, path_);
}
