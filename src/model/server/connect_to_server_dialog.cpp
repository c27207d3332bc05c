#include "model/server/connect_to_server_dialog.h"

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/security/passwords.h"
#include "base/security/scrambler.h"
#include "base/settings/prefs.h"
#include "framework/controls/combo_popup_menu.h"
#include "model/session/pictara.h"
#include "services/network/remote_address_popup.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr char kAddressPreference[] = "LastUsedAddress";
constexpr char kUserPreference[] = "LastUsedUser";
constexpr char kGuestPreference[] = "LastConnectedAsGuest";
constexpr char kPasswordPreference[] = "LastUsedPassword";
constexpr int32_t kPasswordCapacity = 256;

CXString loadPassword() {
  OwnedHandle scrambled;
  char text[kPasswordCapacity];
  const ErrorSilencer silence;
  const bool loaded = CPrefs().getPrefHdl(kPasswordPreference, scrambled.out()) && scrambled.size() > 0 &&
                      CConnectToServerDialog::DecryptPassword(scrambled.data(), scrambled.size(), text, sizeof text);
  return loaded ? text : "";
}

void storePassword(const CXString* password) {
  uint8_t scrambled[kPasswordCapacity];
  int32_t length = sizeof scrambled;
  if (!password || !CConnectToServerDialog::EncryptPassword(*password, scrambled, &length)) length = 0;
  CPrefs().setPrefBinary(kPasswordPreference, scrambled, length);
}

class CConnectToServerDialogLocal final : public CUI_Dialog {
 public:
  CConnectToServerDialogLocal(CXString& address, CXString& userName, CXString& password)
      : CUI_Dialog(nullptr, "Dlg ConnectToServer", &GetModuleRsrcFile()->module),
        address_(address),
        userName_(userName),
        password_(password) {}

  bool InitDialog() override {
    SetHelpID("d_conServer");
    auto* const menu = GetItemPane<ZT_ComboPopupMenu>(kAddressField);
    if (!menu || !servers_.initialize(menu)) return false;

    const CPrefs prefs;
    const bool remembers = prefs.getPrefBool(CConnectToServerDialog::kRememberPasswordPreference, false);
    if (remembers) SetCheckValue(kRememberBox, kCheckOn);
    if (address_.isEmpty()) {
      servers_.setAddressText(prefs.getPrefString(kAddressPreference));
      SetItemText(kUserField, prefs.getPrefString(kUserPreference));
      SetRadioValue(prefs.getPrefBool(kGuestPreference, false) ? kGuestButton : kNamedUserButton, 1);
      if (remembers) SetItemText(kPasswordField, loadPassword());
    } else {  // The server of a saved collection may not be the last one.
      servers_.setAddressText(address_);
      SetItemText(kUserField, userName_);
      SetItemText(kPasswordField, password_);
      SetRadioValue(userName_.isEmpty() ? kGuestButton : kNamedUserButton, 1);
    }
    filled_ = input();
    EnableButtons();
    if (isComplete() && !isGuest()) FocusItem(kPasswordField);
    return true;
  }

  void EnableButtons() override {
    dropPasswordOfAnother();
    for (const Item item : {kUserField, kPasswordField, kRememberBox}) EnableItem(item, !isGuest());
    EnableItem(kDialogOK, isComplete());
    servers_.CheckServers();
  }

  void ListenForMessage(ZT_Message& message) override {
    const int32_t item = clickedItem(message);
    if (item == kHelpButton) return ShowDialogHelp();
    if (item == kSetupButton) return setUpNetwork();
    if (item != kDialogOK || isComplete()) CUI_Dialog::ListenForMessage(message);
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    dropPasswordOfAnother();
    address_ = servers_.getAddressText();
    userName_ = GetItemText(kUserField);
    password_ = GetItemText(kPasswordField);
    const bool remember = GetCheckValue(kRememberBox) == kCheckOn;

    const CPrefs prefs;
    prefs.setPrefString(kAddressPreference, address_);
    prefs.setPrefString(kUserPreference, userName_);
    prefs.setPrefBool(kGuestPreference, isGuest());
    prefs.setPrefBool(CConnectToServerDialog::kRememberPasswordPreference, remember);
    storePassword(remember ? &password_ : nullptr);
    if (isGuest()) userName_.clear();
  }

 protected:
  /// Servers also answer while the user does nothing.
  void OnIdleSelf(ZT_Event&) override { servers_.CheckServers(); }

 private:
  enum Item : int32_t {
    kHelpButton = 3,
    kSetupButton = 4,
    kAddressField = 6,
    kGuestButton = 7,
    kNamedUserButton = 8,
    kUserField = 9,
    kPasswordField = 10,
    kRememberBox = 11,
  };

  bool isGuest() { return GetRadioValue(kGuestButton) != 0; }
  bool isComplete() {
    return !servers_.getAddressText().isEmpty() && (isGuest() || !GetItemText(kUserField).isEmpty());
  }

  struct Input {
    CXString address;
    CXString userName;
    CXString password;
  };

  Input input() { return {servers_.getAddressText(), GetItemText(kUserField), GetItemText(kPasswordField)}; }

  /// The password that was filled in belongs to one user of one server, and nobody else gets it.
  void dropPasswordOfAnother() {
    if (!filled_) return;
    const Input now = input();
    const bool isForSame = now.address == filled_->address && now.userName == filled_->userName;
    if (now.password == filled_->password && isForSame) return;
    if (now.password == filled_->password) SetItemText(kPasswordField, {});
    filled_.reset();
  }

  void setUpNetwork() {
    if (!CPictara::g_pIConnectionManager || FAILED(CPictara::g_pIConnectionManager->showProtocolSetup())) return;
    servers_.restart();
    servers_.setAddressText(address_);
  }

  CRemoteAddressPopup servers_{CPictara::g_pIConnectionManager, false};
  std::optional<Input> filled_;  ///< Until the user changes it.
  CXString& address_;
  CXString& userName_;
  CXString& password_;
};

}  // namespace

int32_t CConnectToServerDialog::DoConnectToServerDialog(CXString* address, CXString* userName, CXString* password) {
  return runModally<CConnectToServerDialogLocal>(*address, *userName, *password);
}

bool CConnectToServerDialog::GetLoginParams(CXString* address, CXString* userName, CXString* password) {
  return DoConnectToServerDialog(address, userName, password) == kDialogOK;
}

CXString CConnectToServerDialog::GetRememberedPassword(const CXString& address, const CXString& userName) {
  const CPrefs prefs;
  const bool remembered = prefs.getPrefBool(kRememberPasswordPreference, false) &&
                          prefs.getPrefString(kAddressPreference) == address &&
                          prefs.getPrefString(kUserPreference) == userName;
  return remembered ? loadPassword() : CXString();
}

bool CConnectToServerDialog::CompleteLoginOfFile(CXString* address, CXString* userName, CXString* password) {
  *password = GetRememberedPassword(*address, *userName);
  if (userName->isEmpty() || !password->isEmpty()) return true;
  const CPrefs prefs;
  const CXString own = prefs.getPrefString(kUserPreference);
  const bool wasHere =
      prefs.getPrefString(kAddressPreference) == *address && !prefs.getPrefBool(kGuestPreference, false);
  if (wasHere && !own.isEmpty()) {
    *userName = own;
    *password = GetRememberedPassword(*address, own);
  }
  return GetLoginParams(address, userName, password);
}

void CConnectToServerDialog::ReplaceRememberedPassword(const CXString& address, const CXString& userName,
                                                       const CXString& former, const CXString* present) {
  if (!former.isEmpty() && GetRememberedPassword(address, userName) == former) storePassword(present);
}

bool CConnectToServerDialog::EncryptPassword(const CXString& password, void* buffer, int32_t* length) {
  const std::string text = password.toUtf8();
  const OwnedHandle scrambled = OwnedHandle::create();
  if (!scrambled || !uscEncryptText(uscPasswordKey(), text.data(), static_cast<int32_t>(text.size()), scrambled)) {
    return false;
  }
  if (scrambled.size() > *length) return fail(Error::kBadArgument);
  std::ranges::copy(scrambled.bytes(), static_cast<uint8_t*>(buffer));
  *length = scrambled.size();
  return true;
}

bool CConnectToServerDialog::DecryptPassword(const void* scrambled, int32_t length, char* buffer, int32_t capacity) {
  OwnedHandle bytes;
  int32_t size = capacity;
  if (!ummNewHdlFromPtr(scrambled, length, bytes.out()) || !uscDecryptText(uscPasswordKey(), bytes, buffer, &size)) {
    return false;
  }
  if (size >= capacity) return fail(Error::kBadArgument);
  buffer[size] = '\0';
  return true;
}
