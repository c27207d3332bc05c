// The proxy of a multi-catalog collection whose catalogs a server has open. The stub keeps the items, their order and
// the fields; the member catalogs are proxies of their own, and answer here what concerns one of them.
//
// Safe to call from any thread. It is registered for notices from `attachTarget` until its catalogs are removed.
#pragma once

#include <atomic>
#include <optional>

#include "access/collections/remote/collection_proxy.h"
#include "access/collections/remote/item_window.h"
#include "access/collections/super_collection_base.h"
#include "access/notify/super_collection_relay.h"
#include "access/remote/noticed_answer.h"

enum class SuperCollectionError : int32_t { kOnAnotherServer = 68 };

class CSuperCollectionClient final
    : public ComDerived<SuperCollectionRelay<CSuperCollectionBase>, ISuperCollectionRemote, ISuperCollection3,
                        ISuperCollection4, ISuperCollection5, ISuperCollection6, ISuperCollection7, IItemRows,
                        IMessageClient, IMessageSink>,
      public CollectionProxy {
 public:
  CSuperCollectionClient() : CGDBObject("SuperCollectionClient"), CollectionProxy(AccessError::kNotConnected) {}

  HRESULT attachTarget(ITarget* target) override;

  // Members: super_collection_client.cpp
  HRESULT addCatalog(ICatalog* catalog, IAssetTagCollection* collection, ICategories* categories,
                     int32_t serverCatalogID, int32_t* catalogID) override;
  /// Its collection and categories stay open.
  HRESULT removeCatalog(int32_t catalogID) override;
  HRESULT removeCatalogAt(int32_t) override { return fail(RemoteError::kNotOffered); }
  HRESULT removeAllCatalogs() override;
  HRESULT clone(ISuperCollection** copy) override;

  // Items: super_collection_client_items.cpp
  HRESULT getCount(int32_t* count) override;
  HRESULT getItemCount(int32_t* count) override { return getCount(count); }
  HRESULT getTotalCount(int32_t* count) override;
  HRESULT getIndAssetTag(int32_t index, IIDList* fieldIDs, IAssetTag** tag, int32_t* catalogID) override;
  HRESULT getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* index) override;
  HRESULT getCatalogRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) override;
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

  // Finding
  HRESULT findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) override;
  HRESULT findAllRecords() override;
  HRESULT findCategoriesInMasterSet(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                    const CXString* masterSet) override;
  HRESULT findAllCategoriesInMasterSet(const CXString* masterSet) override;

  // Sorting
  HRESULT getSorting(SortMode* kind, GUID* fieldUID, SortDirection* direction) override;
  HRESULT getSortDirection(SortDirection* direction) override;
  HRESULT getSortField(GUID* fieldUID) override;
  HRESULT setSortDirection(SortDirection direction) override;
  HRESULT sortByField(const GUID& fieldUID) override;
  HRESULT setFreesorted() override;
  HRESULT canSortByField(const GUID& fieldUID, bool* possible) override;
  HRESULT beginMerge(int32_t* total) override;
  HRESULT mergeStep(int32_t* merged, bool* more) override { return mergeStepCancellable(merged, more, nullptr); }
  HRESULT mergeStepCancellable(int32_t* merged, bool* more, bool* cancelled) override;
  HRESULT endMerge(bool apply) override;
  HRESULT probeInterface3() override;
  HRESULT sortByFieldCancellable(const GUID& fieldUID, IProgress* progress, bool* cancelled) override;

  // Fields: super_collection_client_fields.cpp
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

  // Values and collection files
  HRESULT getRecordFieldValues(const GUID* fieldUIDs, int32_t fieldCount, IPack** values) override;
  HRESULT getRecordFieldValuesOfFields(const tRecordRec* pairs, int32_t pairCount, const GUID* fieldUIDs,
                                       int32_t fieldCount, IPack** values) override;
  HRESULT getRecordValues(int32_t catalogID, int32_t recordID, IIDList* fields, IPack** values) override;
  HRESULT getDailyStatistics(const GUID& fieldUID, uint32_t firstDay, int32_t* counts, int32_t length) override;
  HRESULT fillFromCollectionSet(const CXString& setName, CPictaraSession* session, CCollectionSpec* spec,
                                tFillFromSetMode mode) override;
  HRESULT saveToCollectionsFolder(const CXString& name, int32_t namePattern, const CXString& fileName, int32_t folder,
                                  int32_t reserved, CPictaraSession* session, CXString* writtenName) override;
  HRESULT deleteCollectionFile(const CXString& fileName, int32_t folder, CPictaraSession* session) override;

  // The server does these by itself.
  HRESULT resortAssetTag(int32_t, int32_t, int32_t*, int32_t*) override { return fail(RemoteError::kNotOffered); }
  HRESULT loadCatalogRecords(int32_t, bool) override { return fail(RemoteError::kNotOffered); }
  HRESULT requestCancel(bool) override { return fail(RemoteError::kNotOffered); }
  HRESULT isCancelRequested(bool*) override { return fail(RemoteError::kNotOffered); }

  // Notices: super_collection_client_notices.cpp
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* notice, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }
  HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition, int32_t newPosition,
                        bool moved) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT collectionChanged(int32_t catalogID, int32_t count) override;
  HRESULT fieldAdded(int32_t catalogID, int32_t field) override;
  HRESULT fieldUpdated(int32_t catalogID, int32_t field) override;
  HRESULT fieldDeleted(int32_t catalogID, int32_t field) override;
  HRESULT accessibleHasChanged(int32_t catalogID, bool accessible) override;

 private:
  using Items = std::vector<tRecordRec>;

  struct Sorting {
    SortMode mode{};
    GUID field;
    SortDirection direction{};
  };

  struct Field : CSuperLayoutFieldData {
    /// Nothing from an older server.
    std::optional<int32_t> type;
    int32_t indexKinds = 0;
  };
  /// In their order.
  struct Fields {
    const Field* find(const GUID& fieldUID) const;

    uint8_t language = 0;
    std::vector<Field> list;
  };

  void finalRelease() override;

  /// Answers `result`, after a request that may have changed the items.
  HRESULT afterChange(HRESULT result);
  void forgetItems();
  /// `state` is told by the server, unless it is an older one.
  std::optional<Items> askForItems(IPack* rows, int32_t most, std::optional<uint64_t>* state = nullptr) const;
  std::optional<Items> askForRange(int32_t first, int32_t count, std::optional<uint64_t>* state = nullptr) const;
  /// From an older server, which answers only for the present rows.
  HRESULT findItemsOfRows(uint64_t state, const std::vector<RowRange>& rows, Items* items);
  HRESULT findRowsOfItems(const Items& items, std::vector<RowRange>* rows);
  /// From the window, which is filled if need be. Cut to what exists.
  std::optional<Items> itemsAt(int32_t first, int32_t count);
  /// So that the members' proxies can read ahead.
  void announceReadingOrder(const Items& items) const;

  /// Runs a change of all items and then announces it once, in place of what the stub tells of it.
  template <class Change>
  HRESULT changeAll(const Change& change);

  std::shared_ptr<const Fields> askForFields(uint8_t language) const;
  /// From one request, and kept until a field changes. Null on failure.
  std::shared_ptr<const Fields> fields(uint8_t language) const;
  /// In the language in force. Null, without an error, where each question must be asked.
  std::shared_ptr<const Fields> keptFields() const;
  /// Null where only the stub can tell its type.
  std::shared_ptr<const Field> keptField(const GUID& fieldUID) const;
  HRESULT isIndexed(int32_t code, int32_t indexBit, const GUID& fieldUID, bool* indexed) const;

  HRESULT handleItemNotice(int32_t code, int32_t catalogID, IPack* notice);
  HRESULT handleCatalogNotice(int32_t code, int32_t catalogID, IPack* notice);

  ItemWindow window_;
  remote::NoticedAnswer<Sorting> sorting_;
  mutable remote::NoticedAnswer<std::shared_ptr<const Fields>> fields_;
  std::atomic<bool> hasEnded_ = false;
  std::atomic<bool> takesWrappedQueries_ = false;
  std::atomic<bool> tellsStates_ = false;
  /// How many changes are under way that announce themselves.
  std::atomic<int32_t> changes_ = 0;
  /// Held for a whole find or sort, so that they never overlap.
  CZthSimpleLock operationLock_;
};
