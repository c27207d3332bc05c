#pragma once

#include "platform/com/unknown.h"

/// Also offered by a served collection, for whoever is about to read many records, each with all its values.
struct IWholeRecordsAhead : IUnknown {
  static constexpr IID kIID = "EAAC2C76-49DD-480F-BA5A-713589457A66"_guid;

  /// In one go. They are kept until they are read or changed, and those of an earlier call are forgotten.
  virtual HRESULT readWholeRecords(const int32_t* ids, int32_t count) = 0;
};
