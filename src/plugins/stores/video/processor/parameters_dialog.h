// Asks for the video processor's text of parameters.
#pragma once

#include "framework/text/text_field.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CVideoAssetProcessorParamsDlg final : public PlugInDialog {
 public:
  // Keeps a reference to the caller's text, which must therefore outlive the dialog.
  explicit CVideoAssetProcessorParamsDlg(CXString& parameters)
      : PlugInDialog("DlgPDFPageMergeParams"), parameters_(parameters) {}

  bool InitDialog() override {
    ShowHideItem(kHidden, false);
    SetItemText(kParameters, parameters_);
    // With everything selected, typing replaces the old text.
    if (auto* field = GetItemPane<ZT_TextField_SingleLine>(kParameters)) field->SelectAll();
    FocusItem(kParameters);
    return true;
  }
  void ExitDialog(bool ok) override {
    // After a cancel the caller's text stays as it was.
    if (ok) parameters_ = GetItemText(kParameters);
  }

 private:
  // These numbers must match the items of the dialog resource named in the constructor.
  enum Item : int32_t { kParameters = 4, kHidden = 103 };

  CXString& parameters_;
};
