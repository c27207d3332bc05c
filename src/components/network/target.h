// The local handle of an object at the other end of a connection.
#pragma once

#include <memory>

#include "interfaces/network/target.h"
#include "platform/com/interface_ptr.h"

namespace network {

class Connection;

CInterfacePtr<ITarget> makeTarget(std::shared_ptr<Connection> connection, int32_t id);

}  // namespace network
