// Lets the user edit the options for Illustrator files.
#pragma once

#include "plugins/filters/eps/eps_options.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CEPSSetupDlg final : public PlugInDialog {
 public:
  /// Changes the options only when the user presses OK.
  explicit CEPSSetupDlg(EPSOptions& options) : PlugInDialog(u"DlgSetupEpsReader"), options_(options) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  enum Item : int32_t { kExtractText = 3, kLimitLabel = 4, kTextLimit = 5 };

  void enableTextItems();

  EPSOptions& options_;
};
