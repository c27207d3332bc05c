// What the calendar shows to a user who sees only some records. Offered by the engine's tables; safe to call from any
// thread.
#pragma once

#include "platform/com/unknown.h"

struct IIDList;

struct ICountedDays : IUnknown {
  static constexpr IID kIID = "5081D36D-8C91-4067-9B66-520BB8E196DF"_guid;

  /// As `ITable3::countRecordsPerDay`, but only the records `among` these count. Null stands for all.
  virtual HRESULT countPerDay(int32_t field, uint32_t start, IIDList* among, int32_t* counts, int32_t days) = 0;
};
