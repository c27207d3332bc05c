// The steps of version control for one record, and for `record.asset`. No state; failures are reported.
#pragma once

#include <map>
#include <memory>
#include <span>

#include "operations/selection/asset_files.h"
#include "operations/selection/plate_use.h"
#include "operations/selection/selected_record.h"
#include "operations/selection/shown_elsewhere.h"
#include "operations/selection/xmp_files.h"

/// For reading the newest version, and for deleting all of them.
inline constexpr int32_t kCurrentVersion = 0;

enum class VersionPurpose { kGet, kDelete, kHistory };

/// The answer to a question about OPI files, which holds for the rest of the run.
enum class tDeleteOption { kAsk, kDelete, kKeep };

/// Asks the user where the handling set says so and there is a choice; else leaves `*version`. False for a cancel.
bool chooseVersion(const SelectedRecord& record, VersionPurpose purpose, int32_t* version);
/// Nothing to do for `kCurrentVersion`, or for an asset without versions.
bool selectVersion(IAssetAccess* asset, int32_t version);

/// What lasts from one deleted asset to the next.
struct DeletionRun {
  tDeleteOption highResolution = tDeleteOption::kAsk;
  tDeleteOption lowResolution = tDeleteOption::kAsk;
  XmpFileUse xmpFiles{};
  PlateUse plates{};
  ShownElsewhere elsewhere{};
  /// One for each catalog, as it remembers which files are equal.
  std::map<ICatalog*, std::shared_ptr<class CCataloger>> catalogers{};
  /// The records that have yet to go.
  std::span<const tRecordRec> toDo{};
};

/// Whether the asset may go with its record: it is the catalog's own, what the record shows, and shown by no other one.
/// Otherwise the reason is pending.
bool checkMayDeleteAsset(const SelectedRecord& record);
/// With the same version of the asset's related files.
bool deleteVersion(const SelectedRecord& record, int32_t version, DeletionRun& run);
/// For a record that is about to go alone. If another program has deleted its file, and no run has come since, the
/// copies get what people have entered there.
void describeCopiesOfMissing(const SelectedRecord& record, DeletionRun& run);
/// Reads the record anew from its asset. `cataloger` is ready for updating, or null.
bool rereadRecord(const SelectedRecord& record, bool force, class CCataloger* cataloger = nullptr);

bool checkCatalogSupportsVersioning(ICatalog* catalog);
/// The rights to check out and in, in a catalog that has the fields for it.
bool checkMayUseVersions(const SelectedRecord& record);
/// The record is checked out, by this user or by somebody whom this user may overrule.
bool checkCheckedOutByCurrentUser(const SelectedRecord& record, SelectionError otherUser);

/// The working copy, or null. The record is marked unless the asset is a related file.
AssetPtr checkOutAssetToContainer(const SelectedRecord& record, IAssetAccess* container, bool withPlates);

struct CheckInNote {
  CXString user{};
  CXString comment{};
  bool keepCheckedOut = false;
};

bool checkinAsset(const SelectedRecord& record, IAssetAccess* workingCopy, const CheckInNote& note, bool withPlates);
bool UndoCheckOutAsset(const SelectedRecord& record);

/// `checkedOutFor` is in seconds.
CXString versionHistoryLine(int32_t version, uint32_t time, const CheckInNote& note,
                            std::optional<uint32_t> checkedOutFor);
