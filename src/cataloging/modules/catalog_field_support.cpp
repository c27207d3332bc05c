/*
 * Answers questions about fields from the catalog itself: counts and GUIDs come from the table's
 * layout, while names, types and list values go through a `CFieldDef` set up anew in each call.
 * Calls therefore share no changing state except the category object, which is made once. For the
 * record table, one extra field stands in front of the layout's own.
 */
#include "cataloging/modules/catalog_field_support.h"

#include "model/fields/field_def.h"

HRESULT CCatalogFieldSupport::GetFieldCount(int32_t* count) {
  const auto layout = layoutOf(catalog_, table_);
  if (!layout || FAILED(layout->getFieldCount(count))) return E_FAIL;
  if (table_ == LayoutKind::kRecords) ++*count;
  return S_OK;
}

HRESULT CCatalogFieldSupport::GetFieldUID(int32_t index, GUID* uid) {
  // Matches the extra field in `GetFieldCount`: for records, index 5 fails the test, drops to 4
  // and asks the layout for its field 4. Other tables skip the decrement.
  if (table_ == LayoutKind::kRecords && index-- == 0) {
    *uid = record_field_uid::kCategories;
    return S_OK;
  }
  const auto layout = layoutOf(catalog_, table_);
  return layout ? layout->getIndFieldGUID(index, uid) : E_FAIL;
}

HRESULT CCatalogFieldSupport::GetFieldName(const GUID& uid, uint8_t language, bool* found, CXString* name) {
  CFieldDef field;
  *found = field.initialize(env_, catalog_, table_, uid) && field.getName(name, language);
  return toResult(*found);
}

HRESULT CCatalogFieldSupport::GetFieldType(const GUID& uid, BaseType* type) {
  CFieldDef field;
  return toResult(field.initialize(env_, catalog_, table_, uid) && field.getType(type));
}

// Null for an unknown field and for one without a string list, so both value methods fail there.
CInterfacePtr<IStringListTable> CCatalogFieldSupport::stringListOf(const GUID& uid) const {
  CFieldDef field;
  CInterfacePtr<IStringListTable> list;
  return field.initialize(env_, catalog_, table_, uid) && field.getStringEnum(list.out()) ? list : nullptr;
}

HRESULT CCatalogFieldSupport::GetFieldValueCount(const GUID& uid, int32_t* count) {
  const auto list = stringListOf(uid);
  return list ? list->countStrings(count) : E_FAIL;
}

HRESULT CCatalogFieldSupport::GetFieldValueName(const GUID& uid, uint8_t language, int32_t index, int32_t* valueID,
                                                CXString* name, bool* found) {
  // The table gives the default text where the language has none.
  const auto list = stringListOf(uid);
  *found = list && SUCCEEDED(list->getStringAt(index, language, valueID, name, nullptr));
  return toResult(*found);
}

HRESULT CCatalogFieldSupport::GetCategoryFieldSupport(IFieldSupport** fields) {
  // Made on demand because a category object has this member too; making it in the constructor
  // would recurse without end.
  std::call_once(categoryFieldsMade_, [this] {
    categoryFields_ = makeObject<CCatalogFieldSupport>(env_, catalog_, LayoutKind::kCategories);
  });
  return categoryFields_.handOut(fields);
}
