// The dialog in which the user chooses the port on which servers are sought.
#include <charconv>

#include "base/config/common_preferences.h"
#include "base/config/config_keys.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "components/network/tcp_protocol.h"
#include "framework/text/text_field.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

enum class SetupError : int32_t { kNotSaved = 96 };

class CTCPSetupDialog final : public CUI_Dialog {
 public:
  CTCPSetupDialog() : CUI_Dialog(nullptr, "Dlg TCPSetup", &GetModuleRsrcFile()->module) {}

  /// Nothing unless the field holds a port number.
  std::optional<uint16_t> port() {
    const std::string text = GetItemText(kPortField).trimmed().toUtf8();
    uint16_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool valid = error == std::errc() && end == text.data() + text.size() && number != 0;
    return valid ? std::optional(number) : std::nullopt;
  }

  bool InitDialog() override {
    ShowPort(CCommonPreferences::getClientPort());
    return true;
  }

  void EnableButtons() override { EnableItem(kDialogOK, port().has_value()); }

  void ListenForMessage(ZT_Message& message) override {
    const int32_t item = clickedItem(message);
    if (item == kDefaultPortButton) return ShowPort(CCommonPreferences::getDefaultPort());
    // Return may follow the last digit before the button has been disabled.
    if (item != kDialogOK || port()) CUI_Dialog::ListenForMessage(message);
  }

 private:
  enum Item : int32_t { kPortField = 3, kDefaultPortButton = 4 };

  void ShowPort(uint16_t port) {
    SetItemText(kPortField, CXString::fromNumber(port));
    if (auto* field = GetItemPane<ZT_TextField_SingleLine>(kPortField)) field->SelectAll();
  }
};

/// The next start takes the port from the configuration file, so a port that did not get there is taken back.
bool storePort(uint16_t port) {
  const uint16_t previous = CCommonPreferences::getClientPort();
  const std::string_view name = config::kPortNumber.preference;
  if (CPrefs().setPrefInteger(name, port) && CCommonPreferences::save()) return true;
  CPrefs().setPrefInteger(name, previous);
  return fail(SetupError::kNotSaved);
}

}  // namespace

HRESULT CNetworkProtoTCP::showSetup() {
  std::optional<uint16_t> port;
  whereWindowsAre([&port] {
    if (!CUI_Dialog::CanAskUser()) return;
    CTCPSetupDialog dialog;
    if (dialog.DoModalDialog() == kDialogOK) port = dialog.port();
  });
  return toResult(port && storePort(*port));
}
