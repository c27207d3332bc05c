// The dialogs about pictures in two files.
#pragma once

#include "plugins/processors/opi/opi_parameters.h"
#include "plugins/sdk/module/plug_in_dialog.h"

// Edits the caller's parameters in place, so they must outlive the dialog. They change only in
// ExitDialog, and a cancelled dialog leaves them as they were.
class COPISetupDlg final : public PlugInDialog {
 public:
  explicit COPISetupDlg(tOPIParameters& parameters) : PlugInDialog(u"DlgSetupOPIConvert"), parameters_(parameters) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  void enableItems();
  void offerField(int32_t item);

  tOPIParameters& parameters_;
};

/// Ends with the button that was pressed.
class COPIParametersDlg final : public PlugInDialog {
 public:
  static constexpr int32_t kHighResolution = 1;
  static constexpr int32_t kLowResolution = 3;

  /// `dontAskAgain` is what the user has ticked.
  COPIParametersDlg(const CXString& description, bool& dontAskAgain)
      : PlugInDialog(u"DlgParamsOPIConvert"), description_(description), dontAskAgain_(dontAskAgain) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;

 private:
  // Only a reference: the string must live until InitDialog has shown it, so a temporary will not
  // do for a dialog run in a later statement.
  const CXString& description_;
  // Follows the box on each message, so it may change even if the dialog is then cancelled.
  bool& dontAskAgain_;
};

class COPIParameters3Dlg final : public PlugInDialog {
 public:
  explicit COPIParameters3Dlg(bool& useHiRes) : PlugInDialog(u"DlgParams3OPIConvert"), useHiRes_(useHiRes) {}

  bool InitDialog() override;
  void ExitDialog(bool ok) override;

 private:
  // Gives the first selection and receives the final one, but only on acceptance.
  bool& useHiRes_;
};
