// A table of records. Every write keeps the record file, the field indexes, the view keys, the category relations of
// old catalogs and the mirror in step; what can be refused is refused before the first of them changes.
// Safe to call from any thread.
#pragma once

#include "engine/query/query_evaluation.h"
#include "engine/tables/common_table.h"
#include "engine/tables/space_check.h"
#include "engine/values/stored_lists.h"
#include "engine/values/view_keys.h"
#include "interfaces/database/counted_days.h"
#include "interfaces/database/creation_dates.h"
#include "interfaces/database/object_permissions.h"
#include "interfaces/database/record_numbers.h"
#include "interfaces/database/record_triggers.h"
#include "interfaces/database/stored_records.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/database/table_mirroring.h"
#include "interfaces/values/id_list.h"
#include "interfaces/values/pack.h"
#include "interfaces/values/record.h"

class CTriggerList;

class CQorTable final : public ComDerived<CCommonTable, ITable3, ITableRecordAccess, IEnterpriseTable, ITableBrowsing,
                                          ITableBrowsingPrivate, IIDList, IIDListPrivate, ITableMisc, INotifyIdle,
                                          IRecordTriggers, IRecordTriggers2, IObjectPermissions, IDBMirroring,
                                          IStoredRecords, ICountedDays, IRecordNumbers, ICreationDates> {
 public:
  explicit CQorTable(const TableContext& context) : ComDerived(context) {}

  bool open(bool* damaged) override;
  ViewKeys& viewKeys() { return *viewKeys_; }

  // qor_table_writes.cpp
  HRESULT addRecord(IRecord* record, int32_t* id) override;
  HRESULT addRecordWithId(IRecord* record, bool useGivenID, int32_t* id) override;
  HRESULT updateRecord(int32_t id, IRecord* record) override;
  HRESULT updateRecordsByQuery(IQuery* query, IRecord* values) override;
  HRESULT deleteRecord(int32_t id) override;
  HRESULT deleteRecordsByQuery(IQuery* query) override;
  HRESULT getRecoverableCount(int32_t* count) override;
  HRESULT canRecoverRecords(bool* possible) override;
  HRESULT recoverDeletedRecords(IProgress* progress) override;

  // qor_table_storing.cpp
  HRESULT continueBehind(int32_t id, int32_t* last) override;
  HRESULT getLastID(int32_t* last) override;
  HRESULT addRecordRaw(int32_t requestedID, IRecord* record) override;
  HRESULT addRecordRawSimple(IRecord* record, int32_t* id) override;
  HRESULT updateRecordRawSimple(int32_t id, IRecord* record) override;
  HRESULT deleteRecordRawSimple(int32_t id) override;

  // qor_table_browsing.cpp
  HRESULT getRecord(int32_t id, IIDList* fields, IRecord** record) override;
  HRESULT getRecordUnlocked(int32_t id, IIDList* fields, IRecord** record) override;
  HRESULT getWholeRecord(int32_t id, IRecord** record) override;
  HRESULT visitRecords(std::span<const int32_t> ids, const Visitor& visit, int32_t* visited) override;
  HRESULT getRecords(std::span<const int32_t> ids, IIDList* fields, int64_t sizeLimit,
                     std::vector<CInterfacePtr<IRecord>>* records) override;
  HRESULT getFirstRecord(int32_t* cursor, IRecord** record) override;
  HRESULT getNextRecord(int32_t* cursor, IRecord** record) override;
  HRESULT findRecords(IQuery* query, IIDList* ids) override;
  HRESULT findAndRestrict(IQuery* query, IIDList* ids) override;
  HRESULT findAndExtend(IQuery* query, IIDList* ids) override;
  HRESULT keepFound(IQuery* query, IIDList* ids) override;
  HRESULT findRecordsUnlocked(IQuery* query, IIDList* ids) override;
  HRESULT findByText(int32_t field, QueryOperator op, const CXString& text, IIDList* ids) override;
  HRESULT findByTextUnlocked(int32_t field, QueryOperator op, const CXString& text, IIDList* ids) override;
  HRESULT beginRead() override { return context().physicalFile->beginRead(); }
  HRESULT endRead() override { return context().physicalFile->endRead(); }

  // qor_table_id_list.cpp
  HRESULT countRecords(int32_t* count) override;
  HRESULT getRecordCount(int32_t* count) override;
  HRESULT copyAllRecordIDs(IIDList* ids) override;
  HRESULT copyAllRecordIDsUnlocked(IIDList* ids) override;
  HRESULT getCount(int32_t* count) override { return getRecordCount(count); }
  HRESULT getCountUnlocked(int32_t* count) override { return countRecords(count); }
  HRESULT getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) override;
  HRESULT getIDsUnlocked(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) override;
  HRESULT findID(int32_t id, bool* found, int32_t* position) override;
  HRESULT findIDUnlocked(int32_t id, bool* found, int32_t* position) override;
  HRESULT removeID(int32_t, bool*, int32_t*) override { return refuseListChange(); }
  HRESULT addID(int32_t, bool*, int32_t*) override { return refuseListChange(); }
  HRESULT intersect(IIDList*) override { return refuseListChange(); }
  HRESULT subtract(IIDList*) override { return refuseListChange(); }
  HRESULT unite(IIDList*) override { return refuseListChange(); }
  HRESULT clear() override { return refuseListChange(); }
  HRESULT copyFrom(IIDList*) override { return refuseListChange(); }

  // qor_table_indexes.cpp
  HRESULT getIndexKind(int32_t field, IndexKind* kind) override;
  HRESULT getIndexKindUnlocked(int32_t field, IndexKind* kind) override;
  HRESULT getFieldIndex(int32_t field, ISortedIndex** index) override;
  HRESULT getFieldIndexUnlocked(int32_t field, ISortedIndex** index) override;
  HRESULT fillFieldIndex(IIDList* ids, int32_t field, IndexKind kind, bool holdsAllRecords,
                         ISortedIndex* target) override;
  HRESULT fillFieldIndexTimed(IIDList* ids, int32_t field, IndexKind kind, bool holdsAllRecords, ISortedIndex* target,
                              SortIndexFill* fill) override;
  HRESULT countRecordsPerDay(int32_t field, uint32_t start, int32_t* counts, int32_t days) override {
    return countPerDay(field, start, nullptr, counts, days);
  }
  HRESULT countPerDay(int32_t field, uint32_t start, IIDList* among, int32_t* counts, int32_t days) override;
  HRESULT readCreationDates(std::span<const int32_t> ids, std::vector<uint32_t>* dates) override;
  HRESULT removeCategoryKeys(int32_t category) override;
  /// Before a related category goes, and before anything that leads from it to its original does: its records go on to
  /// that one. The caller holds write access.
  bool moveToAssigned(int32_t category);

  // qor_table_lists.cpp
  HRESULT installTrigger(IUserInfo*, int32_t recordID, IPack* trigger, int32_t* key) override;
  HRESULT removeTrigger(IUserInfo*, int32_t recordID, IPack* trigger) override;
  HRESULT removeTriggerByKey(IUserInfo*, int32_t recordID, int32_t key) override;
  HRESULT saveTrigger(IUserInfo*, int32_t recordID, int32_t key, IPack* trigger) override;
  HRESULT getTriggers(IUserInfo*, int32_t recordID, IPack** triggers) override;
  HRESULT getObjectPermissions(int32_t recordID, CPermissions* permissions) override;
  HRESULT setObjectPermissions(int32_t recordID, CPermissions* permissions) override;

  // qor_table_maintenance.cpp
  HRESULT close() override;
  HRESULT onIdle(bool* moreWork) override;
  HRESULT copyRecordsFrom(IUnknown* source, IProgress* progress, bool* cancelled) override;
  HRESULT rebuildIndexes(IProgress* progress, bool* cancelled) override;
  HRESULT checkRecordFile(IProgress* progress, bool* cancelled) override;
  HRESULT compactRecordFile(IProgress* progress, bool* cancelled) override;
  HRESULT getDataSize(int64_t* bytes) override;
  HRESULT getReclaimableSize(int64_t* bytes) override;
  HRESULT prepareReorganization(int32_t value) override;
  HRESULT reorganize(int32_t first, int32_t second, int32_t third) override;
  HRESULT mirrorTable() override;
  /// For a repair, which makes the indexes anew after this.
  bool restoreRecord(int32_t id, IRecord* record);

 private:
  static constexpr int32_t kAnyID = -2;

  /// One of many writes for a query: a record that has gone meanwhile is then no error.
  enum class Bulk : bool { kNo, kYes };

  /// What a write did, for triggers and listeners. Both records are empty when there was nothing to write.
  struct Change {
    int32_t id = kAnyID;
    CInterfacePtr<IRecord> before = nullptr;
    CInterfacePtr<IRecord> after = nullptr;
    /// The old and new index positions; collected only while somebody listens for them.
    CInterfacePtr<IPack> positions = nullptr;
  };

  using TriggerEdit = std::function<bool(CTriggerList& list, bool* changed)>;
  using RecordFileWalk = HRESULT (IRecordFile::*)(int32_t*, IPack**, int32_t*);
  using RecordFilePass = HRESULT (IRecordFile::*)(IProgress*);

  HRESULT add(IRecord* record, int32_t* id);
  /// Both leave a record alone that a given query no longer finds.
  HRESULT update(int32_t id, IRecord* record, Bulk bulk, IQuery* query = nullptr);
  HRESULT remove(int32_t id, IQuery* query);
  bool stillMatches(IQuery* query, int32_t id, bool* matches);
  HRESULT forEachFound(IQuery* query, const std::function<HRESULT(int32_t)>& write);
  Change beginChange(int32_t id) const;
  void runTriggers(const Change& change);
  bool announce(const Change& change) const;

  bool storeAddition(IRecord* record, Change& change);
  bool storeUpdate(IRecord* values, Bulk bulk, Change& change);
  bool storeDeletion(Change& change);
  bool storeRecovery(Change& change);
  AssignedCategory assignedCategories() const {
    return [this](int32_t id) { return context().catalog.assignedCategory(id); };
  }
  bool checkListChanges(IRecord* before, IRecord* after);
  bool checkWritable();
  bool checkInterrupt() const;
  bool assignID(int32_t* id);
  /// When the mirror refuses, nothing has been stored, and the change fails with its error.
  /// `store` is the step of the record file, and `follow` brings all else in step.
  bool inUpdateBracket(const std::function<bool()>& tellMirror, const std::function<HRESULT()>& store,
                       const std::function<bool()>& follow);

  CInterfacePtr<IRecord> loadRecord(int32_t id, IIDList* fields);
  /// A record that is missing or damaged is no failure, and leaves `*record` null.
  bool loadIfReadable(int32_t id, CInterfacePtr<IRecord>* record);
  HRESULT walk(RecordFileWalk step, int32_t* cursor, IRecord** record);
  /// `accesses` is how many have been begun for this search alone.
  HRESULT find(IQuery* query, IIDList* ids, MergeMode mode, int32_t accesses);
  HRESULT findByText(int32_t field, QueryOperator op, const CXString& text, IIDList* ids, int32_t accesses);
  static HRESULT refuseListChange() { return fail(TableError::kInconsistent); }

  std::optional<std::vector<int32_t>> recordsListing(int32_t category);
  bool findSortingIndex(int32_t field, IndexKind kind, CInterfacePtr<ISortedIndex>* index) const;

  HRESULT editTriggers(int32_t recordID, const TriggerEdit& edit);
  CInterfacePtr<IPack> loadList(int32_t pseudoField, int32_t recordID);
  bool storeList(int32_t pseudoField, IPack* list, int32_t recordID, IRecord* record);

  HRESULT maintain(Activity activity, const std::function<bool()>& work);
  HRESULT runPass(Activity activity, RecordFilePass pass, IProgress* progress, bool* cancelled);
  bool emptyIndexes();
  bool reindexRecords(IProgress* progress, bool* cancelled);
  bool keepNumbersOfCategories(int32_t highest);
  bool copyRecord(CQorTable& source, int32_t id);
  HRESULT continueNumbersOf(CQorTable& original);

  std::optional<ViewKeys> viewKeys_;
  SpaceCheck spaceCheck_;
  std::atomic<IUpdateSource*> idleSource_ = nullptr;
};
