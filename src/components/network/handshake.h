// The opening of a connection: versions, the server object, and a log-on that is sealed to a key made for it.
#pragma once

#include <functional>

#include "components/network/connection.h"

namespace network {

/// Whether a server with this key, which is empty for one that has none, is the one that is meant. Reports it if not.
using ServerCheck = std::function<bool(const std::string& key)>;

/// The client's side. Sets the user's administrator flag, and answers the server object's target or null. Nothing of
/// the user is sent to a server that is not the one that is meant.
CInterfacePtr<ITarget> logOn(const std::shared_ptr<Hub>& hub, const CInterfacePtr<IChannel>& channel,
                             const CLSID& serverClass, IUserInfo* user, const ServerCheck& isMeant, Deadline deadline);

/// Only asks the server for its key.
bool checkServer(IChannel* channel, const CLSID& serverClass, const ServerCheck& isMeant, Deadline deadline);

/// The server's side, on the channel's reader thread. Answers as `Connection::read` does.
bool serveClient(const std::shared_ptr<Hub>& hub, const CInterfacePtr<IChannel>& channel);

}  // namespace network
