// A reserved component: it refuses every call, without an error.
#pragma once

#include "platform/com/com_object.h"

// Pairs an interface of five placeholder methods with a class that answers each of them with
// E_FAIL.
struct IAssetTagContainer : IUnknown {
  static constexpr IID kIID = "A3DD95C0-3BF9-11D2-8CB2-0000C000CDD3"_guid;

  // Callers reach these methods by their place in the vtable, so their order and parameters have
  // to stay as they are.
  virtual HRESULT reserved1(void*) = 0;
  virtual HRESULT reserved2(void*) = 0;
  virtual HRESULT reserved3(void*) = 0;
  virtual HRESULT reserved4() = 0;
  virtual HRESULT reserved5(void*) = 0;
};

class CAssetTagContainer final : public ComObject<IAssetTagContainer> {
 public:
  HRESULT reserved1(void*) override { return E_FAIL; }
  HRESULT reserved2(void*) override { return E_FAIL; }
  HRESULT reserved3(void*) override { return E_FAIL; }
  HRESULT reserved4() override { return E_FAIL; }
  HRESULT reserved5(void*) override { return E_FAIL; }
};
