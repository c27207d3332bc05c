#include "operations/dialogs/export_format_dialog.h"

#include "ui/dialogs/modal_dialog.h"

namespace {

enum Item : int32_t { kWestern = 4, kUnicode = 5 };

}  // namespace

bool CExportFormatDialog::ask(bool* utf8) { return runModally<CExportFormatDialog>(utf8) == kDialogOK; }

bool CExportFormatDialog::InitDialog() {
  SetRadioValue(*utf8_ ? kUnicode : kWestern, 1);
  return true;
}

void CExportFormatDialog::ExitDialog(bool ok) {
  if (ok) *utf8_ = GetRadioValue(kUnicode) != 0;
}
