// Remembers where a file lies, in a form that a catalog can keep. Its whole state is one pack.
#pragma once

#include "interfaces/assets/asset_ref.h"
#include "platform/com/com_object.h"
#include "plugins/stores/file/reference_pack.h"
#include "plugins/stores/file/store_context.h"

class CWinFileAssetRef final : public ComObject<IAssetRef, IWinFileAssetRef, IPictara4ToAssetRef> {
 public:
  explicit CWinFileAssetRef(IOptions* options) : options_(options) {}

  HRESULT GetStoreClassID(CLSID* store) override;
  HRESULT SaveToPack(IDataStream* stream) override;
  HRESULT LoadFromPack(IDataStream* stream) override;
  HRESULT GetDisplayName(CXString* kind, CXString* location) override;
  HRESULT Resolve(uint32_t flags, IAssetAccess* container, IAssetAccess** asset) override;

  HRESULT GetPath(CXString* path) override;
  HRESULT SetPath(const CXString& path) override;

  HRESULT LoadFromMediaRefSlot(ConstHandle slot) override;
  HRESULT SaveToMediaRefSlot(Handle* slot) override;

 private:
  HRESULT getText(FourCC preferred, FourCC otherwise, CXString* text) const;

  const CInterfacePtr<IOptions> options_;
  Pack pack_;
};
