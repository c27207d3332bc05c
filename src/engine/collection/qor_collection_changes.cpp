// Records that join, leave and move within a collection, at its user's wish or because the table has changed.
#include "base/resources/module_resources.h"
#include "engine/catalog/common_database.h"
#include "engine/collection/qor_collection.h"
#include "engine/values/record_values.h"
#include "interfaces/values/progress.h"
#include "interfaces/values/query.h"
#include "interfaces/values/query_conditions.h"
#include "interfaces/values/record.h"

using collection::givenIDs;
using collection::require;
using storage::check;
using storage::setOptional;

namespace {

constexpr size_t kRecordsPerProgressStep = 500;

void advanceProgress(IProgress* progress) {
  bool cancelled = false;
  check(progress->addValue(1));
  check(progress->isCancelled(&cancelled));
  check(!cancelled || reportError(Error::kUserCancel));
}

/// Whether the filter compares nothing but values that a change has left as they were. The categories of a record may
/// look different without a change of the record.
bool asksForOtherValues(IQuery* filter, IRecord* before, IRecord* after) {
  int32_t count = 0;
  // New permissions are told with one record for both.
  if (before == after || queryInterface<IComplexQuery>(filter) || FAILED(filter->getConditionCount(&count))) {
    return false;
  }
  for (int32_t index = 0; index < count; ++index) {
    ConditionKind kind{};
    FieldCondition condition;
    if (FAILED(filter->getConditionKind(index, &kind)) || kind != ConditionKind::kField ||
        FAILED(filter->getFieldCondition(index, &condition)) ||
        !record_values::haveSameValue(before, after, condition.fieldID)) {
      return false;
    }
  }
  return true;
}

}  // namespace

query::IDSet CQorCollection::admissible(std::span<const int32_t> ids) const {
  const auto stored = table_.as<IIDListPrivate>();
  IDSet existing = query::toSet({ids.begin(), ids.end()});
  std::erase_if(existing, [&](int32_t id) {
    bool found = false;
    check(stored->findIDUnlocked(id, &found, nullptr));
    return !found;
  });
  return withinLiveFilter(std::move(existing));
}

void CQorCollection::addAndAnnounce(int32_t id) {
  const int32_t position = found_->add(id);
  if (isCategoryCollection_) return announceCategoryAdded(id);
  if (found_->takeReordered()) return announceChanged();
  announce(&INotifyCollectionRecords::recordAdded, id, position);
}

void CQorCollection::takeIn(std::span<const int32_t> ids) {
  const IDSet allowed = admissible(ids);
  for (const int32_t id : ids) {
    if (std::ranges::binary_search(allowed, id) && !holds(id)) addAndAnnounce(id);
  }
  if (!holdsAllRecords()) recount();
}

HRESULT CQorCollection::addRecord(int32_t recordID, int32_t* position, bool* added) {
  return access([&] {
    ++revision_;
    takeIn({&recordID, 1});
    if (position) *position = found_->positionOf(recordID);
    setOptional(added, holds(recordID));
  });
}

void CQorCollection::addInSteps(std::span<const int32_t> ids, IProgress* progress, int32_t& added) {
  if (ids.size() < kRecordsPerProgressStep) progress = nullptr;
  if (progress) {
    const CXString text =
        moduleString(isCategoryCollection_ ? CollectionText::kAddingCategories : CollectionText::kAddingRecords);
    check(progress->init(&text, true, true));
    check(progress->setMaximum(static_cast<int32_t>(ids.size() / kRecordsPerProgressStep + 1)));
  }
  const IDSet allowed = admissible(ids);
  for (size_t done = 0; const int32_t id : ids) {
    if (std::ranges::binary_search(allowed, id)) {
      if (!holds(id)) found_->add(id);
      ++added;
    }
    if (progress && ++done % kRecordsPerProgressStep == 0) advanceProgress(progress);
  }
}

HRESULT CQorCollection::addRecordsBulk(const int32_t* ids, int32_t count, int32_t* addedCount, IProgress* progress,
                                       bool notify) {
  return access([&] {
    const std::span<const int32_t> given = givenIDs(ids, count);
    ++revision_;
    if (given.size() == 1 && notify) {
      takeIn(given);
      return setOptional(addedCount, holds(given.front()));
    }
    // What was added before a cancel stays, and the listeners must hear of it.
    int32_t added = 0;
    const HRESULT result = storage::guarded([&] { addInSteps(given, progress, added); });
    setOptional(addedCount, added);
    if (notify) rootCategory_ = kNoRootCategory;
    if (notify && added > 0) announceChanged();
    recount();
    check(result);
  });
}

void CQorCollection::removeAndAnnounce(int32_t id, IRecord* record) {
  int32_t position = kNoPosition;
  if (holds(id)) {
    position = found_->remove(id, record);
    cursor_ = std::min(cursor_, found_->count() - 1);
  } else if (!liveFilter_) {
    return;
  }
  if (isCategoryCollection_) return announce(&INotifyDBCategories::categoryDeleted, id);
  if (found_->takeReordered()) return announceChanged();
  announce(&INotifyCollectionRecords::recordDeleted, id, position);
}

bool CQorCollection::leaveOut(int32_t id) {
  const bool held = holds(id);
  CInterfacePtr<IRecord> record;
  if (held) {
    found_->setHoldsAllRecords(false);
    isIncomplete_ = true;
    const ErrorSilencer unreadableRecordsLeaveToo;
    if (found_->sorting().keepsAnyOrder()) storedTable_->getRecordUnlocked(id, nullptr, record.out());
  }
  removeAndAnnounce(id, record);
  return held;
}

HRESULT CQorCollection::removeRecords(const int32_t* ids, int32_t count, int32_t* removedCount) {
  int32_t removed = 0;
  HRESULT result = access([&] { givenIDs(ids, count); });
  // One access each, so that a listener finds the collection just as the event left it.
  for (int32_t i = 0; i < count && SUCCEEDED(result); ++i)
    result = access([&] {
      ++revision_;
      removed += leaveOut(ids[i]);
    });
  setOptional(removedCount, removed);
  return result;
}

HRESULT CQorCollection::removeRecordsAt(int32_t start, int32_t count, int32_t* removedCount) {
  std::vector<int32_t> ids;
  setOptional(removedCount, 0);
  if (FAILED(access([&] { ids = found_->readIDsAt(start, count); }))) return E_FAIL;
  std::ranges::reverse(ids);
  return removeRecords(ids.data(), static_cast<int32_t>(ids.size()), removedCount);
}

void CQorCollection::moveAndAnnounce(int32_t from, int32_t to) {
  found_->moveInFreeOrder(from, to);
  announce(&INotifyCollectionRecords::recordUpdated, INotifyCollectionRecords::kNoRecord, from, to, true);
}

HRESULT CQorCollection::moveRecord(int32_t fromPosition, int32_t toPosition) {
  return access([&] { moveAndAnnounce(fromPosition, toPosition); });
}

HRESULT CQorCollection::moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) {
  setOptional(fromPosition, kNoPosition);
  return access([&] {
    require(found_->mode() == SortMode::kFrozen, CollectionError::kBadArgument);
    const int32_t from = found_->positionOf(recordID);
    require(from != kNoPosition, CollectionError::kNoSuchRecord);
    moveAndAnnounce(from, toPosition);
    setOptional(fromPosition, from);
  });
}

HRESULT CQorCollection::recordAdded(int32_t id, IRecord* /*record*/, IPack* /*changes*/) {
  return react([&] {
    if (!holdsAllRecords() || holds(id)) return;
    // A category is taken in, or not, when the catalog has put it into the tree.
    if (liveFilter_) return found_->setHoldsAllRecords(false);
    if (!isCategoryCollection_) takeIn({&id, 1});
  });
}

void CQorCollection::leaveOutHidden(int32_t category) {
  std::vector<int32_t> parentsFirst = catalog().categories().tree().getThisAndAllKids(category);
  std::erase_if(parentsFirst, [this](int32_t id) { return !holds(id); });
  const size_t held = parentsFirst.size();
  const IDSet visible = withinLiveFilter(query::toSet(parentsFirst));
  if (visible.size() == held) return;
  std::erase_if(parentsFirst, [&](int32_t id) { return std::ranges::binary_search(visible, id); });
  leaveOutAll(parentsFirst);
  // A listener may have taken these away with those above them.
  if (!visible.empty()) announceChanged();
}

HRESULT CQorCollection::recordUpdated(int32_t id, IRecord* before, IRecord* after, IPack* /*changes*/) {
  return react([&] {
    if (leisurelyFinds_ > 0) changedMeanwhile_.push_back(id);
    // What the change has hidden must not go on being shown.
    const bool mayBeHidden = liveFilter_ && !asksForOtherValues(liveFilter_, before, after);
    if (mayBeHidden && isCategoryCollection_) leaveOutHidden(id);
    if (!holds(id)) return;
    if (mayBeHidden && !isCategoryCollection_ && withinLiveFilter({id}).empty()) {
      found_->setHoldsAllRecords(false);
      return removeAndAnnounce(id, before);
    }
    const collection::Move move = found_->update(id, before);
    if (found_->takeReordered()) return announceChanged();
    if (!isCategoryCollection_) announce(&INotifyCollectionRecords::recordUpdated, id, move.from, move.to, false);
  });
}

HRESULT CQorCollection::recordDeleted(int32_t id, IRecord* record, IPack* /*changes*/) {
  return react([&] { removeAndAnnounce(id, record); });
}

HRESULT CQorCollection::fieldUpdated(int32_t field) {
  return react([&] { found_->fieldChanged(field); });
}

void CQorCollection::catchUp() {
  const IDSet shown = found_->ids();
  const IDSet present = allRecords();
  const bool takesAll = holdsAllRecords() && !liveFilter_;
  IDSet wanted = takesAll ? present : query::intersectionOf(shown, present);
  wanted = withinLiveFilter(std::move(wanted));
  if (wanted != present) found_->setHoldsAllRecords(false);
  found_->catchUp(query::differenceOf(shown, wanted), query::differenceOf(wanted, shown));
  cursor_ = std::min(cursor_, found_->count() - 1);
}
