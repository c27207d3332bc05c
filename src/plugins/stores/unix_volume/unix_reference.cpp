/*
 * Handles both ends of one question: where a file on a share lies on the disk of its server. The
 * asking end packs the network name and the user into a request and hands it to the servers;
 * without an answer it builds a likely path below /home. The answering end tells two kinds of
 * request apart, has the sharing tables translate the name, and sends back a reply. Reply and
 * guess use the same keys for server, user and path, so the reference reads either one the same
 * way.
 */
#include "plugins/stores/unix_volume/unix_reference.h"

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/system/host.h"
#include "platform/system/accounts.h"

namespace {

constexpr FourCC kServer = "Srvr"_fcc;
constexpr FourCC kUser = "User"_fcc;
constexpr FourCC kStoredPath = "Unix"_fcc;  ///< The file server's own bytes.
constexpr FourCC kPath = "Locl"_fcc;
constexpr FourCC kNetworkName = "WPth"_fcc;
constexpr FourCC kShortNetworkName = "wPth"_fcc;  ///< In 8 bits. It tells requests of this kind from others.
constexpr size_t kLongestShortName = 255;

enum class UnixStoreError : int32_t { kEmptyReference = 1, kUnreadable = 3 };

bool putText(Pack& pack, FourCC key, std::string_view text) { return pack.put(key, pack_type::kText, bytesOf(text)); }

/// For a server that nobody can ask, the share is taken for the user's home folder.
Pack UnixRefFromHomeShare(const CXString& networkName, const CXString& user) {
  // For user anna, folders "clips" and file "a.mov" give /home/anna/clips/a.mov; without folders
  // it is /home/anna/a.mov, with no doubled slash.
  const PathParts parts = cruSplitPath_Unicode(networkName);
  CXString path = CXString(u"/home/") + user;
  if (!parts.folders.isEmpty()) path += CXString(u"/") + parts.folders;
  path += CXString(u"/") + parts.file;
  Pack reference = Pack::record();
  // A name that is no UNC path fails here, before anything is put, and the caller gets an empty
  // pack.
  const bool built = parts.isUNC && reference.putString(kServer, parts.server.view()) &&
                     reference.putString(kUser, user.view()) && reference.putString(kPath, path.view());
  return built ? std::move(reference) : Pack();
}

// The path goes in twice: as the raw bytes from the server and as text. GetPath and location read
// only the text.
Pack BuildUnixReplyPack(const CXString& user, const std::string& path) {
  Pack reply = Pack::record();
  const bool built = reply.putString(kServer, CXString(platform::hostName()).view()) &&
                     reply.putString(kUser, user.view()) && putText(reply, kStoredPath, path) &&
                     reply.putString(kPath, CXString(path).view());
  return built ? std::move(reply) : Pack();
}

}  // namespace

HRESULT CUnixFileAssetRef::reportUnreadable() const { return fail(UnixStoreError::kUnreadable); }

// Leaves *path as it was when the reference is empty or holds no path.
HRESULT CUnixFileAssetRef::GetPath(CXString* path) {
  if (!state()) return fail(UnixStoreError::kEmptyReference);
  const auto stored = state().getString(kPath);
  if (stored) *path = *stored;
  return toResult(stored.has_value());
}

std::optional<CXString> CUnixFileAssetRef::location() const {
  if (!state()) fail(UnixStoreError::kEmptyReference);
  const auto path = state().getString(kPath);
  if (!path) return std::nullopt;
  const auto server = state().getString(kServer);
  // Gives "nas:/home/anna/a.mov" when the server is known, else the path alone.
  return server ? CXString(*server) + u':' + *path : CXString(*path);
}

// Only the network name counts, so a file without one gets an empty pack. A server's answer goes
// before the guess.
Pack CUnixFileAssetRef::describe(const std::string&, const CXString& networkName) {
  if (networkName.isEmpty()) return {};
  Pack known = RequestUnixRefFromServer(networkName);
  return known ? std::move(known) : UnixRefFromHomeShare(networkName, osuGetUserName());
}

Pack CUnixFileAssetRef::RequestUnixRefFromServer(const CXString& networkName) {
  Pack request = Pack::record();
  // The cut at 255 bytes may split a character. That does not matter to answerUnixPathRequest,
  // which only tests that this key is there and takes the name from kNetworkName.
  const bool built = putText(request, kShortNetworkName, networkName.toUtf8().substr(0, kLongestShortName)) &&
                     request.putString(kNetworkName, networkName.view()) &&
                     request.putString(kUser, osuGetUserName().view());
  return built ? askServers(request) : Pack();
}

Pack answerUnixPathRequest(CFileSharingInfo& sharing, PackView request) {
  // The user is copied into the reply, so a request without one gets no answer.
  const auto user = request.getString(kUser);
  if (!user) return {};
  std::optional<std::string> path;
  if (request.has(kShortNetworkName)) {
    const auto networkName = request.getString(kNetworkName);
    if (networkName) path = sharing.UNCToUnixPath(*networkName);
  } else {
    const auto server = request.getString("MSrv"_fcc);
    const auto volume = request.getString("MVol"_fcc);
    const auto macPath = request.getString("MPat"_fcc);
    // This kind needs all three parts; if one is missing, path stays unset and the answer is
    // empty.
    if (server && volume && macPath) path = sharing.MacPathToUnixPath(*server, *volume, *macPath);
  }
  return path ? BuildUnixReplyPack(*user, *path) : Pack();
}
