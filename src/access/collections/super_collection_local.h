// The multi-catalog collection of this process. Its items mirror the members' own collections: it hears their changes,
// follows them, and passes them on with positions in the item list. It merges their sorted orders and their fields.
//
// Safe to call from any thread. Members are never called while a lock of the items is held, and notifications take no
// lock that a caller holds while it waits for a member. A server's stub derives from it.
#pragma once

#include <atomic>
#include <map>
#include <unordered_map>

#include "access/collections/item_merge.h"
#include "access/notify/super_collection_relay.h"
#include "base/util/scope_guard.h"
#include "services/layout/super_layout.h"

class CCollectionSet;

class CSuperCollectionLocal
    : public ComDerived<SuperCollectionRelay<CSuperCollectionBase>, ISuperCollectionLocal, ISuperCollection3,
                        ISuperCollection4, ISuperCollection5, ISuperCollection6, ISuperCollection7, IItemRows> {
 public:
  CSuperCollectionLocal() : CGDBObject("SuperCollectionLocal") {}

  // Members: super_collection_local.cpp
  HRESULT addCatalog(ICatalog* catalog, int32_t* catalogID) override;
  /// Takes over the collection. After a failure it is closed, and nothing else has changed.
  HRESULT attach(ICatalog* catalog, int32_t catalogID, IAssetTagCollection* collection);
  HRESULT removeCatalog(int32_t catalogID) override { return toResult(removeMember(catalogID)); }
  HRESULT getTotalCount(int32_t* count) override;
  HRESULT clone(ISuperCollection** copy) override;

  // Items and finds: super_collection_items.cpp
  HRESULT getCount(int32_t* count) override;
  HRESULT getItemCount(int32_t* count) override { return getCount(count); }
  HRESULT getIndAssetTag(int32_t index, IIDList* fieldIDs, IAssetTag** tag, int32_t* catalogID) override;
  HRESULT getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* index) override;
  HRESULT getCatalogRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) override;
  /// Cut to what exists.
  ItemList::Items getItemRange(int32_t first, int32_t count, uint64_t* state) const {
    return items_.range(first, count, state);
  }
  HRESULT getRowChanges(uint64_t sinceState, RowChanges* changes) override;
  HRESULT getItemsOfRows(uint64_t state, const std::vector<RowRange>& rows, std::vector<tRecordRec>* items) override;
  HRESULT getRowsOfItems(const std::vector<tRecordRec>& items, uint64_t* state, std::vector<RowRange>* rows) override;
  HRESULT moveItems(const std::vector<tRecordRec>& items, const tRecordRec& staying) override;
  HRESULT moveAssetTag(int32_t fromIndex, int32_t toIndex) override;
  HRESULT addAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* index) override;
  HRESULT addAssetTagsByID(const tRecordRec* pairs, int32_t count, int32_t* added) override;
  HRESULT addAssetTagsByIDWithProgress(const tRecordRec* pairs, int32_t count, int32_t* added,
                                       IProgress* progress) override;
  HRESULT removeAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* index) override;
  HRESULT removeAssetTagsByID(const tRecordRec* pairs, int32_t count) override;
  HRESULT loadCatalogRecords(int32_t catalogID, bool replace) override;
  HRESULT findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) override;
  HRESULT findAllRecords() override;

  // Sorting: super_collection_sorting.cpp
  HRESULT getSorting(SortMode* kind, GUID* fieldUID, SortDirection* direction) override;
  HRESULT getSortDirection(SortDirection* direction) override { return getSorting(nullptr, nullptr, direction); }
  HRESULT getSortField(GUID* fieldUID) override { return getSorting(nullptr, fieldUID, nullptr); }
  HRESULT setSortDirection(SortDirection direction) override;
  HRESULT sortByField(const GUID& fieldUID) override { return sortMembers(fieldUID, nullptr); }
  HRESULT setFreesorted() override;
  HRESULT canSortByField(const GUID& fieldUID, bool* possible) override;
  HRESULT beginMerge(int32_t* total) override;
  HRESULT mergeStep(int32_t* merged, bool* more) override { return mergeStepCancellable(merged, more, nullptr); }
  HRESULT mergeStepCancellable(int32_t* merged, bool* more, bool* cancelled) override;
  HRESULT endMerge(bool apply) override;
  HRESULT probeInterface3() override { return S_OK; }
  HRESULT sortByFieldCancellable(const GUID& fieldUID, IProgress* progress, bool* cancelled) override;
  HRESULT requestCancel(bool on) override;
  HRESULT isCancelRequested(bool* requested) override;
  HRESULT resortAssetTag(int32_t catalogID, int32_t recordID, int32_t* oldIndex, int32_t* newIndex) override;

  // Fields: super_collection_fields.cpp
  HRESULT hasMasterField(const GUID& fieldUID, const CXString* name, bool* has) override;
  HRESULT getBasicFieldType(const GUID& fieldUID, int32_t* type) override;
  HRESULT getSortIndexed(const GUID& fieldUID, bool* indexed) override;
  HRESULT getSortIndexed2(const GUID& fieldUID, bool* indexed) override;
  HRESULT moveMasterField(const GUID& fieldUID, const GUID& targetUID) override;
  HRESULT countMasterFields(int32_t* count) override;
  HRESULT getIndMasterField(int32_t index, GUID* fieldUID) override;
  HRESULT getMasterFieldProperty(const GUID& fieldUID, int32_t* value) override;
  HRESULT getFieldName(const GUID& fieldUID, CXString* name, bool* found) override;
  HRESULT getFieldNameForLanguage(const GUID& fieldUID, uint8_t language, CXString* name, bool* found) override;
  HRESULT getFieldDefinitions(std::vector<CSuperLayoutFieldData>* fields) override;
  HRESULT getFieldDefinitionsForLanguage(uint8_t language, std::vector<CSuperLayoutFieldData>* fields) override;

  // Values: super_collection_values.cpp
  HRESULT getRecordFieldValues(const GUID* fieldUIDs, int32_t fieldCount, IPack** values) override;
  HRESULT getRecordFieldValuesOfFields(const tRecordRec* pairs, int32_t pairCount, const GUID* fieldUIDs,
                                       int32_t fieldCount, IPack** values) override;
  HRESULT getRecordValues(int32_t catalogID, int32_t recordID, IIDList* fields, IPack** values) override;
  HRESULT getDailyStatistics(const GUID& fieldUID, uint32_t firstDay, int32_t* counts, int32_t length) override;

  // Collection files: super_collection_files.cpp
  HRESULT fillFromCollectionSet(const CXString& setName, CPictaraSession* session, CCollectionSpec* spec,
                                tFillFromSetMode mode) override;
  HRESULT saveToCollectionsFolder(const CXString& name, int32_t namePattern, const CXString& fileName, int32_t folder,
                                  int32_t reserved, CPictaraSession* session, CXString* writtenName) override;
  HRESULT deleteCollectionFile(const CXString& fileName, int32_t folder, CPictaraSession* session) override;

  // Notifications: super_collection_events.cpp
  HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition, int32_t newPosition,
                        bool moved) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT collectionChanged(int32_t catalogID, int32_t count) override;
  // Of records that the member may not hold, or not any more.
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID) override;
  HRESULT fieldAdded(int32_t catalogID, int32_t field) override;
  HRESULT fieldUpdated(int32_t catalogID, int32_t field) override;
  HRESULT fieldDeleted(int32_t catalogID, int32_t field) override;
  /// Not passed on.
  HRESULT accessibleHasChanged(int32_t, bool) override { return S_OK; }

 protected:
  void memberRemoved(const tCollectionRec& member) override;
  void announceAllChanged();
  /// Those of a member's table that may be counted; null for all.
  virtual HRESULT getVisibleRecords(int32_t /*catalogID*/, IIDList** ids) const {
    *ids = nullptr;
    return S_OK;
  }

  /// The ID of the open catalog that a saved collection knows by its location; `kSkippedCatalog` without one.
  virtual std::optional<int32_t> findCatalogAt(const CXString& location) const;

  using Meetings = std::vector<ItemList::Meeting>;
  /// Called when items have left their places: finds new places for their neighbours if they are out of order.
  void reunite(const Meetings& left);
  /// The same for deleted items, in an event of its own.
  virtual void reuniteAfterDeletions(const Meetings& left) { reunite(left); }

 private:
  struct Sorting {
    SortMode mode = SortMode::kUnsorted;
    GUID field;
    SortDirection direction = SortDirection::kAscending;
  };

  /// While it lives, the deletions and reloads that this thread causes are left to the operation that made it.
  [[nodiscard]] ScopedValue<const CSuperCollectionLocal*> bulkChange() const { return {inBulkChange_, this}; }

  /// One ID for each catalog of the set.
  std::optional<CListOf<int32_t>> findCatalogs(const CCollectionSet& set) const;

  bool listenTo(IAssetTagCollection* collection);
  void stopListeningTo(IAssetTagCollection* collection);
  /// Of a catalog that is a member twice, the second member's records are appended.
  void loadItems(const ItemList::Reading& reading, int32_t catalogID, std::span<const int32_t> recordIDs, bool replace);
  void admitLate(const ItemList::Items& late);
  /// Whether its member has the record.
  bool isHeld(const tRecordRec& item) const;
  /// False, with nothing done, when more has changed.
  bool followSingleChange(int32_t catalogID);
  /// The same for the only catalog, whose order is that of the items. More changes are told as one.
  bool followOnlyCatalog(int32_t catalogID);
  void tell(const ItemList::Step& step);
  /// Puts a new item into its place, and answers that. A record may have left its member before its arrival is told:
  /// such an item stays out, and its place is `kNotFound`.
  ItemList::Move admit(const tRecordRec& item);
  /// The gaps to look at now that a change of the record has been told.
  Meetings takeGaps(const tRecordRec& changed);

  /// Runs a find in each member, and then shows what they hold.
  HRESULT findInMembers(const std::function<bool(const tCollectionRec&)>& find);

  std::optional<Sorting> currentSorting();
  /// `cancelled` is null for a sort that cannot be cancelled.
  HRESULT sortMembers(const GUID& fieldUID, bool* cancelled);
  bool isSortedByField();
  bool addSortedSources(const Members& sources, ItemMerge& merge) const;
  /// The order of one catalog is taken over at once, that of several is still to be merged. Nothing on failure.
  std::optional<ItemMerge> newMerge();
  bool mergeAnew();

  // The places of single records: super_collection_places.cpp
  class ItemOrder;
  /// Null when the items follow no rule: a new one goes to the end.
  std::optional<ItemOrder> itemOrder();
  /// Puts an item where its record belongs. One that is not new, and has gone, stays away.
  ItemList::Move place(const tRecordRec& item, bool isNew);
  /// `search` is told where the item is, and answers its position among the others.
  template <class Search>
  ItemList::Move place(const tRecordRec& item, bool isNew, const Search& search);

  HRESULT isIndexedEverywhere(const GUID& fieldUID, int32_t indexBit, bool* indexed);
  CXString nameOf(const CSuperLayout::MasterField& field, uint8_t language) const;
  bool readFieldProperties(const CSuperLayout::MasterField& field, CSuperLayoutFieldData& data) const;
  CSuperLayout::Refresh fieldRefresher() const;

  /// Counts an update of the field, and answers how many were still expected of its creation.
  int32_t takePendingUpdate(int32_t catalogID, int32_t field);

  static inline thread_local const CSuperCollectionLocal* inBulkChange_ = nullptr;
  /// The change that this thread has heard of last. The member's own collection tells of it next, if it has the record.
  struct ToldChange {
    tRecordRec item;
    bool isDeletion;
  };
  static inline thread_local ToldChange toldByTable_{};

  ItemList items_;
  std::mutex deletionLock_;
  /// Where deleted items were, by the item before. Their neighbours cannot be compared during the deletion.
  std::unordered_map<tRecordRec, tRecordRec> gaps_;
  std::atomic<int32_t> joining_ = 0;  ///< Members that announce changes already but are not in the list yet.
  CSuperLayout layout_;

  std::atomic<int32_t> cancelRequests_ = 0;
  /// Held for a whole cancellable sort.
  CZthSimpleLock sortLock_;
  CZthSimpleLock mergeLock_;
  std::optional<ItemMerge> merge_;

  std::mutex pendingLock_;
  /// By catalog ID and field ID.
  std::map<std::pair<int32_t, int32_t>, int32_t> pendingFieldUpdates_;
};
