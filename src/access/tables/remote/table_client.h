// A record table that is open on a server. Safe to call from any thread. Questions about its fields are answered from
// what the server has told, without a request.
#pragma once

#include "access/tables/remote/part_proxy.h"
#include "access/tables/remote/record_cache_share.h"
#include "access/tables/remote/served_fields.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/table_notifications.h"

// Turns each call on the table into a message to the server, or answers it from what earlier
// answers and notices left behind. Reading methods go through `fields()`, which hands out one
// shared, constant description of the fields; the counts are kept in the same manner. Methods that
// change something send a request and do not touch the kept answers themselves. Those are brought
// up to date by way of `handleNotice`, so a new method that changes the table needs a notice from
// the server to go with it.
class CTableClient final : public remote::PartProxy<ITable, IFieldProperties, IFieldProperties2, ISetCache> {
 public:
  // `CGDBObject` is no direct base, so it can be named here only as a virtual one, which the most
  // derived class must initialise. The two interfaces are the same that `CTableServer` implements
  // at the other end.
  CTableClient() : CGDBObject("TableClient"), PartProxy({INotifyTableLayout::kIID, INotifyTableRecords::kIID}) {}

  HRESULT attachTarget(ITarget* target) override;
  /// Records that are added here are kept there, until somebody changes them.
  HRESULT setCache(IDatabase* database, const CXString& tableName, IRecordCache* cache) override;

  // ---- Records
  HRESULT setRecordRecovery(bool keepDeleted) override;
  HRESULT getRecordRecovery(bool* keepDeleted) override;
  HRESULT addRecord(IRecord* record, int32_t* id) override;
  HRESULT updateRecord(int32_t id, IRecord* record) override;
  HRESULT updateRecordsByQuery(IQuery* query, IRecord* values) override;
  HRESULT deleteRecord(int32_t id) override;
  HRESULT deleteRecordsByQuery(IQuery* query) override;
  // For a catalog's asset records and categories the server counts only what this user may see, so
  // two clients of one table can get different numbers.
  HRESULT getRecordCount(int32_t* count) override;
  HRESULT getRecoverableCount(int32_t* count) override;
  HRESULT canRecoverRecords(bool* possible) override;
  HRESULT recoverDeletedRecords(IProgress* progress) override;

  // ---- Fields and their indexes
  HRESULT setFieldIndexKind(int32_t field, int32_t kindBits) override;
  HRESULT getFieldIndexKind(int32_t field, int32_t* kindBits) override;
  /// The server does not tell them apart from the fields.
  HRESULT getIndexCount(int32_t* count) override;
  /// Answers each field, indexed or not.
  HRESULT getIndexAt(int32_t position, int32_t* field, int32_t* kindBits) override;
  HRESULT buildFieldIndexNoFlag(int32_t field, IProgress* progress, bool interruptible) override;
  HRESULT addField(int32_t field, const CXString& internalName, const tTypedString& type) override;
  HRESULT removeField(int32_t field) override;
  HRESULT getFieldCount(int32_t* count) override;
  HRESULT getFieldAt(int32_t position, int32_t* field, CXString* internalName, tTypedString* type) override;
  HRESULT newFieldID(int32_t* field) override;

  HRESULT setExternalName(int32_t field, const CXString& name, uint8_t language) override;
  HRESULT getExternalName(int32_t field, uint8_t language, CXString* name, bool* found) override;
  HRESULT setFieldGUID(int32_t field, const GUID& id) override;
  HRESULT getFieldGUID(int32_t field, GUID* id, bool* hasGUID) override;
  HRESULT findFieldByGUID(const GUID& id, int32_t* field, CXString* internalName, tTypedString* type,
                          int32_t* indexKindBits, bool* found) override;
  HRESULT getFieldProperties(int32_t field, IPack** properties) override;
  HRESULT setFieldProperties(int32_t field, IPack* properties) override;
  HRESULT getTableProperties(IPack** properties) override;
  HRESULT setTableProperties(IPack* properties) override;

  HRESULT getFieldDescriptionByGUID(const GUID& id, int32_t language, FieldDescription* description) override;
  HRESULT getFieldDescriptionAt(int32_t position, int32_t language, FieldDescription* description) override;

 private:
  using Fields = std::shared_ptr<const ServedFields>;

  void* findInterface(const IID& iid) override;
  HRESULT forwardQuery(const IID& iid, void** object) override;

  HRESULT handleNotice(int32_t code, IPack* notice) override;
  void dropAnswers() override;
  // Records in an attached cache have to go when somebody changes them, and a change by another
  // client is learnt from a notice.
  bool needsNotices() const override { return cache_.isAttached(); }
  template <class Event>
  HRESULT recordChanged(int32_t code, IPack* notice, Event event);
  template <class Event>
  HRESULT fieldChanged(IPack* notice, Event event);

  /// Null when they cannot be had, which is reported.
  Fields fields();
  // `kept` and `code` must belong together, as `recordCount_` with `kCountRecords` and
  // `recoverableCount_` with `kCountRecoverable`. The server puts both numbers under the same key,
  // so a mix-up would not show in the answer.
  HRESULT countRecords(remote::NoticedAnswer<int32_t>& kept, int32_t code, int32_t* count);
  void keepFormerValuesFromOldServer(IRecord* record) const;
  HRESULT change(int32_t id, int32_t code, const CInterfacePtr<IPack>& request) const;
  HRESULT work(int32_t code, const remote::Body& request, IProgress* progress, uint32_t timeoutMs) const;

  // This flag and the next start as false, which also suits a server that does not send them. They
  // are atomic because any thread may ask.
  std::atomic<bool> hasFieldProperties_ = false;
  std::atomic<bool> takesFormerValues_ = false;
  // Shared, because the lookups hand out plain `IAssetTagField` pointers into the description. A
  // method holds its own `Fields` until it returns, so these stay valid even if a notice replaces
  // the kept one.
  remote::NoticedAnswer<Fields> fields_;
  remote::NoticedAnswer<int32_t> recordCount_;
  remote::NoticedAnswer<int32_t> recoverableCount_;
  RecordCacheShare cache_;
};
