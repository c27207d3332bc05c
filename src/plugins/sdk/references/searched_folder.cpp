#include "plugins/sdk/references/searched_folder.h"

#include "base/file/path.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/file_system.h"

namespace {

bool isOfKind(IAssetAccess* asset, SearchedFolder::Kind kind) {
  return kind == SearchedFolder::Kind::kFolder ? asset && asset->IsContainer() : isRegularFile(asset);
}

}  // namespace

bool isRegularFile(IAssetAccess* asset) {
  if (!asset) return false;
  CXString path;
  if (const auto file = queryInterface<IWinFileAssetAccess>(asset)) {
    const auto status = SUCCEEDED(file->GetPath(&path)) ? platform::fileStatus(nativePath(path)) : std::nullopt;
    return status && status->kind == platform::FileKind::kRegular;
  }
  uint32_t created = 0;
  uint32_t modified = 0;
  return !asset->IsContainer() && SUCCEEDED(asset->GetDates(&created, &modified));
}

CInterfacePtr<IAssetAccess> SearchedFolder::find(const CXString& name, Kind kind) const {
  CInterfacePtr<IAssetAccess> child;
  const bool isThere = SUCCEEDED(folder_->CreateChild(kFileAssetType, name, 0, child.out())) && isOfKind(child, kind);
  return isThere ? child : nullptr;
}

CInterfacePtr<IAssetAccess> SearchedFolder::findIgnoringCase(const CXString& name, Kind kind) {
  if (!listing_) listing_ = list();
  const auto [first, last] = listing_->equal_range(name);
  const auto found = std::find_if(first, last, [kind](const auto& item) { return isOfKind(item.second, kind); });
  return found == last ? nullptr : found->second;
}

SearchedFolder::Listing SearchedFolder::list() const {
  Listing listing;
  CInterfacePtr<IAssetParser> parser;
  if (FAILED(folder_->GetAssetParser(parser.out())) || !parser) return listing;
  CInterfacePtr<IAssetAccess> child;
  GUID type;
  while (parser->Next(child.out(), &type) == S_OK && child) {
    if (CXString name; SUCCEEDED(child->GetName(&name))) listing.emplace(name, child);
  }
  return listing;
}
