#include "plugins/filters/windows_media/setup_dialog.h"

#include <algorithm>

bool CWmvInspectorSetupDlg::InitDialog() {
  SetRadioValue(options_.useFirstFrame ? kFirstFrame : kFrameAtTime, 1);
  SetItemText(kSeconds, CXString::fromNumber(options_.seconds));
  enableSeconds();
  return true;
}

void CWmvInspectorSetupDlg::ListenForMessage(ZT_Message& message) {
  const int32_t item = message.GetMessage();
  if (item != kFirstFrame && item != kFrameAtTime) return CUI_Dialog::ListenForMessage(message);
  enableSeconds();
}

void CWmvInspectorSetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  options_.useFirstFrame = GetRadioValue(kFirstFrame) != 0;
  const CXString text = GetItemText(kSeconds);
  if (text.view().find_first_of(u"0123456789") == std::u16string_view::npos) return;
  double seconds = 0;
  text.stringToFloat(&seconds);
  options_.seconds = static_cast<int32_t>(std::clamp<double>(seconds, 0, INT32_MAX));
}

void CWmvInspectorSetupDlg::enableSeconds() {
  const bool isUsed = GetRadioValue(kFrameAtTime) != 0;
  EnableItem(kSeconds, isUsed);
  if (isUsed) selectAndFocus(kSeconds);
}
