// Lets the user edit the options for InDesign documents.
#pragma once

#include "plugins/filters/indesign/indesign_options.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CInDesignSetupDlg final : public PlugInDialog {
 public:
  /// Changes the options only when the user presses OK.
  explicit CInDesignSetupDlg(InDesignOptions& options) : PlugInDialog(u"DlgSetupINDDFilter"), options_(options) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  enum Item : int32_t { kPages = 10, kSnapshot = 11, kExtractText = 12, kLimitLabel = 13, kTextLimit = 14 };

  void enableTextItems();

  InDesignOptions& options_;
};
