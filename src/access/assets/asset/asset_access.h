// Data that a caller already holds, presented as an asset. It lies in no store and contains no other assets. Every
// caller gets the same streams, so one thread uses it at a time.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/com_object.h"

class CAssetAccess final : public ComObject<IAssetAccess> {
 public:
  explicit CAssetAccess(const StreamAssetDescription& description)
      : description_(description), data_(description.data), fork_(description.fork) {}

  // E_NOTIMPL for whatever the description has left out.
  HRESULT GetName(CXString* name) override;
  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override;
  HRESULT GetExtension(CXString* extension) override;
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override;
  HRESULT OpenDataStream(StreamMode, IDataStream** stream) override {
    return data_ ? data_.handOut(stream) : E_NOTIMPL;
  }
  HRESULT OpenForkStream(StreamMode, IDataStream** stream) override {
    return fork_ ? fork_.handOut(stream) : E_NOTIMPL;
  }

  bool IsContainer() override { return !data_; }
  HRESULT GetAssetParser(IAssetParser** parser) override;
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override;
  HRESULT CopyFrom(IAssetAccess* source) override;

  HRESULT Delete() override { return E_NOTIMPL; }
  HRESULT GetContainer(IAssetAccess**) override { return E_NOTIMPL; }
  HRESULT CopyInto(const GUID&, int32_t, IAssetAccess*, IAssetAccess**) override { return E_NOTIMPL; }
  HRESULT Reveal() override { return E_NOTIMPL; }
  HRESULT CreateChild(const GUID&, const CXString&, int32_t, IAssetAccess**) override { return E_NOTIMPL; }

 private:
  const StreamAssetDescription description_;
  const CInterfacePtr<IDataStream> data_;
  const CInterfacePtr<IDataStream> fork_;
};
