// In-process packs: trees of live objects behind the pack interfaces.
//
// A nested pack that a getter hands out is the item itself, so changing it changes the tree, and an in-process pack
// that is put into another becomes its item (or is copied, when it is an item already). Any thread may use them. Unlike
// the component pack's, their typed getters insist on the type, and a missing item or a locked pack reports no error.
#pragma once

#include "interfaces/values/pack.h"
#include "interfaces/values/ref_pack.h"
#include "platform/com/interface_ptr.h"

CInterfacePtr<IPack> rpkNewRec();
CInterfacePtr<IPack> rpkNewList();

/// An unmodified in-process copy of any pack, which shares nothing with it; empty on failure.
CInterfacePtr<IPack> rpkClonePack(IPack* source);
/// The same, of a pack that must be of that kind: a record or a list.
CInterfacePtr<IPack> rpkCopyPack(IPack* source, FourCC kind);
