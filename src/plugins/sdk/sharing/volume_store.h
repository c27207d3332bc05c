// The bases of stores that open no files: they note where a file on a shared volume lies for clients of another kind,
// and answer, on a server, clients that ask for it.
#pragma once

#include "interfaces/assets/remote_module.h"
#include "plugins/sdk/sharing/file_sharing_info.h"
#include "plugins/sdk/store/pack_reference.h"
#include "plugins/sdk/store/store_module.h"

/// What a store shares with its references.
struct VolumeStoreContext {
  CInterfacePtr<IRemoteModule> servers;
  std::shared_ptr<CFileSharingInfo> sharing;
};

class CVolumeReference : public ComDerived<CPackReference, IWinFileAssetRef> {
 public:
  CVolumeReference(const CLSID& store, VolumeStoreContext context, bool mayAskServers)
      : ComDerived(store), context_(std::move(context)), mayAskServers_(mayAskServers) {}

  HRESULT SaveToPack(IDataStream* stream) override;
  HRESULT LoadFromPack(IDataStream* stream) override;
  HRESULT Resolve(uint32_t, IAssetAccess*, IAssetAccess**) override { return E_NOTIMPL; }

  HRESULT GetPath(CXString*) override { return E_NOTIMPL; }
  /// Of a file here, or its network name. E_NOTIMPL, with an empty record as the state, for a file on no shared volume.
  HRESULT SetPath(const CXString& path) override;

 protected:
  const VolumeStoreContext& context() const { return context_; }
  /// The answer of the first server whose store knows one; none, with no error, when no server may be asked.
  Pack askServers(PackView request);

  /// `networkName` is empty for a file on no share.
  virtual Pack describe(const std::string& path, const CXString& networkName) = 0;
  virtual HRESULT reportUnreadable() const = 0;

 private:
  bool isReference(PackView) const override { return true; }

  const VolumeStoreContext context_;
  const bool mayAskServers_;
};

class CVolumeStore : public ComDerived<CStoreModule, IAssetStore3, IRemoteHandler> {
 public:
  using ComDerived::ComDerived;

  /// Fails for a host that knows no servers.
  HRESULT Initialize(IUnknown* host, IOptions* options) override;

  HRESULT CanCreateAssetRef() override { return S_OK; }
  HRESULT CreateAssetRef(IAssetAccess* asset, IAssetRef** reference) override {
    return CreateAssetRefEx(asset, true, reference);
  }
  HRESULT CreateAssetRefEx(IAssetAccess* asset, bool mayAskServers, IAssetRef** reference) override;
  HRESULT NewAssetRef(IDataStream* saved, IAssetRef** reference) override;

  HRESULT HandleRemoteRequest(const CLSID& module, const CXString& client, IDataStream* request,
                              IDataStream* reply) override;

 protected:
  VolumeStoreContext context() const { return {host<IRemoteModule>(), sharing_}; }

  virtual CInterfacePtr<CVolumeReference> newReference(bool mayAskServers) = 0;
  /// None for a request that is not for this server. Called on several threads at a time.
  virtual Pack answer(PackView request) = 0;

 private:
  const std::shared_ptr<CFileSharingInfo> sharing_ = std::make_shared<CFileSharingInfo>();
};
