// Carries an edit of a string list's values into the list, and into the records that hold deleted values.
#pragma once

#include "access/layout/field_table.h"

/// `values` is the `description_key::kListValues` item of a field of `fields`.
bool applyListValues(const FieldTable& fields, const CXString& listName, IPack* values);

bool usesList(const FieldDescription& field, const CXString& listName);
