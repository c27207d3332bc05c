/*
 * Shows a modal dialog that asks for a server's address and up to two further texts.
 * askForRemoteAddress builds the dialog and runs it; InitDialog fills in the remembered address
 * and hides the fields nobody asked for. What was entered is copied out in ExitDialog, and only on
 * confirmation, so cancelling leaves the caller's strings and the remembered address as they were.
 */
#include "access/assets/stores/remote_address_dialog.h"

#include "base/resources/module_resources.h"
#include "base/text/system_string.h"
#include "interfaces/options/options.h"
#include "services/network/remote_address_popup.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/dialogs/modal_dialog.h"

namespace assets {
namespace {

constexpr GUID kLastAddressOption = "79B40E30-53B6-11D3-9F12-0080AD783050"_guid;
constexpr uint32_t kAddressMissingText = 109;

// The two text pointers do double duty: they say where the answers go, and a null one means that
// its field is not shown. They belong to the caller and must outlive the dialog.
class CSelectRemoteAddressDlg final : public CUI_Dialog {
 public:
  CSelectRemoteAddressDlg(IOptions* options, IConnectionManager* connections, CXString* firstText, CXString* secondText)
      : CUI_Dialog(nullptr, "Dlg SelectRemoteAddress", &GetModuleRsrcFile()->module),
        options_(options),
        firstText_(firstText),
        secondText_(secondText),
        popup_(connections, false) {}

  CXString GetAddress() const { return address_; }

  bool InitDialog() override {
    auto* menu = GetItemPane<CUI_PopupMenu>(kAddress);
    // Without the address menu the dialog would be useless, so it does not open at all.
    if (!menu || !popup_.initialize(menu)) return false;
    char16_t* last = nullptr;
    // With no options or no stored value, address_ stays empty and the user starts with a blank
    // field.
    if (options_ && SUCCEEDED(options_->getOptionStringValue(kLastAddressOption, &last)))
      address_ = UStringPtr(last).get();
    popup_.setAddressText(address_);
    // Each label is shown or hidden together with its field, so no label is left standing alone.
    for (const Item item : {kFirstText, kFirstLabel}) ShowHideItem(item, firstText_ != nullptr);
    for (const Item item : {kSecondText, kSecondLabel}) ShowHideItem(item, secondText_ != nullptr);
    return true;
  }

  void EnableButtons() override {
    // The first text is required when it is shown, whereas the second may stay empty. An address
    // with an empty first text keeps OK disabled; an address with an empty second text does not.
    EnableItem(kDialogOK, !popup_.getAddressText().isEmpty() && (!firstText_ || !GetItemText(kFirstText).isEmpty()));
    popup_.CheckServers();
  }

  void ListenForMessage(ZT_Message& message) override {
    const bool confirmed = clickedItem(message) == kDialogOK;
    // OK without an address gets a message and is not passed on to CUI_Dialog, so the dialog stays
    // open for another try.
    if (confirmed && popup_.getAddressText().isEmpty()) {
      dlgMessageBox(nullptr, GetModuleRsrcFile(), kAddressMissingText);
    } else {
      CUI_Dialog::ListenForMessage(message);
    }
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    // Kept in a member because the caller reads it through GetAddress after the modal run is over.
    address_ = popup_.getAddressText();
    if (firstText_) *firstText_ = GetItemText(kFirstText);
    if (secondText_) *secondText_ = GetItemText(kSecondText);
    if (options_) options_->setOptionStringValue(kLastAddressOption, address_.data());
  }

 private:
  // These numbers must match the items of the dialog resource named in the constructor.
  enum Item : int32_t { kFirstText = 201, kSecondText = 202, kFirstLabel = 203, kSecondLabel = 204, kAddress = 205 };

  IOptions* const options_;
  CXString* const firstText_;
  CXString* const secondText_;
  CRemoteAddressPopup popup_;
  CXString address_;
};

}  // namespace

bool askForRemoteAddress(IOptions* options, IConnectionManager* connections, CXString* address, CXString* firstText,
                         CXString* secondText) {
  bool confirmed = false;
  // The lambda writes to this function's locals by reference, so it has to be finished before the
  // function returns.
  whereWindowsAre([&] {
    // With nobody to ask, confirmed stays false, which the caller cannot tell from a cancelled
    // dialog.
    if (!CUI_Dialog::CanAskUser()) return;
    CSelectRemoteAddressDlg dialog(options, connections, firstText, secondText);
    confirmed = dialog.DoModalDialog() == kDialogOK;
    if (confirmed && address) *address = dialog.GetAddress();
  });
  return confirmed;
}

}  // namespace assets
