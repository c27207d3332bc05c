// The messages that the stub of a multi-catalog collection takes, and those about catalogs, items and their order.
#include "access/collections/remote/super_collection_server.h"

#include <array>

#include "access/collections/remote/collection_server.h"
#include "access/collections/remote/row_packs.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "access/notify/listening.h"
#include "access/remote/progress_link.h"
#include "access/remote/query_pack.h"
#include "access/remote/remote_error.h"
#include "base/bytes/byte_order.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"

namespace message = super_message;
namespace key = super_key;

// Each entry ties a message code to the member that answers it. A member reads what it needs from
// the request's pack, calls the collection, and hands a new pack out as the reply or returns a
// bare result. Entries marked `kPack` belong to members that cannot work without one. `countItems`
// and `describeFields` look into the pack too but are unmarked, because what they look for has a
// default: state 0 and the module's language.
std::span<const CSuperCollectionServer::Message> CSuperCollectionServer::messages() const {
  using enum Takes;
  using Self = CSuperCollectionServer;
  using Collection = ServedSuperCollection;
  // Static, because the span that is returned points into this table and has to outlive the call.
  static constexpr Message kMessages[] = {
      {message::kRegistration, &Self::registerClient, kPack},
      {message::kAddCatalog, &Self::addCatalog, kPack},
      {message::kRemoveCatalog, &Self::removeCatalog, kPack},
      {message::kRemoveAllCatalogs, &Self::removeAllCatalogs},
      {message::kClone, &Self::clone},
      {message::kProbe, &Self::probe},

      {message::kGetItems, &Self::getItems, kPack},
      {message::kCountItems, &Self::countItems},
      {message::kCountRecords, &Self::answerWith<&Collection::getTotalCount, key::kCount>},
      {message::kGetRows, &Self::getRows, kPack},
      {message::kGetPosition, &Self::atItem<&Collection::getAssetTagPosition>, kPack},
      {message::kAddItem, &Self::atItem<&Collection::addAssetTagByID>, kPack},
      {message::kRemoveItem, &Self::atItem<&Collection::removeAssetTagByID>, kPack},
      {message::kAddItems, &Self::addItems, kPack},
      {message::kRemoveItems, &Self::removeItems, kPack},
      {message::kMoveItem, &Self::moveItem, kPack},
      {message::kMoveItems, &Self::moveItems, kPack},
      {message::kFind, &Self::find<false>, kPack},
      {message::kFindAll, &Self::findAll},
      {message::kFindCategories, &Self::find<true>, kPack},
      {message::kFindAllCategories, &Self::findAllCategories},

      {message::kGetDirection, &Self::answerWith<&Collection::getSortDirection, key::kDirection>},
      {message::kSetDirection, &Self::setDirection, kPack},
      {message::kGetSortField, &Self::answerWith<&Collection::getSortField, key::kField>},
      {message::kSort, &Self::sort, kPack},
      {message::kSortWithProgress, &Self::sortWithProgress, kPack},
      {kMessageCancelProgress, &Self::cancel},
      {message::kFreezeOrder, &Self::freezeOrder},
      {message::kGetSorting, &Self::getSorting},
      {message::kCanSort, &Self::answerForField<&Collection::canSortByField, key::kCanSort>, kPack},
      {message::kBeginMerge, &Self::answerWith<&Collection::beginMerge, key::kCount>},
      {message::kMergeStep, &Self::mergeStep},
      {message::kEndMerge, &Self::endMerge, kPack},

      {message::kHasField, &Self::hasField, kPack},
      {message::kGetFieldType, &Self::answerForField<&Collection::getBasicFieldType, key::kFieldType>, kPack},
      {message::kIsSortIndexed, &Self::answerForField<&Collection::getSortIndexed, key::kIsIndexed>, kPack},
      {message::kIsSearchIndexed, &Self::answerForField<&Collection::getSortIndexed2, key::kIsIndexed>, kPack},
      {message::kMoveField, &Self::moveField, kPack},
      {message::kCountFields, &Self::answerWith<&Collection::countMasterFields, key::kCount>},
      {message::kGetFieldAt, &Self::getFieldAt, kPack},
      {message::kGetFieldName, &Self::getFieldName, kPack},
      {message::kGetFieldProperty, &Self::answerForField<&Collection::getMasterFieldProperty, key::kFieldProperty>,
       kPack},
      {message::kDescribeFields, &Self::describeFields},
      {message::kGetFieldValues, &Self::getFieldValues, kPack},
      {message::kGetRecordValues, &Self::getRecordValues, kPack},
      {message::kCountByDay, &Self::countByDay, kPack},

      {message::kFillFromSet, &Self::fillFromSet, kPack},
      {message::kSaveToFolder, &Self::saveToFolder, kPack},
      {message::kDeleteFile, &Self::deleteFile, kPack},
  };
  return kMessages;
}

// Takes a getter that fills one value and answers that value under `key`. The value's type is
// deduced from the getter, so an entry in the table is all that a further question of this shape
// needs. With `getTotalCount` and `kCount`, the reply is a pack with the total under `kCount`.
template <auto getter, FourCC key>
HRESULT CSuperCollectionServer::answerWith(const Request& request) {
  // The owner is deduced as well: a pointer to an inherited member has the type of the base class
  // that declares it, not of `ServedSuperCollection`.
  const auto ask = [&]<class Owner, class T>(HRESULT (Owner::*get)(T*)) {
    T value{};
    return SUCCEEDED((collection_.get()->*get)(&value)) ? packs::record(key, value).handOut(request.reply) : E_FAIL;
  };
  return ask(getter);
}

// As `answerWith`, but for getters that first take a field's GUID. A missing field fails the
// request before the getter is called.
template <auto getter, FourCC key>
HRESULT CSuperCollectionServer::answerForField(const Request& request) {
  const auto ask = [&]<class Owner, class T>(HRESULT (Owner::*get)(const GUID&, T*)) {
    // Here `key` is also the template parameter, the one that names the item of the answer. The
    // key of the question is therefore taken from `super_key` in full.
    const auto field = packs::get<GUID>(request.pack, super_key::kField);
    T value{};
    return field && SUCCEEDED((collection_.get()->*get)(*field, &value))
               ? packs::record(key, value).handOut(request.reply)
               : E_FAIL;
  };
  return ask(getter);
}

// Shared by the messages that look up, add and remove a single item, since their members all take
// a catalog and a record and give back an index. Both IDs have to be in the pack. The lookup uses
// the same path although it changes nothing.
template <auto change>
HRESULT CSuperCollectionServer::atItem(const Request& request) {
  int32_t catalogID = 0;
  int32_t recordID = 0;
  int32_t index = 0;
  return packs::read(request.pack, key::kCatalog, &catalogID, key::kRecord, &recordID) &&
                 SUCCEEDED((collection_.get()->*change)(catalogID, recordID, &index))
             ? packs::record(key::kIndex, index).handOut(request.reply)
             : E_FAIL;
}

// ---- Life

CInterfacePtr<CSuperCollectionServer> CSuperCollectionServer::create(IDBManagerServer3* manager, Admission mayOpen) {
  // The stub makes its own collection while it is constructed, so the base object and the
  // listening can be set up only after this line.
  auto stub = makeObject<CSuperCollectionServer>(manager, std::move(mayOpen));
  stub->setBaseObject(static_cast<ISuperCollection*>(stub->collection_.get()));
  // `closed` stops listening for the same five interfaces on the same `ISuperCollection` pointer.
  // An interface that is added to one list has to be added to the other.
  listening::start<INotifySuperCollectionRecords, INotifyTableRecordsSC, INotifyTableLayoutSC, INotifyClosingSC,
                   INotifyDBPropertiesSC>(static_cast<ISuperCollection*>(stub->collection_.get()), stub.get());
  return stub;
}

// Listening stops before the catalogs are removed, so that emptying the collection sends no more
// notices through a stub that is ending.
void CSuperCollectionServer::closed(ISuperCollection* collection) {
  listening::stop<INotifySuperCollectionRecords, INotifyTableRecordsSC, INotifyTableLayoutSC, INotifyClosingSC,
                  INotifyDBPropertiesSC>(collection, this);
  collection->removeAllCatalogs();
  connections_.set(nullptr);
}

// True only if the user may open the catalog and neither its records nor its categories are
// filtered for this user. A filter on categories alone is enough for false, and so is a filter
// that cannot be asked for. Without `mayOpen_` the answer is false for every catalog.
bool CSuperCollectionServer::seesWholeCatalog(IUserInfo* user, int32_t catalogID) const {
  return mayOpen_ && mayOpen_(user, catalogID) &&
         std::ranges::all_of(std::array{LayoutKind::kRecords, LayoutKind::kCategories}, [&](LayoutKind kind) {
           CInterfacePtr<IQuery> hidden;
           // Success with a null query means that nothing is hidden; success with a query means
           // that something is.
           return SUCCEEDED(manager_->getRecordFilter(catalogID, user, kind, hidden.out())) && !hidden;
         });
}

// Turns nobody away: it brings the collection up to date with the user's rights before a request
// goes on. The rights are shared snapshots, compared by pointer, so an unchanged snapshot costs
// one short lock.
bool CSuperCollectionServer::admits(IUserInfo* user) {
  auto rights = remote::presentRights(user);
  {
    const std::scoped_lock guard(rightsLock_);
    if (rights == rights_) return true;
  }
  // Runs without `rightsLock_`, since it calls back into `seesWholeCatalog`, which asks the
  // manager and the admission function. The snapshot was taken before this call, so it is no newer
  // than the rights that are applied here.
  collection_->followRights(user, [&](int32_t catalogID) { return seesWholeCatalog(user, catalogID); });
  const std::scoped_lock guard(rightsLock_);
  // The swap leaves the old snapshot in `rights`, which is declared before the guard and so is
  // released after the lock.
  std::swap(rights, rights_);
  return true;
}

// Succeeds whatever the object offers. While no connection manager is set, `addCatalog` and
// `removeCatalog` refuse requests that name a target; the others do not need one.
HRESULT CSuperCollectionServer::setConnectionManager(IUnknown* manager) {
  connections_.set(queryInterface<IConnectionManager6>(manager));
  return S_OK;
}

HRESULT CSuperCollectionServer::registerClient(const Request& request) {
  return clients_.handleRegistration(request.pack, request.user, request.sender, request.reply);
}

// The new stub shares the manager and the admission function but starts with an empty collection:
// no catalogs, items or order are carried over. It goes out through `newSink` and not as a reply
// pack.
HRESULT CSuperCollectionServer::clone(const Request& request) {
  return CInterfacePtr<IMessageSink>(create(manager_, mayOpen_)).handOut(request.newSink);
}

// ---- Catalogs

HRESULT CSuperCollectionServer::addCatalog(const Request& request) {
  const auto catalogID = packs::get<int32_t>(request.pack, key::kServerCatalog);
  // Two failures with different answers: a request without a catalog gets a plain `E_FAIL`, and a
  // proper request to a stub without a manager gets `kNotConnected`.
  if (!catalogID || !manager_) return catalogID ? fail(AccessError::kNotConnected) : E_FAIL;

  // There are two ways in. With a target, the client already has a collection of this catalog
  // open, and that collection's stub is looked up and joined. Without one, the whole catalog is
  // added, which needs the consent of `mayOpen_` and a user from whom no categories are hidden.
  if (packs::has(request.pack, key::kCollectionTarget)) {
    const auto targetID = packs::get<int32_t>(request.pack, key::kCollectionTarget);
    const auto connections = connections_.get();
    CInterfacePtr<IMessageSink> sink;
    if (!targetID || !connections || FAILED(connections->getTargetSink(*targetID, sink.out()))) return E_FAIL;
    // A target ID can name any kind of stub, so the sink has to prove that it serves a collection.
    const auto records = sink.as<ICollectionServer>();
    if (!records) return fail(RemoteError::kMissingInterface);
    if (FAILED(collection_->addOpenCollection(*catalogID, records, request.user, manager_))) return E_FAIL;
  } else {
    // Nothing here would keep a restricted user's hidden categories out of the records.
    CInterfacePtr<IQuery> hidden;
    // A refusal by `mayOpen_` has been reported by that function, hence the plain `E_FAIL`. If
    // there is no such function, nothing has been reported yet, and `kNotAllowed` is.
    if (!mayOpen_ || !mayOpen_(request.user, *catalogID)) return mayOpen_ ? E_FAIL : fail(AccessError::kNotAllowed);
    if (FAILED(manager_->getRecordFilter(*catalogID, request.user, LayoutKind::kCategories, hidden.out())))
      return E_FAIL;
    if (hidden) return fail(AccessError::kNotAllowed);
    if (FAILED(collection_->addWholeCatalog(*catalogID, request.user, manager_))) return E_FAIL;
  }
  // Follows the change, so that the allowance is applied to the collection with the new catalog in
  // it. `removeCatalog`, `addItems`, `find` for records, `findAll` and `fillFromSet` keep the same
  // order.
  if (FAILED(collection_->keepWithinAllowance(request.user))) return E_FAIL;
  // The flag tells the client that `find` takes queries wrapped under `kQuery`, beside the plain
  // form.
  return packs::record(key::kCatalog, *catalogID, key::kTakesWrappedQueries, true).handOut(request.reply);
}

HRESULT CSuperCollectionServer::removeCatalog(const Request& request) {
  const auto catalogID = packs::get<int32_t>(request.pack, key::kCatalog);
  // Stays at -1 if the request names no target, and then no target is moved.
  int32_t nextTarget = key::kNoTarget;
  if (!catalogID || !packs::readIfPresent(request.pack, key::kCollectionTarget, &nextTarget)) return E_FAIL;
  // The target moves to this stub's channel before the catalog is removed. If the move fails, the
  // catalog is still in the collection.
  if (nextTarget != key::kNoTarget) {
    const auto connections = connections_.get();
    if (!connections || FAILED(connections->moveTargetToChannelOf(this, nextTarget))) return E_FAIL;
  }
  return SUCCEEDED(collection_->removeCatalog(*catalogID)) ? collection_->keepWithinAllowance(request.user) : E_FAIL;
}

// ---- Items

HRESULT CSuperCollectionServer::countItems(const Request& request) {
  // The client tells the last state it knows and gets what has changed since then. One that sends
  // no state is treated as knowing state 0.
  RowChanges changes;
  const auto answer = newRecordPack();
  return answer &&
                 SUCCEEDED(collection_->getRowChanges(packs::find<uint64_t>(request.pack, key::kState).value_or(0),
                                                      &changes)) &&
                 putRowChanges(answer, changes)
             ? answer.handOut(request.reply)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::getRows(const Request& request) {
  const auto items = readPairs(request.pack, key::kItemList);
  uint64_t state = 0;
  // The state comes from the same call as the rows, because a row number means nothing without the
  // state it was counted in. Ranges go out flat: three rows from row 4 are the numbers 4, 3.
  std::vector<RowRange> rows;
  return items && SUCCEEDED(collection_->getRowsOfItems(*items, &state, &rows))
             ? packs::record(key::kState, state, key::kRows, flattenedRows(rows)).handOut(request.reply)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::getItems(const Request& request) {
  uint64_t state = 0;
  std::vector<tRecordRec> items;
  // Rows can be asked for in two ways: as ranges in a state that the client names, or as one first
  // index and count in the present order. The first form fails without a state, since the rows
  // could then not be placed.
  if (packs::has(request.pack, key::kRows)) {
    const auto rows = readRows(request.pack);
    if (!rows || !packs::read(request.pack, key::kState, &state) ||
        FAILED(collection_->getItemsOfRows(state, *rows, &items))) {
      return E_FAIL;
    }
  } else {
    // Neither number may be negative or missing. The state in which the range was read is filled
    // in by the same call and goes into the reply.
    const auto first = request.number(key::kIndex, 0);
    const auto count = request.number(key::kCount, 0);
    if (!first || !count) return E_FAIL;
    items = collection_->getItemRange(*first, *count, &state);
  }
  std::vector<int32_t> numbers;
  for (const tRecordRec& item : items) {
    numbers.push_back(item.catalogID);
    numbers.push_back(item.recordID);
  }
  // The items travel as plain bytes, so the order of bytes has to be fixed here, before the bytes
  // are viewed. Catalog 3 with record 258 becomes 00 00 00 03 00 00 01 02, eight bytes for one
  // item.
  for (int32_t& number : numbers) storeValue(&number, number, ByteOrder::kBig);
  const auto bytes = std::as_bytes(std::span(numbers));
  return packs::record(key::kItems, std::span(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()),
                       key::kState, state)
      .handOut(request.reply);
}

std::optional<std::vector<tRecordRec>> CSuperCollectionServer::readPairs(IPack* pack, FourCC itemKey) {
  std::vector<int32_t> numbers;
  if (!packs::read(pack, itemKey, &numbers)) return std::nullopt;
  std::vector<tRecordRec> pairs;
  // Five numbers give two pairs. Adding 1 to `i`, instead of taking 1 from the size, keeps an
  // empty list from wrapping around; it gives an empty vector, while a missing list gives
  // `nullopt`.
  for (size_t i = 0; i + 1 < numbers.size(); i += 2) pairs.push_back({numbers[i], numbers[i + 1]});
  return pairs;
}

HRESULT CSuperCollectionServer::addItems(const Request& request) {
  CInterfacePtr<IProgress> progress;
  int32_t added = 0;
  const auto pairs = readPairs(request.pack, key::kItemList);
  // The progress link to the sender is made first, so nothing is added if it fails. It is not put
  // into `progress_`, so `cancel` does not reach it.
  if (!pairs || !remote::createProgressServer(request.sender, &progress) ||
      FAILED(collection_->addAssetTagsByIDWithProgress(pairs->data(), static_cast<int32_t>(pairs->size()), &added,
                                                       progress)) ||
      FAILED(collection_->keepWithinAllowance(request.user))) {
    return E_FAIL;
  }
  return packs::record(key::kCount, added).handOut(request.reply);
}

HRESULT CSuperCollectionServer::removeItems(const Request& request) {
  const auto pairs = readPairs(request.pack, key::kItemList);
  return pairs ? collection_->removeAssetTagsByID(pairs->data(), static_cast<int32_t>(pairs->size())) : E_FAIL;
}

HRESULT CSuperCollectionServer::moveItem(const Request& request) {
  int32_t from = 0;
  int32_t to = 0;
  return packs::read(request.pack, key::kFrom, &from, key::kTo, &to) ? collection_->moveAssetTag(from, to) : E_FAIL;
}

HRESULT CSuperCollectionServer::moveItems(const Request& request) {
  const auto items = readPairs(request.pack, key::kItemList);
  tRecordRec staying;
  // `kCatalog` and `kRecord` name the item that stays where it is, and the list names those that
  // move. Both parts are required.
  return items && packs::read(request.pack, key::kCatalog, &staying.catalogID, key::kRecord, &staying.recordID)
             ? collection_->moveItems(*items, staying)
             : E_FAIL;
}

template <bool ofCategories>
HRESULT CSuperCollectionServer::find(const Request& request) {
  // The mode is checked against the range of `tQueryCombine` before it is cast; a number outside
  // fails the request.
  const auto mode = request.number(key::kCombination, 0, static_cast<int32_t>(tQueryCombine::kExtend));
  const auto list = packs::listPacks(packs::getPack(request.pack, key::kQueries));
  if (!mode || !list) return E_FAIL;
  CListOf<tQueryRec> queries;
  for (const auto& item : *list) {
    const auto catalogID = packs::get<int32_t>(item, key::kCatalog);
    // Each catalog's collection sees to what its user may see.
    const auto query =
        remote::loadQuery(packs::has(item, key::kQuery) ? packs::getPack(item, key::kQuery) : item, nullptr, nullptr);
    // One unreadable query fails the whole request. The collection has not been touched at this
    // point, so its items stay as they were.
    if (!catalogID || !query) return E_FAIL;
    queries.append({*catalogID, query});
  }
  // A search for categories answers no count and does not go through the allowance.
  if (ofCategories) return collection_->findCategories(queries, static_cast<tQueryCombine>(*mode));
  return SUCCEEDED(collection_->findRecords(queries, static_cast<tQueryCombine>(*mode))) &&
                 SUCCEEDED(collection_->keepWithinAllowance(request.user))
             ? answerWith<&ServedSuperCollection::getItemCount, key::kCount>(request)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::findAll(const Request& request) {
  return SUCCEEDED(collection_->findAllRecords()) && SUCCEEDED(collection_->keepWithinAllowance(request.user))
             ? answerWith<&ServedSuperCollection::getItemCount, key::kCount>(request)
             : E_FAIL;
}

// ---- Sorting

HRESULT CSuperCollectionServer::setDirection(const Request& request) {
  const auto direction = request.number(key::kDirection, 0, 1);
  return direction ? collection_->setSortDirection(static_cast<SortDirection>(*direction)) : E_FAIL;
}

HRESULT CSuperCollectionServer::sort(const Request& request) {
  const auto field = packs::get<GUID>(request.pack, key::kField);
  return field ? collection_->sortByField(*field) : E_FAIL;
}

HRESULT CSuperCollectionServer::sortWithProgress(const Request& request) {
  CInterfacePtr<IProgress> progress;
  const auto field = packs::get<GUID>(request.pack, key::kField);
  if (!field || !remote::createProgressServer(request.sender, &progress)) return E_FAIL;
  // The sort keeps this thread busy, so `cancel` comes in on another one and finds the progress
  // here. The guard clears it on success and on failure alike.
  progress_.set(progress);
  const ScopeGuard done([&] { progress_.set(nullptr); });
  // A cancelled sort is not a failure: the call succeeds and the reply says so under `kCancelled`.
  bool cancelled = false;
  return SUCCEEDED(collection_->sortByFieldCancellable(*field, progress, &cancelled))
             ? packs::record(key::kCancelled, cancelled).handOut(request.reply)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::cancel(const Request&) {
  const auto running = progress_.get();
  // The sort may have ended before the message arrived, so having nothing to cancel counts as
  // success. `running` keeps its own reference, so the progress stays alive if the sort ends
  // during this call.
  if (!running) return S_OK;
  const auto progress = running.as<IProgress2>();
  return progress ? progress->cancel() : fail(RemoteError::kMissingInterface);
}

HRESULT CSuperCollectionServer::getSorting(const Request& request) {
  SortMode mode{};
  GUID field{};
  SortDirection direction{};
  // Mode, field and direction are read in one call, so that a sort on another thread cannot slip
  // in between separate questions and mix two orders.
  return SUCCEEDED(collection_->getSorting(&mode, &field, &direction))
             ? packs::record(key::kSortMode, mode, key::kField, field, key::kDirection, direction)
                   .handOut(request.reply)
             : E_FAIL;
}

// One step of a merge that `beginMerge` opens and `endMerge` closes. The client drives the loop:
// it goes by `kHasMore` and `kCancelled` in the reply to see whether another step is due.
HRESULT CSuperCollectionServer::mergeStep(const Request& request) {
  int32_t merged = 0;
  bool more = false;
  bool cancelled = false;
  return SUCCEEDED(collection_->mergeStepCancellable(&merged, &more, &cancelled))
             ? packs::record(key::kCount, merged, key::kHasMore, more, key::kCancelled, cancelled)
                   .handOut(request.reply)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::endMerge(const Request& request) {
  // There is no default: a request that does not say whether to apply the merge fails and leaves
  // it open.
  const auto apply = packs::get<bool>(request.pack, key::kApply);
  return apply ? collection_->endMerge(*apply) : E_FAIL;
}
