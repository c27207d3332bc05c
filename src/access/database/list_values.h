// Carries an edit of a string list's values into the list, and into the records that hold deleted values.
#pragma once

#include "access/layout/field_table.h"

/// `values` is the `description_key::kListValues` item of a field of `fields`.
bool applyListValues(const FieldTable& fields, const CXString& listName, IPack* values);

/// Visits the fields of records and of categories that take their values from the list, until `visit` fails.
bool forEachFieldOfList(IDatabase* database, const CXString& listName,
                        const std::function<bool(const FieldTable&, const FieldDescription&)>& visit);
/// Nothing when the fields cannot be read.
std::optional<bool> isListUsed(IDatabase* database, const CXString& listName);
