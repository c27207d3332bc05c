// The asset-store manager of one asset handling set. Stores, processors and bridges are tried in the registry's order.
// Its lists have a lock, which its filter manager shares. Modules are called outside it, on any number of threads at
// once.
#pragma once

#include <atomic>

#include "access/assets/common/forward_query.h"
#include "access/assets/common/manager_link.h"
#include "access/assets/common/modules.h"
#include "access/assets/stores/remote_server_list.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/network/target.h"
#include "interfaces/options/options.h"
#include "platform/com/com_object.h"

// Works as a client of other servers, or as a server itself once SetHost has given it a host. With
// a host, requests for one of this machine's own addresses are answered here instead of over a
// connection, and the server list is not refreshed. Work on modules follows one pattern: players()
// copies the modules of a role out of the list under the lock, and the walk then calls the copies
// after the lock is released, so a slow module does not hold up other threads.
class CAssetStoreMgr final
    : public ComObject<IAssetStoreMgr, IAssetStoreMgr2, IAssetStoreMgr3, IAssetStoreMgr4, IAssetStoreMgr5,
                       IAssetStoreMgr6, IAssetStoreMgr7, IRemoteModule, IRemoteModule2, IRemoteModule3, IRemoteModule4,
                       IRemoteModule5, IRemoteModule6, IRemoteModule7, IMessageSink, IModulesReload,
                       IHostedAssetStoreMgr, IManagerLink> {
 public:
  // Both older forms end in Initialize3 with a null user, which is then passed on to the server
  // list.
  HRESULT Initialize(IFilterMgr* filters, IOptions* options, IConnectionManager* connections) override {
    return Initialize3(filters, options, connections, nullptr);
  }
  HRESULT Initialize2(IFilterMgr* filters, IOptions* options, IConnectionManager* connections) override {
    return Initialize3(filters, options, connections, nullptr);
  }
  HRESULT Initialize3(IFilterMgr* filters, IOptions* options, IConnectionManager* connections,
                      IUserInfo* user) override;
  HRESULT Shutdown() override;
  HRESULT GetUserInfo(IUserInfo** user) override;
  HRESULT SetHost(IAssetHost* host) override;
  // Hands out the shared pointer itself, so the mutex lives as long as anyone holds it, even
  // beyond this manager.
  CallLock callLock() override { return lock_; }
  std::vector<CInterfacePtr<IAssetStore>> activeStores() override;

  HRESULT ReloadModules() override;
  HRESULT GetModuleCount(int32_t* count) override;
  HRESULT GetModuleClassID(int32_t index, CLSID* id) override;
  HRESULT GetModule(const CLSID& id, IPlugInModule** module) override;
  HRESULT IsModuleActive(const CLSID& id, bool* active) override;
  HRESULT GetModuleRole(const CLSID& id, ModuleRole role, bool* active) override;
  HRESULT SetModuleRole(const CLSID& id, ModuleRole role, bool active) override;
  // Changes the flag of the store role alone. A store switched on here is still not active for
  // IsModuleActive while its processor or bridge role is off.
  HRESULT SetStoreActive(const CLSID& id, bool active) override {
    return SetModuleRole(id, ModuleRole::kStore, active);
  }

  // Reaching assets: finding_assets.cpp
  HRESULT GetAssetAccess(uint32_t flags, const CXString& prompt, IAssetAccess** asset) override {
    // Without a place for the option, GetAssetAccess2 calls the store's plain ChooseAsset instead
    // of ChooseAssetEx.
    return GetAssetAccess2(flags, prompt, nullptr, asset);
  }
  HRESULT GetAssetAccess2(uint32_t flags, const CXString& prompt, int32_t* option, IAssetAccess** asset) override;
  HRESULT BrowseAssets(uint32_t flags, const CXString& prompt, IAssetAccessCollection** assets) override;
  HRESULT CreateFileAssetAccess(const CXString& path, IAssetAccess** asset) override;
  HRESULT CreateTemporaryCopy(IAssetAccess* source, const IID& iid, IAssetAccess** copy) override;
  HRESULT CreateStreamAssetAccess(const StreamAssetDescription& description, IAssetAccess** asset) override;
  HRESULT GetAssetParser(IAssetAccess* asset, IAssetParser** parser) override;
  HRESULT NewAsset(IAsset** asset) override;

  // What every module of a role does in turn: module_walks.cpp
  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override;
  HRESULT PutAssetInformation(IAssetInformation* record, IAssetAccess* asset) override;
  HRESULT ReadMetadata(IAssetAccess* asset, std::span<const uint8_t> catalog, int32_t recordID,
                       IAssetInformation* record) override;
  HRESULT WriteMetadata(std::span<const uint8_t> catalog, int32_t recordID, IAssetInformation* record,
                        IAssetAccess* asset) override;
  HRESULT ConvertAsset(IAssetAccess* asset, uint32_t flags, IAssetAccess** converted) override;
  HRESULT CanAcceptDrop(IDataObject* data, bool* accepted) override;
  HRESULT GetDroppedAssets(IDataObject* data, IAssetAccessCollection** assets) override;

  // As the client of servers: remote_requests.cpp
  HRESULT AddRemoteServer(const CXString& address, const CXString& alternate) override;
  // Refreshes before it answers, and does so repeatedly until no further servers turn up, so it
  // can take much longer than reading a list.
  HRESULT GetRemoteServerList(IPack** servers) override;
  HRESULT SetRemoteServerList(IPack* servers) override;
  /// Fails at once while another thread is inside the manager.
  HRESULT RefreshRemoteServers() override;
  HRESULT ResolveServerAddress(const CXString& name, CXString* address) override;
  HRESULT IsLocalAddress(const CXString& address, bool* local) override;
  HRESULT ChooseRemoteServer(const CLSID& module, CXString* address, CXString* firstText,
                             CXString* secondText) override;
  HRESULT SendStoreRequest(const CXString& address, const CLSID& module, IDataStream* request,
                           IDataStream** reply) override;
  // A failure means that the server could not be asked; a missing module is a success with present
  // set to false.
  HRESULT IsModuleOnServer(const CXString& address, const CLSID& module, bool* present) override;
  // Continues behind the address given as after, so a caller can go through all servers by passing
  // in the last answer each time.
  HRESULT FindServerWithModule(const CLSID& module, const CXString& after, CXString* address) override;
  HRESULT OpenRemoteStream(const CXString& address, const CLSID& module, IDataStream* request, StreamMode mode,
                           IDataStream** stream) override;
  HRESULT GetRemoteAssetAccess(IPack* reference, IAssetAccess** asset) override;
  HRESULT GetRemotePreview(IPack* reference, const IID& iid, void** object) override;
  HRESULT CheckServerPermission(const CXString& address, const CXString& catalog, const CXString& user,
                                const CXString& permission, bool* granted) override;

  // As a server: serving.cpp
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  // Accepted and ignored: the connection manager in use is the one given to Initialize3.
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }
  bool checkUse(IUserInfo* user, IAsset* asset, AssetUse use) override;
  bool checkFile(IUserInfo* user, const CXString& path, AssetUse use) override;
  bool checkOpened(IUserInfo* user, IDataStream* stream, AssetUse use) override;
  bool checkNamedAsset(IUserInfo* user, ByteSpan message) override;

 private:
  // A module copied out of the list with its id. It holds its own reference, so a walk may go on
  // with it after a reload or Shutdown has cleared modules_.
  template <class I>
  struct Player {
    CLSID id;
    CInterfacePtr<I> module;
  };

  /// The modules whose role is on and that can play it.
  template <class I>
  std::vector<Player<I>> players(ModuleRole role) {
    // Held only while the list is copied. Callers should not hold the lock around the walk itself,
    // or other threads would wait for every module called.
    const std::scoped_lock guard(*lock_);
    std::vector<Player<I>> found;
    for (tModuleDesc& listed : modules()) {
      // The role must be one that flagOf knows, because the answer is used without a test.
      // GetModuleRole and SetModuleRole do test it, as their role comes from outside.
      if (!*listed.flagOf(role)) continue;
      // A module whose role is on but that lacks the interface is left out, so callers need not
      // test the module pointer. The order of the list is kept.
      if (auto module = listed.module.as<I>()) found.push_back({listed.id, std::move(module)});
    }
    return found;
  }

  void* findInterface(const IID& iid) override;
  HRESULT forwardQuery(const IID& iid, void** object) override;
  // Call with the lock held, and keep it while using the reference or any pointer into the list:
  // the next call may clear and refill it.
  assets::ModuleList& modules();
  // Call with the lock held. If the handling set cannot be read the list stays as it is, and an
  // empty one is tried again at the next modules().
  void discover();

  template <class I, class Accepts>
  std::vector<CInterfacePtr<IAssetStore>> storesThat(Accepts accepts);
  bool hasFileContainers();

  template <class Call>
  HRESULT callStores(IAssetInformation* record, Call call);
  template <class Call>
  HRESULT callBridges(IAssetInformation* record, Call call);

  bool refreshServers();
  // False whenever there is no host, so a client goes through a connection even to an address of
  // its own machine.
  bool isThisServer(const CXString& address) const;
  CInterfacePtr<IRemoteASM> openServer(const CXString& address);
  // Call without holding the lock. As the mutex is recursive, a caller that still held it would
  // keep it locked during the requests, which is what this method is there to avoid.
  bool askUnlocked(const std::function<bool(IRemoteASM*)>& ask);
  HRESULT askEveryServer(const std::function<bool(IRemoteASM*)>& ask);

  CInterfacePtr<IPlugInModule> activeStore(const CLSID& id);
  // SendStoreRequest comes here for this server's own address, passes that address as the client
  // and holds the lock meanwhile.
  HRESULT runRequest(const CLSID& module, const CXString& client, IDataStream* request, IDataStream** reply);
  HRESULT openModuleStream(const CLSID& module, const CXString& client, IDataStream* request, StreamMode mode,
                           IDataStream** stream);
  HRESULT dispatch(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                   IMessageSink** newSink);
  HRESULT serveTest(IPack* request, IPack** reply);
  HRESULT serveRequest(IUserInfo* user, IPack* request, IPack** reply);
  HRESULT serveStream(IUserInfo* user, IPack* request, ITarget* sender, IMessageSink** stub);
  HRESULT serveAsset(IUserInfo* user, IPack* request, IPack** reply, IMessageSink** stub);
  HRESULT servePermission(IPack* request, IPack** reply);

  // Recursive, because members that hold it call others that take it again, and because a module
  // may call back into the manager while discover initialises it. Shared, because callLock() gives
  // it to others.
  const CallLock lock_ = std::make_shared<std::recursive_mutex>();
  // Atomic, since ReloadModules sets it without taking the lock.
  std::atomic<bool> reloadAsked_ = false;
  SharedRef<IFilterMgr> filters_;
  /// Only in a server process.
  SharedRef<IAssetHost> host_;
  CInterfacePtr<IOptions> options_;
  // Empty means not yet discovered, not that there are no modules: modules() starts a discovery
  // whenever it finds the list empty. Changes made by SetModuleRole live only here and are lost
  // when it is rebuilt.
  assets::ModuleList modules_;
  // True while discover is running; read and written under the lock.
  bool discovering_ = false;
  assets::RemoteServerList servers_;
};
