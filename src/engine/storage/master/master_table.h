// The master table of a catalog: one definition record for each table. Safe to call from any thread; readers do not
// wait for each other or for a writer.
#pragma once

#include "engine/storage/master/named_records.h"
#include "engine/storage/master/table_definition.h"
#include "interfaces/engine/master_table.h"

// Keeps one definition pack for each table in a single CNamedRecords store, keyed by table name,
// and presents it through four interfaces. The store must be created or opened through records()
// before any table can be found or added. Calls name their table each time, so the object holds no
// current table or field, and the store is all the state that callers share. For work on one
// definition, inspect and change are the private route: the work gets a definition, and only
// change writes one back. A change that spans several calls needs the store's change lock around
// all of them.
class CDBMasterTable final : public ComObject<IMasterTable, IMasterTable2, IMasterTable3, IMasterTable4> {
 public:
  // The place of the record file in the container. CDBMiscTable uses 4 in the same way, so the two
  // stores can share a container without touching each other's records. With another number here,
  // opening an existing catalog would look in the wrong place and fail if that place is vacant.
  static constexpr int32_t kLogicalFile = 1;

  // Holds its three names by value, so a list from relations() stays usable after tables are
  // changed or dropped.
  struct Relation {
    CXString name;
    CXString leftTable;
    CXString rightTable;
  };

  // Only passes the container on and reads nothing. Until records().create() or records().open()
  // has run, the store knows no names and has no file, so adding a record fails with
  // kNoLogicalFile.
  explicit CDBMasterTable(ILogicalFileMgr* container) : records_(container, kLogicalFile) {}

  /// For creating, opening and repairing the table, for whole definitions, and for hearing of changes.
  CNamedRecords& records() { return records_; }

  /// Error 8023 when the name is taken. No pack gives an empty definition.
  bool createTable(const CXString& name, PackView definition = {});
  // The proposal reserves nothing: another thread can take the name before createTable is called,
  // which then fails with 8023. To rule that out, hold records().lockForChange() over both calls;
  // the lock is recursive, so the same thread can still make its change.
  CXString proposeTableName(const CXString& wanted) const;
  /// The relation's own table must exist.
  bool defineRelation(const Relation& relation);
  std::vector<Relation> relations() const;

  HRESULT addField(const CXString& table, int32_t field, const CXString& name, const tTypedString& type) override;
  HRESULT removeField(const CXString& table, int32_t field) override;
  HRESULT getFieldCount(const CXString& table, int32_t* count) override;
  HRESULT getFieldAt(const CXString& table, int32_t position, int32_t* field, CXString* name,
                     tTypedString* type) override;
  HRESULT getFieldInfo(const CXString& table, int32_t field, CXString* name, tTypedString* type) override;
  HRESULT hasField(const CXString& table, int32_t field, bool* exists) override;
  HRESULT newFieldID(const CXString& table, int32_t* field) override;
  HRESULT getUsedFieldIDs(const CXString& table, std::vector<int32_t>* fields) override;
  HRESULT addUsedFieldIDs(const CXString& table, std::span<const int32_t> fields) override;
  HRESULT getFieldIDs(const CXString& table, std::vector<int32_t>* fields) override;
  HRESULT setExternalName(const CXString& table, int32_t field, uint8_t language, const CXString& name) override;
  HRESULT getExternalName(const CXString& table, int32_t field, uint8_t language, CXString* name, bool* found) override;
  HRESULT setFieldGUID(const CXString& table, int32_t field, const GUID& id) override;
  HRESULT getFieldGUID(const CXString& table, int32_t field, bool* hasID, GUID* id) override;
  HRESULT findFieldByGUID(const CXString& table, const GUID& id, int32_t* field, bool* found) override;
  HRESULT getFieldProperties(const CXString& table, int32_t field, IPack** properties) override;
  HRESULT setFieldProperties(const CXString& table, int32_t field, IPack* properties) override;
  HRESULT setIndexKind(const CXString& table, int32_t field, int32_t kindBits) override;
  HRESULT getIndexKind(const CXString& table, int32_t field, int32_t* kindBits) override;
  HRESULT getIndexCount(const CXString& table, int32_t* count) override;
  HRESULT getIndexEntryAt(const CXString& table, int32_t position, int32_t* field, int32_t* kindBits) override;
  HRESULT getIndexValue(const CXString& table, int32_t field, FourCC key, int32_t* value, bool* found) override;
  HRESULT setIndexValue(const CXString& table, int32_t field, FourCC key, int32_t value) override;
  HRESULT removeIndexValue(const CXString& table, int32_t field, FourCC key, bool* found) override;
  HRESULT getIndexFileValue(const CXString& table, int32_t field, int32_t kind, int32_t* value, bool* found) override;
  HRESULT setIndexFileValue(const CXString& table, int32_t field, int32_t kind, int32_t value) override;
  HRESULT getIndexPartValue(const CXString& table, int32_t field, uint8_t part, int32_t* value, bool* found) override;
  HRESULT setIndexPartValue(const CXString& table, int32_t field, uint8_t part, int32_t value) override;
  HRESULT getSortList(const CXString& table, int32_t field, std::vector<uint8_t>* languages) override;
  HRESULT setSortList(const CXString& table, int32_t field, std::span<const uint8_t> languages) override;
  HRESULT getTableFile(const CXString& table, FourCC key, int32_t* number, bool* listed) override;
  HRESULT setTableFile(const CXString& table, FourCC key, int32_t number) override;
  HRESULT removeTableFile(const CXString& table, FourCC key, bool* listed) override;
  HRESULT readTableKind(const CXString& table, TableKind* kind) override;
  HRESULT writeTableKind(const CXString& table, TableKind kind) override;
  HRESULT setTableRecordRecovery(const CXString& table, int32_t value) override;
  HRESULT getTableRecordRecovery(const CXString& table, int32_t* value) override;
  HRESULT getTableProperties(const CXString& table, IPack** properties) override;
  HRESULT setTableProperties(const CXString& table, IPack* properties) override;
  HRESULT getStringList(const CXString& table, IPack** list) override;
  HRESULT putStringList(const CXString& table, IPack* list) override;
  HRESULT getStringListCounter(const CXString& table, int32_t* value) override;
  HRESULT setStringListCounter(const CXString& table, int32_t value) override;
  // The count and the names come from separate calls. Unless the caller holds the store's change
  // lock, a table may be added or dropped between them. A caller that needs the list as it was at
  // one moment can take records().names().
  HRESULT getTableCount(int32_t* count) override;
  HRESULT getTableName(int32_t position, CXString* name) override;
  HRESULT dropTable(const CXString& table) override;
  uint64_t getGeneration() override;
  HRESULT getFieldDescriptionAt(const CXString& table, int32_t position, int32_t language,
                                FieldDescription* description) override;
  HRESULT getFieldDescriptionByGUID(const CXString& table, const GUID& id, int32_t language,
                                    FieldDescription* description) override;
  HRESULT setFieldDescription(const CXString& table, int32_t field, const CXString& internalName, uint8_t language,
                              const CXString& displayName, IPack* names, IPack* properties) override;
  HRESULT getFieldList(const CXString& table, IPack** fields) override;

 private:
  /// Run `work` on a table's definition; `change` then saves it if it was changed.
  template <typename Work>
  HRESULT inspect(const CXString& table, Work work);
  // An update replaces the whole record in the store. If two writers each started from the same
  // old definition, the later one would undo the earlier one's change, so reading and saving
  // belong under one lockForChange().
  template <typename Work>
  HRESULT change(const CXString& table, Work work);
  HRESULT getLong(const CXString& table, FourCC key, int32_t fallback, int32_t* value);
  HRESULT setLong(const CXString& table, FourCC key, int32_t value);

  // The only data member. It brings its own locks, so there is no second mutex here and no lock
  // order to keep. The packs it hands out are const and shared with other readers, which is why a
  // change is made on the copy that TableDefinition::edit() creates.
  CNamedRecords records_;
};
