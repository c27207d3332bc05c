// Handle lists: byte strings packed into one memory handle, each after its 32-bit length. A change
// that fails leaves the list as it was. A list belongs to one thread at a time.
#pragma once

#include <cstdint>

#include "base/memory/handle.h"

/// Null when memory runs out.
Handle HLnew();
void HLdispose(Handle list);
bool HLdeleteAll(Handle list);
int32_t HLsize(ConstHandle list);
bool HLappend(Handle list, ConstHandle item);
/// Before the item at the index, or at the end when the index is the size.
bool HLinsert(Handle list, ConstHandle item, int32_t index);
bool HLdelete(Handle list, int32_t index);
/// A new handle with a copy of the item; null for an index outside the list.
Handle HLget(ConstHandle list, int32_t index);
