#pragma once

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

namespace assets {

/// A read-only view of `stream` that reads its first bytes only once, since every filter and store looks at them.
CInterfacePtr<IDataStream> newHeadCachedStream(IDataStream* stream);

}  // namespace assets
