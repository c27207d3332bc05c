/*
 * Runs two dialogs, one for choosing a version of an asset and one for the comment of a new
 * version. For the first, `readVersions` copies the details of the versions into rows before the
 * dialog opens, the list takes its cells from them, and `ExitDialog` turns the selected row back
 * into a version number. For the second, a note is shown and written back after OK.
 */
#include "operations/dialogs/version_dialogs.h"

#include "interfaces/assets/asset_versions.h"
#include "model/server/modal_dialog.h"
#include "ui/list/list_view.h"

namespace {

enum VersionItem : int32_t { kDeleteAll = 6, kAssetName = 10, kVersionList = 11 };
// Numbers count per dialog: 11 is the list in one and the user in the other, while the asset's
// name is 10 in both, so `kAssetName` serves here too.
enum CommentItem : int32_t { kUser = 11, kComment = 12, kSameForAll = 13, kKeepCheckedOut = 14 };

/// By `VersionPurpose`.
constexpr const char* kDescriptions[] = {"Dlg VersionGet", "Dlg VersionDelete", "Dlg VersionHistory"};
constexpr const char* kHelpTopics[] = {"d_VersionGet", "d_VersionDelete", "d_VersionHistory"};

// Reads each version by selecting it, so the selection found at the start is put back at the end,
// even when reading breaks off.
bool readVersions(IAssetAccessVersions* versions, std::vector<CAssetVersionDlg::Row>* rows) {
  int32_t selected = 0;
  int32_t index = 0;
  if (FAILED(versions->GetSelectedVersion(&selected)) || FAILED(versions->CountVersions(&index))) return false;
  // Counts down to put the highest index first: three versions are read at 2, 1 and 0. A break
  // leaves `index` above 0, which the return statement reports as a failure.
  for (; index > 0; --index) {
    int32_t version = 0;
    uint32_t date = 0;
    CXString user;
    CXString comment;
    if (FAILED(versions->GetVersionAt(index - 1, &version)) || FAILED(versions->SelectVersion(version)) ||
        FAILED(versions->GetVersionInfo(&date, &user, &comment))) {
      break;
    }
    rows->push_back({version, {CXString(version), CXString::fromTime(date), user, comment}});
  }
  return SUCCEEDED(versions->SelectVersion(selected)) && index == 0;
}

}  // namespace

bool CAssetVersionDlg::ask(const CXString& assetName, IAssetAccessVersions* versions, VersionPurpose purpose,
                           bool mayDeleteAll, int32_t* version) {
  // The dialog keeps a reference to these rows, so they must stay alive until it has closed.
  std::vector<Row> rows;
  return readVersions(versions, &rows) &&
         runModally<CAssetVersionDlg>(assetName, rows, purpose, mayDeleteAll, version) == kDialogOK;
}

CAssetVersionDlg::CAssetVersionDlg(const CXString& assetName, const std::vector<Row>& rows, VersionPurpose purpose,
                                   bool mayDeleteAll, int32_t* version)
    : OperationDialog(kDescriptions[static_cast<size_t>(purpose)], kHelpTopics[static_cast<size_t>(purpose)]),
      rows_(rows),
      purpose_(purpose),
      version_(version) {
  SetItemText(kAssetName, assetName);
  EnableItem(kDeleteAll, mayDeleteAll);
}

bool CAssetVersionDlg::InitDialog() {
  list_ = fillList(kVersionList, static_cast<int32_t>(rows_.size()),
                   [this](int32_t row, int32_t column) { return rows_[row].cells.at(column); });
  if (list_ && purpose_ == VersionPurpose::kGet && !rows_.empty()) list_->SelectOne(0);
  return list_ != nullptr;
}

void CAssetVersionDlg::EnableButtons() {
  EnableItem(kDialogOK, purpose_ == VersionPurpose::kHistory || list_->CountSelected() == 1);
}

void CAssetVersionDlg::ListenForMessage(ZT_Message& message) {
  if (clickedItem(message) != kDeleteAll) return OperationDialog::ListenForMessage(message);
  // Set before the dialog ends, since `ExitDialog` reads it to tell this OK from the usual one.
  all_ = true;
  EndDialog(kDialogOK);
}

void CAssetVersionDlg::ExitDialog(bool ok) {
  const int32_t row = list_->GetTheOnlySelectedItem();
  // With rows for the versions 5, 4 and 3, row 1 gives 4. Without a selected row the answer is
  // `kCurrentVersion`, as it is after "Delete All".
  if (ok) *version_ = all_ || row == kNoItem ? kCurrentVersion : rows_[row].version;
}

bool CVersionCommentDlg::ask(const CXString& assetName, CheckInNote* note, bool* sameForAll) {
  return runModally<CVersionCommentDlg>(assetName, note, sameForAll) == kDialogOK;
}

CVersionCommentDlg::CVersionCommentDlg(const CXString& assetName, CheckInNote* note, bool* sameForAll)
    : OperationDialog("Dlg VersionComment"), note_(note), sameForAll_(sameForAll) {
  SetItemText(kAssetName, assetName);
  SetItemText(kUser, note->user);
  EnableItem(kUser, false);
  SetCheckValue(kKeepCheckedOut, note->keepCheckedOut ? kCheckOn : kCheckOff);
  FocusItem(kComment);
}

void CVersionCommentDlg::ExitDialog(bool ok) {
  if (!ok) return;
  note_->comment = GetItemText(kComment);
  note_->keepCheckedOut = GetCheckValue(kKeepCheckedOut) == kCheckOn;
  *sameForAll_ = GetCheckValue(kSameForAll) == kCheckOn;
}
