// Labels and ratings.
#include "base/error/error.h"
#include "interfaces/database/string_list_table.h"
#include "model/fields/field_def.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "services/classes_error.h"

namespace {

std::optional<int32_t> entryAt(ICatalog* catalog, const GUID& field, int32_t index) {
  CInterfacePtr<ITableLayout> layout;
  CInterfacePtr<IStringListTable> list;
  int32_t entry = 0;
  CXString text;
  bool exact = false;
  if (FAILED(catalog->getRecordLayout(layout.out())) ||
      FAILED(layout->getStringListTable(field, nullptr, list.out())) ||
      FAILED(list->getStringAt(index, CPictara::g_LanguageID, &entry, &text, &exact))) {
    return std::nullopt;
  }
  return entry;
}

bool LabelOrRateSelectedRecord(const SelectedRecord& record, const GUID& field, int32_t index) {
  if (!selection::hasField(record.catalog, field)) return true;
  CFieldDef definition;
  if (!definition.initialize(record.env, record.catalog, LayoutKind::kRecords, field)) return false;
  if (!definition.IsEditable(record.session->peekUserContext())) {
    return fail(ClassesError::kPermissionDenied, permission::kModifyRecords);
  }
  if (index == CSelectionHelper::kClearValue) {
    return SUCCEEDED(record.values->deleteValue(field)) && selection::save(record);
  }
  const auto entry = entryAt(record.catalog, field, index);
  return entry && SUCCEEDED(record.values->setStringListValue(field, *entry)) && selection::save(record);
}

}  // namespace

bool CSelectionHelper::LabelOrRateSelectedRecords(const GUID& field, bool isLabel, int32_t index) {
  return DoOnSelectionHelper(
      {isLabel ? SelectionText::kLabelling : SelectionText::kRating, 0,
       [&](const SelectedRecord& record) { return LabelOrRateSelectedRecord(record, field, index); }});
}
