// The stubs through which a client sees a server's module list and format table, which only the server's administrator
// may change. Messages may come on any thread.
#pragma once

#include "access/remote/stub.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"

class CAssetStoreMgrServer final : public remote::Stub<CAssetStoreMgrServer, IAssetStoreMgr> {
  std::span<const Message> messages() const override;
  AccessError unknownMessage() const override { return AccessError::kBadArgument; }

  HRESULT countModules(const Request& request);
  HRESULT getModuleID(const Request& request);
  HRESULT getActive(const Request& request);
  HRESULT setActive(const Request& request);
};

class CFilterMgrServer final : public remote::Stub<CFilterMgrServer, IFilterMgr> {
  std::span<const Message> messages() const override;
  AccessError unknownMessage() const override { return AccessError::kBadArgument; }

  HRESULT buildTable(const Request& request);
  HRESULT saveTable(const Request& request);
  HRESULT updateTable(const Request& request);
  HRESULT countFormats(const Request& request);
  HRESULT openFormat(const Request& request);
  HRESULT moveFormat(const Request& request);
};
