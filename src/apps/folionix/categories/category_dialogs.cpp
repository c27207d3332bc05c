#include "apps/folionix/categories/category_dialogs.h"

#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "framework/text/text_field.h"
#include "ui/dialogs/dialog.h"

namespace {

constexpr int32_t kTextItem = 4;
constexpr char kLastSearchPreference[] = "ContainingCategory";

/// Asks for one line, which must not be empty.
class TextDialog final : public CUI_Dialog {
 public:
  TextDialog(const CXString& resource, CXString text)
      : CUI_Dialog(nullptr, resource, &GetModuleRsrcFile()->module), text_(std::move(text)) {}

  using CUI_Dialog::SetHelpID;
  std::optional<CXString> Ask() { return DoModalDialog() == kDialogOK ? std::optional(text_) : std::nullopt; }

  bool InitDialog() override {
    auto* field = GetItemPane<ZT_TextField_SingleLine>(kTextItem);
    if (!field) return false;
    SetItemText(kTextItem, text_);
    FocusItem(kTextItem);
    field->SelectAll();
    return true;
  }
  void EnableButtons() override { EnableItem(kDialogOK, !GetItemText(kTextItem).isEmpty()); }
  void ExitDialog(bool ok) override {
    if (ok) text_ = GetItemText(kTextItem);
  }

 private:
  CXString text_;
};

}  // namespace

std::optional<CXString> RunNewCategoryDialog(const CXString& proposedName) {
  return TextDialog(u"DLG New Category", proposedName).Ask();
}

std::optional<CXString> RunShowContainingDialog() {
  const CPrefs prefs;
  TextDialog dialog(u"Dlg Show Containing", prefs.getPrefString(kLastSearchPreference));
  dialog.SetHelpID(u"d_cat_contain");
  const auto text = dialog.Ask();
  if (text) prefs.setPrefString(kLastSearchPreference, *text);
  return text;
}
