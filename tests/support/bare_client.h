// The client side of the network without a proxy class, for programs that link OrvidComponents itself.
#pragma once

#include "base/config/common_preferences.h"
#include "components/network/handshake.h"
#include "components/network/socket.h"
#include "components/network/tcp_protocol.h"
#include "tests/support/loopback.h"

class BareClient {
 public:
  // The hub is stopped explicitly before the member is released.
  ~BareClient() { hub_->stop(network::Clock::now()); }

  // The address is put into network byte order, and the port is read from the preferences at each
  // call.
  static network::Endpoint server() { return {htonl(INADDR_LOOPBACK), CCommonPreferences::getClientPort()}; }
  // A point in time, not a span: each call gives two minutes from now.
  static network::Deadline patience() { return network::Clock::now() + std::chrono::minutes(2); }

  // The channel stays null if no connection comes about, and logOn() then answers null too.
  static CInterfacePtr<IChannel> openChannel(const network::Endpoint& endpoint = server()) {
    CInterfacePtr<IChannel> channel;
    makeObject<CNetworkProtoTCP>()->connect(endpoint, patience(), channel.out());
    return channel;
  }

  // Without a channel of the caller's a new one is opened for each call. Whatever server answers
  // is accepted.
  CInterfacePtr<ITarget> logOn(const CLSID& serverClass, IUserInfo* user,
                               CInterfacePtr<IChannel> channel = openChannel()) {
    const auto takesAnyServer = [](const std::string&) { return true; };
    return channel ? network::logOn(hub_, channel, serverClass, user, takesAnyServer, patience()) : nullptr;
  }

 private:
  std::shared_ptr<network::Hub> hub_ = std::make_shared<network::Hub>(kCurrentProtocolVersion, [] { return nullptr; });
};
