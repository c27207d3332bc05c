// What the calling thread's user may do with the records of a table. A user holds a permission for the whole catalog
// or through the list of one record, which can thus grant more but never less. A refusal is error 3006.
#pragma once

#include "engine/tables/table_context.h"

struct IRecord;

/// The names of a table's permissions, which differ between records and categories.
struct TablePermissions {
  const char16_t* modify;
  const char16_t* remove;
  const char16_t* modifyPermissions;
  const char16_t* manageTriggers;
};

const TablePermissions& permissionsOf(const TableContext& table);

/// The test of the record writes, which an administrator and a thread without a user pass. `record` may be null.
bool checkRecordAccess(const TableContext& table, const char16_t* permission, IRecord* record);
/// The test for changing a record's triggers or permissions; error 6 for a thread without a user.
bool checkRecordPermission(const TableContext& table, const char16_t* permission, IRecord* record);
/// Reports no refusal.
bool hasCatalogPermission(const TableContext& table, const char16_t* permission);
/// False for a user who can change nothing in the catalog, and whose changes of triggers are ignored.
bool triggersActive(const TableContext& table);
