#include "plugins/sdk/module/about_dialog.h"

#include "framework/windows/window.h"

namespace {

enum Item : int32_t { kVersion = 2, kName = 3, kDescription = 4 };

}  // namespace

bool CAboutDlg::InitDialog() {
  CXString version;
  if (FAILED(GetModuleVersionString(&version))) version = u"?.?.?";
  GetWindow()->SetTitle_Unicode(CXString::formatted(plug_in::string(plug_in::kAboutTitleString), name_));
  SetMessageText(kName, name_);
  SetItemText(kVersion, CXString::formatted(GetItemText(kVersion), version));
  SetMessageText(kDescription, description_);
  SetCancelButton(kDialogOK);  // So that Escape closes the box.
  return true;
}
