#include "plugins/sdk/module/about_dialog.h"

#include "plugins/sdk/module/plug_in_dialog.h"

namespace {

constexpr int32_t kVersionItem = 2;

class CAboutDlgLocal final : public PlugInDialog {
 public:
  using PlugInDialog::PlugInDialog;

  bool InitDialog() override {
    CXString version;
    if (FAILED(GetModuleVersionString(&version))) version = u"?.?.?";
    const CXString format = GetItemText(kVersionItem);
    if (!format.isEmpty()) SetItemText(kVersionItem, CXString::formatted(format, version));
    SetCancelButton(kDialogOK);  // So that Escape closes the box.
    return true;
  }
};

}  // namespace

bool CAboutDlg::run() {
  result_ = CAboutDlgLocal(dialogName_).DoModalDialog();
  return true;
}
