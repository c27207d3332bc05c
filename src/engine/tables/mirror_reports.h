// Tells the mirror manager what is about to become of a record. Nothing may have been stored yet, since a failure
// refuses the change. All succeed at once for a catalog that is not mirrored.
#pragma once

#include "engine/tables/table_context.h"

struct IRecord;

bool mirrorAddition(const TableContext& table, int32_t id, IRecord* record);
bool mirrorChange(const TableContext& table, int32_t id, IRecord* record);
bool mirrorDeletion(const TableContext& table, int32_t id);
