// Lets the user edit the options for FreeHand documents.
#pragma once

#include "plugins/filters/freehand/fh_options.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CFhDocReaderSetupDlg final : public PlugInDialog {
 public:
  /// Changes the options only when the user presses OK.
  explicit CFhDocReaderSetupDlg(FreeHandOptions& options) : PlugInDialog(u"FhDocReaderSetupDlg"), options_(options) {}

  bool InitDialog() override {
    SetRadioValue(options_.opensDocuments ? kOpen : kShow, true);
    return true;
  }
  void ExitDialog(bool ok) override {
    if (ok) options_.opensDocuments = GetRadioValue(kOpen) != 0;
  }

 private:
  enum Item : int32_t { kShow = 3, kOpen = 4 };

  FreeHandOptions& options_;
};
