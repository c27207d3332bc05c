#include "model/categories/category_information.h"

#include "base/error/error.h"
#include "cataloging/modules/catalog_field_support.h"
#include "model/fields/field_def.h"

CCategoryInformation::CCategoryInformation(ICategories* tree, ICatalog* catalog, CAppEnv* env)
    : catalog_(catalog), tree_(tree), env_(env) {}

HRESULT CCategoryInformation::isFieldAvailable(int32_t category, const GUID& field, bool* available) {
  return tree_->canEditField(category, field, available);
}

HRESULT CCategoryInformation::hasValue(int32_t category, const GUID& field, bool* present) {
  return tree_->hasFieldValue(category, field, present);
}

HRESULT CCategoryInformation::deleteValue(int32_t category, const GUID& field) {
  return tree_->deleteFieldValue(category, field);
}

HRESULT CCategoryInformation::setBool(int32_t category, const GUID& field, bool value) {
  return tree_->setBoolValue(category, field, value);
}

HRESULT CCategoryInformation::setLong(int32_t category, const GUID& field, int32_t value) {
  return tree_->setLongValue(category, field, value);
}

HRESULT CCategoryInformation::setStringListValue(int32_t category, const GUID& field, int32_t entry) {
  return tree_->setStringListValue(category, field, entry);
}

HRESULT CCategoryInformation::setDouble(int32_t category, const GUID& field, double value) {
  return tree_->setDoubleValue(category, field, value);
}

HRESULT CCategoryInformation::setDate(int32_t category, const GUID& field, uint32_t time) {
  return tree_->setDateValue(category, field, time);
}

HRESULT CCategoryInformation::setString(int32_t category, const GUID& field, const CXString& value) {
  return tree_->setStringValue(category, field, value);
}

HRESULT CCategoryInformation::setBinary(int32_t category, const GUID& field, const void* data, uint32_t size) {
  return tree_->setBinaryValue(category, field, data, size);
}

HRESULT CCategoryInformation::setPixmap(int32_t category, const GUID& field, IPixmap* picture) {
  return tree_->setPixmapValue(category, field, picture);
}

HRESULT CCategoryInformation::getBool(int32_t category, const GUID& field, bool* value) {
  return tree_->getBoolValue(category, field, value);
}

HRESULT CCategoryInformation::getLong(int32_t category, const GUID& field, int32_t* value) {
  return tree_->getLongValue(category, field, value);
}

HRESULT CCategoryInformation::getStringListValue(int32_t category, const GUID& field, int32_t* entry) {
  return tree_->getStringListValue(category, field, entry);
}

HRESULT CCategoryInformation::getDouble(int32_t category, const GUID& field, double* value) {
  return tree_->getDoubleValue(category, field, value);
}

HRESULT CCategoryInformation::getDate(int32_t category, const GUID& field, uint32_t* time) {
  return tree_->getDateValue(category, field, time);
}

HRESULT CCategoryInformation::getString(int32_t category, const GUID& field, CXString* value) {
  return tree_->getStringValue(category, field, value);
}

HRESULT CCategoryInformation::getBinarySize(int32_t category, const GUID& field, uint32_t* size) {
  return tree_->getBinarySize(category, field, size);
}

HRESULT CCategoryInformation::getBinary(int32_t category, const GUID& field, void* buffer, uint32_t capacity,
                                        uint32_t* size) {
  return tree_->getBinaryValue(category, field, buffer, capacity, size);
}

HRESULT CCategoryInformation::getPixmap(int32_t category, const GUID& field, IPixmap** picture) {
  return tree_->getPixmapValue(category, field, picture);
}

CInterfacePtr<IUnsortedIDList> CCategoryInformation::search(const SoughtValue& value) {
  const ErrorSilencer silence;
  const auto view = tree_.as<IEnterpriseCategories>();
  const auto query = value.queryIn(catalog_);
  if (!view || !query) return nullptr;

  CInterfacePtr<IUnsortedIDList> found;
  int32_t count = 0;
  const bool searched = SUCCEEDED(view->findCategoriesByQuery(query)) &&
                        SUCCEEDED(tree_->countCategories(/*visibleOnly=*/false, &count)) &&
                        SUCCEEDED(view->getWriteableCategories(0, count, found.out()));
  // The search has narrowed the tree.
  const bool restored = SUCCEEDED(view->showAllCategories());
  return searched && restored ? found : nullptr;
}

HRESULT CCategoryInformation::isFieldWrittenBack(int32_t /*category*/, const GUID& field, bool* wanted) {
  *wanted = false;
  const auto layout = layoutOf(catalog_, LayoutKind::kCategories);
  bool exists = false;
  if (!layout || FAILED(layout->hasField(field, &exists))) return E_FAIL;
  if (!exists) return S_OK;
  CFieldDef definition;
  if (!definition.initialize(env_, catalog_, LayoutKind::kCategories, field)) return E_FAIL;
  *wanted = definition.GetWhenSaving();
  return S_OK;
}

HRESULT CCategoryInformation::GetCategoryFieldSupport(IFieldSupport** fields) {
  if (!fieldSupport_) fieldSupport_ = makeObject<CCatalogFieldSupport>(env_, catalog_, LayoutKind::kCategories);
  return fieldSupport_.handOut(fields);
}
