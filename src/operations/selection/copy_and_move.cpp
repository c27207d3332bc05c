// Copying and moving assets into a folder.
#include <algorithm>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "interfaces/assets/asset.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/values/progress.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/saving/category_metadata.h"
#include "operations/saving/record_finder.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/shown_elsewhere.h"
#include "operations/selection/source_removal.h"
#include "platform/system/file_attributes.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

/// Copies the files of one record after the other. The first one decides on the folder, which may replicate that of the
/// source, and the record's own asset on the names.
class Placement {
 public:
  bool copy(const SelectedRecord& record, IAssetAccess* destination) {
    if (record.id != record_) copy_.discard();
    record_ = record.id;
    copy_.keepNamesOf({record.env, record.catalog, record.categories, record.superCollection});
    copy_.comesFrom(record.tag);
    if (!copy_.asset() && !copy_.create(record.env, destination, record.ownAsset, record.catalog, chooserOption != 0)) {
      return false;
    }
    return record.related ? copy_.addCompanion(record.asset) : copy_.copyData();
  }

  /// Ends a record, and answers the copy of its own asset.
  AssetPtr finish() {
    AssetPtr copy = copy_.asset();
    copy_.keep();
    copy_.discard();
    return copy;
  }

  /// What a move that has died has left there.
  void takeUpLeftovers(IAssetAccess* folder, const CatalogPlace& place) {
    carried_.addLeftovers(folder, place, CarriedFiles::Recorded::kLeftOut);
  }

  void takeRecordsAlong() { copy_.takeRecordsAlong(); }
  IAssetAccess* assetCopy() const { return copy_.asset(); }
  std::vector<CopiedFile> files() const { return copy_.files(); }
  void abandon() { copy_.discard(); }

  int32_t chooserOption = 0;

 private:
  tRecordRec record_{};
  CarriedFiles carried_;
  AssetCopy copy_{&carried_};
};

/// The copy belongs to whoever moves the file. Who owned the file wants to go on editing it.
void keepAccessOfOwner(const CopiedFile& file) {
  const auto from = file.wasThere ? std::nullopt : localFilePath(file.source);
  const auto to = from && file.copy ? localFilePath(file.copy) : std::nullopt;
  if (!to) return;
  const auto source = platform::File::open(nativePath(*from), platform::FileAccess::kRead);
  auto copy = platform::File::open(nativePath(*to), platform::FileAccess::kRead);
  if (source && copy) platform::keepAccessOfMovedFilesOwner(source, copy);
}

/// A move copies first and deletes last, so that the record names a whole file at every moment. Related files stay
/// with their asset when that cannot be moved.
class Move {
 public:
  explicit Move(SourceRemoval::XmpFilesGo xmpFilesGo) : sources_(xmpFilesGo) { placement.takeRecordsAlong(); }

  /// `toDo` are the records of the run that are left, from this one on.
  bool MoveAsset(const SelectedRecord& record, IAssetAccess* destination, std::span<const tRecordRec> toDo) {
    if (liesIn(record.asset, destination)) {
      if (!record.related) removeRemainingSource(record);
      if (!record.related && !firstMoved) firstMoved = record.asset;
      return true;
    }
    if (!copy(record, destination)) {
      if (!record.related) placement.abandon();
      return false;
    }
    if (record.related) return true;

    const auto former = referencedFile(record.env, record.tag);
    const auto files = placement.files();
    const auto shown = areSettled(files) ? elsewhere.recordsOf(record, files.front().source, toDo) : std::nullopt;
    if (!shown || !pointAt(record, record.tag, placement.assetCopy(), true)) {
      pointBack(record, files);
      return false;
    }
    if (!firstMoved) firstMoved = placement.assetCopy();
    placement.finish();
    const auto moved = std::make_shared<MovedFile>(MovedFile{files, {withoutValues(record)}, {}, {}});
    // It lasts until the source has been deleted.
    for (CopiedFile& file : moved->files) file.move = nullptr;
    if (!letOthersFollow(*moved, *shown, toDo)) {
      reportError(SelectionError::kMustStayForOthers, record.assetName);
      keepSource(*moved, former);
      return true;
    }
    if (former) moved_.emplace(*former, moved);
    std::ranges::for_each(files, keepAccessOfOwner);
    sources_.add(placeOf(record), files, [this, moved, former] { keepSource(*moved, former); });
    for (const auto& [place, records] : moved->others) sources_.add(place, {}, {});
    if (!sources_.deleteDue()) uerCollectLastError();
    return true;
  }

  /// Whether the record's file has moved already, with another record. Then it follows.
  bool follow(const SelectedRecord& record) {
    const auto file = moved_.empty() ? std::nullopt : referencedFile(record.env, record.tag);
    const auto moved = file ? moved_.find(*file) : moved_.end();
    if (moved == moved_.end() || std::ranges::count(moved->second->strangers, record.id) > 0 ||
        !selection::requireToRelocate(record) ||
        !pointAt(record, record.tag, moved->second->files.front().copy, false)) {
      return false;
    }
    moved->second->records.push_back(withoutValues(record));
    sources_.add(placeOf(record), {}, {});  // The file waits for this catalog too.
    return true;
  }

  void finish() {
    if (!sources_.finish()) uerCollectLastError();
  }

  Placement placement;
  ShownElsewhere elsewhere;
  AssetPtr firstMoved;
  /// Of the files that had to stay in the end, after all.
  int32_t failures = 0;

 private:
  using OtherRecords = std::vector<std::pair<CatalogPlace, FileRecords>>;

  struct MovedFile {
    std::vector<CopiedFile> files;
    /// Of the run, all that name the copy.
    std::vector<SelectedRecord> records;
    OtherRecords others;
    /// Of the run, those that name its former place, but mean a file that lay there before.
    std::vector<tRecordRec> strangers;
  };

  /// A run keeps one of each file that it moves, and the values hold the thumbnail.
  static SelectedRecord withoutValues(SelectedRecord record) {
    record.tag = nullptr;
    record.values = nullptr;
    return record;
  }

  /// Those that the run does not come to go on showing the file too, in all catalogs of the windows. False when one
  /// cannot.
  static bool letOthersFollow(MovedFile& moved, std::span<const ShownElsewhere::Found> shown,
                              std::span<const tRecordRec> toDo) {
    const ErrorSilencer quiet;
    return std::ranges::all_of(shown, [&](const ShownElsewhere::Found& found) {
      const CatalogPlace& place = found.place;
      FileRecords records = found.records;
      int32_t catalogID = 0;
      if (records.ids.empty() || !duGetDatabaseID(place.catalog, &catalogID)) return true;
      std::erase_if(records.ids, [&](int32_t id) {
        const tRecordRec inRun{catalogID, id};
        if (!place.isElsewhere && inRun == toDo.front()) return true;
        const bool isStranger = place.isOfFormerFile(id, moved.files.front().source);
        if (isStranger && !place.isElsewhere) moved.strangers.push_back(inRun);
        return isStranger || (!place.isElsewhere && std::ranges::count(toDo, inRun) > 0);
      });
      if (records.ids.empty()) return true;
      moved.others.emplace_back(place, records);
      return place.pointAt(records, moved.files.front().copy);
    });
  }

  /// An earlier move may have died after it had noted the copy.
  void removeRemainingSource(const SelectedRecord& record) {
    const auto file = findRemainingSource(record.env, record.asset);
    if (!file || !placeOf(record).recordsOf(file->source).areNone()) return;
    sources_.add(placeOf(record), {*file}, [name = record.name] { uerCollectLastError(name); });
  }

  /// Files that have been moved already may still take the room that this one needs.
  bool copy(const SelectedRecord& record, IAssetAccess* destination) {
    if (std::exchange(destination_, destination) != destination && placement.chooserOption == 0) {
      placement.takeUpLeftovers(destination, placeOf(record));
    }
    if (placement.copy(record, destination)) return true;
    if (!sources_.isWaiting() || isPendingError(Error::kUserCancel)) return false;
    const SavedError reason = SavedError::take();
    if (sources_.deleteAll() && placement.copy(record, destination)) return true;
    reason.restore();
    return false;
  }

  static CatalogPlace placeOf(const SelectedRecord& record) {
    return {record.env, record.catalog, record.categories, record.superCollection};
  }

  static bool pointAt(const SelectedRecord& record, IAssetTag* tag, IAssetAccess* asset, bool showProgress) {
    CCataloger cataloger(record.env, record.catalog, record.categories);
    CXString state;
    const auto values = queryInterface<IAssetInformation>(tag);
    if (record.asset && cataloger.GetAssetModID(record.asset, &state)) {
      state = cataloging::KnownState(record.env, record.catalog, values).beforeOwnChange(record.asset, state);
    }
    return cataloger.UpdateAssetRef(tag, asset, showProgress, {.state = state});
  }

  bool liesIn(IAssetAccess* asset, IAssetAccess* folder) const {
    const ErrorSilencer quiet;
    AssetPtr container;
    return placement.chooserOption == 0 && asset->GetContainer(container.out()) == S_OK &&
           cataloging::isSameAsset(container, folder);
  }

  /// The copies stay if the stored record may still name one of them, and until it no longer does so on disk. Another
  /// client may have moved the file elsewhere meanwhile.
  void pointBack(const SelectedRecord& record, const std::vector<CopiedFile>& files) {
    const ErrorSilencer quiet;
    CInterfacePtr<IAssetTag> stored;
    const bool found = SUCCEEDED(record.collection->getAssetTagByID(record.id.recordID, nullptr, stored.out()));
    const AssetPtr named = found ? cataloging::accessOf(record.env, stored) : nullptr;
    if (named && !cataloging::isSameAsset(named, placement.assetCopy())) {
      return placement.abandon();
    }
    placement.finish();
    if (found && pointAt(record, stored, record.asset, false)) discardLater(record, files);
  }

  /// The copies go only while the files that they were made of are there, which their records name again.
  void discardLater(const SelectedRecord& record, const std::vector<CopiedFile>& files) {
    std::vector<CopiedFile> copies;
    for (const CopiedFile& file : files) {
      if (file.wasThere || !file.hasOwnCopy()) continue;
      copies.push_back(formerCopy(file.copy, file.source));
      copies.back().move = file.move;
    }
    if (!copies.empty()) sources_.add(placeOf(record), std::move(copies), {});
  }

  void keepSource(const MovedFile& moved, const std::optional<ReferencedFile>& former) {
    uerCollectLastError(moved.records.front().name);
    failures += static_cast<int32_t>(moved.records.size());
    if (former) moved_.erase(*former);
    if (firstMoved == moved.files.front().copy) firstMoved = nullptr;
    const ErrorSilencer quiet;
    bool isNamed = false;
    for (const SelectedRecord& record : moved.records) {
      CInterfacePtr<IAssetTag> stored;
      isNamed |= FAILED(record.collection->getAssetTagByID(record.id.recordID, nullptr, stored.out())) ||
                 !pointAt(record, stored, moved.files.front().source, false);
      sources_.add(placeOf(record), {}, {});
    }
    for (const auto& [place, records] : moved.others) {
      isNamed |= !place.pointAt(records, moved.files.front().source);
      sources_.add(place, {}, {});
    }
    if (!isNamed) discardLater(moved.records.front(), moved.files);
  }

  SourceRemoval sources_;
  IAssetAccess* destination_ = nullptr;
  std::map<ReferencedFile, std::shared_ptr<MovedFile>> moved_;
};

/// The top level stands for all records.
CInterfacePtr<IAssetTagCollection> recordsOfCategory(CAppEnv* env, ICatalog* catalog, int32_t categoryID) {
  const auto query = newQuery(table_name::kAssetRecords);
  int32_t searchFlags = 0;
  CInterfacePtr<IAssetTagCollection> records;
  if (categoryID == kTopLevelCategory) {
    duCreateAssetTagCollection(catalog, records.out());
    return records;
  }
  if (query && SUCCEEDED(env->options->getOptionIntegerValue(option_id::kSearchFlags, &searchFlags)) &&
      SUCCEEDED(query->addLinkCondition(Combination::kAnd, nullptr, table_name::kCategories,
                                        table_name::kRecordCategoryRelations, QueryOperator::kEqual, categoryID,
                                        nullptr, searchFlags))) {
    catalog->newAssetTagCollection(query, records.out());
  }
  return records;
}

bool copyWithRelatedFiles(const SelectedRecord& record, IAssetAccess* folder, CarriedFiles* carried) {
  AssetCopy copy(carried);
  copy.keepNamesOf({record.env, record.catalog, record.categories});
  copy.comesFrom(record.tag);
  if (!copy.create(record.env, folder, record.asset) || !copy.copyData() ||
      !std::ranges::all_of(relatedFilesOf(record.env, record.asset),
                           [&](IAssetAccess* file) { return copy.addCompanion(file); })) {
    return false;
  }
  copy.keep();
  return true;
}

/// An asset that does not open is no reason to stop.
bool copyOrSkip(SelectedRecord& record, ContainedAssets& contained, IAssetAccess* folder, CarriedFiles* carried) {
  record.asset = openOwnAsset(record, run_flag::kTransfer, /*mayAsk=*/false);
  return !record.asset || contained.turnOfFile(record) != ContainedAssets::FileTurn::kNone ||
         copyWithRelatedFiles(record, folder, carried);
}

/// Another file may take only a part of this one, as a presentation takes one slide.
bool checkGoesWhole(const SelectedRecord& record, IAssetAccess* destination) {
  return !containerOf(destination) || containerOf(record.ownAsset) ||
         fail(SelectionError::kGoesInPart, record.assetName);
}

/// Whether the records of a catalog could name the record's asset elsewhere. Its own one is asked about before.
bool mayAllChange(const SelectedRecord& record, const ShownElsewhere::Found& found) {
  const ErrorSilencer quiet;
  const CatalogPlace& place = found.place;
  if (found.records.someAreHidden) return false;
  RecordFinder records(place.catalog);
  int32_t rights = 0;
  return std::ranges::all_of(found.records.ids, [&](int32_t id) {
    if (place.catalog == record.catalog && id == record.id.recordID) return true;
    const auto other = records.find(id);
    return !other || (SUCCEEDED(place.catalog->getAccessRights(&rights)) && (rights & catalog_rights::kWrite) != 0 &&
                      selection::requireToRelocate({.session = record.session, .tag = other}));
  });
}

/// The central folder of a strict catalog keeps its assets, also when the record of another catalog shows them. And
/// what can't follow a file would be without it.
bool checkMayLeaveOthers(const SelectedRecord& record, ShownElsewhere& elsewhere, std::span<const tRecordRec> toDo) {
  const auto shown = elsewhere.recordsOf(record, record.ownAsset, toDo);
  if (!shown) return false;
  const auto keeper = std::find_if(shown->begin() + 1, shown->end(), [](const ShownElsewhere::Found& found) {
    return !found.records.areNone() && duCatalogIsStrict(found.place.catalog);
  });
  CXString name;
  if (keeper != shown->end()) {
    keeper->place.catalog->getCatalogName(&name);
    return reportError(SelectionError::kMustStayInCatalog, name);
  }
  return std::ranges::all_of(*shown, [&](const auto& found) { return mayAllChange(record, found); }) ||
         fail(SelectionError::kMustStayForOthers, record.assetName);
}

/// A slide that is moved leaves its presentation.
bool mayTakeOut(const SelectedRecord& record) {
  const CXString takeOut = moduleString(SelectionText::kTakeOut);
  return !updGetProductHasUI() ||
         dlgShowDialog(kDlgIconQuestion,
                       CXString::formatted(moduleString(SelectionText::kReallyTakeOut), record.assetName), kDlgCancel,
                       &takeOut) == DialogLabel(&takeOut);
}

}  // namespace

bool CSelectionHelper::waitsForNotedFile(const SelectedRecord& record) {
  if (postponed_) return true;
  const std::string noted = fileNotedIn(record.ownAsset);
  postponed_ = !noted.empty() && !hadTurn_.contains(noted) && waited_.insert(record.id).second;
  const auto path = postponed_ ? std::nullopt : localFilePath(record.ownAsset);
  if (path) hadTurn_.insert(nativePath(*path));
  return postponed_;
}

bool CSelectionHelper::CopySelectedAssets(bool allRecords, IAssetAccess** firstCopy) {
  Placement placement;
  AssetPtr first;
  const auto CopyAsset = [&](const SelectedRecord& record) {
    if (!checkTransferPermission(session_, record.tag, record.asset) ||
        !assureDestinationContainer(record.env, SelectionText::kChooseCopyFolder, FolderUse::kCopies,
                                    &placement.chooserOption)) {
      return false;
    }
    if (waitsForNotedFile(record)) return true;
    if (!placement.copy(record, destination_)) return false;
    if (record.related) return true;
    const AssetPtr copy = placement.finish();
    if (!first) first = copy;
    return true;
  };
  const uint32_t flags =
      run_flag::kDeliverAsset | run_flag::kRelatedFiles | run_flag::kOnceWithFile | run_flag::allRecordsIf(allRecords);
  const bool worked = DoOnSelectionHelper({SelectionText::kCopying, flags, CopyAsset});
  if (firstCopy) *firstCopy = first.detach();
  return worked;
}

bool CSelectionHelper::MoveSelectedAssets(bool allRecords, IAssetAccess** firstMoved) {
  int32_t catalogs = 1;
  if (superCollection_) superCollection_->countCatalogs(&catalogs);
  // Another catalog's record of an XMP file may have its turn later.
  Move move(catalogs == 1 ? SourceRemoval::XmpFilesGo::kWithTheirAssets : SourceRemoval::XmpFilesGo::kLast);
  bool takesOut = false;
  const auto moveFile = [&](const SelectedRecord& record) -> bool {
    if (duCatalogIsStrict(record.catalog)) return fail(SelectionError::kStrictCannotMove);
    if (!checkMayLeaveOthers(record, move.elsewhere, GetWorkingList())) return false;
    if (!takesOut && containerOf(record.ownAsset)) {
      takesOut = mayTakeOut(record);
      cancelled_ = !takesOut;
      if (cancelled_) return true;
    }
    return checkTransferPermission(session_, record.tag, record.asset) && selection::requireToRelocate(record) &&
           assureDestinationContainer(record.env, SelectionText::kChooseMoveFolder, FolderUse::kCopies,
                                      &move.placement.chooserOption) &&
           checkGoesWhole(record, destination_) &&
           (waitsForNotedFile(record) || move.MoveAsset(record, destination_, GetWorkingList()));
  };
  const uint32_t flags =
      run_flag::kNeedAsset | run_flag::kRelatedFiles | run_flag::kOnceWithFile | run_flag::allRecordsIf(allRecords);
  const auto moveUnlessSilent = [&](const SelectedRecord& record) {
    if (moveFile(record)) return true;
    if (isPendingError(SelectionError::kCatalogSilent)) cancelled_ = true;  // The next one would have to stay too.
    return false;
  };
  const auto follow = [&](const SelectedRecord& record) { return move.follow(record); };
  const auto finish = [&] {
    move.finish();
    failed_ += move.failures;
  };
  const bool worked = DoOnSelectionHelper({.title = SelectionText::kMoving,
                                           .flags = flags,
                                           .perRecord = moveUnlessSilent,
                                           .beforeOpening = follow,
                                           .atEnd = finish});
  if (firstMoved) *firstMoved = move.firstMoved.detach();
  return worked;
}

bool CopyCategoryAssetsToFolder(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t categoryID,
                                const osFileSpec& path) {
  const CSelectionHelper::Running running;
  const ErrorCollector collector;
  const auto records = recordsOfCategory(env, catalog, categoryID);
  if (!records) return false;
  const ScopeGuard close([&] { records->close(); });
  const auto list =
      CSelectionHelper(nullptr, env, catalog, records, categories, nullptr, nullptr, false).CreateWorkingList(true);
  const CXString title = moduleString(SelectionText::kCopying);
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  AssetPtr folder;
  if (!list || !progress || FAILED(progress->init(&title, true, true)) ||
      FAILED(env->assetStoreMgr->CreateFileAssetAccess(path, folder.out()))) {
    return false;
  }
  progress->setMaximum(static_cast<int32_t>(list->size()));
  CarriedFiles carried;
  ContainedAssets contained(*list);

  for (const tRecordRec& id : *list) {
    if (bool cancelled = false; SUCCEEDED(progress->isCancelled(&cancelled)) && cancelled) break;
    SelectedRecord record{
        .session = sessionOf(env), .env = env, .id = id, .catalog = catalog, .categories = categories};
    if (FAILED(records->getAssetTagByID(id.recordID, nullptr, record.tag.out()))) {
      if (!meansNoSuchRecord(pendingErrorCode())) return false;
      // Others may delete records meanwhile.
      uerIgnoreError();
      progress->addValue(1);
      continue;
    }
    record.values = record.tag.as<IAssetInformation>();
    duGetRecordName(record.tag, &record.name);
    progress->setText(record.name);
    const bool copied = copyOrSkip(record, contained, folder, &carried);
    const bool isOver = !copied && hasFailedWithoutCatalog(catalog);
    if (pendingErrorCode() != 0) uerCollectLastError(record.name);
    if (isOver) return false;
    progress->addValue(1);
  }
  return categoryID == kTopLevelCategory || duWriteCategoryMetadataTo(env, catalog, categories, categoryID, folder);
}
