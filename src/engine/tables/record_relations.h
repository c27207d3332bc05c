// How the records of a table relate to those of others. The caller holds access to the catalog.
#pragma once

#include "engine/tables/table_context.h"

struct IRecord;

/// Brings the categories of a loaded asset record up to date: those that were deleted go, and in an old catalog they
/// all come from the relation table. The stored record stays as it is.
bool refreshCategoryField(const TableContext& table, IRecord* record, int32_t id);

/// The same for a new record that is about to be stored.
bool leaveOutDeletedCategories(const TableContext& table, IRecord* record);

/// Somebody may have deleted a category while others were assigning it.
bool checkCategoriesExist(const TableContext& table, std::span<const int32_t> categories);

/// In an old catalog, gives an asset record the relations that `record` lists, or none for null.
bool replaceLegacyCategoryRelations(const TableContext& table, IRecord* record, int32_t id);

/// The records of a category in an old catalog.
std::optional<std::vector<int32_t>> recordsInLegacyCategory(const TableContext& table, int32_t category);

/// The IDs that the table's relation table pairs with the record. `*related` stays null without such a table.
bool collectRecordRelations(const TableContext& table, int32_t id, IIDList** related);
/// Pairs the record again with those of them that still exist.
bool restoreRecordRelations(const TableContext& table, int32_t id, IIDList* related);
