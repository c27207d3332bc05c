// Brings existing records up to date from their assets.
#include <algorithm>

#include "base/file/path.h"
#include "base/thread/changes_together.h"
#include "base/time/time_value.h"
#include "base/util/scope_guard.h"
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/file_matching.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/other_photo.h"
#include "cataloging/run/own_values.h"
#include "cataloging/run/sub_asset_links.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/placed_reference.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/catalog/unsaved_changes.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/plugins/plug_in_module.h"
#include "interfaces/users/permission_names.h"
#include "model/record/record_list.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/saving/metadata_modules.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/relocated_files.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "services/databases/unsaved_changes.h"
#include "services/permissions/permission_helper.h"

using namespace cataloging;

namespace {

/// Of an update, when others enter something in the record each time.
constexpr int32_t kMostAttempts = 6;

/// Whether the store that has listed the record's asset in its container would do so now. Otherwise nobody knows what
/// lies there.
bool isListedByStore(CAppEnv* env, IAssetTag* record) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAsset> asset;
  CLSID store;
  CInterfacePtr<IPlugInModule> module;
  const auto reference = record ? innermostReference(env, record, &asset) : nullptr;
  if (!reference || FAILED(reference->GetStoreClassID(&store)) ||
      !isModuleEnabled(env->assetStoreMgr, store, ModuleRole::kStore) ||
      FAILED(env->assetStoreMgr->GetModule(store, module.out()))) {
    return false;
  }
  // What is still in its archive has only been passed over, as encrypted files are on request.
  if (queryInterface<IZipAssetAccess>(accessOf(asset).get())) return false;
  const auto optional = module.as<IOptionalContents>();
  return !optional || optional->ListsContents();
}

/// Whether the asset still lies in the file with this reference, or in what stands in for it if it has gone.
bool staysInFile(CAppEnv* env, const std::optional<std::vector<uint8_t>>& file, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  const auto member = queryInterface<IAssetAccessInAsset>(asset);
  CInterfacePtr<IAssetAccess> container;
  if (!file || !member || FAILED(member->GetContainerAsset(container.out()))) return false;
  const auto former = accessOf(loadAsset(env, *file));
  return !former || isSameAsset(former, container);
}

/// Whether those that have gone with the former folder, if any, are around the present one under the same names.
bool isWithinSameFolders(std::string former, std::string present) {
  while (former != present && platform::fileName(former) == platform::fileName(present)) {
    former = platform::parentPath(former);
    present = platform::parentPath(present);
  }
  return platform::isFolder(former);
}

/// What the record, which is about to get this asset for its own, may leave for the category of its next folder. That
/// of a folder that has gone stays, as does one that people have made their own: it may be all that keeps the photos
/// together. A folder that has only been renamed or moved does so itself, and so does one whose path ends in the same
/// names.
std::optional<int32_t> categoryOfFormerFolder(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                              IAssetTag* record, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  const auto former = referencedFile(env, record);
  const auto present = localFilePath(asset);
  if (!former || !present || !categories) return std::nullopt;
  const auto folderOf = [](const std::string& path) {
    std::string folder = platform::parentPath(path);
    return path == waitingPlace(folder) ? platform::parentPath(folder) : folder;
  };
  const std::string folder = folderOf(former->path);
  // Somebody else may have cataloged it, whose computer has the drive at another place.
  const std::string place = placeOnMedium(env, record);
  const std::string folderHere = place.empty() ? folder : folderOf(place);
  const auto assigned = queryInterface<IAssetTagCategories>(record);
  const std::string folderNow = platform::parentPath(present->toUtf8());
  const SelectedRecord moved{.env = env, .catalog = catalog, .categories = categories};
  int32_t category = 0;
  const bool isLeft = folderHere != folderNow &&
                      SUCCEEDED(categories->findWindowsDirectoryCategory(folder, &category)) &&
                      isInCategory(assigned, category) && isOnlyFolder(catalog, *categories, category, folder) &&
                      (isWithinSameFolders(folderHere, folderNow) || isFolderOf(moved, category, folderNow));
  return isLeft ? std::optional(category) : std::nullopt;
}

/// Copies keep the times of their sources, which some disks cut off.
bool isOlder(const std::string& source, const std::string& copy) {
  constexpr int64_t kCoarsestTime = 2;
  const auto file = platform::fileStatus(source);
  const auto former = platform::fileStatus(copy);
  return file && former && file->modified.seconds + kCoarsestTime < former->modified.seconds;
}

/// Before the copy gets what the source holds now. That may be the next photo under the same name, a smaller version or
/// half of a file, and the copy all that is left of the former one. So only new texts are written over it. A photo that
/// has come from its card again lacks those that it had got.
bool keepFormerVersion(IAssetAccess* copy, IAssetAccess* source) {
  const auto path = localFilePath(copy);
  const auto present = localFilePath(source);
  const bool hasNewTexts = path && present && !isOlder(nativePath(*present), nativePath(*path)) &&
                           holdsAllOf(nativePath(*path), nativePath(*present));
  if (!path || hasNewTexts) return true;
  const CXString kept = duPathForCopy(nativePath(*path), "former version");
  return (!kept.isEmpty() && platform::copyFile(nativePath(*path), kept.toUtf8(), platform::Existing::kKeep)) ||
         fail(Error::kFileError, *path, SystemError{errno});
}

/// What a record knows of its photo before it is read again.
struct FormerPhoto {
  FormerPhoto(CAppEnv* env, IAssetTag* record)
      : moment(momentOf(env, record)), identity(identityOf(env, record)), picture(thumbnailIn(record)) {}

  std::string moment;
  std::string identity;
  CInterfacePtr<IPixmap> picture;
};

/// A film that was shortened may begin as before. False where the record doesn't tell.
bool hasNewLength(IAssetTagChangeInfo* changes) {
  const ErrorSilencer quiet;
  bool isNew = false;
  return SUCCEEDED(changes->isChanged(record_field_uid::kDuration, &isNew)) && isNew;
}

/// Many programs save a photo that they have edited without its texts, and some without the moment at which it was
/// taken. Whoever deletes a text leaves both that and the picture alone. Scans don't tell such a moment, and the next
/// one may have got the name of one that was filed. So only the same file counts there, a new one that certainly shows
/// the same photo, since many programs save by making one, or the very same picture from which a program that makes
/// files smaller `hasStrippedTexts`.
bool mayHaveDroppedTexts(CAppEnv* env, IAssetTag* record, IAssetAccess* asset, const FormerPhoto& former,
                         bool hasStrippedTexts) {
  const std::string moment = momentOf(env, record);
  const auto picture = thumbnailIn(record);
  bool isOtherFile = false;
  const auto isOfPicture = [&] {
    const auto path = localFilePath(asset);
    return path && isPicture(nativePath(*path));
  };
  if (former.moment.empty() || !moment.empty()) {
    const auto changes = queryInterface<IAssetTagChangeInfo>(record);
    bool isDrawnAnew = false;
    if (!changes || FAILED(changes->isChanged(record_field_uid::kThumbnail, &isDrawnAnew))) return false;
    // A thumbnail that somebody had turned has been drawn and turned again.
    isDrawnAnew = isDrawnAnew && !(former.picture && picture && areIdentical(former.picture, picture));
    if (!isDrawnAnew && !hasNewLength(changes)) {
      // The place of texts goes along with the last one that somebody deletes, but what a scanner has written stays.
      return hasStrippedTexts && former.moment.empty() && isOfPicture() &&
             !media::hasExifBlock(nativePath(*localFilePath(asset)));
    }
    if (!former.moment.empty()) return media::areOfOneMoment(former.moment, moment);
    if (!isOfPicture()) return false;
    isOtherFile = former.identity.empty() || former.identity != identityOf(env, record);
  }
  if (isOtherFile) return showsPhotoOf(former.picture, picture);
  return !former.picture || !picture || !showNothingInCommon(former.picture, picture);
}

}  // namespace

bool CCataloger::updateAssetInCatalog(IAssetTag* record, IAssetAccess* asset, IAsset* assetObject,
                                      const CXString& modificationID, const Placement& place, bool* unchanged) {
  const bool succeeded = keepingOthersEntries(
      record, [&] { return updateFromAsset(record, asset, assetObject, modificationID, place, unchanged); });
  if (succeeded && seenRecords_) seenRecords_->insert(idOf(record));
  checkForStop(succeeded);
  return succeeded;
}

bool CCataloger::keepingOthersEntries(IAssetTag* record, const std::function<bool()>& update) {
  const auto changes = queryInterface<IUnsavedChanges>(record);
  // What the caller has changed already could not be repeated.
  if (!changes || changes->hasChanges()) return update();
  notes_->guard(record);
  const ChangesTogether::AtOnce answered;
  for (int32_t attempt = 1; !update(); ++attempt) {
    if (attempt == kMostAttempts || !isPendingError(SaveError::kChangedByOthers)) return false;
    uerIgnoreError();
    const auto present = fetchRecord(nullptr, idOf(record)).as<IUnsavedChanges>();
    if (!present || FAILED(changes->startAnew(present->storedValues()))) return false;
  }
  return true;
}

bool CCataloger::updateFromAsset(IAssetTag* record, IAssetAccess* asset, IAsset* assetObject,
                                 const CXString& modificationID, const Placement& place, bool* unchanged) {
  const bool gainsCategory =
      place.categoryID != kNoCategory && !isInCategory(queryInterface<IAssetTagCategories>(record), place.categoryID);
  const bool checked = checkAssetIsUpToDate(record, asset, modificationID, unchanged);
  if (checked && !*unchanged) {
    KnownState(env_, catalog_, queryInterface<IAssetInformation>(record)).noteChangedCopy(asset, modificationID);
  }
  const bool completed = checked && *unchanged && completeIdentity(record, asset, modificationID);
  // Some programs keep the time of a photo when they correct a text. They make a new file of it, which has a new
  // number.
  if (completed && isPlainFile(asset) && AssetNotes::hasAny(record) &&
      !notes_->fieldsOfOthers(record, asset, catalogReference_).empty()) {
    *unchanged = false;
  }
  const bool changesContent = !*unchanged || gainsCategory;
  const auto mode = changesContent ? tWriteMetaMode::kMayAsk : tWriteMetaMode::kStoreOnly;
  const bool saved = checked && (!gainsCategory || assignCategory(record, place.categoryID)) &&
                     (*unchanged || rereadAsset(record, asset, assetObject, place.parentRecord)) &&
                     (!(changesContent || completed) || duSaveAssetTag(env_, record, mode, false));
  if (saved && (!*unchanged || completed) && !isPlainFile(asset)) leadContentsTo(record);
  return saved && postProcessSaveAssetTag(record, asset, place);
}

/// An archive in another one has a new reference, and the references to what lies in it begin with that.
void CCataloger::leadContentsTo(IAssetTag* container) {
  const ErrorSilencer quiet;
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  if (const auto depth = referenceDepth(container)) links.updateXRefFields(container, *depth);
}

/// A copy that has changed by itself since then holds somebody's work, and is left alone.
bool CCataloger::refreshCopy(IAssetTag* record, IAssetAccess* source, const CXString& state, IAssetAccess* copy,
                             bool* refreshed) {
  const CXString sourceState = KnownState::describeSource(source, state);
  const auto values = queryInterface<IAssetInformation>(record);
  const KnownState known(env_, catalog_, values);
  CXString copyState;
  const auto status = fileStatusOf(source);
  // Only that tells the source once somebody has renamed it.
  const auto path = localFilePath(source);
  if (known.hasRenumberedSource(sourceState) && path && !platform::lastingIdentityOnDisk(nativePath(*path)).empty() &&
      CPermissionHelper::hasPermission(sessionOf(env_), record, permission::kModifyRecords)) {
    return known.followSource(sourceState) && duSaveAssetTag(env_, record, tWriteMetaMode::kStoreOnly, false);
  }
  // An empty source has lost what the copy still holds.
  if (!known.hasChangedSource(sourceState) || (status && status->size == 0) || isSameAsset(source, copy)) return true;
  if (!GetAssetModID(copy, &copyState)) return false;
  if (!known.isUnchangedCopy(copy, copyState)) {
    // Unless somebody has copied that work back to the source. From then on, both are the same again.
    if (holdSameBytes(source, copy) &&
        CPermissionHelper::hasPermission(sessionOf(env_), record, permission::kModifyRecords)) {
      return rememberCopiedState(values, sourceState, copy) &&
             duSaveAssetTag(env_, record, tWriteMetaMode::kStoreOnly, false);
    }
    return true;
  }
  // Whoever may not change the record leaves its file alone, too.
  if (!CPermissionHelper::checkPermission(sessionOf(env_), record, permission::kModifyRecords)) return false;
  // Half of a new version must not take the place of the former one.
  const CopiedFile present = formerCopy(source, nullptr);
  if (!areSettled({&present, 1}, SourcesAre::kToStay)) return false;
  if (!keepFormerVersion(copy, source)) return false;
  // Where the source has kept its time, the copy would pass for one that somebody has changed.
  known.leaveUnread();
  *refreshed = SUCCEEDED(copy->CopyFrom(source)) && rememberCopiedState(values, sourceState, copy) &&
               duSaveAssetTag(env_, record, tWriteMetaMode::kStoreOnly, false);
  return *refreshed;
}

bool CCataloger::rereadAsset(IAssetTag* record, IAssetAccess* asset, IAsset* assetObject, IAssetTag* container) {
  const auto values = queryInterface<IAssetInformation>(record);
  const auto tag = newTag();
  followAssetName(asset, values);
  const uint32_t changedByPeople = AssetNotes::lastChangeByPeople(record);
  const auto entered = notes_->entriesOf(record);
  if (const auto path = isPlainFile(asset) ? localFilePath(asset) : std::nullopt) {
    matching_->noteFormerContents(record, nativePath(*path));
  }
  // Whoever has unchanged assets read again wants what they hold.
  const auto emptied = forceUpdate_ ? std::vector<GUID>() : notes_->emptiedFields(record);
  const auto turned = turnedThumbnailOf(values);
  const FormerPhoto former(env_, record);
  if (FAILED(tag->initialize(values, CatalogingStep::kUpdating))) return false;
  if (!forceUpdate_) tag->keepOutOfKnownCategories(AssetNotes::knownKeywords(record));
  if (AssetNotes::hasChosenThumbnail(record)) tag->leaveOut(record_field_uid::kThumbnail);
  return setReference(record, assetObject ? CInterfacePtr(assetObject) : nextAssetOf(env_, record, asset), container) &&
         readAssetInformation(catalog_, asset, tag) && runPlugIns(asset, asset, record, tag) &&
         postProcessAssetInformation(tag, values, turned) &&
         notes_->keep(
             record, *tag, entered, emptied,
             mayHaveDroppedTexts(env_, record, asset, former, notes_->hasLostAllTexts(record, *tag, entered))) &&
         AssetNotes::noteChangeByRun(record, changedByPeople);
}

/// Dates the change, though nobody has worked on the record.
bool CCataloger::saveChangeByRun(IAssetTag* record, uint32_t changedByPeople) {
  {
    const ErrorSilencer quiet;
    queryInterface<IAssetInformation>(record)->setDate(record_field_uid::kRecordModified, oiuCurrentTime());
  }
  return AssetNotes::noteChangeByRun(record, changedByPeople) &&
         duSaveAssetTag(env_, record, tWriteMetaMode::kMayAsk, false);
}

bool CCataloger::StartUpdatingAssetTags(uint32_t recordCount, bool forceUpdate, bool showProgress,
                                        CCatalogingProgress* progress) {
  if (progress) progress_ = progress;
  if (!init(nullptr, nullptr, showProgress, Purpose::kUpdating)) return false;
  if (progress_) progress_->setTotalCount(recordCount);
  forceUpdate_ = forceUpdate;
  return true;
}

void CCataloger::PassOverAssetTag(const CXString& name) {
  if (!progress_) return;
  progress_->startCatalogingAsset(name);
  progress_->endCatalogingAsset(kAssetFailed);
}

bool CCataloger::IsUpdatingAssetTagsCanceled() const { return progress_ && progress_->getCanceled(); }

bool CCataloger::UpdateAssetInCatalog(IAssetTag* record, IAsset* asset, const CXString& modificationID,
                                      bool* unchanged) {
  *unchanged = true;
  if (progress_) waitUntilAccessible();
  if (hasEnded()) return true;
  if (progress_) {
    const auto name = textOf(queryInterface<IAssetInformation>(record), record_field_uid::kRecordName);
    progress_->startCatalogingAsset(name.value_or(CXString()));
  }
  const auto access = accessOf(asset);
  const auto values = queryInterface<IAssetInformation>(record);
  const bool succeeded = access && (KnownState(env_, catalog_, values).mayLieElsewhere(access, modificationID) ||
                                    matching_->isOfOther(record, access, modificationID) ||
                                    updateAssetInCatalog(record, access, asset, modificationID, {}, unchanged));
  const assetProcessingMethod success = *unchanged ? kAssetIgnored : kAssetUpdated;
  if (progress_) progress_->endCatalogingAsset(succeeded ? success : kAssetFailed);
  return succeeded;
}

bool CCataloger::isOtherFile(IAssetTag* record, IAssetAccess* file) {
  const ErrorSilencer quiet;
  return init(nullptr, nullptr, false, Purpose::kRefreshingReference) && matching_->isOtherFile(record, file);
}

bool CCataloger::isPlainlyOther(IAssetTag* record, IAssetAccess* shown) {
  const ErrorSilencer quiet;
  const auto path = isPlainFile(shown) ? localFilePath(shown) : std::nullopt;
  return path && init(nullptr, nullptr, false, Purpose::kRefreshingReference) &&
         matching_->isPlainlyOther(record, nativePath(*path));
}

bool CCataloger::hasSamePicture(IAssetTag* record, IAssetAccess* file) {
  const ErrorSilencer quiet;
  const auto path = localFilePath(file);
  return path && init(nullptr, nullptr, false, Purpose::kRefreshingReference) &&
         matching_->hasSamePicture(idOf(record), nativePath(*path));
}

void CCataloger::drawAnew(IAssetTag* record, IAssetAccess* file) {
  const ErrorSilencer quiet;
  if (localFilePath(file) && init(nullptr, nullptr, false, Purpose::kRefreshingReference)) {
    matching_->drawAnew(record, file);
  }
}

bool CCataloger::UpdateAssetRef(IAssetTag* record, IAssetAccess* asset, bool showProgress, const FormerAsset& former) {
  if (!init(nullptr, nullptr, showProgress, Purpose::kRefreshingReference)) return false;
  const bool succeeded = keepingOthersEntries(record, [&] { return refreshReference(record, asset, former); });
  checkForStop(succeeded);
  return succeeded;
}

bool CCataloger::refreshReference(IAssetTag* record, IAssetAccess* asset, const FormerAsset& former) {
  const auto values = queryInterface<IAssetInformation>(record);
  const auto tag = newTag();
  const auto oldDepth = referenceDepth(record);
  const auto formerReference = readBinaryValue(values, record_field_uid::kAssetRef);
  const auto formerFile = formerReference ? containerReference(*formerReference) : std::nullopt;
  const KnownState state(env_, catalog_, values);
  const auto known = state.beforeMove(asset, former.state, former.contentsChanged);
  // What lies on a server has no reference that could be made here, and is where it was.
  const bool stays = queryInterface<IRemoteAssetAccess>(asset) != nullptr;
  const auto formerCategory =
      stays || former.source ? std::nullopt : categoryOfFormerFolder(env_, catalog_, categoriesInUse_, record, asset);
  if (!oldDepth || (!stays && !setReference(record, nextAssetOf(env_, record, asset), nullptr)) ||
      FAILED(tag->initialize(values, CatalogingStep::kUpdating)) ||
      (former.source && !rememberSource(values, {former.source, former.state.value_or(CXString())}, asset, tag))) {
    return false;
  }
  followAssetName(asset, values);
  const auto entered = notes_->entriesOf(record);
  const auto emptied = notes_->emptiedFields(record);
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  const bool isRead = SUCCEEDED(env_->assetStoreMgr->GetAssetInformation(asset, tag));
  if (const auto assigned = queryInterface<IAssetTagCategories>(record);
      isRead && formerCategory &&
      isFiledUnder(platform::parentPath(localFilePath(asset)->toUtf8()), *categoriesInUse_, assigned)) {
    assigned->removeCategory(*formerCategory);
  }
  const bool succeeded =
      isRead && state.finishMove(known) && notes_->keep(record, *tag, entered, emptied) &&
      saveChangeByRun(record, AssetNotes::lastChangeByPeople(record)) &&
      (stays || (links.updateXRefFields(record, *oldDepth) &&
                 (*oldDepth == 0 || staysInFile(env_, formerFile, asset) || links.detachFromMasters(record))));
  if (succeeded && former.stateOfContents) followContents(record, *former.stateOfContents);
  return succeeded;
}

/// The records that knew the former state of their assets inside this one know the present one.
void CCataloger::followContents(IAssetTag* record, const CXString& formerState) {
  const ErrorSilencer quiet;
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  for (const int32_t id : links.recordsBelow(record)) {
    const auto inner = fetchRecord(nullptr, id);
    const auto values = queryInterface<IAssetInformation>(inner.get());
    if (!values || textOf(values, record_field_uid::kAssetModificationID) != formerState) continue;
    const auto asset = accessOf(env_, inner);
    CXString present;
    if (asset && GetAssetModID(asset, &present) && present != formerState &&
        KnownState(env_, catalog_, values).followOwnChange(formerState, present)) {
      duSaveAssetTag(env_, inner, tWriteMetaMode::kStoreOnly, false);
    }
  }
}

/// The record of something inside a file may stay, with all that people have written about it. What is new in that file
/// may not get that.
bool CCataloger::noteGone(IAssetTag* record) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAsset> asset;
  const auto reference = innermostReference(env_, record, &asset).as<IPlacedReference>();
  if (!reference || !reference->NoteGone() || !setReference(record, asset, nullptr) ||
      !duSaveAssetTag(env_, record, tWriteMetaMode::kStoreOnly, false)) {
    return false;
  }
  leadContentsTo(record);
  return true;
}

void CCataloger::noteGoneContents(IAssetTag* file, const NewLinks& present) {
  const ErrorSilencer quiet;
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  for (const auto& record : links.recordsOfGone(file, present)) {
    if (isListedByStore(env_, record)) noteGone(record);
  }
}

bool CCataloger::CatalogAsset(CPictaraSession* session, IAssetTag* record, IAssetAccess* asset,
                              IAssetTagCollection* records, bool update, CRecordList* orphans, int32_t categoryID) {
  if (!presets_ && !init(nullptr, nullptr, false, Purpose::kUpdating)) return false;
  CXString state;
  if (update && record && GetAssetModID(asset, &state) && matching_->isOfOther(record, asset, state)) return true;
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  std::set<int32_t> gone;
  if (update && orphans && record) gone = links.recordsBelow(record);

  std::set<int32_t> seen;
  const ScopedValue tracking(seenRecords_, &seen);
  const int32_t failuresBefore = failures_;
  const ScopeGuard finish([this] { centralFolder_->deleteSources(); });
  if (!catalogAnyAsset(record, asset, {.records = records, .categoryID = categoryID}, update)) return false;
  // Only a complete walk shows that a sub-asset has gone.
  if (hasEnded() || failures_ != failuresBefore) return true;

  std::erase_if(gone,
                [&](int32_t id) { return seen.contains(id) || !isListedByStore(env_, fetchRecord(nullptr, id)); });
  if (gone.empty()) return true;
  int32_t catalogID = 0;
  if (!duGetDatabaseID(catalog_, &catalogID)) return fail(CatalogingError::kNoCatalogID);
  if (!links.unlink(record, gone)) return false;
  const ErrorSilencer quiet;
  for (const int32_t id : gone) {
    const auto orphan = fetchRecord(nullptr, id);
    if (orphan && CPermissionHelper::hasPermission(session, orphan.get(), permission::kDeleteRecords)) {
      orphans->addRecord(catalogID, id);
    }
  }
  return true;
}
