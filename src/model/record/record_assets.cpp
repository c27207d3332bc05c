// The operations of CRecord on its asset that run in this process.
#include "base/error/error_state.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_reference.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/record/records_error.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/versions.h"
#include "operations/selection/xmp_files.h"
#include "services/utilities/utils.h"

namespace {

/// A run that collects errors succeeds although its only record has failed. Makes that error the pending one.
bool takeOnlyCollectedError() {
  CInterfacePtr<IOrvidErrorList> errors;
  CInterfacePtr<IOrvidErrorInfo> error;
  int32_t count = 0;
  if (!uerGetCollectedErrors(errors.out()) || FAILED(errors->getCount(&count)) || count != 1) return false;
  if (SUCCEEDED(errors->getError(0, nullptr, error.out()))) setPendingErrorInfo(error);
  return true;
}

/// A catalog's other records of an asset, and those that its XMP files have of their own, while it is renamed.
class OtherRecords {
 public:
  OtherRecords(CatalogPlace place, IAssetAccess* asset, std::optional<int32_t> renamedRecord)
      : place_(std::move(place)), ofAsset_(place_.recordsOf(asset)) {
    std::erase_if(ofAsset_.ids, [&](int32_t id) { return id == renamedRecord || place_.isOfFormerFile(id, asset); });
    asset->GetName(&assetName_);
    for (const AssetPtr& file : sideFilesOf(place_.env, asset, Modules::kAll)) {
      CXString name;
      if (isXmpFile(file) && SUCCEEDED(file->GetName(&name))) files_.emplace_back(name, place_.recordsOf(file));
    }
  }

  /// A file that has stayed for another asset keeps its records.
  void follow(IAssetAccess* asset) const {
    const ErrorSilencer quiet;
    place_.pointAt(ofAsset_, asset);
    AssetPtr folder;
    CXString newName;
    if (asset->GetContainer(folder.out()) != S_OK || !folder || FAILED(asset->GetName(&newName))) return;
    const auto find = [&](const CXString& name) {
      AssetPtr file;
      return SUCCEEDED(folder->CreateChild(kFileAssetType, name, 0, file.out())) ? file : nullptr;
    };
    for (const auto& [name, records] : files_) {
      const AssetPtr file = find(name) ? nullptr : find(companionName(name, assetName_, newName));
      if (file) place_.pointAt(records, file);
    }
  }

 private:
  const CatalogPlace place_;
  FileRecords ofAsset_;
  CXString assetName_;
  std::vector<std::pair<CXString, FileRecords>> files_;
};

}  // namespace

bool CRecord::runOnSelection(CAppEnv* environment, CAsset* folder, const std::function<bool(CSelectionHelper&)>& run) {
  const std::vector<int32_t> selection = {recordID_};
  const auto target = folder ? folder->access() : nullptr;
  if (folder && !target) return false;
  CSelectionHelper helper(session_, environment, catalog_, recordSet_, categories_, &selection, target, false);
  // A run goes on when a record fails, and yet the call must tell.
  return run(helper) && helper.countFailedRecords() == 0;
}

bool CRecord::newResultAsset(IAssetAccess* access, bool mayDelete, CAsset** asset) {
  return access && newInitialized(asset, this, session_, access, mayDelete);
}

bool CRecord::getAssetReference(CAssetReference** reference) {
  const std::scoped_lock guard(lock_);
  *reference = nullptr;
  CAppEnv* environment = beginOperation();
  CInterfacePtr<IAsset> asset;
  return environment && SUCCEEDED(tag_->createAsset(environment->assetStoreMgr, asset.out())) &&
         newInitialized(reference, session_, session_, asset.get(), this);
}

bool CRecord::setAssetReference(CAssetReference* reference) {
  const std::scoped_lock guard(lock_);
  if (!reference) return fail(ClassesError::kBadArgument);
  if (!checkConsistency() || !checkPermission(permission::kModifyRecords) ||
      !checkPermission(permission::kModifyRecordAssetReference) ||
      !cataloging::setReference(tag_, reference->peekIAsset(), nullptr)) {
    return false;
  }
  refreshAssetIdentifier(tag_, reference->peekIAsset());
  return true;
}

bool CRecord::prepareToGo(CAppEnv* environment, bool withAsset) {
  SelectedRecord record{.session = session_,
                        .env = environment,
                        .id = {.recordID = recordID_},
                        .catalog = catalog_,
                        .categories = categories_,
                        .tag = tag_,
                        .values = queryInterface<IAssetInformation>(tag_.get())};
  DeletionRun run{.highResolution = tDeleteOption::kKeep, .lowResolution = tDeleteOption::kKeep};
  duGetRecordName(tag_, &record.assetName, true);
  if (!withAsset) {
    describeCopiesOfMissing(record, run);
    return true;
  }
  record.asset = openOwnAssetHere(record);
  return record.asset && checkMayDeleteAsset(record) && deleteVersion(record, kCurrentVersion, run);
}

bool CRecord::checkOut(CAsset* folder, CAsset** checkedOut) {
  const std::scoped_lock guard(lock_);
  *checkedOut = nullptr;
  CAppEnv* environment = beginOperation({permission::kModifyRecords, permission::kCheckoutAssets});
  if (!environment || !checkCatalogSupportsVersioning(catalog_)) return false;

  const bool ran = runOnSelection(environment, folder, &CSelectionHelper::CheckOutSelectedAssets);
  CInterfacePtr<IAssetAccess> access;
  return !takeOnlyCollectedError() && ran && fetchTag(TagUse::kAny) &&
         CSelectionHelper::getCheckoutAsset(environment, catalog_, tag_, nullptr, false, false, access.out()) &&
         newResultAsset(access, hasPermission(permission::kDeleteAssets), checkedOut);
}

bool CRecord::undoCheckOut() {
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = beginOperation({permission::kModifyRecords, permission::kCheckoutAssets});
  return environment && runOnSelection(environment, nullptr, &CSelectionHelper::UndoCheckOutSelectedAssets);
}

bool CRecord::rollback(uint32_t version) {
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = beginOperation({permission::kModifyRecords, permission::kCheckoutAssets});
  CInterfacePtr<IAsset> asset;
  CInterfacePtr<IAssetAccess> access;
  CXString user;
  if (!environment || FAILED(tag_->createAsset(environment->assetStoreMgr, asset.out())) ||
      FAILED(asset->GetAssetAccess(0, access.out())) || !session_->getLoginName(&user)) {
    return false;
  }
  const auto versions = access.as<IAssetAccessVersions4>();
  if (!versions) return fail(RecordsError::kDoesNotApply);
  {
    const ErrorSilencer quiet;
    CUtils::setVersionThumbnailFromAssetTag(access, 0, tag_);
  }
  if (FAILED(versions->RollBack(user, static_cast<int32_t>(version)))) return false;

  CCataloger cataloger(environment, catalog_, categories_);
  CXString modificationID;
  bool unchanged = false;
  return cataloger.StartUpdatingAssetTags(1, true, false) && cataloger.GetAssetModID(access, &modificationID) &&
         cataloger.UpdateAssetInCatalog(tag_, asset, modificationID, &unchanged);
}

bool CRecord::updateAssetReference() {
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = beginOperation({permission::kModifyRecords, permission::kModifyRecordAssetReference});
  return environment && runOnSelection(environment, nullptr, &CSelectionHelper::UpdateSelectedAssetReferences);
}

bool CRecord::showLocation() {
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = beginOperation();
  return environment && runOnSelection(environment, nullptr, &CSelectionHelper::RevealSelectedAssets);
}

bool CRecord::copyAssetTo(CAsset* folder, CAsset** copy) {
  const std::scoped_lock guard(lock_);
  *copy = nullptr;
  CAppEnv* environment = beginOperation();
  CInterfacePtr<IAssetAccess> access;
  const auto run = [&](CSelectionHelper& helper) { return helper.CopySelectedAssets(false, access.out()); };
  return environment && runOnSelection(environment, folder, run) && newResultAsset(access, true, copy);
}

bool CRecord::moveAssetTo(CAsset* folder, CAsset** moved) {
  const std::scoped_lock guard(lock_);
  *moved = nullptr;
  CAppEnv* environment = beginOperation({permission::kModifyRecords, permission::kModifyRecordAssetReference});
  CInterfacePtr<IAssetAccess> access;
  const auto run = [&](CSelectionHelper& helper) { return helper.MoveSelectedAssets(false, access.out()); };
  return environment && runOnSelection(environment, folder, run) &&
         newResultAsset(access, hasPermission(permission::kDeleteAssets), moved);
}

bool CRecord::pointAt(CAppEnv* environment, CAsset* asset) {
  const auto access = asset->access();
  CInterfacePtr<IAsset> reference;
  if (!access || !checkConsistency() || FAILED(tag_->createAsset(environment->assetStoreMgr, reference.out())) ||
      FAILED(reference->SetFromAssetAccess(access)) || !cataloging::setReference(tag_, reference, nullptr)) {
    return false;
  }
  refreshAssetIdentifier(tag_, reference);
  return saveTag(environment);
}

bool CRecord::updateRecordFieldsAfterRename(CAsset* asset) {
  CAppEnv* environment = getAppEnv();
  return environment && pointAt(environment, asset) &&
         CCataloger(environment, catalog_, categories_).UpdateAssetRef(tag_, asset->access(), false);
}

bool CRecord::renameAsset(const CXString& name, bool makeUnique) {
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = beginOperation({permission::kModifyRecords, permission::kModifyRecordAssetReference});
  CRefPtr<CAssetReference> reference;
  CRefPtr<CCatalog> catalog;
  CRefPtr<CAsset> asset;
  CXString formerName;
  if (!environment || !getAssetReference(reference.out()) || !collection_->getCatalog(catalog.out()) ||
      !reference->getAsset(true, catalog, asset.out()) || !asset->getOriginalName(&formerName)) {
    return false;
  }
  if (formerName == name) return true;
  std::vector<OtherRecords> others;
  for (const CatalogPlace& place : CatalogPlace{environment, catalog_, categories_}.withThoseBeside()) {
    const bool isOwn = others.empty();
    others.emplace_back(place, asset->access(), isOwn ? std::optional(cataloging::idOf(tag_)) : std::nullopt);
  }
  if (!asset->rename(name, makeUnique)) return false;
  if (updateRecordFieldsAfterRename(asset)) {
    for (const OtherRecords& each : others) each.follow(asset->access());
    return true;
  }
  // The record may have been saved with the new name already, so it follows the file back.
  if (asset->rename(formerName, false)) pointAt(environment, asset);
  return false;
}
