// The asset servers that a manager knows, in the order in which they are asked. A server is connected when it is first
// needed, and forgotten when it cannot be, or when it has long been unused. It has no lock of its own.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/user_info.h"
#include "platform/com/interface_ptr.h"

struct tRemoteAssetStoreMgrDesc {
  /// In full refreshes.
  static constexpr int32_t kFullLife = 10;

  bool isKnownAs(const CXString& name) const { return address == name || alternate == name; }

  CXString address;    ///< Numeric where possible.
  CXString alternate;  ///< The other form, by which it is connected.
  bool local = false;
  CInterfacePtr<IRemoteASM> connection{};
  int32_t life = kFullLife;
  /// Named by the program, not merely found on the network or in an asset's reference.
  bool chosen = false;
};

namespace assets {

class RemoteServerList {
 public:
  using Server = tRemoteAssetStoreMgrDesc;

  /// Either may be null. The known addresses stay, but their connections end.
  void use(IConnectionManager* connections, IUserInfo* user);
  IConnectionManager* connections() const { return connections_; }
  IUserInfo* user() const { return user_; }
  size_t size() const { return servers_.size(); }

  void add(const CXString& address, const CXString& alternate);
  CInterfacePtr<IPack> save() const;
  bool load(IPack* list);
  /// The other form of an address, or the address itself.
  CXString resolve(const CXString& name) const;

  /// Takes in a server that has answered the search, or now and then searches anew and ages the list. In seconds.
  bool refresh(double now);
  void forceFullRefresh();

  /// Reports a failure. An unknown address is only tried with `mayAdd`.
  CInterfacePtr<IRemoteASM> open(const CXString& address, bool mayAdd);
  /// Asks the servers behind `after`, or all when that is empty, and answers the address of the first that says yes.
  std::optional<CXString> findFirst(const CXString& after, const std::function<bool(IRemoteASM*)>& ask);
  void markUsed(IRemoteASM* connection);

 private:
  bool mayKnowPassword(const Server& server) const;
  CInterfacePtr<IRemoteASM> connect(const Server& server) const;
  bool ensureConnected(Server& server) const;
  Server describe(const CXString& address) const;
  void takeFoundServer();
  bool searchAndAge();

  CInterfacePtr<IConnectionManager> connections_;
  CInterfacePtr<IUserInfo> user_;
  std::vector<Server> servers_;
  std::optional<int32_t> search_;
  std::optional<double> lastFullRefresh_;
  std::optional<double> lastLook_;
};

}  // namespace assets
