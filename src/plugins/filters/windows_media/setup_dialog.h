// Lets the user choose the frame that becomes the thumbnail.
#pragma once

#include "plugins/filters/windows_media/wmv_options.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CWmvInspectorSetupDlg final : public PlugInDialog {
 public:
  /// Changes the options only when the user presses OK.
  explicit CWmvInspectorSetupDlg(WmvOptions& options) : PlugInDialog(u"WmvInspectorSetupDlg"), options_(options) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  enum Item : int32_t { kFirstFrame = 3, kFrameAtTime = 4, kSeconds = 5 };

  void enableSeconds();

  WmvOptions& options_;
};
