// Lets the user edit the text options.
#pragma once

#include "plugins/filters/text/text_options.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CPlainTextSetupDlg final : public PlugInDialog {
 public:
  /// Changes the options only when the user presses OK.
  explicit CPlainTextSetupDlg(CPlainTextOptions& options) : PlugInDialog(u"DlgSetupTextReader"), options_(options) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  enum Item : int32_t { kCopyText = 3, kLengthLabel = 4, kMaximumLength = 5, kDropBlankLines = 6, kPreviewSize = 8 };

  bool isChecked(Item item) { return GetCheckValue(item) == kCheckOn; }
  void enableCopyItems();
  /// Nothing for an empty field.
  std::optional<double> number(Item item);

  CPlainTextOptions& options_;
};
