#include "access/database/database_dialogs.h"

#include <algorithm>

#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "framework/text/text_field.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

class CEngineSelectorDialog final : public CUI_Dialog {
 public:
  explicit CEngineSelectorDialog(std::span<const InstalledEngine> engines)
      : CUI_Dialog(nullptr, u"Dlg SelectEngine", &GetModuleRsrcFile()->module), engines_(engines) {}

  std::optional<CLSID> selectedEngine() const { return selected_; }

  bool InitDialog() override {
    SetHelpID(u"d_SelEngine");
    auto* menu = GetItemPane<CUI_PopupMenu>(kEngineMenu);
    if (!menu) return false;
    for (const InstalledEngine& engine : engines_) menu->AppendMenuItem_Unicode(engine.name);

    const auto last = std::ranges::find(engines_, CPrefs().getPrefString(kLastEngine), &InstalledEngine::name);
    menu->SetControlVal(static_cast<int16_t>(last == engines_.end() ? 1 : last - engines_.begin() + 1), false);
    return true;
  }

  void ExitDialog(bool ok) override {
    const int32_t index = ok ? GetItemPane<CUI_PopupMenu>(kEngineMenu)->GetControlVal() - 1 : -1;
    if (index < 0 || index >= std::ssize(engines_)) return;
    selected_ = engines_[index].id;
    CPrefs().setPrefString(kLastEngine, engines_[index].name);
  }

  void ListenForMessage(ZT_Message& message) override {
    if (clickedItem(message) == kHelpButton) return ShowDialogHelp();
    CUI_Dialog::ListenForMessage(message);
  }

 private:
  enum Item : int32_t { kHelpButton = 3, kEngineMenu = 5 };
  static constexpr char kLastEngine[] = "LastSelectedEngine";

  const std::span<const InstalledEngine> engines_;
  std::optional<CLSID> selected_;
};

class CDisconnectClientsDlg final : public CUI_Dialog {
 public:
  CDisconnectClientsDlg(int32_t* minutes, CXString* message)
      : CUI_Dialog(nullptr, u"Dlg DisconnectClients", &GetModuleRsrcFile()->module),
        minutes_(minutes),
        message_(message) {}

  bool InitDialog() override {
    SetItemText(kMinutesField, CXString(*minutes_));
    if (auto* field = GetItemPane<ZT_TextField_SingleLine>(kMinutesField)) field->SelectAll();
    FocusItem(kMinutesField);
    return true;
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    *message_ = GetItemText(kMessageField);
    double typed = 0;
    if (GetItemText(kMinutesField).stringToFloat(&typed)) {
      *minutes_ = static_cast<int32_t>(std::clamp(typed, 0.0, kMaxMinutes));
    }
  }

 private:
  enum Item : int32_t { kMinutesField = 4, kMessageField = 5 };
  static constexpr double kMaxMinutes = INT32_MAX / 60;  ///< The delay is sent in seconds.

  int32_t* const minutes_;
  CXString* const message_;
};

}  // namespace

std::optional<CLSID> askForEngine(std::span<const InstalledEngine> engines) {
  CEngineSelectorDialog dialog(engines);
  dialog.DoModalDialog();
  return dialog.selectedEngine();
}

bool askDisconnectParams(int32_t* minutes, CXString* message) {
  *minutes = 1;
  message->clear();
  return CDisconnectClientsDlg(minutes, message).DoModalDialog() == kDialogOK;
}
