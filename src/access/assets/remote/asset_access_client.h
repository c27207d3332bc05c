// An asset that a server has opened. Its attributes came with it, and outlast the connection. One thread at a time.
#pragma once

#include "access/assets/remote/protocol.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/remote_module.h"
#include "platform/com/com_object.h"

class CAssetAccessClient final : public ComObject<IAssetAccess, IAssetAccessInAsset, IRemoteAssetAccess, IServedFile> {
 public:
  /// For the reply to a request for an asset; `whenMissing` is the result for one that has brought none.
  static HRESULT open(const assets::Reply& reply, HRESULT whenMissing, IAssetAccess** asset);

  CAssetAccessClient(ITarget* target, IPack* description) : target_(target), description_(description) {}

  HRESULT GetName(CXString* name) override;
  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override;
  HRESULT GetExtension(CXString* extension) override;
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override;
  bool IsContainer() override;
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override;

  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override { return openStream(false, mode, stream); }
  HRESULT OpenForkStream(StreamMode mode, IDataStream** stream) override { return openStream(true, mode, stream); }
  HRESULT GetContainer(IAssetAccess** container) override;
  HRESULT CreateChild(const GUID& type, const CXString& name, int32_t reserved, IAssetAccess** child) override;
  HRESULT GetContainerAsset(IAssetAccess** container) override;
  HRESULT GetRemotePreview(const IID& iid, void** object) override;

  HRESULT GetState(ServedFileState* state) override;
  HRESULT ReplaceContents(std::span<const uint8_t> bytes) override;

  // A client may not do these.
  HRESULT Delete() override { return E_FAIL; }
  HRESULT GetAssetParser(IAssetParser**) override { return E_FAIL; }
  HRESULT CopyInto(const GUID&, int32_t, IAssetAccess*, IAssetAccess**) override { return E_FAIL; }
  HRESULT CopyFrom(IAssetAccess*) override { return E_FAIL; }
  HRESULT Reveal() override { return E_FAIL; }

 private:
  void* findInterface(const IID& iid) override;
  HRESULT openStream(bool fork, StreamMode mode, IDataStream** stream);
  CXString text(FourCC key) const;

  const CInterfacePtr<ITarget> target_;
  const CInterfacePtr<IPack> description_;
};
