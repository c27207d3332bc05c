// Lets the user edit the options for QuarkXPress documents.
#pragma once

#include "plugins/filters/quark/quark_options.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CQXPSetupDlg final : public PlugInDialog {
 public:
  /// Changes the options only when the user presses OK.
  explicit CQXPSetupDlg(tQXPSettings& settings) : PlugInDialog(u"DlgSetupQuarkDocReader"), settings_(settings) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  enum Item : int32_t { kExtractText = 3, kLimitLabel = 4, kTextLimit = 5, kFirstPreview = 8, kSecondPreview = 9 };

  void enableTextItems();

  tQXPSettings& settings_;
};
