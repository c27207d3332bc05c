/*
 * Saves and deletes records and carries their values back into the assets that they describe.
 * duSaveAssetTag notes what has changed, stores the record and then calls duWriteAssetTagMetadata.
 * That one compares the asset's modification ID with the state the record knows, chooses the
 * fields to leave alone, writes, and lets the record follow the asset's new state. A failed
 * write-back is reported but does not undo or fail the save. The remaining functions delete
 * records, recognize side files, fill the version history and copy assets into the folder of a
 * strict catalog.
 */
#include "operations/saving/record_saving.h"

#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/thread/changes_together.h"
#include "base/time/time_value.h"
#include "base/values/stream_access.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/known_state.h"
#include "cataloging/tag/write_back_record.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/options/options.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "interfaces/users/permission_names.h"
#include "model/fields/field_def.h"
#include "model/fields/layout_table.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/operations_error.h"
#include "operations/saving/metadata_modules.h"
#include "operations/saving/related_records.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/contained_assets.h"
#include "operations/selection/own_asset.h"
#include "services/permissions/permission_helper.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

// Values of the kWriteMetadata option. Both 1 and 2 write, but only 2 lets a dialog appear.
enum WriteMetadataOption : int32_t { kNever = 0, kSilently = 1, kAskingIfNeeded = 2 };

constexpr int32_t kAskToFindAsset = 45220;
constexpr int32_t kChangedMeanwhile = 45255;
using record_field_uid::kVersionHistory;

// A record that still has the ID kNewRecord needs the permission to create, any other the one to
// modify. Without a session nothing may be saved.
bool maySave(CAppEnv* env, IAssetTag* record) {
  int32_t id = 0;
  CPictaraSession* session = sessionOf(env);
  return SUCCEEDED(record->getRecordID(&id)) && session &&
         CPermissionHelper::checkPermission(
             session, record, id == IAssetTag::kNewRecord ? permission::kCreateRecords : permission::kModifyRecords);
}

// Decides from the options, the record and the fields alone, without opening the asset. Modules
// are not checked separately, as linked fields are enough for anythingWritesBack.
bool writesBack(CAppEnv* env, ICatalog* catalog, IAssetTag* record) {
  bool interactive = false;
  return duCheckWriteMetadata(env, catalog, record, false, &interactive) && anythingWritesBack(env, catalog);
}

/// A record and its asset, as the plug-ins are handed them.
struct WriteBack {
  WriteBack(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetTag* record, bool interactive) {
    const SelectedRecord own{.session = sessionOf(env),
                             .env = env,
                             .catalog = catalog,
                             .categories = categories,
                             .tag = record,
                             .values = queryInterface<IAssetInformation>(record)};
    const ErrorSilencer quiet;
    // The first attempt asks nobody. Only when it fails in an interactive call, and the user
    // answers Yes, does a second one follow that may ask for the asset.
    asset = openOwnAssetHere(own);
    if (!asset && interactive &&
        dlgShowDialog(kDlgIconWarning, moduleString(kAskToFindAsset), kDlgYes, kDlgCancel) == kDlgYes) {
      asset = openOwnAsset(own, 0, /*mayAsk=*/true);
    }
    // `values` stays null when the asset or the record's ID is missing, so that callers need to
    // test only this one member.
    if (asset && SUCCEEDED(record->getRecordID(&recordID)))
      values = newWriteBackRecord(env, catalog, categories, record);
  }

  CInterfacePtr<IAssetAccess> asset;
  int32_t recordID = 0;
  CInterfacePtr<CCatalogerAssetTag> values;  ///< Null when nothing can be written.
};

// A module that is disabled, lacks IExternalMetadata or fails to answer counts as not claiming the
// asset.
bool claimsAsSideFile(IAssetStoreMgr* stores, const CLSID& id, IAssetAccess* asset) {
  CInterfacePtr<IPlugInModule> module;
  if (!isModuleEnabled(stores, id, ModuleRole::kBridge) || FAILED(stores->GetModule(id, module.out()))) return false;
  const auto bridge = module.as<IExternalMetadata>();
  bool claimed = false;
  return bridge && SUCCEEDED(bridge->IsMetadataAsset(asset, &claimed)) && claimed;
}

// Fields whose GUID cannot be read are left out, and without a layout the list is empty.
std::vector<GUID> fieldsOf(ICatalog* catalog) {
  std::vector<GUID> fields;
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  int32_t count = 0;
  if (!layout || FAILED(layout->getFieldCount(&count))) return fields;
  for (int32_t index = 0; index < count; ++index) {
    if (GUID field; SUCCEEDED(layout->getIndFieldGUID(index, &field))) fields.push_back(field);
  }
  return fields;
}

/// Whether one that takes several entries goes back. The asset may hold others, which the list does not know.
bool writesLists(CAppEnv* env, ICatalog* catalog, std::span<const GUID> untouched) {
  const ErrorSilencer quiet;
  return std::ranges::any_of(fieldsOf(catalog), [&](const GUID& field) {
    CFieldDef definition;
    return std::ranges::count(untouched, field) == 0 &&
           definition.initialize(env, catalog, LayoutKind::kRecords, field) && definition.GetWhenSaving() &&
           definition.getValueInterpretation() == cataloging::kSeveralEntries;
  });
}

/// Filters leave the fields `untouched` of the asset as they are.
bool writeIntoAsset(CAppEnv* env, ICatalog* catalog, const WriteBack& back, std::span<const GUID> untouched,
                    CXString* reason) {
  const ErrorKeeper keeper;
  // An error that was pending before is set aside, so that `reason` tells only what went wrong in
  // this write.
  const SavedError earlier = SavedError::take();
  const auto reference = catalogReferenceOf(catalog);
  const bool isStored =
      reference && SUCCEEDED(env->assetStoreMgr->WriteMetadata(*reference, back.recordID, back.values, back.asset)) &&
      SUCCEEDED(env->assetStoreMgr->PutAssetInformation(back.values, back.asset));
  // Comes after the bridges and stores have had their turn, so that the omissions apply only to
  // the filters.
  for (const GUID& field : untouched) back.values->leaveOut(field);
  // The filters read the asset first, so that list entries which only the asset has become known
  // before the lists are written. If that reading fails, the filters do not write at all.
  const bool isKnown = !writesLists(env, catalog, untouched) || back.values->learnOtherLines([&] {
    return SUCCEEDED(env->filterMgr->GetAssetInformation(back.asset, back.values));
  });
  const bool written = isStored && isKnown && SUCCEEDED(env->filterMgr->WriteAssetInformation(back.values, back.asset));
  *reason = takePendingErrorText();
  earlier.restore();
  return written;
}

/// The asset's modification ID.
std::optional<CXString> stateOf(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CXString state;
  return CCataloger(env, catalog, categories).GetAssetModID(asset, &state) ? std::optional(state) : std::nullopt;
}

/// Only a record that knew the asset's former state knows all of the present one.
void followAsset(CAppEnv* env, IAssetTag* record, IAssetAccess* asset, const CXString& former,
                 const CXString& present) {
  const auto values = queryInterface<IAssetInformation>(record);
  if (!values) return;
  const bool refersAnew = cataloging::followMedium(env, record, asset);
  // A record that does not follow the change keeps its old date and size, so that the asset still
  // differs from what it knows. It is saved only if its reference was renewed just before.
  if (!cataloging::KnownState(env, catalogOf(record), values).followOwnChange(former, present)) {
    if (refersAnew) record->saveRecord();
    return;
  }
  uint32_t created = 0;
  uint32_t modified = 0;
  if (SUCCEEDED(asset->GetDates(&created, &modified))) values->setDate(record_field_uid::kAssetModified, modified);
  CInterfacePtr<IDataStream> data;
  const auto size =
      SUCCEEDED(asset->OpenDataStream(StreamMode::kRead, data.out())) ? streams::size(data) : std::nullopt;
  // The field takes a signed 32-bit number, so a size of 3,000,000,000 bytes is stored as
  // 2,147,483,647. When the data cannot be opened, the old size stays.
  if (size) values->setLong(record_field_uid::kDataSize, static_cast<int32_t>(std::min<uint64_t>(*size, INT32_MAX)));
  record->saveRecord();
}

/// Those that the next save stores.
std::vector<GUID> changedFields(ICatalog* catalog, IAssetTag* record) {
  const ErrorSilencer quiet;
  const auto original = queryInterface<IAssetTagChangeInfo>(record);
  std::vector<GUID> changed = fieldsOf(catalog);
  std::erase_if(changed, [&](const GUID& field) {
    bool isChanged = false;
    // A field counts as unchanged when the record cannot tell, so without IAssetTagChangeInfo the
    // list is empty.
    return !original || FAILED(original->isChanged(field, &isChanged)) || !isChanged;
  });
  return changed;
}

/// Nobody enters a value there, so that the asset knows it better.
bool isFilledByAssets(CAppEnv* env, ICatalog* catalog, const GUID& field) {
  const ErrorSilencer quiet;
  CFieldDef definition;
  return definition.initialize(env, catalog, LayoutKind::kRecords, field) && definition.GetWhenSaving() &&
         !definition.hasFlag(field_flag::kUserEditable);
}

/// The texts that the next save empties.
std::vector<GUID> emptiedTexts(ICatalog* catalog, IAssetTag* record) {
  const ErrorSilencer quiet;
  const auto original = queryInterface<IAssetTagChangeInfo>(record);
  const auto values = queryInterface<IAssetInformation>(record);
  // Empty when the record lacks IAssetTagChangeInfo, so the test below never runs with a null
  // `original`.
  std::vector<GUID> emptied = changedFields(catalog, record);
  std::erase_if(emptied, [&](const GUID& field) {
    bool hadValue = false;
    CXString former;
    // A field stays in the list only if it had a text and has none now: "Paris" changed to nothing
    // stays, "Paris" changed to "Rome" does not.
    return FAILED(original->hadValue(field, &hadValue)) || !hadValue ||
           FAILED(original->getOriginalString(field, &former)) || former.isEmpty() ||
           !cataloging::textOf(values, field).value_or(CXString()).isEmpty();
  });
  return emptied;
}

/// Most kinds of files are never written.
bool takesValues(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetTag* record, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  const auto values = newWriteBackRecord(env, catalog, categories, record);
  if (!values) return false;
  for (const GUID& field : fieldsOf(catalog)) values->leaveOut(field);
  env->filterMgr->WriteAssetInformation(values, asset);
  return values->handsOutValues();
}

void reportNotWritten(IAssetTag* record, const CXString& reason) {
  reportError(DataError::kNotWrittenBack, reason);
  CXString name;
  duGetRecordName(record, &name);
  // Collected under the record's name only if this very error is pending, so that another one does
  // not get in under that name.
  if (isPendingError(DataError::kNotWrittenBack)) uerCollectLastError(name);
}

// Gives one line of number, date, user and comment, separated by tabs and ended by a carriage
// return. It selects the version to read it, so the caller has to restore the selection.
std::optional<CXString> describeVersion(IAssetAccessVersions* versions, int32_t index) {
  int32_t number = 0;
  uint32_t time = 0;
  CXString user;
  CXString comment;
  if (FAILED(versions->GetVersionAt(index, &number)) || FAILED(versions->SelectVersion(number)) ||
      FAILED(versions->GetVersionInfo(&time, &user, &comment))) {
    return std::nullopt;
  }
  CXString date;
  date.setDate(time, false);
  return CXString(number) + u'\t' + date + u'\t' + user + u'\t' + comment + u'\r';
}

// Gives the record a copy of its asset in the catalog's central folder, unless the asset lies
// there already. Errors are silenced, and the caller reports a single one for any failure.
bool copyIntoAssetFolder(CAppEnv* env, ICatalog* catalog, IAssetTag* record, uint32_t flags) {
  const ErrorSilencer quiet;
  const SelectedRecord own{.session = sessionOf(env),
                           .env = env,
                           .catalog = catalog,
                           .tag = record,
                           .values = queryInterface<IAssetInformation>(record)};
  const AssetPtr original = openOwnAssetHere(own);
  CCataloger cataloger(env, catalog, nullptr);
  CXString state;
  CInterfacePtr<ICatalogProperties> properties;
  CInterfacePtr<IAsset> location;
  CInterfacePtr<IAssetAccess> folder;
  AssetCopy copy;
  copy.keepNamesOf({env, catalog});
  if (!original || !cataloger.GetAssetModID(original, &state) ||
      FAILED(catalog->getPropertiesObject(properties.out())) ||
      FAILED(properties->getCentralAssetLocation(env->assetStoreMgr, location.out())) || !location ||
      FAILED(location->GetAssetAccess(flags, folder.out()))) {
    return false;
  }
  // An asset inside a container is judged by its outermost file: a picture in an archive that lies
  // below the folder needs no copy.
  AssetPtr file = original;
  while (AssetPtr outer = containerOf(file)) file = std::move(outer);
  // As when people make a new catalog out of the list of the former one.
  if (cataloging::liesBelow(env, folder, file)) return true;
  // An XMP file with a record of its own may have come with its picture.
  const AssetPtr known = findSameXmpFile(folder, cataloging::getAssetName(original).value_or(CXString()), original);
  const auto addCompanion = [&](IAssetAccess* companion) { return copy.addCompanion(companion); };
  // A known XMP file is used as it is. Otherwise the copy needs its data and all of its companion
  // files, and one that cannot be added fails the whole step.
  if (!known && (!copy.create(env, folder, original) || !copy.copyData() ||
                 !std::ranges::all_of(relatedFilesOf(env, original), addCompanion))) {
    return false;
  }
  // A run that meets the original must find this record, or it would copy that once more for a new one.
  if (!cataloger.UpdateAssetRef(record, known ? known.get() : copy.asset(), false, {original, state})) return false;
  // Reached only when the record refers to the new place; every failure returns before it.
  copy.keep();
  return true;
}

}  // namespace

// False when the record may not be saved, the store fails, or the categories or related records
// cannot be reached or brought up to date. The outcome of the write-back does not enter into it.
bool duSaveAssetTag(CAppEnv* env, IAssetTag* record, tWriteMetaMode mode, bool stamp) {
  if (!maySave(env, record)) return false;
  if (const auto values = queryInterface<IAssetInformation>(record); values && stamp) {
    const ErrorSilencer quiet;
    // Set before the save, so that the date is stored along with the other changes.
    values->setDate(record_field_uid::kRecordModified, oiuCurrentTime());
  }

  const auto catalog = catalogOf(record);
  // Captured before the save and mirrored after it, as the record's own references have to be
  // stored before others follow them.
  XRefChanges changes;
  if (!catalog || !changes.capture(catalog, record)) return false;
  // A served record may wait for others, unless its asset or other records are to follow what the catalog has taken.
  bool isServed = false;
  const bool mayWait = ChangesTogether::current() && SUCCEEDED(catalog->getIsRemote(&isServed)) && isServed;
  // True when storing is all there is to do: either the mode says so, or the record may wait and
  // neither related records nor the asset have to follow.
  const bool isAll =
      mode == tWriteMetaMode::kStoreOnly || (mayWait && !changes.any() && !writesBack(env, catalog, record));
  // The notes of other records tell even when a text could not be written back at once.
  const bool needsEmptied = !isAll && !cataloging::AssetNotes::hasAny(record);
  // Both lists compare the record with its stored state, so they have to be made before
  // saveRecord.
  const std::vector<GUID> changed = isAll ? std::vector<GUID>() : changedFields(catalog, record);
  const std::vector<GUID> emptied = needsEmptied ? emptiedTexts(catalog, record) : std::vector<GUID>();
  {
    // Covers only the save itself. When more steps follow, the catalog's answer is needed at once,
    // as they must not run for a record that it has refused.
    const ChangesTogether::AtOnce answered(!isAll);
    if (FAILED(record->saveRecord())) return false;
  }
  if (isAll) return true;

  CInterfacePtr<ICategories> categories;
  const auto enterprise = catalog.as<IEnterpriseCatalog>();
  // A catalog without IEnterpriseCatalog simply has no categories. If they exist but cannot be
  // fetched, the asset is still written, but related records are not mirrored and the result is
  // false.
  const bool hasCategories = !enterprise || SUCCEEDED(enterprise->getCategories(categories.out()));
  duWriteAssetTagMetadata(env, catalog, categories, record, mode == tWriteMetaMode::kMayAsk, changed, emptied);
  return hasCategories && changes.mirror(env, catalog, record);
}

// `interactive` goes in as the caller's wish and comes out true only if the option is 2 as well.
// With `checkModules`, an environment without a metadata bridge is refused.
bool duCheckWriteMetadata(CAppEnv* env, ICatalog* catalog, IAssetTag* record, bool checkModules, bool* interactive) {
  if (!catalog) return fail(DataError::kNoCatalog);
  int32_t option = kNever;
  // An option that cannot be read counts as never writing.
  if (FAILED(env->options->getOptionIntegerValue(option_id::kWriteMetadata, &option))) option = kNever;
  *interactive = *interactive && option == kAskingIfNeeded;
  if (option == kNever || (checkModules && !hasMetadataModule(env))) return false;

  const auto values = queryInterface<IAssetInformation>(record);
  bool hasAsset = true;
  // Only a clear answer that the reference is empty gives false. If the record cannot tell, it is
  // taken to have an asset.
  return !values || FAILED(values->hasValue(record_field_uid::kAssetRef, &hasAsset)) || hasAsset;
}

// True on every path, even when nothing was written; problems are told through reportNotWritten.
bool duWriteAssetTagMetadata(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetTag* record,
                             bool interactive, std::span<const GUID> changed, std::span<const GUID> emptied) {
  if (!duCheckWriteMetadata(env, catalog, record, false, &interactive) || !anythingWritesBack(env, catalog))
    return true;
  const WriteBack back(env, catalog, categories, record, interactive);
  if (!back.values) return true;
  // Taken before anything is written, as the comparison at the end needs the state from before
  // this change.
  auto former = stateOf(env, catalog, categories, back.asset);
  const cataloging::KnownState known(env, catalog, queryInterface<IAssetInformation>(record));
  // Another program may have written something new into an asset that has changed since.
  const bool isCurrent = former && known.isCurrent(back.asset, *former);
  // An imported record may hold older values of the asset, and nothing tells them from what somebody has entered.
  if (former && !isCurrent && !known.isAsCataloged(back.asset, *former) && !cataloging::AssetNotes::hasAny(record)) {
    if (takesValues(env, catalog, categories, record, back.asset))
      reportNotWritten(record, moduleString(kChangedMeanwhile));
    return true;
  }
  if (former) *former = known.beforeOwnChange(back.asset, *former);
  cataloging::AssetNotes notes(env, catalog);
  std::vector<GUID> untouched = notes.untouchedFields(record, !isCurrent);
  // A text that was just emptied has to reach the asset, or the old one would stay there.
  std::erase_if(untouched, [&](const GUID& field) { return std::ranges::count(emptied, field) > 0; });
  // Fields that only assets fill, and that this save has not changed, are left alone, so that the
  // record's value does not replace the asset's.
  std::ranges::copy_if(fieldsOf(catalog), std::back_inserter(untouched), [&](const GUID& field) {
    return std::ranges::count(changed, field) == 0 && isFilledByAssets(env, catalog, field);
  });
  const auto reference = catalogReferenceOf(catalog);
  if (!isCurrent && reference && cataloging::AssetNotes::hasAny(record) &&
      takesValues(env, catalog, categories, record, back.asset)) {
    // The asset has changed since the record last knew it, so fields noted for others are spared
    // too, except those changed here. If the notes name A and B and this save changed A, only B is
    // added.
    std::ranges::copy_if(notes.fieldsOfOthers(record, back.asset, *reference), std::back_inserter(untouched),
                         [&](const GUID& field) { return std::ranges::count(changed, field) == 0; });
  }
  CXString reason;
  const bool written = writeIntoAsset(env, catalog, back, untouched, &reason);
  if (!written) reportNotWritten(record, reason);
  // The outcome of the write has been reported by now; what follows only updates what the record
  // knows, and its errors stay quiet.
  const ErrorSilencer quiet;
  if (written && reference && back.values->handsOutValues()) {
    notes.takeAgain(record, back.asset, *reference, untouched);
  }
  const auto present = stateOf(env, catalog, categories, back.asset);
  // Does not depend on `written`, as a write that failed halfway may still have changed the asset.
  // With equal or unknown IDs the record is not saved again.
  if (former && present && *former != *present) followAsset(env, record, back.asset, *former, *present);
  return true;
}

// True on every path, so that deleting a record does not depend on its asset being reachable.
bool duRemoveAssetTagMetadata(CAppEnv* env, IAssetTag* record, ICategories* categories, bool interactive,
                              bool removeMetadata) {
  const auto catalog = catalogOf(record);
  // The order matters: back references are removed even when `removeMetadata` is false, and if
  // that fails the asset's metadata is not touched.
  if (!catalog || !removeBackReferences(env, catalog, record, interactive) || !removeMetadata ||
      !duCheckWriteMetadata(env, catalog, record, true, &interactive)) {
    return true;
  }
  const WriteBack back(env, catalog, categories, record, interactive);
  if (!back.values) return true;
  const ErrorSilencer quiet;
  // Only bridges are asked to remove, which is why the check above insists on there being one.
  callMetadataModules(env, catalog, back.values->unknown(), [&](auto* bridge, auto reference) {
    return bridge->RemoveMetadata(reference, back.recordID, back.values, back.asset);
  });
  return true;
}

bool duCheckNotProtected(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  bool isProtected = false;
  if (!values) return fail(DataError::kNoCatalog);
  // A record without a value in this field is not protected, but a value that cannot be read
  // prevents the deletion.
  if (cataloging::hasValue(values, record_field_uid::kDontDelete) &&
      FAILED(values->getBool(record_field_uid::kDontDelete, &isProtected))) {
    return false;
  }
  CXString name;
  // The name is fetched first, for the message; the result is that of reportError.
  return !isProtected || (duGetRecordName(record, &name), reportError(DataError::kRecordProtected, name));
}

bool duDeleteAssetTag(CAppEnv* env, IAssetTag* record, ICategories* categories, bool interactive, bool removeMetadata) {
  if (!duCheckNotProtected(record) ||
      !CPermissionHelper::checkPermission(sessionOf(env), record, permission::kDeleteRecords)) {
    return false;
  }
  // Comes before deleteRecord, as it still needs the record's ID, values and asset reference.
  duRemoveAssetTagMetadata(env, record, categories, interactive, removeMetadata);
  return SUCCEEDED(record->deleteRecord());
}

// It is enough that one of the kSideFileBridges claims the asset.
bool duIsMetadataAsset(CAppEnv* env, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  return std::ranges::any_of(kSideFileBridges,
                             [&](const CLSID& id) { return claimsAsSideFile(env->assetStoreMgr, id, asset); });
}

// True without any change when the asset has no versions interface, the record lacks the field or
// the field is already filled.
bool duInitVersionHistoryIfEmpty(IAssetAccess* asset, IAssetInformation* record) {
  const auto versions = queryInterface<IAssetAccessVersions>(asset);
  bool available = false;
  bool filled = false;
  if (!versions) return true;
  if (FAILED(record->isFieldAvailable(kVersionHistory, &available))) return false;
  if (available && FAILED(record->hasValue(kVersionHistory, &filled))) return false;
  if (!available || filled) return true;

  // Remembered because describeVersion selects each version that it reads.
  int32_t selected = 0;
  int32_t count = 0;
  if (FAILED(versions->GetSelectedVersion(&selected)) || FAILED(versions->CountVersions(&count))) return false;
  CXString history;
  // Runs from the last index to the first: with three versions it reads 2, 1 and 0. `count`
  // reaches 0 only if every line could be made.
  while (count > 0) {
    const auto line = describeVersion(versions, count - 1);
    if (!line) break;
    history += *line;
    --count;
  }
  // The selection is restored first, so that this happens after a broken loop too. An incomplete
  // history is not stored.
  return SUCCEEDED(versions->SelectVersion(selected)) && count == 0 &&
         SUCCEEDED(record->setString(kVersionHistory, history));
}

bool duSynchronizeStrictCatalog(IAssetTag* record, CAppEnv* env, uint32_t accessFlags) {
  const auto catalog = catalogOf(record);
  if (!catalog) return false;
  // A catalog that is not strict needs no copy and succeeds at once.
  return !duCatalogIsStrict(catalog) || copyIntoAssetFolder(env, catalog, record, accessFlags) ||
         reportError(DataError::kStrictCopyFailed);
}
