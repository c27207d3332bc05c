/*
 * Keeps the members of a collection as a list of IDs and serves them by position in the order of a
 * field sort, in a free order, or by ID. The first two exclude each other: sorting by a field
 * drops the free order, and freezing ends the sort. Each order is stored one way round, and a
 * descending direction is applied only where positions go in or out, through `mirrored`. Changes
 * to membership reach the ID list first, then the free order, then the sorting; when the sorting
 * cannot follow, `reordered_` records that positions given so far tell nothing.
 */
#include "engine/collection/found_set.h"

#include "engine/collection/collection_error.h"
#include "engine/query/ranked_id_list.h"
#include "engine/storage/index/id_lists.h"

using query::RankedIDList;
using storage::check;

namespace collection {

using Change = CFieldSorting::Change;

// `plainPositionOf` hands on the free order's answer unchanged, so both must use the same value
// for a missing record.
static_assert(ItemList::kNotFound == ICollection::kNoPosition);

namespace {

/// The records are all of one catalog, so its ID does not matter.
tRecordRec itemOf(int32_t id) { return {.recordID = id}; }

std::vector<int32_t> idsOf(const ItemList::Items& items) {
  std::vector<int32_t> ids(items.size());
  std::ranges::transform(items, ids.begin(), &tRecordRec::recordID);
  return ids;
}

std::unique_ptr<ItemList> freeOrderOf(std::span<const int32_t> ids) {
  auto order = std::make_unique<ItemList>();
  order->edit(
      [&](ItemList::Items& items, uint64_t) { std::ranges::transform(ids, std::back_inserter(items), itemOf); });
  return order;
}

}  // namespace

// Members are built as they are declared: the temporary file before the source that refers to it,
// and the source before the sorting that is given it. They are destroyed the other way round.
FoundSet::FoundSet(ITableBrowsingPrivate* table, std::function<std::optional<BaseType>(int32_t field)> typeOf,
                   CCollectionSorting::Observer observer)
    : source_{table, tempFile_, std::move(typeOf), makeObject<RankedIDList>()},
      sorting_(source_, std::move(observer)) {}

int32_t FoundSet::count() const { return storage::countOf(source_.records.get()); }

bool FoundSet::contains(int32_t id) const {
  bool found = false;
  check(source_.records->findID(id, &found, nullptr));
  return found;
}

std::vector<int32_t> FoundSet::ids() const { return storage::readList(source_.records.get()); }

// Acts only on the step from all records to fewer, when the table's indexes begin to list records
// that are not here. The flag is already changed when the sorting is told.
void FoundSet::setHoldsAllRecords(bool holdsAll) {
  if (std::exchange(source_.holdsAllRecords, holdsAll) && !holdsAll) sorting_.leaveTableIndexes();
}

void FoundSet::replace(std::span<const int32_t> ids, bool holdsAll) {
  source_.records = makeObject<RankedIDList>(ids);
  source_.holdsAllRecords = holdsAll;
  frozen_.reset();
  direction_ = SortDirection::kAscending;
  sorting_.refreshAfterFind();
}

// `replace` resets the direction and the free order, so both are copied after it, the direction
// last.
void FoundSet::copyFrom(FoundSet& other, bool holdsAll) {
  replace(other.ids(), holdsAll);
  if (other.mode() == SortMode::kByField) sortByField(other.sortField_);
  sorting_.enableSortFields(other.sorting_.getSortFields(), true);
  if (other.frozen_) {
    frozen_ = freeOrderOf(idsOf(other.frozen_->all()));
  }
  direction_ = other.direction_;
}

SortMode FoundSet::mode() const {
  if (frozen_) return SortMode::kFrozen;
  return sorting_.current() ? SortMode::kByField : SortMode::kUnsorted;
}

void FoundSet::sortByField(int32_t field) {
  if (sorting_.current() && sortField_ == field) return;
  sorting_.sortBy(field);
  sortField_ = field;
  frozen_.reset();
}

// The IDs are read as the user sees them, with the direction applied, and before the sort they
// come from is cleared. The direction must then return to ascending, or the order would be turned
// round twice.
void FoundSet::freezeOrder() {
  if (frozen_) return;
  frozen_ = freeOrderOf(readIDsAt(0, count()));
  sorting_.clearCurrent();
  direction_ = SortDirection::kAscending;
}

void FoundSet::unsort() {
  frozen_.reset();
  sorting_.clearCurrent();
}

void FoundSet::fieldChanged(int32_t field) { reordered_ |= sorting_.checkFieldSortable(field); }

// Its own inverse: of 10 records, 2 becomes 7 and 7 becomes 2. A negative position means none and
// passes unchanged.
int32_t FoundSet::mirrored(int32_t position, int32_t total) const {
  return direction_ == SortDirection::kDescending && position >= 0 ? total - 1 - position : position;
}

void FoundSet::rebuildSort() {
  sorting_.rebuildCurrent();
  reordered_ = true;
}

std::vector<int32_t> FoundSet::readIDsAt(int32_t first, int32_t wanted) {
  require(first >= 0 && wanted >= 0, CollectionError::kBadArgument);
  const int32_t total = count();
  int32_t number = std::clamp(total - first, 0, wanted);
  std::vector<int32_t> ids(number);
  if (ids.empty()) return ids;

  const bool descending = direction_ == SortDirection::kDescending;
  // For 10 records, `first` 2 and `wanted` 3, descending starts at 5, reads stored places 5 to 7
  // and reverses them into 7, 6, 5.
  const int32_t start = descending ? total - first - number : first;
  if (const CFieldSorting* sort = sorting_.current()) {
    // The table's index is ahead of the collection between a change and the word of it.
    if (!sort->isInStep()) rebuildSort();
    sort->read(start, ids);
  } else if (frozen_) {
    ids = idsOf(frozen_->range(start, number));
  } else {
    check(source_.records->getIDs(start, number, ids.data(), &number));
  }
  if (descending) std::ranges::reverse(ids);
  return ids;
}

int32_t FoundSet::plainPositionOf(int32_t id) const {
  if (frozen_) return frozen_->find(itemOf(id));
  Place place;
  check(source_.records->findID(id, &place.found, &place.position));
  return place.found ? place.position : ICollection::kNoPosition;
}

int32_t FoundSet::positionOf(int32_t id) {
  if (!contains(id)) return ICollection::kNoPosition;
  const CFieldSorting* sort = sorting_.current();
  if (!sort) return mirrored(plainPositionOf(id), count());
  if (const auto position = sort->isInStep() ? sort->positionOf(id) : std::nullopt) return mirrored(*position, count());

  // The record has a change of which the collection has not been told yet.
  const std::vector<int32_t> order = readIDsAt(0, count());
  return static_cast<int32_t>(std::ranges::find(order, id) - order.begin());
}

Move FoundSet::follow(Change change, int32_t id, IRecord* before, Move move) {
  // Told even when no sort is current. A lost step yields a move of -1 and -1 and sets
  // `reordered_`.
  const std::optional<Move> sorted = sorting_.follow(change, id, before);
  if (!sorting_.current()) return move;
  reordered_ |= !sorted;
  return sorted.value_or(Move{});
}

int32_t FoundSet::add(int32_t id) {
  Move move;
  check(source_.records->addID(id, nullptr, &move.to));
  if (frozen_) {
    // The count includes the new record already. It goes to the end that the user sees, which in
    // descending direction is stored place 0.
    move.to = mirrored(count() - 1, count());
    frozen_->insert(move.to, itemOf(id));
  }
  move = follow(Change::kAdded, id, nullptr, move);
  return move.to < 0 ? positionOf(id) : mirrored(move.to, count());
}

int32_t FoundSet::remove(int32_t id, IRecord* record) {
  const int32_t position = plainPositionOf(id);
  check(source_.records->removeID(id, nullptr, nullptr));
  if (frozen_) frozen_->remove(itemOf(id));
  // The position dates from before the removal, so it is mirrored in the former count: with 5
  // records descending, place 1 gives 3.
  return mirrored(follow(Change::kRemoved, id, record, {.from = position}).from, count() + 1);
}

Move FoundSet::update(int32_t id, IRecord* before) {
  const int32_t position = plainPositionOf(id);
  const Move move = follow(Change::kUpdated, id, before, {position, position});
  return {mirrored(move.from, count()), mirrored(move.to, count())};
}

void FoundSet::catchUp(std::span<const int32_t> gone, std::span<const int32_t> come) {
  const bool isSorted = mode() == SortMode::kByField;
  sorting_.refreshAfterFind();
  for (const int32_t id : gone) remove(id, nullptr);
  for (const int32_t id : come) add(id);
  // Asks the sorting directly, since `sortByField` returns early for a field that it still finds
  // current.
  if (isSorted) sorting_.sortBy(sortField_);
  reordered_ = true;
}

void FoundSet::moveInFreeOrder(int32_t from, int32_t to) {
  const int32_t total = count();
  require(frozen_ && std::min(from, to) >= 0 && std::max(from, to) < total, CollectionError::kBadArgument);
  frozen_->move(mirrored(from, total), mirrored(to, total));
}

}  // namespace collection
