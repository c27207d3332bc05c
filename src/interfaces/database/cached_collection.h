// The collection that stands in front of another one and answers repeated questions from memory.
#pragma once

#include "interfaces/network/target.h"

/// Give it the engine's collection through ISetBaseObject, and close it before letting go of it.
inline constexpr CLSID CLSID_CollectionLocal = "52871D60-94D7-11D2-AE71-008048E85C63"_guid;

struct IGetBaseObject : IUnknown {
  static constexpr IID kIID = "5486EDA5-86E4-4905-9F2D-8EA09B87ABB6"_guid;

  /// What this object wraps.
  virtual HRESULT getBaseObject(IUnknown** object) = 0;
};
