// Following the members' changes, and passing them on.
#include "access/collections/super_collection_local.h"
#include "base/error/error.h"

namespace {

/// A new field is complete once it has been given its UID and its description, each of which is told as an update.
constexpr int32_t kUpdatesOfANewField = 2;
constexpr size_t kGapsPerChange = 64;

}  // namespace

// ---- Items. What fails here is no failure of the change that is being told, so it reports nothing.

bool CSuperCollectionLocal::isHeld(const tRecordRec& item) const {
  const auto member = findMember(item.catalogID);
  bool held = joining_ > 0;
  return member ? SUCCEEDED(member->collection->containsRecordByID(item.recordID, &held)) && held : held;
}

ItemList::Move CSuperCollectionLocal::admit(const tRecordRec& item) {
  const ErrorSilencer silence;
  const ItemList::Move move = place(item, true);
  if (isHeld(item)) return move;
  ItemList::Meeting meeting;
  items_.remove(item, &meeting);
  reunite({meeting});
  return {};
}

HRESULT CSuperCollectionLocal::recordAdded(int32_t catalogID, int32_t recordID, int32_t) {
  const tRecordRec item{catalogID, recordID};
  ItemList::Move move{.to = items_.find(item)};
  // An item that somebody else has loaded meanwhile is told with the rest of that.
  if (move.to != ItemList::kNotFound && inBulkChange_ != this) return S_OK;
  if (move.to == ItemList::kNotFound) move = admit(item);
  if (move.to == ItemList::kNotFound) return S_OK;
  recordListeners_.notify(&INotifySuperCollectionRecords::recordAdded, catalogID, recordID, move.to);
  reunite(move.meetings);
  return S_OK;
}

HRESULT CSuperCollectionLocal::recordUpdated(int32_t catalogID, int32_t recordID, int32_t, int32_t, bool moved) {
  const tRecordRec item{catalogID, recordID};
  const int32_t index = items_.find(item);
  if (index == ItemList::kNotFound) return S_OK;

  ItemList::Move move{.from = index, .to = index};
  {
    const ErrorSilencer silence;
    const auto sorting = currentSorting();
    if (!sorting) return S_OK;
    if (sorting->mode == SortMode::kByField) move = place(item, false);
  }
  if (move.to == ItemList::kNotFound) return S_OK;
  recordListeners_.notify(&INotifySuperCollectionRecords::recordUpdated, catalogID, recordID, move.from, move.to,
                          moved);
  reunite(move.meetings);
  return S_OK;
}

HRESULT CSuperCollectionLocal::recordDeleted(int32_t catalogID, int32_t recordID, int32_t) {
  if (inBulkChange_ == this) return S_OK;
  const tRecordRec item{catalogID, recordID};
  ItemList::Meeting meeting;
  const int32_t index = items_.remove(item, &meeting);
  if (index == ItemList::kNotFound) return S_OK;
  // A deletion is told while the catalog is locked for writing, so no other catalog may be read here. A change that
  // hides the record is not.
  const bool isOnlyHidden = toldByTable_.item == item && !toldByTable_.isDeletion;
  {
    const std::scoped_lock guard(deletionLock_);
    gaps_.erase(item);
    if (meeting && !isOnlyHidden) gaps_.insert_or_assign(meeting->first, meeting->second);
  }
  recordListeners_.notify(&INotifySuperCollectionRecords::recordDeleted, catalogID, recordID, index);
  if (isOnlyHidden) reunite({meeting});
  return S_OK;
}

/// A change may be told only after its record has been deleted. What was placed beside the record in between went by
/// the new value, and may not suit those who are its neighbours now. So a change of a record that is not here is a
/// reason to look at every gap. Any other looks at a few, so that it never waits for the many that a large deletion
/// leaves.
CSuperCollectionLocal::Meetings CSuperCollectionLocal::takeGaps(const tRecordRec& changed) {
  const std::scoped_lock guard(deletionLock_);
  const bool all = gaps_.size() <= kGapsPerChange || items_.find(changed) == ItemList::kNotFound;
  const auto end = all ? gaps_.end() : std::next(gaps_.begin(), kGapsPerChange);
  Meetings taken(gaps_.begin(), end);
  gaps_.erase(gaps_.begin(), end);
  return taken;
}

HRESULT CSuperCollectionLocal::recordUpdated(int32_t catalogID, int32_t recordID) {
  toldByTable_ = {{catalogID, recordID}, false};
  SuperCollectionRelay::recordUpdated(catalogID, recordID);
  const Meetings left = takeGaps({catalogID, recordID});
  if (!left.empty()) reuniteAfterDeletions(left);
  return S_OK;
}

HRESULT CSuperCollectionLocal::recordDeleted(int32_t catalogID, int32_t recordID) {
  toldByTable_ = {{catalogID, recordID}, true};
  return SuperCollectionRelay::recordDeleted(catalogID, recordID);
}

HRESULT CSuperCollectionLocal::collectionChanged(int32_t catalogID, int32_t) {
  if (inBulkChange_ == this || followSingleChange(catalogID)) return S_OK;
  loadCatalogRecords(catalogID, true);
  announceAllChanged();
  return S_OK;
}

void CSuperCollectionLocal::announceAllChanged() {
  recordListeners_.notify(&INotifySuperCollectionRecords::collectionChanged, kAllCatalogs, items_.count());
}

// ---- Fields

HRESULT CSuperCollectionLocal::fieldAdded(int32_t catalogID, int32_t field) {
  {
    const std::scoped_lock guard(pendingLock_);
    pendingFieldUpdates_[{catalogID, field}] = kUpdatesOfANewField;
  }
  return toResult(layout_.addField(catalogID, field, layoutOf(catalogID)));
}

int32_t CSuperCollectionLocal::takePendingUpdate(int32_t catalogID, int32_t field) {
  const std::scoped_lock guard(pendingLock_);
  const auto entry = pendingFieldUpdates_.find({catalogID, field});
  if (entry == pendingFieldUpdates_.end()) return 0;
  const int32_t expected = entry->second--;
  if (entry->second == 0) pendingFieldUpdates_.erase(entry);
  return expected;
}

HRESULT CSuperCollectionLocal::fieldUpdated(int32_t catalogID, int32_t field) {
  const int32_t expected = takePendingUpdate(catalogID, field);
  if (expected > 1) return S_OK;
  layout_.tryToUpdateInvalidMasterEntries(catalogID, field);
  const bool updated = layout_.updateField(catalogID, field, fieldRefresher());
  const auto event = expected == 1 ? &INotifyTableLayoutSC::fieldAdded : &INotifyTableLayoutSC::fieldUpdated;
  layoutListeners_.notify(event, catalogID, field);
  return toResult(updated);
}

HRESULT CSuperCollectionLocal::fieldDeleted(int32_t catalogID, int32_t field) {
  {
    const std::scoped_lock guard(pendingLock_);
    pendingFieldUpdates_.erase({catalogID, field});
  }
  const bool removed = layout_.removeField(catalogID, field, fieldRefresher());
  layoutListeners_.notify(&INotifyTableLayoutSC::fieldDeleted, catalogID, field);
  return toResult(removed);
}
