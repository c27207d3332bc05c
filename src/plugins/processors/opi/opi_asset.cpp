/*
 * Works out the role of an asset and finds its counterpart. The constructor settles the role,
 * first by a reference inside the file and then by the names beside it. GetHiRes postpones the
 * search for a layout picture's fine file until it is asked for, and keeps what it finds in
 * counterpart_.
 */
#include "plugins/processors/opi/opi_asset.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "plugins/processors/opi/opi_names.h"
#include "plugins/sdk/store/companions.h"

namespace {

using AssetPtr = CInterfacePtr<IAssetAccess>;

CInterfacePtr<IDataStream> openData(IAssetAccess* asset) {
  CInterfacePtr<IDataStream> stream;
  return SUCCEEDED(asset->OpenDataStream(StreamMode::kRead, stream.out())) ? stream : nullptr;
}

/// A document can name any file of this machine, and only a picture may stand in for it.
bool isPicture(IAssetAccess* asset) {
  const auto stream = openData(asset);
  if (!stream) return false;
  if (DetectFileKind(stream)) return true;
  // The length of 82 makes ends_with compare the bytes at offsets 80 and 81.
  std::array<uint8_t, 82> head{};
  if (!streams::readAt(stream, 0, head)) return false;
  const std::string_view start(reinterpret_cast<const char*>(head.data()), head.size());
  return start.starts_with("8BPS") || start.ends_with("CT");
}

}  // namespace

bool COPIAsset::MayHaveRole(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  const auto stream = openData(asset);
  return (stream && DetectFileKind(stream)) || mayHaveLowRes(asset);
}

// The pairing is kept by reference and read again in GetHiRes, so the caller's object must outlive
// this one.
COPIAsset::COPIAsset(IAssetStoreMgr* stores, IAssetAccess* asset, const OpiPairing& pairing)
    : stores_(stores), asset_(asset), pairing_(pairing) {
  const ErrorSilencer quiet;
  if (const auto stream = openData(asset)) {
    if (auto reference = ReadReference(stream, nameOf(asset))) {
      reference_ = std::move(*reference);
      role_ = Role::kLayoutPicture;
      return;
    }
  }
  if (!pairing.handlePairs) return;
  counterpart_ = FindLowResByName(folderOf(asset), nameOf(asset), pairing.layoutExtension);
  if (counterpart_) role_ = Role::kFinePicture;
}

AssetPtr COPIAsset::GetLowRes() { return role_ == Role::kLayoutPicture ? asset_ : counterpart_; }

AssetPtr COPIAsset::GetHiRes() {
  if (role_ != Role::kLayoutPicture) return role_ == Role::kFinePicture ? asset_ : nullptr;
  if (counterpart_) return counterpart_;
  const ErrorSilencer quiet;
  const AssetPtr folder = folderOf(asset_);
  // A match by name goes before the file named in the reference, which is tried only when the
  // names lead nowhere.
  if (pairing_.handlePairs) {
    counterpart_ = FindHiResByName(folder, nameOf(asset_), pairing_.layoutExtension);
  }
  if (!counterpart_) counterpart_ = ResolveReference(folder);
  return counterpart_;
}

AssetPtr COPIAsset::ResolveReference(IAssetAccess* folder) const {
  const auto accepted = [this](const AssetPtr& found) {
    return found && !found->IsContainer() && !isSameAsset(found, asset_) && isPicture(found);
  };
  const CXString& name = reference_.name;
  AssetPtr found;
  if (name.startsWith(u"/") && SUCCEEDED(stores_->CreateFileAssetAccess(name, found.out())) && accepted(found)) {
    return found;
  }
  // The name may come from another system, so all three separators count: "Disk:Jobs:photo.tif"
  // gives "photo.tif". With no separator, npos + 1 is 0 and the name stays whole.
  const CXString last = name.substring(static_cast<uint32_t>(name.view().find_last_of(u"\\/:") + 1));
  found = findCompanion(folder, last);
  if (accepted(found)) return found;
  // From a layout folder the search goes up one level, and no further.
  if (!isLayoutFolder(folder)) return nullptr;
  found = findCompanion(folderOf(folder), last);
  return accepted(found) ? found : nullptr;
}
