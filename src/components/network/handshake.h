// The opening of a connection: versions, the server object, and a log-on that is sealed to a key made for it.
#pragma once

#include "components/network/connection.h"

namespace network {

/// The client's side. Sets the user's administrator flag, and answers the server object's target or null.
CInterfacePtr<ITarget> logOn(const std::shared_ptr<Hub>& hub, const CInterfacePtr<IChannel>& channel,
                             const CLSID& serverClass, IUserInfo* user, Deadline deadline);

/// The server's side, on the channel's reader thread. Answers as `Connection::read` does.
bool serveClient(const std::shared_ptr<Hub>& hub, const CInterfacePtr<IChannel>& channel);

}  // namespace network
