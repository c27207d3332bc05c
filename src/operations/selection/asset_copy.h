// The copy of an asset, together with the files that belong to it.
#pragma once

#include <map>
#include <memory>

#include "base/file/companions.h"
#include "cataloging/run/moving_file.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/xmp_files.h"
#include "platform/system/file_system.h"

/// A copy of the file, which may get a variant of the name. Null after a failure, which leaves no file behind.
AssetPtr copyUnderName(CAppEnv* env, IAssetAccess* folder, const CXString& name, IAssetAccess* file,
                       ICatalog* catalog = nullptr);

/// False also when one cannot be read.
bool holdSameBytes(const std::string& path, const std::string& otherPath);
bool holdSameBytes(IAssetAccess* file, IAssetAccess* other);
/// Whether a file beside the photo differs from it only in its ending, but shows another moment. Other programs take
/// the two for a raw picture and its JPEG, with one XMP file.
bool bearsNameOfOtherPhoto(IAssetAccess* photo);

/// The path of the file beside it that this one is about and is named after, as "a.jpg.json" is about "a.jpg". Empty
/// for others.
std::string fileNotedIn(IAssetAccess* file);

struct CopiedFile {
  AssetPtr source;
  AssetPtr copy;
  /// Of the source, before it was copied. Empty for an asset that is no file.
  std::optional<platform::FileStatus> state{};
  /// The copy has been made before, with another asset, and stays.
  bool wasThere = false;
  /// Of a file whose records go along.
  std::shared_ptr<const cataloging::MovingFile> move{};

  /// The source. False also when its disk gives no answer.
  bool hasGone() const;
  /// One that can be read to its end, or is no local file.
  bool hasCopy() const;
  /// The same, unless another computer has put a file of that name there meanwhile. Some network disks share no locks.
  bool hasOwnCopy() const;
};

/// For a copy that has been made before.
CopiedFile formerCopy(AssetPtr source, AssetPtr copy);

/// What becomes of them once they have been copied. Programs may have those that stay open, as long as they don't
/// write.
enum class SourcesAre { kToGo, kToStay };
/// Whether the copies are there, and hold all that the sources do. A source whose copy has gone, or that a program has
/// written since or has open for writing, is reported.
bool areSettled(std::span<const CopiedFile> files, SourcesAre sources = SourcesAre::kToGo);

/// While a copy bears the name of its source, that is still to be deleted. A run that is repeated after the process has
/// died, or because the source cannot be deleted, knows these copies by it. It means these two files only: none that
/// was copied or restored with its attributes, and no source that was touched since. Disks without attributes take no
/// mark.
void markAsMoving(const CopiedFile& file);
void unmarkAsMoving(const CopiedFile& file);
/// Such a copy with the source that it still bears the name of, if both hold the same.
std::optional<CopiedFile> findRemainingSource(CAppEnv* env, IAssetAccess* copy);

/// Those that files come from, as they were before a move, and those that they go to.
struct FoldersOfRun {
  XmpFileUse sources;
  XmpFileUse targets;
  struct Copied {
    AssetPtr folder;
    std::string path;
  };
  /// By the paths of the sources, what others are named after: files that got other names, and what several have in
  /// common, without its ending.
  std::map<std::string, Copied, std::less<>> renamed{};
  std::map<std::string, Copied, std::less<>> families{};
  /// The sources of the families by the paths of their copies.
  std::multimap<std::string, std::string> sourcesOfFamilies{};
  /// The folders on servers and inside other files from which families come, by their paths.
  std::map<std::string, AssetPtr> distantSources{};
};

/// Copies that are there when the turn of their source comes, which takes them: XMP files that a run has copied
/// together with their assets, and what an earlier run has left.
class CarriedFiles {
 public:
  void add(std::span<const CopiedFile> files);
  enum class Recorded { kLeftOut, kToo };
  /// The marked ones in the folder. Where files take no mark, those with a source's name, size, time and bytes.
  void addLeftovers(IAssetAccess* folder, const CatalogPlace& place, Recorded recorded);
  /// For copies whose sources stay: those in the folder with a source's name, size, time and bytes that a run has made
  /// for this catalog, and has died before their records were on disk. Other catalogs, which may be closed, have copies
  /// of their own there, and delete these.
  void addUnrecorded(IAssetAccess* folder, const CatalogPlace& place);
  /// By that, the next run knows them again.
  void noteMade(std::span<const CopiedFile> files) const;
  /// Null when there is no copy.
  AssetPtr copyOf(IAssetAccess* file) const;
  FoldersOfRun& folders() { return folders_; }

 private:
  struct Carried {
    AssetPtr copy;
    bool isLeftover;
  };
  /// The files in a folder where none is marked, as they were before the run.
  struct Unmarked {
    AssetPtr folder;
    std::vector<std::string> names;
    CatalogPlace place;
    Recorded recorded;
    std::string catalog{};  ///< For which they were made. Empty where that makes no difference.
  };

  AssetPtr findUnmarked(const std::string& source) const;

  /// By the paths of their sources.
  std::map<CXString, Carried> copies_;
  /// Of what lies inside other files, by name.
  std::multimap<CXString, CopiedFile> members_;
  Unmarked unmarked_{};
  FoldersOfRun folders_;
};

/// A copy in the making. The asset's copy comes first and gets a name under which no foreign side file lies, no foreign
/// asset that its own XMP files would describe too and, in a run, no other photo; the companions are named after it.
/// All are deleted with this object, unless kept. For one thread.
class AssetCopy {
 public:
  /// `carried`, which may be null, must outlive the object.
  explicit AssetCopy(CarriedFiles* carried = nullptr) : carried_(carried) {}
  AssetCopy(const AssetCopy&) = delete;
  AssetCopy& operator=(const AssetCopy&) = delete;
  ~AssetCopy() { discard(); }

  /// No copy gets the name of a file that has gone, but that a record there still means.
  void keepNamesOf(const CatalogPlace& place) { known_ = place; }
  /// Whose asset comes next. By it, also what lies on a server or inside another file stays with the files beside it.
  void comesFrom(IAssetTag* record) { record_ = record; }
  /// The asset's records are to name the copy.
  void takeRecordsAlong() { takesRecords_ = true; }
  /// Makes an empty counterpart of `source`, as `createContainedAsset` does.
  bool create(CAppEnv* env, IAssetAccess* container, IAssetAccess* source, ICatalog* catalog = nullptr,
              bool withSourceContainer = false);
  /// Fills it.
  bool copyData();
  /// Copies a file that belongs to the source.
  bool addCompanion(IAssetAccess* file);

  /// Null when nothing was made.
  IAssetAccess* asset() const { return asset_.get(); }
  /// All that has been copied, the asset first.
  const std::vector<CopiedFile>& files() const { return files_; }
  void keep();
  /// Deletes what was made, unless it is kept, and is ready for another asset.
  void discard();

 private:
  FoldersOfRun& folders() { return carried_ ? carried_->folders() : ownFolders_; }
  AssetPtr makeCounterpart(const std::function<AssetPtr()>& make);
  /// As `recordedPath` for what is no local file. Empty for one that nothing follows.
  std::string pathOfSource() const;
  AssetPtr createBesideRelative();

  CarriedFiles* const carried_;
  CatalogPlace known_;
  CAppEnv* env_ = nullptr;
  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<IAssetTag> record_;
  AssetPtr source_;
  std::string sourcePath_;
  AssetPtr asset_;
  AssetPtr folder_;
  std::vector<CopiedFile> files_;
  bool kept_ = false;
  /// The asset had been copied before.
  bool wasThere_ = false;
  bool takesRecords_ = false;
  std::vector<std::shared_ptr<const cataloging::MovingFile>> moves_;
  FoldersOfRun ownFolders_;
};
