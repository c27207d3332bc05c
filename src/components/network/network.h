// The name service of this machine. Safe to call from any thread; a look-up may take seconds.
#pragma once

#include "components/network/transport.h"
#include "platform/com/com_object.h"

class CNetwork final : public ComObject<INetwork> {
 public:
  HRESULT findAddress(const CXString& host, HostAddress* address) override;
  HRESULT findPresentAddress(const CXString& host, HostAddress* address) override;
  HRESULT findOwnAddress(HostAddress* address) override;
  HRESULT findName(HostAddress address, CXString* name) override;
};

namespace network {

CXString ownHostName();

}  // namespace network
