// Bringing records up to date with their assets.
#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/file/volumes.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/medium_reference.h"
#include "model/record/record_list.h"
#include "operations/dialogs/delete_records_dialog.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/contained_assets.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/record_values.h"
#include "operations/selection/relocated_files.h"
#include "operations/selection/selection_helper.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

/// With fewer records left, a cancel in the chooser simply ends the run.
constexpr size_t kRecordsWorthAsking = 3;

/// `orphans` is null for a plain update.
bool updateOrRecatalogRecord(const tCatalogerListEntry& entry, const SelectedRecord& record, CRecordList* orphans) {
  CCataloger& cataloger = *entry.cataloger;
  CXString modificationID;
  if (!selection::require(record, permission::kModifyRecords) ||
      !cataloger.GetAssetModID(record.asset, &modificationID)) {
    return false;
  }
  bool unchanged = false;
  if (orphans && !cataloger.checkAssetIsUpToDate(record.tag, record.asset, modificationID, &unchanged)) return false;
  if (orphans && !unchanged) {
    return cataloger.CatalogAsset(record.session, record.tag, record.asset, record.collection, true, orphans,
                                  CCataloger::kNoCategory);
  }
  CInterfacePtr<IAsset> asset;
  return SUCCEEDED(entry.env->assetStoreMgr->NewAsset(asset.out())) &&
         SUCCEEDED(asset->SetFromAssetAccess(record.asset)) &&
         cataloger.UpdateAssetInCatalog(record.tag, asset, modificationID, &unchanged);
}

struct InPlace {
  AssetPtr asset;         ///< Null for one that is missing, or whose disk is.
  bool isForAll = false;  ///< The server's disk may come back, so that only another file for all may replace it.
};

/// Nothing, with the reason reported, when the server may have one: that stays where all the others find it.
std::optional<InPlace> assetInPlace(const SelectedRecord& record) {
  InPlace found;
  const SavedError missing = SavedError::of([&] { found.asset = openOwnAsset(record, 0, /*mayAsk=*/false); });
  if (found.asset || !isServed(record.catalog) || missing.code() == static_cast<int32_t>(Error::kFileNotFound)) {
    return found;
  }
  // Where nobody can show another file, one whose disk is away is not to pass for one that has gone.
  const bool isAway = missing.code() == kDiskAwayError || missing.code() == kOutOfReachError;
  found.isForAll = isAway && updGetProductHasUI();
  if (found.isForAll) return found;
  missing.report();
  return std::nullopt;
}

/// Whether others find the file, too. What lies on a network drive has a name for all, though the server may not have
/// mounted it. A server tells only of files that have records, as a private one may lie at the same path.
bool checkIsForAll(const SelectedRecord& record, IAssetAccess* file) {
  AssetPtr outermost(file);
  while (const AssetPtr outside = containerOf(outermost)) outermost = outside;
  const auto path = localFilePath(outermost);
  if (path && GetDriveType_Unicode(*path) == DriveType::kRemote) return true;
  bool isSame = false;
  SavedError::of([&] {
    AssetPtr there;
    CXString state;
    CXString stateThere;
    CCataloger cataloger(record.env, record.catalog, record.categories);
    const auto asset = cataloging::assetOf(record.env, file).as<IAsset6>();
    isSame = asset && asset->GetAccessOnServer(there.out()) == S_OK && there && cataloger.GetAssetModID(file, &state) &&
             cataloger.GetAssetModID(there, &stateThere) && state == stateThere;
  });
  return isSame || fail(SelectionError::kNotOnServer, record.assetName);
}

/// An update tells whether that is a new version, or another file that has taken the place. Until then the record has
/// to know its own one.
bool hasChanged(const SelectedRecord& record, IAssetAccess* asset) {
  CXString state;
  return CCataloger(record.env, record.catalog, record.categories).GetAssetModID(asset, &state) &&
         !cataloging::KnownState(record.env, record.catalog, record.values).isAsCataloged(asset, state);
}

/// Closing the question leaves the records alone.
bool askToJoinRecords() {
  const CXString join = moduleString(SelectionText::kJoinRecords);
  const CXString keepBoth = moduleString(SelectionText::kKeepBothRecords);
  return updGetProductHasUI() && dlgShowDialog2(kDlgIconQuestion, moduleString(SelectionText::kMayJoinRecords), &join,
                                                &keepBoth, {}, {}, &keepBoth) == &join;
}

std::string formerDisk(const SelectedRecord& record) {
  const auto file = formerFile(record);
  return file ? file->medium : std::string();
}

/// Other folders have files of the same name, and the wrong one would get all that was entered for the missing one.
/// Closing the question doesn't take it.
bool mayTake(const SelectedRecord& record, IAssetAccess* shown) {
  const auto missing = formerFile(record);
  const auto path = localFilePath(shown);
  const bool isFile = cataloging::referenceDepth(record.tag).value_or(0) == 0;
  if (!missing || !path || !isFile ||
      !CCataloger(record.env, record.catalog, record.categories).isPlainlyOther(record.tag, shown)) {
    return true;
  }
  const CXString use = moduleString(SelectionText::kUseOtherFile);
  const CXString chooseAgain = moduleString(SelectionText::kChooseAgain);
  const CXString question = CXString::formatted(moduleString(SelectionText::kMayBeOtherFile),
                                                CXString(nativePath(*path)), CXString(missing->path));
  return dlgShowDialog2(kDlgIconQuestion, question, &use, &chooseAgain, {}, {}, &chooseAgain) == &use;
}

/// The user is asked last, for the file that can be seen on the disk.
AssetPtr locateAsset(const SelectedRecord& record) {
  {
    const ErrorSilencer mayBeMissing;
    if (AssetPtr inserted = openOwnAsset(record, 0, /*mayAsk=*/true)) return inserted;
  }
  AssetPtr chosen;
  if (updGetProductHasUI()) {
    // Several cameras give the same names.
    const auto file = formerFile(record);
    const CXString prompt =
        file ? CXString::formatted(moduleString(SelectionText::kLocateFile), CXString(platform::fileName(file->path)),
                                   CXString(platform::parentPath(file->path)))
             : CXString::formatted(moduleString(SelectionText::kLocateAsset), record.assetName);
    do {
      record.env->assetStoreMgr->GetAssetAccess(access_flag::kFile, prompt, chosen.out());
    } while (chosen && !mayTake(record, chosen));
  }
  if (!chosen || containerOf(chosen)) return chosen;
  AssetPtr asset = assetInFile(record, chosen);
  if (!asset) reportError(SelectionError::kNotInChosenFile, record.assetName);
  return asset;
}

}  // namespace

/// One cataloger for each catalog of a run: the caller's, or else its own, made with a catalog's first record.
class CSelectionHelper::Catalogers {
 public:
  explicit Catalogers(const CListOf<tCatalogerListEntry>& prepared) : entries_(prepared.items()) {}
  Catalogers(CAppEnv* env, bool forceUpdate, bool showProgress) : settings_({env, forceUpdate, showProgress}) {}

  const tCatalogerListEntry* entryFor(const SelectedRecord& record, std::span<const tRecordRec> toDo) {
    const auto found =
        std::ranges::find(entries_, record.catalog.get(), [](const auto& entry) { return entry.catalog.get(); });
    if (found != entries_.end()) return &*found;
    if (!settings_) return nullptr;

    CAppEnv* const env = settings_->env ? settings_->env : record.env;
    const auto count = std::ranges::count(toDo, record.id.catalogID, &tRecordRec::catalogID);
    auto& cataloger = owned_.emplace_back(std::make_unique<CCataloger>(env, record.catalog, record.categories));
    if (!cataloger->StartUpdatingAssetTags(static_cast<uint32_t>(count), settings_->forceUpdate,
                                           settings_->showProgress)) {
      return nullptr;
    }
    entries_.push_back({cataloger.get(), env, record.catalog});
    return &entries_.back();
  }

  /// Closes the progress dialogs of its own catalogers, and answers the catalogs.
  std::vector<CInterfacePtr<ICatalog>> finish() {
    std::vector<CInterfacePtr<ICatalog>> catalogs;
    for (const tCatalogerListEntry& entry : entries_) catalogs.push_back(entry.catalog);
    entries_.clear();
    owned_.clear();
    return catalogs;
  }

 private:
  struct Settings {
    CAppEnv* env;
    bool forceUpdate;
    bool showProgress;
  };

  std::optional<Settings> settings_;
  std::vector<tCatalogerListEntry> entries_;
  std::vector<std::unique_ptr<CCataloger>> owned_;
};

bool CSelectionHelper::UpdateSelectedAssetTags(CAppEnv* env, bool forceUpdate, bool showProgress) {
  Catalogers catalogers(env, forceUpdate, showProgress);
  return UpdateOrRecatalogSelectedAssetTags_Common(catalogers, false, run_flag::kNoProgress);
}

bool CSelectionHelper::UpdateAndRecatalogSelectedAssetTags(CAppEnv* env, bool forceUpdate, bool showProgress) {
  Catalogers catalogers(env, forceUpdate, showProgress);
  return UpdateOrRecatalogSelectedAssetTags_Common(catalogers, true, run_flag::kNoProgress);
}

bool CSelectionHelper::UpdateSelectedAssetTags(const CListOf<tCatalogerListEntry>& prepared) {
  Catalogers catalogers(prepared);
  return UpdateOrRecatalogSelectedAssetTags_Common(catalogers, false, 0);
}

bool CSelectionHelper::UpdateAndRecatalogSelectedAssetTags(const CListOf<tCatalogerListEntry>& prepared) {
  Catalogers catalogers(prepared);
  return UpdateOrRecatalogSelectedAssetTags_Common(catalogers, true, 0);
}

bool CSelectionHelper::UpdateOrRecatalogSelectedAssetTags_Common(Catalogers& catalogers, bool recatalog,
                                                                 uint32_t flags) {
  CRecordList orphans;
  const auto update = [&](const SelectedRecord& record) {
    const tCatalogerListEntry* const entry = catalogers.entryFor(record, GetWorkingList());
    if (!entry) return false;
    const bool updated = updateOrRecatalogRecord(*entry, record, recatalog ? &orphans : nullptr);
    cancelled_ = entry->cataloger->IsUpdatingAssetTagsCanceled();
    return updated;
  };
  SelectionOperation operation{SelectionText::kUpdating, flags | run_flag::kNeedAsset | run_flag::kForUpdating, update};
  operation.onMissingAsset = [&](const SelectedRecord& record) {
    const tCatalogerListEntry* const entry = catalogers.entryFor(record, GetWorkingList());
    if (!entry) return false;
    entry->cataloger->PassOverAssetTag(record.name);
    cancelled_ = entry->cataloger->IsUpdatingAssetTagsCanceled();
    return false;
  };
  if (!DoOnSelectionHelper(std::move(operation))) return false;
  const auto catalogs = catalogers.finish();
  if (orphans.countCatalogs() > 0 && CDeleteRecordsDlg::confirm(orphans, catalogs)) {
    for (const auto& catalog : catalogs) deleteListedRecords(session_, catalog, orphans);
  }
  return true;
}

bool CSelectionHelper::UpdateSelectedAssetReferences() {
  RelocatedFiles relocated;
  std::unordered_set<tRecordRec> led;
  std::optional<bool> joins;
  bool hasShown = false;
  std::optional<std::string> declinedDisk;
  // All that a shown file leads to go before the user is asked for another. Until one is shown, those of other disks go
  // before the ones of a disk that may not be at hand.
  const auto mayWait = [&](const SelectedRecord& record) {
    return updGetProductHasUI() && (hasShown || formerDisk(record) == declinedDisk);
  };
  return DoOnSelectionHelper({SelectionText::kUpdating, run_flag::kWithoutGone, [&](const SelectedRecord& record) {
                                if (!selection::requireToRelocate(record)) return false;
                                const auto inPlace = assetInPlace(record);
                                if (!inPlace) return false;
                                CCataloger cataloger(record.env, record.catalog, record.categories);
                                if (const AssetPtr& asset = inPlace->asset) {
                                  if (hasChanged(record, asset)) return true;
                                  relocated.add(record, asset);
                                  return cataloger.UpdateAssetRef(record.tag, asset, false);
                                }
                                AssetPtr located = relocated.find(record);
                                postponed_ = !located && mayWait(record) && waited_.insert(record.id).second;
                                if (postponed_) return true;
                                if (!located) {
                                  located = locateAsset(record);
                                  if (located || !hasShown) waited_.clear();
                                  hasShown |= located != nullptr;
                                }
                                if (!located) {
                                  declinedDisk = formerDisk(record);
                                  return !isPendingError(SelectionError::kNotInChosenFile) && passOverMissing(record);
                                }
                                if (inPlace->isForAll && !checkIsForAll(record, located)) {
                                  cancelled_ = true;
                                  return false;
                                }
                                relocated.add(record, located);
                                // A file that has several records keeps them.
                                const auto mayJoin = [&](int32_t other) {
                                  if (led.contains({record.id.catalogID, other})) return false;
                                  if (!joins) joins = askToJoinRecords();
                                  return *joins;
                                };
                                led.insert(record.id);
                                return cataloger.leadToFile(record.tag, located, mayJoin);
                              }});
}

/// For a record whose file nobody has shown.
bool CSelectionHelper::passOverMissing(const SelectedRecord& record) {
  if (!updGetProductHasUI()) return fail(Error::kFileNotFound, record.assetName);

  cancelled_ =
      GetWorkingList().size() < kRecordsWorthAsking ||
      dlgShowDialog(kDlgIconQuestion, moduleString(SelectionText::kGoOnWithOthers), kDlgYes, kDlgNo) != kDlgYes;
  return false;
}
