// The files that belong to an asset, and copies of assets. No state. A look-up that finds nothing reports no error.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "platform/com/interface_ptr.h"

class CPictaraSession;
struct CAppEnv;
struct IAsset;
struct IAssetTag;
struct ICatalog;

using AssetPtr = CInterfacePtr<IAssetAccess>;

inline constexpr CLSID CLSID_DCSConverter = "5B9E8EC0-CCC7-11D2-8FA0-0000C0E166DC"_guid;
inline constexpr CLSID CLSID_OPIConverter = "FCD43330-CD7C-11D2-8FA2-0000C0E166DC"_guid;

namespace conversion_name {
inline constexpr const char16_t* kGetPlates[] = {u"GetCyan", u"GetMagenta", u"GetYellow", u"GetBlack"};
inline constexpr char16_t kGetLowRes[] = u"GetLowRes";
inline constexpr char16_t kGetHiRes[] = u"GetHiRes";
}  // namespace conversion_name

/// The bridges that keep an asset's metadata in files beside it, in the order in which these files are listed. Other
/// modules that answer IExternalMetadata follow.
inline constexpr CLSID kSideFileBridges[] = {CLSID_TagFileBridge, CLSID_XmpFileBridge};

/// Which modules are asked.
enum class Modules { kActive, kAll };

AssetPtr convertAssetWithModule(CAppEnv* env, const CLSID& module, IAssetAccess* asset, const CXString& conversion,
                                Modules modules = Modules::kActive);
/// The OPI counterpart of an asset that cannot be opened.
AssetPtr getOPIFileOffline(CAppEnv* env, IAsset* asset, const CXString& conversion);
std::vector<AssetPtr> colorPlatesOf(CAppEnv* env, IAssetAccess* asset, Modules modules = Modules::kActive);
bool isAmong(IAssetAccess* file, std::span<const AssetPtr> files);
/// The files that hold the asset's metadata.
std::vector<AssetPtr> sideFilesOf(CAppEnv* env, IAssetAccess* asset, Modules modules = Modules::kActive);
/// All files that accompany the asset: the colour plates, then the metadata side files.
std::vector<AssetPtr> relatedFilesOf(CAppEnv* env, IAssetAccess* asset, Modules modules = Modules::kActive);

/// An empty counterpart of `source` in the container or, `withSourceContainer`, in a replica of its folders there.
/// A container on a server makes it in the name of the catalog's user.
AssetPtr createContainedAsset(IAssetAccess* container, IAssetAccess* source, ICatalog* catalog = nullptr,
                              bool withSourceContainer = false);
/// The same with the source's data. A failure leaves no file behind.
AssetPtr copyAssetInto(IAssetAccess* container, IAssetAccess* source, ICatalog* catalog = nullptr,
                       bool withSourceContainer = false);
/// Deletes what was made in vain, without touching the pending error.
void discardAsset(IAssetAccess* asset);

/// Only an asset with versions needs the right. A denial is reported.
bool checkTransferPermission(CPictaraSession* session, IAssetTag* record, IAssetAccess* asset);
std::optional<osFileSpec> localFilePath(IAssetAccess* asset);
/// Where a record's file lies or lay. One path can lead to the files of several cards, one after the other, and on
/// another computer to yet another one.
struct ReferencedFile {
  auto operator<=>(const ReferencedFile&) const = default;

  std::string path{};
  /// Empty for a file on a fixed disk of this computer.
  std::string medium{};
};
/// Nothing for an asset inside another one.
std::optional<ReferencedFile> referencedFile(CAppEnv* env, IAssetTag* record);
/// The same, or the file that holds the record's asset.
std::optional<ReferencedFile> outermostFile(CAppEnv* env, IAssetTag* record);
/// Where the reference leads that a record, or the category of a folder, has saved.
std::optional<ReferencedFile> outermostFile(IAsset* asset);
/// A path for the record's asset also on a server or inside another file. It ends with the asset's name, and is no path
/// on this computer. Empty where the asset has no name in a folder, as a slide.
std::string recordedPath(CAppEnv* env, IAssetTag* record, const CXString& assetName);
