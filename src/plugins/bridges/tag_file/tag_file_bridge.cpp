#include "plugins/bridges/tag_file/tag_file_bridge.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/bridges/tag_file/catalog_entries.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/store/asset_helpers.h"

namespace {

constexpr std::u16string_view kSuffix = u".tag";
constexpr uint64_t kLargestTagFile = 64 << 20;

/// None for any other kind of file.
Pack readTags(IAssetAccess* file) {
  const ErrorSilencer silence;
  const auto stream = filter::openData(file);
  const auto bytes = stream ? streams::readAll(stream, kLargestTagFile) : std::nullopt;
  Pack tags = bytes ? Pack::fromBytes(*bytes) : Pack();
  return tags.view().has(kCatalogEntriesKey) ? std::move(tags) : Pack();
}

bool isTagFile(IAssetAccess* asset, const CXString& name) { return name.endsWith(kSuffix) && readTags(asset); }

/// By a copy, which a store makes whole or not at all.
bool replaceTags(IAssetStoreMgr* stores, IAssetAccess* file, PackView tags) {
  const auto stream = newMemoryStream();
  CInterfacePtr<IAssetAccess> content;
  CXString name;
  return stores && stream && WritePackToStream(stream, tags) && SUCCEEDED(file->GetName(&name)) &&
         SUCCEEDED(stores->CreateStreamAssetAccess({.name = name, .data = stream}, content.out())) &&
         SUCCEEDED(file->CopyFrom(content));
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

HRESULT CPictara_Metadata::listRecord(IAssetAccess* asset, CatalogReference catalog, int32_t recordID, bool listed) {
  CInterfacePtr<IAssetAccess> file;
  if (const ErrorSilencer silence; FAILED(GetMetadataAsset(asset, file.out()))) return S_OK;

  const std::scoped_lock guard(writing_);
  const Pack before = readTags(file);
  if (!before) return S_OK;
  const Pack after = withRecordListed(before, catalog, recordID, listed);
  return toResult(
      after && (std::ranges::equal(after.bytes(), before.bytes()) || replaceTags(host<IAssetStoreMgr>(), file, after)));
}
