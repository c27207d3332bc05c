// The records of several catalogs as a collection window shows them. To the multi-catalog collection that it wraps it
// adds the counts, a selection, and the sorting that the user chose, which it keeps in force across finds.
//
// Safe to call from any thread once it has been initialized; no lock is held during a call to another object. The
// wrapped collection holds it as a listener, so it lives until it is reset.
#pragma once

#include <atomic>
#include <optional>

#include "access/catalog/record_selection.h"
#include "access/notify/super_collection_relay.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/selected_rows.h"
#include "interfaces/database/super_collection.h"

class CAssetTagSuperCollection final
    : public ComDerived<SuperCollectionRelay<RecordSelection>, IAssetTagSuperCollection, IAssetTagSuperCollection2,
                        IAssetTagSuperCollection3, IAssetTagSuperCollection4, IAssetTagSuperCollection5,
                        IAssetTagSuperCollection6, IAssetTagSuperCollection7, ISelectedRecords, ISelectedRows> {
 public:
  // IAssetTagSuperCollection
  HRESULT initialize(CPictaraSession* session, ISuperCollection* collection) override;
  HRESULT addRemoteCatalog(ICatalog* catalog, IAssetTagCollection* collection, ICategories* categories,
                           int32_t serverCatalogID, int32_t* catalogID) override;
  HRESULT addLocalCatalog(ICatalog* catalog, int32_t* catalogID) override;
  HRESULT removeCatalogByID(int32_t catalogID) override;
  HRESULT countCatalogs(int32_t* count) override;
  HRESULT getIndCatalog(int32_t index, ICatalog** catalog, int32_t* catalogID, IAssetTagCollection** collection,
                        ICategories** categories) override;
  HRESULT getCatalogByID(int32_t catalogID, ICatalog** catalog, IAssetTagCollection** collection,
                         ICategories** categories) override;
  HRESULT setCatalogCategories(int32_t catalogID, ICategories* categories) override;
  HRESULT getCount(int32_t* count) override;
  HRESULT getTotalCount(int32_t* count) override;
  HRESULT getIndAssetTag(int32_t position, IIDList* fields, IAssetTag** tag, int32_t* catalogID) override;
  HRESULT getAssetTag(int32_t catalogID, int32_t recordID, IIDList* fields, IAssetTag** tag) override;
  HRESULT moveAssetTag(int32_t from, int32_t to) override;
  HRESULT getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* position) override;
  HRESULT addAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* position) override;
  HRESULT addRecordsWithProgress(const tRecordRec* records, int32_t count, int32_t* addedCount) override;
  HRESULT addRecords(const tRecordRec* records, int32_t count, int32_t* addedCount) override;
  HRESULT removeRecord(int32_t catalogID, int32_t recordID) override;
  HRESULT getSortDirection(SortDirection* direction) override;
  HRESULT setSortDirection(SortDirection direction) override;
  HRESULT getSortingByID(GUID* field) override;
  HRESULT setSortingByID(const GUID& field, IProgress* progress, bool* cancelled) override;
  HRESULT setFreesorted() override;
  HRESULT getSorting(SortMode* mode, GUID* field, SortDirection* direction) override;
  HRESULT hasMasterField(const GUID& field, const CXString* name, bool* present) override;
  HRESULT getBasicFieldType(const GUID& field, int32_t* type) override;
  HRESULT getSortIndexed(const GUID& field, bool* indexed) override;
  HRESULT getStringEnum(int32_t catalogID, const GUID& field, CXString* name, IStringListTable** list) override;
  HRESULT moveMasterField(const GUID& field, const GUID& target) override;
  HRESULT countMasterFields(int32_t* count) override;
  HRESULT getIndMasterField(int32_t index, GUID* field) override;
  HRESULT getFieldName(const GUID& field, CXString* name, bool* found) override;
  HRESULT notImplemented(int32_t, int32_t, int32_t, int32_t) override;
  HRESULT getSuperLayoutFieldData(std::vector<CSuperLayoutFieldData>* fields) override;
  HRESULT reset() override;
  HRESULT findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) override;
  HRESULT findCategories(const CListOf<tQueryRec>& queries, tQueryCombine mode) override;
  HRESULT findAllRecords() override;
  HRESULT findAllCategories() override;
  HRESULT getCatalogRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) override;
  HRESULT clone(IAssetTagSuperCollection** copy) override;

  // IAssetTagSuperCollection2
  HRESULT setICategories(int32_t catalogID, ICategories* categories) override;
  HRESULT findCategoriesWithString(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                   const CXString* masterCategory) override;
  HRESULT findAllCategoriesWithString(const CXString* masterCategory) override;

  // IAssetTagSuperCollection3
  HRESULT setPreferredSorting(const GUID& field) override;
  HRESULT setPreferredSortDirection(SortDirection direction) override;
  HRESULT sortIfAllowed(bool* sorted) override;

  // IAssetTagSuperCollection4
  HRESULT removeRecords(const tRecordRec* records, int32_t count) override;
  HRESULT getSortIndexed2(const GUID& field, bool* indexed) override;
  HRESULT getRecordFieldValues(const GUID* fields, int32_t fieldCount, IPack** values) override;
  HRESULT setSendCollectionChanged(bool send, bool* previous) override;

  // IAssetTagSuperCollection5
  HRESULT getRecordFieldValuesOf(const tRecordRec* records, int32_t recordCount, const GUID* fields, int32_t fieldCount,
                                 IPack** values) override;

  // IAssetTagSuperCollection6
  HRESULT fillFromCollectionSet(const CXString& setName, CCollectionSpec* spec, tFillFromSetMode mode) override;
  HRESULT newSetFromSuperCollection(const CXString& name, int32_t namePattern, const CXString& fileName, int32_t folder,
                                    int32_t reserved, CPictaraSession* session, CXString* writtenName) override;
  HRESULT deleteCollectionFile(const CXString& fileName, int32_t folder, CPictaraSession* session) override;
  HRESULT getRecordFieldValuesByID(int32_t catalogID, int32_t recordID, IIDList* fields, IPack** values) override;
  HRESULT getSuperCollection(IUnknown** collection) override;

  // IAssetTagSuperCollection7
  HRESULT getDailyStatistics(const GUID& field, uint32_t firstDay, int32_t* counts, int32_t days) override;

  // ISelectedRecords
  HRESULT getSelectedRecords(int32_t limit, std::vector<tRecordRec>* records) override;
  HRESULT selectRecords(const std::vector<tRecordRec>& records) override;
  HRESULT getSelectionChanges(uint64_t sinceState, RowChanges* changes) override;
  HRESULT moveRecords(const std::vector<tRecordRec>& records, const tRecordRec& staying) override;

  // ISelectedRows
  HRESULT selectRowsOf(uint64_t state, bool selected, RowRange rows) override;
  HRESULT isRowSelected(uint64_t state, int32_t row, bool* selected) override;
  HRESULT getNextSelectedRow(uint64_t state, int32_t* row, bool* found) override;

  // INotifySuperCollectionRecords
  HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition, int32_t newPosition,
                        bool moved) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT collectionChanged(int32_t catalogID, int32_t count) override;

  // INotifyTableRecordsSC
  HRESULT recordAdded(int32_t catalogID, int32_t recordID) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID) override;

  // INotifyTableLayoutSC
  HRESULT fieldAdded(int32_t catalogID, int32_t field) override;
  HRESULT fieldUpdated(int32_t catalogID, int32_t field) override;
  HRESULT fieldDeleted(int32_t catalogID, int32_t field) override;

  // INotifyClosingSC
  HRESULT hasClosed(int32_t catalogID) override;

  // INotifyDBPropertiesSC
  HRESULT accessibleHasChanged(int32_t catalogID, bool accessible) override;

 private:
  struct Sorting {
    SortMode mode = SortMode::kUnsorted;
    GUID field = kNoSortField;
    SortDirection direction = SortDirection::kAscending;
  };

  bool isBound() const;
  /// Another interface of the wrapped collection. Null, with the reason reported, when it has none.
  template <class Interface>
  CInterfacePtr<Interface> wrapped() const;
  void stopListening();

  /// Brings the rows and their selection into the present state of the wrapped collection. Events may come on several
  /// threads and overtake each other, so nothing goes by the positions that they tell.
  bool followRecords();
  /// Runs a change of the whole order, after which the same records are selected.
  template <class Change>
  bool reorder(const Change& change);
  std::optional<int32_t> readCount() const;
  bool readTotalCount();
  /// Announces the collection as changed if a call that has succeeded has changed its count unannounced.
  HRESULT catchUp(HRESULT result);
  /// Takes note that anything may have changed, and tells the listeners.
  void resync(int32_t catalogID, int32_t count);

  Sorting sorting() const;
  template <class Change>
  void changeSorting(Change change) {
    const std::scoped_lock guard(sortingLock_);
    change(sorting_);
  }
  std::optional<Sorting> readSorting() const;
  void reconcileSorting();
  void dropSortFieldIfGone();
  bool sort(const GUID& field, IProgress* progress, bool* cancelled);
  bool keepSorting(int32_t count, bool* sorted);
  template <class Find>
  HRESULT findKeepingSorting(Find find);

  CPictaraSession* session_ = nullptr;
  CInterfacePtr<ISuperCollection> collection_;
  std::atomic<int32_t> totalCount_ = 0;
  std::atomic<bool> sendCollectionChanged_ = true;
  std::atomic<int32_t> sortsRunning_ = 0;  ///< Their own changes must not start another sort.
  static constexpr tRecordRec kNoRecord{-1, -1};
  alignas(sizeof(tRecordRec)) std::atomic<tRecordRec> beingAdded_ = kNoRecord;

  mutable std::mutex sortingLock_;
  Sorting sorting_;
};
