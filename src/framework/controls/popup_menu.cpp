#include "framework/controls/popup_menu.h"

#include "framework/controls/control_support.h"
#include "framework/controls/static_text.h"
#include "framework/menus/menu.h"
#include "platform/gui/combo_widget.h"

namespace {

constexpr ZT_Point kLabelOffset(0, 4);
/// The list's borders and arrow.
constexpr ZT_Size kEmptySize(47, 20);

}  // namespace

void ZT_FillListFromMenu(gui::ComboWidget& list, const ZT_Menu* menu) {
  list.clear();
  for (int16_t item = 1; menu && item <= menu->GetNumberItems(); ++item) {
    CXString text;
    menu->GetItemTextIdx_Unicode(item, &text);
    menu->IsSeparator(item) ? list.insertSeparator(item - 1) : list.insert(item - 1, text);
  }
}

ZT_PopupMenu::ZT_PopupMenu(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, ZT_Menu* menu,
                           int16_t titleWidth)
    : ZT_PlatformControl(superview, info, title), titleWidth_(std::max<int16_t>(titleWidth, 0)) {
  keysGoToControl_ = true;
  AdoptWindow(std::make_unique<gui::ComboWidget>(nullptr, gui::ComboKind::kList));
  if (titleWidth_ > 0 && superview) {
    label_ =
        (new ZT_StaticText(superview, {location_, ZT_ZERO_SIZE, info.visible}, title))->GetPlatformWindow()->weak();
  }
  PlaceParts();
  AttachMenu(menu, false);
  Combo().setCurrent(0);
  value_ = GetControlVal();
}

ZT_PopupMenu::~ZT_PopupMenu() = default;

gui::ComboWidget& ZT_PopupMenu::Combo() const { return static_cast<gui::ComboWidget&>(*GetPlatformWindow()); }

// ---- Items

void ZT_PopupMenu::AttachMenu(ZT_Menu* menu, bool refresh) {
  const int32_t chosen = Combo().current();
  menu_ = menu;
  ZT_FillListFromMenu(Combo(), menu);
  Combo().setCurrent(chosen);
  minimum_ = 0;
  maximum_ = Combo().count();
  value_ = Combo().current() + 1;
  RefreshIf(refresh);
}

void ZT_PopupMenu::AppendItem_Unicode(const CXString& text, int32_t command, bool refill) {
  if (!menu_) return;
  menu_->AppendItem_Unicode(text, command);
  if (refill) AttachMenu(menu_.get(), false);
}

void ZT_PopupMenu::InsertItem_Unicode(const CXString& text, int32_t command, int16_t afterItem) {
  if (!menu_) return;
  menu_->InsertItem_Unicode(text, command, afterItem);
  AttachMenu(menu_.get(), false);
}

void ZT_PopupMenu::AppendSeperator() {
  if (menu_) InsertSeperator(menu_->GetNumberItems());
}

void ZT_PopupMenu::InsertSeperator(int16_t afterItem) {
  if (!menu_) return;
  menu_->InsertSeperator(afterItem);
  AttachMenu(menu_.get());
}

void ZT_PopupMenu::RemoveItem(int16_t item) {
  if (!menu_) return;
  menu_->RemoveItem(item);
  AttachMenu(menu_.get());
}

void ZT_PopupMenu::RemoveAllItems() {
  if (!menu_) return;
  menu_->RemoveAllItems();
  minimum_ = maximum_ = value_ = 0;
}

// ---- The value

int16_t ZT_PopupMenu::GetControlVal() const { return static_cast<int16_t>(Combo().current() + 1); }

void ZT_PopupMenu::SetControlVal(int16_t value, bool broadcast) {
  Combo().setCurrent(value - 1);
  ZT_Control::SetControlVal(value, broadcast);
}

CXString ZT_PopupMenu::GetSelectionAsString_Unicode() const {
  CXString text;
  if (menu_ && GetControlVal() >= 1) menu_->GetItemTextIdx_Unicode(GetControlVal(), &text);
  return text;
}

gui::Result ZT_PopupMenu::HandleWinProcMessage(const gui::Message& message) {
  if (message.code != gui::MessageCode::kCommand || !message.source) {
    return ZT_PlatformControl::HandleWinProcMessage(message);
  }
  OnControlClicked(kControlPart_None);
  return 0;
}

// ---- The list and its label

ZT_Size ZT_PopupMenu::GetMinSize() { return kEmptySize + ZT_Size(controls::labelWidth(*this, GetTitle()), 0); }

ZT_Size ZT_PopupMenu::GetBestSize() {
  int32_t widest = 0;
  for (int32_t index = 0; index < Combo().count(); ++index) {
    widest = std::max(widest, controls::labelWidth(*this, Combo().textAt(index)));
  }
  return GetMinSize() + ZT_Size(widest, 0);
}

void ZT_PopupMenu::PlaceParts() {
  Combo().move(location_ + ZT_Point(titleWidth_, 0));
  Combo().resize(size_ - ZT_Size(titleWidth_, 0));
  if (ZT_Pane* label = FromWindow(label_.lock().get())) {
    label->SetPortBoundsRect({location_ + kLabelOffset, ZT_Size(titleWidth_, Height())}, true);
  }
}

void ZT_PopupMenu::OnSetSize(const ZT_Size& size) {
  ZT_PlatformControl::OnSetSize(size);
  PlaceParts();
}

void ZT_PopupMenu::OnSetLocation(const ZT_Point& location, bool refresh) {
  ZT_PlatformControl::OnSetLocation(location, refresh);
  PlaceParts();
}

void ZT_PopupMenu::TellLabel(void (ZT_Pane::*action)()) {
  if (ZT_Pane* label = FromWindow(label_.lock().get())) (label->*action)();
}

void ZT_PopupMenu::ShowSelf() {
  ZT_PlatformControl::ShowSelf();
  TellLabel(&ZT_Pane::Show);
}

void ZT_PopupMenu::HideSelf() {
  ZT_PlatformControl::HideSelf();
  TellLabel(&ZT_Pane::Hide);
}

void ZT_PopupMenu::EnableSelf() {
  ZT_PlatformControl::EnableSelf();
  TellLabel(&ZT_Pane::Enable);
}

void ZT_PopupMenu::DisableSelf() {
  ZT_PlatformControl::DisableSelf();
  TellLabel(&ZT_Pane::Disable);
}
