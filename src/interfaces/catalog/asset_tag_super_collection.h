// The records of several catalogs as one list, with the selection and the sorting that the user chose: what a
// collection window shows. Safe to call from any thread. The object also offers ISelection, and an IUpdateSource for
// the notifications that carry a catalog ID.
#pragma once

#include <vector>

#include "interfaces/catalog/super_collection_types.h"
#include "interfaces/database/collection.h"

class CCollectionSpec;
class CPictaraSession;
class CSuperLayoutFieldData;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalog;
struct ICategories;
struct IStringListTable;
struct ISuperCollection;

inline constexpr CLSID CLSID_AssetTagSuperCollection = "09E21B38-F07B-4311-9583-9B38239415E4"_guid;

struct IAssetTagSuperCollection : IUnknown {
  static constexpr IID kIID = "131ED093-367C-44E1-8225-A2949C7CE79A"_guid;
  static constexpr GUID kNoSortField = "00000000-0000-0000-0000-0000C0000000"_guid;

  /// The session must outlive the object.
  virtual HRESULT initialize(CPictaraSession* session, ISuperCollection* collection) = 0;
  /// `categories` may be null.
  virtual HRESULT addRemoteCatalog(ICatalog* catalog, IAssetTagCollection* collection, ICategories* categories,
                                   int32_t serverCatalogID, int32_t* catalogID) = 0;
  virtual HRESULT addLocalCatalog(ICatalog* catalog, int32_t* catalogID) = 0;
  virtual HRESULT removeCatalogByID(int32_t catalogID) = 0;
  virtual HRESULT countCatalogs(int32_t* count) = 0;
  /// Every out argument of these two may be null.
  virtual HRESULT getIndCatalog(int32_t index, ICatalog** catalog, int32_t* catalogID, IAssetTagCollection** collection,
                                ICategories** categories) = 0;
  virtual HRESULT getCatalogByID(int32_t catalogID, ICatalog** catalog, IAssetTagCollection** collection,
                                 ICategories** categories) = 0;
  virtual HRESULT setCatalogCategories(int32_t catalogID, ICategories* categories) = 0;

  virtual HRESULT getCount(int32_t* count) = 0;
  /// All records of the catalogs, found or not.
  virtual HRESULT getTotalCount(int32_t* count) = 0;
  virtual HRESULT getIndAssetTag(int32_t position, IIDList* fields, IAssetTag** tag, int32_t* catalogID) = 0;
  virtual HRESULT getAssetTag(int32_t catalogID, int32_t recordID, IIDList* fields, IAssetTag** tag) = 0;
  virtual HRESULT moveAssetTag(int32_t from, int32_t to) = 0;
  virtual HRESULT getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* position) = 0;
  virtual HRESULT addAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* position) = 0;
  virtual HRESULT addRecordsWithProgress(const tRecordRec* records, int32_t count, int32_t* addedCount) = 0;
  virtual HRESULT addRecords(const tRecordRec* records, int32_t count, int32_t* addedCount) = 0;
  virtual HRESULT removeRecord(int32_t catalogID, int32_t recordID) = 0;

  virtual HRESULT getSortDirection(SortDirection* direction) = 0;
  virtual HRESULT setSortDirection(SortDirection direction) = 0;
  virtual HRESULT getSortingByID(GUID* field) = 0;
  /// A cancel is no failure. `progress` and `cancelled` may be null.
  virtual HRESULT setSortingByID(const GUID& field, IProgress* progress, bool* cancelled) = 0;
  virtual HRESULT setFreesorted() = 0;
  /// Each argument may be null. The field outlasts a find that has left the records unsorted.
  virtual HRESULT getSorting(SortMode* mode, GUID* field, SortDirection* direction) = 0;

  /// The fields of all catalogs together. A `name` may be null.
  virtual HRESULT hasMasterField(const GUID& field, const CXString* name, bool* present) = 0;
  virtual HRESULT getBasicFieldType(const GUID& field, int32_t* type) = 0;
  virtual HRESULT getSortIndexed(const GUID& field, bool* indexed) = 0;
  virtual HRESULT getStringEnum(int32_t catalogID, const GUID& field, CXString* name, IStringListTable** list) = 0;
  virtual HRESULT moveMasterField(const GUID& field, const GUID& target) = 0;
  virtual HRESULT countMasterFields(int32_t* count) = 0;
  virtual HRESULT getIndMasterField(int32_t index, GUID* field) = 0;
  virtual HRESULT getFieldName(const GUID& field, CXString* name, bool* found) = 0;
  /// Always E_NOTIMPL.
  virtual HRESULT notImplemented(int32_t, int32_t, int32_t, int32_t) = 0;
  virtual HRESULT getSuperLayoutFieldData(std::vector<CSuperLayoutFieldData>* fields) = 0;

  /// Removes all catalogs and stops listening. The wrapped collection holds on to the object until then.
  virtual HRESULT reset() = 0;
  virtual HRESULT findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) = 0;
  virtual HRESULT findCategories(const CListOf<tQueryRec>& queries, tQueryCombine mode) = 0;
  virtual HRESULT findAllRecords() = 0;
  virtual HRESULT findAllCategories() = 0;
  /// Two entries for each position, the catalog ID and the record ID; `first` and `count` count entries.
  virtual HRESULT getCatalogRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) = 0;
  virtual HRESULT clone(IAssetTagSuperCollection** copy) = 0;
};

struct IAssetTagSuperCollection2 : IUnknown {
  static constexpr IID kIID = "A460F913-3152-4F80-BDE2-9F868216C3FA"_guid;

  virtual HRESULT setICategories(int32_t catalogID, ICategories* categories) = 0;
  /// Below the master category of that name; null is no limit.
  virtual HRESULT findCategoriesWithString(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                           const CXString* masterCategory) = 0;
  virtual HRESULT findAllCategoriesWithString(const CXString* masterCategory) = 0;
};

struct IAssetTagSuperCollection3 : IUnknown {
  static constexpr IID kIID = "84A59424-A56C-4430-9483-E0CD134DAEDB"_guid;

  /// Neither sorts.
  virtual HRESULT setPreferredSorting(const GUID& field) = 0;
  virtual HRESULT setPreferredSortDirection(SortDirection direction) = 0;
  /// Puts the preferred sorting in force if the user's preferences allow it for so many records. `sorted` may be null.
  virtual HRESULT sortIfAllowed(bool* sorted) = 0;
};

struct IAssetTagSuperCollection4 : IUnknown {
  static constexpr IID kIID = "35170F52-E218-4284-A04A-96F4B75FB88A"_guid;

  virtual HRESULT removeRecords(const tRecordRec* records, int32_t count) = 0;
  virtual HRESULT getSortIndexed2(const GUID& field, bool* indexed) = 0;
  /// Of all records.
  virtual HRESULT getRecordFieldValues(const GUID* fields, int32_t fieldCount, IPack** values) = 0;
  /// While it is off, `collectionChanged` is neither handled nor passed on. `previous` may be null.
  virtual HRESULT setSendCollectionChanged(bool send, bool* previous) = 0;
};

struct IAssetTagSuperCollection5 : IUnknown {
  static constexpr IID kIID = "CFEAC2A0-1820-4E08-B264-F232080D2E0F"_guid;

  /// Null `records` stand for all.
  virtual HRESULT getRecordFieldValuesOf(const tRecordRec* records, int32_t recordCount, const GUID* fields,
                                         int32_t fieldCount, IPack** values) = 0;
};

struct IAssetTagSuperCollection6 : IUnknown {
  static constexpr IID kIID = "63CC8B58-C760-4D62-B849-40EB137BCBED"_guid;

  virtual HRESULT fillFromCollectionSet(const CXString& setName, CCollectionSpec* spec, tFillFromSetMode mode) = 0;
  /// Saves the collection as a file in one of the server's collection folders.
  virtual HRESULT newSetFromSuperCollection(const CXString& name, int32_t namePattern, const CXString& fileName,
                                            int32_t folder, int32_t reserved, CPictaraSession* session,
                                            CXString* writtenName) = 0;
  virtual HRESULT deleteCollectionFile(const CXString& fileName, int32_t folder, CPictaraSession* session) = 0;
  virtual HRESULT getRecordFieldValuesByID(int32_t catalogID, int32_t recordID, IIDList* fields, IPack** values) = 0;
  virtual HRESULT getSuperCollection(IUnknown** collection) = 0;
};

struct IAssetTagSuperCollection7 : IUnknown {
  static constexpr IID kIID = "50C7E9AB-9455-4325-8E70-53136A9781FA"_guid;

  /// The number of records for each day from `firstDay` on, by a date field.
  virtual HRESULT getDailyStatistics(const GUID& field, uint32_t firstDay, int32_t* counts, int32_t days) = 0;
};
