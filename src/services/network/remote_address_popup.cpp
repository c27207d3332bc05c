#include "services/network/remote_address_popup.h"

#include "base/error/error.h"
#include "base/time/time_value.h"
#include "framework/controls/combo_popup_menu.h"
#include "interfaces/database/server_databases.h"
#include "services/utilities/identifiers.h"

CRemoteAddressPopup::CRemoteAddressPopup(IConnectionManager* connections, bool onlyMarked)
    : connections_(connections), onlyMarked_(onlyMarked) {}

bool CRemoteAddressPopup::initialize(ZT_ComboPopupMenu* menu) {
  menu_ = menu;
  lastUpdate_ = 0;
  interval_ = kShortestInterval;
  return restart();
}

bool CRemoteAddressPopup::restart() {
  servers_.removeAll();
  if (menu_) menu_->RemoveAllMenuItems();
  const ErrorSilencer silence;
  if (!connections_ || FAILED(connections_->searchServers(CLSID_DBManagerServer, &search_))) search_ = kNoSearch;
  return true;
}

CXString CRemoteAddressPopup::getAddressText() const { return menu_ ? menu_->GetText_Unicode() : CXString(); }

void CRemoteAddressPopup::setAddressText(const CXString& text) {
  // Setting the same text would move the caret of a user who is typing.
  if (menu_ && text != getAddressText()) menu_->SetText_Unicode(text);
}

void CRemoteAddressPopup::CheckServers() {
  if (!menu_ || search_ == kNoSearch) return;
  const ErrorSilencer silence;
  addNextServer();
  UpdateServerList();
}

void CRemoteAddressPopup::addNextServer() {
  constexpr uint32_t kServiceTimeoutMs = 1;
  const auto results = connections_.as<IConnectionManager7>();
  bool hasThread = false;
  if (const auto threads = connections_.as<IConnectionManager4>()) threads->hasIOThread(&hasThread);
  if (!results || (!hasThread && FAILED(connections_->service(kServiceTimeoutMs)))) return;

  CXString name;
  uint32_t addressNumber = 0;
  uint32_t flags = 0;
  if (FAILED(results->getNextServer(search_, &name, &addressNumber, &flags))) return;
  if ((onlyMarked_ && !(flags & kServerOffersClass)) || name.isEmpty() || servers_.contains(name)) return;
  const CXString typed = getAddressText();
  servers_.put(name, addressNumber);
  appendEntry(name, addressNumber);
  setAddressText(typed);
}

void CRemoteAddressPopup::appendEntry(const CXString& name, intptr_t addressNumber) {
  menu_->InsertMenuItem_Unicode(name, menu_->CountItemsInMenu());
  menu_->SetItemData(menu_->CountItemsInMenu(), addressNumber);
}

void CRemoteAddressPopup::UpdateServerList() {
  if (interval_ > kLongestInterval || oiuCurrentTime() - lastUpdate_ < interval_) return;
  int16_t entry = 1;
  for (int16_t left = menu_->CountItemsInMenu(); left > 0; --left) {
    const CXString address = menu_->GetMenuItemText_Unicode(entry);
    const CXString name = isIPAddress(address.toUtf8()) ? findName(address) : address;
    if (name == address) {
      ++entry;
      continue;
    }
    const CXString typed = getAddressText();
    const intptr_t addressNumber = menu_->GetItemData(entry);
    menu_->RemoveMenuItem(entry);
    appendEntry(name, addressNumber);
    setAddressText(typed);
  }
  lastUpdate_ = oiuCurrentTime();
}

CXString CRemoteAddressPopup::findName(const CXString& address) {
  const auto resolver = connections_.as<IConnectionMgrServices>();
  CXString name;
  if (!resolver || FAILED(resolver->addressToName(address, &name))) {
    name = address;
    ++interval_;
  } else if (name != address && !leadsTo(name, address)) {
    name = address;
    interval_ = kLongestInterval;  // The answer may have taken long, and will be the same.
  }
  interval_ = name == address ? interval_ + 1 : kShortestInterval;
  return name;
}

/// Many networks name their machines in one direction only, or by what had the address before.
bool CRemoteAddressPopup::leadsTo(const CXString& name, const CXString& address) const {
  const auto resolver = connections_.as<IConnectionMgrServices2>();
  CXString wanted;
  CXString found;
  return resolver && SUCCEEDED(resolver->resolveAddress(address, &wanted)) &&
         SUCCEEDED(resolver->resolveAddress(name, &found)) && found == wanted;
}
