// Completes what identifies an asset, in records that do not have it yet.
#include "base/error/error.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/sub_asset_links.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/assets/outdated_reference.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/users/permission_names.h"
#include "operations/catalogs/environment.h"
#include "platform/gui/composed_text.h"
#include "services/permissions/permission_helper.h"

using namespace cataloging;
using namespace record_field_uid;

namespace {

// True only if the composed form differs from the stored one and was written, so a name that is
// already composed doesn't mark the record as changed.
bool composeName(IAssetInformation* record, const GUID& field) {
  const auto name = textOf(record, field);
  if (!name) return false;
  const CXString composed = gui::composedText(*name);
  return composed != *name && SUCCEEDED(record->setString(field, composed));
}

/// Of the record of something inside a file.
bool hasOutdatedReference(CAppEnv* env, IAssetTag* record, IAssetAccess* present) {
  CInterfacePtr<IAsset> asset;
  CInterfacePtr<IAssetRef> reference;
  int32_t levels = 0;
  // The last level refers to the innermost part, which is index 1 of 2 levels. With fewer than two
  // levels there is no such part, and nothing counts as outdated.
  if (FAILED(record->createAsset(env->assetStoreMgr, asset.out())) || FAILED(asset->GetLevelCount(&levels)) ||
      levels < 2 || FAILED(asset->GetRef(levels - 1, 0, reference.out()))) {
    return false;
  }
  const auto outdated = reference.as<IOutdatedReference>();
  return outdated && outdated->IsOutdated(present);
}

constexpr int32_t kReadAtOnce = 10'000'000;  ///< While a slow disk comes to some places.

}  // namespace

// Returns whether a value of the record has changed. False also covers a user who may not modify
// the record, which is then left untouched.
bool CCataloger::completeIdentity(IAssetTag* record, IAssetAccess* asset, const CXString& modificationID) {
  const ErrorSilencer quiet;
  const auto values = queryInterface<IAssetInformation>(record);
  if (!values || !CPermissionHelper::hasPermission(sessionOf(env_), record, permission::kModifyRecords)) return false;
  bool changed = false;
  for (const GUID& field : {kRecordName, kAssetName, kFolderName, kVolumeName, kServerName}) {
    changed |= composeName(values, field);
  }
  // A record without this value stays without it, since leadToFile takes the gap as a sign that
  // the file has yet to be read.
  if (const auto state = textOf(values, kAssetModificationID); state && state != modificationID) {
    changed |= SUCCEEDED(values->setString(kAssetModificationID, modificationID));
  }
  if (!isPlainFile(asset)) {
    return (hasOutdatedReference(env_, record, asset) && setReference(record, assetOf(env_, asset), nullptr)) ||
           changed;
  }
  // The depth is taken before followMedium can change the reference, because the references below
  // still begin with the former one when updateXRefFields gets to them.
  const auto depth = referenceDepth(record);
  const bool refersAnew = depth && followMedium(env_, record, asset, /*learnsContents=*/toLearn_ > 0);
  if (refersAnew) {
    int32_t size = 0;
    if (hasValue(values, kDataSize)) values->getLong(kDataSize, &size);
    // Large files use up more of what may still be learned: 4,000 bytes cost 1, and 25,000,000
    // bytes cost 1 + 2 = 3. Once toLearn_ is 0 or less, followMedium is told not to learn
    // contents.
    toLearn_ -= 1 + size / kReadAtOnce;
    changed = true;
    // The references to what lies in the file begin with its own.
    SubAssetLinks(env_, [this](int32_t id) { return fetchRecord(nullptr, id); }).updateXRefFields(record, *depth);
  }
  // The identifier counts from the root of the medium that the reference names.
  AssetBaseInfo info;
  // The folder in the record was composed above, so that of the file has to be composed as well,
  // or equal folders would seem to differ.
  if (refersAnew && GetAssetBaseInfo(asset, &info) &&
      textOf(values, kFolderName).value_or(CXString()) != CXString(gui::composedText(info.folder))) {
    changed |= renamePlace(record, asset);
  }
  if (wants(values, kUnixFileIdentifier) && (refersAnew || !hasValue(values, kUnixFileIdentifier)) &&
      GetAssetBaseInfo(asset, &info) && info.fileIdentifier) {
    changed |= SUCCEEDED(values->setLong(kUnixFileIdentifier, static_cast<int32_t>(*info.fileIdentifier)));
  }
  return changed;
}

bool CCataloger::renamePlace(IAssetTag* record, IAssetAccess* file) {
  const auto tag = newTag();
  // What people have entered or emptied is noted before the file is read into the tag, so that
  // keep can tell it from what the file says.
  const auto entered = notes_->entriesOf(record);
  const auto emptied = notes_->emptiedFields(record);
  if (FAILED(tag->initialize(queryInterface<IAssetInformation>(record), CatalogingStep::kUpdating))) return false;
  for (const GUID& field : {kCategories, kRelatedSubAssets, kRelatedMasterAssets}) tag->leaveOut(field);
  return SUCCEEDED(env_->assetStoreMgr->GetAssetInformation(file, tag)) && notes_->keep(record, *tag, entered, emptied);
}
