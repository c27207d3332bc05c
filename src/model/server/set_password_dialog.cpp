#include "model/server/set_password_dialog.h"

#include "base/resources/module_resources.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

enum Item : int32_t { kServerText = 8, kUserText = 9, kOldField = 10, kNewField = 11, kRepeatField = 12 };
enum Text : uint32_t { kGuestName = 24, kPasswordsDiffer = 51011, kPasswordUnchanged = 51012 };

}  // namespace

int32_t CDlgSetPassword::DoDlgSetPassword(tPasswordRec* passwords) { return runModally<CDlgSetPassword>(*passwords); }

CDlgSetPassword::CDlgSetPassword(tPasswordRec& passwords)
    : CUI_Dialog(nullptr, "Dlg SetPassword", &GetModuleRsrcFile()->module), passwords_(passwords) {}

bool CDlgSetPassword::InitDialog() {
  SetMessageText(kServerText, passwords_.server);
  SetMessageText(kUserText, passwords_.userName.isEmpty() ? moduleString(kGuestName) : passwords_.userName);
  FocusItem(kOldField);
  return true;
}

void CDlgSetPassword::ExitDialog(bool ok) {
  if (!ok) return;
  passwords_.oldPassword = GetItemText(kOldField);
  passwords_.newPassword = GetItemText(kNewField);
}

void CDlgSetPassword::ListenForMessage(ZT_Message& message) {
  if (clickedItem(message) != kDialogOK || CheckEnteredPasswords()) CUI_Dialog::ListenForMessage(message);
}

bool CDlgSetPassword::CheckEnteredPasswords() {
  const CXString password = GetItemText(kNewField);
  const bool repeated = password == GetItemText(kRepeatField);
  if (repeated && password != GetItemText(kOldField)) return true;
  dlgMessageBox(GetWindow(), GetModuleRsrcFile(), repeated ? kPasswordUnchanged : kPasswordsDiffer);
  return false;
}
