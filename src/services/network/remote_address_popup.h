// Fills the menu of an address field with the catalog servers that answer on the local network, and replaces their
// numeric addresses by names. The field itself keeps its text: passwords and lost connections are known by the address
// with which somebody has logged on. Main thread only.
#pragma once

#include "base/containers/sparse_array.h"
#include "base/text/cxstring.h"
#include "interfaces/network/connection_manager.h"
#include "platform/com/interface_ptr.h"

class ZT_ComboPopupMenu;

class CRemoteAddressPopup {
 public:
  /// With `onlyMarked`, a server is listed only when it says that it serves catalogs.
  CRemoteAddressPopup(IConnectionManager* connections, bool onlyMarked);

  /// Starts the search. The menu must outlive this object's use.
  bool initialize(ZT_ComboPopupMenu* menu);
  bool restart();
  CXString getAddressText() const;
  void setAddressText(const CXString& text);
  /// To be called again and again; each call adds at most one server.
  void CheckServers();

 private:
  static constexpr int32_t kNoSearch = -1;
  /// Seconds between attempts to find names. They get rarer while they find none, and end after the longest.
  static constexpr uint32_t kShortestInterval = 3;
  static constexpr uint32_t kLongestInterval = 30;

  void addNextServer();
  void appendEntry(const CXString& name, intptr_t addressNumber);
  void UpdateServerList();
  CXString findName(const CXString& address);
  bool leadsTo(const CXString& name, const CXString& address) const;

  CInterfacePtr<IConnectionManager> connections_;
  const bool onlyMarked_;
  CStringIndexedArray_CI<uint32_t> servers_;
  ZT_ComboPopupMenu* menu_ = nullptr;
  int32_t search_ = kNoSearch;
  uint32_t lastUpdate_ = 0;
  uint32_t interval_ = kShortestInterval;
};
