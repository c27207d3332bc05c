// Small steps on stored records that tables and queries share. Empty results have left their error.
#pragma once

#include "base/values/pack_access.h"
#include "engine/storage/container/container_kind.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/engine/master_table.h"
#include "interfaces/values/record.h"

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

/// How a catalog of that format counts dates.
constexpr Clock clockOfFormat(int32_t formatVersion) {
  return formatVersion < kCurrentFormatVersion ? Clock::kLocal : Clock::kUTC;
}
/// How the calling thread's user counts dates; nothing when that cannot be told.
std::optional<Clock> clockOfClient();
/// From the other clock.
uint32_t convertDate(uint32_t date, Clock to);
/// Changes the values of the table's date fields in place.
bool convertRecordDates(IMasterTable* masterTable, const CXString& table, IRecord* record, Clock from, Clock to);

}  // namespace record_values
