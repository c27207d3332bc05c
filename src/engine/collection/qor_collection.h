// The engine's collection: finding, ordering and reading the records of one table, and following its changes.
// Threads and ownership are as in CCommonCollection.
#pragma once

#include <atomic>

#include "engine/collection/common_collection.h"
#include "engine/collection/found_set.h"
#include "engine/query/id_set.h"
#include "interfaces/database/filtered_collection.h"
#include "interfaces/database/record_positions.h"
#include "interfaces/database/stored_records.h"
#include "interfaces/database/table_notifications.h"

class CQorCollection final
    : public ComDerived<CCommonCollection, ICollection2, ICollection3, IFilteredCollection, INotifyTableRecordsInternal,
                        INotifyTableLayout, INotifyIdle, IStoredRecords, IRecordPositions> {
 public:
  CQorCollection(CCommonDatabase* catalog, ITableBrowsing* table, CXString tableName, IQuery* liveFilter);
  HRESULT initCollection(IQuery* query);

  // ---- Finding
  HRESULT findAll() override { return findAllInMasterCategory(nullptr); }
  HRESULT findByQuery(IQuery* query) override { return findByQueryInMasterCategory(query, nullptr); }
  HRESULT narrowByQuery(IQuery* query) override { return narrowByQueryInMasterCategory(query, nullptr); }
  HRESULT extendByQuery(IQuery* query) override { return extendByQueryInMasterCategory(query, nullptr); }
  HRESULT findAllInMasterCategory(const CXString* master) override { return findAllInMasterCategoryEx(master, true); }
  HRESULT findAllInMasterCategoryEx(const CXString* master, bool notify) override;
  HRESULT findByQueryInMasterCategory(IQuery* query, const CXString* master) override;
  HRESULT narrowByQueryInMasterCategory(IQuery* query, const CXString* master) override;
  HRESULT extendByQueryInMasterCategory(IQuery* query, const CXString* master) override;
  HRESULT findAllPrivate() override;
  HRESULT setPermissionQuery(IQuery* permissionQuery) override;
  HRESULT clone(ICollection** collection) override;

  // ---- Ordering
  HRESULT enableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) override;
  HRESULT disableSorting(const int32_t* fieldIDs, int32_t count) override;
  HRESULT getSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted, int32_t* sortedCount) override;
  HRESULT sortByField(int32_t fieldID) override;
  HRESULT freezeOrder() override;
  HRESULT unsort() override;
  HRESULT setSortDirection(SortDirection direction) override;
  HRESULT getSorting(SortMode* mode, int32_t* fieldID, SortDirection* direction) override;
  HRESULT moveRecord(int32_t fromPosition, int32_t toPosition) override;
  HRESULT moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) override;
  HRESULT onIdle(bool* moreWork) override;

  // ---- Reading. The locks nest, so the unlocked forms take them like the others.
  HRESULT getCount(int32_t* count) override;
  HRESULT getTableName(CXString* name) override;
  HRESULT getCurrentRecord(IIDList* fields, IRecord** record) override;
  HRESULT nextRecord(IIDList* fields, IRecord** record) override;
  HRESULT previousRecord(IIDList* fields, IRecord** record) override;
  HRESULT getPosition(int32_t* position) override;
  HRESULT setPosition(int32_t position) override;
  HRESULT getRecord(int32_t recordID, IIDList* fields, IRecord** record) override;
  HRESULT visitRecords(std::span<const int32_t> ids, const Visitor& visit, int32_t* visited) override;
  HRESULT getRecords(std::span<const int32_t> ids, IIDList* fields, int64_t sizeLimit,
                     std::vector<CInterfacePtr<IRecord>>* records) override;
  HRESULT containsRecord(int32_t recordID, bool* found) override;
  HRESULT newRecordBrowser(IIDList* recordIDs, IIDList* fields, IRecordBrowser** browser) override;
  HRESULT getRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) override;
  HRESULT getRecordPosition(int32_t recordID, int32_t* position, bool* found) override;
  HRESULT getRecordPositions(std::span<const int32_t> ids, std::vector<int32_t>* positions) override;
  HRESULT nextRecordPrivate(IIDList* fields, IRecord** record) override;
  HRESULT currentRecordPrivate(IIDList* fields, IRecord** record) override;
  HRESULT getRecordPrivate(int32_t recordID, IIDList* fields, IRecord** record) override;
  HRESULT getCountUnlocked(int32_t* count) override { return getCount(count); }
  HRESULT nextRecordUnlocked(IIDList* fields, IRecord** record) override { return nextRecord(fields, record); }
  HRESULT getTableNameUnlocked(CXString* name) override { return getTableName(name); }
  HRESULT getRecordIDsUnlocked(int32_t start, int32_t count, IUnsortedIDList** ids) override {
    return getRecordIDs(start, count, ids);
  }

  // ---- Adding and removing
  HRESULT addRecord(int32_t recordID, int32_t* position, bool* added) override;
  HRESULT addRecordsBulk(const int32_t* ids, int32_t count, int32_t* added, IProgress* progress, bool notify) override;
  HRESULT addRecords(const int32_t* ids, int32_t count, int32_t* added) override {
    return addRecordsBulk(ids, count, added, nullptr, true);
  }
  HRESULT addRecordsWithProgress(const int32_t* ids, int32_t count, int32_t* added, IProgress* progress) override {
    return addRecordsBulk(ids, count, added, progress, true);
  }
  HRESULT addRecordsNotify(const int32_t* ids, int32_t count, int32_t* added, bool notify) override {
    return addRecordsBulk(ids, count, added, nullptr, notify);
  }
  HRESULT removeRecords(const int32_t* ids, int32_t count, int32_t* removedCount) override;
  HRESULT removeRecordsAt(int32_t start, int32_t count, int32_t* removedCount) override;

  // ---- What the table tells
  HRESULT recordAdded(int32_t id, IRecord* record, IPack* changes) override;
  HRESULT recordUpdated(int32_t id, IRecord* before, IRecord* after, IPack* changes) override;
  HRESULT recordDeleted(int32_t id, IRecord* record, IPack* changes) override;
  HRESULT fieldAdded(int32_t /*field*/) override { return S_OK; }
  HRESULT fieldUpdated(int32_t field) override;
  HRESULT fieldDeleted(int32_t field) override { return fieldUpdated(field); }

 private:
  using IDSet = query::IDSet;
  using Search = HRESULT (ITableBrowsing::*)(IQuery*, IIDList*);
  /// A find that lets others use the collection and write to the catalog meanwhile. While one lives, the collection
  /// notes the records of whose change it hears.
  struct Leisure {
    explicit Leisure(CQorCollection& owner) : owner(owner) { ++owner.leisurelyFinds_; }
    Leisure(const Leisure&) = delete;
    ~Leisure() {
      if (--owner.leisurelyFinds_ == 0) owner.changedMeanwhile_ = {};
    }

    CQorCollection& owner;
    std::optional<IDSet> before = {};  ///< All records of the table, once somebody has been let in to write.
  };

  bool holds(int32_t id) const override { return found_->contains(id); }
  bool holdsAllRecords() const override { return found_->holdsAllRecords(); }
  void takeIn(std::span<const int32_t> ids) override;
  bool leaveOut(int32_t id) override;
  void catchUp() override;
  void finishChange() override;
  void releaseContents() override;

  /// Whether `getRecord` also gives records that the collection does not hold.
  bool isOpenToAll() const;
  /// The records in front of the first one that it hides.
  std::span<const int32_t> untilHidden(std::span<const int32_t> ids) const;
  /// Fills the found set and begins to listen. A failure closes the collection.
  HRESULT open(const std::function<void()>& fill);
  HRESULT find(const std::function<IDSet(Leisure&)>& search, const CXString* master, bool notify);
  /// Without `leisure` for what belongs to a change of the collection, which no other may overtake.
  IDSet search(Search how, IQuery* query, const IDSet& start = {}, Leisure* leisure = nullptr) const;
  /// A search among the collection's own records, which is repeated if those have been replaced meanwhile.
  IDSet searchFromFound(Search how, IQuery* query, Leisure& leisure) const;
  /// What has been found, as far as the table still has it and no change has hidden it meanwhile.
  IDSet stillPresent(IDSet ids, const Leisure& leisure) const;
  IDSet allRecords() const;
  /// In a category collection, with all that lies below them.
  IDSet widened(IDSet ids) const;
  IDSet withinLiveFilter(IDSet ids, Leisure* leisure = nullptr) const;
  /// A category shows with all that lies below it. So the filter is asked for these and for those above them.
  IDSet categoriesWithin(IQuery* filter, const IDSet& ids) const;
  IDSet findMasterCategory(const CXString& name) const;
  void show(const IDSet& ids);
  std::optional<BaseType> typeOf(int32_t field) const;
  int32_t tableCount() const;
  /// After records have been added.
  void recount();
  void checkCompleteness();
  void announceChanged();

  /// Those of the records that the table has and the live filter lets through.
  IDSet admissible(std::span<const int32_t> ids) const;
  void addAndAnnounce(int32_t id);
  void addInSteps(std::span<const int32_t> ids, IProgress* progress, int32_t& added);
  void removeAndAnnounce(int32_t id, IRecord* record);
  /// Of the category and all below it.
  void leaveOutHidden(int32_t category);
  void moveAndAnnounce(int32_t from, int32_t to);
  /// The record at the cursor, after that has moved by `step`.
  int32_t advance(int32_t step);

  const CXString tableName_;
  CInterfacePtr<ITableBrowsing> table_;
  CInterfacePtr<ITableBrowsingPrivate> storedTable_;
  std::optional<collection::FoundSet> found_;
  int32_t cursor_ = 0;
  uint64_t revision_ = 0;  ///< Rises when somebody replaces, adds or removes records, but not when the table does.
  int32_t leisurelyFinds_ = 0;
  std::vector<int32_t> changedMeanwhile_;
  /// Spares idle time the locks.
  std::atomic<bool> wantsIdle_ = false;
};
