// The table's indexes as collections, the calendar and the categories use them.
#include <unordered_map>

#include "base/language/language.h"
#include "base/time/time_value.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "engine/query/id_set.h"
#include "engine/tables/current_user.h"
#include "engine/tables/qor_table.h"
#include "engine/tables/record_relations.h"
#include "engine/tables/sort_index_filler.h"
#include "interfaces/fields/built_in_fields.h"

namespace {

// Finds the index that belongs to a field and uses it for sorting, for counting records per day
// and for finding the records of a category. lookUp brings the typed indexes to one interface, and
// findSortingIndex picks the flavour on top of it. Throughout, a missing index is kept apart from
// a failed lookup: day counts, creation dates and category lists then come out as zero or empty,
// while getFieldIndex reports an error. The category methods enter no reading bracket themselves.
constexpr int64_t kSecondsPerDay = 86'400;

/// `*index` is null when the field has none of that flavour.
template <class Index>
bool lookUp(const CTableIndexFiles& files, bool (CTableIndexFiles::*get)(int32_t, int32_t, Index**, bool*) const,
            int32_t field, int32_t flavour, CInterfacePtr<ISortedIndex>* index) {
  CInterfacePtr<Index> found;
  bool exists = false;
  const bool answered = (files.*get)(field, flavour, found.out(), &exists);
  *index = found;
  // True only says that the lookup worked; callers must still test the index for null.
  return answered;
}

/// Dates are unsigned, but their keys are ordered as signed numbers: a range that spans the sign is counted in two.
/// `among` ascends.
std::optional<int32_t> countDates(IIntegerIndex& index, int64_t first, int64_t last,
                                  const std::optional<std::vector<int32_t>>& among) {
  constexpr int64_t kLastPositiveKey = std::numeric_limits<int32_t>::max();
  // The caller's day ends are 64 bits wide and may lie beyond the last storable date. After this
  // cap, a day that starts later still has its first moment above its last, and both halves are
  // skipped.
  last = std::min<int64_t>(last, std::numeric_limits<uint32_t>::max());
  int32_t count = 0;
  // Dates from 2147483000 to 2147484000 are counted as 2147483000 to 2147483647 and as 2147483648
  // to 2147484000. Cast to signed keys, the second range starts at -2147483648, so each half is
  // ascending in key order.
  for (const auto& [from, to] :
       {std::pair(first, std::min(last, kLastPositiveKey)), std::pair(std::max(first, kLastPositiveKey + 1), last)}) {
    if (from > to) continue;
    int32_t firstPosition = 0;
    int32_t lastPosition = 0;
    if (FAILED(index.findFirst(static_cast<int32_t>(from), &firstPosition)) ||
        FAILED(index.findLast(static_cast<int32_t>(to), &lastPosition))) {
      return std::nullopt;
    }
    // Both positions are inclusive: 5 and 7 make 3 entries.
    int32_t entries = lastPosition - firstPosition + 1;
    // The index knows only keys, so restricting the count to `among` means reading the record IDs
    // of the range and looking each one up.
    if (among && entries > 0) {
      std::vector<int32_t> ids(entries);
      if (FAILED(index.readRecordIds(firstPosition, &entries, ids.data()))) return std::nullopt;
      entries = static_cast<int32_t>(
          std::ranges::count_if(ids, [&](int32_t id) { return std::ranges::binary_search(*among, id); }));
    }
    count += entries;
  }
  return count;
}

}  // namespace

HRESULT CQorTable::getIndexKind(int32_t field, IndexKind* kind) {
  return reading([&] { return getIndexKindUnlocked(field, kind); });
}

HRESULT CQorTable::getIndexKindUnlocked(int32_t field, IndexKind* kind) {
  tTypedString type;
  if (!checkAvailable() || FAILED(masterTable().getFieldInfo(name(), field, nullptr, &type))) return E_FAIL;
  *kind = indexKindOf(type.type);
  // The kind is written even when it is kNone and the call fails with kFieldNotIndexed.
  return toResult(*kind != IndexKind::kNone || reportError(TableError::kFieldNotIndexed));
}

// Returns true with a null index when the field has none of this kind. Kinds outside the four
// cases, such as kNone, are a bad argument.
bool CQorTable::findSortingIndex(int32_t field, IndexKind kind, CInterfacePtr<ISortedIndex>* index) const {
  constexpr int32_t kNeutral = index_bits::kWholeValue;
  switch (kind) {
    case IndexKind::kInteger:
      return lookUp(indexFiles_, &CTableIndexFiles::getIntegerIndex, field, kNeutral, index);
    case IndexKind::kReal:
      return lookUp(indexFiles_, &CTableIndexFiles::getRealIndex, field, kNeutral, index);
    case IndexKind::kLongInteger:
      return lookUp(indexFiles_, &CTableIndexFiles::getLongIntegerIndex, field, kNeutral, index);
    case IndexKind::kString: {
      const int32_t ofLanguage = index_flavour::ofLanguage(oiuGetModuleDefaultLanguage());
      // The index for the module's language is preferred, because string order depends on the
      // language. The neutral one is tried only if the first lookup worked and found nothing.
      return lookUp(indexFiles_, &CTableIndexFiles::getStringIndex, field, ofLanguage, index) &&
             (*index || lookUp(indexFiles_, &CTableIndexFiles::getStringIndex, field, kNeutral, index));
    }
    default:
      return fail(TableError::kBadArgument);
  }
}

HRESULT CQorTable::getFieldIndex(int32_t field, ISortedIndex** index) {
  return reading([&] { return getFieldIndexUnlocked(field, index); });
}

HRESULT CQorTable::getFieldIndexUnlocked(int32_t field, ISortedIndex** index) {
  IndexKind kind = IndexKind::kNone;
  CInterfacePtr<ISortedIndex> found;
  if (!checkReady() || FAILED(getIndexKindUnlocked(field, &kind)) || !findSortingIndex(field, kind, &found)) {
    return E_FAIL;
  }
  if (!found) return fail(TableError::kFieldNotIndexed);
  return found.handOut(index);
}

HRESULT CQorTable::fillFieldIndex(IIDList* ids, int32_t field, IndexKind kind, bool holdsAllRecords,
                                  ISortedIndex* target) {
  SortIndexFill untimed;
  return fillFieldIndexTimed(ids, field, kind, holdsAllRecords, target, &untimed);
}

HRESULT CQorTable::fillFieldIndexTimed(IIDList* ids, int32_t field, IndexKind kind, bool holdsAllRecords,
                                       ISortedIndex* target, SortIndexFill* fill) {
  if (!ids || !target || !fill) return fail(TableError::kBadArgument);
  return reading([&] {
    CInterfacePtr<ISortedIndex> source;
    if (!checkReady() || !findSortingIndex(field, kind, &source)) return false;
    // The source may be null here, since findSortingIndex also succeeds for a field without an
    // index.
    const SortIndexJob job{recordFile(), context().tempFile, field, kind, source, *ids, holdsAllRecords, *target};
    return fillSortIndex(job, *fill);
  });
}

namespace {

/// The moment at which the clock shows the same time as at `start`, so many days later.
int64_t sameTimeLater(uint32_t start, int32_t days, bool datesAreLocal) {
  // A calendar day is not always 86400 seconds long. If clocks go forward overnight, 08:00 on the
  // next day is only 82800 seconds away, so the days are added in local time and the sum is
  // converted back.
  const int64_t elapsed = days * kSecondsPerDay;
  uint32_t local = start;
  if (!datesAreLocal) oiuConvertDateToLocal(start, &local);
  // Day 0 returns the start itself, as converting it to local time and back could pick the other
  // of two equal clock times. A sum that no longer fits 32 bits is returned unconverted in 64
  // bits, and countDates caps it.
  if (days == 0 || datesAreLocal || local + elapsed > UINT32_MAX) return start + elapsed;
  uint32_t moment = 0;
  oiuConvertDateToUTC(static_cast<uint32_t>(local + elapsed), &moment);
  return moment;
}

}  // namespace

HRESULT CQorTable::countPerDay(int32_t field, uint32_t start, IIDList* among, int32_t* counts, int32_t days) {
  std::fill_n(counts, std::max(days, 0), 0);
  // A null `among` counts all records, whereas a list that cannot be read fails the call.
  // countDates searches it by halves and needs it ascending.
  const auto counted = among ? id_lists::read(among) : std::nullopt;
  if (among && !counted) return E_FAIL;
  const bool datesAreLocal = context().isLegacyFormat();
  // Dates in the legacy format are stored in local time, so the start has to be brought to the
  // same scale before it is compared with index keys.
  if (datesAreLocal) oiuConvertDateToLocal(start, &start);
  return reading([&] {
    CInterfacePtr<IIntegerIndex> index;
    bool exists = false;
    if (!checkReady() || !checkField(field) ||
        !indexFiles_.getIntegerIndex(field, index_bits::kWholeValue, index.out(), &exists)) {
      return false;
    }
    for (int32_t day = 0; exists && day < days; ++day) {
      const int64_t first = sameTimeLater(start, day, datesAreLocal);
      // Each day ends one second before the next begins, so a date on the boundary is counted
      // once.
      const auto count = countDates(*index, first, sameTimeLater(start, day + 1, datesAreLocal) - 1, counted);
      if (!count) return false;
      counts[day] = *count;
    }
    return true;
  });
}

// Catalogs of older versions count in the time of wherever they are, so their dates say too little.
HRESULT CQorTable::readCreationDates(std::span<const int32_t> ids, std::vector<uint32_t>* dates) {
  dates->assign(ids.size(), 0);
  if (context().isLegacyFormat() || !context().holdsAssets()) return S_OK;
  std::vector<IIntegerIndex::Entry> entries;
  const HRESULT result = reading([&] {
    CInterfacePtr<IIntegerIndex> index;
    bool exists = false;
    if (!checkReady() ||
        !indexFiles_.getIntegerIndex(record_field_id::kRecordCreated, index_bits::kWholeValue, index.out(), &exists)) {
      return false;
    }
    int32_t count = 0;
    // A field without an index or with an empty one is a success that leaves the dates at 0.
    if (!exists || FAILED(index->count(&count)) || count == 0) return !exists || count == 0;
    entries.resize(count);
    return SUCCEEDED(index->readEntries(0, &count, entries.data()));
  });
  std::unordered_map<int32_t, uint32_t> dateOf;
  // Keys are signed, so the cast restores dates from 2147483648 on. If a record has several
  // entries, emplace keeps the first.
  for (const auto& entry : entries) dateOf.emplace(entry.recordID, static_cast<uint32_t>(entry.key));
  for (size_t position = 0; position < ids.size(); ++position) {
    const auto found = dateOf.find(ids[position]);
    if (found != dateOf.end()) (*dates)[position] = found->second;
  }
  return result;
}

// No value means that the lookup failed; an empty list means that no record is listed, which
// includes a missing category index.
std::optional<std::vector<int32_t>> CQorTable::recordsListing(int32_t category) {
  if (context().isLegacyFormat()) return recordsInLegacyCategory(context(), category);
  CInterfacePtr<IIntegerIndex> index;
  bool exists = false;
  if (!ensureFilesOpen() ||
      !indexFiles_.getIntegerIndex(pseudo_field::kCategories, index_bits::kWholeValue, index.out(), &exists)) {
    return std::nullopt;
  }
  query::IDSet records;
  const auto find = [&] { records = query::recordsIn(index, {query::rangeBetween(index.get(), category, category)}); };
  return !exists || SUCCEEDED(storage::guarded(find)) ? std::optional(records) : std::nullopt;
}

// Stores the category lists of the affected records anew through update. Outside the legacy format
// this has to happen before removeCategoryKeys, because recordsListing finds the records by those
// very keys. The first record that fails to load or update ends the run, and those before it stay
// changed.
bool CQorTable::moveToAssigned(int32_t category) {
  const int32_t assigned = context().catalog.assignedCategory(category);
  bool exists = false;
  const auto categories = context().tables.tableAs<IIDListPrivate>(table_name::kCategories);
  if (!checkOpen() || !categories || FAILED(categories->findIDUnlocked(assigned, &exists, nullptr))) return false;
  // A damaged catalog may lack the original.
  if (assigned == category || !exists) return true;
  const auto nobody = engine_user::actAsNobody();  // who may delete the category may not be allowed to change them
  const auto records = recordsListing(category);
  return records && std::ranges::all_of(*records, [&](int32_t id) {
           CInterfacePtr<IRecord> record;
           if (!loadIfReadable(id, &record)) return false;
           std::optional<std::vector<int32_t>> listed;
           // The silencer lives only as long as this if statement, so errors from the update below
           // are still reported. A record whose viewers or category list cannot be read is
           // skipped.
           if (const ErrorSilencer damagedRecordsStay; record && viewKeys().viewersOf(record)) {
             listed = ReadRecordIDListField(record);
           }
           if (!listed) return true;
           // What is stored under a related category goes to the one that it stands for.
           const auto changes = newRecord();
           return changes && WriteRecordIDListField(changes, *listed) && SUCCEEDED(update(id, changes, Bulk::kYes));
         });
}

HRESULT CQorTable::removeCategoryKeys(int32_t category) {
  CInterfacePtr<IIntegerIndex> index;
  bool exists = false;
  if (!checkOpen() || !ensureFilesOpen() ||
      !indexFiles_.getIntegerIndex(pseudo_field::kCategories, index_bits::kWholeValue, index.out(), &exists)) {
    return E_FAIL;
  }
  return exists ? index->removeKey(category, nullptr) : S_OK;
}
