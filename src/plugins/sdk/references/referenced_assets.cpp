/*
 * Turns the paths that a document mentions into the assets found for them. `CreateInstance` fills
 * a new collection once through `AddReferences`; after that it is only read. The folders around
 * the document are gathered first and serve all the paths of the list. A path that starts with a
 * slash is tried as it stands, and failing that, its last component is looked for in those
 * folders.
 */
#include "plugins/sdk/references/referenced_assets.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/sdk/references/searched_folder.h"
#include "plugins/sdk/store/companions.h"

namespace {

using Asset = CInterfacePtr<IAssetAccess>;

void addFolderOf(IAssetAccess* asset, std::vector<SearchedFolder>& folders) {
  Asset folder;
  if (asset->GetContainer(folder.out()) != S_OK || !folder) return;
  const auto isKnown = [&](const SearchedFolder& each) { return isSameAsset(each.access(), folder); };
  // The order of this list is the order of the search. A folder that is reached twice keeps its
  // first place.
  if (std::ranges::none_of(folders, isKnown)) folders.emplace_back(folder);
}

/// Beside the document, and beside the file in which it lies.
std::vector<SearchedFolder> foldersOf(IAssetAccess* document) {
  std::vector<SearchedFolder> folders;
  if (!document) return folders;
  addFolderOf(document, folders);
  // Other interfaces are asked of what is wrapped: to answer them itself, the wrapper would try copies in every store.
  Asset source(document);
  if (const auto wrapper = queryInterface<IMultiTypeAsset>(document)) {
    if (FAILED(wrapper->GetSourceAccess(source.out())) || !source) return folders;
    addFolderOf(source, folders);
  }
  Asset container;
  const auto inside = source.as<IAssetAccessInAsset>();
  if (inside && SUCCEEDED(inside->GetContainerAsset(container.out())) && container) addFolderOf(container, folders);
  return folders;
}

/// The last component of a path of any system; empty for a bare name, which leads nowhere.
CXString fileNameIn(std::u16string_view path) {
  const auto behind = [&](size_t separator) { return CXString(path.substr(separator + 1)); };
  // The slash decides first, because names in such a path may contain colons and backslashes:
  // `/a/b:c` gives `b:c`.
  if (path.starts_with(u'/')) return behind(path.rfind(u'/'));
  constexpr size_t kBehindDrive = 1;
  // A colon at index 1 follows a drive letter, so `C:\a\b.psd` goes on to the loop below, while
  // `Disk:a:b.psd` gives `b.psd` here.
  if (const size_t colon = path.rfind(u':'); colon != path.npos && colon != kBehindDrive) return behind(colon);
  for (const char16_t separator : {u'\\', u'/'}) {
    if (const size_t last = path.rfind(separator); last != path.npos) return behind(last);
  }
  return {};
}

Asset FindReferencedFile(IAssetStoreMgr* stores, std::u16string_view path, std::vector<SearchedFolder>& folders) {
  Asset file;
  // Something other than a regular file at that path doesn't count, and the search goes on by
  // name.
  if (path.starts_with(u'/') && SUCCEEDED(stores->CreateFileAssetAccess(CXString(path), file.out())) &&
      isRegularFile(file)) {
    return file;
  }
  const CXString name = fileNameIn(path);
  if (name.isEmpty()) return nullptr;
  // Every folder is tried for the exact name before case is ignored in any, so an exact match in a
  // later folder wins over a near one in an earlier folder.
  for (const SearchedFolder& folder : folders) {
    if (file = folder.find(name); file) return file;
  }
  for (SearchedFolder& folder : folders) {
    if (file = folder.findIgnoringCase(name); file) return file;
  }
  return nullptr;
}

}  // namespace

HRESULT CReferencedAssets::CreateInstance(IAssetStoreMgr* stores, IAssetAccess* document, const CXString& references,
                                          IAssetAccessCollection** assets) {
  const auto made = makeObject<CReferencedAssets>();
  made->AddReferences(stores, document, references);
  return made.handOut(assets);
}

void CReferencedAssets::AddReferences(IAssetStoreMgr* stores, IAssetAccess* document, std::u16string_view references) {
  const ErrorSilencer silence;
  std::vector<SearchedFolder> folders = foldersOf(document);
  while (!references.empty()) {
    // Lines are taken from the end. For `a\r\nb` the first round yields `b` and leaves `a\r`, the
    // second yields an empty path, which is skipped, and the third yields `a`. A file that is
    // named twice is listed twice.
    const size_t lineBreak = references.find_last_of(u"\r\n");
    const size_t start = lineBreak == references.npos ? 0 : lineBreak + 1;
    const std::u16string_view path = references.substr(start);
    if (const Asset file = path.empty() ? nullptr : FindReferencedFile(stores, path, folders)) assets_.push_back(file);
    // Without a break left, `lineBreak` is npos and would keep the whole text, so a length of 0
    // ends the loop.
    references = references.substr(0, start == 0 ? 0 : lineBreak);
  }
}

HRESULT CReferencedAssets::GetCount(int32_t* count) {
  *count = static_cast<int32_t>(assets_.size());
  return S_OK;
}

HRESULT CReferencedAssets::GetItem(int32_t index, IAssetAccess** asset) {
  if (index < 0 || index >= std::ssize(assets_)) return E_INVALIDARG;
  // The temporary pointer holds a reference of its own to hand out, so the collection keeps the
  // asset.
  return CInterfacePtr<IAssetAccess>(assets_[index]).handOut(asset);
}
