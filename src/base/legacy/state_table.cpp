/*
 * Converts between the fixed table of states and a list pack with one record per entry. Position
 * in the list is position in the table, so free entries are written too.
 */
#include "base/legacy/state_table.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/pack/pack.h"

namespace {

constexpr FourCC kIndexKey = "STIX"_fcc;
constexpr FourCC kNameKey = "STAT"_fcc;

bool readEntry(PackView record, StateEntry& entry) {
  const auto index = record.getLong(kIndexKey);
  if (!index) return false;
  entry.index = *index;
  // A free entry needs no name in its record.
  if (entry.index == StateEntry::kFree) return true;

  const auto name = record.getString(kNameKey);
  if (name) entry.name.assign(*name);
  return name.has_value();
}

bool appendEntry(const StateEntry& entry, Handle list) {
  Pack record = Pack::record();
  // Whatever text a free entry still holds is not written out.
  const std::u16string_view name = entry.index == StateEntry::kFree ? u"" : entry.name.view();
  return record.putLong(kIndexKey, entry.index) && record.putString(kNameKey, name) &&
         upkListAppendPack(list, record.get());
}

}  // namespace

bool urtConvertPackToStates(ConstHandle list, StateTable* states) {
  // Comes before the check of the list, so a wrong kind of pack leaves every entry free.
  states->fill({});
  const PackView records(list);
  if (!records.isList()) return fail(Error::kBadArgument);

  PackIterator record = records.begin();
  // Records beyond the table's 256 entries are ignored.
  for (StateEntry& entry : *states) {
    if (record == std::default_sentinel || !readEntry(record->value, entry)) return fail(Error::kBadArgument);
    ++record;
  }
  return true;
}

bool urtConvertStatesToPack(const StateTable& states, Handle* list) {
  return upkNewList(list) &&
         std::ranges::all_of(states, [&](const StateEntry& entry) { return appendEntry(entry, *list); });
}
