/*
 * Finds the record and asset behind a preview, opens the asset and turns pending errors into text
 * that can be shown. findPreviewSource comes first, because it fills the source that the opening
 * functions need. From there, openPreviewSource opens the asset at once and may ask the user,
 * while fetchingAsset returns a job that does the work when it is called and leaves its results in
 * a shared FetchedAsset. Most failures travel as the pending error, so the order in which errors
 * are silenced, kept and taken matters throughout.
 */
#include "apps/folionix/preview/preview_source.h"

#include "apps/folionix/preview/preview_texts.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/values/stream_access.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/versions.h"
#include "services/permissions/permission_helper.h"

namespace {

bool fetchRecord(const CCollectionData& data, SelectedRecord* source) {
  if (FAILED(data.GetSuperCollection()->getCatalogByID(source->id.catalogID, source->catalog.out(),
                                                       source->collection.out(), source->categories.out()))) {
    return false;
  }
  bool isOutOfReach = false;
  source->tag = data.GetAssetTag(source->id, &isOutOfReach);
  // A missing tag means a deleted record only when the record is not out of reach.
  if (!source->tag && !isOutOfReach) return fail(PreviewError::kRecordDeleted);
  // Asked once more, the catalog says why it cannot tell.
  if (!source->tag && FAILED(source->collection->getAssetTagByID(source->id.recordID, nullptr, source->tag.out()))) {
    return false;
  }
  source->values = source->tag.as<IAssetInformation>();
  duGetRecordName(source->tag, &source->name);
  return source->session->getDefaultAppEnvByICatalog(source->catalog, &source->env);
}

// A refused or failed check merely leaves the flag out, without an error. PreviewOpener asks again
// where it needs the reason.
uint32_t resolveFlags(const SelectedRecord& source) {
  const ErrorSilencer silence;
  const bool mayTransfer =
      CPermissionHelper::hasPermission(source.session, source.tag.get(), permission::kTransferAssets);
  return mayTransfer ? resolve_flag::kMayTransfer : 0;
}

/// As the automatic processors leave it, if any of them applies.
CInterfacePtr<IAssetAccess> processed(IAssetStoreMgr* stores, const CInterfacePtr<IAssetAccess>& asset) {
  const ErrorSilencer silence;
  CInterfacePtr<IAssetAccess> result;
  // A failed conversion and one without a result both leave the asset as it was.
  return SUCCEEDED(stores->ConvertAsset(asset, 0, result.out())) && result ? result : asset;
}

// The permission and the identity are checked on the asset as it was found. Processing comes last
// because it may put a different access in its place.
bool resolve(SelectedRecord* source, IAsset* asset, PreviewQuestions questions) {
  IAssetStoreMgr* const stores = source->env->assetStoreMgr;
  const uint32_t flags = questions == PreviewQuestions::kAllowed ? resolve_flag::kMayAskUser : 0;
  if (FAILED(asset->GetAssetAccess(flags, source->asset.out()))) return false;
  if (!checkTransferPermission(source->session, source->tag, source->asset)) return false;
  // A server would be asked many questions, and the window wait for the answers.
  if (!isServed(source->catalog) && !checkIsNoOther(*source, source->asset)) return false;
  source->asset = processed(stores, source->asset);
  return true;
}

}  // namespace

// The source is replaced as a whole, so nothing of an earlier record stays in it. After a failure
// it may be partly filled.
bool findPreviewSource(const CCollectionData& data, const tRecordRec& record, SelectedRecord* source,
                       CInterfacePtr<IAsset>* asset) {
  *source = {.session = data.GetSession(), .id = record};
  return fetchRecord(data, source) && SUCCEEDED(source->tag->createAsset(source->env->assetStoreMgr, asset->out()));
}

bool openPreviewSource(IAsset* asset, PreviewQuestions questions, SelectedRecord* source) {
  if (!resolve(source, asset, questions)) return false;
  int32_t version = kCurrentVersion;
  // When questions are not allowed, the current version is taken without asking. No choice from
  // the user counts as a cancel.
  if (questions == PreviewQuestions::kAllowed && !chooseVersion(*source, VersionPurpose::kGet, &version)) {
    return fail(Error::kUserCancel);
  }
  return selectVersion(source->asset, version);
}

PreviewOpener::PreviewOpener(const SelectedRecord& source, IAsset* asset)
    : stores_(source.env->assetStoreMgr), flags_(resolveFlags(source)) {
  const ErrorKeeper keep;
  duSetPreferredServer(stores_, source.catalog);
  // The asset is saved to a reference and loaded again, so the opener works with an object of its
  // own instead of the caller's. If saving fails, asset_ stays null.
  const auto reference = cataloging::saveAsset(asset);
  if (reference) asset_ = cataloging::loadAsset(source.env, *reference);
  // The size and date are known only for a served catalog whose record has both. Otherwise known_
  // stays empty and isOther takes every file for the right one.
  if (KnownFile file; isServed(source.catalog) && cataloging::hasValue(source.values, record_field_uid::kDataSize) &&
                      cataloging::hasValue(source.values, record_field_uid::kAssetModified) &&
                      SUCCEEDED(source.values->getLong(record_field_uid::kDataSize, &file.size)) &&
                      SUCCEEDED(source.values->getDate(record_field_uid::kAssetModified, &file.modified))) {
    known_ = file;
  }
  // The reason is taken as text now, so that admitted can report it whenever the asset is opened
  // later.
  if (!CPermissionHelper::checkPermission(source.session, source.tag.get(), permission::kTransferAssets)) {
    refusal_ = takePreviewErrorText({});
  }
}

// Tells whether a file differs from what the record says. The dates are compared first, and the
// data is opened only when they agree. Whatever can't be read counts as no difference.
bool PreviewOpener::isOther(IAssetAccess* file) const {
  const ErrorSilencer silence;
  uint32_t created = 0;
  uint32_t modified = 0;
  CInterfacePtr<IDataStream> data;
  if (!known_ || file->IsContainer() || FAILED(file->GetDates(&created, &modified))) return false;
  if (modified != known_->modified) return true;
  const auto size = SUCCEEDED(file->OpenDataStream(StreamMode::kRead, data.out())) ? streams::size(data) : std::nullopt;
  // The record's size is read as a long, so a larger file is compared at the greatest such value:
  // one of 3 GB counts as 2147483647.
  return size && std::cmp_not_equal(std::min<uint64_t>(*size, INT32_MAX), known_->size);
}

CInterfacePtr<IAssetAccess> PreviewOpener::admitted(const CInterfacePtr<IAssetAccess>& access) const {
  // Without the permission to transfer, only an access that has versions is refused; others pass.
  if (!refusal_.isEmpty() && access.as<IAssetAccessVersions>()) {
    fail(PreviewError::kFilterReason, refusal_);
    return nullptr;
  }
  return processed(stores_, access);
}

// With no file here, the asset is asked for its access directly. With one, the server is tried
// only if transfer is permitted and the plain file here differs from the record. If the record
// says 1000 bytes and the file here has 900, the server's file is used, provided that it matches
// the record itself.
CInterfacePtr<IAssetAccess> PreviewOpener::openOnServer() const {
  CInterfacePtr<IAssetAccess> access;
  const auto here = cataloging::accessOf(asset_);
  if (!here) return asset_ && SUCCEEDED(asset_->GetAssetAccess(flags_, access.out())) ? admitted(access) : nullptr;
  if (!(flags_ & resolve_flag::kMayTransfer) || !cataloging::isPlainFile(here) || !isOther(here)) return nullptr;
  const ErrorSilencer theOneHereWillDo;
  // Only S_OK will do; another success code doesn't count as a file on the server.
  const bool isThere = asset_.as<IAsset6>()->GetAccessOnServer(access.out()) == S_OK && access && !isOther(access);
  return isThere ? admitted(access) : nullptr;
}

CInterfacePtr<IAssetAccess> PreviewOpener::open(bool* isFromServer) const {
  const auto here = cataloging::accessOf(asset_);
  auto served = openOnServer();
  if (isFromServer) *isFromServer = served != nullptr;
  // The file here is the fallback when the server gave none. The result is null when there is
  // neither.
  return served || !here ? served : admitted(here);
}

FetchedAsset::~FetchedAsset() {
  // The temporary copy lives as long as this object, so the picture's holders must keep the object
  // while they need the copy.
  if (copy) discardAsset(copy);
}

std::function<void()> fetchingAsset(const SelectedRecord& source, IAsset* asset, const PreviewColorSettings& colors,
                                    std::shared_ptr<FetchedAsset> fetched) {
  // The opener is built now, so the record and the permissions are read before the job runs. The
  // job holds all it needs by value and shares only the result.
  return [opener = PreviewOpener(source, asset), stores = source.env->assetStoreMgr, filters = source.env->filterMgr,
          name = source.name, colors, fetched = std::move(fetched)] {
    const ErrorKeeper keep;
    auto access = opener.openOnServer();
    fetched->isFromServer = access != nullptr;
    if (!access) {
      uerIgnoreError();
      // The user may have to choose among versions.
      const auto here = opener.findHere();
      // Plain files and assets with versions are not opened by the job. The result then has no
      // asset and no reason.
      const bool isSlow = here && !cataloging::isPlainFile(here) && !here.as<IAssetAccessVersions>();
      if (isSlow) access = opener.open();
    }
    if (!access) return uerIgnoreError();
    if (fetched->isFromServer) {
      stores->CreateTemporaryCopy(access, IWinFileAssetAccess::kIID, fetched->copy.out());
      // Another record is shown by now.
      if (isPendingError(Error::kUserCancel)) return uerIgnoreError();
    }
    // The server may know a format that is unknown here.
    if (!(fetched->copy && fetched->picture.load(filters, fetched->copy, colors)) &&
        !fetched->picture.load(filters, access, colors)) {
      // Reached when neither the temporary copy nor the access itself gave a picture.
      fetched->reason = takePreviewErrorText(name);
    }
    // Set even when the picture could not be loaded, so an asset together with a reason means that
    // it was opened but can't be shown.
    fetched->asset = std::move(access);
  };
}

int32_t previewRotationOf(IAssetTag* record) {
  const ErrorSilencer silence;
  const auto values = queryInterface<IAssetInformation>(record);
  bool present = false;
  int32_t turns = 0;
  if (values && SUCCEEDED(values->hasValue(record_field_uid::kThumbnailRotation, &present)) && present) {
    values->getLong(record_field_uid::kThumbnailRotation, &turns);
  }
  // Brings any number of turns into 0 to 3, negative ones too: -1 becomes 3 and 5 becomes 1.
  return (turns % 4 + 4) % 4;
}

// Gives 0 when the date is missing or can't be read.
uint32_t assetModificationOf(IAssetTag* record) {
  const ErrorSilencer silence;
  uint32_t seconds = 0;
  if (const auto values = queryInterface<IAssetInformation>(record)) {
    values->getDate(record_field_uid::kAssetModified, &seconds);
  }
  return seconds;
}

CXString takePreviewErrorText(const CXString& name) {
  // Must be asked before the error is taken below, as it looks at the pending error. A cancel
  // gives an empty text, which tells the caller that there is nothing to report.
  const bool cancelled = isPendingError(Error::kUserCancel);
  CInterfacePtr<IOrvidErrorInfo> error;
  CXString reason;
  if (SUCCEEDED(takePendingErrorInfo(error.out()))) {
    error->setShown();
    error->getFullText(&reason);
  }
  if (cancelled) return {};
  if (reason.isEmpty()) reason = moduleString(PreviewError::kNoPicture);
  // Most reasons begin with the file.
  return name.isEmpty() || reason.contains(name) ? reason : name + u": " + reason;
}

// Null when there is no session or its preferences can't be had; no error is left behind.
CRefPtr<CApplicationPreferences> applicationPreferencesOf(CPictaraSession* session) {
  const ErrorSilencer silence;
  CRefPtr<CPreferences> all;
  CRefPtr<CApplicationPreferences> preferences;
  if (session && session->getPreferences(all.out())) all->getApplicationPreferences(preferences.out());
  return preferences;
}
