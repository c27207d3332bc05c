#include "engine/collection/field_sorting.h"

#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "engine/collection/collection_error.h"
#include "engine/query/id_set.h"
#include "engine/query/ranked_id_list.h"
#include "engine/storage/index/id_lists.h"
#include "engine/storage/temp_file.h"

using query::RankedIDList;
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
  const auto type = source.typeOf(field);
  holdsDates_ = type == BaseType::kDate;
  holdsLists_ = type == BaseType::kStringList;
  restart();
}

void CFieldSorting::clear() {
  values_.release();
  valueless_.release();
  longTexts_.reset();
  build_.reset();
  queued_.clear();
}

void CFieldSorting::restart() {
  clear();
  if (!source_.holdsAllRecords || entryCount(tableIndex_) != countOf(source_.records.get())) return;
  // Some records may have several entries, and as many others none.
  if (holdsLists_) return static_cast<void>(shareTableIndex());
  valueless_ = makeObject<RankedIDList>();
  values_ = tableIndex_;
}

bool CFieldSorting::shareTableIndex() {
  if (!source_.holdsAllRecords) return false;
  const query::IDSet records = readList(source_.records.get());
  const query::IDSet valueless =
      query::differenceOf(records, query::recordsIn(tableIndex_, {query::wholeIndex(tableIndex_)}));
  if (entryCount(tableIndex_) + valueless.size() != records.size()) return false;
  valueless_ = makeObject<RankedIDList>(valueless);
  values_ = tableIndex_;
  return true;
}

void CFieldSorting::startBuild() {
  clear();
  valueless_ = makeObject<RankedIDList>();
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
  longTexts_.reset();
  for (const auto& [id, queued] : std::exchange(queued_, {})) {
    if (queued.listed && !remove(id, queued.key)) return false;
    if (id_lists::contains(source_.records, id)) add(id, currentKey(id));
  }
  return isInStep();
}

bool CFieldSorting::isInStep() const {
  return isSorted() && entryCount(values_) + countOf(valueless_.get()) == countOf(source_.records.get());
}

LongTexts* CFieldSorting::longTexts() const {
  if (!isText()) return nullptr;
  if (!longTexts_) {
    const auto textOf = [this](int32_t id) {
      const Key key = currentKey(id);
      return key ? std::get<CXString>(*key) : CXString();
    };
    longTexts_ = std::make_unique<LongTexts>(static_cast<IStringIndex*>(values_.get()), textOf);
  }
  return longTexts_.get();
}

void CFieldSorting::forgetTexts(int32_t id, const Key& before, const Key& now) {
  if (!longTexts_ || before == now) return;
  for (const Key& key : {before, now}) {
    if (key) longTexts_->forget(std::get<CXString>(*key), id);
  }
}

int32_t CFieldSorting::lateDates() const { return holdsDates_ ? findEntry(values_, 0, 0).position : 0; }

Place CFieldSorting::placeOf(int32_t id, const SortKey& key) const {
  Place place = findEntry(values_, key, id);
  if (LongTexts* texts = longTexts()) place.position = texts->placeOf(std::get<CXString>(key), id, place);
  if (holdsDates_) place.position += (std::get<int32_t>(key) < 0 ? entryCount(values_) : 0) - lateDates();
  return place;
}

void CFieldSorting::read(int32_t first, std::span<int32_t> ids) const {
  const int32_t late = lateDates();
  for (const query::IndexRange run : {query::IndexRange{late, entryCount(values_)}, query::IndexRange{0, late}}) {
    auto count = static_cast<int32_t>(std::clamp<int64_t>(run.size() - first, 0, std::ssize(ids)));
    if (count > 0) check(values_->readRecordIds(run.first + first, &count, ids.data()));
    if (LongTexts* texts = count > 0 ? longTexts() : nullptr) texts->arrange(first, ids.first(count));
    ids = ids.subspan(count);
    first = std::max(0, first - run.size());
  }
  int32_t copied = 0;
  check(valueless_->getIDs(first, static_cast<int32_t>(ids.size()), ids.data(), &copied));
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
  if (key) place = placeOf(id, *key);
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
  const Place place = before ? placeOf(id, *before) : Place();
  if (place.found) return place.position;  // the new value has the same key
  const std::optional<int32_t> position = before ? place.position : find(id, std::nullopt);
  const bool isBehindNewEntry = position && now && *position > placeOf(id, *now).position;
  return isBehindNewEntry ? *position - 1 : position;
}

std::optional<Move> CFieldSorting::follow(Change change, int32_t id, IRecord* before) {
  if (!isSorted()) return std::nullopt;
  const Key now = change == Change::kRemoved ? std::nullopt : currentKey(id);
  const Key old = change == Change::kAdded ? std::nullopt : sortKeyOf(before, field_, kind_);
  forgetTexts(id, old, now);
  std::optional<int32_t> from = -1;
  std::optional<int32_t> to = -1;
  if (change != Change::kAdded) {
    from = usesTableIndex() ? formerPlaceInTableIndex(id, old, now) : find(id, old);
    if (!from || !remove(id, old)) return std::nullopt;
    forgetTexts(id, old, now);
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
