// The records of one table, as packs under their IDs. Safe from any thread; readers do not wait for each other.
// A record that is missing gives error 8008, and one that fails its checksum 8003.
#pragma once

#include "engine/storage/container_interfaces.h"
#include "interfaces/database/stored_records.h"

class Pack;
class PackView;
struct IPack;

struct IRecordFile : IUnknown {
  static constexpr IID kIID = "94053190-3D8B-11D2-8CB2-0000C000CDD3"_guid;

  /// A damaged file opens too, marked as being changed, and then allows nothing but `checkAndRepair`.
  virtual HRESULT open(ILogicalFileMgr* container, int32_t number) = 0;
  virtual HRESULT create(ILogicalFileMgr* container, int32_t* number) = 0;
  virtual HRESULT deleteFile() = 0;

  virtual HRESULT newRecordID(int32_t* id) = 0;
  /// As in IRecordNumbers.
  virtual HRESULT continueBehind(int32_t id, int32_t* last) = 0;
  virtual HRESULT getLastID(int32_t* last) = 0;
  /// Error 8010 when the ID is taken.
  virtual HRESULT addRecord(int32_t id, IPack* record) = 0;
  virtual HRESULT addRecord(int32_t id, PackView record) = 0;
  virtual HRESULT writeRecord(int32_t id, IPack* record) = 0;
  virtual HRESULT writeRecord(int32_t id, PackView record) = 0;
  virtual HRESULT readRecord(int32_t id, IPack** record) = 0;
  virtual HRESULT readRecord(int32_t id, Pack* record) = 0;
  /// As in IStoredRecords.
  virtual HRESULT visitRecords(std::span<const int32_t> ids, const IStoredRecords::Visitor& visit,
                               int32_t* visited) = 0;
  /// With `keep`, while the recovery value is not 0, the record and `relatedIDs` (may be null) stay recoverable.
  virtual HRESULT deleteRecord(int32_t id, bool keep, IIDList* relatedIDs) = 0;

  /// A batch that is not ended leaves the file marked as being changed until it is repaired. Batches nest.
  virtual HRESULT beginBatch() = 0;
  virtual HRESULT endBatch() = 0;
  virtual HRESULT isMarkedAsChanging(bool* marked) = 0;

  virtual HRESULT getRecordCount(int32_t* count) = 0;
  /// In ascending order of IDs; `*cursor` is the last ID visited, and it moves on also past an unreadable record.
  virtual HRESULT getFirstRecord(int32_t* cursor, IPack** record, int32_t* id) = 0;
  virtual HRESULT getNextRecord(int32_t* cursor, IPack** record, int32_t* id) = 0;
  virtual HRESULT getRecordIDs(int32_t position, int32_t count, int32_t* ids, int32_t* copied) = 0;
  /// `position` may be null.
  virtual HRESULT findRecord(int32_t id, bool* found, int32_t* position) = 0;

  /// The bytes that the live records take, and those that `compact` would free.
  virtual HRESULT getDataSize(int64_t* bytes) = 0;
  virtual HRESULT getReclaimableSize(int64_t* bytes) = 0;

  virtual HRESULT setRecordRecovery(int32_t value) = 0;
  virtual HRESULT getRecoverableCount(int32_t* count) = 0;
  /// Makes one recoverable record a live one again, and hands out the list that was kept with it.
  virtual HRESULT takeBackRecord(bool* found, int32_t* id, IIDList** relatedIDs) = 0;

  /// Both add 1 a record to `progress`, which may be null. Compaction gives up the recoverable records and can be
  /// cancelled; repair keeps every record that a scan finds intact.
  virtual HRESULT compact(IProgress* progress) = 0;
  virtual HRESULT checkAndRepair(IProgress* progress) = 0;

  /// This kind of record file refuses both with error 8033.
  virtual HRESULT prepareReorganization(int32_t value, bool flag) = 0;
  virtual HRESULT reorganize(int32_t first, bool flag, int32_t second, int32_t third) = 0;
};
