// A collection in front of the engine's: it remembers the count and a window of record IDs, keeps the cursor until the
// engine needs it, and passes the engine's notifications on.
//
// The ICollection methods are written over the `do...` primitives, which a client of a served collection replaces by
// requests. Safe to call from any thread. The engine's collection holds on to the object until `close`.
#pragma once

#include <atomic>
#include <mutex>

#include "access/collections/record_id_cache.h"
#include "access/notify/general_update_source.h"
#include "access/remote/gdb_object.h"
#include "interfaces/database/cached_collection.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/db_notifications.h"
#include "interfaces/database/record_cache.h"
#include "interfaces/database/record_positions.h"
#include "interfaces/database/stored_records.h"
#include "interfaces/notify/collection_events.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"

class CInterfaceList;

class CCollectionLocal : public ComObject<ICollection, ICollection2, ISetCache, ISetBaseObject, IUpdateSource,
                                          INotifyClosing, INotifyCollectionRecords, INotifyDBCategories,
                                          INotifyCollectionSorting, IStoredRecords, IRecordPositions>,
                         public virtual CGDBObject {
 public:
  CCollectionLocal();

  // ICollection
  HRESULT findAll() override { return findAllInMasterCategory(nullptr); }
  HRESULT findByQuery(IQuery* query) override { return findByQueryInMasterCategory(query, nullptr); }
  HRESULT narrowByQuery(IQuery* query) override { return narrowByQueryInMasterCategory(query, nullptr); }
  HRESULT extendByQuery(IQuery* query) override { return extendByQueryInMasterCategory(query, nullptr); }
  /// `count` may be null.
  HRESULT getCount(int32_t* count) override;
  HRESULT enableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) override;
  HRESULT disableSorting(const int32_t* fieldIDs, int32_t count) override;
  HRESULT getSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted, int32_t* sortedCount) override;
  HRESULT sortByField(int32_t fieldID) override { return afterReordering(doSortByField(fieldID)); }
  HRESULT freezeOrder() override { return afterReordering(doFreezeSortOrder()); }
  HRESULT unsort() override { return afterReordering(doUnsort()); }
  HRESULT setSortDirection(SortDirection direction) override { return afterReordering(doSetSortDirection(direction)); }
  HRESULT getSorting(SortMode* mode, int32_t* fieldID, SortDirection* direction) override;
  HRESULT getTableName(CXString* name) override;
  HRESULT getCurrentRecord(IIDList* fields, IRecord** record) override { return stepAndRead(0, fields, record); }
  HRESULT nextRecord(IIDList* fields, IRecord** record) override { return stepAndRead(1, fields, record); }
  HRESULT previousRecord(IIDList* fields, IRecord** record) override { return stepAndRead(-1, fields, record); }
  HRESULT getPosition(int32_t* position) override;
  HRESULT setPosition(int32_t position) override;
  /// A record that does not exist leaves the collection. One that cannot be read now stays.
  HRESULT getRecord(int32_t recordID, IIDList* fields, IRecord** record) override;
  HRESULT containsRecord(int32_t recordID, bool* found) override;
  HRESULT newRecordBrowser(IIDList* recordIDs, IIDList* fields, IRecordBrowser** browser) override;
  HRESULT getRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) override;
  HRESULT addRecord(int32_t recordID, int32_t* position, bool* added) override;
  HRESULT addRecords(const int32_t* ids, int32_t count, int32_t* addedCount) override;
  HRESULT removeRecords(const int32_t* ids, int32_t count, int32_t* removedCount) override;
  HRESULT removeRecordsAt(int32_t start, int32_t count, int32_t* removedCount) override;
  HRESULT moveRecord(int32_t fromPosition, int32_t toPosition) override;
  HRESULT moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) override;
  HRESULT getRecordPosition(int32_t recordID, int32_t* position, bool* found) override;
  HRESULT getRecordPositions(std::span<const int32_t> ids, std::vector<int32_t>* positions) override;
  HRESULT close() override;
  /// The copy is the engine's own object.
  HRESULT clone(ICollection** collection) override;
  HRESULT addRecordsWithProgress(const int32_t* ids, int32_t count, int32_t* addedCount, IProgress* progress) override;

  /// Fails for a collection that is served.
  HRESULT visitRecords(std::span<const int32_t> ids, const Visitor& visit, int32_t* visited) override;
  HRESULT getRecords(std::span<const int32_t> ids, IIDList* fields, int64_t sizeLimit,
                     std::vector<CInterfacePtr<IRecord>>* records) override;

  // ICollection2
  HRESULT findAllInMasterCategory(const CXString* masterCategory) override;
  HRESULT findByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) override;
  HRESULT narrowByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) override;
  HRESULT extendByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) override;

  /// Records always come from the engine.
  HRESULT setCache(IDatabase*, const CXString&, IRecordCache*) override { return S_OK; }
  HRESULT setBaseObject(IUnknown* object) override;
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

  // Notifications
  HRESULT hasClosed() override;
  HRESULT recordAdded(int32_t recordID, int32_t position) override;
  HRESULT recordUpdated(int32_t recordID, int32_t oldPosition, int32_t newPosition, bool moved) override;
  HRESULT recordDeleted(int32_t recordID, int32_t position) override;
  HRESULT collectionChanged(int32_t count) override;
  HRESULT fieldsSorted(const int32_t* fieldIDs, int32_t count) override;
  HRESULT fieldsUnsorted(const int32_t* fieldIDs, int32_t count) override;
  HRESULT categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) override;
  HRESULT relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) override;
  HRESULT categoryDeleted(int32_t id) override;
  HRESULT categoryChangedParent(int32_t id, int32_t parentID) override;
  HRESULT categoryChangedType(int32_t id, CategoryType type) override;
  HRESULT categoryChangedToRelated(int32_t id, int32_t originalID) override;
  HRESULT categoryRenamed(int32_t id, const CXString& name) override;
  HRESULT categoryTreeReset() override;

  /// Appends those of the requested records that can be read.
  virtual HRESULT doPrefetchRecords(const CPrefetchRequest& request, CInterfaceList* records);

 protected:
  static constexpr int32_t kUnknown = -1;

  virtual HRESULT doFindAll(const CXString* masterCategory);
  virtual HRESULT doFindByQuery(IQuery* query, const CXString* masterCategory);
  virtual HRESULT doNarrowByQuery(IQuery* query, const CXString* masterCategory);
  virtual HRESULT doExtendByQuery(IQuery* query, const CXString* masterCategory);
  virtual HRESULT doGetCount(int32_t* count);
  virtual HRESULT doEnableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive);
  virtual HRESULT doDisableSorting(const int32_t* fieldIDs, int32_t count);
  virtual HRESULT doGetSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted, int32_t* sortedCount);
  virtual HRESULT doSortByField(int32_t fieldID);
  virtual HRESULT doSetSortDirection(SortDirection direction);
  virtual HRESULT doUnsort();
  virtual HRESULT doFreezeSortOrder();
  virtual HRESULT doGetSortState(SortMode* mode, int32_t* fieldID, SortDirection* direction);
  virtual HRESULT doGetCurrentPosition(int32_t* position);
  virtual HRESULT doSetCurrentPosition(int32_t position);
  virtual HRESULT doGetRecord(int32_t recordID, IIDList* fields, IRecord** record);
  virtual HRESULT doContainsRecord(int32_t recordID, bool* found);
  virtual HRESULT doGetRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids);
  virtual HRESULT startNotifications();
  virtual HRESULT stopNotifications();

  /// Forgets the window and the cursor.
  void dropIDCache();
  /// The same after a change of content, with the new count if that is known.
  void dropContent(int32_t count = kUnknown);
  /// Takes the engine's cursor if there is none here, else tells the engine this one.
  HRESULT syncPosition();

  /// Rises with every change, so that an answer which a change has overtaken is not kept.
  uint64_t generation() const;
  /// Keeps the count that an answer has told, if there has been no change since `asked`.
  void keepCount(uint64_t asked, int32_t count);

  HRESULT afterReordering(HRESULT result);
  HRESULT afterChanging(HRESULT result);
  /// Tells the listeners of a change of content. `count` is the new one, if it is known.
  template <class... Parameters, class... Arguments>
  HRESULT announceContent(int32_t count, HRESULT (INotifyCollectionRecords::*event)(Parameters...),
                          const Arguments&... arguments) {
    dropContent(count);
    return listeners_.relay(event, arguments...);
  }

 private:
  CInterfacePtr<ICollection> engine() const;
  template <class... Parameters, class... Arguments>
  HRESULT callEngine(HRESULT (ICollection::*method)(Parameters...), Arguments... arguments) const;
  /// Null where the plain find is to be used.
  CInterfacePtr<ICollection2> engineFor(const CXString* masterCategory) const;

  void moveCursor(int32_t position);
  HRESULT stepAndRead(int32_t step, IIDList* fields, IRecord** record);
  HRESULT readRecordAt(int32_t position, IIDList* fields, IRecord** record);
  /// Loads the window around the position, unless the collection changes meanwhile.
  HRESULT fillIDWindow(int32_t position);
  /// S_FALSE when the window does not hold the position even after a load.
  HRESULT findIDAt(int32_t position, int32_t* id);

  CGeneralUpdateSource listeners_;
  CRecordIDCache idCache_;
  std::atomic<int32_t> position_ = kUnknown;
  std::atomic<bool> positionDirty_ = false;

  /// Guards the members below, and is never held during a call to the engine.
  mutable std::mutex lock_;
  CInterfacePtr<ICollection> engine_;
  int32_t count_ = kUnknown;
  uint64_t generation_ = 0;
};
