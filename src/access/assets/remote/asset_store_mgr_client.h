// The proxy of a server's asset-store manager. Attached to that manager's stub it tells about the modules; connected
// to the manager itself it opens assets, streams and previews. One thread uses it at a time, but
// any may open assets and previews.
#pragma once

#include "access/assets/common/forward_query.h"
#include "access/assets/remote/protocol.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/options/options.h"
#include "platform/com/com_object.h"

class CAssetStoreMgrClient final : public ComObject<IAssetStoreMgr, IMessageClient, IRemoteASM, IRemoteASM2,
                                                    IRemoteASM3, IRemoteModule, IRemoteFilterMgr> {
 public:
  HRESULT attachTarget(ITarget* target) override;

  HRESULT Initialize(IFilterMgr* filters, IOptions* options, IConnectionManager* connections) override;
  HRESULT Shutdown() override;
  HRESULT GetModuleCount(int32_t* count) override;
  HRESULT GetModuleClassID(int32_t index, CLSID* id) override;
  /// A new one at every call, made on this machine.
  HRESULT GetModule(const CLSID& id, IPlugInModule** module) override;
  HRESULT IsModuleActive(const CLSID& id, bool* active) override;
  HRESULT SetStoreActive(const CLSID& id, bool active) override;
  HRESULT CanAcceptDrop(IDataObject* data, bool* accepted) override;
  HRESULT RefreshRemoteServers() override { return S_OK; }

  HRESULT IsDisconnected(bool* disconnected) override;
  HRESULT TestModule(const CLSID& module, bool* present) override;
  HRESULT SendModuleMessage(const CLSID& module, IPack* message, IPack** reply) override;
  HRESULT OpenStream(const CXString& address, const CLSID& module, IPack* message, bool writable,
                     IDataStream** stream) override;
  HRESULT OpenAssetAccess(IPack* reference, IAssetAccess** asset) override;
  HRESULT GetPreview(IPack* reference, const IID& iid, void** object) override;

  // These do not cross the network.
  HRESULT GetAssetAccess(uint32_t, const CXString&, IAssetAccess**) override { return E_FAIL; }
  HRESULT BrowseAssets(uint32_t, const CXString&, IAssetAccessCollection**) override { return E_FAIL; }
  HRESULT CreateFileAssetAccess(const CXString&, IAssetAccess**) override { return E_FAIL; }
  HRESULT NewAsset(IAsset**) override { return E_FAIL; }
  HRESULT GetAssetInformation(IAssetAccess*, IAssetInformation*) override { return E_FAIL; }
  HRESULT CreateTemporaryCopy(IAssetAccess*, const IID&, IAssetAccess**) override { return E_FAIL; }
  HRESULT CreateStreamAssetAccess(const StreamAssetDescription&, IAssetAccess**) override { return E_FAIL; }
  HRESULT GetDroppedAssets(IDataObject*, IAssetAccessCollection**) override { return E_FAIL; }
  HRESULT ReadMetadata(IAssetAccess*, std::span<const uint8_t>, int32_t, IAssetInformation*) override { return E_FAIL; }
  HRESULT WriteMetadata(std::span<const uint8_t>, int32_t, IAssetInformation*, IAssetAccess*) override {
    return E_FAIL;
  }
  HRESULT PutAssetInformation(IAssetInformation*, IAssetAccess*) override { return E_FAIL; }
  HRESULT ConvertAsset(IAssetAccess*, uint32_t, IAssetAccess**) override { return E_FAIL; }
  HRESULT ChooseRemoteServer(const CLSID&, CXString*, CXString*, CXString*) override { return E_FAIL; }
  HRESULT SendStoreRequest(const CXString&, const CLSID&, IDataStream*, IDataStream**) override { return E_FAIL; }
  HRESULT IsModuleOnServer(const CXString&, const CLSID&, bool*) override { return E_FAIL; }
  HRESULT FindServerWithModule(const CLSID&, const CXString&, CXString*) override { return E_FAIL; }

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override { return assets::forwardQuery(filters_, iid, object); }
  HRESULT closeUnless(bool succeeded);
  template <class T>
  HRESULT fetch(int32_t code, IPack* request, FourCC key, T* value);

  CInterfacePtr<ITarget> target_;
  SharedRef<IFilterMgr> filters_;
  CInterfacePtr<IOptions> options_;
  bool closed_ = false;
};
