// The dates in the records of a table.
#pragma once

#include "engine/tables/table_context.h"
#include "engine/values/record_values.h"

namespace record_values {

inline Clock clockOf(const TableContext& table) { return clockOfFormat(table.formatVersion); }

inline bool convertRecordDates(const TableContext& table, IRecord* record, Clock from, Clock to) {
  return convertRecordDates(table.masterTable, table.name, record, from, to);
}

/// With its dates as the calling thread's user counts them.
inline HRESULT handOutToClient(const TableContext& table, const CInterfacePtr<IRecord>& loaded, IRecord** record) {
  const auto client = clockOfClient();
  if (!loaded || !client || !convertRecordDates(table, loaded, clockOf(table), *client)) return E_FAIL;
  return loaded.handOut(record);
}

}  // namespace record_values
