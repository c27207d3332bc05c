#include "operations/dialogs/module_list_dialog.h"

#include "base/error/error.h"
#include "framework/windows/window.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/list/list_view.h"

namespace {

constexpr int32_t kModuleList = 4;

}  // namespace

bool showModuleListDialog(const CListOf<tModuleSelectorEntry>& modules, tModuleSelectorEntry* chosen,
                          const CXString* title, bool alwaysAsk) {
  if (modules.empty()) return fail(Error::kUserCancel);
  if (modules.count() == 1 && !alwaysAsk) return modules.getAt(0, chosen);
  return runModally<CSelectAssetConverterDlog>(modules, chosen, title) != kDialogCancel ||
         reportError(Error::kUserCancel);
}

CSelectAssetConverterDlog::CSelectAssetConverterDlog(const CListOf<tModuleSelectorEntry>& modules,
                                                     tModuleSelectorEntry* chosen, const CXString* title)
    : OperationDialog("Dlg ChooseAssetConverter", "d_selAConvert"), modules_(modules), chosen_(chosen) {
  if (title && IsBuilt()) GetWindow()->SetTitle_Unicode(*title);
}

bool CSelectAssetConverterDlog::InitDialog() {
  list_ = fillList(kModuleList, modules_.count(), [this](int32_t row, int32_t) {
    CXString name = modules_[row].name;
    if (name.isEmpty()) modules_[row].module->GetName(0, &name);
    return name;
  });
  FocusItem(kModuleList);
  return list_ != nullptr;
}

void CSelectAssetConverterDlog::EnableButtons() { EnableItem(kDialogOK, list_->CountSelected() == 1); }

void CSelectAssetConverterDlog::ExitDialog(bool ok) {
  if (ok) modules_.getAt(list_->GetTheOnlySelectedItem(), chosen_);
}
