// Copying and moving assets into a folder.
#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/assets/asset.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/values/progress.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/category_metadata.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"

namespace {

/// Keeps the files of one record together: the first decides on the folder, which may replicate that of the source.
class Placement {
 public:
  AssetPtr copy(const SelectedRecord& record, IAssetAccess* destination) {
    if (folder_ && record.id == record_) return copyAssetInto(folder_, record.asset, record.catalog);
    const AssetPtr copy = copyAssetInto(destination, record.asset, record.catalog, chooserOption != 0);
    record_ = record.id;
    folder_ = nullptr;
    if (copy) copy->GetContainer(folder_.out());
    return copy;
  }

  int32_t chooserOption = 0;

 private:
  tRecordRec record_{};
  AssetPtr folder_;
};

/// A move copies first and deletes last, so that the record names a whole file at every moment. Related files stay
/// with their asset when that cannot be moved.
class Move {
 public:
  ~Move() { abandon(); }

  bool MoveAsset(const SelectedRecord& record, IAssetAccess* destination) {
    if (record.id != record_) abandon();
    record_ = record.id;
    if (liesIn(record.asset, destination)) {
      if (!record.related && !firstMoved) firstMoved = record.asset;
      return true;
    }
    const AssetPtr copy = placement.copy(record, destination);
    if (!copy) return false;
    files_.push_back({record.asset, copy});
    if (record.related) return true;

    if (!CCataloger(record.env, record.catalog, record.categories).UpdateAssetRef(record.tag, copy, true)) {
      pointBack(record);
      return false;
    }
    if (FAILED(record.asset->Delete())) {
      pointBack(record);
      return false;
    }
    files_.pop_back();
    for (const Pair& file : std::exchange(files_, {})) discardAsset(file.source);
    if (!firstMoved) firstMoved = copy;
    return true;
  }

  Placement placement;
  AssetPtr firstMoved;

 private:
  struct Pair {
    AssetPtr source;
    AssetPtr copy;
  };

  bool liesIn(IAssetAccess* asset, IAssetAccess* folder) const {
    const ErrorSilencer quiet;
    AssetPtr container;
    bool same = false;
    return placement.chooserOption == 0 && asset->GetContainer(container.out()) == S_OK &&
           SUCCEEDED(container->IsSameAsset(folder, &same)) && same;
  }

  /// The copies stay if the stored record may still name one of them.
  void pointBack(const SelectedRecord& record) {
    const ErrorSilencer quiet;
    CInterfacePtr<IAssetTag> stored;
    if (FAILED(record.collection->getAssetTagByID(record.id.recordID, nullptr, stored.out())) ||
        (!names(stored, record) &&
         !CCataloger(record.env, record.catalog, record.categories).UpdateAssetRef(stored, record.asset, false))) {
      files_.clear();
    }
  }

  static bool names(IAssetTag* stored, const SelectedRecord& record) {
    CInterfacePtr<IAsset> reference;
    AssetPtr access;
    bool same = false;
    return SUCCEEDED(stored->createAsset(record.env->assetStoreMgr, reference.out())) &&
           SUCCEEDED(reference->GetAssetAccess(0, access.out())) &&
           SUCCEEDED(access->IsSameAsset(record.asset, &same)) && same;
  }

  void abandon() {
    for (const Pair& file : std::exchange(files_, {})) discardAsset(file.copy);
  }

  tRecordRec record_{};
  std::vector<Pair> files_;
};

CInterfacePtr<IAssetTagCollection> recordsOfCategory(CAppEnv* env, ICatalog* catalog, int32_t categoryID) {
  const auto query = newQuery(table_name::kAssetRecords);
  int32_t searchFlags = 0;
  CInterfacePtr<IAssetTagCollection> records;
  if (query && SUCCEEDED(env->options->getOptionIntegerValue(option_id::kSearchFlags, &searchFlags)) &&
      SUCCEEDED(query->addLinkCondition(Combination::kAnd, nullptr, table_name::kCategories,
                                        table_name::kRecordCategoryRelations, QueryOperator::kEqual, categoryID,
                                        nullptr, searchFlags))) {
    catalog->newAssetTagCollection(query, records.out());
  }
  return records;
}

/// An asset that does not open is no reason to stop.
bool copyOrSkip(CAppEnv* env, IAssetTag* record, IAssetAccess* folder) {
  CInterfacePtr<IAsset> asset;
  AssetPtr access;
  return SUCCEEDED(record->createAsset(env->assetStoreMgr, asset.out())) &&
         (FAILED(asset->GetAssetAccess(resolve_flag::kMayTransfer, access.out())) || copyAssetInto(folder, access));
}

}  // namespace

bool CSelectionHelper::CopySelectedAssets(bool allRecords, IAssetAccess** firstCopy) {
  Placement placement;
  AssetPtr first;
  const auto CopyAsset = [&](const SelectedRecord& record) {
    if (!checkTransferPermission(session_, record.tag, record.asset) ||
        !assureDestinationContainer(record.env, SelectionText::kChooseCopyFolder, FolderUse::kCopies,
                                    &placement.chooserOption)) {
      return false;
    }
    const AssetPtr copy = placement.copy(record, destination_);
    if (!first && !record.related) first = copy;
    return copy != nullptr;
  };
  const uint32_t flags = run_flag::kDeliverAsset | run_flag::kRelatedFiles | run_flag::allRecordsIf(allRecords);
  const bool worked = DoOnSelectionHelper({SelectionText::kCopying, flags, CopyAsset});
  if (firstCopy) *firstCopy = first.detach();
  return worked;
}

bool CSelectionHelper::MoveSelectedAssets(bool allRecords, IAssetAccess** firstMoved) {
  Move move;
  const auto moveFile = [&](const SelectedRecord& record) -> bool {
    if (duCatalogIsStrict(record.catalog)) return fail(SelectionError::kStrictCannotMove);
    return checkTransferPermission(session_, record.tag, record.asset) &&
           selection::require(record, permission::kModifyRecords) &&
           assureDestinationContainer(record.env, SelectionText::kChooseMoveFolder, FolderUse::kCopies,
                                      &move.placement.chooserOption) &&
           move.MoveAsset(record, destination_);
  };
  const uint32_t flags = run_flag::kNeedAsset | run_flag::kRelatedFiles | run_flag::allRecordsIf(allRecords);
  const bool worked = DoOnSelectionHelper({SelectionText::kMoving, flags, moveFile});
  if (firstMoved) *firstMoved = move.firstMoved.detach();
  return worked;
}

bool CopyCategoryAssetsToFolder(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t categoryID,
                                const osFileSpec& path) {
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

  for (const tRecordRec& id : *list) {
    if (bool cancelled = false; SUCCEEDED(progress->isCancelled(&cancelled)) && cancelled) break;
    CInterfacePtr<IAssetTag> record;
    CXString name;
    if (FAILED(records->getAssetTagByID(id.recordID, nullptr, record.out()))) return false;
    duGetRecordName(record, &name);
    progress->setText(name);
    const bool goOn = copyOrSkip(env, record, folder);
    if (pendingErrorCode() != 0) uerCollectLastError(name);
    if (!goOn) return false;
    progress->addValue(1);
  }
  return duWriteCategoryMetadataTo(env, catalog, categories, categoryID, folder);
}
