// In-process packs: trees of live objects behind the pack interfaces.
//
// A nested pack that a getter hands out is the item itself, so changing it changes the tree, and an in-process pack
// that is put into another becomes its item (or is copied, when it is an item already). Any thread may use them. Unlike
// the component pack's, their typed getters insist on the type, and a missing item or a locked pack reports no error.
#pragma once

#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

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

CInterfacePtr<IPack> rpkNewRec();
CInterfacePtr<IPack> rpkNewList();

/// An unmodified in-process copy of any pack, which shares nothing with it; empty on failure.
CInterfacePtr<IPack> rpkClonePack(IPack* source);
/// The same, of a pack that must be of that kind: a record or a list.
CInterfacePtr<IPack> rpkCopyPack(IPack* source, FourCC kind);
