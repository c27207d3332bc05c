// Finds the files of a folder that has been renamed, or whose disk is mounted elsewhere, once the user has located one
// of them. It serves one run.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/file/waiting_place.h"
#include "cataloging/run/known_state.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selected_record.h"

/// The record's asset in a file that has taken the place of its own. It is the file itself unless the asset lies inside
/// one, and null if that isn't there.
AssetPtr assetInFile(const SelectedRecord& record, IAssetAccess* file);

/// Where the record's file, or the one that holds its asset, has lain, even if another one lies there now.
std::optional<ReferencedFile> formerFile(const SelectedRecord& record);

/// Whether the category still has the name that it got for its folder, maybe with a number. Whatever had the name
/// without it may have gone since.
bool isNamedLike(ICatalog* catalog, ICategories& categories, int32_t category, const std::string& folder);

/// Whether a folder's category stands for no more than the folder. One that people have renamed, or dragged elsewhere,
/// tells more of its photos.
bool isOnlyFolder(ICatalog* catalog, ICategories& categories, int32_t category, const std::string& folder);

/// Whether the disk itself tells that this is the category's folder, under another name or in another place. Of
/// `record`, only the catalog counts.
bool isFolderOf(const SelectedRecord& record, int32_t category, const std::string& folder);
/// Whether the record is in the folder's category, and may leave that of its former one. Where updates leave the
/// categories alone, it has got no other.
bool isFiledUnder(const std::string& folder, ICategories& categories, IAssetTagCategories* record);

/// What tells the category's folder from all others on its disk. Empty where that isn't known.
std::string identityOfFolder(const SelectedRecord& record, int32_t category);

/// Comes before a record leaves a folder that has gone. Its category follows to where it is now, with those around it.
void followFolder(const SelectedRecord& record, const std::string& from, const std::string& to);

/// Comes before a record is saved that has come out of another catalog or a list, with its categories. That of its
/// folder is a plain one then. As the folder's own, it follows that, and photos that are filed elsewhere leave it.
void adoptBroughtFolder(const SelectedRecord& record);

/// Gives the category of a folder that has been cataloged the reference that synchronizing needs, and by which the
/// folder is known again when it has moved. Former versions made those of moved photos without it, and others without
/// the folder's number on its disk. That changes when another folder gets the place. `folder` tells whose it is, and
/// has no record.
void completeFolderCategory(const SelectedRecord& folder);

class RelocatedFiles {
 public:
  /// The record's asset, if its file lies where the located ones are; null otherwise, without an error. Of folders that
  /// have been merged, another photo may have the name, so that the file must also be the one that the record has read,
  /// or a photo of its moment.
  AssetPtr find(const SelectedRecord& record) const;
  /// Comes before the record is told of its file. The categories of folders that have gone follow to where the file is
  /// now, or it would get new ones.
  void add(const SelectedRecord& record, IAssetAccess* located);

 private:
  struct Move {
    std::string from;
    std::string to;
    std::string medium;  ///< That of the former files.
    bool keptTimes;
    bool keptNames;  ///< Or the next photo of a burst may have got the name.
    bool operator==(const Move&) const = default;
  };

  std::vector<Move> moves_;
  struct Located {
    AssetPtr file;
    cataloging::KnownState::Likeness likeness;  ///< To what its record has read.
  };

  /// Where the files are whose records, or those of their contents, have been located. What has lain there before waits
  /// in a place of its own.
  std::map<ReferencedFile, Located> files_;
};
