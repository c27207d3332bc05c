// The format table of a server, to read and to arrange. One thread uses it at a time.
#pragma once

#include "access/assets/common/forward_query.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/network/target.h"
#include "interfaces/options/options.h"
#include "platform/com/com_object.h"

class CFilterMgrClient final : public ComObject<IFilterMgr, IMessageClient> {
 public:
  HRESULT attachTarget(ITarget* target) override;

  HRESULT Initialize(IUnknown* host, IOptions* options) override;
  /// A new one at every call, made on this machine.
  HRESULT GetModule(const CLSID& id, IPlugInModule** module) override;
  HRESULT BuildFormatTable() override;
  HRESULT SaveFormatTable() override;
  HRESULT GetFormatCount(int32_t* count) override;
  HRESULT GetFormatEntry(int32_t index, IFormatEntry** entry) override;
  HRESULT MoveFormatEntry(int32_t from, int32_t to) override;
  HRESULT SetupGenericFilter() override;

  // These do not cross the network.
  HRESULT GetModuleCount(int32_t*) override { return E_FAIL; }
  HRESULT GetModuleClassID(int32_t, CLSID*) override { return E_FAIL; }
  HRESULT UpdateFormatTable() override { return E_FAIL; }
  HRESULT GetModuleName(const CLSID&, uint8_t, CXString*) override { return E_FAIL; }
  HRESULT GetAssetInformation(IAssetAccess*, IAssetInformation*) override { return E_FAIL; }
  HRESULT GetAssetObject(IAssetAccess*, const IID&, int32_t, int32_t, void**, IAssetAccess**) override {
    return E_FAIL;
  }
  HRESULT Shutdown() override { return E_FAIL; }
  HRESULT WriteAssetInformation(IAssetInformation*, IAssetAccess*) override { return E_FAIL; }

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override { return assets::forwardQuery(host_, iid, object); }
  HRESULT tell(int32_t code);

  CInterfacePtr<ITarget> target_;
  SharedRef<IUnknown> host_;
  CInterfacePtr<IOptions> options_;
};
