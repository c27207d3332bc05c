// A walk over a fixed list of records, each read with the same fields. One thread uses a browser at a time.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

struct IRecord;

struct IRecordBrowser : IUnknown {
  static constexpr IID kIID = "62B95D40-512A-11D2-ABA6-008048E82F96"_guid;

  virtual HRESULT browseCount(int32_t* count) = 0;
  /// Records that do not exist any more are skipped. Past the last one these fail with error 8008, and with another one
  /// at a record that cannot be read; the next call goes on behind it.
  virtual HRESULT browseFirst(IRecord** record) = 0;
  virtual HRESULT browseNext(IRecord** record) = 0;
};
