// Opens and accepts TCP channels. `listen` comes before any other thread uses the object.
#pragma once

#include "components/network/socket.h"
#include "platform/com/com_object.h"

class CNetworkProtoTCP final : public ComObject<INetworkProtoTCP, ISetup> {
 public:
  HRESULT connect(const network::Endpoint& server, network::Deadline deadline, IChannel** channel) override;
  HRESULT listen(uint16_t port) override;
  HRESULT accept(IChannel** channel) override;
  HRESULT stopListening() override;

  /// Edits the client port and saves the common preferences. Any thread.
  HRESULT showSetup() override;

 private:
  network::Socket listener_;
};
