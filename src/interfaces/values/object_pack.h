// How a value object crosses threads, processes and the network: as a pack that loads back into an equal object.
#pragma once

#include "platform/com/unknown.h"

struct IPack;

struct IObjectPack : IUnknown {
  static constexpr IID kIID = "AC7D7930-56AD-11D2-83EF-008048E85C63"_guid;

  /// A new pack with the object's whole state.
  virtual HRESULT saveToPack(IPack** pack) = 0;
  /// Replaces the object's state. It keeps no reference to `pack`.
  virtual HRESULT loadFromPack(IPack* pack) = 0;
};
