#include "model/server/connect_to_server_dialog.h"

#include <map>
#include <mutex>
#include <set>

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/security/passwords.h"
#include "base/security/scrambler.h"
#include "base/settings/prefs.h"
#include "base/values/pack_access.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/text/text_field.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "model/session/pictara.h"
#include "services/network/remote_address_popup.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr char kAddressPreference[] = "LastUsedAddress";
constexpr char kUserPreference[] = "LastUsedUser";
constexpr char kGuestPreference[] = "LastConnectedAsGuest";
constexpr char kPasswordPreference[] = "LastUsedPassword";
/// That of the last user of each server, as a scrambled list.
constexpr char kPasswordsPreference[] = "RememberedPasswords";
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

bool isLastLogOn(const CXString& address, const CXString& userName) {
  const CPrefs prefs;
  return prefs.getPrefString(kAddressPreference) == address && prefs.getPrefString(kUserPreference) == userName;
}

struct RememberedLogOn {
  CXString userName;
  CXString password;
};
/// By their servers. Several people may share an account of the computer, and none gets in as the one before.
using LogOns = std::map<CXString, RememberedLogOn>;

LogOns loadLogOns() {
  using namespace persist_key;
  LogOns logOns;
  OwnedHandle scrambled;
  const ErrorSilencer silence;
  if (!CPrefs().getPrefHdl(kPasswordsPreference, scrambled.out()) || scrambled.size() == 0) return logOns;
  std::vector<uint8_t> plain(scrambled.size());
  int32_t length = scrambled.size();
  if (!uscDecryptText(uscPasswordKey(), scrambled, plain.data(), &length)) return logOns;
  const auto items = packs::listPacks(newPack(std::span(plain).first(length)));
  for (IPack* item : items.value_or(std::vector<CInterfacePtr<IPack>>())) {
    CXString address;
    RememberedLogOn logOn;
    if (packs::read(item, kAddress, &address, kUserName, &logOn.userName, kPassword, &logOn.password)) {
      logOns[address] = logOn;
    }
  }
  return logOns;
}

void storeLogOns(const LogOns& logOns) {
  using namespace persist_key;
  const auto list = newListPack();
  for (const auto& [address, logOn] : logOns) {
    const auto item = packs::record(kAddress, address, kUserName, logOn.userName, kPassword, logOn.password);
    if (!list || !item || FAILED(list->listAppendPack(item))) return;
  }
  const std::vector<uint8_t> plain = packs::bytes(list);
  const OwnedHandle scrambled = OwnedHandle::create();
  if (scrambled && uscEncryptText(uscPasswordKey(), plain.data(), static_cast<int32_t>(plain.size()), scrambled)) {
    CPrefs().setPrefHdl(kPasswordsPreference, scrambled);
  }
}

/// Null forgets it. Servers may refuse several at once.
void rememberLogOn(const CXString& address, const CXString& userName, const CXString* password) {
  static std::mutex changing;
  const std::scoped_lock guard(changing);
  LogOns logOns = loadLogOns();
  logOns.erase(address);
  if (password) logOns[address] = {userName, *password};
  storeLogOns(logOns);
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
    const CXString lastUser = prefs.getPrefString(kUserPreference);
    if (remembers) whoRemember_.insert(lastUser);
    for (const auto& [server, logOn] : loadLogOns()) whoRemember_.insert(logOn.userName);
    if (address_.isEmpty()) {
      servers_.setAddressText(prefs.getPrefString(kAddressPreference));
      SetItemText(kUserField, lastUser);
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
    if (isComplete() && !isGuest()) {
      // Whoever types his password although it is remembered does not type it before that one.
      if (auto* const field = GetItemPane<ZT_TextField_SingleLine>(kPasswordField)) field->SelectAll();
      FocusItem(kPasswordField);
    }
    return true;
  }

  void EnableButtons() override {
    dropPasswordOfAnother();
    proposeTick();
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
    proposeTick();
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
    if (!remember && isTicked_) storeLogOns({});  // The user takes back what he has said.
    if (!isGuest()) rememberLogOn(address_, userName_, remember ? &password_ : nullptr);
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
    if (now.password == filled_->password) {
      SetItemText(kPasswordField, {});
    } else {
      replaceByWhatWasTyped(now.password);
    }
    filled_.reset();
  }

  /// Nobody sees where among the dots he has clicked, and what he types there is his whole password.
  void replaceByWhatWasTyped(const CXString& password) {
    auto* const field = GetItemPane<ZT_TextField_SingleLine>(kPasswordField);
    if (!field || password.length() <= filled_->password.length()) return;
    const uint32_t count = password.length() - filled_->password.length();
    const auto end = static_cast<uint32_t>(field->GetSelection().end);
    if (end < count || password.substring(0, end - count) + password.substring(end) != filled_->password) return;
    field->SetText_Unicode(password.substring(end - count, count));
    field->SetSelection(static_cast<int32_t>(count), static_cast<int32_t>(count));
  }

  /// Whoever logs on at a colleague's computer leaves his password there only if he ticks the box himself.
  void proposeTick() {
    const bool isOwn = whoRemember_.contains(GetItemText(kUserField));
    if (std::exchange(isTicked_, isOwn) != isOwn) SetCheckValue(kRememberBox, isOwn ? kCheckOn : kCheckOff);
  }

  void setUpNetwork() {
    if (!CPictara::g_pIConnectionManager || FAILED(CPictara::g_pIConnectionManager->showProtocolSetup())) return;
    servers_.restart();
    servers_.setAddressText(address_);
  }

  CRemoteAddressPopup servers_{CPictara::g_pIConnectionManager, false};
  std::optional<Input> filled_;  ///< Until the user changes it.
  /// Those who have ticked the box. Many people have one name at each server.
  std::set<CXString> whoRemember_;
  bool isTicked_ = false;  ///< As it was proposed for the present name.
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

std::optional<CXString> CConnectToServerDialog::GetRememberedPassword(const CXString& address,
                                                                      const CXString& userName) {
  const LogOns logOns = loadLogOns();
  if (const auto known = logOns.find(address); known != logOns.end() && known->second.userName == userName) {
    return known->second.password;
  }
  // Earlier versions kept only that one, which a guest leaves empty.
  const CXString last = isLastLogOn(address, userName) ? loadPassword() : CXString();
  return last.isEmpty() ? std::nullopt : std::optional(last);
}

bool CConnectToServerDialog::CompleteLoginOfFile(CXString* address, CXString* userName, CXString* password) {
  const auto remembered = GetRememberedPassword(*address, *userName);
  *password = remembered.value_or(CXString());
  if (userName->isEmpty() || remembered) return true;
  const CPrefs prefs;
  const CXString own = prefs.getPrefString(kUserPreference);
  if (isLastLogOn(*address, own) && !prefs.getPrefBool(kGuestPreference, false) && !own.isEmpty()) {
    *userName = own;
    *password = GetRememberedPassword(*address, own).value_or(CXString());
  }
  return GetLoginParams(address, userName, password);
}

void CConnectToServerDialog::ReplaceRememberedPassword(const CXString& address, const CXString& userName,
                                                       const CXString& former, const CXString* present) {
  if (GetRememberedPassword(address, userName) != former) return;
  rememberLogOn(address, userName, present);
  if (isLastLogOn(address, userName)) storePassword(present);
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
