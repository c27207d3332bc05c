// The stored records of a catalog's settings. Safe to call from any thread.
#pragma once

#include "engine/storage/master/named_records.h"

class CDBMiscTable : public CNamedRecords {
 public:
  static constexpr int32_t kLogicalFile = 4;

  explicit CDBMiscTable(ILogicalFileMgr* container) : CNamedRecords(container, kLogicalFile) {}

  /// Replaces the record of that name, or adds it.
  bool writeRecord(const CXString& name, PackView record) {
    const auto guard = lockForChange();
    return hasRecord(name) ? updateRecord(name, record) : addRecord(name, record);
  }
};
