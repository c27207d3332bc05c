// The read side of a record table. Safe to call from any thread; readers do not wait for each other.
// A table also answers IIDList, as the read-only list of its record IDs.
#pragma once

#include "interfaces/database/table.h"
#include "interfaces/values/query.h"

struct ISortedIndex;
enum class IndexKind : int32_t;

/// Where a sort index that is filled in steps has got to. The caller keeps it between the steps.
struct SortIndexFill {
  /// The position of a fill that reads the records one by one.
  static constexpr int32_t kRecordByRecord = static_cast<int32_t>(0xAAEEAAEE);
  /// The position once the table's index has been walked, and only records without a value are left.
  static constexpr int32_t kIndexWalked = -1;

  /// 0 starts a fill, and comes back with its end.
  int32_t position = 0;
  /// Negative for no limit.
  double budgetSeconds = -1;
  /// How far to go back in the table's index, for entries that were removed since the last step.
  int32_t stepBack = 0;
  bool finished = false;
};

struct ITableBrowsing : IUnknown {
  static constexpr IID kIID = "A1516618-629B-11D2-A72E-0000C000CDD3"_guid;

  /// The records found replace the list, restrict it, or extend it.
  virtual HRESULT findRecords(IQuery* query, IIDList* ids) = 0;
  virtual HRESULT findAndRestrict(IQuery* query, IIDList* ids) = 0;
  virtual HRESULT findAndExtend(IQuery* query, IIDList* ids) = 0;
  /// Takes the records off the list that `findRecords` would not find. For a few records this needs no search in most
  /// cases. (`findAndRestrict` lets records without a value pass for "not equal".)
  virtual HRESULT keepFound(IQuery* query, IIDList* ids) = 0;
  virtual HRESULT copyAllRecordIDs(IIDList* ids) = 0;
  virtual HRESULT findByText(int32_t field, QueryOperator op, const CXString& text, IIDList* ids) = 0;
  virtual HRESULT findByTextUnlocked(int32_t field, QueryOperator op, const CXString& text, IIDList* ids) = 0;

  /// As in ITableRecordAccess.
  virtual HRESULT getRecord(int32_t id, IIDList* fields, IRecord** record) = 0;
  /// Everything that is stored, pseudo-fields included.
  virtual HRESULT getWholeRecord(int32_t id, IRecord** record) = 0;

  /// The kind of index that sorts the field; error 8049 when its type has none.
  virtual HRESULT getIndexKind(int32_t field, IndexKind* kind) = 0;
  /// The table's own index, for texts that of the thread's language if there is one; error 8049 without.
  virtual HRESULT getFieldIndex(int32_t field, ISortedIndex** index) = 0;
  /// Gives `target` one entry for each listed record. Those without a value get -1, the largest double or
  /// `IStringIndex::kHighestKey`. `holdsAllRecords` allows the table's index to be copied whole.
  virtual HRESULT fillFieldIndex(IIDList* ids, int32_t field, IndexKind kind, bool holdsAllRecords,
                                 ISortedIndex* target) = 0;
  /// The same in steps, each of which takes the records that it has entered off the list.
  virtual HRESULT fillFieldIndexTimed(IIDList* ids, int32_t field, IndexKind kind, bool holdsAllRecords,
                                      ISortedIndex* target, SortIndexFill* fill) = 0;
  /// A cancel is no failure, but leaves the catalog marked as damaged.
  virtual HRESULT rebuildIndexes(IProgress* progress, bool* cancelled) = 0;

  virtual HRESULT getRecordCount(int32_t* count) = 0;
  /// The records just as they are stored. The cursor also moves past one that cannot be read.
  virtual HRESULT getFirstRecord(int32_t* cursor, IRecord** record) = 0;
  virtual HRESULT getNextRecord(int32_t* cursor, IRecord** record) = 0;

  /// Shared access to the catalog. It nests.
  virtual HRESULT beginRead() = 0;
  virtual HRESULT endRead() = 0;
};

/// The same for callers that hold access.
struct ITableBrowsingPrivate : IUnknown {
  static constexpr IID kIID = "128FAC40-A7DB-11D3-9F5C-0080AD783050"_guid;

  virtual HRESULT findRecordsUnlocked(IQuery* query, IIDList* ids) = 0;
  virtual HRESULT copyAllRecordIDsUnlocked(IIDList* ids) = 0;
  virtual HRESULT getIndexKindUnlocked(int32_t field, IndexKind* kind) = 0;
  virtual HRESULT getFieldIndexUnlocked(int32_t field, ISortedIndex** index) = 0;
  virtual HRESULT getRecordUnlocked(int32_t id, IIDList* fields, IRecord** record) = 0;
};

/// A table's IIDList for callers that hold access.
struct IIDListPrivate : IUnknown {
  static constexpr IID kIID = "45A84440-A7DD-11D3-9F5C-0080AD783050"_guid;

  virtual HRESULT getCountUnlocked(int32_t* count) = 0;
  virtual HRESULT getIDsUnlocked(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) = 0;
  virtual HRESULT findIDUnlocked(int32_t id, bool* found, int32_t* position) = 0;
  virtual HRESULT removeID(int32_t id, bool* found, int32_t* position) = 0;
};
