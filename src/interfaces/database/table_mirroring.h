// How a mirror gets its first copy of a table.
#pragma once

#include "platform/com/unknown.h"

struct IDBMirroring : IUnknown {
  static constexpr IID kIID = "FE70E54B-148D-4B6E-AEA1-E789F812D007"_guid;

  /// Reports every record as added, if the catalog takes part in mirroring. The caller keeps writers out.
  virtual HRESULT mirrorTable() = 0;
};
