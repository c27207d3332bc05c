// The descriptions of the fields of a served catalog's tables, in the form of the table protocol. They are built once
// for each table and language, and handed out as copies. Safe to call from any thread.
#pragma once

#include <map>
#include <mutex>

#include "base/text/cxstring.h"
#include "interfaces/database/table.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

class FieldDescriptions {
 public:
  /// Empty on failure.
  CInterfacePtr<IPack> get(ITable* table, const CXString& tableName, int32_t language);
  void clear(const CXString& tableName);
  void clearAll();

 private:
  using Key = std::pair<CXString, int32_t>;

  std::mutex lock_;
  uint32_t clearings_ = 0;
  std::map<Key, CInterfacePtr<IPack>> lists_;
};
