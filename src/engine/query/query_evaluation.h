// Turns a query into the IDs of the records that match it. The caller holds the catalog's read lock and has opened the
// table's files; any number of threads may evaluate at once.
#pragma once

#include "base/text/cxstring.h"

class CTableIndexFiles;
class CTableRecordFiles;
struct IIDList;
struct IMasterTable;
struct IQuery;
struct IUnknown;

/// The table that a query is evaluated against. Everything is borrowed for the call.
struct QueriedTable {
  const CXString& name;
  IMasterTable* masterTable;
  const CTableRecordFiles& recordFiles;
  const CTableIndexFiles& indexFiles;
  /// Asked for IDatabase and IDBCategoriesPrivate by category conditions; may be null for a table without them.
  IUnknown* catalog;
  int32_t formatVersion;
};

/// What becomes of the list that a query is evaluated into.
enum class MergeMode : int32_t { kReplace = 0, kAnd = 1, kOr = 2 };

/// A failure of the evaluation leaves `list` as it was.
bool evaluateQuery(const QueriedTable& table, IQuery* query, IIDList* list, MergeMode mode);
