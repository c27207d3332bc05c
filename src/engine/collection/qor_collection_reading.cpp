// A collection's order, its cursor, and reading its records.
#include "base/values/value_objects.h"
#include "engine/collection/collection_factory.h"
#include "engine/collection/qor_collection.h"
#include "engine/storage/index/id_lists.h"

using collection::require;
using storage::check;
using storage::setOptional;

namespace {

void handOutFields(const std::vector<int32_t>& fields, int32_t* array, int32_t* count) {
  require(count || !array, CollectionError::kBadArgument);
  if (!array) return setOptional(count, fields.size());
  std::copy_n(fields.begin(), std::clamp<int64_t>(*count, 0, std::ssize(fields)), array);
}

}  // namespace

HRESULT CQorCollection::enableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) {
  return access([&] { found_->sorting().enableSortFields(collection::givenIDs(fieldIDs, count), exclusive); });
}

HRESULT CQorCollection::disableSorting(const int32_t* fieldIDs, int32_t count) {
  return access([&] {
    if (!fieldIDs) return found_->sorting().enableSortFields({}, true);
    for (const int32_t field : collection::givenIDs(fieldIDs, count)) found_->sorting().removeSortField(field);
  });
}

HRESULT CQorCollection::getSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted,
                                         int32_t* sortedCount) {
  return access([&] {
    handOutFields(found_->sorting().getSortFields(), enabled, enabledCount);
    handOutFields(found_->sorting().getSortedFields(), sorted, sortedCount);
  });
}

HRESULT CQorCollection::sortByField(int32_t fieldID) {
  return access([&] { found_->sortByField(fieldID); });
}

HRESULT CQorCollection::freezeOrder() {
  return access([&] { found_->freezeOrder(); });
}

HRESULT CQorCollection::unsort() {
  return access([&] { found_->unsort(); });
}

HRESULT CQorCollection::setSortDirection(SortDirection direction) {
  return access([&] { found_->setDirection(direction); });
}

HRESULT CQorCollection::getSorting(SortMode* mode, int32_t* fieldID, SortDirection* direction) {
  return access([&] {
    setOptional(mode, found_->mode());
    setOptional(fieldID, found_->sortField());
    setOptional(direction, found_->direction());
  });
}

HRESULT CQorCollection::onIdle(bool* moreWork) {
  if (!wantsIdle_ && !hasMissedNews_) return S_OK;
  return react([&] {
    if (found_->sorting().onIdle()) setOptional(moreWork, true);
  });
}

HRESULT CQorCollection::getCount(int32_t* count) {
  return access([&] { setOptional(count, found_->count()); });
}

HRESULT CQorCollection::getTableName(CXString* name) {
  return access([&] { *name = tableName_; });
}

HRESULT CQorCollection::getPosition(int32_t* position) {
  return access([&] { *position = cursor_; });
}

HRESULT CQorCollection::setPosition(int32_t position) {
  return access([&] { cursor_ = position; });
}

int32_t CQorCollection::advance(int32_t step) {
  cursor_ = static_cast<int32_t>(std::clamp<int64_t>(int64_t{cursor_} + step, INT32_MIN, INT32_MAX));
  require(cursor_ >= 0 && cursor_ < found_->count(), CollectionError::kNoSuchRecord);
  return found_->readIDsAt(cursor_, 1).front();
}

HRESULT CQorCollection::getCurrentRecord(IIDList* fields, IRecord** record) {
  return access([&] { check(table_->getRecord(advance(0), fields, record)); });
}

HRESULT CQorCollection::nextRecord(IIDList* fields, IRecord** record) {
  return access([&] { check(table_->getRecord(advance(1), fields, record)); });
}

HRESULT CQorCollection::previousRecord(IIDList* fields, IRecord** record) {
  return access([&] { check(table_->getRecord(advance(-1), fields, record)); });
}

HRESULT CQorCollection::currentRecordPrivate(IIDList* fields, IRecord** record) {
  return access([&] { check(storedTable_->getRecordUnlocked(advance(0), fields, record)); });
}

HRESULT CQorCollection::nextRecordPrivate(IIDList* fields, IRecord** record) {
  return access([&] { check(storedTable_->getRecordUnlocked(advance(1), fields, record)); });
}

bool CQorCollection::isOpenToAll() const {
  // A filtered collection may not have heard yet of a new record that it must hide.
  return isCategoryCollection_ || (holdsAllRecords() && !liveFilter_);
}

HRESULT CQorCollection::getRecord(int32_t recordID, IIDList* fields, IRecord** record) {
  return access([&] {
    require(isOpenToAll() || holds(recordID), CollectionError::kNoSuchRecord);
    check(table_->getRecord(recordID, fields, record));
  });
}

std::span<const int32_t> CQorCollection::untilHidden(std::span<const int32_t> ids) const {
  if (isOpenToAll()) return ids;
  return {ids.begin(), std::ranges::find_if_not(ids, [&](int32_t id) { return holds(id); })};
}

HRESULT CQorCollection::visitRecords(std::span<const int32_t> ids, const Visitor& visit, int32_t* visited) {
  *visited = 0;
  return access([&] {
    const auto records = table_.as<IStoredRecords>();
    check(records && SUCCEEDED(records->visitRecords(untilHidden(ids), visit, visited)));
  });
}

HRESULT CQorCollection::getRecords(std::span<const int32_t> ids, IIDList* fields, int64_t sizeLimit,
                                   std::vector<CInterfacePtr<IRecord>>* records) {
  records->clear();
  return access([&] {
    const auto stored = table_.as<IStoredRecords>();
    check(stored && SUCCEEDED(stored->getRecords(untilHidden(ids), fields, sizeLimit, records)));
  });
}

HRESULT CQorCollection::getRecordPrivate(int32_t recordID, IIDList* fields, IRecord** record) {
  return access([&] {
    require(holdsAllRecords() || holds(recordID), CollectionError::kNoSuchRecord);
    check(storedTable_->getRecordUnlocked(recordID, fields, record));
  });
}

HRESULT CQorCollection::containsRecord(int32_t recordID, bool* found) {
  return access([&] { *found = holds(recordID); });
}

HRESULT CQorCollection::newRecordBrowser(IIDList* recordIDs, IIDList* fields, IRecordBrowser** browser) {
  return access([&] {
    CInterfacePtr<IIDList> ids = recordIDs;
    if (ids && liveFilter_ && !isCategoryCollection_) ids = newIDList(withinLiveFilter(storage::readList(recordIDs)));
    check(::newRecordBrowser(table_, ids, fields).handOut(browser));
  });
}

HRESULT CQorCollection::getRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) {
  *ids = nullptr;
  return access([&] { check(newUnsortedIDList(found_->readIDsAt(start, count)).handOut(ids)); });
}

HRESULT CQorCollection::getRecordPosition(int32_t recordID, int32_t* position, bool* found) {
  return access([&] {
    const int32_t place = found_->positionOf(recordID);
    setOptional(position, place);
    setOptional(found, place != kNoPosition);
  });
}

HRESULT CQorCollection::getRecordPositions(std::span<const int32_t> ids, std::vector<int32_t>* positions) {
  return access([&] {
    positions->clear();
    for (const int32_t id : ids) positions->push_back(found_->positionOf(id));
  });
}
