/*
 * Shows a check-in note for editing and writes it back only after OK. The constructor fills the
 * items from the note, and `ExitDialog` returns the comment and the check marks; the user's name
 * is shown but never changed.
 */
#include "operations/dialogs/version_comment_dialog.h"

#include "ui/dialogs/modal_dialog.h"

namespace {

enum Item : int32_t { kAssetName = 10, kUser = 11, kComment = 12, kSameForAll = 13, kKeepCheckedOut = 14 };

}  // namespace

bool CVersionCommentDlg::ask(const CXString& assetName, CheckInNote* note, bool* sameForAll) {
  return runModally<CVersionCommentDlg>(assetName, note, sameForAll) == kDialogOK;
}

CVersionCommentDlg::CVersionCommentDlg(const CXString& assetName, CheckInNote* note, bool* sameForAll)
    : OperationDialog("Dlg VersionComment"), note_(note), sameForAll_(sameForAll) {
  SetItemText(kAssetName, assetName);
  SetItemText(kUser, note->user);
  SetItemText(kComment, note->comment);
  SetCheckValue(kKeepCheckedOut, note->keepCheckedOut ? kCheckOn : kCheckOff);
  EnableItem(kUser, false);
  EnableItem(kSameForAll, sameForAll != nullptr);
  EnableItem(kKeepCheckedOut, sameForAll != nullptr);
  FocusItem(kComment);
}

void CVersionCommentDlg::ExitDialog(bool ok) {
  if (!ok) return;
  note_->comment = GetItemText(kComment);
  note_->keepCheckedOut = GetCheckValue(kKeepCheckedOut) == kCheckOn;
  // Null where the choice was disabled, so there is nothing to answer.
  if (sameForAll_) *sameForAll_ = GetCheckValue(kSameForAll) == kCheckOn;
}
