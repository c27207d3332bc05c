// What only a pack that is a tree of live objects answers. Safe to call from any thread.
#pragma once

#include "platform/com/four_cc.h"
#include "platform/com/unknown.h"

class CRefPack;

struct IRefPack : IUnknown {
  static constexpr IID kIID = "C1D83D52-6550-44F8-8DAB-F976C8AA1266"_guid;

  /// Takes no reference.
  virtual HRESULT getRefPack(CRefPack** pack) = 0;
  virtual HRESULT getKind(FourCC* kind) = 0;
  /// Whether this pack or any inside it has been changed.
  virtual HRESULT isModified(bool* modified) = 0;
  /// False also clears the mark of every pack inside.
  virtual HRESULT setModified(bool modified) = 0;
};
