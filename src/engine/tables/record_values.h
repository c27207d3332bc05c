// Small steps on records that the table's reads and writes share. Empty results have left their error.
#pragma once

#include "base/values/pack_access.h"
#include "engine/tables/table_context.h"

namespace record_values {

bool has(IRecord* record, int32_t field);
/// The record's own pack, which is a record pack even when it holds nothing.
CInterfacePtr<IPack> packOf(IRecord* record);
CInterfacePtr<IRecord> recordOver(IPack* values, int32_t id);
/// Values and marks. A field that is marked as undefined has no value in the copy.
CInterfacePtr<IRecord> copyOf(IRecord* record, int32_t id);
/// `stored` with the values of `changes`, and without those that it marks as undefined.
CInterfacePtr<IRecord> merged(IRecord* stored, IRecord* changes, int32_t id);
/// Whether the two hold the same bytes for the field, or both none.
bool haveSameValue(IRecord* one, IRecord* other, int32_t field);

/// The items of a stored record that a field list asks for; the fields that it lacks are marked as undefined.
CInterfacePtr<IRecord> filtered(IRecord* stored, std::span<const int32_t> sortedFields, int32_t id);

enum class Clock { kLocal, kUTC };

inline Clock clockOf(const TableContext& table) { return table.isLegacyFormat() ? Clock::kLocal : Clock::kUTC; }
/// How the calling thread's user counts dates; nothing when that cannot be told.
std::optional<Clock> clockOfClient();
/// Changes the values of the table's date fields in place.
bool convertRecordDates(const TableContext& table, IRecord* record, Clock from, Clock to);

}  // namespace record_values
