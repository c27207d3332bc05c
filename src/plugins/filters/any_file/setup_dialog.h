// Lets the user edit or delete one format.
#pragma once

#include "plugins/filters/any_file/generic_format.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CAnyFileReaderSetupDlg final : public PlugInDialog {
 public:
  /// What ends the dialog when the user deletes the format.
  static constexpr int32_t kDelete = 3;

  /// Changes the format only when the user presses OK.
  CAnyFileReaderSetupDlg(CGenericFormat& format, bool isNew)
      : PlugInDialog(u"DlgSetupAnyFileReader"), format_(format), isNew_(isNew), sample_(format.samplePicture) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  bool validate();
  bool complain(int32_t text, int32_t item);
  /// Only when the extension has changed, so that the user can empty the name to type another.
  void proposeName();
  void useSample(bool use);
  void chooseSample();

  CGenericFormat& format_;
  const bool isNew_;
  std::vector<uint8_t> sample_;
  CXString lastExtension_ = format_.extension;
  CXString proposedName_;
};
