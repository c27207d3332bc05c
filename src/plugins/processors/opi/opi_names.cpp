/*
 * Pairs the two files of a picture by name alone. Both searches try the "layouts" folder first and
 * then fall back to the rule of the added extension, which works within one folder. findPicture
 * serves both directions; only the folder and the list of extensions differ.
 */
#include "plugins/processors/opi/opi_names.h"

#include <span>

#include "plugins/sdk/store/companions.h"

namespace {

using AssetPtr = CInterfacePtr<IAssetAccess>;

constexpr char16_t kLayoutFolder[] = u"layouts";
constexpr const char16_t* kLayoutExtensions[] = {u".eps", u".tif"};
constexpr const char16_t* kFineExtensions[] = {u".eps", u".tif", u".pdf"};

/// Of that name, or else with one of the extensions.
AssetPtr findPicture(IAssetAccess* folder, const CXString& name, std::span<const char16_t* const> extensions) {
  if (AssetPtr found = findCompanion(folder, name)) return found;
  const int32_t dot = name.lastIndexOf(u'.');
  // Cuts at the last dot only: "a.b.tif" gives "a.b", and then "a.b.eps" is tried.
  const CXString base = dot < 0 ? name : name.substring(0, dot);
  // A name such as ".eps" has nothing before its dot, and would otherwise match a file named by an
  // extension alone.
  if (base.isEmpty()) return nullptr;
  for (const char16_t* extension : extensions) {
    if (AssetPtr found = findCompanion(folder, base + CXString(extension))) return found;
  }
  return nullptr;
}

}  // namespace

bool isLayoutFolder(IAssetAccess* folder) { return folder && nameOf(folder) == kLayoutFolder; }

bool mayHaveLowRes(IAssetAccess* asset) { return mayHaveCompanion(asset, kLayoutFolder); }

AssetPtr FindLowResByName(IAssetAccess* folder, const CXString& name, const CXString& layoutExtension) {
  if (const AssetPtr layouts = findCompanion(folder, kLayoutFolder); layouts && layouts->IsContainer()) {
    if (AssetPtr found = findPicture(layouts, name, kLayoutExtensions)) return found;
  }
  // Added to the whole name and not put in place of its extension: "pic.tif" with ".lay" gives
  // "pic.tif.lay".
  return layoutExtension.isEmpty() ? nullptr : findCompanion(folder, name + layoutExtension);
}

AssetPtr FindHiResByName(IAssetAccess* folder, const CXString& name, const CXString& layoutExtension) {
  if (isLayoutFolder(folder)) {
    // The fine picture lies one level up, in the folder that holds "layouts".
    if (AssetPtr found = findPicture(folderOf(folder), name, kFineExtensions)) return found;
  }
  if (!name.endsWith(layoutExtension, kCompareIgnoreCase)) return nullptr;
  return findCompanion(folder, name.substring(0, name.length() - layoutExtension.length()));
}
