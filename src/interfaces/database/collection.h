// A collection: the records of one table that a find produced, in an order, with a cursor. Safe to call from any
// thread. Positions count from 0 in the order that the user sees. Its IUpdateSource offers INotifyCollectionRecords,
// INotifyCollectionSorting, INotifyDBCategories and INotifyClosing.
//
// A null `fields` list asks for every field. Counts, positions and flags that report what a change did may be null.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;
struct IIDList;
struct IPack;
struct IProgress;
struct IQuery;
struct IRecord;
struct IRecordBrowser;
struct IUnsortedIDList;
struct MemoryHandle;

enum class SortMode : int32_t {
  kUnsorted = 0,  ///< By record ID.
  kByField = 1,
  kFrozen = 2,  ///< An order that the user arranges by hand.
};

enum class SortDirection : int32_t { kAscending = 0, kDescending = 1 };

struct ICollection : IUnknown {
  static constexpr IID kIID = "83F84470-5132-11D2-ABA6-008048E82F96"_guid;
  static constexpr int32_t kNoField = -1;
  static constexpr int32_t kNoPosition = -1;

  /// Every find leaves the collection unsorted and ascending.
  virtual HRESULT findAll() = 0;
  virtual HRESULT findByQuery(IQuery* query) = 0;
  virtual HRESULT narrowByQuery(IQuery* query) = 0;
  virtual HRESULT extendByQuery(IQuery* query) = 0;
  virtual HRESULT getCount(int32_t* count) = 0;

  /// The fields whose order is kept ready; `exclusive` drops all others.
  virtual HRESULT enableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) = 0;
  /// A null array stands for all of them.
  virtual HRESULT disableSorting(const int32_t* fieldIDs, int32_t count) = 0;
  /// An array takes at most its count, which stays; the count of a null array receives the total.
  virtual HRESULT getSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted, int32_t* sortedCount) = 0;
  virtual HRESULT sortByField(int32_t fieldID) = 0;
  virtual HRESULT freezeOrder() = 0;
  virtual HRESULT unsort() = 0;
  virtual HRESULT setSortDirection(SortDirection direction) = 0;
  /// Each argument may be null.
  virtual HRESULT getSorting(SortMode* mode, int32_t* fieldID, SortDirection* direction) = 0;

  virtual HRESULT getTableName(CXString* name) = 0;

  /// Error 8008 when the cursor, which moves first, is outside the collection.
  virtual HRESULT getCurrentRecord(IIDList* fields, IRecord** record) = 0;
  virtual HRESULT nextRecord(IIDList* fields, IRecord** record) = 0;
  virtual HRESULT previousRecord(IIDList* fields, IRecord** record) = 0;
  virtual HRESULT getPosition(int32_t* position) = 0;
  virtual HRESULT setPosition(int32_t position) = 0;

  virtual HRESULT getRecord(int32_t recordID, IIDList* fields, IRecord** record) = 0;
  virtual HRESULT containsRecord(int32_t recordID, bool* found) = 0;
  virtual HRESULT newRecordBrowser(IIDList* recordIDs, IIDList* fields, IRecordBrowser** browser) = 0;
  /// The range is cut to what exists.
  virtual HRESULT getRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) = 0;

  /// `*added` tells whether the collection holds the record now; else `*position` is kNoPosition.
  virtual HRESULT addRecord(int32_t recordID, int32_t* position, bool* added) = 0;
  virtual HRESULT addRecords(const int32_t* ids, int32_t count, int32_t* addedCount) = 0;
  virtual HRESULT removeRecords(const int32_t* ids, int32_t count, int32_t* removedCount) = 0;
  virtual HRESULT removeRecordsAt(int32_t start, int32_t count, int32_t* removedCount) = 0;
  /// These two need a frozen order.
  virtual HRESULT moveRecord(int32_t fromPosition, int32_t toPosition) = 0;
  virtual HRESULT moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) = 0;
  virtual HRESULT getRecordPosition(int32_t recordID, int32_t* position, bool* found) = 0;

  /// The table holds on to its collections until they are closed.
  virtual HRESULT close() = 0;
  virtual HRESULT clone(ICollection** collection) = 0;
  /// `progress` may be null.
  virtual HRESULT addRecordsWithProgress(const int32_t* ids, int32_t count, int32_t* addedCount,
                                         IProgress* progress) = 0;
};

/// The finds of a category collection, limited to what lies under the master category of a name. Null is no limit.
struct ICollection2 : IUnknown {
  static constexpr IID kIID = "318AD8FB-EB17-4487-8B4F-B513695F5FF3"_guid;

  virtual HRESULT findAllInMasterCategory(const CXString* masterCategory) = 0;
  virtual HRESULT findByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) = 0;
  virtual HRESULT narrowByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) = 0;
  virtual HRESULT extendByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) = 0;
};

struct ICollection3 : IUnknown {
  static constexpr IID kIID = "939C42CF-F320-49BE-A1CF-164633C416AC"_guid;

  /// Without `notify` a category collection does not announce the change.
  virtual HRESULT findAllInMasterCategoryEx(const CXString* masterCategory, bool notify) = 0;
};

/// Offered by the category collections of a server.
struct ICollection4 : IUnknown {
  static constexpr IID kIID = "CC92794A-AC53-499E-BE84-E1BEBE3F6401"_guid;

  /// As IDBCategories3::findQueryCategories.
  virtual HRESULT findCategoryIDs(IQuery* query, int32_t flags, MemoryHandle** ids) = 0;
};

/// What a user who sees only the collection may do.
struct IEnterpriseCollection : IUnknown {
  static constexpr IID kIID = "784EDCD0-2A71-11D4-BC95-0080AD78309B"_guid;

  /// The part of the category tree that the collection shows; `kind` goes to the catalog.
  virtual HRESULT getCollectionCategories(int32_t kind, IPack** pack) = 0;
  /// Whether categories may be put under this one: error 3006 outside the collection, 12005 for a related category.
  virtual HRESULT checkCategoryUsable(int32_t categoryID) = 0;
  /// Whether the record may be deleted (A) or changed (B): error 3006 outside the collection.
  virtual HRESULT checkRecordA(int32_t recordID) = 0;
  virtual HRESULT checkRecordB(int32_t recordID) = 0;
};

/// For the engine's catalog. All of these may be called with or without the catalog's lock.
struct ICollectionPrivate : IUnknown {
  static constexpr IID kIID = "35ED3C10-A81D-11D3-9F5D-0080AD783050"_guid;

  virtual HRESULT getCountUnlocked(int32_t* count) = 0;
  /// Every record, whatever the live filter says.
  virtual HRESULT findAllPrivate() = 0;
  virtual HRESULT nextRecordUnlocked(IIDList* fields, IRecord** record) = 0;
  /// These three read records as stored, also while the table is busy.
  virtual HRESULT nextRecordPrivate(IIDList* fields, IRecord** record) = 0;
  virtual HRESULT currentRecordPrivate(IIDList* fields, IRecord** record) = 0;
  virtual HRESULT getRecordPrivate(int32_t recordID, IIDList* fields, IRecord** record) = 0;
  virtual HRESULT getTableNameUnlocked(CXString* name) = 0;
  /// Categories that count as shown without being in the collection.
  virtual HRESULT setAdditionalCategoryIDs(IIDList* ids) = 0;
  virtual HRESULT addRecordsNotify(const int32_t* ids, int32_t count, int32_t* addedCount, bool notify) = 0;
  virtual HRESULT getRecordIDsUnlocked(int32_t start, int32_t count, IUnsortedIDList** ids) = 0;
  virtual HRESULT addRecordsBulk(const int32_t* ids, int32_t count, int32_t* addedCount, IProgress* progress,
                                 bool notify) = 0;
};
