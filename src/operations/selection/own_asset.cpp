/*
 * Finds the asset that belongs to a record, and refuses another file that lies at its path.
 * `openOwnAsset` takes a candidate from `openWhatIsThere`, which looks on this computer and, for a
 * served catalog, on the server, and then checks it unless the record is being updated.
 * `openOwnAssetHere` goes that way only when something is here. The functions share the pending
 * error: attempts that may fail hold theirs back, so that the caller is told the reason that
 * counts.
 */
#include "operations/selection/own_asset.h"

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "interfaces/assets/asset.h"
#include "interfaces/database/database.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/record_values.h"

namespace {

using Likeness = cataloging::KnownState::Likeness;

// Only equal size and time will do. If the state cannot be determined the answer is false, and no
// error is left behind.
bool isAsTheRecordKnows(const SelectedRecord& record, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CXString state;
  return CCataloger(record.env, record.catalog, record.categories).GetAssetModID(asset, &state) &&
         cataloging::KnownState(record.env, record.catalog, record.values).likenessOf(asset, state) ==
             Likeness::kSizeAndTime;
}

CXString nameOf(const SelectedRecord& record) {
  CXString name = record.assetName;
  if (name.isEmpty()) duGetRecordName(record.tag, &name, true);
  return name;
}

/// S_FALSE when the server answers that it has none.
HRESULT fetchFromServer(const SelectedRecord& record, IAssetAccess** access) {
  CInterfacePtr<IAsset> asset;
  if (FAILED(record.tag->createAsset(record.env->assetStoreMgr, asset.out()))) return E_FAIL;
  const HRESULT result = asset.as<IAsset6>()->GetAccessOnServer(access);
  // S_FALSE counts as an answer only while the catalog can be reached. Otherwise a lost connection
  // would look like an asset that the server does not have.
  return result == S_FALSE && !isReachable(record.catalog) ? E_FAIL : result;
}

}  // namespace

bool isServed(ICatalog* catalog) {
  bool served = false;
  return SUCCEEDED(catalog->getIsRemote(&served)) && served;
}

bool isOtherInItsPlace(const SelectedRecord& record, IAssetAccess* asset) {
  // Anything but a plain file with a local path is never called another one.
  const auto status = cataloging::isPlainFile(asset) ? cataloging::fileStatusOf(asset) : std::nullopt;
  const auto path = status ? localFilePath(asset) : std::nullopt;
  // Spares the closer comparison when size and time are current and the file's number is no other.
  // A current file with another number is still compared, since a different file may agree in
  // both.
  if (!path || (cataloging::KnownState(record.env, record.catalog, record.values).isCurrent(*status) &&
                !cataloging::hasOtherNumber(record.env, record.tag, nativePath(*path)))) {
    return false;
  }
  return CCataloger(record.env, record.catalog, record.categories).isOtherFile(record.tag, asset);
}

bool checkIsNoOther(const SelectedRecord& record, IAssetAccess* asset) {
  return !isOtherInItsPlace(record, asset) || fail(SelectionError::kPlaceIsTaken, nameOf(record));
}

bool hasFailedWithoutCatalog(ICatalog* catalog) {
  if (isReachable(catalog)) return false;
  // The query is made only for the error that it raises, and `accessible` is not looked at.
  const SavedError reason = SavedError::of([&] {
    CInterfacePtr<IDatabase> database;
    bool accessible = false;
    if (catalog && SUCCEEDED(catalog->getDatabase(database.out()))) database->queryWritable(&accessible);
  });
  // The catalog's own reason replaces the pending error. Without one, an error already pending
  // stays as it is.
  if (reason) {
    uerIgnoreError();
    reason.restore();
  } else if (pendingErrorCode() == 0) {
    // The collection has gone on with another connection, and knows nothing of this one.
    reportError(Error::kCatalogNotOpen);
  }
  return true;
}

namespace {

AssetPtr openWhatIsThere(const SelectedRecord& record, uint32_t flags, bool mayAsk) {
  const uint32_t asking = mayAsk ? resolve_flag::kMayAskUser : 0;
  const auto mayTransfer = [&] {
    const ErrorSilencer quiet;
    return selection::may(record, permission::kTransferAssets);
  };
  if (!duSetPreferredServer(record.env->assetStoreMgr, record.catalog)) return nullptr;
  if (!isServed(record.catalog)) {
    // A missing right only leaves the transfer out. It is no error here, as the asset may be found
    // without it.
    const bool transfers = (flags & run_flag::kTransfer) && mayTransfer();
    return cataloging::accessOf(record.env, record.tag, asking | (transfers ? resolve_flag::kMayTransfer : 0));
  }
  if (!mayTransfer()) {
    AssetPtr found = cataloging::accessOf(record.env, record.tag, asking);
    // Without the right to transfer, the server's asset is out of reach, so the denial is reported
    // in place of a missing file.
    if (!found && isPendingError(Error::kFileNotFound)) {
      uerIgnoreError();
      selection::require(record, permission::kTransferAssets);
    }
    return found;
  }

  AssetPtr here;
  // The error is dropped, because the server may still have the asset, and the user is not asked
  // yet.
  SavedError::of([&] { here = cataloging::accessOf(record.env, record.tag); });
  // A private file may lie at the path that the server's has there.
  const bool isOther =
      here && cataloging::isPlainFile(here) && !here->IsContainer() && !isAsTheRecordKnows(record, here);
  if (here && !isOther) return here;

  AssetPtr there;
  HRESULT answer = E_FAIL;
  const SavedError reason = SavedError::of([&] { answer = fetchFromServer(record, there.out()); });
  const bool isCutOff = FAILED(answer) && !isReachable(record.catalog);
  // The doubtful file is used after all, unless the server was cut off or has the asset just as
  // the record knows it. An edited photo here, with S_FALSE from the server, is returned and left
  // to the check in `openOwnAsset`.
  if (here && !isCutOff && !(there && isAsTheRecordKnows(record, there))) return here;
  if (there) {
    if (flags & run_flag::kTransfer) return there;
    fail(SelectionError::kOnServer, nameOf(record));
    return nullptr;
  }
  if (FAILED(answer)) {
    reason ? reason.report() : void(fail(SelectionError::kServerSilent, nameOf(record)));
    return nullptr;
  }
  // The server has none, so the medium is the last resort, and only now may the user be asked for
  // it.
  if (AssetPtr inserted = cataloging::accessOf(record.env, record.tag, asking)) return inserted;
  // These two errors already tell the caller what happened. Any other is replaced by the missing
  // file.
  if (isPendingError(Error::kUserCancel) || isPendingError(Error::kFileNotFound)) return nullptr;
  uerIgnoreError();
  fail(Error::kFileNotFound, nameOf(record));
  return nullptr;
}

}  // namespace

AssetPtr openOwnAsset(const SelectedRecord& record, uint32_t flags, bool mayAsk) {
  AssetPtr found = openWhatIsThere(record, flags, mayAsk);
  // An update leads the record to its own file.
  return !found || (flags & run_flag::kForUpdating) || checkIsNoOther(record, found) ? found : nullptr;
}

AssetPtr openOwnAssetHere(const SelectedRecord& record) {
  // Looks here first, so that a missing file of a served catalog costs no request to the server.
  AssetPtr here = cataloging::accessOf(record.env, record.tag);
  if (here && isServed(record.catalog)) return openOwnAsset(record, 0, /*mayAsk=*/false);
  return !here || checkIsNoOther(record, here) ? here : nullptr;
}
