// Deleting records, their assets and single versions. Every question and every check comes before the first deletion.
#include <sys/sysmacros.h>

#include <array>
#include <memory>
#include <set>

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/central_location.h"
#include "interfaces/assets/medium_reference.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/layout_table.h"
#include "model/record/record_list.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/operations_error.h"
#include "operations/query/query_values.h"
#include "operations/saving/related_records.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/versions.h"
#include "operations/selection/xmp_files.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "services/databases/catalog_utilities.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

bool confirm(const CXString& question, DialogLabel agreement = kDlgOK) {
  return dlgShowDialog(kDlgIconQuestion, question, kDlgCancel, agreement) == agreement;
}

bool allCatalogsAreStrict(IAssetTagSuperCollection* collection) {
  int32_t count = 0;
  if (FAILED(collection->countCatalogs(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<ICatalog> catalog;
    if (FAILED(collection->getIndCatalog(index, catalog.out(), nullptr, nullptr, nullptr)) ||
        !duCatalogIsStrict(catalog)) {
      return false;
    }
  }
  return true;
}

CatalogPlace placeOf(const SelectedRecord& record) {
  return {record.env, record.catalog, record.categories, record.superCollection};
}

/// Such a file goes with its record. A catalog that gives no answer may have one.
bool mayHaveOwnRecord(const CatalogPlace& place, IAssetAccess* file) {
  return !std::ranges::all_of(place.withThoseBeside(),
                              [&](const CatalogPlace& each) { return each.recordsOf(file).areNone(); });
}

AssetPtr opiFileToDelete(const SelectedRecord& record, const char16_t* conversion, SelectionText question,
                         tDeleteOption& option) {
  if (option == tDeleteOption::kKeep) return nullptr;
  const AssetPtr file = convertAssetWithModule(record.env, CLSID_OPIConverter, record.asset, conversion, Modules::kAll);
  bool same = false;
  if (!file || FAILED(file->IsSameAsset(record.asset, &same)) || same || mayHaveOwnRecord(placeOf(record), file)) {
    return nullptr;
  }
  if (option == tDeleteOption::kAsk) {
    const bool agreed =
        dlgShowDialog2(kDlgIconQuestion, moduleString(question), kDlgYes, kDlgNo, {}, {}, kDlgNo) == kDlgYes;
    option = agreed ? tDeleteOption::kDelete : tDeleteOption::kKeep;
  }
  return option == tDeleteOption::kDelete ? file : nullptr;
}

/// An asset that another catalog keeps is not this one's to delete.
bool checkOwnAsset(const SelectedRecord& record) {
  const auto kept = record.asset.as<IAssetAccess3>();
  CXString owner;
  CXString name;
  if (const ErrorSilencer quiet;
      !kept || FAILED(record.catalog->getCatalogName(&name)) || FAILED(kept->getCatalogName(&owner)) || owner == name) {
    return true;
  }
  return reportError(SelectionError::kAssetOfOtherCatalog, owner);
}

/// Under the name of the file that the user sees may lie another one by now, or work that only this file holds. In the
/// same way, a presentation that was edited since may have another slide there.
bool checkIsAsCataloged(const SelectedRecord& record) {
  const bool mayHaveChanged = cataloging::isPlainFile(record.asset) || containerOf(record.asset);
  if (!mayHaveChanged || record.asset->IsContainer()) return true;
  CXString present;
  if (!CCataloger(record.env, record.catalog, record.categories).GetAssetModID(record.asset, &present)) return false;
  return cataloging::KnownState(record.env, record.catalog, record.values).isAsCataloged(record.asset, present) ||
         fail(SelectionError::kChangedSinceCataloged, record.assetName);
}

/// About what is related to the record, or about an asset that does not open.
bool mayHaveBeenAsked(const SelectedRecord& record, bool deletesAssets) {
  return updGetProductHasUI() &&
         ((deletesAssets && !record.asset) || selection::hasValue(record, record_field_uid::kRelatedSubAssets));
}

/// By what the catalog says of it now.
bool isStillUnprotected(const SelectedRecord& record) {
  CInterfacePtr<IAssetTag> present;
  return SUCCEEDED(record.collection->getAssetTagByID(record.id.recordID, nullptr, present.out())) &&
         duCheckNotProtected(present);
}

/// With its place: a catalog that was copied together with its photos still means the original ones.
CXString fileThatGoes(const SelectedRecord& record) {
  const ErrorSilencer mayBeMissing;
  const AssetPtr asset = openOwnAsset(record, 0, /*mayAsk=*/false);
  const auto path = asset ? localFilePath(asset) : std::nullopt;
  return path ? *path : record.assetName;
}

/// A colleague may have taken a photo out of "Rejected" since its records were listed. Empty when all still belong
/// there.
CXString noteOfNoLongerFound(CMultiCatalogCollection* shown, std::span<const tRecordRec> records) {
  const ErrorSilencer theQuestionIsAskedAllTheSame;
  const auto changed = shown ? shown->noLongerFound(records) : std::vector<tRecordRec>();
  if (changed.empty()) return {};
  // In a local catalog, the user has changed them, as by rating what had no stars. Picked from the list, they are
  // meant.
  int32_t listed = 0;
  const bool arePicked =
      changed.size() == records.size() && shown->countRecords(&listed) && listed > std::ssize(records);
  if (arePicked && !shown->isRemote()) return {};

  CInterfacePtr<IAssetTag> first;
  CXString name;
  if (FAILED(shown->peekIAssetTagSuperCollection()->getAssetTag(changed[0].catalogID, changed[0].recordID, nullptr,
                                                                first.out()))) {
    return {};
  }
  duGetRecordName(first, &name);
  const auto text = changed.size() == 1 ? SelectionText::kNoLongerFound : SelectionText::kSomeNoLongerFound;
  return CXString::formatted(moduleString(text), name);
}

/// People throw away one of two equal photos, and mean to keep what they know of it.
void describeCopiesOf(const SelectedRecord& record, DeletionRun& run, const std::function<bool()>& hasGone) {
  auto& cataloger = run.catalogers[record.catalog];
  if (!cataloger) {
    cataloger = std::make_shared<CCataloger>(record.env, record.catalog, record.categories);
    std::set<int32_t> doomed;
    for (const tRecordRec& each : run.toDo) {
      if (each.catalogID == record.id.catalogID) doomed.insert(each.recordID);
    }
    cataloger->leaveOut(std::move(doomed));
  }
  cataloger->describeCopiesOf(record.tag, hasGone);
}

/// Whether it belongs to one of the records, as it lies in that one's file or was made of it.
bool hasSourceAmong(std::span<const tRecordRec> records, const SelectedRecord& record) {
  const ErrorSilencer quiet;
  CAssetXRefField links;
  bool isFound = false;
  const auto compare = [&](const CXString&, const CAssetXRefField::Reference& link) {
    isFound = link.location.empty() &&
              std::ranges::find(records, tRecordRec{record.id.catalogID, link.recordID}) != records.end();
    return !isFound;
  };
  if (links.initFromAssetTagField(record.tag, record_field_uid::kRelatedMasterAssets)) {
    links.enumerateXRefAssets(compare);
  }
  return isFound;
}

/// A network disk that is mounted twice looks like two disks, and each of its files may have a record on both.
std::vector<int32_t> recordsOnOtherMount(const SelectedRecord& record) {
  const ErrorSilencer quiet;
  const auto path = localFilePath(record.asset);
  const auto file = path ? platform::fileStatus(nativePath(*path)) : std::nullopt;
  std::vector<int32_t> found;
  // A disk of this computer has one number, wherever it is mounted.
  if (!file || major(file->device) != 0) return found;
  const auto compare = [&](IAssetTag* other) {
    const auto there = localFilePath(cataloging::accessOf(record.env, other));
    const auto status = there ? platform::fileStatus(nativePath(*there)) : std::nullopt;
    if (status && status->device != file->device && status->size == file->size && status->modified == file->modified &&
        platform::mayBeSameFolder(platform::parentPath(nativePath(*path)), platform::parentPath(nativePath(*there)))) {
      found.push_back(cataloging::idOf(other));
    }
    return true;
  };
  const auto layout = layoutOf(record.catalog, LayoutKind::kRecords);
  const auto query = newRecordQuery(QueryType::kByConditions);
  const auto require = [&](Combination combination, const GUID& field, const ConditionValue& value) {
    int32_t id = 0;
    return cataloging::isIndexed(layout, field) && SUCCEEDED(layout->getFieldID(field, &id)) &&
           value.addTo(query, combination, id, QueryOperator::kEqual);
  };
  const auto size = static_cast<int32_t>(std::min<uint64_t>(file->size, INT32_MAX));
  if (layout && query &&
      require(Combination::kOr, record_field_uid::kAssetName, ConditionValue::ofText(record.assetName)) &&
      require(Combination::kAnd, record_field_uid::kDataSize, ConditionValue::of(pack_type::kLong, size))) {
    allFoundRecords(record.catalog, query, compare, std::array{record_field_uid::kAssetRef});
  }
  return found;
}

/// What becomes of the other records that show a record's asset.
enum class OtherRecords { kNone, kGoToo, kStay };

/// `doomed` are those that the run deletes. A catalog that can't tell may have one that stays. Nothing, while the
/// reason is pending, when one doesn't answer at all.
std::optional<OtherRecords> otherRecordsOf(const SelectedRecord& record, std::span<const tRecordRec> doomed,
                                           ShownElsewhere& elsewhere) {
  const auto found = elsewhere.recordsOf(record, record.asset, doomed);
  if (!found) return std::nullopt;
  auto others = OtherRecords::kNone;
  for (const auto& [place, records] : *found) {
    int32_t catalogID = 0;
    if (!records.areKnown || records.someAreHidden || !duGetDatabaseID(place.catalog, &catalogID)) {
      return OtherRecords::kStay;
    }
    for (const int32_t id : records.ids) {
      if (place.catalog == record.catalog && id == record.id.recordID) continue;
      if (place.isElsewhere || std::ranges::find(doomed, tRecordRec{catalogID, id}) == doomed.end()) {
        return OtherRecords::kStay;
      }
      others = OtherRecords::kGoToo;
    }
  }
  for (const int32_t id : recordsOnOtherMount(record)) {
    if (std::ranges::find(doomed, tRecordRec{record.id.catalogID, id}) == doomed.end()) return OtherRecords::kStay;
    others = OtherRecords::kGoToo;
  }
  return others;
}

/// For a record whose asset does not open: whether it may go all the same.
bool mayGoWithoutAsset(const SelectedRecord& record) {
  if (isPendingError(SelectionError::kOnServer)) {
    uerIgnoreError();
    return fail(SelectionError::kKeptOnServer, record.assetName);
  }
  if (!duCatalogIsStrict(record.catalog)) {
    if (!isPendingError(Error::kFileNotFound)) return false;
    uerIgnoreError();
    return true;
  }
  uerIgnoreError();
  return confirm(CXString::formatted(moduleString(SelectionText::kDeleteWithoutAsset), record.assetName));
}

}  // namespace

void describeCopiesOfMissing(const SelectedRecord& record, DeletionRun& run) {
  describeCopiesOf(record, run, [&record] {
    const SavedError reason = SavedError::of([&] { openOwnAsset(record, 0, /*mayAsk=*/false); });
    return reason.code() == static_cast<int32_t>(Error::kFileNotFound) || reason.code() == kDiskAwayError;
  });
}

bool checkMayDeleteAsset(const SelectedRecord& record) {
  if (!checkOwnAsset(record) || !checkIsAsCataloged(record)) return false;
  ShownElsewhere elsewhere;
  const auto others = otherRecordsOf(record, {}, elsewhere);
  return others == OtherRecords::kNone ||
         (others && reportError(SelectionError::kAssetOfOtherRecord, record.assetName));
}

/// The companions can only be found while the asset is there, and may only go once it has gone.
bool deleteVersion(const SelectedRecord& record, int32_t version, DeletionRun& run) {
  auto companions = relatedFilesOf(record.env, record.asset, Modules::kAll);
  companions.push_back(
      opiFileToDelete(record, conversion_name::kGetLowRes, SelectionText::kDeleteLowResolution, run.lowResolution));
  companions.push_back(
      opiFileToDelete(record, conversion_name::kGetHiRes, SelectionText::kDeleteHighResolution, run.highResolution));
  const CatalogPlace place = placeOf(record);
  if (!selectVersion(record.asset, version) || FAILED(place.deleteAsset(record.asset))) return false;

  const ErrorSilencer quiet;
  if (version == kCurrentVersion && record.tag) describeCopiesOf(record, run, [] { return true; });
  for (const AssetPtr& file : companions) {
    // An XMP file goes with the last asset that it describes.
    if (!file || mayHaveOwnRecord(place, file) || (isXmpFile(file) && run.xmpFiles.describesAny(file))) continue;
    if (version == kCurrentVersion && run.plates.isNeeded(place, file)) continue;
    const bool hasThatVersion = version == kCurrentVersion || file.as<IAssetAccessVersions>();
    if (hasThatVersion && selectVersion(file, version)) file->Delete();
  }
  return true;
}

struct CSelectionHelper::DeleteOptions {
  bool deleteAssets;
  DeletionRun run{};
};

bool CSelectionHelper::DeleteSelectedAssetTags(bool warn) { return deleteRecords(warn, false); }

bool CSelectionHelper::DeleteSelectedAssetTagsAndAssets() { return deleteRecords(false, true); }

bool CSelectionHelper::deleteRecords(bool warn, bool withAssets) {
  DeleteOptions options{withAssets};
  const auto explained = [&](bool deleted) {
    if (!deleted && options.deleteAssets && pendingErrorCode() == 0) reportError(SelectionError::kNotDeleted);
    return deleted;
  };
  // Whatever remains is to get what people have entered in both, and finds the one by the other.
  const auto waitsForSource = [&](const SelectedRecord& record) {
    postponed_ = hasSourceAmong(GetWorkingList(), record) && waited_.insert(record.id).second;
    return postponed_;
  };
  SelectionOperation operation{
      SelectionText::kDeleting, run_flag::kTogether | run_flag::kOnceWithFile | (withAssets ? run_flag::kNeedAsset : 0),
      [&](const SelectedRecord& record) {
        return (!record.asset && waitsForSource(record)) || explained(DeleteRecord(record, options));
      }};
  operation.beforeOpening = waitsForSource;
  operation.onMissingAsset = [&](const SelectedRecord& record) {
    return explained(mayGoWithoutAsset(record) && DeleteRecord(record, options));
  };
  // Where the file could not be deleted, nothing is taken out of it either.
  operation.afterFile = [&](const SelectedRecord& record) {
    if (contained_->keepsFileRecord(record)) return true;
    SelectedRecord alone = record;
    alone.asset = nullptr;
    return explained(DeleteRecord(alone, options));
  };
  if (warn) {
    operation.prepare = [&](const SelectedRecord& first, bool* needAsset) {
      DeleteWarning(first, &options.deleteAssets);
      *needAsset = options.deleteAssets;
      return true;
    };
  }
  return DoOnSelectionHelper(std::move(operation));
}

void CSelectionHelper::DeleteWarning(const SelectedRecord& first, bool* deleteAssets) {
  const bool single = workingList_.size() == 1;
  const auto count = static_cast<int32_t>(workingList_.size());
  const bool strict =
      single || !superCollection_ ? duCatalogIsStrict(first.catalog) : allCatalogsAreStrict(superCollection_);
  const CXString question = single ? CXString::formatted(moduleString(SelectionText::kDeleteOneRecord), first.name)
                                   : CXString::formatted(moduleString(SelectionText::kDeleteRecords), count);
  const CXString recordsOnly = moduleString(SelectionText::kRecordsOnly);
  const CXString withAssets = moduleString(SelectionText::kRecordsAndAssets);
  const DialogLabel answer =
      strict ? dlgShowDialog(kDlgIconQuestion, question, kDlgCancel, kDlgNoButton, &withAssets)
             : dlgShowDialog(kDlgIconQuestion, question, kDlgCancel, kDlgNoButton, &recordsOnly, &withAssets);

  *deleteAssets = answer.text == &withAssets;
  if (*deleteAssets) {
    const CXString deleteFiles = moduleString(SelectionText::kDeleteFiles);
    const CXString file = fileThatGoes(first);
    const CXString really = single ? CXString::formatted(moduleString(SelectionText::kReallyDeleteAsset), file)
                                   : CXString::formatted(moduleString(SelectionText::kReallyDeleteAssets), count, file);
    cancelled_ = !confirm(noteOfNoLongerFound(shown_, workingList_) + really, &deleteFiles);
  } else {
    cancelled_ = answer.text != &recordsOnly;
  }
}

bool CSelectionHelper::DeleteRecord(const SelectedRecord& record, DeleteOptions& options) {
  if (!duCheckNotProtected(record.tag)) return false;
  // As where deleting the file fails, both stay.
  if (record.asset && !selection::require(record, permission::kDeleteAssets)) return false;
  bool assetGoes = record.asset != nullptr;
  if (assetGoes && !checkOwnAsset(record)) {
    uerCollectLastError(record.name);
    assetGoes = false;
  }
  if (!options.deleteAssets && duCatalogIsStrict(record.catalog)) return fail(SelectionError::kStrictNeedsAsset);
  if (assetGoes && !checkIsAsCataloged(record)) return false;

  int32_t version = kCurrentVersion;
  if (assetGoes && !chooseVersion(record, VersionPurpose::kDelete, &version)) return false;
  if (version != kCurrentVersion) {
    return deleteVersion(record, version, options.run) && rereadRecord(record, true);
  }
  if (!selection::require(record, permission::kDeleteRecords)) return false;

  // With the last of its records, the asset goes too.
  const auto others =
      assetGoes ? otherRecordsOf(record, GetWorkingList(), options.run.elsewhere) : std::optional(OtherRecords::kNone);
  if (!others) {
    cancelled_ = true;  // The next one would have to stay too.
    return false;
  }
  const bool isShared = others != OtherRecords::kNone;
  assetGoes = assetGoes && !isShared;

  std::vector<int32_t> contained;
  const bool withoutAsset = assetGoes || (!record.asset && options.deleteAssets);
  const RelationAnswer answer = askAboutRelatedRecords(record.tag, withoutAsset, GetWorkingList(), &contained);
  if (answer == RelationAnswer::kCancel) cancelled_ = true;
  if (answer != RelationAnswer::kYes) return true;

  // Somebody may have protected the record, or saved the file, while the question was open.
  if (mayHaveBeenAsked(record, options.deleteAssets) && !isStillUnprotected(record)) return false;
  options.run.toDo = GetWorkingList();
  if (assetGoes && !(checkIsAsCataloged(record) && deleteVersion(record, kCurrentVersion, options.run))) return false;
  if (!record.asset) describeCopiesOfMissing(record, options.run);
  if (!contained.empty() && !deleteRelatedRecords(record.catalog, contained, session_, record.env)) {
    uerCollectLastError(record.name);
  }
  if (others == OtherRecords::kStay) {
    reportError(SelectionError::kAssetOfOtherRecord, record.assetName);
    uerCollectLastError(record.name);
  }
  return duDeleteAssetTag(record.env, record.tag, record.categories, record.asset && !assetGoes,
                          !assetGoes && !isShared);
}

bool CSelectionHelper::deleteRecordOfDeletedAsset(const SelectedRecord& record) {
  if (!duCheckNotProtected(record.tag)) return false;
  const RelationAnswer answer = duCheckRelatedRecords(record.tag, true, GetWorkingList(), session_, record.env);
  uerCollectLastError(record.name);
  if (answer == RelationAnswer::kCancel) cancelled_ = true;
  if (answer != RelationAnswer::kYes) return true;
  return duDeleteAssetTag(record.env, record.tag, record.categories, true, true);
}

bool CSelectionHelper::RemoveSelectedAssetTags() {
  // All at once: taking a record out of a collection moves those behind it.
  const auto records = externalList_ ? externalList_ : CreateWorkingList(false);
  if (!records || records->empty()) return records.has_value();
  if (shown_) return shown_->removeRecords(*records);
  const auto count = static_cast<int32_t>(records->size());
  if (superCollection_) {
    const auto collection = superCollection_.as<IAssetTagSuperCollection4>();
    return collection && SUCCEEDED(collection->removeRecords(records->data(), count));
  }
  std::vector<int32_t> ids;
  for (const tRecordRec& record : *records) ids.push_back(record.recordID);
  const auto collection = collection_.as<IAssetTagCollection2>();
  return collection && SUCCEEDED(collection->removeRecordsByID(ids.data(), count, nullptr));
}

bool deleteListedRecords(CPictaraSession* session, ICatalog* catalog, const CRecordList& records) {
  int32_t catalogID = 0;
  CAppEnv* env = nullptr;
  CInterfacePtr<IAssetTagCollection> collection;
  if (!duGetDatabaseID(catalog, &catalogID)) return false;
  const auto ids = records.recordIDs(catalogID);
  if (ids.empty()) return true;
  if (!session->getDefaultAppEnvByICatalog(catalog, &env) || !duCreateAssetTagCollection(catalog, collection.out())) {
    return false;
  }
  const ScopeGuard close([&] { collection->close(); });
  const ErrorCollector collector;

  bool all = true;
  for (const int32_t id : ids) {
    CInterfacePtr<IAssetTag> record;
    if (const ErrorSilencer mayBeGone; FAILED(collection->getAssetTagByID(id, nullptr, record.out()))) continue;
    CXString name;
    duGetRecordName(record, &name);
    if (duDeleteAssetTag(env, record, nullptr, false, true)) continue;
    uerCollectLastError(name);
    all = false;
  }
  return all;
}
