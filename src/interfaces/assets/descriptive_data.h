// Assets whose own data take long to make.
#pragma once

#include "interfaces/values/data_stream.h"
#include "platform/com/unknown.h"

/// Answered by an asset that other data than its own can describe: a slide, say, by its whole presentation. The host
/// shows these to the modules that find out what an asset is and fill its record. Copies are made of its own data.
struct IDescriptiveData : IUnknown {
  static constexpr IID kIID = "5B1E64D7-93C0-4F2A-A7E8-0D36C4B2F915"_guid;

  virtual HRESULT OpenDescriptiveData(IDataStream** stream) = 0;
};
