/*
 * Shows the plain text options in a dialog and writes them back on OK. The length field and the
 * blank-line box are enabled only while copying is ticked, which enableCopyItems() settles at the
 * start and whenever that box sends a message.
 */
#include "plugins/filters/text/setup_dialog.h"

#include <cmath>

bool CPlainTextSetupDlg::InitDialog() {
  SetItemText(kMaximumLength, CXString::fromNumber(options_.maximumLength));
  SetItemText(kPreviewSize, CXString::fromNumber(options_.previewSize));
  SetCheckValue(kCopyText, options_.copyText);
  SetCheckValue(kDropBlankLines, options_.dropBlankLines);
  enableCopyItems();
  options_.copyText ? FocusItem(kMaximumLength) : selectAndFocus(kPreviewSize);
  return true;
}

void CPlainTextSetupDlg::ListenForMessage(ZT_Message& message) {
  if (message.GetMessage() != kCopyText) return CUI_Dialog::ListenForMessage(message);
  enableCopyItems();
  if (isChecked(kCopyText)) selectAndFocus(kMaximumLength);
}

void CPlainTextSetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  options_.copyText = isChecked(kCopyText);
  options_.dropBlankLines = isChecked(kDropBlankLines);
  if (const auto length = number(kMaximumLength)) {
    // Lengths wrap at 2^32, so 4294967297 becomes 1. The step through int64_t is needed for
    // negative input, since converting a negative double straight to an unsigned type is
    // undefined.
    options_.maximumLength = static_cast<uint32_t>(static_cast<int64_t>(std::fmod(*length, 0x1p32)));
  }
  // The range is tested on the double, before the cast could cut 8192.5 down to an allowed 8192. A
  // refused size leaves the old one in place.
  if (const auto size = number(kPreviewSize); size && CPlainTextOptions::isPreviewSize(*size)) {
    options_.previewSize = static_cast<int32_t>(*size);
  }
}

void CPlainTextSetupDlg::enableCopyItems() {
  for (const Item item : {kLengthLabel, kMaximumLength, kDropBlankLines}) EnableItem(item, isChecked(kCopyText));
}

std::optional<double> CPlainTextSetupDlg::number(Item item) {
  const CXString text = GetItemText(item);
  double value = 0;
  text.stringToFloat(&value);
  return text.isEmpty() || !std::isfinite(value) ? std::nullopt : std::optional(value);
}
