// Reading, adding and removing items, and the finds.
#include <algorithm>
#include <unordered_set>

#include "access/access_error.h"
#include "access/collections/super_collection_local.h"
#include "base/resources/module_resources.h"
#include "base/values/value_objects.h"
#include "interfaces/values/progress.h"
#include "services/databases/catalog_utilities.h"

namespace {

constexpr int32_t kAddingRecordsString = 105;
/// Finding the places of more takes longer than sorting all anew.
constexpr int32_t kMostPlacedSingly = 32;

// Keeps the order of the items, and an ID that is given twice comes out twice.
std::vector<int32_t> recordIDsOf(int32_t catalogID, std::span<const tRecordRec> items) {
  std::vector<int32_t> ids;
  for (const tRecordRec& item : items) {
    if (item.catalogID == catalogID) ids.push_back(item.recordID);
  }
  return ids;
}

// A null pointer is accepted only together with a count of 0. This has to be checked before a span
// or vector is made from the pair.
bool isArray(const tRecordRec* pairs, int32_t count) {
  return (count == 0 || (count > 0 && pairs)) || reportError(AccessError::kBadArgument);
}

// The switch has no default, so a value outside the enumeration falls through to the error at the
// end.
HRESULT findWith(IAssetTagCollection* collection, IQuery* query, tQueryCombine mode) {
  switch (mode) {
    case tQueryCombine::kReplace:
      return collection->findByQuery(query);
    case tQueryCombine::kNarrow:
      return collection->narrowByQuery(query);
    case tQueryCombine::kExtend:
      return collection->extendByQuery(query);
  }
  return fail(AccessError::kBadArgument);
}

/// Takes the items of those IDs out again that the member does not hold.
void dropRefused(const tCollectionRec& member, std::span<const int32_t> ids, ItemList& items) {
  const ErrorSilencer silence;
  // A member whose IDs can't be read counts as holding none, so all the IDs given are taken out of
  // the list.
  const auto found = member.recordIDs().value_or(std::vector<int32_t>());
  const std::unordered_set<int32_t> held(found.begin(), found.end());
  for (const int32_t id : ids) {
    if (!held.contains(id)) items.remove({member.catalogID, id});
  }
}

/// Has the member hold again what is listed, as it did before a find.
void restore(const tCollectionRec& member, ItemList& items) {
  const ErrorSilencer findCounts;
  const auto records = member.collection.as<IAssetTagCollection2>();
  auto found = member.recordIDs();
  // Without the member's present records there is nothing to compare, so member and list stay as
  // they are.
  if (!found || !records) return;
  std::vector<int32_t> listed = recordIDsOf(member.catalogID, items.all());
  // set_difference needs both ranges sorted. If the list has 1, 2, 3 and the member found 2, 3, 4,
  // then 1 is lost and is added again, while 4 is strange and is removed.
  std::ranges::sort(*found);
  std::ranges::sort(listed);
  std::vector<int32_t> lost;
  std::vector<int32_t> strange;
  std::ranges::set_difference(listed, *found, std::back_inserter(lost));
  std::ranges::set_difference(*found, listed, std::back_inserter(strange));

  int32_t taken = 0;
  const auto asked = static_cast<int32_t>(lost.size());
  if (asked > 0 && FAILED(member.collection->addRecordsWithoutProgress(lost.data(), asked, &taken))) return;
  // Nobody has told of those that were deleted meanwhile.
  if (taken != asked) dropRefused(member, lost, items);
  if (!strange.empty()) records->removeRecordsByID(strange.data(), static_cast<int32_t>(strange.size()), nullptr);
}

}  // namespace

// ---- Reading

HRESULT CSuperCollectionLocal::getCount(int32_t* count) {
  if (count) *count = items_.count();
  return S_OK;
}

// catalogID is set only after the tag was fetched, so a failure leaves it alone.
HRESULT CSuperCollectionLocal::getIndAssetTag(int32_t index, IIDList* fieldIDs, IAssetTag** tag, int32_t* catalogID) {
  const auto item = items_.at(index);
  if (!item || FAILED(getAssetTag(item->catalogID, item->recordID, fieldIDs, tag))) return E_FAIL;
  if (catalogID) *catalogID = item->catalogID;
  return S_OK;
}

// An item that is not listed sets index to kNotFound and also shows in the result.
HRESULT CSuperCollectionLocal::getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* index) {
  const int32_t position = items_.find({catalogID, recordID});
  if (index) *index = position;
  return toResult(position != ItemList::kNotFound);
}

// The list is flat: each item gives two entries, its catalog ID and then its record ID, and first
// and count number entries, not items. With first = 3 and count = 2, items 1 and 2 are read, one
// entry is skipped, and the record ID of item 1 and the catalog ID of item 2 are given. The extra
// item in the range is needed for such odd starts.
HRESULT CSuperCollectionLocal::getCatalogRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) {
  if (!ids || first < 0 || count < 1) return fail(AccessError::kBadArgument);
  std::vector<int32_t> entries;
  for (const tRecordRec& item : items_.range(first / 2, count / 2 + 1)) {
    entries.push_back(item.catalogID);
    entries.push_back(item.recordID);
  }
  // Both limits keep subspan within the entries when the request reaches past the last item.
  const auto skipped = std::min<size_t>(first % 2, entries.size());
  const auto given = std::min<size_t>(count, entries.size() - skipped);
  return newUnsortedIDList(std::span(entries).subspan(skipped, given)).handOut(ids);
}

HRESULT CSuperCollectionLocal::getRowChanges(uint64_t sinceState, RowChanges* changes) {
  *changes = items_.changesSince(sinceState);
  return S_OK;
}

// The rows are counted as they stood in the given state. If the list can't answer for that state,
// the call fails and items is left alone.
HRESULT CSuperCollectionLocal::getItemsOfRows(uint64_t state, const std::vector<RowRange>& rows,
                                              std::vector<tRecordRec>* items) {
  auto found = items_.itemsOf(state, rows);
  if (!found) return fail(AccessError::kRowsReplaced);
  *items = std::move(*found);
  return S_OK;
}

HRESULT CSuperCollectionLocal::getRowsOfItems(const std::vector<tRecordRec>& items, uint64_t* state,
                                              std::vector<RowRange>* rows) {
  *rows = items_.rowsOf(items, state);
  return S_OK;
}

// ---- Adding, moving and removing

HRESULT CSuperCollectionLocal::moveItems(const std::vector<tRecordRec>& items, const tRecordRec& staying) {
  return items_.moveBeside(items, staying) ? setFreesorted() : fail(AccessError::kRowsReplaced);
}

HRESULT CSuperCollectionLocal::moveAssetTag(int32_t fromIndex, int32_t toIndex) {
  // Only a move that took place makes the collection freely sorted, and the result of
  // setFreesorted is then the result of the move.
  return items_.move(fromIndex, toIndex) ? setFreesorted() : E_FAIL;
}

// A catalog that is no member is no failure: the result is S_OK and index is kNotFound. Callers
// who need to know whether the item is there have to look at index.
HRESULT CSuperCollectionLocal::addAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* index) {
  if (index) *index = ItemList::kNotFound;
  const auto member = findMember(catalogID);
  if (!member) return S_OK;
  // The item comes with the member's notification.
  int32_t memberPosition = 0;
  if (FAILED(member->collection->addRecordByID(recordID, &memberPosition))) return E_FAIL;
  // memberPosition is the place within the one member, so the place in the joint list has to be
  // looked up, and only after the call that brings the notification.
  if (index) *index = items_.find({catalogID, recordID});
  return S_OK;
}

HRESULT CSuperCollectionLocal::addAssetTagsByID(const tRecordRec* pairs, int32_t count, int32_t* added) {
  return addAssetTagsByIDWithProgress(pairs, count, added, nullptr);
}

bool CSuperCollectionLocal::isSortedByField() {
  const auto sorting = currentSorting();
  return sorting && sorting->mode == SortMode::kByField;
}

// Goes one of two ways. A few items for a list sorted by field are added one by one; otherwise all
// are listed at once, handed to the members in bulk, and those refused are taken out again. Either
// way added counts just the items that are new and in the list.
HRESULT CSuperCollectionLocal::addAssetTagsByIDWithProgress(const tRecordRec* pairs, int32_t count, int32_t* added,
                                                            IProgress* progress) {
  if (added) *added = 0;
  if (!isArray(pairs, count)) return E_FAIL;
  const bool sorted = isSortedByField();
  // Up to 32 items are placed singly, so 32 go this way and 33 the other. The progress is not used
  // here.
  if (sorted && count <= kMostPlacedSingly) {
    for (const tRecordRec& item : std::span(pairs, count)) {
      // This also catches a pair that is given twice, as the first one is listed by the time the
      // second is looked at.
      if (items_.find(item) != ItemList::kNotFound) continue;
      int32_t index = ItemList::kNotFound;
      if (FAILED(addAssetTagByID(item.catalogID, item.recordID, &index))) return E_FAIL;
      if (added && index != ItemList::kNotFound) ++*added;
    }
    return S_OK;
  }
  if (progress) {
    const CXString title = moduleString(kAddingRecordsString);
    if (FAILED(progress->init(&title, false, true)) || FAILED(progress->setMaximum(count))) return E_FAIL;
  }

  const Members catalogs = members();
  ItemList::Items wanted(pairs, pairs + count);
  // Pairs of catalogs that are not members are dropped without an error and are not counted in
  // added.
  std::erase_if(wanted, [&](const tRecordRec& item) {
    return std::ranges::find(catalogs, item.catalogID, &tCollectionRec::catalogID) == catalogs.end();
  });
  // The items enter the list before the members get them. From here on only what was new matters,
  // so items that were listed already are neither added again nor counted.
  const ItemList::Items appended = items_.appendNew(wanted);

  bool succeeded = true;
  for (const tCollectionRec& member : catalogs) {
    const auto ids = recordIDsOf(member.catalogID, appended);
    const auto asked = static_cast<int32_t>(ids.size());
    if (asked == 0) continue;
    const auto bulk = bulkChange();
    int32_t taken = 0;
    // After one failure the members that follow are not asked any more. Their taken stays 0 and so
    // differs from asked, which has dropRefused take out the items they don't hold.
    succeeded = succeeded && SUCCEEDED(member.collection->addRecordsWithoutProgress(ids.data(), asked, &taken));
    if (taken != asked) dropRefused(member, ids, items_);
    if (progress) progress->addValue(asked);
  }
  // The new items were appended, not placed by the sorting, so the list has to be merged again.
  // mergeAnew stands first in the condition so that it runs even after a failure.
  if (sorted && !appended.empty()) {
    succeeded = mergeAnew() && succeeded;
    announceAllChanged();
  }
  // Counted at the end because items may have been taken out since: if 10 were appended and 3
  // refused, added is 7.
  const auto stayed = [&](const tRecordRec& item) { return items_.find(item) != ItemList::kNotFound; };
  if (added) *added = static_cast<int32_t>(std::ranges::count_if(appended, stayed));
  return toResult(succeeded);
}

HRESULT CSuperCollectionLocal::removeAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* index) {
  // The place has to be looked up before the removal, as the item has none afterwards.
  if (index) *index = items_.find({catalogID, recordID});
  // The item goes with the member's notification.
  const auto member = findMember(catalogID);
  return member ? member->collection->removeRecordByID(recordID) : S_OK;
}

// Goes member by member and stops at the first that fails; what earlier members have removed by
// then stays removed. Pairs of catalogs that are not members are passed over.
HRESULT CSuperCollectionLocal::removeAssetTagsByID(const tRecordRec* pairs, int32_t count) {
  if (!isArray(pairs, count)) return E_FAIL;
  const auto bulk = bulkChange();
  for (const tCollectionRec& member : members()) {
    const auto ids = recordIDsOf(member.catalogID, std::span(pairs, count));
    if (ids.empty()) continue;
    const auto records = member.collection.as<IAssetTagCollection2>();
    if (!records || FAILED(records->removeRecordsByID(ids.data(), static_cast<int32_t>(ids.size()), nullptr))) {
      return E_FAIL;
    }
    // The list is brought in line here, once the member has removed the records.
    for (const int32_t id : ids) items_.remove({member.catalogID, id});
  }
  return S_OK;
}

// ---- Loading and finding

void CSuperCollectionLocal::loadItems(const ItemList::Reading& reading, int32_t catalogID,
                                      std::span<const int32_t> recordIDs, bool replace) {
  // Without replace the IDs are put at the end and nothing is taken out. With it, the list
  // exchanges the catalog's items, using the reading that the caller opened before it fetched the
  // IDs.
  if (!replace) {
    return items_.edit([&](ItemList::Items& items, uint64_t) {
      for (const int32_t id : recordIDs) items.push_back({catalogID, id});
    });
  }
  admitLate(items_.load(reading, catalogID, recordIDs));
}

// An item not yet in the list is admitted, one that is there is placed again, and what either
// meets goes to reunite. Whether it is new is asked anew at each turn, because the items before it
// may have changed the list.
void CSuperCollectionLocal::admitLate(const ItemList::Items& late) {
  const ErrorSilencer silence;
  for (const tRecordRec& item : late) {
    const bool isNew = items_.find(item) == ItemList::kNotFound;
    reunite((isNew ? admit(item) : place(item, false)).meetings);
  }
}

HRESULT CSuperCollectionLocal::loadCatalogRecords(int32_t catalogID, bool replace) {
  // Has to be opened before the record IDs are fetched, so that it spans the time in which they
  // are read.
  const ItemList::Reading reading(items_);
  const auto member = findMember(catalogID);
  // A catalog that is no member gives an empty list, not a missing one. With replace its items are
  // therefore cleared, although the result still reports that there is no such member.
  const auto ids = member ? member->recordIDs() : std::vector<int32_t>();
  // A catalog that can't be read now, as it is being compacted, has not lost its records.
  if (!ids) return E_FAIL;
  loadItems(reading, catalogID, *ids, replace);
  return toResult(member.has_value());
}

// Runs in three steps: all members search, then all are read, and only then are the items loaded.
// Until the last step the list still has the former items, which is what restore needs to bring
// the members back if one of them fails.
HRESULT CSuperCollectionLocal::findInMembers(const std::function<bool(const tCollectionRec&)>& find) {
  // One copy serves all steps, because found is matched to the members by index.
  const Members catalogs = members();
  std::vector<std::vector<int32_t>> found;
  const auto read = [&](const tCollectionRec& member) {
    auto ids = member.recordIDs();
    if (ids) found.push_back(std::move(*ids));
    return ids.has_value();
  };
  std::optional<ItemList::Reading> reading;
  bool succeeded = false;
  {
    const auto bulk = bulkChange();
    // Stops at the first member whose search fails, and in that case none is read.
    const bool searched = std::ranges::all_of(catalogs, find);
    // Opened after the searches and before the reading of the IDs, so it covers the reading alone.
    reading.emplace(items_);
    succeeded = searched && std::ranges::all_of(catalogs, read);
    if (!succeeded) {
      // What one catalog has found, together with all that is in the next, would look like the outcome.
      for (const tCollectionRec& member : catalogs) restore(member, items_);
    }
  }
  if (succeeded) {
    for (size_t index = 0; index < catalogs.size(); ++index) {
      loadItems(*reading, catalogs[index].catalogID, found[index], true);
    }
    items_.forgetFormerRows();
  }
  // Announced after a failure too, as members may have searched and been restored by then. Without
  // any catalogs the find succeeds and nothing is announced.
  if (!catalogs.empty()) announceAllChanged();
  return toResult(succeeded);
}

HRESULT CSuperCollectionLocal::findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) {
  const auto nothing = newRecordQuery(QueryType::kNoRecords);
  if (!nothing) return E_FAIL;
  return findInMembers([&](const tCollectionRec& member) {
    const auto meant = queriesFor(member.catalogID, queries);
    // A member that none of the queries is meant for has to be emptied. If it were passed over,
    // its former items would be read as part of the outcome.
    if (meant.empty()) return SUCCEEDED(member.collection->findByQuery(nothing));
    // The first query that fails ends the search of this member, and with it the whole find.
    return std::ranges::all_of(meant,
                               [&](IQuery* query) { return SUCCEEDED(findWith(member.collection, query, mode)); });
  });
}

HRESULT CSuperCollectionLocal::findAllRecords() {
  return findInMembers([](const tCollectionRec& member) { return SUCCEEDED(member.collection->findAll()); });
}
