/*
 * Builds the packs that tell a Macintosh where a file lies, one function for each way of knowing
 * the file: a shared volume here, a server's volume list, a network name or a removable medium.
 * All collect their values through Builder, which gives up the whole pack if one value fails. The
 * richest pack comes from a shared volume, with a mount record and, where known, file ID, type and
 * creator. Requests from other machines are answered with the same functions.
 */
#include "plugins/stores/mac_volume/mac_reference_pack.h"

#include <algorithm>

#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/file/path.h"
#include "base/system/host.h"
#include "plugins/sdk/mac/mac_file_info.h"

using namespace mac_reference_key;

namespace {

constexpr char16_t kAnyZone[] = u"*";

/// Collects items, and answers no pack when one of them could not be put.
class Builder {
 public:
  Builder& text(FourCC key, const CXString& value) { return note(pack_.putString(key, value.view())); }
  Builder& number(FourCC key, uint32_t value) { return note(pack_.putLong(key, static_cast<int32_t>(value))); }
  Builder& yes(FourCC key) { return note(pack_.putBool(key, true)); }
  Builder& bytes(FourCC key, FourCC type, ByteSpan value) { return note(pack_.put(key, type, value)); }

  // An empty zone becomes "*". The address is an extra: without a resolver, or when the name
  // cannot be resolved, the pack is still good and no error is reported.
  Builder& server(const CXString& zone, const CXString& name, IRemoteModule* servers) {
    text(kZone, zone.isEmpty() ? CXString(kAnyZone) : zone).text(kServer, name);
    const ErrorSilencer quiet;
    const auto resolver = queryInterface<IRemoteModule2>(servers);
    CXString address;
    if (resolver && SUCCEEDED(resolver->ResolveServerAddress(name, &address)) && !address.isEmpty()) {
      text(kServerAddress, address);
    }
    return *this;
  }
  Builder& place(const CXString& volume, const MacPath& path) {
    return text(kVolume, volume).text(kFolders, path.folders).text(kFile, path.file);
  }

  // Moves the pack out, so this has to be the last call on a builder.
  Pack take() { return built_ ? std::move(pack_) : Pack(); }

 private:
  // One failure is remembered for good; later puts still run but cannot make the pack valid again.
  Builder& note(bool succeeded) {
    built_ = built_ && succeeded;
    return *this;
  }

  Pack pack_ = Pack::record();
  bool built_ = true;
};

/// 0 for a file without one.
FourCC codeOf(const CXString& text) {
  const auto bytes = text::encode(kEncodingMacRoman, text.view());
  return bytes && bytes->size() == sizeof(FourCC)
             ? loadValue<FourCC>(reinterpret_cast<const uint8_t*>(bytes->data()), ByteOrder::kBig)
             : 0;
}

// "A:B:c" gives the folders "A:B" and the file "c". Without a colon the whole path is the file.
MacPath splitMacPath(const CXString& path) {
  const int32_t colon = path.lastIndexOf(u':');
  if (colon == CXString::kNotFound) return {{}, path};
  return {path.substring(0, colon), path.substring(colon + 1)};
}

}  // namespace

std::vector<uint8_t> MakeAfpMountRecord(const CXString& zone, const CXString& server, const CXString& volume,
                                        const CXString& user) {
  // The fixed part and six offsets take 24 bytes, and the fields 33 + 32 + 28 + 32 + 9 + 9 = 143.
  // Whoever changes a field size must change this too.
  constexpr uint16_t kLength = 167;
  constexpr uint16_t kClearTextPassword = 2;
  struct Field {
    uint16_t size;
    CXString text{};
  };
  // Each size includes the length byte, so a zone has at most 32 characters and a volume 27. The
  // last two fields stay empty.
  const Field fields[] = {{33, zone}, {32, server}, {28, volume}, {32, user}, {9}, {9}};

  ByteWriter record(ByteOrder::kBig);
  record.u16(kLength).text("afpm").zeros(4).u16(kClearTextPassword);
  // The first field follows the 12 bytes written above and the six offsets of 2 bytes. The offsets
  // come out as 24, 57, 89, 117, 149 and 158.
  uint16_t offset = 24;
  for (const Field& field : fields) {
    record.u16(offset);
    offset += field.size;
  }
  for (const Field& field : fields) {
    // Mac Roman has one byte for each character, so the cut cannot split one, and the count of
    // zeros below cannot become negative.
    const std::string text = text::encode(kEncodingMacRoman, field.text.view()).value_or("").substr(0, field.size - 1);
    record.u8(static_cast<uint8_t>(text.size())).text(text).zeros(field.size - 1 - text.size());
  }
  return record.take();
}

Pack MacRefFromSFMPath(CFileSharingInfo& sharing, const std::string& path, const CXString& user,
                       IRemoteModule* servers) {
  CXString zone;
  CXString server;
  // The file is looked up only if this machine has a zone and server to name.
  const auto file =
      sharing.GetSFMZoneAndServer(&zone, &server) ? GetSFMFileInfo(sharing, path) : std::optional<MacFileInfo>();
  if (!file) return {};
  Builder pack;
  pack.server(zone, server, servers)
      .bytes(kMountRecord, pack_type::kByte, MakeAfpMountRecord(zone, server, file->volumeName, user))
      .place(file->volumeName, file->path)
      .number(kParentID, file->parentID);
  // Without this information the reference still has volume, path and parent ID, but no file ID,
  // type, creator or dates.
  if (file->afp) {
    pack.number(kVolumeDate, file->volumeDate)
        .number(kFileID, file->afp->id)
        .number(kType, codeOf(file->afp->finder.type))
        .number(kCreator, codeOf(file->afp->finder.creator))
        .number(kFileDate, file->fileDate);
  }
  return pack.take();
}

Pack MacRefFromUnixPath(CFileSharingInfo& sharing, const std::string& path, const CXString& user,
                        IRemoteModule* servers) {
  const auto found = sharing.UnixPathToMacPath(path);
  if (!found) return {};
  // The volume list gives names only, so there is no mount record and no ID here.
  return Builder()
      .server(found->zone, found->server, servers)
      .text(kUser, user)
      .place(found->volume, splitMacPath(found->path))
      .take();
}

Pack MacRefFromUNCPath(const CXString& networkName, IRemoteModule* servers) {
  const PathParts parts = cruSplitPath_Unicode(networkName);
  if (!parts.isUNC) return {};
  std::u16string folders(parts.folders.view());
  // Macintosh paths separate folders by colons: "A/B" becomes "A:B".
  std::ranges::replace(folders, u'/', u':');
  Builder pack;
  pack.server(kAnyZone, parts.server, servers);
  // An unknown user just leaves the key out.
  if (CXString user; osuGetCurrentUser(&user)) pack.text(kUser, user);
  return pack.place(parts.share, {folders, parts.file}).take();
}

Pack MacRefFromLocalVolume(const VolumeTable& volumes, const std::string& path) {
  constexpr std::string_view kDiscDriver = ".AppleCD";
  const DriveType type = volumes.volumeOf(path).type;
  // A volume of unknown type counts as ejectable. For other types, such as a fixed disk, the
  // answer is empty.
  const bool isEjectable = type == DriveType::kUnknown || type == DriveType::kRemovable || type == DriveType::kOptical;
  const auto file = isEjectable ? GetLocalVolumeInfo(volumes, path) : std::nullopt;
  if (!file) return {};
  Builder pack;
  pack.yes(kIsEjectable);
  if (type == DriveType::kOptical) pack.bytes(kDriver, pack_type::kText, bytesOf(kDiscDriver));
  return pack.number(kVolumeDate, file->volumeDate)
      .place(file->volumeName, file->path)
      .number(kFileDate, file->fileDate)
      .take();
}

// Tries three ways in turn: a network name that leads to a shared volume of this computer, then
// the path given as raw bytes, then the path given as text. Any step that finds nothing falls
// through to the next, and the result of the last is returned even if empty.
Pack answerMacPathRequest(CFileSharingInfo& sharing, PackView request, IRemoteModule* servers) {
  const auto networkName = request.getString(kNetworkName);
  const auto user = request.getString(kUser);
  if (networkName && user) {
    std::u16string name = *networkName;
    // Names may come with backslashes; they are made slashes before the name is split and looked
    // up.
    std::ranges::replace(name, u'\\', u'/');
    const bool isOurs = fsuIsThisComputer(cruSplitPath_Unicode(name).server);
    const auto path = isOurs ? VolumeTable::current()->UNCPathToLocalPath(name) : std::nullopt;
    if (Pack pack = path ? MacRefFromSFMPath(sharing, *path, *user, servers) : Pack()) return pack;
  }

  // A request without a user is answered in the name of this machine's own user.
  const CXString owner = user ? CXString(*user) : osuGetUserName();
  const ByteSpan bytes = request["ULcP"_fcc].data();
  if (Pack pack = MacRefFromUnixPath(sharing, std::string(bytes.begin(), bytes.end()), owner, servers)) return pack;
  return MacRefFromUnixPath(sharing, CXString(request.getString("uLcP"_fcc).value_or(u"")).toUtf8(), owner, servers);
}
