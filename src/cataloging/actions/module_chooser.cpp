/*
 * Shows a modal dialog with a menu of names and returns the position of the chosen one. The dialog
 * writes its answer into a variable of `askForModule`, which checks it against the list.
 */
#include "cataloging/actions/module_chooser.h"

#include "base/resources/module_resources.h"
#include "framework/controls/combo_popup_menu.h"
#include "model/server/modal_dialog.h"

namespace {

class ModuleChooser final : public CUI_Dialog {
 public:
  ModuleChooser(const CXString& prompt, const std::vector<CXString>& names, size_t& choice)
      : CUI_Dialog(nullptr, "Dlg ChooseModule", &GetModuleRsrcFile()->module),
        prompt_(prompt),
        names_(names),
        choice_(choice) {}

  bool InitDialog() override {
    menu_ = GetItemPane<ZT_ComboPopupMenu>(kMenu);
    if (!menu_) return false;
    SetItemText(kPrompt, prompt_);
    for (const CXString& name : names_) menu_->AppendMenuItem_Unicode(name);
    if (!names_.empty()) menu_->SetText_Unicode(names_.front());
    return true;
  }

  void EnableButtons() override { EnableItem(kDialogOK, !names_.empty()); }

  void ExitDialog(bool ok) override {
    // Menu values count from 1, so the second name gives 2 and position 1. A value of 0 would wrap
    // to a huge number, which `askForModule` turns down as out of range.
    if (ok) choice_ = menu_->GetControlVal() - 1;
  }

 private:
  enum Item : int32_t { kMenu = 4, kPrompt = 5 };

  // References to the caller's objects, which must outlive the dialog.
  const CXString& prompt_;
  const std::vector<CXString>& names_;
  size_t& choice_;
  ZT_ComboPopupMenu* menu_ = nullptr;
};

}  // namespace

std::optional<size_t> askForModule(const CXString& prompt, const std::vector<CXString>& names) {
  size_t choice = 0;
  if (runModally<ModuleChooser>(prompt, names, choice) != kDialogOK || choice >= names.size()) return std::nullopt;
  return choice;
}
