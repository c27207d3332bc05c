#include "access/catalog/initial_values.h"

#include "access/catalog/record_values.h"
#include "base/language/language.h"
#include "base/text/number_text.h"
#include "base/time/time_text.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/built_in_fields.h"

namespace {

constexpr FourCC kInitialValueKey = "fIVl"_fcc;

/// Puts nothing when the list has no such entry. One that has been renamed keeps its former text as the neutral one.
HRESULT putEntryNamed(const CXString& name, ITableLayout* layout, const GUID& field, int32_t id, IRecord* record) {
  CInterfacePtr<IStringListTable> list;
  int32_t count = 0;
  if (FAILED(layout->getStringListTable(field, nullptr, list.out())) || FAILED(list->countStrings(&count)))
    return E_FAIL;
  for (const uint8_t language : {uiuGetModuleDefaultLanguage(), uint8_t{kLanguageNone}}) {
    for (int32_t position = 0; position < count; ++position) {
      int32_t entry = 0;
      CXString text;
      if (FAILED(list->getStringAt(position, language, &entry, &text, nullptr))) return E_FAIL;
      if (text == name) return record->putLong(id, entry);
    }
  }
  return S_OK;
}

HRESULT putValue(const CXString& value, ITableLayout* layout, const GUID& field, IRecord* record) {
  int32_t id = 0;
  tTypedString type;
  if (FAILED(layout->getFieldID(field, &id)) || FAILED(layout->getFieldType(field, &type))) return E_FAIL;
  switch (type.type) {
    case BaseType::kString:
      return record->putString(id, value);
    case BaseType::kBool:
      return record->putBool(id, !value.isEmpty() && value != u"0");
    case BaseType::kInteger:
      return record->putLong(id, text::parseInteger(value.toUtf8()));
    case BaseType::kReal:
      return record->putDouble(id, text::parseDecimal(value.toUtf8()));
    case BaseType::kDate: {
      uint32_t time = 0;
      return oiuStrToTime(value, &time) ? record->putLong(id, static_cast<int32_t>(time)) : S_OK;
    }
    case BaseType::kStringList:
      return putEntryNamed(value, layout, field, id, record);
    case BaseType::kInt64:
      return record_values::putInt64(record, id, text::parseInteger64(value.toUtf8()));
    default:
      return S_OK;
  }
}

bool putInitialValue(ITableLayout* layout, const GUID& field, IRecord* record) {
  CInterfacePtr<IPack> properties;
  if (FAILED(layout->getFieldPack(field, properties.out()))) return false;
  const int32_t flags = packs::find<int32_t>(properties, field_property::kFlags).value_or(0);
  const auto value = packs::find<CXString>(properties, kInitialValueKey);
  return !(flags & field_flag::kUseInitialValue) || !value || SUCCEEDED(putValue(*value, layout, field, record));
}

}  // namespace

CInterfacePtr<IRecord> initialCategoryValues(ITableLayout* layout) {
  const auto record = newRecord();
  int32_t count = 0;
  if (!record || FAILED(layout->getFieldCount(&count))) return nullptr;
  for (int32_t index = 0; index < count; ++index) {
    GUID field{};
    if (FAILED(layout->getIndFieldGUID(index, &field))) return nullptr;
    if (!IsBuiltInFieldGUID(field) && !putInitialValue(layout, field, record)) return nullptr;
  }
  return record;
}
