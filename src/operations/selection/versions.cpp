/*
 * Checks assets out into working copies, checks these in as new versions and undoes check-outs,
 * with the record's check-out fields following each step. What links the steps is the reference to
 * the working copy: check-out stores it as bytes in kCheckOutAsset, and check-in and undo load it
 * from there. Only a record's own file sets or clears the fields, while a related file relies on
 * those of its record. Related files therefore have to go first: checking out the own file sets
 * fields that make isNotCheckedOut refuse the others, and checking it in clears the reference by
 * which they are found.
 */
#include "operations/selection/versions.h"

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/time/time_value.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/file_asset_access.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"

using record_field_uid::kCheckOutAsset;
using record_field_uid::kCheckOutDate;
using record_field_uid::kCheckOutUser;
using record_field_uid::kVersionHistory;
using selection::hasValue;
using selection::takesValue;

namespace {

// Gives the bytes that getCheckoutAsset later loads to find the working copy again, or nothing
// when the asset can't be made.
std::optional<std::vector<uint8_t>> referenceTo(const SelectedRecord& record, IAssetAccess* access) {
  CInterfacePtr<IAsset> asset;
  if (FAILED(record.env->assetStoreMgr->NewAsset(asset.out()))) return std::nullopt;
  const auto local = asset.as<IAsset3>();
  if (FAILED(local ? local->SetFromAssetAccess2(access, false) : asset->SetFromAssetAccess(access))) {
    return std::nullopt;
  }
  // What lies there on another computer must never be checked in.
  cataloging::nameDiskIn(record.catalog, asset);
  return cataloging::saveAsset(asset);
}

// Fields that the record doesn't take are skipped without failing. A failure halfway leaves the
// earlier fields set in `record.values`, so the caller has to clear them, as
// checkOutAssetToContainer does.
bool markRecordCheckedOut(const SelectedRecord& record, IAssetAccess* workingCopy) {
  const auto reference = referenceTo(record, workingCopy);
  CXString user;
  return reference && SUCCEEDED(record.catalog->getUserName(&user)) &&
         (!takesValue(record, kCheckOutUser) || SUCCEEDED(record.values->setString(kCheckOutUser, user))) &&
         (!takesValue(record, kCheckOutDate) || SUCCEEDED(record.values->setDate(kCheckOutDate, oiuCurrentTime()))) &&
         (!takesValue(record, kCheckOutAsset) ||
          SUCCEEDED(
              record.values->setBinary(kCheckOutAsset, reference->data(), static_cast<uint32_t>(reference->size())))) &&
         selection::save(record, tWriteMetaMode::kStoreOnly);
}

// Changes only the values in memory; the caller has to save the record afterwards.
bool clearCheckOutFields(const SelectedRecord& record) {
  for (const GUID& field : {kCheckOutUser, kCheckOutDate, kCheckOutAsset}) {
    if (hasValue(record, field) && FAILED(record.values->deleteValue(field))) return false;
  }
  return true;
}

// The version store gets the session's login name where it can take one, while the record's field
// holds the catalog's user name. Without that interface or a login name, the plain CheckOut is
// used.
bool checkOutFile(CPictaraSession* session, IAssetAccess* asset, IAssetAccess* workingCopy) {
  CXString user;
  if (const auto named = queryInterface<IAssetAccessVersions5>(asset); named && session->getLoginName(&user)) {
    return SUCCEEDED(named->CheckOutForUser(user, workingCopy));
  }
  const auto versions = queryInterface<IAssetAccessVersions>(asset);
  if (!versions) return fail(SelectionError::kNoVersions);
  return SUCCEEDED(versions->CheckOut(workingCopy));
}

// Stops at the first plate that can't be checked out and discards its copy. The caller then gives
// up the check-out of the main file.
bool checkOutPlates(const SelectedRecord& record, IAssetAccess* container) {
  for (const AssetPtr& plate : colorPlatesOf(record.env, record.asset)) {
    const AssetPtr copy = createContainedAsset(container, plate, record.catalog);
    if (copy && checkOutFile(record.session, plate, copy)) continue;
    discardAsset(copy);
    return false;
  }
  return true;
}

bool checkInFile(IAssetAccess* asset, IAssetAccess* workingCopy, uint32_t time, const CheckInNote& note) {
  const auto versions = queryInterface<IAssetAccessVersions>(asset);
  if (!versions) return fail(SelectionError::kNoVersions);
  // What a program goes on writing into the working copy would be lost with it.
  const CopiedFile copy = formerCopy(workingCopy, nullptr);
  // Asked once before the check-in and once after it, because a program may write while CheckIn is
  // reading. If the second answer is no, the working copy is left in place. A copy that stays
  // checked out isn't discarded, so it needs no such test.
  const auto mayGo = [&] { return note.keepCheckedOut || areSettled({&copy, 1}); };
  if (!mayGo() || FAILED(versions->CheckIn(workingCopy, time, note.user, note.comment)) || !mayGo()) return false;
  if (!note.keepCheckedOut) discardAsset(workingCopy);
  return true;
}

// Pairs the plates by running the same conversion on the asset and on its working copy. The
// working copy must therefore still exist, which is why this comes before the check-in of the main
// file.
bool checkInPlates(const SelectedRecord& record, IAssetAccess* workingCopy, uint32_t time, const CheckInNote& note) {
  for (const char16_t* conversion : conversion_name::kGetPlates) {
    const AssetPtr plate = convertAssetWithModule(record.env, CLSID_DCSConverter, record.asset, conversion);
    // A plate that the asset itself doesn't have is skipped, but one that is missing only from the
    // working copy ends the check-in.
    if (!plate) continue;
    const AssetPtr copy = convertAssetWithModule(record.env, CLSID_DCSConverter, workingCopy, conversion);
    if (!copy) return fail(Error::kFileNotFound, record.assetName);
    if (!checkInFile(plate, copy, time, note)) return false;
  }
  return true;
}

// Has to run before the check-in: until then the current version is the one that the record's
// thumbnail belongs to. A failure is silent and doesn't hold up the check-in.
void keepThumbnailWithVersion(const SelectedRecord& record) {
  const ErrorSilencer quiet;
  const auto versions = record.asset.as<IAssetAccessVersions3>();
  const auto bytes = versions ? readBinaryValue(record.values, record_field_uid::kThumbnail) : std::nullopt;
  if (bytes && !bytes->empty())
    versions->SetThumbnail(kCurrentVersion, bytes->data(), static_cast<uint32_t>(bytes->size()));
}

// Runs between the check-in and the clearing of the fields: the last version must already be the
// new one, and kCheckOutDate must still be there for the duration. It also relies on checkInFile
// having found the versions interface, and leaves saving to the caller.
bool appendVersionHistoryLine(const SelectedRecord& record, uint32_t time, const CheckInNote& note) {
  if (!takesValue(record, kVersionHistory)) return true;
  const auto versions = record.asset.as<IAssetAccessVersions>();
  int32_t count = 0;
  int32_t newest = 0;
  CXString history;
  if (FAILED(versions->CountVersions(&count)) || FAILED(versions->GetVersionAt(count - 1, &newest)) ||
      (hasValue(record, kVersionHistory) && FAILED(record.values->getString(kVersionHistory, &history)))) {
    return false;
  }
  std::optional<uint32_t> duration;
  // A check-out date later than `time`, as from a clock that was set back, gives no duration; the
  // unsigned difference would wrap to a huge number.
  if (uint32_t since = 0;
      hasValue(record, kCheckOutDate) && SUCCEEDED(record.values->getDate(kCheckOutDate, &since)) && since <= time) {
    duration = time - since;
  }
  // The new line goes in front, so the history reads from the newest version to the oldest.
  return SUCCEEDED(
      record.values->setString(kVersionHistory, versionHistoryLine(newest, time, note, duration) + history));
}

// Takes the first child whose name equals that of `model`. Only a search without a match is
// reported here.
AssetPtr childNamedLike(IAssetAccess* folder, IAssetAccess* model) {
  CXString wanted;
  CInterfacePtr<IAssetParser> parser;
  if (FAILED(model->GetName(&wanted)) || FAILED(folder->GetAssetParser(parser.out()))) return nullptr;
  AssetPtr child;
  for (GUID type; parser->Next(child.out(), &type) == S_OK;) {
    if (CXString name; SUCCEEDED(child->GetName(&name)) && name == wanted) return child;
  }
  reportError(Error::kFileNotFound, wanted);
  return nullptr;
}

}  // namespace

// The current version needs no selecting, and an asset without versions counts as a success too.
bool selectVersion(IAssetAccess* asset, int32_t version) {
  const auto versions = version == kCurrentVersion ? nullptr : queryInterface<IAssetAccessVersions>(asset);
  return !versions || SUCCEEDED(versions->SelectVersion(version));
}

// `force` matters only when no cataloger is passed. One is then started for this single record and
// handed to a second call, which can't recurse again. A caller's cataloger is used as it is, so
// the caller has to have started it.
bool rereadRecord(const SelectedRecord& record, bool force, CCataloger* cataloger) {
  if (!cataloger) {
    CCataloger own(record.env, record.catalog, record.categories);
    return own.StartUpdatingAssetTags(1, force, false) && rereadRecord(record, force, &own);
  }
  CInterfacePtr<IAsset> asset;
  AssetPtr access;
  CXString modificationID;
  bool unchanged = false;
  return SUCCEEDED(record.tag->createAsset(record.env->assetStoreMgr, asset.out())) &&
         SUCCEEDED(asset->GetAssetAccess(0, access.out())) && cataloger->GetAssetModID(access, &modificationID) &&
         cataloger->UpdateAssetInCatalog(record.tag, asset, modificationID, &unchanged);
}

// Only the field for the working copy is indispensable, as check-in and undo find the copy through
// it. Those for user and date are skipped where the record doesn't take them.
bool checkCatalogSupportsVersioning(ICatalog* catalog) {
  return selection::hasField(catalog, kCheckOutAsset) ||
         reportError(SelectionError::kFieldMissing, moduleString(SelectionText::kWorkingCopyField));
}

bool checkMayUseVersions(const SelectedRecord& record) {
  return selection::require(record, permission::kCheckoutAssets) &&
         selection::require(record, permission::kModifyRecords) && checkCatalogSupportsVersioning(record.catalog);
}

bool checkCheckedOutByCurrentUser(const SelectedRecord& record, SelectionError otherUser) {
  if (!hasValue(record, kCheckOutAsset)) return fail(SelectionError::kNotCheckedOut);
  // Without a recorded holder there is nobody to compare with, so any user may go on.
  if (!hasValue(record, kCheckOutUser)) return true;
  CXString holder;
  CXString user;
  bool mayOverrule = false;
  if (FAILED(record.values->getString(kCheckOutUser, &holder)) || FAILED(record.catalog->getUserName(&user)) ||
      FAILED(record.catalog->getHasFullAccess(&mayOverrule))) {
    return false;
  }
  // Full access to the catalog overrules the holder, and upper and lower case make no difference
  // in the names.
  return mayOverrule || holder.equals(user, kCompareIgnoreCase) || reportError(otherUser, holder);
}

// Any one of the three fields makes the record count as checked out. They are tried in the order
// of what they can tell: by whom, since when, or just that it is.
bool CSelectionHelper::isNotCheckedOut(ICatalog*, IAssetTag* record, bool report) {
  const auto values = queryInterface<IAssetInformation>(record);
  // When reporting, the current mode is set again, which changes nothing. The object has to live
  // until the function returns, as the errors come further down.
  const ErrorSilencer mode(report ? uerGetMode() : uerMode::kSilent);
  if (CXString user; cataloging::hasValue(values, kCheckOutUser)) {
    values->getString(kCheckOutUser, &user);
    return fail(SelectionError::kCheckedOutBy, user);
  }
  if (uint32_t since = 0; cataloging::hasValue(values, kCheckOutDate)) {
    values->getDate(kCheckOutDate, &since);
    return fail(SelectionError::kCheckedOutSince, CXString::fromTime(since));
  }
  return !cataloging::hasValue(values, kCheckOutAsset) || reportError(SelectionError::kCheckedOut);
}

bool CSelectionHelper::getCheckoutAsset(CAppEnv* env, ICatalog*, IAssetTag* record, IAssetAccess* asset,
                                        bool mayAskUser, bool related, IAssetAccess** workingCopy) {
  const auto values = queryInterface<IAssetInformation>(record);
  if (!cataloging::hasValue(values, kCheckOutAsset)) return fail(SelectionError::kNotCheckedOut);
  const auto bytes = readBinaryValue(values, kCheckOutAsset);
  const auto stream = bytes ? newMemoryStream(*bytes) : nullptr;
  CInterfacePtr<IAsset> reference;
  AssetPtr copy;
  if (!stream || FAILED(env->assetStoreMgr->NewAsset(reference.out())) || FAILED(reference->LoadFromStream(stream)) ||
      FAILED(reference->GetAssetAccess(mayAskUser ? resolve_flag::kMayAskUser : 0, copy.out()))) {
    return false;
  }
  // The record refers only to the working copy of its own file. That of a related file is looked
  // up beside it, under the related file's name.
  if (AssetPtr folder; related)
    copy = copy->GetContainer(folder.out()) == S_OK ? childNamedLike(folder, asset) : nullptr;
  return SUCCEEDED(copy.handOut(workingCopy));
}

AssetPtr checkOutAssetToContainer(const SelectedRecord& record, IAssetAccess* container, bool withPlates) {
  if (!CSelectionHelper::isNotCheckedOut(record.catalog, record.tag, true)) return nullptr;
  const AssetPtr copy = createContainedAsset(container, record.asset, record.catalog);
  if (!copy) return nullptr;
  // The record is marked and saved first, so that the version store isn't touched when the record
  // can't be written. `held` tells below whether the store has a check-out to take back.
  const bool held =
      (record.related || markRecordCheckedOut(record, copy)) && checkOutFile(record.session, record.asset, copy);
  if (held && (!withPlates || checkOutPlates(record, container))) return copy;

  // Takes back what was done, without reports of its own. `held` is true here only if the plates
  // failed. The fields are cleared even after a half-finished marking; as the record wasn't
  // checked out at the start, they can only come from this call.
  const ErrorSilencer quiet;
  if (const auto versions = record.asset.as<IAssetAccessVersions>(); held && versions) versions->UndoCheckOut();
  if (!record.related && clearCheckOutFields(record)) selection::save(record, tWriteMetaMode::kStoreOnly);
  discardAsset(copy);
  return nullptr;
}

bool checkinAsset(const SelectedRecord& record, IAssetAccess* workingCopy, const CheckInNote& note, bool withPlates) {
  // Taken once, so that the plates, the file and the history line all bear the same time.
  const uint32_t time = oiuCurrentTime();
  if (!record.related) {
    if (takesValue(record, kVersionHistory) && !duInitVersionHistoryIfEmpty(record.asset, record.values)) return false;
    keepThumbnailWithVersion(record);
  }
  if (withPlates && !checkInPlates(record, workingCopy, time, note)) return false;
  if (!checkInFile(record.asset, workingCopy, time, note)) return false;
  // The history line needs the check-out date, so it is written before the fields are cleared, and
  // one save stores both changes. With keepCheckedOut the fields stay, and the record can be
  // checked in again later.
  return record.related ||
         (appendVersionHistoryLine(record, time, note) && (note.keepCheckedOut || clearCheckOutFields(record)) &&
          selection::save(record, tWriteMetaMode::kStoreOnly));
}

bool UndoCheckOutAsset(const SelectedRecord& record) {
  if (!checkMayUseVersions(record) || !checkCheckedOutByCurrentUser(record, SelectionError::kUndoByOtherUser)) {
    return false;
  }
  AssetPtr copy;
  {
    // The working copy may have been deleted by hand, which must not prevent the undo. It is
    // looked up now because the reference to it is cleared at the end.
    const ErrorSilencer mayBeGone;
    CSelectionHelper::getCheckoutAsset(record.env, record.catalog, record.tag, record.asset, true, record.related,
                                       copy.out());
  }
  if (const auto named = record.asset.as<IAssetAccessVersions5>()) {
    CXString user;
    if (!record.session->getLoginName(&user) || FAILED(named->UndoCheckOutForUser(user))) return false;
  } else if (const auto versions = record.asset.as<IAssetAccessVersions>()) {
    if (FAILED(versions->UndoCheckOut())) return false;
  } else {
    return fail(SelectionError::kNoVersions);
  }
  // Comes only after the version store has taken the undo, so a refused one costs nobody the
  // working copy.
  discardAsset(copy);
  return record.related || (clearCheckOutFields(record) && selection::save(record, tWriteMetaMode::kStoreOnly));
}

CXString versionHistoryLine(int32_t version, uint32_t time, const CheckInNote& note,
                            std::optional<uint32_t> checkedOutFor) {
  CXString line = CXString::formatted("%d\t%s\t%s\t%s", version, CXString::fromTime(time), note.user, note.comment);
  if (const auto seconds = checkedOutFor) {
    // Hours are not wrapped into days: 3725 seconds give 1:02:05, and 90000 give 25:00:00. Without
    // a duration the line ends after the comment, with no empty column.
    line += CXString::formatted("\t%d:%2.2d:%2.2d", *seconds / 3600, *seconds / 60 % 60, *seconds % 60);
  }
  return line + u'\r';
}
