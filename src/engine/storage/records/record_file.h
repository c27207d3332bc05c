// The record file of a table: a RecordStore of packs, in the container's byte order.
#pragma once

#include "engine/storage/abstract_file.h"
#include "engine/storage/record_file_interface.h"
#include "engine/storage/records/record_store.h"

class CRecordFile final : public ComObject<IRecordFile>, public CAbstractFile {
 public:
  CRecordFile() : CAbstractFile(storage::Fault::kDamaged) {}

  HRESULT open(ILogicalFileMgr* container, int32_t number) override { return openFile(container, number); }
  HRESULT create(ILogicalFileMgr* container, int32_t* number) override { return createFile(container, number); }
  /// For the files that are found by their number alone.
  HRESULT createAt(ILogicalFileMgr* container, int32_t number) { return createFile(container, &number, true); }
  HRESULT deleteFile() override { return deleteOwnFile(); }

  HRESULT newRecordID(int32_t* id) override;
  HRESULT continueBehind(int32_t id, int32_t* last) override;
  HRESULT getLastID(int32_t* last) override;
  HRESULT addRecord(int32_t id, IPack* record) override;
  HRESULT addRecord(int32_t id, PackView record) override;
  HRESULT writeRecord(int32_t id, IPack* record) override;
  HRESULT writeRecord(int32_t id, PackView record) override;
  HRESULT readRecord(int32_t id, IPack** record) override;
  HRESULT readRecord(int32_t id, Pack* record) override;
  HRESULT visitRecords(std::span<const int32_t> ids, const IStoredRecords::Visitor& visit, int32_t* visited) override;
  HRESULT deleteRecord(int32_t id, bool keep, IIDList* relatedIDs) override;

  HRESULT beginBatch() override;
  HRESULT endBatch() override;
  HRESULT isMarkedAsChanging(bool* marked) override;

  HRESULT getRecordCount(int32_t* count) override;
  HRESULT getFirstRecord(int32_t* cursor, IPack** record, int32_t* id) override;
  HRESULT getNextRecord(int32_t* cursor, IPack** record, int32_t* id) override;
  HRESULT getRecordIDs(int32_t position, int32_t count, int32_t* ids, int32_t* copied) override;
  HRESULT findRecord(int32_t id, bool* found, int32_t* position) override;
  HRESULT getDataSize(int64_t* bytes) override;
  HRESULT getReclaimableSize(int64_t* bytes) override;

  HRESULT setRecordRecovery(int32_t value) override;
  HRESULT getRecoverableCount(int32_t* count) override;
  HRESULT takeBackRecord(bool* found, int32_t* id, IIDList** relatedIDs) override;

  HRESULT compact(IProgress* progress) override;
  HRESULT checkAndRepair(IProgress* progress) override;
  HRESULT prepareReorganization(int32_t value, bool flag) override;
  HRESULT reorganize(int32_t first, bool flag, int32_t second, int32_t third) override;

 private:
  using Write = void (storage::RecordStore::*)(int32_t, storage::Bytes);

  void onEmpty() override;
  void onOpen() override;
  void onDelete() override;
  /// One unreadable record leaves the others readable.
  bool isSpoiledByDamage() const override { return false; }
  HRESULT write(Write operation, int32_t id, PackView record);
  /// `changing`, for work that can meet a damaged block and go on: that marks the container for repair.
  template <typename Work>
  HRESULT changingBlocks(Work&& work);
  HRESULT commitCompaction();
  HRESULT readFrom(int64_t lowestID, int32_t* cursor, IPack** record, int32_t* id);

  std::optional<storage::RecordStore> store_;
  std::atomic<int32_t> openBatches_ = 0;  ///< One that an earlier session left open counts too.
  std::atomic<bool> keepsDeletedRecords_ = false;
};
