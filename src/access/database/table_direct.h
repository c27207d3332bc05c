// An engine's table with a server's modules in front of it: they may refuse each change of one record or one field.
// Every other interface is the engine table's own. Safe to call from any thread.
#pragma once

#include "access/server_modules/table_transactions.h"
#include "interfaces/database/database.h"
#include "interfaces/database/field_properties.h"
#include "platform/com/com_object.h"

class CTableDirect final : public ComObject<ITable, IFieldProperties> {
 public:
  /// The table must have field properties. `transactions`, which may be null, is closed with this object.
  CTableDirect(ITable* table, IDatabase* database, CInterfacePtr<CTableTransactions> transactions);

  /// The wrapper shares the engine object's identity.
  HRESULT QueryInterface(const IID& iid, void** object) override;

  // What the modules are asked about
  HRESULT addRecord(IRecord* record, int32_t* id) override;
  HRESULT updateRecord(int32_t id, IRecord* record) override;
  HRESULT deleteRecord(int32_t id) override;
  HRESULT addField(int32_t field, const CXString& internalName, const tTypedString& type) override;
  HRESULT removeField(int32_t field) override;
  HRESULT setFieldIndexKind(int32_t field, int32_t kindBits) override;
  HRESULT setExternalName(int32_t field, const CXString& name, uint8_t language) override;
  HRESULT setFieldGUID(int32_t field, const GUID& id) override;
  HRESULT setFieldProperties(int32_t field, IPack* properties) override;

  HRESULT setRecordRecovery(bool keepDeleted) override { return table_->setRecordRecovery(keepDeleted); }
  HRESULT getRecordRecovery(bool* keepDeleted) override { return table_->getRecordRecovery(keepDeleted); }
  HRESULT updateRecordsByQuery(IQuery* query, IRecord* values) override {
    return table_->updateRecordsByQuery(query, values);
  }
  HRESULT deleteRecordsByQuery(IQuery* query) override { return table_->deleteRecordsByQuery(query); }
  HRESULT getRecordCount(int32_t* count) override { return table_->getRecordCount(count); }
  HRESULT getRecoverableCount(int32_t* count) override { return table_->getRecoverableCount(count); }
  HRESULT canRecoverRecords(bool* possible) override { return table_->canRecoverRecords(possible); }
  HRESULT recoverDeletedRecords(IProgress* progress) override { return table_->recoverDeletedRecords(progress); }
  HRESULT getFieldIndexKind(int32_t field, int32_t* kindBits) override {
    return table_->getFieldIndexKind(field, kindBits);
  }
  HRESULT getIndexCount(int32_t* count) override { return table_->getIndexCount(count); }
  HRESULT getIndexAt(int32_t position, int32_t* field, int32_t* kindBits) override {
    return table_->getIndexAt(position, field, kindBits);
  }
  HRESULT buildFieldIndexNoFlag(int32_t field, IProgress* progress, bool interruptible) override {
    return table_->buildFieldIndexNoFlag(field, progress, interruptible);
  }
  HRESULT getFieldCount(int32_t* count) override { return table_->getFieldCount(count); }
  HRESULT getFieldAt(int32_t position, int32_t* field, CXString* internalName, tTypedString* type) override {
    return table_->getFieldAt(position, field, internalName, type);
  }
  HRESULT newFieldID(int32_t* field) override { return table_->newFieldID(field); }

  HRESULT getExternalName(int32_t field, uint8_t language, CXString* name, bool* found) override {
    return fieldProperties_->getExternalName(field, language, name, found);
  }
  HRESULT getFieldGUID(int32_t field, GUID* id, bool* hasGUID) override {
    return fieldProperties_->getFieldGUID(field, id, hasGUID);
  }
  HRESULT findFieldByGUID(const GUID& id, int32_t* field, CXString* internalName, tTypedString* type,
                          int32_t* indexKindBits, bool* found) override {
    return fieldProperties_->findFieldByGUID(id, field, internalName, type, indexKindBits, found);
  }
  HRESULT getFieldProperties(int32_t field, IPack** properties) override {
    return fieldProperties_->getFieldProperties(field, properties);
  }
  HRESULT getTableProperties(IPack** properties) override { return fieldProperties_->getTableProperties(properties); }
  HRESULT setTableProperties(IPack* properties) override { return fieldProperties_->setTableProperties(properties); }

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override { return table_->QueryInterface(iid, object); }
  void finalRelease() override;

  /// Makes the change unless `check`, a method of the transactions, refuses it.
  template <class Change, class Check, class... Arguments>
  HRESULT ifApproved(Change change, Check check, const Arguments&... arguments);

  const CInterfacePtr<IDatabase> database_;
  const CInterfacePtr<ITable> table_;
  const CInterfacePtr<IFieldProperties> fieldProperties_;
  const CInterfacePtr<CTableTransactions> transactions_;
};
