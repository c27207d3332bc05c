// Which fields of a record table are indexed, and the building of new indexes.
#include <set>

#include "base/util/scope_guard.h"
#include "engine/storage/index/word_reader.h"
#include "engine/storage/progress_meter.h"
#include "engine/tables/common_table.h"
#include "engine/tables/table_progress.h"
#include "interfaces/values/record.h"

HRESULT CCommonTable::setFieldIndexKind(int32_t field, int32_t kindBits) {
  return updateField(field, [&] { return toResult(storeFieldIndexKind(field, kindBits)); });
}

// The steps run in this order and the first failure ends them. The new kind is stored before
// dropUndefinedIndexes runs, so that the index files are compared with the new definition and not
// the old one.
bool CCommonTable::storeFieldIndexKind(int32_t field, int32_t kindBits) {
  // An index entry for a field that does not exist would keep the table from opening.
  return checkReady() && SUCCEEDED(masterTable().getFieldInfo(name(), field, nullptr, nullptr)) &&
         SUCCEEDED(masterTable().setIndexKind(name(), field, kindBits)) && indexFiles_.dropUndefinedIndexes();
}

HRESULT CCommonTable::getFieldIndexKind(int32_t field, int32_t* kindBits) {
  return reading([&] { return loadFieldIndexKind(field, kindBits); });
}

HRESULT CCommonTable::loadFieldIndexKind(int32_t field, int32_t* kindBits) {
  return checkAvailable() && checkField(field) ? masterTable().getIndexKind(name(), field, kindBits) : E_FAIL;
}

HRESULT CCommonTable::getIndexCount(int32_t* count) {
  return reading([&] { return checkAvailable() && SUCCEEDED(masterTable().getIndexCount(name(), count)); });
}

HRESULT CCommonTable::getIndexAt(int32_t position, int32_t* field, int32_t* kindBits) {
  return reading(
      [&] { return checkAvailable() && SUCCEEDED(masterTable().getIndexEntryAt(name(), position, field, kindBits)); });
}

HRESULT CCommonTable::getSortList(int32_t field, std::vector<uint8_t>* languages) {
  return reading([&] { return masterTable().getSortList(name(), field, languages); });
}

HRESULT CCommonTable::setSortList(int32_t field, std::span<const uint8_t> languages) {
  return writing([&] {
    // Filled with the old languages before the new list replaces them, then cut down to those that
    // the new list lacks. Old {1, 2, 3} and new {2, 4} leave {1, 3}. A list that only grows leaves
    // nothing, and then no index is dropped and nobody is told.
    std::vector<uint8_t> lost;
    if (FAILED(masterTable().getSortList(name(), field, &lost)) ||
        FAILED(masterTable().setSortList(name(), field, languages))) {
      return false;
    }
    std::erase_if(lost, [&](uint8_t language) { return std::ranges::find(languages, language) != languages.end(); });
    // A collection may be sorted by an index that goes.
    return lost.empty() ||
           (indexFiles_.dropUndefinedIndexes() && updateSource().broadcast(&INotifyTableLayout::fieldUpdated, field));
  });
}

HRESULT CCommonTable::buildFieldIndexNoFlag(int32_t field, IProgress* progress, bool interruptible) {
  return buildFieldIndex(field, false, progress, interruptible);
}

// Makes the indexes that the field's definition calls for and that do not exist yet. With `empty`
// they are put in place without reading a record.
HRESULT CCommonTable::buildFieldIndex(int32_t field, bool empty, IProgress* progress, bool interruptible) {
  if (!table_progress::start(progress, TableText::kIndexingTitle, TableText::kBuildingIndex, interruptible)) {
    return E_FAIL;
  }
  return writing([&]() -> bool {
    // enterRecords keeps this pointer set while it runs, and there is room for one build only, so
    // a second one that gets in meanwhile is refused.
    if (pendingIndex_) return fail(TableError::kRecordsBeingChecked, name());
    if (!checkReady() || !checkField(field) || !indexFiles_.dropUndefinedIndexes()) return false;
    const BuildResult result = buildMissingIndexes(field, empty, progress);
    if (result == BuildResult::kBuilt) return true;
    // The definition must not promise an index that is not there.
    const bool withdrawn = SUCCEEDED(masterTable().setIndexKind(name(), field, indexFiles_.builtKindBits(field))) &&
                           updateSource().broadcast(&INotifyTableLayout::fieldUpdated, field);
    // A cancelled build counts as success once the definition matches the indexes that exist. A
    // failed one stays a failure even when the definition could be put right.
    return withdrawn && result == BuildResult::kCancelled;
  });
}

CCommonTable::BuildResult CCommonTable::buildMissingIndexes(int32_t field, bool empty, IProgress* progress) {
  const std::unique_ptr<CFieldIndexSet> set = indexFiles_.newFieldSet(field);
  if (!set) return BuildResult::kFailed;
  // An empty set means that no index is missing, so there is nothing to enter or adopt.
  if (set->isEmpty()) return BuildResult::kBuilt;
  const BuildResult result = empty ? BuildResult::kBuilt : enterRecords(*set, progress);
  // The new indexes are adopted only after a complete pass. A cancelled or failed result skips
  // adoption and is returned as it is, while a failed adoption turns kBuilt into kFailed.
  return result != BuildResult::kBuilt || indexFiles_.adoptFieldSet(*set) ? result : BuildResult::kFailed;
}

CCommonTable::BuildResult CCommonTable::enterRecords(CFieldIndexSet& set, IProgress* progress) {
  const auto ids = readRecordIDs();
  if (!ids) return BuildResult::kFailed;
  if (progress) progress->setMaximum(static_cast<int32_t>(ids->size()));
  // The IDs are held in descending order, so that the next one can be taken cheaply from the back:
  // {3, 5, 9} waits as {9, 5, 3}, and 3 is entered first. updatePendingIndex relies on this order
  // for its search.
  PendingIndex pending{set, {ids->rbegin(), ids->rend()}};
  // Lets updatePendingIndex find this build. The pointer leads to a local object, so it must be
  // reset on every way out, which the scope does.
  const ScopedValue building(pendingIndex_, &pending);
  storage::ProgressMeter meter(progress);
  while (!pending.ids.empty()) {
    const CInterfacePtr<IRecord> record = readStoredRecord(pending.ids.back());
    // From here on the record counts as entered, and a later change to it goes straight into the
    // new indexes.
    pending.ids.pop_back();
    if (!record || !indexFiles_.addRecord(record, set)) return BuildResult::kFailed;
    if (!meter.advance()) return BuildResult::kCancelled;
  }
  return BuildResult::kBuilt;
}

// A failed search also gives false, just as if no index lacked them.
bool CCommonTable::lacksPartsOfLongWords() {
  CTableIndexFiles::TextIndexes indexes;
  return indexFiles_.findIndexesWithoutLongWords(&indexes) && !indexes.empty();
}

// Whatever ends this before the indexes are marked as complete, it can be done again. Changes that the volume has no
// room for could never be saved, nor could anything that people enter after them, so it is committed in portions that
// fit.
bool CCommonTable::addPartsOfLongWords(IProgress* progress) {
  // An estimate of the bytes that one cut in a word may change, used only to decide when to
  // commit.
  constexpr uint64_t kBytesPerCut = uint64_t{2} * IStringIndex::kKeyLength * storage::kBlockSize;
  constexpr uint64_t kLeastPortion = uint64_t{16} << 20, kShareOfRoom = 4;
  storage::Container& container = context().container->physicalFile().container();
  // A quarter of the free space, but at least 16 MiB: 400 MiB free give portions of 100 MiB, and
  // 40 MiB free give 16 rather than 10.
  const uint64_t portion = std::max(container.freeBytesOnVolume() / kShareOfRoom, kLeastPortion);
  uint64_t changed = 0;
  const auto commitPortion = [&] {
    changed = 0;
    return SUCCEEDED(storage::guarded([&] { container.commitPortion(std::min(portion, container.fileSize())); }));
  };

  CTableIndexFiles::TextIndexes indexes;
  // Changes made before this point are committed first, so that the first portion starts from
  // nothing.
  if (!commitPortion() || !indexFiles_.findIndexesWithoutLongWords(&indexes)) return false;
  // A set, so that a record with long words in several indexes is read once and counted once for
  // the progress.
  std::set<int32_t> affected;
  for (const auto& [field, index] : indexes) {
    std::vector<int32_t> ids;
    if (FAILED(index->findLongWords(&ids))) return false;
    affected.insert(ids.begin(), ids.end());
  }
  const auto textOf = [](IRecord* record, int32_t field) {
    const ErrorSilencer unreadableTextsHaveNoEntries;
    bool present = false;
    CXString text;
    if (record && SUCCEEDED(record->hasValue(field, &present)) && present) record->getString(field, &text);
    return text;
  };
  if (progress) progress->setMaximum(static_cast<int32_t>(affected.size()));
  storage::ProgressMeter meter(progress);
  for (const int32_t id : affected) {
    // The answer is ignored, so this work cannot be cancelled through the progress.
    meter.advance();
    const auto record = readStoredRecord(id);
    for (const auto& [field, index] : indexes) {
      const CXString text = textOf(record, field);
      const size_t cuts = countWordCuts(text);
      if (cuts == 0) continue;
      // An earlier run that was cut short may have added these entries already. Removing them
      // first lets the work be repeated without entering them twice.
      if (FAILED(index->removeWordSuffixes(text, id)) || FAILED(index->addWordSuffixes(text, id))) return false;
      changed += cuts * kBytesPerCut;
    }
    // Checked between records, so one record's changes to all its indexes fall into the same
    // portion. Nothing is committed here while a portion is at least as large as the file.
    if (changed >= portion && portion < container.fileSize() && !commitPortion()) return false;
  }
  // The marks come last, since findIndexesWithoutLongWords would pass over a marked index in the
  // next run and its remaining records would stay without entries.
  return std::ranges::all_of(indexes,
                             [](const auto& entry) { return SUCCEEDED(entry.second->setHasPartsOfLongWords()); });
}

// Keeps a running build in step with a write. A null `before` stands for an addition and null
// `values` for a deletion; without a build there is nothing to do.
bool CCommonTable::updatePendingIndex(int32_t id, IRecord* before, IRecord* values) {
  if (!pendingIndex_) return true;
  auto& [set, waiting] = *pendingIndex_;
  // Finds the first waiting ID that is not greater than `id`. With {9, 5} waiting, 5 is found and
  // will be read later with its new values. For 3 or 7 there is no match, so the record was
  // entered already or is new, and the indexes are changed at once.
  const auto place = std::ranges::lower_bound(waiting, id, std::greater());
  if (place == waiting.end() || *place != id)
    return (!before && !values) || indexFiles_.changeRecord(before, values, set);
  // A deleted record must not stay in the queue, since enterRecords fails on a record that it
  // cannot read.
  if (!values) waiting.erase(place);
  return true;
}
