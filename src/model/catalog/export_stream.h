// The file that an export is written to. No state.
#pragma once

#include "platform/com/interface_ptr.h"

class CXString;
struct IDataStream;

/// Makes the file, or empties it. Null, with the reason reported, when it cannot be written.
CInterfacePtr<IDataStream> prepareExport(const CXString& path);
