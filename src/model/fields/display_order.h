// The order in which a field shows the entries of its string list.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

struct IPack;
struct IStringListTable;

/// The ID of every entry, once. `fieldOptions` may be null, for the table's own order. Entries that a stored order does
/// not know come last. Nothing when the table or the options cannot be read.
std::optional<std::vector<int32_t>> displayOrder(IStringListTable* table, IPack* fieldOptions, uint8_t language);
