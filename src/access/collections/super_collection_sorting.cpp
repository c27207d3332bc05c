// Sorting the members and merging their orders.
#include "access/access_error.h"
#include "access/collections/merge_driver.h"
#include "access/collections/super_collection_local.h"
#include "interfaces/values/progress.h"

namespace {

// Each member sorts its own collection, and the item list is then rebuilt by merging the members'
// orders. Sorting by a field changes the members alone; the items follow once a merge is applied,
// either in steps from beginMerge over mergeStepCancellable to endMerge, or at one go in
// mergeAnew. The stepped merge is shared between calls under mergeLock_, while sortLock_ lets one
// cancellable sort run at a time.
constexpr int32_t kItemsPerStep = 500;

/// False only when the field has an index whose order the member has not made ready. Nothing on failure.
std::optional<bool> isOrderReady(const tCollectionRec& member, const GUID& field) {
  const auto layout = member.checkAccessible() ? member.layout() : nullptr;
  bool exists = false;
  int32_t indexKind = 0;
  if (!layout || FAILED(layout->hasField(field, &exists))) return std::nullopt;
  if (exists && FAILED(layout->getIndexKind(field, &indexKind))) return std::nullopt;
  // A member without the field still has indexKind 0 here and counts as ready, so it does not keep
  // the others from being sorted.
  if (!(indexKind & index_bits::kWholeValue)) return true;

  int32_t fieldID = 0;
  int32_t count = 0;
  if (FAILED(layout->getFieldID(field, &fieldID))) return std::nullopt;
  // The first call asks for the count alone, and the second fills an array of that size.
  if (FAILED(member.collection->getSortings(nullptr, &count, nullptr, nullptr))) return std::nullopt;
  std::vector<int32_t> enabled(count);
  if (count > 0 && FAILED(member.collection->getSortings(enabled.data(), &count, nullptr, nullptr)))
    return std::nullopt;
  return std::ranges::find(enabled, fieldID) != enabled.end();
}

// Tries the common field ID first, then the ID that this catalog has for the same master field. If
// neither works the order is cleared, so that the member does not keep its former sorting beside
// the newly sorted ones.
bool sortMember(const tCollectionRec& member, const GUID& field, const CSuperLayout& layout) {
  // A catalog may lack the field, which is no failure of the sort.
  const ErrorSilencer silence;
  if (SUCCEEDED(member.collection->setSorting(field))) return true;
  const auto own = layout.getFidByCatalogID(field, member.catalogID);
  if (own && *own != field && SUCCEEDED(member.collection->setSorting(*own))) return true;
  member.collection->clearOrder();
  return false;
}

}  // namespace

// ---- The members' order

std::optional<CSuperCollectionLocal::Sorting> CSuperCollectionLocal::currentSorting() {
  // The first member sorted by a field decides. Without one the last member does, and if that one
  // cannot be read there is no answer: frozen, by field, unsorted gives the second, but frozen,
  // unsorted gives unsorted.
  std::optional<Sorting> sorting;
  for (const tCollectionRec& member : members()) {
    Sorting own;
    const bool read = SUCCEEDED(member.collection->getSorting(&own.mode, &own.field, &own.direction));
    sorting = read ? std::optional(own) : std::nullopt;
    if (read && own.mode == SortMode::kByField) break;
  }
  return sorting;
}

HRESULT CSuperCollectionLocal::getSorting(SortMode* kind, GUID* fieldUID, SortDirection* direction) {
  const auto sorting = currentSorting();
  if (!sorting) return E_FAIL;
  if (kind) *kind = sorting->mode;
  // The caller's GUID stays as it was when the members are not sorted by a field.
  if (fieldUID && sorting->mode == SortMode::kByField) *fieldUID = sorting->field;
  if (direction) *direction = sorting->direction;
  return S_OK;
}

HRESULT CSuperCollectionLocal::setSortDirection(SortDirection direction) {
  const auto bulk = bulkChange();
  bool accepted = false;
  for (const tCollectionRec& member : members()) accepted |= SUCCEEDED(member.collection->setSortDirection(direction));
  const Members catalogs = members();
  // Another thread may have followed the only catalog's order already.
  if (accepted && catalogs.size() == 1 && isSortedByField()) {
    // Reading the member's order anew is right whether or not the items have followed it;
    // reversing items that have would turn them back.
    return loadCatalogRecords(catalogs.front().catalogID, true);
  }
  if (accepted) items_.edit([](ItemList::Items& items, uint64_t) { std::ranges::reverse(items); });
  return toResult(accepted);
}

// Cancelling takes effect between members only, and those already sorted keep the new order. It
// returns S_OK, so the caller must look at the flag. One member that could be sorted is enough for
// success.
HRESULT CSuperCollectionLocal::sortMembers(const GUID& fieldUID, bool* cancelled) {
  const auto bulk = bulkChange();
  bool sorted = false;
  for (const tCollectionRec& member : members()) {
    if (cancelled && cancelRequests_ != 0) {
      *cancelled = true;
      return S_OK;
    }
    sorted |= sortMember(member, fieldUID, layout_);
  }
  return sorted ? S_OK : fail(AccessError::kFieldNotFound);
}

HRESULT CSuperCollectionLocal::setFreesorted() {
  const auto bulk = bulkChange();
  bool frozen = true;
  // The &= does not short-circuit, so the remaining members are still asked after one has failed.
  for (const tCollectionRec& member : members()) frozen &= SUCCEEDED(member.collection->setFreeOrder());
  return toResult(frozen);
}

HRESULT CSuperCollectionLocal::canSortByField(const GUID& fieldUID, bool* possible) {
  std::optional<bool> ready = true;
  for (const tCollectionRec& member : members()) {
    ready = isOrderReady(member, fieldUID);
    if (ready != true) break;
  }
  // The answer is written only when it is known; a member that cannot be read makes the call fail
  // instead.
  if (ready && possible) *possible = *ready;
  return toResult(ready.has_value());
}

// ---- Merging

bool CSuperCollectionLocal::addSortedSources(const Members& sources, ItemMerge& merge) const {
  std::optional<std::pair<SortDirection, BaseType>> common;
  for (const tCollectionRec& member : sources) {
    Sorting sorting;
    auto ids = member.recordIDs();
    if (!ids || FAILED(member.collection->getSorting(&sorting.mode, &sorting.field, &sorting.direction))) return false;

    SortKeyReader keys;
    // A single source needs no comparing, so its keys stay empty and its field type is not
    // checked.
    if (sorting.mode == SortMode::kByField && sources.size() > 1) {
      const auto layout = member.layout();
      tTypedString type;
      int32_t fieldID = 0;
      if (!layout || FAILED(layout->getFieldType(sorting.field, &type))) return false;
      if (FAILED(layout->getFieldID(sorting.field, &fieldID))) return false;

      const std::pair own{sorting.direction, type.type};
      // The first sorted member is compared with itself and sets the standard. A later one with
      // another direction or value type cannot be merged with it.
      if (own != common.value_or(own) || !isComparable(type.type)) return fail(AccessError::kBadArgument);
      common = own;
      merge.setDirection(sorting.direction);
      keys = SortKeyReader(member.collection, fieldID, type.type);
    }
    merge.addSource(member.catalogID, std::move(*ids), std::move(keys));
  }
  return true;
}

std::optional<ItemMerge> CSuperCollectionLocal::newMerge() {
  ItemMerge merge(items_.version());

  // Members that have no items take no part when only one has any, however they are sorted.
  Members sources = members();
  if (sources.size() > 1) {
    const ItemList::Items items = items_.all();
    const auto differ = [](const tRecordRec& a, const tRecordRec& b) { return a.catalogID != b.catalogID; };
    // No neighbours from different catalogs means that the items come from one catalog at most.
    // Items (1,5), (1,9) leave only member 1 as a source; (1,5), (2,3) keep all members.
    if (std::ranges::adjacent_find(items, differ) == items.end()) {
      std::erase_if(sources, [&](const tCollectionRec& member) {
        return items.empty() || member.catalogID != items.front().catalogID;
      });
    }
  }
  if (!addSortedSources(sources, merge)) return std::nullopt;
  while (sources.size() <= 1 && merge.hasMore()) merge.takeNext();
  return merge;
}

// Works on a merge of its own, without mergeLock_, so a stepped merge in progress is not
// disturbed. If a step fails, the items stay as they are.
bool CSuperCollectionLocal::mergeAnew() {
  auto merge = newMerge();
  while (merge && merge->hasMore()) {
    if (!merge->takeNext()) return false;
  }
  if (merge) merge->applyTo(items_);
  return merge.has_value();
}

HRESULT CSuperCollectionLocal::beginMerge(int32_t* total) {
  const std::scoped_lock guard(mergeLock_);
  // Replaces a merge that was not ended. After a failure none is left, and the next step is
  // refused.
  merge_ = newMerge();
  if (!merge_) return E_FAIL;
  // What is merged already has no progress to show.
  if (total) *total = merge_->hasMore() ? merge_->total() : 0;
  return S_OK;
}

HRESULT CSuperCollectionLocal::mergeStepCancellable(int32_t* merged, bool* more, bool* cancelled) {
  const std::scoped_lock guard(mergeLock_);
  if (!merge_) return fail(AccessError::kBadArgument);
  // Without a flag to report through, as in mergeStep, requests to cancel are ignored.
  const auto isCancelled = [&] { return cancelled && cancelRequests_ != 0; };
  // The lock is held for one batch only. With 1200 items to merge, three calls take 500, 500 and
  // 200, and the third reports that no more are left.
  for (int32_t left = kItemsPerStep; left > 0 && merge_->hasMore() && !isCancelled(); --left) {
    if (!merge_->takeNext()) return E_FAIL;
  }
  if (merged) *merged = merge_->merged();
  if (more) *more = merge_->hasMore();
  if (cancelled) *cancelled = isCancelled();
  return S_OK;
}

HRESULT CSuperCollectionLocal::endMerge(bool apply) {
  const std::scoped_lock guard(mergeLock_);
  if (merge_ && apply) merge_->applyTo(items_);
  // The merge is dropped in either case, so ending without applying leaves the items untouched.
  merge_.reset();
  return S_OK;
}

HRESULT CSuperCollectionLocal::sortByFieldCancellable(const GUID& fieldUID, IProgress* progress, bool* cancelled) {
  // Raised before waiting for the lock, this stops the sort that holds it. Once the lock is ours
  // the request is withdrawn. If the count is still not 0, someone else has asked meanwhile, and
  // this sort gives way: with B and C waiting for A, B finds 1 left by C and stops at once.
  requestCancel(true);
  const std::scoped_lock guard(sortLock_);
  requestCancel(false);

  bool stopped = cancelRequests_ != 0;
  HRESULT result = stopped ? S_OK : sortMembers(fieldUID, &stopped);
  if (SUCCEEDED(result) && !stopped) result = toResult(driveSuperCollectionMerge(progress, this, &stopped));
  if (cancelled) *cancelled = stopped;
  return result;
}

HRESULT CSuperCollectionLocal::requestCancel(bool on) {
  // A counter, so that several requests can overlap. Each call with true needs one with false, or
  // every later cancellable sort would stop at once.
  cancelRequests_ += on ? 1 : -1;
  return S_OK;
}

HRESULT CSuperCollectionLocal::isCancelRequested(bool* requested) {
  if (requested) *requested = cancelRequests_ != 0;
  return S_OK;
}

HRESULT CSuperCollectionLocal::resortAssetTag(int32_t catalogID, int32_t recordID, int32_t* oldIndex,
                                              int32_t* newIndex) {
  const auto sorting = currentSorting();
  bool ready = false;
  if (!sorting || (sorting->mode == SortMode::kByField && FAILED(canSortByField(sorting->field, &ready))))
    return E_FAIL;
  // Only a sort by a field whose order is ready gets here with true. Taking the record out and
  // adding it again lets it find its new place; otherwise it stays, and both indexes are looked up
  // without a move.
  if (ready) {
    return SUCCEEDED(removeAssetTagByID(catalogID, recordID, oldIndex)) ? addAssetTagByID(catalogID, recordID, newIndex)
                                                                        : E_FAIL;
  }
  getAssetTagPosition(catalogID, recordID, oldIndex);
  return getAssetTagPosition(catalogID, recordID, newIndex);
}
