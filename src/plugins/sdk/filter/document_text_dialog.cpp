#include "plugins/sdk/filter/document_text_dialog.h"

#include <cmath>

bool DocumentTextDialog::InitDialog() {
  GetWindow()->SetTitle_Unicode(plug_in::string(title_));
  SetItemText(kMaximumLength, CXString(options_.maximumLength));
  SetCheckValue(kCopyText, options_.copyText);
  SetRadioValue(options_.isLimited ? kLimit : kNoLimit, true);
  enableItems();
  return true;
}

void DocumentTextDialog::ListenForMessage(ZT_Message& message) {
  const int32_t item = message.GetMessage();
  if (item != kCopyText && item != kNoLimit && item != kLimit) return CUI_Dialog::ListenForMessage(message);
  enableItems();
}

void DocumentTextDialog::enableItems() {
  const bool copies = GetCheckValue(kCopyText) == kCheckOn;
  const bool limits = copies && GetRadioValue(kLimit);
  EnableItem(kNoLimit, copies);
  EnableItem(kLimit, copies);
  EnableItem(kMaximumLength, limits);
  if (limits) selectAndFocus(kMaximumLength);
}

void DocumentTextDialog::ExitDialog(bool ok) {
  if (!ok) return;
  options_.copyText = GetCheckValue(kCopyText) == kCheckOn;
  options_.isLimited = GetRadioValue(kLimit);
  const CXString text = GetItemText(kMaximumLength);
  double length = 0;
  if (text.stringToFloat(&length) && length >= 0 && length <= INT32_MAX) {
    options_.maximumLength = static_cast<int32_t>(length);
  }
}
