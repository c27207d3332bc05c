// Conversions that other machines ask this one for. A request is a record: the message, the parameters, the reference
// of the asset as its record holds it and, if known, the record's resolutions and its exported IPTC data.
#include "base/error/error.h"
#include "base/file/volumes.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "plugins/processors/pixel/pixel_converter.h"
#include "plugins/sdk/processor/parameters.h"
#include "plugins/sdk/store/asset_helpers.h"

namespace {

// The keys are shared with the machines that send requests, so changing one makes their records
// unreadable here.
constexpr FourCC kMessageKey = "Mess"_fcc;
constexpr FourCC kAssetKey = "ARef"_fcc;
constexpr FourCC kHorizontalResolutionKey = "ResH"_fcc;
constexpr FourCC kVerticalResolutionKey = "ResV"_fcc;
constexpr FourCC kIptcKey = "IPTC"_fcc;
constexpr auto kConvertMessage = static_cast<int32_t>("Conv"_fcc);

// Rebuilds the asset from its serialized reference. An empty reference and a failure at any step
// all give null, so the caller needs a single test.
CInterfacePtr<IAssetAccess> openAsset(IAssetStoreMgr* stores, ByteSpan reference) {
  CInterfacePtr<IAsset> asset;
  CInterfacePtr<IAssetAccess> access;
  if (reference.empty() || FAILED(stores->NewAsset(asset.out())) ||
      FAILED(asset->LoadFromStream(newMemoryStream(reference))) || FAILED(asset->GetAssetAccess(0, access.out()))) {
    return nullptr;
  }
  return access;
}

/// Whether the asset, or the file that holds it, lies on a disk of this machine.
bool IsLocallyReadable(IAssetAccess* asset) {
  // A file is judged by the drive of its path. An asset inside another one passes the question to
  // its container, through any depth of nesting, until a file answers. An asset that is neither
  // counts as not local, and so does a failed call.
  if (const auto file = queryInterface<IWinFileAssetAccess>(asset)) {
    CXString path;
    return SUCCEEDED(file->GetPath(&path)) && GetDriveType_Unicode(path) != DriveType::kRemote;
  }
  const auto member = queryInterface<IAssetAccessInAsset>(asset);
  CInterfacePtr<IAssetAccess> container;
  return member && SUCCEEDED(member->GetContainerAsset(container.out())) && IsLocallyReadable(container);
}

CInterfacePtr<IDataStream> newTemporaryStream() {
  const auto file = newFileRef();
  CInterfacePtr<IDataStream> stream;
  if (!file || FAILED(file->makeTemporary(nullptr))) return nullptr;
  // Without a stream nobody would learn of the file, so it is deleted at once.
  if (FAILED(file->openStream(StreamMode::kReadWrite, stream.out()))) file->deleteFile();
  return stream;
}

/// Parameters may leave the resolution to the record.
void completeResolution(CParameters& parameters, PackView request) {
  constexpr double kDefault = 150;
  // A resolution of 1 or more stands. Otherwise the larger of the two recorded values is taken,
  // and a missing one counts as 150: 72 across with nothing down gives 150.
  if (parameters.resolution >= 1) return;
  parameters.resolution = std::max(request.getDouble(kHorizontalResolutionKey).value_or(kDefault),
                                   request.getDouble(kVerticalResolutionKey).value_or(kDefault));
}

}  // namespace

// Null alone does not tell why there is no result. isReachable is written only once the asset has
// been opened, so the caller has to set it to true beforehand for earlier failures to count as
// failures.
CInterfacePtr<IDataStream> CPixelConverter::convertForClient(IDataStream* stream, bool* isReachable) {
  // The request only looks into this pack, which therefore has to live until the conversion is
  // over.
  const Pack pack = ReadPackFromStream(stream);
  const PackView request = pack;
  const auto message = request.getLong(kMessageKey);
  if (!message) return nullptr;
  if (message != kConvertMessage) {
    fail(PixelError::kBadParameters, *message);
    return nullptr;
  }
  const auto text = request.getString(kParameterTextKey);
  auto parameters = text ? CParameters::read(*text) : std::nullopt;
  const auto asset = parameters ? openAsset(stores(), request[kAssetKey].data()) : nullptr;
  if (!asset) return nullptr;
  *isReachable = IsLocallyReadable(asset);
  if (!*isReachable) return nullptr;

  completeResolution(*parameters, request);
  const ByteSpan iptc = request[kIptcKey].data();
  const PictureDescription description{.iptc = iptcDatasetsIn({iptc.begin(), iptc.end()})};
  const auto result = newTemporaryStream();
  return result && ConvertPixels(host<IFilterMgr>(), asset, *parameters, description, result) ? result : nullptr;
}

HRESULT CPixelConverter::OpenRemoteStream(const CLSID& module, const CXString&, IDataStream* request, StreamMode,
                                          IDataStream** stream) {
  *stream = nullptr;
  if (module != CLSID_PixelConverter || !request) return E_FAIL;
  // Held for the whole conversion, so one converter serves remote requests one after another.
  const std::scoped_lock guard(remoteLock_);
  bool isReachable = true;
  const auto converted = convertForClient(request, &isReachable);
  // An asset that is not on a local disk is no failure: the answer is S_OK with a null stream,
  // which callers have to test for.
  return isReachable ? converted.handOut(stream) : S_OK;
}

HRESULT CPixelConverter::HandleRemoteRequest(const CLSID& module, const CXString& client, IDataStream* request,
                                             IDataStream* reply) {
  CInterfacePtr<IDataStream> converted;
  // The reply is touched only after a successful conversion. It is emptied first so that no older,
  // longer content trails the new file.
  return toResult(SUCCEEDED(OpenRemoteStream(module, client, request, StreamMode::kRead, converted.out())) &&
                  converted && SUCCEEDED(reply->setPosition(0)) && SUCCEEDED(reply->setSize(0)) &&
                  streams::copyAll(converted, reply));
}
