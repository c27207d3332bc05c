/*
 * Stores each pair twice, as an entry from left to right in one index and from right to left in
 * the other, so that a lookup from either end reads a single index. Changes go through both
 * indexes under write access, while lookups open only the side whose keys they are given. A
 * missing index file counts as an empty table when reading and is created when pairs are added.
 * The check first compares the two indexes and then removes pairs whose records are gone.
 */
#include "engine/tables/qor_id_pair_table.h"

#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "engine/storage/progress_meter.h"
#include "engine/tables/table_progress.h"
#include "interfaces/database/table_browsing.h"

CQorIDPairTable::CQorIDPairTable(const TableContext& context)
    : ComDerived(context, {INotifyClosing::kIID}), files_(context.container, context.masterTable, context.name) {}

bool CQorIDPairTable::openSide(Side side, IfMissing ifMissing, Index* index) {
  if (!checkOpen()) return false;
  bool exists = false;
  // A null pointer asks for the file to be created. Otherwise a missing file still gives true but
  // leaves `index` null, so callers must test both.
  bool* const onlyIfExisting = ifMissing == IfMissing::kCreate ? nullptr : &exists;
  return side == Side::kLeft ? files_.getLeftFile(index->out(), onlyIfExisting)
                             : files_.getRightFile(index->out(), onlyIfExisting);
}

template <typename Change>
HRESULT CQorIDPairTable::changeSides(Side side, Change change) {
  return writing([&] {
    Index near;
    Index far;
    return openSide(side, IfMissing::kCreate, &near) && openSide(opposite(side), IfMissing::kCreate, &far) &&
           change(*near, *far);
  });
}

HRESULT CQorIDPairTable::getPairCount(int32_t* count) {
  *count = 0;
  // With access, since a writer between the two sides would look like damage.
  return reading([&] {
    Index left;
    Index right;
    if (!openSide(Side::kLeft, IfMissing::kLeaveNull, &left) ||
        !openSide(Side::kRight, IfMissing::kLeaveNull, &right)) {
      return false;
    }
    // With either file missing the table counts as empty.
    if (!left || !right) return true;
    int32_t mirrored = 0;
    // Each pair has one entry on each side, so 5 on the left and 4 on the right mean damage. The
    // catalog is then marked, and the count stays that of the left side.
    return SUCCEEDED(left->count(count)) && SUCCEEDED(right->count(&mirrored)) &&
           (*count == mirrored || context().catalog.markCatalogDamaged());
  });
}

HRESULT CQorIDPairTable::addPair(int32_t left, int32_t right) {
  // The pair (5, 3) becomes 5 → 3 in the left index and 3 → 5 in the right one.
  return changeSides(Side::kLeft, [&](IIntegerIndex& near, IIntegerIndex& far) {
    return SUCCEEDED(near.addValue(left, right)) && SUCCEEDED(far.addValue(right, left));
  });
}

HRESULT CQorIDPairTable::removePair(int32_t left, int32_t right) {
  return changeSides(Side::kLeft, [&](IIntegerIndex& near, IIntegerIndex& far) {
    return SUCCEEDED(near.removeValue(left, right)) && SUCCEEDED(far.removeValue(right, left));
  });
}

HRESULT CQorIDPairTable::removeKey(Side side, int32_t key) {
  return writing([&] {
    Index near;
    Index far;
    if (!openSide(side, IfMissing::kLeaveNull, &near) || !openSide(opposite(side), IfMissing::kLeaveNull, &far)) {
      return false;
    }
    if (!near) return true;
    // The near index tells which partners it removed, and these are the keys to look up on the far
    // side. Removing left 5 with partners 3 and 7 takes 3 → 5 and 7 → 5 out of the right index.
    const auto partners = newIDList();
    if (!partners || FAILED(near->removeKey(key, partners))) return false;
    const auto ids = id_lists::read(partners);
    return ids && (!far || std::ranges::all_of(*ids, [&](int32_t id) { return SUCCEEDED(far->removeValue(id, key)); }));
  });
}

HRESULT CQorIDPairTable::addPartners(Side side, int32_t key, IIDList* partners) {
  const auto ids = id_lists::read(partners);
  if (!ids) return E_FAIL;
  // Key 5 with partners 3 and 7 gives (5, 3), (5, 7) forward and (3, 5), (7, 5) backward, so that
  // each index is changed in one batch.
  std::vector<IIntegerIndex::Entry> forward;
  std::vector<IIntegerIndex::Entry> backward;
  for (const int32_t id : *ids) {
    forward.push_back({key, id});
    backward.push_back({id, key});
  }
  return changeSides(side, [&](IIntegerIndex& near, IIntegerIndex& far) {
    return SUCCEEDED(near.addEntries(forward)) && SUCCEEDED(far.addEntries(backward));
  });
}

CInterfacePtr<IIDList> CQorIDPairTable::valuesOfKeys(Side side, std::span<const int32_t> keys) {
  Index index;
  if (!openSide(side, IfMissing::kLeaveNull, &index)) return nullptr;
  // An empty list, since null would tell the callers that reading failed.
  if (!index) return newIDList();
  std::vector<int32_t> values;
  for (const int32_t key : keys) {
    int32_t first = 0;
    int32_t last = 0;
    if (FAILED(index->findFirst(key, &first)) || FAILED(index->findLast(key, &last))) return nullptr;
    // Both positions are inclusive: first 4 and last 6 make 3 entries. A range without entries is
    // skipped.
    int32_t count = last + 1 - first;
    if (count <= 0) continue;
    const size_t known = values.size();
    values.resize(known + count);
    if (FAILED(index->readRecordIds(first, &count, &values[known]))) return nullptr;
    // The call may have lowered `count`, and the unused places must not pass for IDs.
    values.resize(known + count);
  }
  return newIDList(values);
}

CInterfacePtr<IIDList> CQorIDPairTable::distinctKeys(Side side) {
  Index index;
  int32_t count = 0;
  if (!openSide(side, IfMissing::kLeaveNull, &index) || (index && FAILED(index->count(&count)))) return nullptr;
  // There cannot be more distinct keys than entries, so this is large enough, and it is cut to the
  // number read afterwards.
  std::vector<int32_t> keys(count);
  if (count > 0 && FAILED(index->readKeys(0, &count, keys.data()))) return nullptr;
  keys.resize(count);
  return newIDList(keys);
}

HRESULT CQorIDPairTable::getPartners(Side side, int32_t key, IIDList** partners) {
  *partners = nullptr;
  return reading([&] { return valuesOfKeys(side, {&key, 1}).handOut(partners); });
}

HRESULT CQorIDPairTable::addAllLefts(IIDList* list) {
  const auto lefts = distinctKeys(Side::kLeft);
  return lefts ? list->unite(lefts) : E_FAIL;
}

HRESULT CQorIDPairTable::subtractAllLefts(IIDList* list) {
  const auto lefts = distinctKeys(Side::kLeft);
  return lefts ? list->subtract(lefts) : E_FAIL;
}

HRESULT CQorIDPairTable::addRightsOf(std::span<const int32_t> lefts, IIDList* list) {
  const auto rights = valuesOfKeys(Side::kLeft, lefts);
  return rights ? list->unite(rights) : E_FAIL;
}

HRESULT CQorIDPairTable::addLeftsOf(std::span<const int32_t> rights, IIDList* list) {
  const auto lefts = valuesOfKeys(Side::kRight, rights);
  return lefts ? list->unite(lefts) : E_FAIL;
}

HRESULT CQorIDPairTable::getPairAt(int32_t position, int32_t* left, int32_t* right) {
  Index index;
  IIntegerIndex::Entry pair{};
  int32_t count = 1;
  if (!openSide(Side::kLeft, IfMissing::kLeaveNull, &index)) return E_FAIL;
  if (index && FAILED(index->readEntries(position, &count, &pair))) return E_FAIL;
  // A position behind the last pair reads no entry and is refused like any position in a missing
  // table.
  if (!index || count != 1) return fail(TableError::kBadArgument);
  *left = pair.key;
  *right = pair.recordID;
  return S_OK;
}

HRESULT CQorIDPairTable::copyRecordsFrom(IUnknown* source, IProgress* progress, bool* cancelled) {
  const auto table = queryInterface<IIDPairTable>(source);
  const auto pairs = queryInterface<IIDPairTableExtension>(source);
  if (!table || !pairs) return fail(TableError::kMissingInterface);
  int32_t count = 0;
  if (FAILED(table->getPairCount(&count))) return E_FAIL;
  for (int32_t position = 0; position < count; ++position) {
    int32_t left = 0;
    int32_t right = 0;
    // Each pair is added under write access of its own, so those copied before a failure or a
    // cancellation are not taken back here.
    if (FAILED(pairs->getPairAt(position, &left, &right)) || FAILED(addPair(left, right))) return E_FAIL;
    if (!table_progress::advance(progress, 1, cancelled)) break;
  }
  return S_OK;
}

HRESULT CQorIDPairTable::checkRecordFile(IProgress* progress, bool* cancelled) {
  // The work needs a flag to test, while the caller may pass null.
  bool stopped = false;
  const HRESULT result = writing([&] { return checkPairFiles(progress, &stopped); });
  if (cancelled) *cancelled = stopped;
  return result;
}

bool CQorIDPairTable::checkPairFiles(IProgress* progress, bool* stopped) {
  int32_t count = 0;
  {
    // The count serves only to divide the progress, so a failure to get it does not stop the
    // check.
    const ErrorSilencer unreadableSideIsAboutToBeMended;
    getPairCount(&count);
  }
  // One half is for comparing the sides, the other for the two purges: 100 pairs give 50, 25 and
  // 25.
  const int32_t half = count / 2;
  if (!files_.checkMirrors(progress, half, stopped)) return false;
  if (*stopped) return true;
  for (const auto& [relation, left, right] : masterTable().relations()) {
    // The first relation with this table's name settles which record tables the left and right IDs
    // belong to.
    if (!relation.equals(name(), kCompareIgnoreCase)) continue;
    return purgeOrphanPairs(Side::kLeft, left, progress, half / 2.0) &&
           purgeOrphanPairs(Side::kRight, right, progress, half / 2.0);
  }
  // Without a relation there is nothing to compare the IDs with, so the second half of the
  // progress is passed at once.
  table_progress::advance(progress, half);
  return true;
}

bool CQorIDPairTable::purgeOrphanPairs(Side side, const CXString& table, IProgress* progress, double progressShare) {
  const auto interrupt = context().container.as<IInterrupt>();
  if (!interrupt) return fail(TableError::kMissingInterface);
  const auto records = context().tables.tableAs<ITableBrowsingPrivate>(table);
  const auto existing = newIDList();
  // The keys are copied before anything is removed, so the removals below do not disturb the loop.
  const auto keyList = distinctKeys(side);
  if (!records || !existing || !keyList || FAILED(records->copyAllRecordIDsUnlocked(existing))) return false;
  const auto keys = id_lists::read(keyList);
  if (!keys) return false;

  // A share of 25 over 50 keys is 0.5 for each. The lower bound of 1 avoids a division by zero in
  // an empty table.
  storage::ProgressMeter meter(progress, progressShare / std::max<size_t>(keys->size(), 1));
  return std::ranges::all_of(*keys, [&](int32_t key) {
    meter.advance();
    // An interrupt ends the loop and makes the check fail. removeKey clears the orphan from both
    // indexes and asks for write access again, inside that of checkRecordFile.
    return SUCCEEDED(interrupt->checkInterrupt()) &&
           (id_lists::contains(existing, key) || SUCCEEDED(removeKey(side, key)));
  });
}
