// The rows that offer a field's list of values: as a pop-up, as radio buttons and as check boxes.
#include <algorithm>

#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/info/value_list_item.h"
#include "apps/folionix/records/record_menu.h"
#include "apps/folionix/records/shown_record.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "framework/graphics/theme.h"
#include "platform/gui/port.h"
#include "ui/dialogs/controls.h"
#include "ui/list/checkbox_list.h"
#include "ui/list/radio_button_list.h"

namespace info {
namespace {

constexpr int32_t kSwatchWidth = 28;
constexpr int32_t kSwatchGap = 4;
constexpr int32_t kPrintedSwatchWidth = 60;
constexpr int32_t kFewestListLines = 2;

/// A pop-up whose entries may have a patch of colour before their text.
class CInfoPopup final : public CUI_PopupMenu {
 public:
  CInfoPopup(CInfoItem& owner, const ZT_S_PaneInfo& place) : CUI_PopupMenu(&owner, &owner, place, false, false) {
    if (owner.GetField().interpretation == ValueInterpretation::kLabel) SetStyle(kComboPopup_OwnerDrawn);
  }

  bool CanBecomeTarget() override { return CUI_PopupMenu::CanBecomeTarget() && !isClicking(); }

  gui::Result HandleWinProcMessage(const gui::Message& message) override {
    // Qt has given it the keyboard already.
    const bool isPress =
        message.code == gui::MessageCode::kLeftButtonDown || message.code == gui::MessageCode::kLeftDoubleClick;
    const auto* target = isPress ? dynamic_cast<ZT_Pane*>(GetSafeCurrentTarget()) : nullptr;
    if (target && target->GetPlatformWindow()) target->GetPlatformWindow()->setFocus();
    return CUI_PopupMenu::HandleWinProcMessage(message);
  }

  void Clear() {
    RemoveAllMenuItems();
    colors_.clear();
  }

  void Append(const CXString& text, std::optional<gui::Color> color = {}) {
    colors_.push_back(color);
    AppendMenuItem_Unicode(text);
  }

  /// `index` counts from 0.
  std::optional<gui::Color> ColorAt(int32_t index) const {
    return index >= 0 && index < std::ssize(colors_) ? colors_[index] : std::nullopt;
  }

  gui::Result On_WM_DRAWITEM(const gui::Message& message) override {
    if (message.item < 0) return 0;
    gui::Port& port = *message.port;
    const gui::PortStateGuard state(port);
    gui::Rect area = message.area;
    if (message.value) port.fill(area, {theme::accent()});
    area.left += kSwatchGap;
    if (const auto color = ColorAt(message.item)) {
      port.state().pen = {theme::line()};
      port.state().brush = {*color};
      port.drawRectangle({area.left, area.top + 2, area.left + kSwatchWidth, area.bottom - 2});
      area.left += kSwatchWidth + 2 * kSwatchGap;
    }
    port.state().textColor = message.value ? gui::kWhite : theme::text(IsEnabled());
    port.state().textBackground = gui::TextBackground::kTransparent;
    port.drawText(area, GetMenuItemText_Unicode(static_cast<int16_t>(message.item + 1)).view(),
                  {.singleLine = true, .centerVertically = true, .endEllipsis = true});
    return 1;
  }

 private:
  std::vector<std::optional<gui::Color>> colors_;
};

/// One of the entries, or the choice after them, which stands for no value.
class SingleChoiceItem : public ValueListItem {
 public:
  bool IsModified() const override { return Chosen() != storedChoice_; }
  bool IsEmpty() const override { return Chosen() ? !IsEntry(Chosen()) : stored_.differs; }

  void RevertDisplay() override {
    ListChoices();
    storedChoice_ = IsSeveral() ? std::nullopt : std::optional(StoredIndex().value_or(Entries().size()));
    Choose(storedChoice_);
  }

 protected:
  /// A position among the choices; nothing leaves each item with the value that it has.
  using Choice = std::optional<size_t>;
  using ValueListItem::ValueListItem;

  virtual void ListChoices() = 0;
  virtual Choice Chosen() const = 0;
  virtual void Choose(Choice choice) = 0;

  /// Of which the row can show no single one. An import or another program may have given an item several values.
  bool IsSeveral() const { return stored_.differs || stored_.inAll.size() > 1; }
  CXString TextOfSeveral() const {
    return stored_.differs ? moduleString(Text::kValuesDiffer) : DescribeValue(*stored_.value);
  }

  CXString TextOf(size_t index) const {
    if (index == Entries().size()) return moduleString(Text::kNoValue);
    const tValueListEntry& entry = Entries()[index];
    return field_.interpretation == ValueInterpretation::kLabel ? labelName(entry, index) : entry.text;
  }

  CXString PrintText() const override { return Chosen() ? TextOf(*Chosen()) : TextOfSeveral(); }

 private:
  bool IsEntry(Choice choice) const { return choice && *choice < Entries().size(); }
  bool IsInEdit(size_t index) const override { return Chosen() == index; }

  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest&) override {
    const Choice choice = Chosen();
    return !choice || WriteEntry(item, uid, IsEntry(choice) ? choice : std::nullopt);
  }

  void TakeTemplateValue(const CPrefsFieldDef& entry) override {
    const auto ids = IDsOf(entry);
    if (const Choice choice = ids.empty() ? Entries().size() : IndexOf(ids.front())) Choose(choice);
  }

  Choice storedChoice_;
};

class PopupItem final : public SingleChoiceItem {
 public:
  PopupItem(CInfoContents& contents, const tViewFieldInfo& field)
      : SingleChoiceItem(contents, field), popup_(new CInfoPopup(*this, FirstPlace(OneLineEditorHeight()))) {
    SetEditor(popup_, OneLineEditorHeight());
  }

 private:
  void ListChoices() override {
    popup_->Clear();
    if (IsSeveral()) popup_->Append(TextOfSeveral());
    firstEntry_ = popup_->CountItemsInMenu() + 1;
    for (size_t index = 0; index < Entries().size(); ++index) {
      const bool isLabel = field_.interpretation == ValueInterpretation::kLabel;
      popup_->Append(TextOf(index), isLabel ? labelColorOf(Entries()[index]) : std::nullopt);
    }
    popup_->Append(Items().empty() ? CXString() : TextOf(Entries().size()));
  }

  Choice Chosen() const override {
    const int32_t index = popup_->GetControlVal() - firstEntry_;
    return index < 0 ? std::nullopt : Choice(index);
  }

  void Choose(Choice choice) override {
    popup_->SetControlVal(static_cast<int16_t>(choice ? *choice + firstEntry_ : 1), false);
  }

  void PrintValue(gui::Port& port, const gui::Rect& area) const override {
    const auto color = popup_->ColorAt(popup_->GetControlVal() - 1);
    if (!color) return SingleChoiceItem::PrintValue(port, area);
    port.fill(gui::Rect::at({area.left, area.top}, {kPrintedSwatchWidth, field_.font.lineHeight()}), {*color});
  }

  CInfoPopup* const popup_;
  int32_t firstEntry_ = 1;
};

int32_t listHeight(const tViewFieldInfo& field, const ZT_Pane& list) {
  return CUI_CheckboxList::CalcHeightForCheckboxes(list.GetTextTrait(), std::max(field.lines, kFewestListLines));
}

class RadioItem final : public SingleChoiceItem {
 public:
  RadioItem(CInfoContents& contents, const tViewFieldInfo& field)
      : SingleChoiceItem(contents, field), list_(new CUI_RadiobuttonList(this, this, FirstPlace(TextEditorHeight()))) {
    SetEditor(list_, TextEditorHeight());
    SetEditor(list_, listHeight(field, *list_));
  }

  bool ClearsAll() const override { return IsEmpty(); }

 private:
  void ListChoices() override {
    list_->RemoveAllItems();
    if (Items().empty()) return;
    for (size_t index = 0; index <= Entries().size(); ++index) list_->AppendItem_Unicode(TextOf(index));
  }

  Choice Chosen() const override {
    if (list_->CountItems() == 0) return loaded_;
    return list_->GetControlVal() > 0 ? Choice(list_->GetControlVal() - 1) : std::nullopt;
  }

  void Choose(Choice choice) override {
    loaded_ = choice;
    list_->SetControlVal(static_cast<int16_t>(choice && list_->CountItems() > 0 ? *choice + 1 : 0));
  }

  void ShowAccess() override { list_->SetReadOnly(IsReadOnly()); }

  CUI_RadiobuttonList* const list_;
  /// For an empty list, which cannot hold a choice.
  Choice loaded_;
};

class CheckListItem final : public ValueListItem {
 public:
  CheckListItem(CInfoContents& contents, const tViewFieldInfo& field)
      : ValueListItem(contents, field), list_(new CUI_CheckboxList(this, this, FirstPlace(TextEditorHeight()))) {
    SetEditor(list_, TextEditorHeight());
    SetEditor(list_, listHeight(field, *list_));
  }

  bool IsModified() const override { return States() != storedStates_; }
  bool IsEmpty() const override { return std::ranges::count(States(), CUI_CheckboxList::kOff) == list_->CountItems(); }

  void RevertDisplay() override {
    list_->RemoveAllItems();
    for (const tValueListEntry& entry : Entries()) {
      list_->AppendItem_Unicode(entry.text);
      const int16_t box = list_->CountItems();
      if (stored_.inAll.contains(entry.id)) {
        list_->SetItemControlVal(box, CUI_CheckboxList::kOn);
      } else if (stored_.partial || stored_.inSome.contains(entry.id)) {
        list_->SetItemControlMax(box, CUI_CheckboxList::kMixed);
        list_->SetItemControlVal(box, CUI_CheckboxList::kMixed);
      }
    }
    storedStates_ = States();
  }

 private:
  std::vector<int16_t> States() const {
    std::vector<int16_t> states;
    for (int16_t box = 1; box <= list_->CountItems(); ++box) states.push_back(list_->GetItemControlVal(box));
    return states;
  }

  bool IsSettled(const CommonValue& gathered) const override {
    const auto isMixed = [&](const tValueListEntry& entry) { return gathered.inSome.contains(entry.id); };
    return gathered.inAll.empty() && std::ranges::all_of(Entries(), isMixed);
  }

  bool IsInEdit(size_t index) const override { return States()[index] != storedStates_[index]; }
  bool IsAdded(size_t index) const override { return IsInEdit(index) && States()[index] == CUI_CheckboxList::kOn; }

  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest&) override {
    auto ids = std::get<StringListValue>(item.read(uid, BaseType::kStringList).value_or(StringListValue()));
    const std::vector<int16_t> states = States();
    for (size_t index = 0; index < states.size(); ++index) {
      if (states[index] == storedStates_[index] || states[index] == CUI_CheckboxList::kMixed) continue;
      if (states[index] == CUI_CheckboxList::kOff) {
        const ErrorSilencer silence;
        std::erase(ids, IDIn(item.catalog(), Entries()[index]));
        continue;
      }
      const auto id = IDIn(item.catalog(), Entries()[index]);
      if (!id) return false;
      if (std::ranges::count(ids, *id) == 0) ids.push_back(*id);
    }
    return item.write(uid, ids.empty() ? std::nullopt : std::optional<FieldValue>(ids));
  }
  bool MergesEdits() const override { return true; }

  bool ReplacesOtherValues() const override {
    const std::vector<int16_t> states = States();
    for (size_t index = 0; index < states.size(); ++index) {
      if (states[index] == CUI_CheckboxList::kOff && storedStates_[index] != CUI_CheckboxList::kOff) return true;
    }
    return false;
  }

  void TakeTemplateValue(const CPrefsFieldDef& entry) override {
    const auto ids = IDsOf(entry);
    // Somebody may have removed them from the list since.
    if (!ids.empty() && std::ranges::none_of(ids, [&](int32_t id) { return IndexOf(id).has_value(); })) return;
    for (int16_t box = 1; box <= list_->CountItems(); ++box) {
      const bool wanted = std::ranges::count(ids, Entries()[box - 1].id) > 0;
      list_->SetItemControlVal(box, wanted ? CUI_CheckboxList::kOn : CUI_CheckboxList::kOff);
    }
  }

  void ShowAccess() override { list_->SetReadOnly(IsReadOnly()); }

  CXString PrintText() const override {
    CXString text;
    const std::vector<int16_t> states = States();
    for (size_t index = 0; index < states.size(); ++index) {
      if (states[index] == CUI_CheckboxList::kOff) continue;
      if (!text.isEmpty()) text += u", ";
      const CXString& name = Entries()[index].text;
      text += states[index] == CUI_CheckboxList::kMixed ? u"(" + name + u")" : name;
    }
    return text;
  }

  CUI_CheckboxList* const list_;
  std::vector<int16_t> storedStates_;
};

}  // namespace

CInfoItem* makePopupItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new PopupItem(contents, field);
}

CInfoItem* makeRadioItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new RadioItem(contents, field);
}

CInfoItem* makeCheckListItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new CheckListItem(contents, field);
}

}  // namespace info
