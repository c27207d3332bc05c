// A table of records. Safe to call from any thread; each call takes the access to the catalog that it needs.
// A closed table refuses everything with error 8026. `progress` and `cancelled` arguments may be null.
#pragma once

#include "interfaces/database/pseudo_fields.h"
#include "interfaces/engine/master_table.h"
#include "interfaces/fields/table_names.h"

struct IIDList;
struct IProgress;
struct IQuery;
struct IRecord;

struct ITable : IUnknown {
  static constexpr IID kIID = "3303E180-465F-11D2-8CB4-0000C000CDD3"_guid;

  /// While it is on, deleted records stay recoverable.
  virtual HRESULT setRecordRecovery(bool keepDeleted) = 0;
  virtual HRESULT getRecordRecovery(bool* keepDeleted) = 0;

  /// Also gives `record` its ID. `id` may be null.
  virtual HRESULT addRecord(IRecord* record, int32_t* id) = 0;
  /// Stores the values that `record` holds, removes those that it marks as undefined, and leaves the others.
  virtual HRESULT updateRecord(int32_t id, IRecord* record) = 0;
  virtual HRESULT updateRecordsByQuery(IQuery* query, IRecord* values) = 0;
  /// A record that does not exist is no failure.
  virtual HRESULT deleteRecord(int32_t id) = 0;
  virtual HRESULT deleteRecordsByQuery(IQuery* query) = 0;
  virtual HRESULT getRecordCount(int32_t* count) = 0;

  virtual HRESULT getRecoverableCount(int32_t* count) = 0;
  virtual HRESULT canRecoverRecords(bool* possible) = 0;
  /// The records come back under their old IDs.
  virtual HRESULT recoverDeletedRecords(IProgress* progress) = 0;

  /// `kindBits` are `index_bits`. Indexes that are no longer wanted go at once; new ones must then be built.
  virtual HRESULT setFieldIndexKind(int32_t field, int32_t kindBits) = 0;
  virtual HRESULT getFieldIndexKind(int32_t field, int32_t* kindBits) = 0;
  virtual HRESULT getIndexCount(int32_t* count) = 0;
  virtual HRESULT getIndexAt(int32_t position, int32_t* field, int32_t* kindBits) = 0;
  /// Builds the indexes that the field's kind bits ask for and the table lacks. A cancel is no failure, and takes the
  /// bits of the unbuilt indexes back.
  virtual HRESULT buildFieldIndexNoFlag(int32_t field, IProgress* progress, bool interruptible) = 0;

  virtual HRESULT addField(int32_t field, const CXString& internalName, const tTypedString& type) = 0;
  virtual HRESULT removeField(int32_t field) = 0;
  virtual HRESULT getFieldCount(int32_t* count) = 0;
  /// Each out argument may be null.
  virtual HRESULT getFieldAt(int32_t position, int32_t* field, CXString* internalName, tTypedString* type) = 0;
  /// An ID that no field of the table has ever had.
  virtual HRESULT newFieldID(int32_t* field) = 0;
};

struct ITable2 : IUnknown {
  static constexpr IID kIID = "AA1EB539-AE17-478D-B333-BD308351ABA8"_guid;

  /// With `empty` no record is read: for a new field, which none has a value for.
  virtual HRESULT buildFieldIndex(int32_t field, bool empty, IProgress* progress, bool interruptible) = 0;
  /// With `useGivenID` the record is stored under `*id`. Either way `*id` receives the ID used.
  virtual HRESULT addRecordWithId(IRecord* record, bool useGivenID, int32_t* id) = 0;
};

struct ITable3 : IUnknown {
  static constexpr IID kIID = "6358D02C-31B8-4835-A86B-2547F3E6C0AA"_guid;

  /// One count for each day from `start`, a local midnight; all 0 when the date field has no index.
  virtual HRESULT countRecordsPerDay(int32_t field, uint32_t start, int32_t* counts, int32_t days) = 0;
  /// Takes a deleted category out of the index of the records' categories. The caller holds write access.
  virtual HRESULT removeCategoryKeys(int32_t category) = 0;
};

struct ITableRecordAccess : IUnknown {
  static constexpr IID kIID = "C50C68E1-5953-11D3-9AA6-0080AD783086"_guid;

  /// The record with the listed fields (null: all), its permission list and, unless the list holds
  /// `pseudo_field::kWithoutCategories`, its categories. Listed fields without a value are marked as undefined.
  virtual HRESULT getRecord(int32_t id, IIDList* fields, IRecord** record) = 0;
  /// The same for a caller that holds access, with the dates as they are stored.
  virtual HRESULT getRecordUnlocked(int32_t id, IIDList* fields, IRecord** record) = 0;
};

struct IEnterpriseTable : IUnknown {
  static constexpr IID kIID = "954100A0-317B-11D4-9FDD-0080AD783050"_guid;

  /// As in ITableRecordAccess.
  virtual HRESULT getRecord(int32_t id, IIDList* fields, IRecord** record) = 0;
};

/// What a catalog needs of its tables, of every kind. Unless noted, the caller holds the access.
struct ITablePrivate : IUnknown {
  static constexpr IID kIID = "76A8FE05-521B-11D2-A7F2-0000C000CDD3"_guid;

  virtual HRESULT close() = 0;
  /// Takes write access, deletes the table's files and definition, and closes it.
  virtual HRESULT deleteTable() = 0;
  /// Records, pairs or strings.
  virtual HRESULT countRecords(int32_t* count) = 0;
  /// The fields and indexes, or the strings, of a table of the same kind.
  virtual HRESULT copyLayoutFrom(IUnknown* source) = 0;
  /// Adds 1 a record to `progress`. A record table must be empty.
  virtual HRESULT copyRecordsFrom(IUnknown* source, IProgress* progress, bool* cancelled) = 0;
  virtual HRESULT getName(CXString* name) = 0;
  virtual HRESULT getNameLocked(CXString* name) = 0;
  virtual HRESULT getTableKind(TableKind* kind) = 0;
  virtual HRESULT checkRecordFile(IProgress* progress, bool* cancelled) = 0;
  virtual HRESULT compactRecordFile(IProgress* progress, bool* cancelled) = 0;
  /// The bytes that the records take, and those that compaction would free.
  virtual HRESULT getDataSize(int64_t* bytes) = 0;
  virtual HRESULT getReclaimableSize(int64_t* bytes) = 0;

  // Writes without date conversion, triggers and notifications. Only record tables offer these five (error 8033).
  virtual HRESULT addRecordRaw(int32_t requestedID, IRecord* record) = 0;
  virtual HRESULT addRecordRawSimple(IRecord* record, int32_t* id) = 0;
  virtual HRESULT updateRecordRawSimple(int32_t id, IRecord* record) = 0;
  virtual HRESULT deleteRecordRawSimple(int32_t id) = 0;
  virtual HRESULT loadFieldIndexKind(int32_t field, int32_t* kindBits) = 0;
};

struct ITableMisc : IUnknown {
  static constexpr IID kIID = "B9053653-0205-11D3-A778-0000C000CDD3"_guid;

  /// Records or pairs, for a caller that holds access.
  virtual HRESULT countRecords(int32_t* count) = 0;
  /// The engine's tables refuse both with error 8033.
  virtual HRESULT prepareReorganization(int32_t value) = 0;
  virtual HRESULT reorganize(int32_t first, int32_t second, int32_t third) = 0;
};
