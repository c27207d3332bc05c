/*
 * Reads a request pack, maps the path in it and writes a reference pack as the reply. A Macintosh
 * path for this server goes first and becomes a local path, from which a full reference is built.
 * Otherwise a Unix path becomes a network name, which is all that the pack then holds.
 */
#include "plugins/stores/file/remote_request.h"

#include "base/error/error.h"
#include "interfaces/values/data_stream.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/stores/file/reference_pack.h"

namespace {

/// Older clients send a Pascal string in the Macintosh encoding under a key of its own.
std::optional<std::u16string> macText(PackView request, FourCC key, FourCC pascalKey) {
  if (request.has(key)) return request.getString(key);
  const ByteSpan pascal = request[pascalKey].data();
  if (pascal.empty()) return std::nullopt;
  const std::string_view bytes(reinterpret_cast<const char*>(pascal.data()), pascal.size());
  // The first byte is the length: of 3, a, b, c, d this takes "abc". A length beyond the data is
  // cut to what is there.
  return text::decode(kEncodingMacRoman, bytes.substr(1, pascal[0]));
}

/// This machine's Macintosh server name, when the request is meant for it.
std::optional<CXString> addressedServer(CFileSharingInfo& sharing, PackView request) {
  const auto wanted = macText(request, "mSrv"_fcc, "MSrv"_fcc);
  const CXString wantedZone = macText(request, "mZon"_fcc, "MZon"_fcc).value_or(u"");
  CXString zone;
  CXString server;
  if (!wanted || !sharing.GetSFMZoneAndServer(&zone, &server)) return std::nullopt;
  if (wantedZone == "*" || zone == "*" || (wantedZone == zone && CXString(*wanted) == server)) return server;
  return std::nullopt;
}

Pack ReferencePackFromUnixPath(CFileSharingInfo& sharing, PackView request) {
  const ByteSpan bytes = request["ULcP"_fcc].data();
  // Unix names need not be valid UTF-8, so the raw bytes go first, unconverted. The text is tried
  // only if they give no network name.
  auto networkName = sharing.UnixPathToUNCPath(std::string(bytes.begin(), bytes.end()));
  if (!networkName) {
    networkName = sharing.UnixPathToUNCPath(CXString(request.getString("uLcP"_fcc).value_or(u"")).toUtf8());
  }
  Pack pack = Pack::record();
  return networkName && pack.putString(reference_key::kNetworkName, networkName->view()) ? std::move(pack) : Pack();
}

}  // namespace

bool answerPathRequest(CFileSharingInfo& sharing, IDataStream* requestStream, IDataStream* reply) {
  const Pack request = ReadPackFromStream(requestStream);
  if (!request || FAILED(reply->setSize(0))) return false;

  const auto server = addressedServer(sharing, request);
  const std::u16string macPath = macText(request, "mLcP"_fcc, "MLcP"_fcc).value_or(u"");
  // "Disk:Folder:File" splits into the volume "Disk" and the rest "Folder:File". Once here, the
  // Unix path is no longer tried.
  if (const size_t colon = macPath.find(u':'); server && colon != macPath.npos) {
    const auto path = sharing.MacPathToUnixPath(*server, macPath.substr(0, colon), macPath.substr(colon + 1));
    return !path || WritePackToStream(reply, BuildReferencePack(*path, *VolumeTable::current()));
  }
  const Pack reference = ReferencePackFromUnixPath(sharing, request);
  return reference && WritePackToStream(reply, reference);
}
