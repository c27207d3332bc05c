// The asset-store manager as a client of other servers' managers.
#include "access/assets/common/asset_error.h"
#include "access/assets/remote/protocol.h"
#include "access/assets/stores/asset_store_mgr.h"
#include "access/assets/stores/remote_address_dialog.h"
#include "base/error/error_state.h"
#include "base/system/host.h"
#include "base/time/time_value.h"
#include "base/values/stream_access.h"
#include "platform/com/answer.h"

using namespace assets;

namespace {

// Null stands for every kind of failure: no stream, an unreadable one, or a pack that cannot be
// made or filled.
CInterfacePtr<IPack> bytesAsPack(IDataStream* stream) {
  const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  const auto pack = bytes ? newPack() : nullptr;
  if (!pack || FAILED(pack->setFromData(pack_type::kByte, bytes->data(), static_cast<int32_t>(bytes->size())))) {
    return nullptr;
  }
  return pack;
}

// Wraps the question in a second record that carries its message code, because it travels through
// SendModuleMessage, which takes only a module and a pack. The catalog is left out when it is
// empty, so the receiver can tell by the missing key that none was named.
CInterfacePtr<IPack> permissionQuestion(const CXString& catalog, const CXString& user, const CXString& permission) {
  const auto question = packs::record(key::kUserName, user, key::kPermission, permission);
  if (!question || (!catalog.isEmpty() && !packs::put(question, key::kCatalog, catalog))) return nullptr;
  return packs::record(key::kInnerCode, message::kCheckPermission, key::kInnerPack, question.get());
}

}  // namespace

// A manager with a host does not refresh its list and reports success at once.
bool CAssetStoreMgr::refreshServers() { return host_.get() || servers_.refresh(oiuCurrentPreciseTime()); }

bool CAssetStoreMgr::isThisServer(const CXString& address) const { return host_.get() && oneIsLocalAddress(address); }

// The second argument is true only for a client, that is, without a host.
CInterfacePtr<IRemoteASM> CAssetStoreMgr::openServer(const CXString& address) {
  return servers_.open(address, !host_.get());
}

HRESULT CAssetStoreMgr::AddRemoteServer(const CXString& address, const CXString& alternate) {
  const std::scoped_lock guard(*lock_);
  servers_.add(address, alternate);
  return S_OK;
}

HRESULT CAssetStoreMgr::GetRemoteServerList(IPack** servers) {
  const std::scoped_lock guard(*lock_);
  size_t known = 0;
  // Servers found in one round may lead to more in the next, so this repeats until the list stops
  // growing. With one known server and a refresh that brings it to three, a second round runs,
  // finds three again and ends. With a host nothing is refreshed, and one round is enough.
  do {
    known = servers_.size();
    refreshServers();
  } while (servers_.size() > known);
  return servers_.save().handOut(servers);
}

HRESULT CAssetStoreMgr::SetRemoteServerList(IPack* servers) {
  const std::scoped_lock guard(*lock_);
  return toResult(servers_.load(servers));
}

HRESULT CAssetStoreMgr::RefreshRemoteServers() {
  // The lock is only tried. A thread that already holds it still gets it, because the mutex is
  // recursive.
  const std::unique_lock guard(*lock_, std::try_to_lock);
  return toResult(guard && refreshServers());
}

HRESULT CAssetStoreMgr::ResolveServerAddress(const CXString& name, CXString* address) {
  const std::scoped_lock guard(*lock_);
  return answer(address, servers_.resolve(name));
}

HRESULT CAssetStoreMgr::IsLocalAddress(const CXString& address, bool* local) {
  // Depends on the address alone, so neither the lock nor a host is needed.
  return answer(local, oneIsLocalAddress(address));
}

// The module is not used: the user may choose any server, whether or not it has that module.
HRESULT CAssetStoreMgr::ChooseRemoteServer(const CLSID&, CXString* address, CXString* firstText, CXString* secondText) {
  std::unique_lock guard(*lock_);
  servers_.forceFullRefresh();
  refreshServers();
  // Own references, taken while the lock is held, because Shutdown may release the manager's as
  // soon as the lock is gone.
  const auto options = options_;
  const CInterfacePtr connections(servers_.connections());
  // The main thread, which is to show the dialog, may be waiting for the lock.
  guard.unlock();
  // Also answers with cancelled() when there was nobody to ask.
  return askForRemoteAddress(options, connections, address, firstText, secondText) ? S_OK : cancelled();
}

HRESULT CAssetStoreMgr::SendStoreRequest(const CXString& address, const CLSID& module, IDataStream* request,
                                         IDataStream** reply) {
  const std::scoped_lock guard(*lock_);
  // A server that is asked for its own address runs the request directly instead of connecting to
  // itself.
  if (isThisServer(address)) return runRequest(module, address, request, reply);

  const auto server = openServer(address);
  const auto message = server ? bytesAsPack(request) : nullptr;
  CInterfacePtr<IPack> answered;
  std::vector<uint8_t> bytes;
  // A server that answers without the reply key has failed as much as one that does not answer.
  if (!message || FAILED(server->SendModuleMessage(module, message, answered.out())) ||
      !packs::read(answered, key::kReply, &bytes)) {
    return E_FAIL;
  }
  // Only a server that has given a usable reply is marked; the failing paths return before this.
  servers_.markUsed(server);
  return newMemoryStream(bytes).handOut(reply);
}

HRESULT CAssetStoreMgr::IsModuleOnServer(const CXString& address, const CLSID& module, bool* present) {
  const std::scoped_lock guard(*lock_);
  if (isThisServer(address)) return answer(present, findModule(modules(), module) != nullptr);
  const auto server = openServer(address);
  // Covers the question to the server: a server that cannot be asked gives a failing result here,
  // without an error shown for it.
  const ErrorSilencer silence;
  return server ? server->TestModule(module, present) : E_FAIL;
}

HRESULT CAssetStoreMgr::FindServerWithModule(const CLSID& module, const CXString& after, CXString* address) {
  const std::scoped_lock guard(*lock_);
  const ErrorSilencer silence;
  // A first search makes do with the servers already known, unless there are none. Refreshing
  // waits until the caller continues behind an earlier answer.
  if (!after.isEmpty() || servers_.size() == 0) refreshServers();
  const auto found = servers_.findFirst(after, [&](IRemoteASM* server) {
    bool present = false;
    return SUCCEEDED(server->TestModule(module, &present)) && present;
  });
  // Finding no server is not an error: the call still answers, with the fallback text in place of
  // an address.
  return answer(address, found.value_or(u""));
}

HRESULT CAssetStoreMgr::OpenRemoteStream(const CXString& address, const CLSID& module, IDataStream* request,
                                         StreamMode mode, IDataStream** stream) {
  const std::scoped_lock guard(*lock_);
  if (isThisServer(address)) return openModuleStream(module, address, request, mode, stream);

  const auto server = openServer(address);
  const auto message = server ? bytesAsPack(request) : nullptr;
  if (!message ||
      FAILED(server.as<IRemoteASM2>()->OpenStream(address, module, message, mode != StreamMode::kRead, stream))) {
    return E_FAIL;
  }
  servers_.markUsed(server);
  return S_OK;
}

/// Its line may stand still for minutes, while others need the manager.
bool CAssetStoreMgr::askUnlocked(const std::function<bool(IRemoteASM*)>& ask) {
  CInterfacePtr<IRemoteASM> server;
  // Accepts whatever connection it is offered, so findFirst simply yields the next server after
  // last. The reference kept in server holds the connection while the lock is released.
  const auto choose = [&](IRemoteASM* connection) {
    server = connection;
    return true;
  };
  for (CXString last;;) {
    {
      const std::scoped_lock guard(*lock_);
      const auto address = servers_.findFirst(last, choose);
      if (!address) return false;
      // The place in the list is remembered by address and not by position, as the list may change
      // between two rounds. With servers A, B and C, a refusal by A sets last to A, and the next
      // round takes B.
      last = *address;
    }
    // Runs without the lock, so ask must not count on the manager's state staying the same.
    if (ask(server)) return true;
  }
}

/// A server's refusal counts only when no other server helps.
HRESULT CAssetStoreMgr::askEveryServer(const std::function<bool(IRemoteASM*)>& ask) {
  {
    const ErrorKeeper keep;
    const SavedError earlier = SavedError::take();
    const bool found = askUnlocked(ask);
    // The errors of single servers are dropped if one of them helped, or if an error was already
    // pending, which takes precedence and is put back below. Only when neither holds does a
    // server's own error remain for raisePendingError.
    if (found || earlier) uerIgnoreError();
    earlier.restore();
    if (found) return S_OK;
  }
  // Placed after the block, so that the ErrorKeeper has ended before the error is raised.
  raisePendingError();
  return E_FAIL;
}

HRESULT CAssetStoreMgr::GetRemoteAssetAccess(IPack* reference, IAssetAccess** asset) {
  // Called without the lock, as askEveryServer requires. The first server that opens the asset
  // ends the search.
  return askEveryServer([&](IRemoteASM* server) {
    return SUCCEEDED(queryInterface<IRemoteASM3>(server)->OpenAssetAccess(reference, asset));
  });
}

HRESULT CAssetStoreMgr::GetRemotePreview(IPack* reference, const IID& iid, void** object) {
  return askEveryServer([&](IRemoteASM* server) {
    return SUCCEEDED(queryInterface<IRemoteFilterMgr>(server)->GetPreview(reference, iid, object));
  });
}

HRESULT CAssetStoreMgr::CheckServerPermission(const CXString& address, const CXString& catalog, const CXString& user,
                                              const CXString& permission, bool* granted) {
  const auto host = host_.get();
  // A server puts the question to its own host before taking the lock, so such checks do not wait
  // for other work in the manager.
  if (host && oneIsLocalAddress(address)) return host->HasPermission(user, permission, catalog, granted);

  const std::scoped_lock guard(*lock_);
  const ErrorSilencer silence;
  const auto question = permissionQuestion(catalog, user, permission);
  const auto server = question ? openServer(address) : nullptr;
  CInterfacePtr<IPack> answered;
  // The question goes to the other server's manager, addressed by its class like any module. S_OK
  // means only that it was answered: a refused permission is S_OK with granted set to false, while
  // E_FAIL means that there is no answer.
  if (!server || FAILED(server->SendModuleMessage(CLSID_AssetStoreMgr, question, answered.out())) ||
      !packs::read(answered, key::kGranted, granted)) {
    return E_FAIL;
  }
  servers_.markUsed(server);
  return S_OK;
}
