#pragma once

#include <jni.h>

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

/// The data of a `java.io.InputStream`. It is read to its end first, since only then is its length known; what is long
/// goes to a temporary file, which the stream deletes.
struct CJDataStream {
  /// Empty, with the error reported, when Java throws. The position is the start.
  static CInterfacePtr<IDataStream> read(jobject javaStream);
};
