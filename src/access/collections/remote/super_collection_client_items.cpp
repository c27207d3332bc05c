// Items, finds and their order.
#include <unordered_set>

#include "access/catalog/catalog_object_error.h"
#include "access/collections/remote/read_ahead.h"
#include "access/collections/remote/row_packs.h"
#include "access/collections/remote/super_collection_client.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "access/remote/progress_link.h"
#include "base/bytes/byte_order.h"
#include "base/util/scope_guard.h"
#include "interfaces/database/cached_collection.h"

namespace message = super_message;
namespace key = super_key;

namespace {

// Gives two numbers for each item, the catalog and then the record, in the order of the items. The
// pairs (3, 10) and (3, 12) become 3, 10, 3, 12, and getCatalogRecordIDs counts its positions in
// this form.
std::vector<int32_t> flattened(std::span<const tRecordRec> items) {
  std::vector<int32_t> entries;
  entries.reserve(items.size() * 2);
  for (const tRecordRec& item : items) {
    entries.push_back(item.catalogID);
    entries.push_back(item.recordID);
  }
  return entries;
}

// Null tells that the arguments were bad and that the error has been reported. Null pairs are fine
// as long as the count is zero, which gives an empty list.
CInterfacePtr<IPack> packOfItems(const tRecordRec* pairs, int32_t count) {
  if (count < 0 || (count > 0 && !pairs)) {
    reportError(AccessError::kBadArgument);
    return nullptr;
  }
  return packs::record(key::kItemList, flattened({pairs, static_cast<size_t>(count)}));
}

}  // namespace

// ---- Reading

HRESULT CSuperCollectionClient::getCount(int32_t* count) {
  if (!requireTarget()) return E_FAIL;
  if (!count) return fail(AccessError::kNullResult);
  RowChanges changes;
  // Asking from the window's own state means that no older steps are needed, just the count. What
  // the window knows is used first, and a request that proves necessary also brings a registered
  // window up to date.
  if (FAILED(getRowChanges(window_.state(), &changes))) return E_FAIL;
  *count = changes.count;
  return S_OK;
}

HRESULT CSuperCollectionClient::getRowChanges(uint64_t sinceState, RowChanges* changes) {
  if (!requireTarget()) return E_FAIL;
  // The window answers if it can lead from the caller's state to the present. Otherwise the server
  // is asked, unless there are no catalogs and therefore no rows.
  if (auto known = window_.changesSince(sinceState)) {
    *changes = std::move(*known);
    return S_OK;
  }
  // The later of the two states is given, so that a caller does not see its state go backwards.
  if (members().empty()) {
    *changes = {.state = std::max(sinceState, window_.state())};
    return S_OK;
  }
  const uint64_t before = window_.resets();
  // The earlier state is asked for because the answer serves two readers: the window needs the
  // steps since its own state, the caller those since `sinceState`.
  const Answer answer = ask(message::kCountItems, packs::record(key::kState, std::min(sinceState, window_.state())));
  if (!answer) return E_FAIL;
  if (auto told = findRowChanges(answer.pack)) {
    // Set by the first answer that carries states. From then on getItemsOfRows, getRowsOfItems and
    // moveItems use the requests that rely on them.
    tellsStates_ = true;
    if (isRegistered()) window_.learn(*told);
    // Cuts off steps the caller already has. With the caller at 10, the window at 7 and the server
    // at 12, five steps arrive; 12 - 10 = 2 are still news, so the first three go. The first
    // comparison keeps the unsigned difference from wrapping when the server's state is behind the
    // caller's.
    if (told->state >= sinceState && told->state - sinceState < told->steps.size()) {
      told->steps.erase(told->steps.begin(), told->steps.end() - static_cast<ptrdiff_t>(told->state - sinceState));
    }
    *changes = std::move(*told);
    return S_OK;
  }
  // An older server tells just a count. It is stored with the number of resets from before the
  // request, and if the window then still cannot lead on from the caller's state, the caller gets
  // the count without steps.
  int32_t count = 0;
  if (!packs::read(answer.pack, key::kCount, &count)) return E_FAIL;
  if (isRegistered()) window_.storeCount(before, count);
  *changes = window_.changesSince(sinceState).value_or(RowChanges{.state = window_.state(), .count = count});
  return S_OK;
}

HRESULT CSuperCollectionClient::getTotalCount(int32_t* count) {
  if (count && getTarget() && members().empty()) {
    *count = 0;
    return S_OK;
  }
  return count ? fetch(message::kCountRecords, {}, key::kCount, count) : fail(AccessError::kNullResult);
}

auto CSuperCollectionClient::askForItems(IPack* rows, int32_t most, std::optional<uint64_t>* state) const
    -> std::optional<Items> {
  const Answer answer = ask(message::kGetItems, CInterfacePtr<IPack>(rows));
  std::vector<uint8_t> bytes;
  if (!answer || !packs::read(answer.pack, key::kItems, &bytes)) return std::nullopt;
  // The state belongs to the rows of this very answer. It stays empty when the server does not
  // send one.
  if (state) *state = packs::find<uint64_t>(answer.pack, key::kState);
  Items items(bytes.size() / sizeof(tRecordRec));
  // Fewer items than asked for are normal at the end of the list, but more would not match the
  // rows that the caller has in mind, so the whole answer is refused.
  if (std::ssize(items) > most) {
    reportError(AccessError::kBadArgument);
    return std::nullopt;
  }
  const uint8_t* source = bytes.data();
  for (tRecordRec& item : items) {
    item = {loadValue<int32_t>(source, ByteOrder::kBig), loadValue<int32_t>(source + sizeof(int32_t), ByteOrder::kBig)};
    source += sizeof(tRecordRec);
  }
  return items;
}

auto CSuperCollectionClient::askForRange(int32_t first, int32_t count, std::optional<uint64_t>* state) const
    -> std::optional<Items> {
  return askForItems(packs::record(key::kIndex, first, key::kCount, count), count, state);
}

std::optional<CSuperCollectionClient::Items> CSuperCollectionClient::itemsAt(int32_t first, int32_t count) {
  // A range larger than half a window is asked for exactly as it is and is not stored. A smaller
  // one loads a whole window around it, so that reading on from there needs no request.
  if (count > ItemWindow::kSize / 2) {
    auto items = askForRange(first, count);
    if (items) announceReadingOrder(*items);
    return items;
  }
  if (auto known = window_.find(first, count)) return known;

  // Taken before the request, so that the window can tell when its contents were reset while the
  // items were on their way.
  const uint64_t before = window_.resets();
  const int32_t start = ItemWindow::firstFor(first);
  std::optional<uint64_t> state;
  auto loaded = askForRange(start, ItemWindow::kSize, &state);
  if (!loaded) return std::nullopt;
  if (isRegistered()) window_.store(before, start, *loaded, state);
  announceReadingOrder(*loaded);

  // The loaded items begin at `start`, not at `first`. With first 130, start 100 and 40 items
  // loaded, 30 are skipped and 10 remain, even if 20 were asked for. A list that ends before
  // `first` gives an empty result, not a failure.
  const auto skipped = std::min<size_t>(first - start, loaded->size());
  loaded->erase(loaded->begin(), loaded->begin() + skipped);
  loaded->resize(std::min<size_t>(loaded->size(), count));
  return loaded;
}

// ---- Rows that others move meanwhile

HRESULT CSuperCollectionClient::getItemsOfRows(uint64_t state, const std::vector<RowRange>& rows,
                                               std::vector<tRecordRec>* items) {
  items->clear();
  if (rows.empty()) return S_OK;
  // The rows are those of `state`, which may be older than the present, so the window has to
  // translate them before it gives items.
  const auto takeFromWindow = [&] {
    auto known = window_.itemsOf(state, rows);
    if (known) *items = std::move(*known);
    return known.has_value();
  };
  if (takeFromWindow()) return S_OK;
  // A few that lie close together come with their neighbours, which are often asked for next.
  const int32_t first = rows.front().first;
  // The rows must be in ascending order, as the span reaches from the first range to the end of
  // the last. Ranges of 3 rows at 10 and 5 rows at 20 span 15 rows, gaps included.
  const int32_t span = rows.back().first + rows.back().count - first;
  // What itemsAt returns is used just as a sign of success, since its rows are the present ones;
  // the items are taken from the window again by state. If loading failed, `items` is still empty
  // and the result is a failure. If the window still cannot answer, the code goes on to the
  // requests below.
  if (span <= ItemWindow::kSize / 2 && (!itemsAt(first, span) || takeFromWindow())) return toResult(!items->empty());
  if (!tellsStates_) return findItemsOfRows(state, rows, items);

  int32_t most = 0;
  for (const RowRange range : rows) most += range.count;
  auto found = askForItems(packs::record(key::kState, state, key::kRows, flattenedRows(rows)), most);
  if (!found) return E_FAIL;
  announceReadingOrder(*found);
  *items = std::move(*found);
  return S_OK;
}

HRESULT CSuperCollectionClient::findItemsOfRows(uint64_t state, const std::vector<RowRange>& rows, Items* items) {
  constexpr int32_t kMostTries = 5;
  // Each round translates the old rows into present ones and reads them in pieces. A reset between
  // two pieces could mix items from different orders, so the round counts only if the number of
  // resets is the same at its end. After five rounds the caller is told that the rows were
  // replaced.
  for (int32_t round = 0; round < kMostTries; ++round) {
    int32_t count = 0;
    // Called for its effect on the window, which may need the count before it can translate the
    // rows; the number itself is not used.
    if (FAILED(getCount(&count))) return E_FAIL;
    const uint64_t before = window_.resets();
    const auto now = window_.rowsNow(state, rows);
    if (!now) continue;
    items->clear();
    for (const RowRange range : *now) {
      const auto found = itemsAt(range.first, range.count);
      if (!found) return E_FAIL;
      items->insert(items->end(), found->begin(), found->end());
    }
    if (window_.resets() == before) return S_OK;
  }
  return fail(AccessError::kRowsReplaced);
}

HRESULT CSuperCollectionClient::getRowsOfItems(const std::vector<tRecordRec>& items, uint64_t* state,
                                               std::vector<RowRange>* rows) {
  rows->clear();
  // A single item is often in the window, which then gives its row together with the state that
  // the row belongs to. For several items one request is made instead.
  const auto known = items.size() == 1 ? window_.positionOf(items.front(), state) : std::nullopt;
  if (known) {
    rows->push_back({*known, 1});
    return S_OK;
  }
  // The state is noted before the search, so a change that arrives during it counts as later than
  // the rows.
  if (!tellsStates_) {
    *state = window_.state();
    return findRowsOfItems(items, rows);
  }
  const Answer answer = ask(message::kGetRows, packOfItems(items.data(), static_cast<int32_t>(items.size())));
  auto found = answer ? readRows(answer.pack) : std::nullopt;
  // Rows and state must come from the same answer, or the caller would apply later changes to the
  // wrong starting point.
  if (!found || !packs::read(answer.pack, key::kState, state)) return E_FAIL;
  *rows = std::move(*found);
  return S_OK;
}

HRESULT CSuperCollectionClient::findRowsOfItems(const Items& items, std::vector<RowRange>* rows) {
  // A server has sent so many items before it could answer one more request.
  constexpr size_t kItemsPerRequest = 100;
  int32_t count = 0;
  if (FAILED(getCount(&count))) return E_FAIL;
  std::vector<int32_t> found;
  // Chooses between reading the whole list and asking for each position. With 5000 rows, 60 items
  // give 83 rows per item, so all are read; 40 items give 125, so each is asked for. The size is
  // tested first, which also keeps an empty list from dividing by zero.
  if (items.size() > 1 && count / items.size() < kItemsPerRequest) {
    const std::unordered_set<tRecordRec> wanted(items.begin(), items.end());
    const auto all = itemsAt(0, count);
    if (!all) return E_FAIL;
    for (size_t row = 0; row < all->size(); ++row) {
      if (wanted.contains((*all)[row])) found.push_back(static_cast<int32_t>(row));
    }
  } else {
    const ErrorSilencer someMayBeHidden;
    for (const tRecordRec& item : items) {
      int32_t row = 0;
      // An item without a position is left out, so the rows found can be fewer than the items
      // given.
      if (SUCCEEDED(getAssetTagPosition(item.catalogID, item.recordID, &row)) && row >= 0) found.push_back(row);
    }
    // The positions came in the order of the items, while the other branch finds them in ascending
    // order. Both must look alike to rangesOf.
    std::ranges::sort(found);
  }
  *rows = rangesOf(found);
  return S_OK;
}

void CSuperCollectionClient::announceReadingOrder(const Items& items) const {
  // Each member gets just its own records, in the order in which they appear among the items.
  // Members without records here, or whose collection does not take a reading order, are passed
  // over, since this is a hint and not needed for a correct answer.
  for (const tCollectionRec& member : members()) {
    std::vector<int32_t> ids;
    for (const tRecordRec& item : items) {
      if (item.catalogID == member.catalogID) ids.push_back(item.recordID);
    }
    CInterfacePtr<IUnknown> records;
    const auto wrapper = member.collection.as<IGetBaseObject>();
    if (ids.empty() || !wrapper || FAILED(wrapper->getBaseObject(records.out()))) continue;
    if (const auto reader = records.as<IReadingOrder>()) {
      reader->setReadingOrder(ids.data(), static_cast<int32_t>(ids.size()));
    }
  }
}

HRESULT CSuperCollectionClient::getIndAssetTag(int32_t index, IIDList* fieldIDs, IAssetTag** tag, int32_t* catalogID) {
  if (index < 0) return fail(CatalogObjectError::kBadPosition);
  // The item comes through the window, so stepping from one index to the next seldom needs a
  // request for the order. An index past the end gives an empty list, which is told apart from a
  // failed request.
  const auto items = itemsAt(index, 1);
  if (!items) return E_FAIL;
  if (items->empty()) return fail(CatalogObjectError::kBadPosition);
  const tRecordRec item = items->front();
  if (FAILED(getAssetTag(item.catalogID, item.recordID, fieldIDs, tag))) return E_FAIL;
  if (catalogID) *catalogID = item.catalogID;
  return S_OK;
}

HRESULT CSuperCollectionClient::getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* index) {
  int32_t position = 0;
  // An item that is not in the window may still be in the collection, so the server has to be
  // asked before it counts as missing.
  if (const auto known = window_.positionOf({catalogID, recordID})) {
    if (index) *index = *known;
    return S_OK;
  }
  return fetch(message::kGetPosition, packs::record(key::kCatalog, catalogID, key::kRecord, recordID), key::kIndex,
               index ? index : &position);
}

HRESULT CSuperCollectionClient::getCatalogRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) {
  if (!ids || first < 0 || count < 1) return fail(AccessError::kBadArgument);
  // `first` and `count` refer to single numbers in the flattened list, not to items. With first 3
  // and count 4, the end is (3 + 4 + 1) / 2 = 4, so items 1 to 3 are read; one number is skipped
  // and four are given. The sum is made in 64 bits so that it cannot overflow.
  const auto end = static_cast<int32_t>((int64_t{first} + count + 1) / 2);
  const auto items = itemsAt(first / 2, end - first / 2);
  if (!items) return E_FAIL;
  const std::vector<int32_t> entries = flattened(*items);
  const auto skipped = std::min<size_t>(first % 2, entries.size());
  const auto given = std::min<size_t>(count, entries.size() - skipped);
  return newUnsortedIDList(std::span(entries).subspan(skipped, given)).handOut(ids);
}

// ---- Changing

HRESULT CSuperCollectionClient::moveAssetTag(int32_t fromIndex, int32_t toIndex) {
  return afterChange(tell(message::kMoveItem, packs::record(key::kFrom, fromIndex, key::kTo, toIndex)));
}

HRESULT CSuperCollectionClient::moveItems(const Items& items, const tRecordRec& staying) {
  // The server moves all the items in one request. The loop for an older server sends one move per
  // item and can stop halfway, leaving the earlier moves in place.
  if (tellsStates_) {
    return afterChange(tell(message::kMoveItems, packs::record(key::kItemList, flattened(items), key::kCatalog,
                                                               staying.catalogID, key::kRecord, staying.recordID)));
  }
  // An older server moves one row to another, which are asked for each time.
  const auto rowOf = [this](const tRecordRec& item) {
    const ErrorSilencer orItHasGone;
    int32_t row = 0;
    return SUCCEEDED(getAssetTagPosition(item.catalogID, item.recordID, &row)) && row >= 0 ? std::optional(row)
                                                                                           : std::nullopt;
  };
  std::optional<bool> isBefore;
  tRecordRec previous = staying;
  for (const tRecordRec& item : items) {
    // Both rows are looked up again for each item, because the move before may have shifted them.
    // A missing item is skipped, but without the one beside it there is no place to aim at.
    const auto from = rowOf(item);
    const auto beside = rowOf(previous);
    if (!beside) return fail(AccessError::kRowsReplaced);
    if (!from || item == staying) continue;
    // The first item decides the side: coming from below it goes before the staying item, coming
    // from above it goes after. The later ones each follow the item placed last.
    if (!isBefore) isBefore = *from > *beside;
    // The target row counts as if the item had already been taken out. With the staying item at 5,
    // an item from 8 goes to 5, and the next from 9 goes to 5 + 1 = 6. An item from 2 goes to 5 +
    // 1 - 1 = 5, as its removal moves the staying item up to 4.
    const int32_t to = *beside + (*isBefore ? 0 : 1) - (*from < *beside ? 1 : 0);
    isBefore = false;
    if (*from != to && FAILED(moveAssetTag(*from, to))) return E_FAIL;
    previous = item;
  }
  return S_OK;
}

HRESULT CSuperCollectionClient::addAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* index) {
  int32_t position = 0;
  return afterChange(fetch(message::kAddItem, packs::record(key::kCatalog, catalogID, key::kRecord, recordID),
                           key::kIndex, index ? index : &position));
}

HRESULT CSuperCollectionClient::removeAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* index) {
  int32_t position = 0;
  return afterChange(fetch(message::kRemoveItem, packs::record(key::kCatalog, catalogID, key::kRecord, recordID),
                           key::kIndex, index ? index : &position));
}

HRESULT CSuperCollectionClient::addAssetTagsByID(const tRecordRec* pairs, int32_t count, int32_t* added) {
  return addAssetTagsByIDWithProgress(pairs, count, added, nullptr);
}

HRESULT CSuperCollectionClient::addAssetTagsByIDWithProgress(const tRecordRec* pairs, int32_t count, int32_t* added,
                                                             IProgress* progress) {
  CInterfacePtr<IMessageSink> reports;
  // Nothing has been sent yet, so this failure needs no afterChange. After the request it is
  // called whatever the outcome, as some items may have been added before an error.
  if (!remote::createProgressClient(progress, &reports)) return E_FAIL;
  const Answer answer = ask(message::kAddItems, packOfItems(pairs, count), reports);
  return afterChange(toResult(answer && (!added || packs::read(answer.pack, key::kCount, added))));
}

template <class Change>
HRESULT CSuperCollectionClient::changeAll(const Change& change) {
  HRESULT result = E_FAIL;
  {
    // While the count is above zero, a change of all items is under way that announces itself. The
    // guard lowers it again even if the change throws, and the block ends before the announcement
    // below.
    ++changes_;
    const ScopeGuard done([&] { --changes_; });
    result = afterChange(change());
  }
  int32_t count = 0;
  // The announcement carries the new count, so it is made only after both the change and the count
  // succeed. Any failure on the way is returned as E_FAIL, also when the items did change.
  return SUCCEEDED(result) && SUCCEEDED(getCount(&count)) ? collectionChanged(kAllCatalogs, count) : E_FAIL;
}

HRESULT CSuperCollectionClient::removeAssetTagsByID(const tRecordRec* pairs, int32_t count) {
  return changeAll([&] { return tell(message::kRemoveItems, packOfItems(pairs, count)); });
}

// ---- Finding

HRESULT CSuperCollectionClient::findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) {
  const auto list = newListPack();
  for (const tQueryRec& entry : queries) {
    const auto query = packs::save(entry.query);
    // A server that takes wrapped queries gets the query under a key of its own, beside the
    // catalog. Otherwise the catalog number is put straight into the query's pack.
    const auto item = takesWrappedQueries_ && query ? packs::record(key::kQuery, query.get()) : query;
    if (!list || !item || !packs::put(item, key::kCatalog, entry.catalogID) || FAILED(list->listAppendPack(item))) {
      return E_FAIL;
    }
  }
  const std::scoped_lock operation(operationLock_);
  return changeAll([&] {
    // With no queries the loop above never looks at the list, so it is tested here before it is
    // sent.
    return list ? tell(message::kFind, packs::record(key::kCombination, mode, key::kQueries, list.get())) : E_FAIL;
  });
}

HRESULT CSuperCollectionClient::findAllRecords() {
  const std::scoped_lock operation(operationLock_);
  return changeAll([&] { return tell(message::kFindAll); });
}

HRESULT CSuperCollectionClient::findCategoriesInMasterSet(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                                          const CXString* masterSet) {
  // The find is done by the base class, so the missing connection has to be noticed here, before
  // the base starts on it.
  if (!requireTarget()) return E_FAIL;
  const std::scoped_lock operation(operationLock_);
  return afterChange(CSuperCollectionBase::findCategoriesInMasterSet(queries, mode, masterSet));
}

HRESULT CSuperCollectionClient::findAllCategoriesInMasterSet(const CXString* masterSet) {
  if (!requireTarget()) return E_FAIL;
  const std::scoped_lock operation(operationLock_);
  return afterChange(CSuperCollectionBase::findAllCategoriesInMasterSet(masterSet));
}

// ---- Sorting

HRESULT CSuperCollectionClient::getSorting(SortMode* kind, GUID* fieldUID, SortDirection* direction) {
  auto sorting = sorting_.get();
  if (!sorting) {
    // As with the fields, an answer is kept only if notices were arriving before the question was
    // asked, and along with the change count from that time.
    const bool mayKeep = isRegistered();
    const uint32_t before = sorting_.changes();
    sorting.emplace();
    if (FAILED(fetch(message::kGetSorting, {}, key::kSortMode, &sorting->mode, key::kField, &sorting->field,
                     key::kDirection, &sorting->direction))) {
      return E_FAIL;
    }
    if (mayKeep) sorting_.keep(before, *sorting);
  }
  if (kind) *kind = sorting->mode;
  // The field means something only when sorting by field. In other modes the caller's value stays
  // as it was, so the mode has to be read first.
  if (fieldUID && sorting->mode == SortMode::kByField) *fieldUID = sorting->field;
  if (direction) *direction = sorting->direction;
  return S_OK;
}

HRESULT CSuperCollectionClient::getSortDirection(SortDirection* direction) {
  if (!direction) return fail(AccessError::kNullResult);
  *direction = SortDirection::kAscending;
  // Without catalogs there is no order to ask about, and the ascending default set above is the
  // answer.
  return members().empty() ? S_OK : fetch(message::kGetDirection, {}, key::kDirection, direction);
}

HRESULT CSuperCollectionClient::getSortField(GUID* fieldUID) {
  return fieldUID ? fetch(message::kGetSortField, {}, key::kField, fieldUID) : fail(AccessError::kNullResult);
}

HRESULT CSuperCollectionClient::setSortDirection(SortDirection direction) {
  return afterChange(tell(message::kSetDirection, packs::record(key::kDirection, direction)));
}

HRESULT CSuperCollectionClient::sortByField(const GUID& fieldUID) {
  const std::scoped_lock operation(operationLock_);
  return afterChange(tell(message::kSort, packs::record(key::kField, fieldUID)));
}

HRESULT CSuperCollectionClient::setFreesorted() {
  const HRESULT result = tell(message::kFreezeOrder);
  // Just the kept sorting is dropped; unlike the other sorting calls, this one does not go through
  // afterChange.
  sorting_.drop();
  return result;
}

HRESULT CSuperCollectionClient::canSortByField(const GUID& fieldUID, bool* possible) {
  bool ready = false;
  return fetch(message::kCanSort, packs::record(key::kField, fieldUID), key::kCanSort, possible ? possible : &ready);
}

HRESULT CSuperCollectionClient::beginMerge(int32_t* total) {
  return total ? fetch(message::kBeginMerge, {}, key::kCount, total) : fail(AccessError::kNullResult);
}

HRESULT CSuperCollectionClient::mergeStepCancellable(int32_t* merged, bool* more, bool* cancelled) {
  if (!merged || !more) return fail(AccessError::kNullResult);
  const Answer answer = ask(message::kMergeStep);
  if (!answer || !packs::read(answer.pack, key::kCount, merged, key::kHasMore, more)) return E_FAIL;
  // A missing mark reads as not cancelled, so a server that does not send it looks like one that
  // went on merging.
  if (cancelled) *cancelled = packs::find<bool>(answer.pack, key::kCancelled).value_or(false);
  return S_OK;
}

HRESULT CSuperCollectionClient::endMerge(bool apply) {
  return afterChange(tell(message::kEndMerge, packs::record(key::kApply, apply)));
}

HRESULT CSuperCollectionClient::probeInterface3() {
  // A failure is one of the two expected answers, so it is returned to the caller without being
  // reported as an error.
  const ErrorSilencer itIsAQuestion;
  return tell(message::kProbe);
}

HRESULT CSuperCollectionClient::sortByFieldCancellable(const GUID& fieldUID, IProgress* progress, bool* cancelled) {
  CInterfacePtr<IMessageSink> reports;
  if (!remote::createProgressClient(progress, &reports)) return E_FAIL;
  // The user's cancel goes to the stub.
  const auto canceller = reports.as<IMessageClient>();
  // Attached before the sort is requested, because the request lasts as long as the sort and a
  // cancel has to reach the server meanwhile.
  if (canceller && FAILED(canceller->attachTarget(getTarget()))) return E_FAIL;
  const Answer answer = ask(message::kSortWithProgress, packs::record(key::kField, fieldUID), reports, true);
  // The flag is read only if the caller wants it, and its absence then makes the call fail. The
  // result passes through afterChange in each case, since the order may have changed.
  return afterChange(toResult(answer && (!cancelled || packs::read(answer.pack, key::kCancelled, cancelled))));
}
