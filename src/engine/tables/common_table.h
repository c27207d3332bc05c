// The layout of a record table: its fields, their properties and which of them are indexed, and the files that hold
// records and indexes. CQorTable adds the records. Safe to call from any thread.
#pragma once

#include <mutex>

#include "engine/storage/record_file_interface.h"
#include "engine/table_files/table_index_files.h"
#include "engine/table_files/table_record_files.h"
#include "engine/tables/abstract_table.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/table_notifications.h"

class CCommonTable : public ComDerived<CAbstractTable, ITable, ITable2, IFieldProperties, IFieldPropertiesPrivate,
                                       IFieldProperties2, IFieldProperties3, IFieldProperties4, IFieldProperties5> {
 public:
  explicit CCommonTable(const TableContext& context);

  bool open(bool* damaged) override;

  // For the engine's own components, which hold access and have passed `checkReady`.
  /// Fails while the table is closed or busy, and opens its indexes on first use.
  bool checkReady() { return checkAvailable() && ensureFilesOpen(); }
  const CTableIndexFiles& indexFiles() const { return indexFiles_; }
  /// Slow. For a catalog whose pages may come from different moments, when all its tables are loaded.
  bool agreesWithIndexes();
  /// Whether older versions have made indexes that lack parts of long words. The second adds them, in write access.
  bool lacksPartsOfLongWords();
  bool addPartsOfLongWords(IProgress* progress);
  /// False in a read-only catalog whose table never got its files; it then has no records.
  bool hasRecordFile() const { return recordFiles_.hasRecordFile(); }
  IRecordFile& recordFile() const { return *recordFile_; }

  HRESULT copyLayoutFrom(IUnknown* source) override;
  HRESULT loadFieldIndexKind(int32_t field, int32_t* kindBits) override;

  HRESULT setRecordRecovery(bool keepDeleted) override;
  HRESULT getRecordRecovery(bool* keepDeleted) override;
  HRESULT setFieldIndexKind(int32_t field, int32_t kindBits) override;
  HRESULT getFieldIndexKind(int32_t field, int32_t* kindBits) override;
  HRESULT getIndexCount(int32_t* count) override;
  HRESULT getIndexAt(int32_t position, int32_t* field, int32_t* kindBits) override;
  HRESULT buildFieldIndexNoFlag(int32_t field, IProgress* progress, bool interruptible) override;
  HRESULT addField(int32_t field, const CXString& internalName, const tTypedString& type) override;
  HRESULT removeField(int32_t field) override;
  HRESULT getFieldCount(int32_t* count) override;
  HRESULT getFieldAt(int32_t position, int32_t* field, CXString* internalName, tTypedString* type) override;
  HRESULT newFieldID(int32_t* field) override;
  HRESULT buildFieldIndex(int32_t field, bool empty, IProgress* progress, bool interruptible) override;

  HRESULT setExternalName(int32_t field, const CXString& displayName, uint8_t language) override;
  HRESULT getExternalName(int32_t field, uint8_t language, CXString* displayName, bool* found) override;
  HRESULT setFieldGUID(int32_t field, const GUID& id) override;
  HRESULT getFieldGUID(int32_t field, GUID* id, bool* hasGUID) override;
  HRESULT findFieldByGUID(const GUID& id, int32_t* field, CXString* internalName, tTypedString* type,
                          int32_t* indexKindBits, bool* found) override;
  HRESULT getFieldProperties(int32_t field, IPack** properties) override;
  HRESULT setFieldProperties(int32_t field, IPack* properties) override;
  HRESULT getTableProperties(IPack** properties) override;
  HRESULT setTableProperties(IPack* properties) override;

  HRESULT getExternalNameUnlocked(int32_t field, uint8_t language, CXString* displayName, bool* found) override;
  HRESULT getFieldGUIDUnlocked(int32_t field, GUID* id, bool* hasGUID) override;
  HRESULT findFieldByGUIDUnlocked(const GUID& id, int32_t* field, CXString* internalName, tTypedString* type,
                                  int32_t* indexKindBits, bool* found) override;
  HRESULT getFieldPropertiesUnlocked(int32_t field, IPack** properties) override;
  HRESULT getTablePropertiesUnlocked(IPack** properties) override;
  HRESULT getUsedFieldIDsUnlocked(std::vector<int32_t>* fields) override;

  HRESULT getFieldDescriptionByGUID(const GUID& id, int32_t language, FieldDescription* description) override;
  HRESULT getFieldDescriptionAt(int32_t position, int32_t language, FieldDescription* description) override;
  HRESULT setFieldDescription(int32_t field, const CXString& internalName, uint8_t language,
                              const CXString& displayName, IPack* names, IPack* properties) override;
  HRESULT getFieldList(IPack** fields) override;
  HRESULT getSortList(int32_t field, std::vector<uint8_t>* languages) override;
  HRESULT setSortList(int32_t field, std::span<const uint8_t> languages) override;

 protected:
  /// The maintenance that keeps other operations out.
  enum class Activity { kNone, kCheckingRecords, kRebuildingIndexes, kCompactingRecords, kReorganizingRecords };

  void* findInterface(const IID& iid) override;
  HRESULT forwardQuery(const IID& iid, void** object) override;
  bool deleteFiles() override;

  /// `tolerated` activities do not count.
  bool checkAvailable(std::initializer_list<Activity> tolerated = {}) const;
  bool ensureFilesOpen();
  /// The record as it is stored, with its ID; empty on failure.
  CInterfacePtr<IRecord> readStoredRecord(int32_t id) const;
  std::optional<std::vector<int32_t>> readRecordIDs() const;
  bool checkField(int32_t field) const;
  /// Passes a write on to the indexes that are being built, if any. Null stands for no record.
  bool updatePendingIndex(int32_t id, IRecord* before, IRecord* values);

  CTableRecordFiles recordFiles_;
  CTableIndexFiles indexFiles_;
  std::atomic<Activity> activity_ = Activity::kNone;

 private:
  enum class BuildResult { kBuilt, kCancelled, kFailed };
  using LayoutEvent = HRESULT (INotifyTableLayout::*)(int32_t);

  /// Indexes that are being filled. Writes that the builder's progress object sets off keep them in step.
  struct PendingIndex {
    CFieldIndexSet& set;
    /// The records that have not been entered yet, in descending order.
    std::vector<int32_t> ids;
  };

  HRESULT changeField(int32_t field, LayoutEvent event, const std::function<bool()>& change);
  HRESULT updateField(int32_t field, const std::function<HRESULT()>& change);
  bool copyField(const FieldDescription& field);
  bool copyFieldProperties(const FieldDescription& field);
  bool copyTableSettings(IFieldPropertiesPrivate& source);

  bool openIndexes();
  bool storeFieldIndexKind(int32_t field, int32_t kindBits);
  BuildResult buildMissingIndexes(int32_t field, bool empty, IProgress* progress);
  BuildResult enterRecords(CFieldIndexSet& set, IProgress* progress);

  CInterfacePtr<IRecordFile> recordFile_;
  bool hasFieldProperties_ = false;
  PendingIndex* pendingIndex_ = nullptr;
  std::mutex openLock_;
  std::atomic<bool> filesOpen_ = false;
};
