/*
 * Copies the options into the dialog's items when it opens and back when it closes with OK. In
 * between, the check box for text switches the items that depend on it.
 */
#include "plugins/filters/pdf/setup_dialog.h"

bool CPDFSetupDlg::InitDialog() {
  for (const auto& [item, option] : kCheckBoxes) SetCheckValue(item, options_.*option);
  SetItemText(kTextLimit, CXString::fromNumber(options_.textLimit));
  enableTextItems();
  return true;
}

void CPDFSetupDlg::ListenForMessage(ZT_Message& message) {
  if (message.GetMessage() != kExtractText) return CUI_Dialog::ListenForMessage(message);
  enableTextItems();
}

void CPDFSetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  for (const auto& [item, option] : kCheckBoxes) options_.*option = GetCheckValue(item) == kCheckOn;
  double limit = 0;
  // Anything but a number from 0 to INT32_MAX keeps the old limit. Fractions are cut off: 12.9
  // becomes 12.
  if (GetItemText(kTextLimit).stringToFloat(&limit) && limit >= 0 && limit <= INT32_MAX) {
    options_.textLimit = static_cast<int32_t>(limit);
  }
}

void CPDFSetupDlg::enableTextItems() {
  const bool isOn = GetCheckValue(kExtractText) == kCheckOn;
  for (const Item item : {kGroupBySize, kTextLimit, kLimitLabel}) EnableItem(item, isOn);
  if (isOn) selectAndFocus(kTextLimit);
}
