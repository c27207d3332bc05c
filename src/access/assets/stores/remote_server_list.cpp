/*
 * Finds remote asset servers, connects to them when they are needed and decides at each log-on
 * whether the password goes along. Servers named through add stand in front, while those found by
 * a search or opened by address are appended. refresh is meant to be called again and again: one
 * call starts a search and ages the list, later ones take in its answers. open and findFirst reuse
 * or make a connection and drop a listed server that cannot be reached. use has to supply a
 * connection manager before anything can be connected.
 */
#include "access/assets/stores/remote_server_list.h"

#include <arpa/inet.h>

#include "access/assets/common/asset_error.h"
#include "base/com/registry.h"
#include "base/system/host.h"
#include "base/values/pack_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/network/server_identity.h"

namespace assets {
namespace {

using Server = RemoteServerList::Server;

constexpr FourCC kAddress = "Addr"_fcc;
constexpr FourCC kAlternate = "AAdr"_fcc;
constexpr FourCC kLocal = "Locl"_fcc;
// Applies only where the connection manager offers IConnectionManager5.
constexpr uint32_t kConnectTimeoutMs = 10'000;
constexpr double kSecondsBetweenLooks = 0.5;
// Unless a search is forced, one at 0 s is followed by the next at 600 s at the earliest, so an
// unused server with a life of 10 goes with the tenth search, at 5400 s.
constexpr double kSecondsBetweenFullRefreshes = 600;

CXString withoutPort(const CXString& address) {
  const int32_t colon = address.indexOf(u':');
  return colon == CXString::kNotFound ? address : address.substring(0, colon);
}

/// A number that means the same on every machine.
bool isNumeric(const CXString& address) {
  in_addr number{};
  return inet_pton(AF_INET, withoutPort(address).toUtf8().c_str(), &number) == 1 && number.s_addr != INADDR_ANY &&
         number.s_addr != htonl(INADDR_LOOPBACK);
}

Server makeServer(const CXString& address, const CXString& alternate) {
  return {address, alternate, oneIsLocalAddress(address) || oneIsLocalAddress(alternate)};
}

// No connection at all, or one that cannot tell, does not count as lost, so ageing keeps servers
// that were never connected.
bool isLost(IRemoteASM* connection) {
  bool lost = false;
  return connection && SUCCEEDED(connection->IsDisconnected(&lost)) && lost;
}

/// A log-on changes its user information, so every connection gets its own.
CInterfacePtr<IUserInfo> copyLogOn(IUserInfo* user, bool withPassword) {
  const auto copy = createInstance<IUserInfo>(CLSID_UserInfo);
  if (!copy || !user) return copy;
  CXString text;
  if (SUCCEEDED(user->getUserName(&text))) copy->setUserName(text);
  if (withPassword && SUCCEEDED(user->getPassword(&text))) copy->setPassword(text);
  const auto client = queryInterface<IUserInfo2>(user);
  if (client && SUCCEEDED(client->getClientID(&text))) copy.as<IUserInfo2>()->setClientID(text);
  return copy;
}

}  // namespace

void RemoteServerList::use(IConnectionManager* connections, IUserInfo* user) {
  // Compared before the members are replaced. An open connection was made with the old log-on, so
  // it must not outlive a change of user.
  if (connections != connections_.get() || user != user_.get()) {
    for (Server& server : servers_) server.connection.release();
  }
  connections_ = connections;
  user_ = user;
  // A search number belongs to the manager that issued it.
  search_.reset();
  forceFullRefresh();
}

void RemoteServerList::add(const CXString& address, const CXString& alternate) {
  // An empty alternate is not looked for, since it could match an entry that itself has an empty
  // form.
  const auto known = std::ranges::find_if(servers_, [&](const Server& server) {
    return server.isKnownAs(address) || (!alternate.isEmpty() && server.isKnownAs(alternate));
  });
  if (known != servers_.end()) {
    // A connection made without the password has fewer rights.
    if (!mayKnowPassword(*known)) known->connection.release();
    // Set after the check above, which would otherwise pass at once and keep the weaker
    // connection.
    known->chosen = true;
    // Moves the entry to the front and keeps the rest in order: A, B, C with C known becomes C, A,
    // B.
    std::rotate(servers_.begin(), known, known + 1);
    return;
  }

  Server server = makeServer(address, alternate.isEmpty() ? address : alternate);
  if (!isNumeric(address)) {
    const CXString number = isNumeric(alternate) ? alternate : resolve(address);
    if (isNumeric(number)) server = makeServer(number, address);
  }
  server.chosen = true;
  servers_.insert(servers_.begin(), std::move(server));
}

CInterfacePtr<IPack> RemoteServerList::save() const {
  const auto list = newListPack();
  for (const Server& server : servers_) {
    // The chosen mark is not written, so a loaded server gets the password only if it is the
    // user's own or is added again.
    const auto item = packs::record(kAddress, server.address, kAlternate, server.alternate, kLocal, server.local);
    if (!list || !item || FAILED(list->listAppendPack(item))) return nullptr;
  }
  return list;
}

bool RemoteServerList::load(IPack* list) {
  const auto items = packs::listPacks(list);
  if (!items) return false;
  // Filled apart, so that an unreadable item leaves the current list as it was.
  std::vector<Server> servers;
  for (const auto& item : *items) {
    Server& server = servers.emplace_back();
    if (!packs::read(item, kAddress, &server.address, kAlternate, &server.alternate, kLocal, &server.local))
      return false;
  }
  servers_ = std::move(servers);
  return true;
}

CXString RemoteServerList::resolve(const CXString& name) const {
  // The list answers first, without the network. A lookup that fails gives the name back.
  for (const Server& server : servers_) {
    if (server.isKnownAs(name)) return server.address == name ? server.alternate : server.address;
  }
  const ErrorSilencer silence;
  const auto resolver = connections_.as<IConnectionMgrServices2>();
  CXString number;
  return resolver && SUCCEEDED(resolver->resolveAddress(name, &number)) ? number : name;
}

void RemoteServerList::forceFullRefresh() {
  // Both times must go, or the pause between looks could still hold back the next search.
  lastFullRefresh_.reset();
  lastLook_.reset();
}

void RemoteServerList::takeFoundServer() {
  CXString host;
  CXString alternate;
  int32_t port = 0;
  if (!search_ || FAILED(connections_->getServer(*search_, &host, &port, &alternate)) || host.isEmpty()) return;

  // Both forms get the port: stranger at 7 without an alternate becomes stranger:7 twice.
  const CXString suffix = CXString(u':') + CXString(port);
  const Server found = makeServer(host + suffix, (alternate.isEmpty() ? host : alternate) + suffix);
  const auto known =
      std::ranges::find_if(servers_, [&](const Server& server) { return server.isKnownAs(found.address); });
  // Appended without the chosen mark, so it is asked after those already listed and logs on
  // without the password, unless it is the user's own server.
  if (known == servers_.end()) return servers_.push_back(found);
  known->life = Server::kFullLife;
  // Whoever answers a search names himself, and must not say where the password goes.
  if (mayKnowPassword(*known)) return;
  known->address = found.address;
  known->alternate = found.alternate;
}

bool RemoteServerList::searchAndAge() {
  int32_t search = 0;
  const bool searching = SUCCEEDED(connections_->searchServers(CLSID_AssetStoreMgr, &search));
  search_ = searching ? std::optional(search) : std::nullopt;
  // Taken before the ageing, which may empty the list. False only when no search could start and
  // there was nothing to age.
  const bool succeeded = searching || !servers_.empty();
  for (Server& server : servers_) --server.life;
  std::erase_if(servers_, [](const Server& server) { return server.life <= 0 || isLost(server.connection); });
  return succeeded;
}

bool RemoteServerList::refresh(double now) {
  // For example, calls at 0, 0.2, 1 and 600 s start a search, do nothing, look for one answer and
  // search anew.
  if (!connections_ || (lastLook_ && now - *lastLook_ < kSecondsBetweenLooks)) return true;
  lastLook_ = now;
  if (lastFullRefresh_ && now - *lastFullRefresh_ < kSecondsBetweenFullRefreshes) {
    takeFoundServer();
    return true;
  }
  lastFullRefresh_ = now;
  return searchAndAge();
}

/// Any machine can answer a search, and would learn the password from the log-on.
bool RemoteServerList::mayKnowPassword(const Server& server) const {
  CXString home;
  return server.chosen || (user_ && SUCCEEDED(user_->getServerName(&home)) && server.isKnownAs(home));
}

CInterfacePtr<IRemoteASM> RemoteServerList::connect(const Server& server) const {
  const CXString& address = server.alternate;
  if (!connections_) return nullptr;
  const ErrorSilencer silence;
  const auto logOn = copyLogOn(user_, mayKnowPassword(server));
  const auto timed = connections_.as<IConnectionManager5>();
  CInterfacePtr<IUnknown> client;
  const auto attempt = [&](const CXString& at) {
    return SUCCEEDED(
        timed ? timed->connectWithin(CLSID_AssetStoreMgrClient, CLSID_AssetStoreMgr, at, logOn, kConnectTimeoutMs,
                                     client.out())
              : connections_->connect(CLSID_AssetStoreMgrClient, CLSID_AssetStoreMgr, at, logOn, client.out()));
  };
  // Under any other address than the user's own, the password goes to his server all the same.
  const auto identity = connections_.as<IServerIdentity>();
  // Equal addresses need no question, and a manager without IServerIdentity cannot be asked, so
  // both count as a match.
  const auto isServerOf = [&](const CXString& at, const CXString& name) {
    return !identity || at == name || SUCCEEDED(identity->recognizeServer(CLSID_AssetStoreMgr, at, name));
  };
  CXString home;
  if (user_) user_->getServerName(&home);
  if (server.isKnownAs(home) && !isServerOf(address, home)) return nullptr;
  const CXString atUsualPort = withoutPort(address);
  // For studio:7 the second try is studio, but only if that is recognized as the same server,
  // since the log-on may carry the password. The last test keeps an address without a port from
  // being tried twice.
  if (!attempt(address) && isServerOf(atUsualPort, address) && atUsualPort != address) attempt(atUsualPort);
  return client.as<IRemoteASM>();
}

// A working connection leaves life alone; markUsed is what renews it then. Callers erase a server
// whose new connection fails.
bool RemoteServerList::ensureConnected(Server& server) const {
  if (server.connection && !isLost(server.connection)) return true;
  server.connection = connect(server);
  server.life = Server::kFullLife;
  return server.connection != nullptr;
}

Server RemoteServerList::describe(const CXString& address) const {
  const ErrorSilencer silence;
  const auto names = connections_.as<IConnectionMgrServices>();
  CXString name;
  return makeServer(names && SUCCEEDED(names->addressToName(address, &name)) ? name : address, resolve(address));
}

CInterfacePtr<IRemoteASM> RemoteServerList::open(const CXString& address, bool mayAdd) {
  const auto known =
      std::find_if(servers_.rbegin(), servers_.rend(), [&](const Server& server) { return server.isKnownAs(address); });
  if (known != servers_.rend()) {
    if (ensureConnected(*known)) return known->connection;
    // The base of a reverse iterator lies one element further on, hence the step. With mayAdd the
    // address then gets one more try, as an unlisted one.
    servers_.erase(std::next(known).base());
  }

  const auto connection = mayAdd ? connect(makeServer(address, address)) : nullptr;
  if (!connection) {
    reportError(AssetError::kNoAssetStore);
    return nullptr;
  }
  // Described only now, so that an address that could not be reached leaves no entry.
  Server server = describe(address);
  // Or every request for this address would open another connection.
  if (!server.isKnownAs(address)) server.address = address;
  server.connection = connection;
  servers_.push_back(std::move(server));
  return connection;
}

std::optional<CXString> RemoteServerList::findFirst(const CXString& after,
                                                    const std::function<bool(IRemoteASM*)>& ask) {
  // In A, B, C the search after B starts at index 2, which is C. An address that is no longer
  // listed gives an index past the end, and no server is asked.
  size_t index = after.isEmpty() ? 0 : std::ranges::find(servers_, after, &Server::address) - servers_.begin() + 1;
  while (index < servers_.size()) {
    if (!ensureConnected(servers_[index])) {
      // The next server moves into this place, so the index stays.
      servers_.erase(servers_.begin() + index);
      continue;
    }
    // A copy keeps the address and the connection valid should the callback change the list.
    const Server server = servers_[index++];
    if (ask(server.connection)) {
      markUsed(server.connection);
      return server.address;
    }
  }
  return std::nullopt;
}

void RemoteServerList::markUsed(IRemoteASM* connection) {
  for (Server& server : servers_) {
    if (server.connection.get() == connection) server.life = Server::kFullLife;
  }
}

}  // namespace assets
