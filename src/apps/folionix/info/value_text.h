// Field values as the text that the user edits. What one function gives, the other reads back as the same value.
#pragma once

#include <optional>

#include "apps/folionix/records/view_fields.h"
#include "model/record/field_value.h"

namespace info {

using ValueInterpretation::kDateOnly;
inline constexpr ValueInterpretation kTimeOnly = ValueInterpretation::kPeriod;
inline constexpr ValueInterpretation kSeveralValues{7};

/// Empty for bytes and lists.
CXString GetFieldValueString(const tViewFieldInfo& field, const FieldValue& value);
/// The same, but a byte count is rounded to a handy unit.
CXString roundedValueString(const tViewFieldInfo& field, const FieldValue& value);
/// Nothing when the text is no value of the field's type, or one that does not fit it.
std::optional<FieldValue> parseFieldValue(const tViewFieldInfo& field, const CXString& text);

}  // namespace info
