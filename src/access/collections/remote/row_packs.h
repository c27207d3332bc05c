// Rows and their changes, as a multi-catalog collection and its proxy send them.
#pragma once

#include <span>

#include "interfaces/catalog/list_rows.h"
#include "interfaces/values/pack.h"

bool putRowChanges(IPack* pack, const RowChanges& changes);
/// Nothing from an older server.
std::optional<RowChanges> findRowChanges(IPack* pack);

std::vector<int32_t> flattenedRows(std::span<const RowRange> rows);
/// Refuses rows that don't ascend, since they could be many times as many as there are.
std::optional<std::vector<RowRange>> readRows(IPack* pack);
