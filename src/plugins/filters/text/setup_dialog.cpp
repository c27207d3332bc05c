#include "plugins/filters/text/setup_dialog.h"

#include <cmath>

#include "framework/text/text_field.h"
#include "plugins/sdk/module/plug_in_dialog.h"

namespace {

enum Item : int32_t { kCopyText = 3, kLengthLabel = 4, kMaximumLength = 5, kDropBlankLines = 6, kPreviewSize = 8 };

class CPlainTextSetupDlgLocal final : public PlugInDialog {
 public:
  explicit CPlainTextSetupDlgLocal(CPlainTextOptions& options)
      : PlugInDialog(u"DlgSetupTextReader"), options_(options) {}

  bool InitDialog() override {
    SetItemText(kMaximumLength, CXString::fromNumber(options_.maximumLength));
    SetItemText(kPreviewSize, CXString::fromNumber(options_.previewSize));
    SetCheckValue(kCopyText, options_.copyText);
    SetCheckValue(kDropBlankLines, options_.dropBlankLines);
    enableCopyItems();
    options_.copyText ? FocusItem(kMaximumLength) : selectAndFocus(kPreviewSize);
    return true;
  }

  void ListenForMessage(ZT_Message& message) override {
    if (message.GetMessage() != kCopyText) return CUI_Dialog::ListenForMessage(message);
    enableCopyItems();
    if (isChecked(kCopyText)) selectAndFocus(kMaximumLength);
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    options_.copyText = isChecked(kCopyText);
    options_.dropBlankLines = isChecked(kDropBlankLines);
    if (const auto length = number(kMaximumLength)) {
      options_.maximumLength = static_cast<uint32_t>(static_cast<int64_t>(std::fmod(*length, 0x1p32)));
    }
    if (const auto size = number(kPreviewSize); size && CPlainTextOptions::isPreviewSize(*size)) {
      options_.previewSize = static_cast<int32_t>(*size);
    }
  }

 private:
  bool isChecked(Item item) { return GetCheckValue(item) == kCheckOn; }

  void enableCopyItems() {
    for (const Item item : {kLengthLabel, kMaximumLength, kDropBlankLines}) EnableItem(item, isChecked(kCopyText));
  }

  void selectAndFocus(Item item) {
    if (auto* field = GetItemPane<ZT_TextField_SingleLine>(item)) field->SelectAll();
    FocusItem(item);
  }

  /// Nothing for an empty field.
  std::optional<double> number(Item item) {
    const CXString text = GetItemText(item);
    double value = 0;
    text.stringToFloat(&value);
    return text.isEmpty() || !std::isfinite(value) ? std::nullopt : std::optional(value);
  }

  CPlainTextOptions& options_;
};

}  // namespace

bool CPlainTextSetupDlg::run() {
  CPlainTextSetupDlgLocal(options_).DoModalDialog();
  return true;
}
