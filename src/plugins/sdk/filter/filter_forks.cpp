// The IPTC data that Macintosh files keep in their resource fork.
#include <algorithm>

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "plugins/sdk/metadata/embedded_metadata.h"

namespace {

// Reading takes the resource of this type at index 0 and writing replaces the first one, so both
// mean the same resource.
constexpr FourCC kIptcResource = "ANPA"_fcc;

}  // namespace

HRESULT CFilterModule::GetForkStream(IAssetAccess* asset, StreamMode mode, bool muteErrors, IDataStream** fork) {
  *fork = nullptr;
  // Without muting, the current mode is set once more, which changes nothing.
  const ErrorSilencer silence(muteErrors ? uerMode::kSilent : uerGetMode());
  return asset->OpenForkStream(mode, fork);
}

HRESULT CFilterModule::GetANPAResource(IAssetAccess* asset, bool withMarker, Handle* data) {
  CMacResFile fork;
  Handle resource = nullptr;
  if (!fork.Open(asset) || !fork.GetIndResource(kIptcResource, 0, &resource)) return E_FAIL;
  // The copy starts as the marker, or empty, and the resource is appended, so the marker comes
  // first. The caller gets this copy because `fork` ends with the method.
  OwnedHandle copy = OwnedHandle::copyOf(withMarker ? ByteSpan(metadata::kIptcMarker) : ByteSpan());
  return toResult(copy && ummAppendHdlToHdl(resource, copy) && copy.handOut(data));
}

// Puts the old data behind the marker into a memory asset, lets the IPTC filter write the record
// into that, and copies the result back into the fork without the marker.
HRESULT CFilterModule::WriteIPTCToResourceFork(IAssetInformation* record, IAssetAccess* asset) {
  OwnedHandle old;
  CInterfacePtr<IDataStream> fork;
  CInterfacePtr<IAssetAccess> datasets;
  // The old data is read first, so a fork without it fails before anything is opened for writing.
  if (FAILED(GetANPAResource(asset, true, old.out())) ||
      FAILED(GetForkStream(asset, StreamMode::kWrite, true, fork.out())) ||
      FAILED(CreateAssetFromHandle(old, fork, datasets.out())) ||
      FAILED(CallIptcReader(datasets, FilterDirection::kWrite, record))) {
    return E_FAIL;
  }

  const auto stream = filter::openData(datasets);
  const auto written = stream ? streams::readAll(stream) : std::nullopt;
  // Anything shorter than the marker must stop here, since `subspan` below may not start past the
  // end.
  if (!written || written->size() < metadata::kIptcMarker.size()) return E_FAIL;
  // Unchanged data leaves the file untouched.
  if (std::ranges::equal(*written, old.bytes())) return S_OK;
  return toResult(
      CMacResFile::ReplaceFirst(fork, kIptcResource, ByteSpan(*written).subspan(metadata::kIptcMarker.size())));
}
