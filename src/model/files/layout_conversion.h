// Collection files of version 6 keep their window as flat values. This builds the tree of views that a window reads
// now.
#pragma once

#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

namespace collection_file {

enum class WindowMode { kNormal, kPalette };

/// Missing values get their defaults. Empty when one cannot be read.
CInterfacePtr<IPack> convertVersion6Layout(IPack* filePack, WindowMode mode);

}  // namespace collection_file
