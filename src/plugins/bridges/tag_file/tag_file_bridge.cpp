#include "plugins/bridges/tag_file/tag_file_bridge.h"

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

constexpr std::u16string_view kSuffix = u".tag";
constexpr FourCC kMetadataKey = "CMet"_fcc;
constexpr uint64_t kLargestTagFile = 64 << 20;

bool isTagFile(IAssetAccess* asset, const CXString& name) {
  if (!name.endsWith(kSuffix)) return false;
  const ErrorSilencer silence;
  const auto stream = filter::openData(asset);
  const auto bytes = stream ? streams::readAll(stream, kLargestTagFile) : std::nullopt;
  return bytes && Pack::fromBytes(*bytes).view().has(kMetadataKey);
}

HRESULT findSibling(IAssetAccess* asset, const CXString& name, IAssetAccess** sibling) {
  CInterfacePtr<IAssetAccess> folder;
  if (asset->GetContainer(folder.out()) != S_OK || !folder) return E_FAIL;
  return toResult(SUCCEEDED(folder->CreateChild(kFileAssetType, name, 0, sibling)));
}

}  // namespace

HRESULT CPictara_Metadata::Convert(IAssetAccess* asset, uint32_t, const CXString& conversion, IAssetAccess** result) {
  const bool toTagFile = conversion == conversion_name::kGetMetadata;
  if (!toTagFile && conversion != conversion_name::kGetAsset) return fail(TagFileError::kUnknownConversion, conversion);
  CXString name;
  if (FAILED(asset->GetName(&name)) || isTagFile(asset, name) == toTagFile) return E_FAIL;
  return findSibling(asset, toTagFile ? name + kSuffix : name.substring(0, name.length() - kSuffix.size()), result);
}

HRESULT CPictara_Metadata::IsMetadataAsset(IAssetAccess* asset, bool* isSideFile) {
  CXString name;
  if (FAILED(asset->GetName(&name))) return E_FAIL;
  *isSideFile = isTagFile(asset, name);
  return S_OK;
}

HRESULT CPictara_Metadata::GetMetadataAsset(IAssetAccess* asset, IAssetAccess** sideFile) {
  return Convert(asset, 0, conversion_name::kGetMetadata, sideFile);
}
