#include "engine/collection/field_sorting.h"

#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "engine/collection/collection_error.h"
#include "engine/query/id_set.h"
#include "engine/storage/index/id_lists.h"
#include "engine/storage/temp_file.h"

using storage::check;
using storage::countOf;
using storage::readList;

namespace collection {
namespace {

constexpr size_t kMaxQueuedChanges = 25;
/// Reading a few records is quicker than walking the table's index, and fits into one step.
constexpr int32_t kAlwaysReadRecords = 48, kNeverReadRecords = 2000, kEntriesPerRecordRead = 10;

bool prefersReadingRecords(int32_t records, int32_t entries) {
  return records <= std::clamp(entries / kEntriesPerRecordRead, kAlwaysReadRecords, kNeverReadRecords);
}

}  // namespace

CFieldSorting::CFieldSorting(const SortSource& source, int32_t field) : source_(source), field_(field) {
  check(source.table->getIndexKindUnlocked(field, &kind_));
  check(source.table->getFieldIndexUnlocked(field, tableIndex_.out()));
  restart();
}

void CFieldSorting::clear() {
  values_.release();
  valueless_.release();
  build_.reset();
  queued_.clear();
}

CInterfacePtr<IIDList> CFieldSorting::newList() const {
  CInterfacePtr<IIDList> list;
  check(source_.tempFile.newIDList(list.out()));
  return list;
}

void CFieldSorting::restart() {
  clear();
  if (!source_.holdsAllRecords || entryCount(tableIndex_) != countOf(source_.records.get())) return;
  valueless_ = newList();
  values_ = tableIndex_;
}

bool CFieldSorting::shareTableIndex() {
  if (!source_.holdsAllRecords) return false;
  const query::IDSet records = readList(source_.records.get());
  const query::IDSet valueless =
      query::differenceOf(records, query::recordsIn(tableIndex_, {query::wholeIndex(tableIndex_)}));
  if (entryCount(tableIndex_) + valueless.size() != records.size()) return false;
  valueless_ = newList();
  storage::addToList(valueless_, valueless);
  values_ = tableIndex_;
  return true;
}

void CFieldSorting::startBuild() {
  clear();
  valueless_ = newList();
  values_ = newIndexLike(tableIndex_, kind_, source_.tempFile);
  if (prefersReadingRecords(countOf(source_.records.get()), entryCount(tableIndex_))) {
    for (const int32_t id : readList(source_.records.get())) add(id, currentKey(id));
  } else {
    build_ = Build{};
    check(valueless_->copyFrom(source_.records));
  }
}

void CFieldSorting::continueBuild(double budgetSeconds) {
  // Other records' entries may have come or gone since the last step. Going over old ground again does no harm.
  if (build_->position > 0 && recordAt(tableIndex_, build_->position - 1) != build_->lastRecord) build_->position = 0;
  bool finished = false;
  check(tableIndex_->copyListedEntries(valueless_, budgetSeconds, values_, &build_->position, &finished));
  if (finished) return build_.reset();
  build_->lastRecord = recordAt(tableIndex_, build_->position - 1);
}

void CFieldSorting::build(double budgetSeconds) {
  if (!queued_.empty() && !applyQueued()) clear();
  const bool starts = !values_ && !shareTableIndex();
  if (starts) startBuild();
  if (build_ && (!starts || budgetSeconds < 0)) continueBuild(budgetSeconds);
}

void CFieldSorting::rebuildPrivately() {
  startBuild();
  if (build_) continueBuild(kNoTimeLimit);
}

bool CFieldSorting::applyQueued() {
  for (const auto& [id, queued] : std::exchange(queued_, {})) {
    if (queued.listed && !remove(id, queued.key)) return false;
    if (id_lists::contains(source_.records, id)) add(id, currentKey(id));
  }
  return isInStep();
}

bool CFieldSorting::isInStep() const {
  return isSorted() && entryCount(values_) + countOf(valueless_.get()) == countOf(source_.records.get());
}

void CFieldSorting::read(int32_t first, std::span<int32_t> ids) const {
  const int32_t valued = entryCount(values_);
  auto count = static_cast<int32_t>(std::clamp<int64_t>(valued - first, 0, std::ssize(ids)));
  if (count > 0) check(values_->readRecordIds(first, &count, ids.data()));
  const std::span<int32_t> rest = ids.subspan(count);
  if (rest.empty()) return;
  check(valueless_->getIDs(first + count - valued, static_cast<int32_t>(rest.size()), rest.data(), &count));
}

// The table tells of a change only after it has let other writers in, so it is asked for the value as it is now.
CFieldSorting::Key CFieldSorting::currentKey(int32_t id) const {
  const ErrorSilencer unreadableRecordsHaveNoValue;
  CInterfacePtr<IRecord> record;
  source_.table->getRecordUnlocked(id, newIDList(std::array{pseudo_field::kWithoutCategories, field_}), record.out());
  return sortKeyOf(record, field_, kind_);
}

std::optional<int32_t> CFieldSorting::find(int32_t id, const Key& key) const {
  Place place;
  check(valueless_->findID(id, &place.found, &place.position));
  if (place.found) return entryCount(values_) + place.position;
  if (key) place = findEntry(values_, *key, id);
  return place.found ? std::optional(place.position) : std::nullopt;
}

std::optional<int32_t> CFieldSorting::positionOf(int32_t id) const { return find(id, currentKey(id)); }

void CFieldSorting::add(int32_t id, const Key& key) {
  if (!key) return check(valueless_->addID(id, nullptr, nullptr));
  if (!usesTableIndex()) addEntry(values_, *key, id);
}

bool CFieldSorting::remove(int32_t id, const Key& key) {
  bool found = false;
  check(valueless_->removeID(id, &found, nullptr));
  return found || (key && (usesTableIndex() || removeEntry(values_, *key, id)));
}

// That index has the change already: the record's new entry is in it, and its old one is gone.
std::optional<int32_t> CFieldSorting::formerPlaceInTableIndex(int32_t id, const Key& before, const Key& now) const {
  const std::optional<int32_t> position = before ? findEntry(values_, *before, id).position : find(id, std::nullopt);
  const bool isBehindNewEntry = position && now && *position > findEntry(values_, *now, id).position;
  return isBehindNewEntry ? *position - 1 : position;
}

std::optional<Move> CFieldSorting::follow(Change change, int32_t id, IRecord* before) {
  if (!isSorted()) return std::nullopt;
  const Key now = change == Change::kRemoved ? std::nullopt : currentKey(id);
  std::optional<int32_t> from = -1;
  std::optional<int32_t> to = -1;
  if (change != Change::kAdded) {
    const Key old = sortKeyOf(before, field_, kind_);
    from = usesTableIndex() ? formerPlaceInTableIndex(id, old, now) : find(id, old);
    if (!from || !remove(id, old)) return std::nullopt;
  }
  if (change != Change::kRemoved) {
    add(id, now);
    to = find(id, now);
  }
  if (!to || !isInStep()) return std::nullopt;
  return Move{*from, *to};
}

void CFieldSorting::defer(Change change, int32_t id, IRecord* before) {
  if (!values_) return;
  if (usesTableIndex()) {
    if (!follow(change, id, before)) clear();
    return;
  }
  const Key old = sortKeyOf(before, field_, kind_);
  if (change == Change::kUpdated && old == currentKey(id)) return;
  if (build_ || queued_.size() >= kMaxQueuedChanges) return clear();
  queued_.try_emplace(id, Queued{change != Change::kAdded, old});
}

}  // namespace collection
