// The root of all component interfaces.
//
// An interface is an abstract struct with its id in `kIID`. One that extends another names it as `Base`, so that its
// objects answer for both:
//
//   struct IFilter2 : IFilter {
//     using Base = IFilter;
//     static constexpr IID kIID = "..."_guid;
//     virtual HRESULT write(IAsset* asset) = 0;
//   };
//
// An interface pointer passed in is borrowed; one handed out through `I**` is a new reference.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"
#include "platform/com/guid.h"
#include "platform/com/hresult.h"

struct IUnknown {
  using Base = void;
  static constexpr IID kIID = "00000000-0000-0000-C000-000000000046"_guid;

  /// Hands out a new reference to the interface `iid`, or null and E_NOINTERFACE.
  virtual HRESULT QueryInterface(const IID& iid, void** object) = 0;
  virtual uint32_t AddRef() = 0;
  virtual uint32_t Release() = 0;

 protected:
  ~IUnknown() = default;
};
