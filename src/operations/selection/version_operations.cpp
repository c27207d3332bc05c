// Check-out, check-in and history of the selected records.
#include <algorithm>

#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/options/option_ids.h"
#include "model/session/pictara_session.h"
#include "operations/dialogs/asset_version_dialog.h"
#include "operations/dialogs/version_comment_dialog.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/versions.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

// Check-out, check-in and undo run over a record's related files too, each passed on its own with
// `record.related` set. The history runs with kNeedAsset alone.
constexpr uint32_t kWithRelatedFiles = run_flag::kNeedAsset | run_flag::kRelatedFiles;

/// Supplies the note for each record: the caller's, or the user's, which may hold for all further records.
class NoteSource {
 public:
  // A user or a comment from the caller settles the note for the whole run, and nobody is asked.
  // With only a comment given, the user stays empty here and noteFor fills in the text for an
  // unknown user.
  NoteSource(const CXString* user, const CXString* comment, bool keepCheckedOut)
      : note_{user ? *user : CXString(), comment ? *comment : CXString(), keepCheckedOut}, settled_(user || comment) {}

  /// A record's related files share its note, so the user is asked before any of its files is checked in.
  std::optional<CheckInNote> noteFor(const SelectedRecord& record) {
    // An empty `askedFor_` differs from any id, so the first record gets here. Further files of
    // the same record skip the block and share the answer, a refusal included; the next record is
    // asked for anew unless the note has been settled.
    if (!settled_ && askedFor_ != record.id) {
      askedFor_ = record.id;
      // Only the comment starts afresh. The rest of the note, such as keepCheckedOut, goes into
      // the next question as the last one left it.
      note_.comment.clear();
      // Without a user interface the note is agreed to with an empty comment, and the user is
      // looked up again for each record, as records may come from different catalogs.
      agreed_ = SUCCEEDED(record.catalog->getUserName(&note_.user)) &&
                (!updGetProductHasUI() || CVersionCommentDlg::ask(record.name, &note_, &settled_));
    }
    if (note_.user.isEmpty()) note_.user = moduleString(SelectionText::kUnknownUser);
    return agreed_ ? std::optional(note_) : std::nullopt;
  }

 private:
  CheckInNote note_;
  bool settled_;
  bool agreed_ = true;
  std::optional<tRecordRec> askedFor_;
};

// The note comes last of the preparations, so that nobody types a comment for a record that may
// not be checked in or whose working copy can't be found. Related files leave the record as it is,
// so only the record's own file leads to a reread.
bool CheckInAsset(const SelectedRecord& record, NoteSource& notes, CCataloger* cataloger) {
  AssetPtr copy;
  if (!checkMayUseVersions(record) || !checkCheckedOutByCurrentUser(record, SelectionError::kCheckInByOtherUser) ||
      !CSelectionHelper::getCheckoutAsset(record.env, record.catalog, record.tag, record.asset, true, record.related,
                                          copy.out())) {
    return false;
  }
  const auto note = notes.noteFor(record);
  return note && checkinAsset(record, copy, *note, false) && (record.related || rereadRecord(record, false, cataloger));
}

// All three permissions are needed because the effects reach the record: deleting some versions
// makes it be reread, and deleting the last ones deletes it as well.
bool mayDeleteVersions(const SelectedRecord& record) {
  return selection::may(record, permission::kDeleteRecords) && selection::may(record, permission::kModifyRecords) &&
         selection::may(record, permission::kTransferAssets);
}

}  // namespace

// True with `*version` untouched means that there was nothing to ask, so the caller has to set a
// default first. False means that the versions couldn't be counted or that the dialog was not
// confirmed.
bool chooseVersion(const SelectedRecord& record, VersionPurpose purpose, int32_t* version) {
  const auto versions = record.asset.as<IAssetAccessVersions>();
  const bool deleting = purpose == VersionPurpose::kDelete;
  if (!versions || !updGetProductHasUI() ||
      !selection::optionIsZero(record.env, deleting ? option_id::kAskVersionToDelete : option_id::kAskVersionToGet)) {
    return true;
  }
  int32_t count = 0;
  if (FAILED(versions->CountVersions(&count))) return false;
  if (count < 2) return true;
  CAssetVersionDlg::Outcome outcome;
  if (!CAssetVersionDlg::ask(record, {purpose, deleting && mayDeleteVersions(record)}, &outcome)) return false;
  *version = outcome.selectedVersion;
  return true;
}

bool CSelectionHelper::CheckOutSelectedAssets() {
  const auto CheckOutAsset = [this](const SelectedRecord& record) -> bool {
    if (!checkMayUseVersions(record)) return false;
    if (!record.asset.as<IAssetAccessVersions>()) return fail(SelectionError::kNoVersions);
    // The record is checked before the folder is asked for, and the folder has to be assured
    // before `destination_` is used.
    return isNotCheckedOut(record.catalog, record.tag, true) &&
           assureDestinationContainer(record.env, SelectionText::kChooseCheckOutFolder, FolderUse::kWorkingCopies) &&
           checkOutAssetToContainer(record, destination_, false);
  };
  return DoOnSelectionHelper({SelectionText::kCheckingOut, kWithRelatedFiles, CheckOutAsset});
}

bool CSelectionHelper::CheckInSelectedAssets(CAppEnv* env, const CXString* user, const CXString* comment,
                                             bool keepCheckedOut) {
  NoteSource notes(user, comment, keepCheckedOut);
  // The record is taken by value, so that another environment can be put in without touching the
  // caller's record. With a null `env` it keeps its own.
  const auto checkIn = [&](SelectedRecord record) {
    if (env) record.env = env;
    return CheckInAsset(record, notes, nullptr);
  };
  return DoOnSelectionHelper({SelectionText::kCheckingIn, kWithRelatedFiles, checkIn});
}

bool CSelectionHelper::CheckInSelectedAssets(const CListOf<tCatalogerListEntry>& catalogers, const CXString* user,
                                             const CXString* comment, bool keepCheckedOut) {
  NoteSource notes(user, comment, keepCheckedOut);
  const auto checkIn = [&](SelectedRecord record) {
    const auto entry =
        std::ranges::find(catalogers, record.catalog.get(), [](const auto& each) { return each.catalog.get(); });
    // A record of a catalog that isn't in the list is passed over and counts as done, so the run
    // goes on.
    if (entry == catalogers.end()) return true;
    record.env = entry->env;
    return CheckInAsset(record, notes, entry->cataloger);
  };
  return DoOnSelectionHelper({SelectionText::kCheckingIn, kWithRelatedFiles, checkIn});
}

bool CSelectionHelper::UndoCheckOutSelectedAssets() {
  // One question covers the whole selection, and Cancel leaves every record alone. Without a user
  // interface the run starts at once.
  if (updGetProductHasUI() && dlgShowDialog2(kDlgIconQuestion, moduleString(SelectionText::kReallyUndoCheckOut), kDlgOK,
                                             kDlgCancel, {}, {}, kDlgCancel) != kDlgOK) {
    return false;
  }
  return DoOnSelectionHelper({SelectionText::kUndoingCheckOut, kWithRelatedFiles, UndoCheckOutAsset});
}

bool CSelectionHelper::ShowHistoryOfAsset(const SelectedRecord& record) {
  if (!record.asset.as<IAssetAccessVersions>()) return fail(SelectionError::kNoVersions);
  CAssetVersionDlg::Offer offer{.purpose = VersionPurpose::kHistory,
                                .mayDelete = mayDeleteVersions(record),
                                .mayRollBack = selection::may(record, permission::kCheckoutAssets) &&
                                               selection::may(record, permission::kModifyRecords)};
  record.session->getLoginName(&offer.rollbackText);
  CAssetVersionDlg::Outcome outcome;
  // The dialog's answer is not looked at, because versions may have been deleted or rolled back
  // before it was closed. What happened is read from the outcome.
  CAssetVersionDlg::ask(record, offer, &outcome);
  if (outcome.didDeleteAllVersions) return deleteRecordOfDeletedAsset(record);
  return !outcome.didModifySomeVersion || rereadRecord(record, true);
}

bool CSelectionHelper::ShowHistoryOfSelectedAssets() {
  const auto show = [this](const SelectedRecord& record) { return ShowHistoryOfAsset(record); };
  return DoOnSelectionHelper({SelectionText::kShowingHistory, run_flag::kNeedAsset, show});
}
