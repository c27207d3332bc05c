// Turns a query into the IDs of the records that match it. The caller holds the catalog's read lock and has opened the
// table's files; any number of threads may evaluate at once.
#pragma once

#include <vector>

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
  /// If there is such a list, no other records matter, and a condition may leave them out.
  const std::vector<int32_t>* among = nullptr;
};

/// What becomes of the list that a query is evaluated into. Joined by AND, some conditions let records without a value
/// pass; `kKeepFound` keeps only what the query alone would find.
enum class MergeMode : int32_t { kReplace = 0, kAnd = 1, kOr = 2, kKeepFound = 3 };

/// A failure of the evaluation leaves `list` as it was.
bool evaluateQuery(const QueriedTable& table, IQuery* query, IIDList* list, MergeMode mode);
