// The found records of one catalog, in an order, with a cursor. Safe to call from any thread. The object also offers
// ISelection, ICatalogingProgress, IGetBaseObject, and an IUpdateSource for the notifications of collections and record
// tables, both plain and with the catalog ID in front.
//
// A null `fields` list asks for every field. Counts, positions and flags that report what a change did may be null.
#pragma once

#include "interfaces/database/collection.h"

struct IAssetTag;

struct IAssetTagCollection : IUnknown {
  static constexpr IID kIID = "FEF4A900-3B43-11D2-8CB2-0000C000CDD3"_guid;

  virtual HRESULT findAll() = 0;
  virtual HRESULT findByQuery(IQuery* query) = 0;
  virtual HRESULT narrowByQuery(IQuery* query) = 0;
  virtual HRESULT extendByQuery(IQuery* query) = 0;
  /// Always refused.
  virtual HRESULT reserved(void* argument) = 0;
  virtual HRESULT countRecords(int32_t* count) = 0;

  /// As ICollection's `enableSorting`, `disableSorting` and `getSortingFields`.
  virtual HRESULT addSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) = 0;
  virtual HRESULT replaceSortings(const int32_t* fieldIDs, int32_t count) = 0;
  virtual HRESULT getSortings(int32_t* enabled, int32_t* enabledCount, int32_t* sorted, int32_t* sortedCount) = 0;
  virtual HRESULT setSorting(const GUID& field) = 0;
  virtual HRESULT setFreeOrder() = 0;
  virtual HRESULT clearOrder() = 0;
  /// `*field` is written only when the records are sorted by a field. The other two may be null.
  virtual HRESULT getSorting(SortMode* mode, GUID* field, SortDirection* direction) = 0;
  virtual HRESULT setSortDirection(SortDirection direction) = 0;
  virtual HRESULT getSortDirection(SortDirection* direction) = 0;

  /// These three need a field list.
  virtual HRESULT getCurrentAssetTag(IIDList* fields, IAssetTag** tag) = 0;
  virtual HRESULT getNextAssetTag(IIDList* fields, IAssetTag** tag) = 0;
  virtual HRESULT getPreviousAssetTag(IIDList* fields, IAssetTag** tag) = 0;
  virtual HRESULT getCurrentIndex(int32_t* position) = 0;
  virtual HRESULT setCurrentIndex(int32_t position) = 0;

  virtual HRESULT getRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) = 0;
  virtual HRESULT containsRecordByID(int32_t recordID, bool* found) = 0;
  virtual HRESULT addRecordByID(int32_t recordID, int32_t* position) = 0;
  /// Shows its progress.
  virtual HRESULT addRecords(const int32_t* ids, int32_t count, int32_t* addedCount) = 0;
  virtual HRESULT addAssetTag(IAssetTag* tag) = 0;
  virtual HRESULT removeRecordByID(int32_t recordID) = 0;
  virtual HRESULT removeRecordAt(int32_t position) = 0;
  virtual HRESULT moveRecord(int32_t fromPosition, int32_t toPosition) = 0;
  virtual HRESULT moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) = 0;
  virtual HRESULT getRecordIndex(int32_t recordID, int32_t* position, bool* found) = 0;

  /// The catalog holds on to a collection until it is closed.
  virtual HRESULT close() = 0;
  virtual HRESULT getAssetTagByID(int32_t recordID, IIDList* fields, IAssetTag** tag) = 0;
  virtual HRESULT clone(IAssetTagCollection** copy) = 0;
  /// All records of the catalog, found or not.
  virtual HRESULT countTableRecords(int32_t* count) = 0;
  virtual HRESULT addRecordsWithoutProgress(const int32_t* ids, int32_t count, int32_t* addedCount) = 0;
};

struct IAssetTagCollection2 : IUnknown {
  static constexpr IID kIID = "E8162323-7FD3-4847-8E2C-EDFC9B580202"_guid;

  virtual HRESULT removeRecordsByID(const int32_t* ids, int32_t count, int32_t* removedCount) = 0;
};

struct IAssetTagCollection3 : IUnknown {
  static constexpr IID kIID = "AE28A8EC-F5F9-4E7B-8830-6F9A52CCC4DB"_guid;

  /// The record's values, keyed by field ID.
  virtual HRESULT getRecordData(int32_t recordID, IIDList* fields, IPack** values) = 0;
};

/// Tells a member of a multi-catalog collection the ID with which to announce its changes.
struct ISetSuperCollection : IUnknown {
  static constexpr IID kIID = "33380BE7-BDC9-47B5-9BAF-7B718561D819"_guid;

  virtual HRESULT setCatalogID(int32_t catalogID) = 0;
};
