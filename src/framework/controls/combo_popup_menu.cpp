/*
 * Presents a gui::ComboWidget as a control that can take the target. The widget holds the entries
 * and the text, while value_ holds the chosen entry, counted from 1. Choices and typing come back
 * through On_WM_COMMAND, which updates value_ for a choice and broadcasts both. Keys and mouse
 * presses arrive in HandleWinProcMessage, which shares them out between the widget and the target.
 * CreateCombo must run before any use of Combo(), and a change of style runs it again.
 */
#include "framework/controls/combo_popup_menu.h"

#include <ranges>

#include "framework/commander/focus_text_item.h"
#include "framework/controls/popup_menu.h"
#include "framework/menus/menu_enabler.h"
#include "framework/panes/view.h"
#include "framework/text/edit_commands.h"
#include "platform/gui/combo_widget.h"

using gui::MessageCode;

namespace {

// Default and List both give a plain list.
gui::ComboKind kindOf(tComboPopupStyle style) {
  if (style == kComboPopup_Editable) return gui::ComboKind::kEditable;
  return style == kComboPopup_OwnerDrawn ? gui::ComboKind::kOwnerDrawn : gui::ComboKind::kList;
}

bool isDialogKey(const gui::Message& message) {
  return message.key == gui::kKeyTab || message.key == gui::kKeyReturn || message.key == gui::kKeyEscape;
}

bool editsText(char16_t key) {
  using enum gui::Key;
  return key == kKeyLeft || key == kKeyRight || key == kKeyHome || key == kKeyEnd || key == kKeyDelete;
}

}  // namespace

ZT_ComboPopupMenu::ZT_ComboPopupMenu(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                                     tComboPopupStyle style, bool sorted, bool dropTarget, ZT_Menu* menu)
    : ZT_PlatformControl(superview, info, {}, 0, 0, 1),
      style_(style),
      sorted_(sorted),
      isDropTarget_(dropTarget),
      maxSize_(info.size) {
  if (superCommander) SetSuperCommander(superCommander);
  ZT_Control::SetMessage(kComboMessage_Changed);
  // The window has to exist before AttachMenu can fill it.
  CreateCombo();
  AttachMenu(menu);
}

gui::ComboWidget& ZT_ComboPopupMenu::Combo() const { return static_cast<gui::ComboWidget&>(*GetPlatformWindow()); }

void ZT_ComboPopupMenu::CreateCombo() {
  // The new widget starts without entries, so a choice made in the old one no longer means
  // anything.
  value_ = 0;
  AdoptWindow(std::make_unique<gui::ComboWidget>(nullptr, kindOf(style_)));
  if (isDropTarget_) SetDestPane(this);
  // When the style changes while the pane has the focus, the new widget must be given it too.
  if (HasFocus()) Combo().setFocus();
}

void ZT_ComboPopupMenu::SetStyle(tComboPopupStyle style) {
  // The new style is stored first because CreateCombo reads style_. Setting the same style again
  // keeps the widget and its entries.
  if (std::exchange(style_, style) != style) CreateCombo();
}

// ---- Entries

int16_t ZT_ComboPopupMenu::CountItemsInMenu() const {
  // Entry numbers are 16 bits wide, so a longer list is reported as 32767 entries.
  return static_cast<int16_t>(std::min<int32_t>(Combo().count(), INT16_MAX));
}

// Binary search for the first entry that sorts after the text, ignoring case. Equal texts count as
// coming first, so a new one lands behind them: "b" in "a", "B", "d" gives index 2. The entries
// must already be in this order, which InsertMenuItem_Unicode and SetMenuItemText_Unicode do not
// enforce.
int32_t ZT_ComboPopupMenu::FindSortedPosition(const CXString& text) const {
  const auto indexes = std::views::iota(0, Combo().count());
  const auto comesFirst = [&](int32_t index) {
    return CXString(Combo().textAt(index)).compareTo(text, kCompareIgnoreCase) <= 0;
  };
  return static_cast<int32_t>(std::ranges::partition_point(indexes, comesFirst) - indexes.begin());
}

void ZT_ComboPopupMenu::AppendMenuItem_Unicode(const CXString& text, int32_t) {
  // Owner-drawn entries go to the end even when sorting is on.
  Combo().insert(sorted_ && style_ != kComboPopup_OwnerDrawn ? FindSortedPosition(text) : Combo().count(), text);
}

void ZT_ComboPopupMenu::InsertMenuItem_Unicode(const CXString& text, int16_t index) {
  Combo().insert(index < 0 ? Combo().count() : index, text);
}

void ZT_ComboPopupMenu::InsertSeparator(int16_t index) { Combo().insertSeparator(index < 0 ? Combo().count() : index); }
void ZT_ComboPopupMenu::RemoveMenuItem(int16_t entry) { Combo().remove(entry - 1); }
void ZT_ComboPopupMenu::RemoveAllMenuItems() { Combo().clear(); }

void ZT_ComboPopupMenu::AttachMenu(ZT_Menu* menu) {
  ZT_FillListFromMenu(Combo(), menu);
  // Filling the list does not touch value_, so the same entry number is selected again; 0 becomes
  // index -1, for no choice.
  if (menu) Combo().setCurrent(value_ - 1);
}

CXString ZT_ComboPopupMenu::GetMenuItemText_Unicode(int16_t entry) const { return Combo().textAt(entry - 1); }

void ZT_ComboPopupMenu::SetMenuItemText_Unicode(int16_t entry, const CXString& text) {
  Combo().setTextAt(entry - 1, text);
}

int16_t ZT_ComboPopupMenu::FindMenuItem_Unicode(const CXString& text) const {
  // The whole list is searched for an exact match before case is ignored. With "OPEN" and "open"
  // in the list, "open" finds entry 2, not entry 1.
  for (const auto mode : {kCompareExact, kCompareIgnoreCase}) {
    for (int16_t index = 0; index < CountItemsInMenu(); ++index) {
      if (CXString(Combo().textAt(index)).equals(text, mode)) return index + 1;
    }
  }
  return kNotFound;
}

intptr_t ZT_ComboPopupMenu::GetItemData(int16_t entry) { return Combo().dataAt(entry - 1); }
void ZT_ComboPopupMenu::SetItemData(int16_t entry, intptr_t data) { Combo().setDataAt(entry - 1, data); }

// ---- The value and the text

void ZT_ComboPopupMenu::SetControlVal(int16_t value, bool broadcast) {
  // Unlike the base class, this neither clamps the value nor checks for a change, so setting the
  // same entry again still broadcasts.
  value_ = value;
  Combo().setCurrent(value - 1);
  if (broadcast) Broadcast(kMessageType_Control, GetMessage());
}

CXString ZT_ComboPopupMenu::GetText_Unicode() const { return Combo().text(); }

void ZT_ComboPopupMenu::SetText_Unicode(const CXString& text, bool) {
  if (text == GetText_Unicode()) return;
  // A text field takes any text, and value_ keeps the last chosen entry even if the text differs
  // from it.
  if (style_ == kComboPopup_Editable) return Combo().setEditText(text);
  if (const int16_t entry = FindMenuItem_Unicode(text); entry != kNotFound)
    ZT_ComboPopupMenu::SetControlVal(entry, false);
}

void ZT_ComboPopupMenu::SelectEditAll() { Combo().edit(gui::EditAction::kSelectAll); }

// ---- As a pane

ZT_Size ZT_ComboPopupMenu::GetMaxSize() {
  // If either dimension is unlimited, the current size stands in for both, not just for that one.
  return maxSize_.Width() == kZT_AnySize.Width() || maxSize_.Height() == kZT_AnySize.Height() ? size_ : maxSize_;
}

void ZT_ComboPopupMenu::AttachTextTrait(ZT_TextTrait* trait) {
  // A null trait is ignored, leaving the present one in place.
  if (trait) ZT_PlatformControl::AttachTextTrait(trait);
}

void ZT_ComboPopupMenu::SetFocus(bool focus) {
  ZT_PlatformControl::SetFocus(focus);
  if (focus) {
    gFocusTextItem = nullptr;
    Combo().setFocus();
  } else if (Combo().hasFocus() && Combo().parent()) {
    // Done only while the widget still has the focus; otherwise this would take it from whichever
    // widget received it since.
    Combo().parent()->setFocus();
  }
}

gui::Result ZT_ComboPopupMenu::HandleWinProcMessage(const gui::Message& message) {
  switch (message.code) {
    case MessageCode::kKeyDown:
    case MessageCode::kChar:
      return OnKeyMessage(message);
    case MessageCode::kLeftButtonDown:
    case MessageCode::kLeftDoubleClick:
    case MessageCode::kRightButtonDown:
      return OnButtonDown(message);
    case MessageCode::kLeftButtonUp:
      return gui::Widget::passOn(message);
    default:
      // Goes past ZT_Control's handler to ZT_Pane, so the press tracking there does not run for
      // this control.
      return ZT_Pane::HandleWinProcMessage(message);
  }
}

gui::Result ZT_ComboPopupMenu::OnKeyMessage(const gui::Message& message) {
  // A character's key press goes to the widget, as does the character itself unless it is Tab,
  // Return or Escape. Other keys go there only if they move or delete in a text field: Left
  // reaches the field in the editable style, but is offered to the target in a list.
  const bool isForControl = message.isCharacter ? message.code == MessageCode::kKeyDown || !isDialogKey(message)
                                                : style_ == kComboPopup_Editable && editsText(message.key);
  if (isForControl) return gui::Widget::passOn(message);
  gui::Message key = message;
  if (message.isCharacter) key.nativeEvent = nullptr;
  return OfferKeyToTarget(key);
}

gui::Result ZT_ComboPopupMenu::OnButtonDown(const gui::Message& message) {
  // Switching the target can run code that destroys this control. The weak reference shows whether
  // the window survived; once it has expired, no member may be touched.
  const auto window = Combo().weak();
  inMouseDown_ = true;
  SwitchTarget(this);
  if (window.expired()) return 0;
  // InMouseDown() is thus true just while the target changes, not while the button is held.
  inMouseDown_ = false;
  return gui::Widget::passOn(message);
}

gui::Result ZT_ComboPopupMenu::On_WM_COMMAND(const gui::Message& message) {
  if (!message.source) return ZT_PlatformControl::On_WM_COMMAND(message);
  const bool isChoice = message.notification == gui::Notification::kSelectionChanged;
  // The widget counts from 0, so its index 2 is entry 3. Typing leaves value_ alone.
  if (isChoice) value_ = Combo().current() + 1;
  // Comes last because a listener may delete the control.
  Broadcast(isChoice ? kMessageType_Control : kMessageType_TextEdit, kComboMessage_Changed);
  return 0;
}

// ---- As a commander

void ZT_ComboPopupMenu::SetTargetSelf() {
  SetFocus(true);
  Broadcast(kMessageType_Control, kComboMessage_BecameTarget);
}

void ZT_ComboPopupMenu::StopBeingTargetSelf() {
  SetFocus(false);
  Broadcast(kMessageType_Control, kComboMessage_StoppedBeingTarget);
}

int16_t ZT_ComboPopupMenu::DoMenuCommand(int32_t command) {
  const std::optional<gui::EditAction> action = ZT_EditActionOf(command);
  // Redo goes to the base class although it counts as an edit action, here and in
  // UpdateMenuStatus.
  if (!action || command == kCmd_Redo) return ZT_M_Commander::DoMenuCommand(command);
  Combo().edit(*action);
  return kCommandHandled;
}

void ZT_ComboPopupMenu::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (!ZT_EditActionOf(command) || command == kCmd_Redo) return ZT_M_Commander::UpdateMenuStatus(command, enabler);
  // Undo needs something to undo; the other edit commands are enabled regardless of selection or
  // clipboard.
  if (enabler && (command != kCmd_Undo || Combo().canUndo())) enabler->EnableMenuCommand(command);
}
