// Asks where the thumbnails of videos are taken.
#pragma once

#include "plugins/sdk/module/plug_in_dialog.h"
#include "plugins/stores/video/filter/filter_options.h"

// Works on the caller's options through a reference, so they must outlive the dialog. Only
// ExitDialog writes to them.
class CMPEGFilterSetupDlg final : public PlugInDialog {
 public:
  explicit CMPEGFilterSetupDlg(VideoFilterOptions& options) : PlugInDialog("MPEG_FilterSetupDlg"), options_(options) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  // ListenForMessage compares incoming messages with these numbers.
  enum Item : int32_t { kAtStart = 3, kAtTime = 4, kSeconds = 5 };

  void offerSeconds();

  VideoFilterOptions& options_;
};
