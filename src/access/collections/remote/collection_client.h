// The proxy of a collection that a server has open. What CCollectionLocal asks of the engine it asks of its stub, and
// the stub's notices take the place of the engine's notifications. It also reads ahead.
//
// Safe to call from any thread. It is registered for notices from `attachTarget` until it closes, so that its caches
// stay true.
#pragma once

#include <optional>

#include "access/collections/collection_local.h"
#include "access/collections/remote/collection_proxy.h"
#include "access/collections/remote/read_ahead.h"
#include "access/remote/category_proxy.h"
#include "access/remote/served_catalog.h"
#include "interfaces/database/shared_categories.h"
#include "interfaces/database/whole_records.h"

class CCollectionClient final
    : public ComDerived<CCollectionLocal, IMessageClient, IMessageSink, IEnterpriseCollection, remote::CategoryProxy,
                        IDBCategories2, IGetBaseObject, ICollection4, ICategoryCollectionProxy, IReadingOrder,
                        IWholeRecordsAhead, ISharedCategories>,
      public CollectionProxy {
 public:
  explicit CCollectionClient(bool holdsCategories = false);

  HRESULT attachTarget(ITarget* target) override;
  HRESULT setHoldsCategories() override;
  HRESULT findOrCreateCategory(int32_t parentID, const CXString& name, int32_t* id, bool* created) override;
  HRESULT findOrCreateFolderCategory(int32_t parentID, const CXString& folder, const CXString& name, int32_t* id,
                                     bool* created) override;
  HRESULT setReadingOrder(const int32_t* ids, int32_t count) override;
  HRESULT readWholeRecords(const int32_t* ids, int32_t count) override;
  /// The target, by which the server knows the collection.
  HRESULT getBaseObject(IUnknown** object) override;
  /// It has a stub in place of an object.
  HRESULT setBaseObject(IUnknown*) override { return fail(RemoteError::kNotOffered); }

  // Notices
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* notice, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

  // ICollection, where it is more than a question
  HRESULT getSorting(SortMode* mode, int32_t* fieldID, SortDirection* direction) override;
  HRESULT getTableName(CXString* name) override;
  HRESULT addRecord(int32_t recordID, int32_t* position, bool* added) override;
  HRESULT removeRecords(const int32_t* ids, int32_t count, int32_t* removedCount) override;
  HRESULT removeRecordsAt(int32_t start, int32_t count, int32_t* removedCount) override;
  HRESULT moveRecord(int32_t fromPosition, int32_t toPosition) override;
  HRESULT moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) override;
  HRESULT getRecordPosition(int32_t recordID, int32_t* position, bool* found) override;
  HRESULT close() override;
  HRESULT clone(ICollection** collection) override;
  HRESULT addRecordsWithProgress(const int32_t* ids, int32_t count, int32_t* addedCount, IProgress* progress) override;

  HRESULT findAllInMasterCategory(const CXString* masterCategory) override;
  HRESULT findByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) override;
  HRESULT narrowByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) override;
  HRESULT extendByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) override;

  // Categories
  HRESULT findCategoryIDs(IQuery* query, int32_t flags, MemoryHandle** ids) override;
  HRESULT makeMasterCategory(int32_t id) override;
  HRESULT getCollectionCategories(int32_t kind, IPack** pack) override;
  HRESULT checkCategoryUsable(int32_t) override { return E_NOTIMPL; }
  HRESULT checkRecordA(int32_t) override { return E_NOTIMPL; }
  HRESULT checkRecordB(int32_t) override { return E_NOTIMPL; }

  HRESULT doPrefetchRecords(const CPrefetchRequest& request, CInterfaceList* records) override;

 protected:
  HRESULT doFindAll(const CXString* masterCategory) override;
  HRESULT doFindByQuery(IQuery* query, const CXString* masterCategory) override;
  HRESULT doNarrowByQuery(IQuery* query, const CXString* masterCategory) override;
  HRESULT doExtendByQuery(IQuery* query, const CXString* masterCategory) override;
  HRESULT doGetCount(int32_t* count) override;
  HRESULT doEnableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) override;
  HRESULT doDisableSorting(const int32_t* fieldIDs, int32_t count) override;
  HRESULT doGetSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted, int32_t* sortedCount) override;
  HRESULT doSortByField(int32_t fieldID) override;
  HRESULT doSetSortDirection(SortDirection direction) override;
  HRESULT doUnsort() override;
  HRESULT doFreezeSortOrder() override;
  HRESULT doGetSortState(SortMode* mode, int32_t* fieldID, SortDirection* direction) override;
  HRESULT doGetCurrentPosition(int32_t* position) override;
  HRESULT doSetCurrentPosition(int32_t position) override;
  HRESULT doGetRecord(int32_t recordID, IIDList* fields, IRecord** record) override;
  HRESULT doContainsRecord(int32_t recordID, bool* found) override;
  HRESULT doGetRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) override;
  HRESULT startNotifications() override { return registerWithServer(this); }
  HRESULT stopNotifications() override { return unregisterFromServer(); }

 private:
  struct Sorting {
    /// The answer holds until the next change.
    uint64_t generation = 0;
    SortMode mode{};
    int32_t field = 0;
    SortDirection direction{};
  };

  /// Offers only what a proxy has, and not all of the local form.
  void* findInterface(const IID& iid) override;
  void finalRelease() override;
  HRESULT askForCategories(int32_t code, IPack* request, IPack** reply) override;

  HRESULT find(int32_t code, const Body& request);
  HRESULT find(int32_t code, IQuery* query, const CXString* masterCategory);
  /// Runs a find, and then tells the listeners, unless the stub has done so.
  template <class Find>
  HRESULT findAndTell(const Find& find);
  /// Whether the server announces what a find of ours has done to its category collection.
  bool announcesTrees();
  HRESULT changeMembers(int32_t code, const Body& request, int32_t* changedCount, IMessageSink* progress = nullptr);

  /// False when the record is not read after its neighbour, or nothing came.
  bool readAhead(int32_t recordID, IIDList* fields);

  HRESULT handleRecordNotice(int32_t code, IPack* notice);
  HRESULT peerHasClosed();

  std::atomic<bool> holdsCategories_;
  std::atomic<bool> closed_ = false;
  /// Asked for when it matters.
  std::atomic<int32_t> serverVersion_ = kUnknown;
  /// How often the stub has announced that anything may have changed.
  std::atomic<uint32_t> resets_ = 0;
  ReadAhead ahead_;

  std::mutex sortingLock_;
  std::optional<Sorting> sorting_;
};
