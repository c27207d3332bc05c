// A dialog's access keys, and Return, Escape and Tab.
#include <algorithm>

#include "base/util/ampersand.h"
#include "framework/dialogs/alert.h"
#include "framework/windows/tab_group.h"
#include "platform/gui/input.h"
#include "ui/dialogs/control_maker.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/dialog_loader.h"
#include "ui/helpers/labels.h"

namespace {

using enum DialogItemKind;

// The marked letter and the pressed key both pass through here, so "&save" answers Alt+S with or
// without Shift.
char16_t upperCase(char16_t character) {
  CXString text(character);
  text.toUpper();
  return text[0];
}

/// 0 for none. The texts of some kinds are data, in which "&" means itself.
char16_t markedLetterOf(const tDialogItemRec& item) {
  if (item.type == kEdit || item.type == kMenuItem || item.type == kColumn || item.type == kPicture) return 0;
  const char16_t* prefix = uFindPositionOfSingleAmpersandPrefix(item.text.data());
  // An ampersand before a space marks nothing: "A & B" gives 0, "&Save" gives S.
  return prefix && prefix[1] != u' ' ? upperCase(prefix[1]) : 0;
}

/// Without Alt a letter is none, as it may have been meant for a text. It must not answer whether to delete files.
bool isAccessKeyPress() {
  const uint16_t keys = gui::currentKeyState();
  // Control is ruled out because many keyboards report AltGr as Control with Alt, and that types
  // characters.
  return (keys & gui::kAlt) && !(keys & gui::kControl);
}

}  // namespace

// Goes through the items in their order, so the first to mark a letter keeps it. After "&Save",
// the checkbox "&Sort" gets accelerator 0 and its text becomes "Sort".
void CUI_Dialog::FindAccelerators() {
  std::u16string used;
  for (tDialogItemRec& item : description_.items) {
    const auto* button = item.type == kButton ? dynamic_cast<ZT_Control*>(item.pane) : nullptr;
    // For a button the control's own title counts, and it replaces the text of the description.
    if (button) item.text = button->GetTitle();
    const char16_t letter = markedLetterOf(item);
    const bool taken = letter != 0 && used.find(letter) != std::u16string::npos;
    item.accelerator = taken ? 0 : letter;
    used += letter;
    if (!taken) continue;
    if (dialogs::isDeveloperMode())
      ZT_Alert::Alert_One(CXString(u"Duplicate Accelerator Key found: ") + letter, kAlert_OK);
    RemoveFirstAmpersandPrefix(item.text);
    if (button) SetItemText(item.id, item.text);
  }
}

ZT_E_KEY_NOTICE CUI_Dialog::OnAltKeyPressed(uint16_t key) {
  if (key == 0 || !isAccessKeyPress()) return ZT_E_KEY_NOTICE::kNoticed;
  const auto marked = std::ranges::find(description_.items, upperCase(key), &tDialogItemRec::accelerator);
  if (marked == description_.items.end()) return ZT_E_KEY_NOTICE::kNoticed;
  // A label can hand its key on: the static "&Width" with key_id 4 leads to item 4.
  const tDialogItemRec* item = marked->keyItem != 0 ? description_.find(marked->keyItem) : &*marked;
  if (!item) return ZT_E_KEY_NOTICE::kIgnored;

  ZT_M_Commander* target = dialogs::keyboardTargetOf(*item);
  SwitchTarget(target);
  // A control that did not become the target must be neither selected nor clicked.
  if (!target || !target->IsCurrentTarget()) return ZT_E_KEY_NOTICE::kNoticed;
  if (auto* field = dynamic_cast<ZT_TextField_SingleLine*>(target)) field->SelectAll();
  if (auto* control = dynamic_cast<ZT_Control*>(target)) control->OnControlClicked(kControlPart_None);
  const bool takesLetters = item->type == kEdit || item->type == kPopup || item->type == kList;
  // Kinds that take typed letters would otherwise get the access key itself as input, right after
  // the jump.
  return takesLetters ? ZT_E_KEY_NOTICE::kSwallowCharacter : ZT_E_KEY_NOTICE::kNoticed;
}

// The default and the cancel button are asked first. When there is none, or it declines, the key
// goes on to the base class.
bool CUI_Dialog::OnKeyDown(uint16_t key, const ZT_Event& event) {
  auto* defaultButton = GetItemPane<ZT_Control>(defaultItem_);
  auto* cancelButton = GetItemPane<ZT_Control>(cancelItem_);
  if (key == gui::kKeyReturn && defaultButton && defaultButton->HandleDefaultKey()) return true;
  if (key == gui::kKeyEscape && cancelButton && cancelButton->HandleCancelKey()) return true;
  if (key == gui::kKeyTab && itemsCreated_) return GetWindow()->GetTabGroup()->OnTabKey(key, event);
  return ZT_Dialog::OnKeyDown(key, event);
}
