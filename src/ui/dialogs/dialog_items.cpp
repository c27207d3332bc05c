// Reading and setting a dialog's items by their numbers.
#include <algorithm>

#include "platform/gui/accessibility.h"
#include "platform/gui/screen.h"
#include "ui/dialogs/control_maker.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/dialog_metrics.h"

namespace {

/// The control, and the check box in a group box's title.
std::vector<ZT_Pane*> panesOf(ZT_Pane* pane) {
  const auto* box = dynamic_cast<CUI_PrimaryGroupBox*>(pane);
  if (box && box->GetCheckbox()) return {pane, box->GetCheckbox()};
  return pane ? std::vector{pane} : std::vector<ZT_Pane*>();
}

void giveUpFocus(ZT_Pane& pane) {
  if (pane.HasFocus()) pane.SetFocus(false);
}

}  // namespace

ZT_Point CUI_Dialog::GetDialogStringMetrics(tDialogItemRec* item) {
  const int32_t width = dialogTextWidth(item->text);
  item->lineCount = 1 + static_cast<int32_t>(std::ranges::count(item->text, u'\r'));
  return {width, dm.lineHeight};
}

bool CUI_Dialog::GetItemByID(int32_t id, tDialogItemRec** item, int32_t* index) {
  tDialogItemRec* found = description_.find(id);
  if (!found) return false;
  *item = found;
  if (index) *index = static_cast<int32_t>(found - description_.items.data());
  return true;
}

bool CUI_Dialog::GetItemPaneByID(int32_t id, ZT_Pane** pane) {
  *pane = GetItemPane(id);
  return *pane != nullptr;
}

void CUI_Dialog::EnableItem(int32_t id, bool enable) {
  for (ZT_Pane* pane : panesOf(GetItemPane(id))) {
    if ((pane->GetEnableState() != kTriState_Off) == enable) continue;
    if (enable) {
      pane->Enable();
    } else {
      giveUpFocus(*pane);
      pane->Disable();
    }
    pane->DoRefresh();
  }
}

void CUI_Dialog::ShowHideItem(int32_t id, bool show) {
  for (ZT_Pane* pane : panesOf(GetItemPane(id))) {
    if (show) {
      pane->Show();
    } else {
      giveUpFocus(*pane);
      pane->Hide();
    }
  }
}

void CUI_Dialog::FocusItem(int32_t id) {
  const tDialogItemRec* item = description_.find(id);
  ZT_M_Commander* target = item ? dialogs::keyboardTargetOf(*item) : nullptr;
  if (!target) return;
  GetWindow()->SetLatentTarget(target);
  SwitchTarget(target);
}

void CUI_Dialog::RedrawAllUserDrawnTextItems() {
  for (const tDialogItemRec& item : description_.items) {
    if (item.pane && (item.type == DialogItemKind::kStatic || item.type == DialogItemKind::kGroupBox)) {
      item.pane->DoRefresh();
    }
  }
}

// ---- Values

int16_t CUI_Dialog::GetCheckValue(int32_t id) {
  if (const auto* checkBox = GetItemPane<ZT_CheckBox>(id)) return checkBox->GetControlVal();
  if (const auto* box = GetItemPane<CUI_PrimaryGroupBox>(id)) return box->GetValue();
  return kCheckMixed;
}

void CUI_Dialog::SetCheckValue(int32_t id, int16_t value) {
  if (auto* checkBox = GetItemPane<ZT_CheckBox>(id)) checkBox->SetControlVal(value);
  if (auto* box = GetItemPane<CUI_PrimaryGroupBox>(id)) box->SetValue(value);
}

int32_t CUI_Dialog::GetRadioValue(int32_t id) {
  const auto* control = GetItemPane<ZT_Control>(id);
  return control ? control->GetControlVal() : 0;
}

void CUI_Dialog::SetRadioValue(int32_t id, int32_t value) {
  if (auto* control = GetItemPane<ZT_Control>(id)) control->SetControlVal(static_cast<int16_t>(value));
}

// ---- Texts

CXString CUI_Dialog::GetItemText(int32_t id) {
  if (const auto* popup = GetItemPane<ZT_ComboPopupMenu>(id)) return popup->GetText_Unicode();
  if (const auto* control = GetItemPane<ZT_Control>(id)) return control->GetTitle();
  if (const auto* text = GetItemPane<ZT_StaticText>(id)) return text->GetText();
  if (const auto* field = GetItemPane<ZT_TextField_SingleLine>(id)) return field->GetTextAsString_Unicode();
  const tDialogItemRec* item = description_.find(id);
  return item ? item->text : CXString();
}

bool CUI_Dialog::GetItemText(int32_t id, CXString& text) {
  if (!description_.find(id)) return false;
  text = GetItemText(id);
  return true;
}

void CUI_Dialog::SetItemText(int32_t id, const CXString& text) {
  if (auto* popup = GetItemPane<ZT_ComboPopupMenu>(id)) return popup->SetText_Unicode(text, true);
  if (auto* control = GetItemPane<ZT_Control>(id)) return control->SetTitle(text);
  if (auto* label = GetItemPane<CUI_StaticText>(id)) return label->SetText(text);
  if (auto* field = GetItemPane<ZT_TextField_SingleLine>(id)) field->SetText_Unicode(text);
}

void CUI_Dialog::SetMessageText(int32_t id, const CXString& text) {
  auto* label = GetItemPane<CUI_StaticText>(id);
  if (!label) return;
  label->SetLiteralText();
  label->SetText(text);
  gui::setAccessibleMessage(*label->GetPlatformWindow(), text);

  // Wider only for a word that cannot be broken, such as a path, and never beyond the screen.
  ZT_Window* window = GetWindow();
  const gui::Size screen = gui::workArea().size();
  const auto growth = [](int32_t wanted, int32_t room) { return std::max(std::min(wanted, room), 0); };
  const int32_t oldBottom = label->GetPortBoundsRect().bottom();
  const int32_t wider = growth(label->GetNeededSize().width - label->Width(), screen.width - window->Width());
  label->ResizeBy({wider, 0});
  const int32_t room = screen.height - window->Height() - gui::titleBarHeight();
  const int32_t taller = growth(label->GetNeededSize().height - label->Height(), room);
  label->ResizeBy({0, taller});

  for (const tDialogItemRec& item : description_.items) {
    if (!item.pane || item.pane->GetLocation().v() < oldBottom) continue;
    item.pane->DoMove({item.glue ? wider : 0, taller}, false);
  }
  window->SetSize(window->GetSize() + ZT_Size(wider, taller));
}
