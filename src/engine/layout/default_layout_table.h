// One table of the default layout. It tells its structure as the table of a catalog does, and refuses everything else
// with error 8033. It never changes, and so is safe to call from any thread.
#pragma once

#include "engine/catalog/catalog_error.h"
#include "engine/layout/layout.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/string_list_table.h"
#include "platform/com/com_object.h"

class CDefaultLayoutTable final : public ComObject<ITablePrivate, ITable, IFieldProperties, IFieldPropertiesPrivate,
                                                   IFieldProperties2, IStringListTable, IStringListTable2> {
 public:
  explicit CDefaultLayoutTable(layout::Table table) : table_(std::move(table)) {}

  /// E_NOTIMPL for the interfaces of other kinds of table.
  HRESULT QueryInterface(const IID& iid, void** object) override;

  HRESULT getName(CXString* name) override;
  HRESULT getNameLocked(CXString* name) override;
  HRESULT getTableKind(TableKind* kind) override;
  HRESULT getRecordRecovery(bool* keepDeleted) override;
  HRESULT getFieldIndexKind(int32_t field, int32_t* kindBits) override;
  HRESULT getFieldCount(int32_t* count) override;
  HRESULT getFieldAt(int32_t position, int32_t* field, CXString* internalName, tTypedString* type) override;
  HRESULT getExternalName(int32_t field, uint8_t language, CXString* name, bool* found) override;
  HRESULT getFieldGUID(int32_t field, GUID* id, bool* hasGUID) override;
  HRESULT getFieldProperties(int32_t field, IPack** properties) override;
  HRESULT getTableProperties(IPack** properties) override;
  HRESULT getExternalNameUnlocked(int32_t field, uint8_t language, CXString* name, bool* found) override;
  HRESULT getFieldGUIDUnlocked(int32_t field, GUID* id, bool* hasGUID) override;
  HRESULT getFieldPropertiesUnlocked(int32_t field, IPack** properties) override;
  HRESULT getTablePropertiesUnlocked(IPack** properties) override;
  HRESULT getUsedFieldIDsUnlocked(std::vector<int32_t>* fields) override;
  HRESULT getFieldDescriptionAt(int32_t position, int32_t language, FieldDescription* description) override;
  HRESULT countStrings(int32_t* count) override;
  HRESULT getStringAt(int32_t position, uint8_t language, int32_t* id, CXString* text, bool* exact) override;
  HRESULT getTableName(CXString* name) override;
  HRESULT getAllStrings(IPack** strings) override;

  HRESULT close() override { return refuse(); }
  HRESULT deleteTable() override { return refuse(); }
  HRESULT countRecords(int32_t*) override { return refuse(); }
  HRESULT copyLayoutFrom(IUnknown*) override { return refuse(); }
  HRESULT copyRecordsFrom(IUnknown*, IProgress*, bool*) override { return refuse(); }
  HRESULT checkRecordFile(IProgress*, bool*) override { return refuse(); }
  HRESULT compactRecordFile(IProgress*, bool*) override { return refuse(); }
  HRESULT getDataSize(int64_t*) override { return refuse(); }
  HRESULT getReclaimableSize(int64_t*) override { return refuse(); }
  HRESULT addRecordRaw(int32_t, IRecord*) override { return refuse(); }
  HRESULT addRecordRawSimple(IRecord*, int32_t*) override { return refuse(); }
  HRESULT updateRecordRawSimple(int32_t, IRecord*) override { return refuse(); }
  HRESULT deleteRecordRawSimple(int32_t) override { return refuse(); }
  HRESULT loadFieldIndexKind(int32_t, int32_t*) override { return refuse(); }
  HRESULT setRecordRecovery(bool) override { return refuse(); }
  HRESULT addRecord(IRecord*, int32_t*) override { return refuse(); }
  HRESULT updateRecord(int32_t, IRecord*) override { return refuse(); }
  HRESULT updateRecordsByQuery(IQuery*, IRecord*) override { return refuse(); }
  HRESULT deleteRecord(int32_t) override { return refuse(); }
  HRESULT deleteRecordsByQuery(IQuery*) override { return refuse(); }
  HRESULT getRecordCount(int32_t*) override { return refuse(); }
  HRESULT getRecoverableCount(int32_t*) override { return refuse(); }
  HRESULT canRecoverRecords(bool*) override { return refuse(); }
  HRESULT recoverDeletedRecords(IProgress*) override { return refuse(); }
  HRESULT setFieldIndexKind(int32_t, int32_t) override { return refuse(); }
  HRESULT getIndexCount(int32_t*) override { return refuse(); }
  HRESULT getIndexAt(int32_t, int32_t*, int32_t*) override { return refuse(); }
  HRESULT buildFieldIndexNoFlag(int32_t, IProgress*, bool) override { return refuse(); }
  HRESULT addField(int32_t, const CXString&, const tTypedString&) override { return refuse(); }
  HRESULT removeField(int32_t) override { return refuse(); }
  HRESULT newFieldID(int32_t*) override { return refuse(); }
  HRESULT setExternalName(int32_t, const CXString&, uint8_t) override { return refuse(); }
  HRESULT setFieldGUID(int32_t, const GUID&) override { return refuse(); }
  HRESULT findFieldByGUID(const GUID&, int32_t*, CXString*, tTypedString*, int32_t*, bool*) override {
    return refuse();
  }
  HRESULT setFieldProperties(int32_t, IPack*) override { return refuse(); }
  HRESULT setTableProperties(IPack*) override { return refuse(); }
  HRESULT findFieldByGUIDUnlocked(const GUID&, int32_t*, CXString*, tTypedString*, int32_t*, bool*) override {
    return refuse();
  }
  HRESULT getFieldDescriptionByGUID(const GUID&, int32_t, FieldDescription*) override { return refuse(); }
  HRESULT getStringByID(int32_t, uint8_t, CXString*, bool*) override { return refuse(); }
  HRESULT appendString(uint8_t, const CXString&, int32_t*) override { return refuse(); }
  HRESULT insertStringAt(uint8_t, const CXString&, int32_t, int32_t*) override { return refuse(); }
  HRESULT insertStringBeside(uint8_t, const CXString&, int32_t, StringPlacement, int32_t*) override { return refuse(); }
  HRESULT setString(int32_t, uint8_t, const CXString&) override { return refuse(); }
  HRESULT removeStringAt(int32_t) override { return refuse(); }
  HRESULT removeStringByID(int32_t) override { return refuse(); }
  HRESULT appendStringWithID(uint8_t, const CXString&, int32_t) override { return refuse(); }
  HRESULT insertStringAtWithID(uint8_t, const CXString&, int32_t, int32_t) override { return refuse(); }
  HRESULT insertStringBesideWithID(uint8_t, const CXString&, int32_t, StringPlacement, int32_t) override {
    return refuse();
  }

 private:
  static HRESULT refuse() { return fail(CatalogError::kNotSupported); }
  /// Null, with the error recorded, when there is none.
  const layout::Field* fieldWithID(int32_t id) const;
  const layout::Field* fieldAt(int32_t position) const;

  const layout::Table table_;
};
