/*
 * Moves the reader's settings into the dialog's controls and, on OK, back out again. The text
 * limit can be edited only while text extraction is ticked, so enableTextItems() runs at the start
 * and at each message from that box.
 */
#include "plugins/filters/quark/setup_dialog.h"

bool CQXPSetupDlg::InitDialog() {
  SetCheckValue(settings_.previewChoice != 0 ? kSecondPreview : kFirstPreview, true);
  SetCheckValue(kExtractText, settings_.limitText);
  SetItemText(kTextLimit, CXString::fromNumber(settings_.maxTextLength));
  enableTextItems();
  return true;
}

void CQXPSetupDlg::ListenForMessage(ZT_Message& message) {
  if (message.GetMessage() != kExtractText) return CUI_Dialog::ListenForMessage(message);
  enableTextItems();
}

void CQXPSetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  settings_.previewChoice = GetCheckValue(kSecondPreview) == kCheckOn ? 1 : 0;
  settings_.limitText = GetCheckValue(kExtractText) == kCheckOn;
  const CXString text = GetItemText(kTextLimit);
  double limit = 0;
  text.stringToFloat(&limit);
  // An empty field keeps the old limit. Clamping comes before the cast because a double outside
  // the int32_t range has no defined conversion: 3e9 is stored as 2147483647.
  if (!text.isEmpty()) settings_.maxTextLength = static_cast<int32_t>(std::clamp<double>(limit, 0, INT32_MAX));
}

void CQXPSetupDlg::enableTextItems() {
  const bool isOn = GetCheckValue(kExtractText) == kCheckOn;
  for (const Item item : {kLimitLabel, kTextLimit}) EnableItem(item, isOn);
  if (isOn) selectAndFocus(kTextLimit);
}
