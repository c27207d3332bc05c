/*
 * Copies the options into the dialog's items and takes them back only on OK. The limit and its
 * label are enabled only while the check box is on, both at the start and after each message from
 * it.
 */
#include "plugins/filters/eps/setup_dialog.h"

bool CEPSSetupDlg::InitDialog() {
  SetCheckValue(kExtractText, options_.extractText);
  SetItemText(kTextLimit, CXString::fromNumber(options_.textLimit));
  enableTextItems();
  return true;
}

void CEPSSetupDlg::ListenForMessage(ZT_Message& message) {
  if (message.GetMessage() != kExtractText) return CUI_Dialog::ListenForMessage(message);
  enableTextItems();
}

void CEPSSetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  options_.extractText = GetCheckValue(kExtractText) == kCheckOn;
  const CXString text = GetItemText(kTextLimit);
  double limit = 0;
  text.stringToFloat(&limit);
  // An emptied item keeps the old limit. Clamping comes before the cast, so -5 becomes 0 and a
  // huge number INT32_MAX.
  if (!text.isEmpty()) options_.textLimit = static_cast<int32_t>(std::clamp<double>(limit, 0, INT32_MAX));
}

void CEPSSetupDlg::enableTextItems() {
  const bool isOn = GetCheckValue(kExtractText) == kCheckOn;
  for (const Item item : {kLimitLabel, kTextLimit}) EnableItem(item, isOn);
  if (isOn) selectAndFocus(kTextLimit);
}
