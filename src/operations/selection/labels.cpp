// Labels and ratings.
#include "base/error/error.h"
#include "model/fields/field_def.h"
#include "model/session/pictara_session.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "services/classes_error.h"

namespace {

// A null `entryIn` clears the field, and otherwise the entry for the record's catalog replaces its
// value. Each step must succeed before the record is saved, so a failed write is not stored.
bool LabelOrRateSelectedRecord(const SelectedRecord& record, const GUID& field,
                               const CSelectionHelper::EntryIn& entryIn) {
  // A record whose catalog lacks the field counts as done, not as failed.
  if (!selection::hasField(record.catalog, field)) return true;
  CFieldDef definition;
  if (!definition.initialize(record.env, record.catalog, LayoutKind::kRecords, field)) return false;
  if (!definition.IsEditable(record.session->peekUserContext())) {
    return fail(ClassesError::kPermissionDenied, permission::kModifyRecords);
  }
  if (!entryIn) return SUCCEEDED(record.values->deleteValue(field)) && selection::save(record);
  // The entry is looked up by catalog ID. Where the record's catalog has none, the record fails
  // and is left unsaved.
  const auto entry = entryIn(record.id.catalogID);
  return entry && SUCCEEDED(record.values->setStringListValue(field, *entry)) && selection::save(record);
}

}  // namespace

bool CSelectionHelper::LabelOrRateSelectedRecords(const GUID& field, bool isLabel, const EntryIn& entryIn) {
  return DoOnSelectionHelper(
      {isLabel ? SelectionText::kLabelling : SelectionText::kRating, run_flag::kTogether,
       [&](const SelectedRecord& record) { return LabelOrRateSelectedRecord(record, field, entryIn); }});
}
