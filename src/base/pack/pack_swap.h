#pragma once

#include "base/bytes/byte_order.h"

/// What `upkSwap` does to a handle, to a pack that lies elsewhere.
bool swapPackBytes(MutableByteSpan pack, bool fromForeign);
