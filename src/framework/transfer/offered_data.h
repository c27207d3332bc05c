// Short ways to read the data of a drag. A null object offers nothing. Main thread only.
#pragma once

#include "interfaces/transfer/data_object.h"

inline bool offers(IDataObject* data, gui::DataFormat format) { return data && data->QueryGetData(format) == S_OK; }

/// Empty when the format is not offered.
inline gui::DataBytes offeredBytes(IDataObject* data, gui::DataFormat format) {
  gui::DataBytes bytes;
  return offers(data, format) && SUCCEEDED(data->GetData(format, &bytes)) ? bytes : gui::DataBytes();
}
