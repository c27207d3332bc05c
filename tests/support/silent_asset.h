// An asset that answers nothing. Tests derive from it what only a store would offer.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "platform/com/com_object.h"

// Each method with an HRESULT refuses with E_FAIL and leaves its out parameters as they were, so a
// caller has to look at the result before it uses them. A derived class overrides just what its
// test needs, and the rest go on failing.
class SilentAsset : public ComObject<IAssetAccess> {
 public:
  HRESULT GetName(CXString*) override { return E_FAIL; }
  HRESULT GetExtension(CXString*) override { return E_FAIL; }
  HRESULT GetMacTypeCreator(CXString*, CXString*) override { return E_FAIL; }
  HRESULT Delete() override { return E_FAIL; }
  HRESULT GetContainer(IAssetAccess**) override { return E_FAIL; }
  // A plain bool leaves no way to report failure; false agrees with CreateChild(), which makes no
  // children.
  bool IsContainer() override { return false; }
  HRESULT OpenDataStream(StreamMode, IDataStream**) override { return E_FAIL; }
  HRESULT GetAssetParser(IAssetParser**) override { return E_FAIL; }
  HRESULT CopyInto(const GUID&, int32_t, IAssetAccess*, IAssetAccess**) override { return E_FAIL; }
  HRESULT IsSameAsset(IAssetAccess*, bool*) override { return E_FAIL; }
  HRESULT CopyFrom(IAssetAccess*) override { return E_FAIL; }
  HRESULT OpenForkStream(StreamMode, IDataStream**) override { return E_FAIL; }
  HRESULT GetDates(uint32_t*, uint32_t*) override { return E_FAIL; }
  HRESULT Reveal() override { return E_FAIL; }
  HRESULT CreateChild(const GUID&, const CXString&, int32_t, IAssetAccess**) override { return E_FAIL; }
};
