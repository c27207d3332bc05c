/*
 * Carries the InDesign options into the dialog's items, and back from them on OK. The check box
 * for text extraction also governs whether the limit can be edited, both at the start and after
 * each click.
 */
#include "plugins/filters/indesign/setup_dialog.h"

bool CInDesignSetupDlg::InitDialog() {
  if (options_.preview != InDesignOptions::kSnapshot) options_.preview = 0;
  SetRadioValue(options_.preview == InDesignOptions::kSnapshot ? kSnapshot : kPages, true);
  SetCheckValue(kExtractText, options_.extractText);
  SetItemText(kTextLimit, CXString::fromNumber(options_.textLimit));
  // Reads the check box, so it has to follow SetCheckValue.
  enableTextItems();
  return true;
}

void CInDesignSetupDlg::ListenForMessage(ZT_Message& message) {
  if (message.GetMessage() != kExtractText) return CUI_Dialog::ListenForMessage(message);
  enableTextItems();
}

void CInDesignSetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  options_.preview = GetRadioValue(kSnapshot) ? InDesignOptions::kSnapshot : 0;
  options_.extractText = GetCheckValue(kExtractText) == kCheckOn;
  double limit = 0;
  GetItemText(kTextLimit).stringToFloat(&limit);
  // Converting a double beyond the range of int32_t is undefined, hence the clamp first:
  // 3000000000 becomes 2147483647.
  options_.textLimit = static_cast<int32_t>(std::clamp<double>(limit, INT32_MIN, INT32_MAX));
}

void CInDesignSetupDlg::enableTextItems() {
  const bool isOn = GetCheckValue(kExtractText) == kCheckOn;
  for (const Item item : {kLimitLabel, kTextLimit}) EnableItem(item, isOn);
  if (isOn) selectAndFocus(kTextLimit);
}
