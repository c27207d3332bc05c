// The component that owns a process's connections; interfaces/network/connection_manager.h says what it promises.
#pragma once

#include "components/network/handshake.h"
#include "components/network/hub.h"
#include "components/network/idle_source.h"
#include "components/network/network.h"
#include "components/network/server_search.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/request_count.h"
#include "interfaces/network/running_requests.h"
#include "interfaces/network/server_identity.h"
#include "interfaces/network/serving.h"

class CConnectionManager final
    : public ComObject<IConnectionManager, IConnectionManager2, IConnectionManager3, IConnectionManager4,
                       IConnectionManager5, IConnectionManager6, IConnectionManager7, IRunningRequests, IServing,
                       IRequestCount, IConnectionMgrServices, IConnectionMgrServices2, IServerIdentity, IUpdateSource> {
 public:
  HRESULT start(const CLSID& protocol, bool serve, bool ioThread, bool idleThread) override;
  HRESULT start(const CLSID& protocol, bool serve, bool ioThread, bool idleThread, int32_t protocolVersion) override;
  HRESULT serve() override;
  HRESULT endAdministrators() override;
  HRESULT giveUp() override;
  HRESULT getRequestCount(int64_t* count) override;
  HRESULT shutdown(uint32_t timeoutMs) override;
  HRESULT hasIOThread(bool* has) override;
  HRESULT service(uint32_t timeoutMs) override;
  HRESULT showProtocolSetup() override;

  HRESULT registerServerObject(const CLSID& serverClass, IMessageSink* sink) override;
  HRESULT getTargetSink(int32_t targetID, IMessageSink** sink, IOrvidErrorInfo** error) override;
  HRESULT moveTargetToChannelOf(IMessageSink* owner, int32_t targetID) override;
  HRESULT getActivity(double* activity) override;

  HRESULT connect(const CLSID& clientClass, const CLSID& serverClass, const CXString& address, IUserInfo* user,
                  IUnknown** client) override;
  HRESULT createRemoteObject(const CLSID& clientClass, const CLSID& serverClass, const CXString& address,
                             IUserInfo* user, IUnknown** client) override;
  HRESULT connectWithin(const CLSID& clientClass, const CLSID& serverClass, const CXString& address, IUserInfo* user,
                        uint32_t timeoutMs, IUnknown** client) override;

  HRESULT recognizeServer(const CLSID& serverClass, const CXString& address, const CXString& name) override;
  HRESULT connectToOwnServer(const CLSID& clientClass, const CLSID& serverClass, IUserInfo* user,
                             IUnknown** client) override;

  HRESULT searchServers(const CLSID& serverClass, int32_t* search) override;
  HRESULT getServer(int32_t search, CXString* host, int32_t* port, CXString* alternateHost) override;
  HRESULT getNextServer(int32_t search, CXString* name, uint32_t* addressNumber, uint32_t* flags) override;
  HRESULT addressToName(const CXString& address, CXString* named) override;
  HRESULT resolveAddress(const CXString& address, CXString* numeric) override;

  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

 private:
  /// What exists between `start` and `shutdown`.
  struct Run {
    std::shared_ptr<network::Hub> hub;
    CInterfacePtr<INetworkProtoTCP> protocol;
    bool ioThread = false;
    bool idleThread = false;
  };

  ~CConnectionManager() override { shutdown(0); }

  /// Reports that the manager is not running, if so.
  std::optional<Run> running();
  bool startServing(const Run& run);
  /// Reports an address that is none.
  std::optional<network::Endpoint> locate(const CXString& address) const;
  HRESULT connectTo(const Run& run, const network::Endpoint& server, const network::ServerCheck& isMeant,
                    const CLSID& clientClass, const CLSID& serverClass, IUserInfo* user, network::Deadline deadline,
                    IUnknown** client) const;
  std::optional<network::FoundServer> nextServer(int32_t search);

  const CInterfacePtr<INetwork> names_ = makeObject<CNetwork>();
  const std::shared_ptr<network::IdleSource> idle_ = std::make_shared<network::IdleSource>();

  std::mutex lock_;
  std::optional<Run> run_;
  std::jthread acceptor_;
  std::unique_ptr<network::SearchResponder> responder_;
  std::vector<network::ServerSearch> searches_;  ///< A search's number is its place here, from 1.
};
