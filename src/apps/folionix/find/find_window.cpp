// The find window's life, rows, settings and commands.
#include "apps/folionix/find/find_window.h"

#include <algorithm>

#include "apps/folionix/find/texts.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/util/ampersand.h"
#include "framework/controls/native_button.h"
#include "framework/events/event.h"
#include "framework/menus/menu_enabler.h"
#include "framework/text/text_field.h"
#include "framework/windows/mdi_main_window.h"
#include "model/collection/multi_catalog_collection.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/helpers/windows.h"

using namespace finding;

namespace {

constexpr int32_t kUsualPosition = 100;

ZT_S_WindowProperty windowProperty() {
  ZT_S_WindowProperty property({ZT_ZERO_POINT, ZT_S_WindowProperty::kDefaultMinSize}, kWindowLayer_Regular);
  property.zoomable = property.minimizable = false;
  property.SetType(kWindowKind_Palette);
  property.style |= kWindowStyle_SizingBorder;
  return property;
}

CXString titleFor(const CCollectionWindow& owner, LayoutKind table) {
  const Text title = table == LayoutKind::kRecords ? Text::kFindRecordsTitle : Text::kFindCategoriesTitle;
  return CXString::formatted(moduleString(title), owner.GetCollectionTitle());
}

bool hasAccessKey(const CXString& title, char16_t key) {
  const char16_t* mark = uFindPositionOfSingleAmpersandPrefix(title.data());
  return mark && CXString(mark[1]).equals(CXString(key), kCompareIgnoreCase);
}

}  // namespace

CFindWindow::CFindWindow(CCollectionWindow* owner, LayoutKind table)
    : ZT_Window(owner, windowProperty(), titleFor(*owner, table), true, ZT_MDIMainWindow::Instance()),
      owner_(owner),
      scope_(owner->GetCollection(), table) {}

CFindWindow::~CFindWindow() { rows_.clear(); }

CFindWindow* CFindWindow::Create(CCollectionWindow* owner, LayoutKind table) {
  std::unique_ptr<CFindWindow> window(new CFindWindow(owner, table));
  return window->FinishCreate() ? window.release() : nullptr;
}

void CFindWindow::Present() {
  Select();
  FocusQuery();
}

void CFindWindow::CleanupWindowContent() {
  SaveSettings();
  CleanupWindowContentFinished();
}

// ---- Settings

FindSettings CFindWindow::Settings() const { return {scope_.collection()->peekPictaraSession(), scope_.table()}; }

void CFindWindow::RestoreSettings() {
  const ErrorSilencer silence;
  const FindSettings settings = Settings();
  const auto method = static_cast<uint32_t>(settings.GetLRUValue(settings.choiceKey("search.method"), 0));
  GetButton(static_cast<Item>(kReplaceFound + std::min<uint32_t>(method, kExtendFound - kReplaceFound)))
      .SetControlVal(1);
  GetButton(settings.GetLRUValue(settings.choiceKey("new.collection"), 0) ? kInNewWindow : kInSameWindow)
      .SetControlVal(1);
  complexField_->SetText_Unicode(settings.GetLRUText(settings.windowKey("complex.query")));
  complex_ = settings.GetLRUValue(settings.windowKey("view.complex"), 0) == 1;
  SetQueryText(settings.GetLRUText(settings.windowKey("query")));

  const gui::Rect screen = workAreaOfMainWindow();
  ZT_Point place(settings.GetLRUValue(settings.windowKey("pos.x"), screen.left + kUsualPosition),
                 settings.GetLRUValue(settings.windowKey("pos.y"), screen.top + kUsualPosition));
  AdjustWindowPosToScreen(this, &place);
  FitToScreen(place);
}

void CFindWindow::SaveSettings() {
  FindSettings settings = Settings();
  settings.SetLRUValue(settings.choiceKey("search.method"), methods_.GetOnButton() - 1);
  settings.SetLRUValue(settings.choiceKey("new.collection"), GetButton(kInNewWindow).GetControlVal());
  settings.SetLRUValue(settings.windowKey("view.complex"), complex_);
  settings.SetLRUValue(settings.windowKey("pos.x"), GetSavableLocation().h());
  settings.SetLRUValue(settings.windowKey("pos.y"), GetSavableLocation().v());
}

// ---- Rows

CFindCondition& CFindWindow::InsertCondition(int32_t index, const CFindCondition* source) {
  auto row = std::make_unique<CFindCondition>(*this, scope_, rowFrames_,
                                              [this](CFindCondition& focused) { OnRowFocused(focused); });
  if (source) row->CopyFrom(*source);
  rows_.insert(rows_.begin() + index, std::move(row));
  Arrange();
  return *rows_[index];
}

void CFindWindow::RemoveCondition(int32_t index) {
  const auto removed = std::move(rows_.at(index));
  rows_.erase(rows_.begin() + index);
  current_ = std::min(current_ - (index < current_), CountConditions() - 1);
  Arrange();
  FocusQuery();
}

bool CFindWindow::SetQueryText(const CXString& text) {
  Conditions conditions;
  const bool understood = readConditions(scope_, text, &conditions);
  if (conditions.empty()) conditions.push_back(newCondition(*scope_.defaultField()));
  const auto old = std::exchange(rows_, {});
  current_ = 0;
  for (const Condition& condition : conditions) InsertCondition(CountConditions(), nullptr).Set(condition);
  FocusQuery();
  return understood;
}

void CFindWindow::OnRowFocused(const CFindCondition& row) {
  const auto found = std::ranges::find(rows_, &row, &std::unique_ptr<CFindCondition>::get);
  const auto index = static_cast<int32_t>(found - rows_.begin());
  if (found != rows_.end() && std::exchange(current_, index) != index) PlaceRowButtons();
}

void CFindWindow::FocusRow(int32_t index, CFindCondition::Part part) {
  CFindComboBox* popup = &rows_[index]->GetPart(part);
  if (popup->GetVisibleState() == kTriState_Off) popup = &rows_[index]->GetPart(CFindCondition::kField);
  SetLatentTarget(popup);
  if (GetVisibleState() == kTriState_On) SwitchTarget(popup);
  popup->SelectEditAll();
  OnRowFocused(*rows_[index]);
}

void CFindWindow::FocusQuery() {
  if (!complex_) return FocusRow(current_, CFindCondition::kValue);
  SetLatentTarget(complexField_);
  if (GetVisibleState() == kTriState_On) SwitchTarget(complexField_);
}

auto CFindWindow::ReadRows() -> std::optional<Conditions> {
  Conditions conditions;
  for (int32_t index = 0; index < CountConditions(); ++index) {
    const auto condition = rows_[index]->Read();
    if (!condition) {
      FocusRow(index, CFindCondition::kValue);
      return std::nullopt;
    }
    conditions.push_back(*condition);
  }
  return conditions;
}

auto CFindWindow::ReadValidRows() const -> Conditions {
  const ErrorSilencer silence;
  Conditions conditions;
  for (const auto& row : rows_) {
    if (const auto condition = row->Read()) conditions.push_back(*condition);
  }
  return conditions;
}

std::optional<QueryText> CFindWindow::GetQueryText() {
  if (complex_) return QueryText{complexField_->GetTextAsString_Unicode(), true};
  const auto conditions = ReadRows();
  if (!conditions) return std::nullopt;
  return QueryText{queryText(*conditions, QueryForm::kStored), false};
}

void CFindWindow::SetComplexView(bool complex) {
  if (std::exchange(complex_, complex) == complex) return;
  const CXString rows = queryText(ReadValidRows(), QueryForm::kComplex);
  const CXString text = complexField_->GetTextAsString_Unicode();
  if (text == rows || (complex && text.isEmpty())) {
    // The rows may change while the text is out of sight. Only what somebody has written stays beside them.
    complexField_->SetText_Unicode(complex ? rows : CXString());
  } else {
    // This is another query, and must not replace the one that was shown before.
    lastQueryName_ = lastFileName_ = {};
  }
  Arrange();
  FocusQuery();
  if (complex) complexField_->SelectAll();
}

// ---- Commands

std::optional<bool> CFindWindow::CanDo(int32_t command) const {
  if (command == kCmd_Close || command == kCmd_CloseWindow) return true;
  if (command == kCmd_InsertConditionAbove || command == kCmd_InsertConditionBelow) return !complex_;
  if (command == kCmd_RemoveCondition) return !complex_ && CountConditions() > 1;
  // Keys that edit must not reach the owner's records.
  if (command == kCmd_Clear || command == kCmd_Cut || command == kCmd_Paste) return false;
  return std::nullopt;
}

CCollectionWindow* CFindWindow::FindWindowBefore() const {
  const CApplication* const application = CApplication::Instance();
  CCollectionWindow* const front = application ? application->GetFrontCollectionWindow() : nullptr;
  return front == owner_ ? nullptr : front;
}

void CFindWindow::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  const auto possible = CanDo(command);
  if (CCollectionWindow* const other = possible ? nullptr : FindWindowBefore()) {
    return other->UpdateMenuStatus(command, enabler);
  }
  if (!possible) return ZT_Window::UpdateMenuStatus(command, enabler);
  if (*possible) enabler->EnableMenuCommand(command);
}

int16_t CFindWindow::DoMenuCommand(int32_t command) {
  const auto possible = CanDo(command);
  if (CCollectionWindow* const other = possible ? nullptr : FindWindowBefore()) return other->DoMenuCommand(command);
  if (!possible) return ZT_Window::DoMenuCommand(command);
  if (!*possible) return kCommandHandled;
  if (command == kCmd_Close || command == kCmd_CloseWindow) return ZT_Window::DoMenuCommand(kCmd_Close);
  if (command == kCmd_RemoveCondition) {
    RemoveCondition(current_);
  } else {
    const int32_t index = current_ + (command == kCmd_InsertConditionBelow);
    InsertCondition(index, rows_[current_].get());
    FocusRow(index, CFindCondition::kJoin);
  }
  return kCommandHandled;
}

void CFindWindow::ListenForMessage(ZT_Message& message) {
  if (message.GetType() != kMessageType_Control || IsCloseInProgress()) return;
  switch (message.GetMessage()) {
    case kInsertAbove:
      DoMenuCommand(kCmd_InsertConditionAbove);
      break;
    case kInsertBelow:
      DoMenuCommand(kCmd_InsertConditionBelow);
      break;
    case kRemove:
      DoMenuCommand(kCmd_RemoveCondition);
      break;
    case kHelp:
      dlgShowDialog(kDlgIconNone, moduleString(complex_ ? Text::kComplexViewHelp : Text::kSimpleViewHelp), kDlgOK);
      break;
    case kToggleView:
      SetComplexView(!complex_);
      break;
    case kFindAll:
      FindAll();
      break;
    case kFind:
      DoFind();
      break;
  }
}

bool CFindWindow::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == gui::kKeyEscape) {
    DoMenuCommand(kCmd_Close);
  } else if (key == gui::kKeyReturn && event.IsShiftKeyDown()) {
    FindAll();
  } else if (key == gui::kKeyReturn) {
    DoFind();
  } else if (key == gui::kKeyTab) {
    return ZT_Window::OnKeyDown(key, event);
  }
  // The owner would take any other key as meant for its records.
  return key == gui::kKeyEscape || key == gui::kKeyReturn;
}

ZT_E_KEY_NOTICE CFindWindow::OnAltKeyPressedWnd(const gui::Message& message) {
  if (message.code != gui::MessageCode::kSysKeyDown) return ZT_E_KEY_NOTICE::kIgnored;
  for (const auto& [item, button] : buttons_) {
    if (!button->CanBecomeTarget() || !hasAccessKey(button->GetTitle(), message.key)) continue;
    SwitchTarget(button);
    button->OnControlClicked(kControlPart_None);
    return ZT_E_KEY_NOTICE::kNoticed;
  }
  return ZT_E_KEY_NOTICE::kIgnored;
}
