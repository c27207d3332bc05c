#include "access/server_modules/table_views.h"

#include "access/catalog/record_values.h"
#include "interfaces/database/string_list_table.h"

HRESULT CTableFields::forwardQuery(const IID& iid, void** object) {
  return iid == ITable::kIID ? fields_.table->QueryInterface(iid, object) : E_NOINTERFACE;
}

HRESULT CTableFields::getFieldCount(int32_t* count) { return fields_.table->getFieldCount(count); }

HRESULT CTableFields::getFieldAt(int32_t position, int32_t* field, GUID* guid, BaseType* type) {
  tTypedString typed;
  if (FAILED(fields_.table->getFieldAt(position, field, nullptr, &typed))) return E_FAIL;
  *type = typed.type;
  bool hasGUID = false;
  return toResult(!guid || (SUCCEEDED(fields_.properties->getFieldGUID(*field, guid, &hasGUID)) && hasGUID));
}

bool CTableFields::findField(const GUID& guid, int32_t* field, tTypedString* type) const {
  bool found = false;
  return SUCCEEDED(fields_.properties->findFieldByGUID(guid, field, nullptr, type, nullptr, &found)) && found;
}

HRESULT CTableFields::findFieldByGUID(const GUID& guid, int32_t* field, BaseType* type) {
  tTypedString typed;
  if (!findField(guid, field, &typed)) return E_FAIL;
  *type = typed.type;
  return S_OK;
}

HRESULT CTableFields::getLocalizedName(int32_t field, uint8_t language, bool* found, char16_t** name) {
  if (name) *name = nullptr;
  CXString text;
  bool exact = false;
  if (FAILED(fields_.properties->getExternalName(field, language, &text, &exact))) return E_FAIL;
  if (found) *found = exact;
  return toResult(!exact || !name || text.getNewUString(name));
}

CInterfacePtr<IStringListTable> CTableFields::stringListOf(int32_t field) const {
  GUID guid;
  bool hasGUID = false;
  tTypedString type;
  CInterfacePtr<IStringListTable> values;
  const bool opened = SUCCEEDED(fields_.properties->getFieldGUID(field, &guid, &hasGUID)) && hasGUID &&
                      findField(guid, nullptr, &type) && type.type == BaseType::kStringList &&
                      SUCCEEDED(fields_.database->getStringListTable(type.stringListTable, values.out()));
  return opened ? values : nullptr;
}

HRESULT CTableFields::getStringListCount(int32_t field, int32_t* count) {
  const auto values = stringListOf(field);
  return values ? values->countStrings(count) : E_FAIL;
}

HRESULT CTableFields::getStringListEntry(int32_t field, int32_t position, int32_t* id, uint8_t language, bool* found,
                                         char16_t** text) {
  *text = nullptr;
  const auto values = stringListOf(field);
  CXString entry;
  bool exact = false;
  if (!values || FAILED(values->getStringAt(position, language, id, &entry, &exact))) return E_FAIL;
  if (!exact || !found) return S_OK;
  *found = true;
  return toResult(entry.getNewUString(text));
}

HRESULT CTableRecord::forwardQuery(const IID& iid, void** object) {
  return iid == IRecord::kIID ? record_->QueryInterface(iid, object) : E_NOINTERFACE;
}

HRESULT CTableRecord::getValueSize(int32_t field, int32_t* size) {
  *size = 0;
  return record_->getBytes(field, nullptr, size);
}

HRESULT CTableRecord::getString(int32_t field, char16_t** text) {
  *text = nullptr;
  CXString value;
  return toResult(SUCCEEDED(record_->getString(field, &value)) && value.getNewUString(text));
}

HRESULT CTableRecord::getPixmap(int32_t field, IPixmap** pixmap) {
  *pixmap = nullptr;
  return record_values::getPicture(record_, field, 0, 0, pixmap);
}

HRESULT CTableRecord::setPixmap(int32_t field, IPixmap* pixmap) {
  const auto stored = record_values::storedForm(pixmap);
  return stored ? record_->putBytes(field, stored->data(), static_cast<int32_t>(stored->size())) : E_FAIL;
}
