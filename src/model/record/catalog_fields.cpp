#include "model/record/catalog_fields.h"

#include "model/fields/field_def.h"

CCatalogFields::CCatalogFields(CAppEnv* environment, ICatalog* catalog, LayoutKind table)
    : environment_(environment), catalog_(catalog), table_(table), layout_(layoutOf(catalog, table)) {}

int32_t CCatalogFields::countFields() const {
  int32_t count = 0;
  if (!layout_ || FAILED(layout_->getFieldCount(&count))) return 0;
  return isRecordTable() ? count + 1 : count;
}

bool CCatalogFields::getIndFieldUID(int32_t index, GUID* field) const {
  if (!layout_) return false;
  if (!isRecordTable()) return SUCCEEDED(layout_->getIndFieldGUID(index, field));
  if (index != 0) return SUCCEEDED(layout_->getIndFieldGUID(index - 1, field));
  *field = record_field_uid::kCategories;
  return true;
}

bool CCatalogFields::getIndField(int32_t index, CFieldDef* definition) const {
  GUID field;
  return getIndFieldUID(index, &field) && describe(field, definition);
}

bool CCatalogFields::getFieldByShortID(int32_t shortID, CFieldDef* definition) const {
  GUID field = record_field_uid::kCategories;
  const bool categories = isRecordTable() && shortID == CFieldDef::kCategoriesFieldID;
  return layout_ && (categories || SUCCEEDED(layout_->getFieldGUID(shortID, &field))) && describe(field, definition);
}

bool CCatalogFields::hasField(const GUID& field) const {
  if (isRecordTable() && field == record_field_uid::kCategories) return true;
  bool exists = false;
  return layout_ && SUCCEEDED(layout_->hasField(field, &exists)) && exists;
}

bool CCatalogFields::describe(const GUID& field, CFieldDef* definition) const {
  return definition->initialize(environment_, catalog_, table_, field);
}
