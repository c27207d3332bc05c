#include "engine/collection/collection_sorting.h"

#include "base/language/language.h"
#include "base/settings/prefs.h"
#include "engine/collection/collection_error.h"
#include "engine/storage/index/id_lists.h"

namespace collection {
namespace {

constexpr double kIdleSliceSeconds = 0.05;

/// The most records for which several fields are sorted in the background.
int64_t backgroundSortingRecords() { return CPrefs().getPrefInteger("{66EFD21F-4FD1-4f7e-A791-81F5209837BE}", 0); }

}  // namespace

CCollectionSorting::CCollectionSorting(const SortSource& source, Observer observer)
    : source_(source), observer_(std::move(observer)), language_(oiuGetModuleDefaultLanguage()) {}

std::vector<CCollectionSorting::Entry>::iterator CCollectionSorting::find(int32_t field) {
  return std::ranges::find(fields_, field, [](const Entry& entry) { return entry.sorting->field(); });
}

void CCollectionSorting::checkLanguage() {
  const uint8_t language = oiuGetModuleDefaultLanguage();
  if (std::exchange(language_, language) != language) {
    std::erase_if(fields_, [](const Entry& entry) { return entry.sorting->isText(); });
  }
}

void CCollectionSorting::announceChanges() {
  for (Entry& entry : fields_) {
    const bool sorted = entry.sorting->isSorted();
    if (std::exchange(entry.announced, sorted) != sorted) observer_(entry.sorting->field(), sorted);
  }
}

void CCollectionSorting::enableSortFields(std::span<const int32_t> fields, bool exclusive) {
  checkLanguage();
  for (const int32_t field : fields) {
    if (const auto known = find(field); known != fields_.end()) {
      std::rotate(known, known + 1, fields_.end());
    } else {
      fields_.push_back({std::make_shared<CFieldSorting>(source_, field)});
      announceChanges();
    }
  }
  if (!exclusive) return;
  std::erase_if(fields_, [&](const Entry& entry) { return std::ranges::count(fields, entry.sorting->field()) == 0; });
}

void CCollectionSorting::removeSortField(int32_t field) {
  if (const auto entry = find(field); entry != fields_.end()) fields_.erase(entry);
}

std::vector<int32_t> CCollectionSorting::getSortFields() {
  checkLanguage();
  std::vector<int32_t> fields;
  for (const Entry& entry : fields_) fields.push_back(entry.sorting->field());
  return fields;
}

// Without background sorting nobody should wait for a field, so all count as ready.
std::vector<int32_t> CCollectionSorting::getSortedFields() {
  std::vector<int32_t> fields = getSortFields();
  if (backgroundSortingRecords() > 0)
    std::erase_if(fields, [&](int32_t field) { return !find(field)->sorting->isSorted(); });
  return fields;
}

void CCollectionSorting::sortBy(int32_t field) {
  checkLanguage();
  if (find(field) == fields_.end()) enableSortFields({&field, 1}, false);
  const auto sorting = find(field)->sorting;
  sorting->build(CFieldSorting::kNoTimeLimit);
  if (!sorting->isInStep()) sorting->rebuildPrivately();
  current_ = sorting;
  announceChanges();
}

void CCollectionSorting::rebuildCurrent() { current_->rebuildPrivately(); }

void CCollectionSorting::refreshAfterFind() {
  current_.reset();
  for (const Entry& entry : fields_) entry.sorting->restart();
  announceChanges();
}

void CCollectionSorting::leaveTableIndexes() {
  if (current_ && current_->usesTableIndex()) rebuildCurrent();
  for (const Entry& entry : fields_) {
    if (entry.sorting->usesTableIndex()) entry.sorting->restart();
  }
  announceChanges();
}

std::optional<Move> CCollectionSorting::follow(CFieldSorting::Change change, int32_t id, IRecord* before) {
  for (const Entry& entry : fields_) {
    if (entry.sorting != current_) entry.sorting->defer(change, id, before);
  }
  const std::optional<Move> move = current_ ? current_->follow(change, id, before) : std::nullopt;
  if (current_ && !move) rebuildCurrent();
  announceChanges();
  return move;
}

bool CCollectionSorting::checkFieldSortable(int32_t field) {
  CInterfacePtr<ISortedIndex> index;
  {
    const ErrorSilencer fieldMayBeGone;
    source_.table->getFieldIndexUnlocked(field, index.out());
  }
  if (const auto entry = find(field); entry != fields_.end() && !entry->sorting->stemsFrom(index)) fields_.erase(entry);
  if (!current_ || current_->field() != field || current_->stemsFrom(index)) return false;
  current_.reset();
  if (index) sortBy(field);
  return true;
}

bool CCollectionSorting::hasUnsortedFields() const {
  return std::ranges::any_of(fields_, [](const Entry& entry) { return !entry.sorting->isSorted(); });
}

bool CCollectionSorting::onIdle() {
  if (fields_.size() > 1 && backgroundSortingRecords() < storage::countOf(source_.records.get())) return false;
  const auto unsorted = std::ranges::find_if(fields_, [](const Entry& entry) { return !entry.sorting->isSorted(); });
  if (unsorted == fields_.end()) return false;
  unsorted->sorting->build(kIdleSliceSeconds);
  announceChanges();
  return true;
}

}  // namespace collection
