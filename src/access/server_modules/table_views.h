// A table and a record as server modules see them. A module may keep either for as long as it likes.
#pragma once

#include "access/layout/field_table.h"
#include "interfaces/plugins/table_transaction.h"
#include "interfaces/values/record.h"
#include "platform/com/com_object.h"

class CTableFields final : public ComObject<ITableFields> {
 public:
  explicit CTableFields(FieldTable fields) : fields_(std::move(fields)) {}

  HRESULT getFieldCount(int32_t* count) override;
  HRESULT getFieldAt(int32_t position, int32_t* field, GUID* guid, BaseType* type) override;
  HRESULT findFieldByGUID(const GUID& guid, int32_t* field, BaseType* type) override;
  HRESULT getLocalizedName(int32_t field, uint8_t language, bool* found, char16_t** name) override;
  HRESULT getStringListCount(int32_t field, int32_t* count) override;
  HRESULT getStringListEntry(int32_t field, int32_t position, int32_t* id, uint8_t language, bool* found,
                             char16_t** text) override;

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override;
  bool findField(const GUID& guid, int32_t* field, tTypedString* type) const;
  CInterfacePtr<IStringListTable> stringListOf(int32_t field) const;

  const FieldTable fields_;
};

class CTableRecord final : public ComObject<ITableRecord> {
 public:
  explicit CTableRecord(IRecord* record) : record_(record) {}

  HRESULT hasValue(int32_t field, bool* present) override { return record_->hasValue(field, present); }
  HRESULT getValueSize(int32_t field, int32_t* size) override;
  HRESULT getBool(int32_t field, bool* value) override { return record_->getBool(field, value); }
  HRESULT getLong(int32_t field, int32_t* value) override { return record_->getLong(field, value); }
  HRESULT getInteger(int32_t field, int32_t* value) override { return record_->getLongConverted(field, value); }
  HRESULT getDouble(int32_t field, double* value) override { return record_->getDouble(field, value); }
  HRESULT getLong2(int32_t field, int32_t* value) override { return record_->getLong2(field, value); }
  HRESULT getString(int32_t field, char16_t** text) override;
  HRESULT getBytes(int32_t field, void* buffer, int32_t* size) override {
    return record_->getBytes(field, buffer, size);
  }
  HRESULT getPixmap(int32_t field, IPixmap** pixmap) override;

  HRESULT removeValue(int32_t field) override { return record_->setUndefined(field); }
  HRESULT setBool(int32_t field, bool value) override { return record_->putBool(field, value); }
  HRESULT setLong(int32_t field, int32_t value) override { return record_->putLong(field, value); }
  HRESULT setLong3(int32_t field, int32_t value) override { return record_->putLong3(field, value); }
  HRESULT setDouble(int32_t field, double value) override { return record_->putDouble(field, value); }
  HRESULT setLong2(int32_t field, int32_t value) override { return record_->putLong2(field, value); }
  HRESULT setString(int32_t field, const char16_t* text) override { return record_->putString(field, text); }
  HRESULT setBytes(int32_t field, const void* data, int32_t size) override {
    return record_->putBytes(field, data, size);
  }
  HRESULT setPixmap(int32_t field, IPixmap* pixmap) override;

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override;

  const CInterfacePtr<IRecord> record_;
};
