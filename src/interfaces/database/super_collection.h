// The records of several catalogs as one list of items, each a catalog ID and a record ID. Safe to call from any
// thread. Its IUpdateSource offers the events of super_collection_events.h, with positions in this list.
//
// The member catalogs hold on to the collection until they are removed. Counts and positions that report what a change
// did may be null, and so may a `progress`.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/catalog/super_collection_types.h"
#include "interfaces/database/collection.h"

/// The proxy of a collection on a server. It offers IMessageClient.
inline constexpr CLSID CLSID_SuperCollectionClient = "83B960C2-9EC8-4245-9856-97154E32FC57"_guid;

class CCollectionSpec;
class CPictaraSession;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalog;
struct ICategories;
struct IStringListTable;

/// One field of the catalogs taken together.
class CSuperLayoutFieldData {
 public:
  GUID fieldUID;
  CXString name;
  bool sortIndexed = false;
  /// Every catalog that has the field gives it `kAllCatalogsFlag`.
  bool inAllCatalogs = false;
  /// For the caller's own use.
  int32_t callerValue = -1;

  static constexpr int32_t kAllCatalogsFlag = 0x400;
};

enum class tFillFromSetMode : int32_t { kRecordsAndSpec = 0, kRecords = 1, kSpec = 2 };

/// The pack of `getRecordFieldValues`: a list of records, each with a list of the fields that have a value.
namespace field_values_key {

inline constexpr FourCC kList = "List"_fcc;
inline constexpr FourCC kCatalogID = "CaID"_fcc;
inline constexpr FourCC kRecordID = "RcID"_fcc;
inline constexpr FourCC kField = "GUID"_fcc;
inline constexpr FourCC kType = "Type"_fcc;
inline constexpr FourCC kValue = "Val "_fcc;

}  // namespace field_values_key

struct ISuperCollection : IUnknown {
  static constexpr IID kIID = "035440B7-7CB2-4475-8C67-8B0FF6485FF1"_guid;

  /// Neither is announced.
  virtual HRESULT removeCatalogAt(int32_t index) = 0;
  virtual HRESULT removeCatalog(int32_t catalogID) = 0;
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
  virtual HRESULT getIndAssetTag(int32_t index, IIDList* fieldIDs, IAssetTag** tag, int32_t* catalogID) = 0;
  virtual HRESULT getAssetTag(int32_t catalogID, int32_t recordID, IIDList* fieldIDs, IAssetTag** tag) = 0;
  /// Makes the order a free one, and is not announced.
  virtual HRESULT moveAssetTag(int32_t fromIndex, int32_t toIndex) = 0;
  /// Fails without an error for a record that is no item.
  virtual HRESULT getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* index) = 0;
  virtual HRESULT addAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* index) = 0;
  /// The new items go to the end, in this order.
  virtual HRESULT addAssetTagsByID(const tRecordRec* pairs, int32_t count, int32_t* added) = 0;
  virtual HRESULT addAssetTagsByIDWithProgress(const tRecordRec* pairs, int32_t count, int32_t* added,
                                               IProgress* progress) = 0;

  virtual HRESULT getSortDirection(SortDirection* direction) = 0;
  /// Reverses the items, also when the direction stays.
  virtual HRESULT setSortDirection(SortDirection direction) = 0;
  virtual HRESULT getSortField(GUID* fieldUID) = 0;
  /// Sorts each catalog's records. The items follow with the next merge.
  virtual HRESULT sortByField(const GUID& fieldUID) = 0;
  virtual HRESULT setFreesorted() = 0;
  /// Each argument may be null. Fails without a catalog.
  virtual HRESULT getSorting(SortMode* kind, GUID* fieldUID, SortDirection* direction) = 0;
  /// Whether every catalog has the order of the field ready.
  virtual HRESULT canSortByField(const GUID& fieldUID, bool* possible) = 0;
  virtual HRESULT beginMerge(int32_t* total) = 0;
  virtual HRESULT mergeStep(int32_t* merged, bool* more) = 0;
  /// Without `apply` the items stay as they were.
  virtual HRESULT endMerge(bool apply) = 0;

  /// By UID, else by `name`, which may be null.
  virtual HRESULT hasMasterField(const GUID& fieldUID, const CXString* name, bool* has) = 0;
  /// A `BaseType`.
  virtual HRESULT getBasicFieldType(const GUID& fieldUID, int32_t* type) = 0;
  virtual HRESULT getSortIndexed(const GUID& fieldUID, bool* indexed) = 0;
  virtual HRESULT getStringEnum(int32_t catalogID, const GUID& fieldUID, CXString* name, IStringListTable** list) = 0;
  /// The first field's catalog fields stand for the second from now on.
  virtual HRESULT moveMasterField(const GUID& fieldUID, const GUID& targetUID) = 0;
  virtual HRESULT countMasterFields(int32_t* count) = 0;
  virtual HRESULT getIndMasterField(int32_t index, GUID* fieldUID) = 0;
  virtual HRESULT getFieldName(const GUID& fieldUID, CXString* name, bool* found) = 0;
  /// The field's ID in the first catalog that has it.
  virtual HRESULT getMasterFieldProperty(const GUID& fieldUID, int32_t* value) = 0;
  virtual HRESULT getFieldDefinitions(std::vector<CSuperLayoutFieldData>* fields) = 0;

  virtual HRESULT removeAllCatalogs() = 0;
  virtual HRESULT removeAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* index) = 0;
  HRESULT addAssetTagByID2(int32_t catalogID, int32_t recordID, int32_t* index) {
    return addAssetTagByID(catalogID, recordID, index);
  }
  virtual HRESULT resortAssetTag(int32_t catalogID, int32_t recordID, int32_t* oldIndex, int32_t* newIndex) = 0;
  /// Appends what the catalog's own collection holds, with `replace` in place of the catalog's items.
  virtual HRESULT loadCatalogRecords(int32_t catalogID, bool replace) = 0;
  /// A catalog that no query names shows nothing afterwards.
  virtual HRESULT findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) = 0;
  virtual HRESULT findCategories(const CListOf<tQueryRec>& queries, tQueryCombine mode) = 0;
  virtual HRESULT findAllRecords() = 0;
  virtual HRESULT findAllCategories() = 0;
  /// Two entries for each item, the catalog ID and the record ID; `first` and `count` count entries.
  virtual HRESULT getCatalogRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) = 0;
  /// The copy has the same records, catalog after catalog.
  virtual HRESULT clone(ISuperCollection** copy) = 0;
};

/// The category finds below the master category of a name; null is no limit.
struct ISuperCollection2 : IUnknown {
  static constexpr IID kIID = "395524B8-1BB0-4C40-AE7D-5E18B5112408"_guid;

  virtual HRESULT setCatalogCategories2(int32_t catalogID, ICategories* categories) = 0;
  virtual HRESULT findCategoriesInMasterSet(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                            const CXString* masterSet) = 0;
  virtual HRESULT findAllCategoriesInMasterSet(const CXString* masterSet) = 0;
};

struct ISuperCollectionLocal : IUnknown {
  static constexpr IID kIID = "0981EA1E-A28D-437B-84D0-B3BDB6B29644"_guid;

  /// Appends all its records, and keeps the catalog open while it is a member.
  virtual HRESULT addCatalog(ICatalog* catalog, int32_t* catalogID) = 0;
};

struct ISuperCollectionRemote : IUnknown {
  static constexpr IID kIID = "569ACBD8-F02E-47FE-A42A-0B3D4D1BCF06"_guid;

  /// `categories` may be null.
  virtual HRESULT addCatalog(ICatalog* catalog, IAssetTagCollection* collection, ICategories* categories,
                             int32_t serverCatalogID, int32_t* catalogID) = 0;
};

/// Sorting that can be cancelled. A cancel is no failure, and leaves the items as they were.
struct ISuperCollection3 : IUnknown {
  static constexpr IID kIID = "4F964918-8695-46A5-A42F-3F88BE5086D9"_guid;

  /// Fails when the peer does not serve this interface.
  virtual HRESULT probeInterface3() = 0;
  /// Sorts and merges; a sort that is running is cancelled first.
  virtual HRESULT sortByFieldCancellable(const GUID& fieldUID, IProgress* progress, bool* cancelled) = 0;
  virtual HRESULT mergeStepCancellable(int32_t* merged, bool* more, bool* cancelled) = 0;
  /// Requests are counted: each is taken back by a call with false.
  virtual HRESULT requestCancel(bool on) = 0;
  virtual HRESULT isCancelRequested(bool* requested) = 0;
};

struct ISuperCollection4 : IUnknown {
  static constexpr IID kIID = "494A0254-4C62-4A44-83AD-BBDF497AC7D5"_guid;

  /// Not announced.
  virtual HRESULT removeAssetTagsByID(const tRecordRec* pairs, int32_t count) = 0;
  /// As `getSortIndexed`, for the index that searches use.
  virtual HRESULT getSortIndexed2(const GUID& fieldUID, bool* indexed) = 0;
  virtual HRESULT getFieldDefinitionsForLanguage(uint8_t language, std::vector<CSuperLayoutFieldData>* fields) = 0;
  virtual HRESULT getFieldNameForLanguage(const GUID& fieldUID, uint8_t language, CXString* name, bool* found) = 0;
  /// Of all items.
  virtual HRESULT getRecordFieldValues(const GUID* fieldUIDs, int32_t fieldCount, IPack** values) = 0;
};

struct ISuperCollection5 : IUnknown {
  static constexpr IID kIID = "5097A7E0-1192-4B78-B695-44DD8CC542E4"_guid;

  /// Null `pairs` stand for all items. Records that cannot be read are left out.
  virtual HRESULT getRecordFieldValuesOfFields(const tRecordRec* pairs, int32_t pairCount, const GUID* fieldUIDs,
                                               int32_t fieldCount, IPack** values) = 0;
};

struct ISuperCollection6 : IUnknown {
  static constexpr IID kIID = "C03553D6-FE54-4DBD-A79D-9AD35EC9B920"_guid;

  virtual HRESULT getItemCount(int32_t* count) = 0;
  /// `spec` may be null.
  virtual HRESULT fillFromCollectionSet(const CXString& setName, CPictaraSession* session, CCollectionSpec* spec,
                                        tFillFromSetMode mode) = 0;
  /// `fileName` is a plain name. For the empty one a new name is made, which begins with "A" if `namePattern` is not 0,
  /// else with "C". `folder` is not 0 for the folder of shared collections.
  virtual HRESULT saveToCollectionsFolder(const CXString& name, int32_t namePattern, const CXString& fileName,
                                          int32_t folder, int32_t reserved, CPictaraSession* session,
                                          CXString* writtenName) = 0;
  virtual HRESULT deleteCollectionFile(const CXString& fileName, int32_t folder, CPictaraSession* session) = 0;
  /// Keyed by field ID. Leaves `*values` alone for a catalog that is no member.
  virtual HRESULT getRecordValues(int32_t catalogID, int32_t recordID, IIDList* fields, IPack** values) = 0;
};

struct ISuperCollection7 : IUnknown {
  static constexpr IID kIID = "1E5F4B71-F9CC-4D6A-9AF1-65A1C81731FF"_guid;

  /// The number of all the catalogs' records for each day from `firstDay` on, by a date field.
  virtual HRESULT getDailyStatistics(const GUID& fieldUID, uint32_t firstDay, int32_t* counts, int32_t length) = 0;
};
