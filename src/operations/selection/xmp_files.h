// XMP files, in which other programs keep ratings and developments. They differ from other side files: one may describe
// several assets, such as a raw picture and its JPEG, and has a record of its own once it is cataloged.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "operations/selection/asset_files.h"

bool isXmpFile(IAssetAccess* file);

/// Tells which XMP files are needed where they are. Reads each folder once.
class XmpFileUse {
 public:
  /// The names of the assets beside the file that it describes, as they were when the folder was read. Nothing when it
  /// cannot be read. The file itself need not be there.
  std::optional<std::vector<std::string>> assetsOf(const std::string& xmpPath);
  /// To be called for a file that has been made since its folder was read.
  void add(const std::string& path);
  /// Whether the file describes an asset beside it, other than `except`. True for a file that is out of sight.
  bool describesAny(IAssetAccess* xmpFile, IAssetAccess* except = nullptr);

 private:
  using Names = std::set<std::string, std::less<>>;

  std::map<std::string, Names> folders_;
};

/// Whether a side file that waits under the new name of `asset` describes something else. `own` are the asset's side
/// files under its former name.
bool isForeignSideFile(IAssetAccess* file, IAssetAccess* asset, std::span<const AssetPtr> own);
/// Another file that holds the same data under the file's new name already.
AssetPtr findSameXmpFile(IAssetAccess* folder, const CXString& name, IAssetAccess* file);

/// The records that name a file, and the file's modification ID.
struct FileRecords {
  std::vector<int32_t> ids{};
  CXString state{};
  /// False when the catalog gives no answer. Then some may name the file.
  bool areKnown = false;
  /// There are others, which this user may not see. Only `ShownElsewhere` asks for them.
  bool someAreHidden = false;

  bool areNone() const { return areKnown && ids.empty() && !someAreHidden; }
};

/// A catalog whose records may name a file.
struct CatalogPlace {
  CAppEnv* env = nullptr;
  CInterfacePtr<ICatalog> catalog{};
  CInterfacePtr<ICategories> categories{};
  /// What shows the catalog with others, whose records may name the same files. Null if it is alone.
  CInterfacePtr<IAssetTagSuperCollection> shownIn{};
  /// Only in another window. Its ID may be that of a catalog here.
  bool isElsewhere = false;

  /// This one comes first. On the main thread, the local catalogs of other windows come last. `ShownElsewhere` also
  /// asks the served ones.
  std::vector<CatalogPlace> withThoseBeside() const;
  FileRecords recordsOf(IAssetAccess* file) const;
  /// Whether the record names the place of the file, but certainly means another one that lay there before. The catalog
  /// may not know yet where that is now.
  bool isOfFormerFile(int32_t id, IAssetAccess* file) const;
  /// Whether a record here or beside it names a file that has just been made. It means one that has gone, perhaps only
  /// into another folder, and would show this one in its place.
  bool awaits(IAssetAccess* newFile) const;
  /// For a file that has been moved or renamed to `file` since, or whose contents have changed there.
  /// `stateOfContents` is what lay inside it was known by, when the program itself has taken something out.
  bool pointAt(const FileRecords& records, IAssetAccess* file, bool contentsChanged = false,
               const std::optional<CXString>& stateOfContents = {}) const;
  /// The records of a file that the asset lies in learn that its contents have changed.
  HRESULT deleteAsset(IAssetAccess* asset) const;
};
