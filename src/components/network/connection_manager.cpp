#include "components/network/connection_manager.h"

#include <algorithm>

#include "base/com/registry.h"
#include "base/config/common_preferences.h"
#include "base/error/error_state.h"
#include "base/security/thread_context.h"
#include "base/system/event_log.h"
#include "components/network/known_servers.h"

using namespace network;

namespace {

/// A thread without a current user is the server's own, and may reach everything.
bool belongsToCurrentUser(const Export& entry) {
  CInterfacePtr<IUserInfo> current;
  if (!uscGetCurrentUserInfo(current.out())) return true;
  CXString asking;
  CXString owner;
  return SUCCEEDED(current->getUserName(&asking)) && SUCCEEDED(entry.connection->user()->getUserName(&owner)) &&
         asking == owner;
}

constexpr std::chrono::seconds kTimeToShowAKey{10};

uint32_t connectTimeoutMs() {
  return std::min(CCommonPreferences::getConnectingClientTimeout(), UINT32_MAX / 1000) * 1000;
}

std::optional<Export> findOwnExport(Hub& hub, int32_t id) {
  if (auto found = hub.exports.find(id); found && belongsToCurrentUser(*found)) return found;
  fail(NetworkError::kObjectGone);
  return std::nullopt;
}

void acceptClients(INetworkProtoTCP* protocol, const std::shared_ptr<Hub>& hub) {
  while (true) {
    try {
      CInterfacePtr<IChannel> channel;
      if (FAILED(protocol->accept(channel.out()))) return;
      hub->startGreeting(channel, [hub, channel] { return serveClient(hub, channel); });
    } catch (const std::exception&) {
      // There was no memory for this client.
    }
  }
}

}  // namespace

// ---- Running

HRESULT CConnectionManager::start(const CLSID& protocol, bool serve, bool ioThread, bool idleThread) {
  return start(protocol, serve, ioThread, idleThread, kDefaultProtocolVersion);
}

HRESULT CConnectionManager::start(const CLSID& protocol, bool serve, bool ioThread, bool idleThread,
                                  int32_t protocolVersion) {
  const auto findManager = [this] { return CInterfacePtr<IUnknown>::adopt(tryAddRef() ? unknown() : nullptr); };
  const Run run{std::make_shared<Hub>(protocolVersion, findManager), createInstance<INetworkProtoTCP>(protocol),
                ioThread, idleThread};
  if (!run.protocol) return fail(Error::kBadArgument);

  const std::scoped_lock guard(lock_);
  if (run_) return fail(Error::kBadArgument);
  run.hub->idle = idle_;
  if (serve && !startServing(run)) return E_FAIL;
  if (idleThread) idle_->start();
  run_ = run;
  return S_OK;
}

bool CConnectionManager::startServing(const Run& run) {
  const uint16_t port = CCommonPreferences::getServerPort();
  if (!ServerKey::findOrMake(&run.hub->serverKey)) return false;
  run.hub->limitClients();
  if (FAILED(run.protocol->listen(port))) {
    oslReportEvent(EventKind::kError, EventNumber::kCannotListen, oslIntToIStr(port));
    return false;
  }
  oslReportEvent(EventKind::kInformation, EventNumber::kListening, oslIntToIStr(port));
  acceptor_ = std::jthread([protocol = run.protocol, hub = run.hub] { acceptClients(protocol, hub); });
  responder_ = std::make_unique<SearchResponder>(
      port, [hub = run.hub](const CLSID& serverClass) { return hub->serverObject(serverClass) != nullptr; });
  return true;
}

HRESULT CConnectionManager::serve() {
  const auto run = running();
  const std::scoped_lock guard(lock_);
  return toResult(run && startServing(*run));
}

HRESULT CConnectionManager::endAdministrators() {
  const auto run = running();
  if (run) run->hub->endAdministrators();
  return toResult(run.has_value());
}

HRESULT CConnectionManager::giveUp() {
  const auto run = running();
  if (run) run->hub->giveUpRequests();
  return toResult(run.has_value());
}

HRESULT CConnectionManager::getRequestCount(int64_t* count) {
  const auto run = running();
  if (run) *count = run->hub->requestsSent;
  return toResult(run.has_value());
}

HRESULT CConnectionManager::shutdown(uint32_t timeoutMs) {
  std::optional<Run> run;
  {
    const std::scoped_lock guard(lock_);
    run.swap(run_);
    if (!run) return S_OK;
    run->protocol->stopListening();
    acceptor_ = {};
    responder_.reset();
    searches_.clear();
  }
  idle_->stop();
  run->hub->stop(Clock::now() + std::chrono::milliseconds(timeoutMs));
  return S_OK;
}

std::optional<CConnectionManager::Run> CConnectionManager::running() {
  if (const std::scoped_lock guard(lock_); run_) return run_;
  fail(NetworkError::kNotRunning);
  return std::nullopt;
}

HRESULT CConnectionManager::hasIOThread(bool* has) {
  const auto run = running();
  *has = run && run->ioThread;
  return toResult(run.has_value());
}

HRESULT CConnectionManager::service(uint32_t timeoutMs) {
  const auto run = running();
  if (!run) return E_FAIL;
  if (!run->idleThread) idle_->notifyAll();
  return run->hub->waitForHandled(std::chrono::milliseconds(timeoutMs)) ? S_OK : S_FALSE;
}

HRESULT CConnectionManager::showProtocolSetup() {
  const auto run = running();
  const auto setup = run ? run->protocol.as<ISetup>() : nullptr;
  return setup ? setup->showSetup() : E_FAIL;
}

HRESULT CConnectionManager::addListener(const IID& iid, IUnknown* listener) {
  if (iid != INotifyIdle::kIID || !listener) return fail(Error::kBadArgument);
  if (!running()) return E_FAIL;
  idle_->add(static_cast<INotifyIdle*>(listener));
  return S_OK;
}

HRESULT CConnectionManager::removeListener(IUnknown* listener) {
  if (listener) idle_->remove(listener);
  return S_OK;
}

// ---- Serving

HRESULT CConnectionManager::registerServerObject(const CLSID& serverClass, IMessageSink* sink) {
  const auto run = running();
  if (!run || (sink && FAILED(sink->setConnectionManager(unknown())))) return E_FAIL;
  run->hub->setServerObject(serverClass, sink);
  return S_OK;
}

HRESULT CConnectionManager::getTargetSink(int32_t targetID, IMessageSink** sink, IOrvidErrorInfo** error) {
  const ErrorKeeper keepErrors(error ? uerShow::kKeepPending : uerGetShow());
  const auto run = running();
  if (const auto found = run ? findOwnExport(*run->hub, targetID) : std::nullopt) return found->sink.handOut(sink);
  if (error) takePendingErrorInfo(error);
  return E_FAIL;
}

HRESULT CConnectionManager::moveTargetToChannelOf(IMessageSink* owner, int32_t targetID) {
  const auto run = running();
  const auto destination = run ? findOwnExport(*run->hub, targetID) : std::nullopt;
  if (!destination) return E_FAIL;
  for (const auto& [id, entry] : run->hub->exports.findAll(owner)) {
    if (belongsToCurrentUser(entry) && run->hub->exports.move(id, destination->connection)) return S_OK;
  }
  return fail(NetworkError::kObjectGone);
}

HRESULT CConnectionManager::getActivity(double* activity) {
  const auto run = running();
  if (!run) return E_FAIL;
  *activity = run->hub->takeActivity();
  return S_OK;
}

// ---- Connecting

HRESULT CConnectionManager::connect(const CLSID& clientClass, const CLSID& serverClass, const CXString& address,
                                    IUserInfo* user, IUnknown** client) {
  return connectWithin(clientClass, serverClass, address, user, connectTimeoutMs(), client);
}

HRESULT CConnectionManager::createRemoteObject(const CLSID& clientClass, const CLSID& serverClass,
                                               const CXString& address, IUserInfo* user, IUnknown** client) {
  return connect(clientClass, serverClass, address, user, client);
}

HRESULT CConnectionManager::connectWithin(const CLSID& clientClass, const CLSID& serverClass, const CXString& address,
                                          IUserInfo* user, uint32_t timeoutMs, IUnknown** client) {
  const Deadline deadline = Clock::now() + std::chrono::milliseconds(timeoutMs);
  const auto run = running();
  if (!run) return E_FAIL;
  if (!user || !client) return fail(Error::kBadArgument);
  auto server = locate(address);
  if (!server) return E_FAIL;

  const std::string name = KnownServers::nameOf(AddressParts(address).host, server->port);
  const auto isTheOneThatIsKnown = [&](const std::string& key) {
    KnownServers known;
    return known.read() && known.recognizes(name, key) && (key.empty() || known.has(name) || known.remember(name, key));
  };
  const auto tryIt = [&] {
    return connectTo(*run, *server, isTheOneThatIsKnown, clientClass, serverClass, user, deadline, client);
  };
  HRESULT result = E_FAIL;
  const SavedError failure = SavedError::of([&] { result = tryIt(); });
  if (SUCCEEDED(result)) return result;
  // The server may have moved, and another one may have its former address.
  const HostAddress former = server->address;
  const bool hasMoved =
      SUCCEEDED(names_->findPresentAddress(AddressParts(address).host, &server->address)) && server->address != former;
  if (hasMoved) return tryIt();
  failure.report();
  return E_FAIL;
}

std::optional<Endpoint> CConnectionManager::locate(const CXString& address) const {
  const AddressParts parts(address);
  Endpoint server{.port = parts.portOr(CCommonPreferences::getClientPort()).value_or(0)};
  if (server.port && SUCCEEDED(names_->findAddress(parts.host, &server.address))) return server;
  fail(NetworkError::kBadAddress, address);
  return std::nullopt;
}

HRESULT CConnectionManager::connectTo(const Run& run, const Endpoint& server, const ServerCheck& isMeant,
                                      const CLSID& clientClass, const CLSID& serverClass, IUserInfo* user,
                                      Deadline deadline, IUnknown** client) const {
  const auto proxy = createInstance<IMessageClient>(clientClass);
  if (!proxy) return fail(NetworkError::kUnknownServerClass);
  CInterfacePtr<IChannel> channel;
  if (FAILED(run.protocol->connect(server, deadline, channel.out()))) return E_FAIL;
  const auto target = logOn(run.hub, channel, serverClass, user, isMeant, deadline);
  return target && SUCCEEDED(proxy->attachTarget(target)) ? proxy.as<IUnknown>().handOut(client) : E_FAIL;
}

HRESULT CConnectionManager::recognizeServer(const CLSID& serverClass, const CXString& address, const CXString& name) {
  const Deadline deadline = Clock::now() + kTimeToShowAKey;
  const auto run = running();
  if (!run) return E_FAIL;
  const auto nameIn = [](const CXString& text) {
    const AddressParts parts(text);
    return KnownServers::nameOf(parts.host, parts.portOr(CCommonPreferences::getClientPort()).value_or(0));
  };
  const std::string other = nameIn(address);
  const std::string usual = nameIn(name);
  KnownServers known;
  if (!known.read()) return E_FAIL;
  if (known.has(other) || !known.has(usual)) return S_OK;

  const auto server = locate(address);
  CInterfacePtr<IChannel> channel;
  if (!server || FAILED(run->protocol->connect(*server, deadline, channel.out()))) return E_FAIL;
  const auto isTheSame = [&](const std::string& key) {
    return known.recognizes(usual, key) && known.remember(other, key);
  };
  const bool same = checkServer(channel, serverClass, isTheSame, deadline);
  channel->close();
  return toResult(same);
}

HRESULT CConnectionManager::connectToOwnServer(const CLSID& clientClass, const CLSID& serverClass, IUserInfo* user,
                                               IUnknown** client) {
  const Deadline deadline = Clock::now() + std::chrono::milliseconds(connectTimeoutMs());
  const auto run = running();
  if (!run) return E_FAIL;
  if (!user || !client) return fail(Error::kBadArgument);
  // A folder whose server has never run since it got keys has none.
  const uint16_t port = CCommonPreferences::getServerPort();
  std::shared_ptr<const ServerKey> own;
  if (!ServerKey::find(&own)) return E_FAIL;
  const auto isOwn = [&](const std::string& key) {
    return key == (own ? own->publicText() : std::string()) || reportError(HandshakeError::kNotOwnServer, port);
  };
  return connectTo(*run, {htonl(INADDR_LOOPBACK), port}, isOwn, clientClass, serverClass, user, deadline, client);
}

// ---- Finding servers

HRESULT CConnectionManager::searchServers(const CLSID& serverClass, int32_t* search) {
  if (!running()) return E_FAIL;
  ServerSearch fresh(serverClass, CCommonPreferences::getClientPort());
  const std::scoped_lock guard(lock_);
  const size_t place = std::ranges::find(searches_, serverClass, &ServerSearch::serverClass) - searches_.begin();
  if (place == searches_.size()) {
    searches_.push_back(std::move(fresh));
  } else {
    searches_[place] = std::move(fresh);
  }
  *search = static_cast<int32_t>(place) + 1;
  return S_OK;
}

std::optional<FoundServer> CConnectionManager::nextServer(int32_t search) {
  const std::scoped_lock guard(lock_);
  if (search < 1 || search > std::ssize(searches_)) return std::nullopt;
  return searches_[search - 1].next();
}

HRESULT CConnectionManager::getServer(int32_t search, CXString* host, int32_t* port, CXString* alternateHost) {
  if (!running()) return E_FAIL;
  *host = *alternateHost = CXString();
  while (const auto server = nextServer(search)) {
    if (!server->offersClass) continue;
    *host = dottedText(server->endpoint.address);
    *port = server->endpoint.port;
    *alternateHost = server->hostName;
    return S_OK;
  }
  return S_FALSE;
}

HRESULT CConnectionManager::getNextServer(int32_t search, CXString* name, uint32_t* addressNumber, uint32_t* flags) {
  const auto server = running() ? nextServer(search) : std::nullopt;
  if (!server) return E_FAIL;
  const CXString host = dottedText(server->endpoint.address);
  *name =
      server->endpoint.port == CCommonPreferences::getClientPort() ? host : addressText(host, server->endpoint.port);
  *addressNumber = ntohl(server->endpoint.address);
  *flags = server->offersClass ? kServerOffersClass : 0;
  return S_OK;
}

HRESULT CConnectionManager::addressToName(const CXString& address, CXString* named) {
  const AddressParts parts(address);
  HostAddress number = 0;
  CXString name;
  if (!running() || FAILED(names_->findAddress(parts.host, &number)) || FAILED(names_->findName(number, &name))) {
    return E_FAIL;
  }
  *named = parts.withHost(name);
  return S_OK;
}

HRESULT CConnectionManager::resolveAddress(const CXString& address, CXString* numeric) {
  const AddressParts parts(address);
  HostAddress number = 0;
  if (!running() || FAILED(names_->findAddress(parts.host, &number))) return E_FAIL;
  if (isLoopback(number)) names_->findOwnAddress(&number);
  *numeric = parts.withHost(dottedText(number));
  return S_OK;
}
