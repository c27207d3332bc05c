// Life, finds, order and membership.
#include "access/collections/remote/collection_client.h"

#include "access/collections/remote/collection_protocol.h"
#include "access/remote/category_protocol.h"
#include "access/remote/progress_link.h"
#include "base/memory/handle.h"
#include "base/values/id_list_access.h"

namespace message = collection_message;
namespace key = collection_key;

namespace {

template <class T, class Value>
void setOptional(T* target, const Value& value) {
  if (target) *target = static_cast<T>(value);
}

std::span<const int32_t> arrayOf(const int32_t* ids, int32_t count) {
  return {ids, static_cast<size_t>(ids ? std::max(count, 0) : 0)};
}

/// How much the caller takes, as the stub expects it.
int32_t roomFor(const int32_t* fields, const int32_t* count) { return !count ? 0 : fields ? *count : -1; }

/// A field array keeps the count that its caller gave.
bool takeFields(IPack* answer, FourCC countKey, FourCC fieldsKey, int32_t* fields, int32_t* count) {
  if (!count) return true;
  if (!fields) return packs::read(answer, countKey, count);
  std::vector<int32_t> given;
  if (!packs::readIfPresent(answer, fieldsKey, &given)) return false;
  std::copy_n(given.begin(), std::clamp<int64_t>(*count, 0, std::ssize(given)), fields);
  return true;
}

}  // namespace

CCollectionClient::CCollectionClient(bool holdsCategories)
    : CGDBObject("CollectionClient"), CollectionProxy(AccessError::kNoTarget), holdsCategories_(holdsCategories) {}

void* CCollectionClient::findInterface(const IID& iid) {
  return com_detail::matchFirst<ICollection, ICollection2, IMessageClient, IMessageSink, ISetCache, IUpdateSource,
                                IEnterpriseCollection, IDBCategories, IDBCategories2, IGetBaseObject, ICollection4,
                                ICategoryCollectionProxy, IReadingOrder, IWholeRecordsAhead, ISharedCategories>(this,
                                                                                                                iid);
}

// ---- Life

HRESULT CCollectionClient::attachTarget(ITarget* target) {
  if (!target) return fail(RemoteError::kAlreadyRegistered);
  return SUCCEEDED(setTarget(target, message::kRegistration)) ? startNotifications() : E_FAIL;
}

HRESULT CCollectionClient::setHoldsCategories() {
  holdsCategories_ = true;
  return S_OK;
}

HRESULT CCollectionClient::getBaseObject(IUnknown** object) {
  const auto target = requireTarget();
  return target ? target.handOut(object) : E_FAIL;
}

HRESULT CCollectionClient::close() {
  if (!requireTarget()) return E_FAIL;
  if (closed_.exchange(true)) return S_OK;
  stopNotifications();
  const HRESULT result = tell(message::kClose);
  ahead_.forgetAll();
  hasClosed();
  return result;
}

void CCollectionClient::finalRelease() { releaseTarget(); }

HRESULT CCollectionClient::clone(ICollection** collection) {
  if (!collection) return fail(AccessError::kNullResult);
  *collection = nullptr;
  const Answer answer = ask(message::kClone);
  if (!answer) return E_FAIL;
  if (!answer.target) return fail(AccessError::kNotConnected);
  const auto copy = makeObject<CCollectionClient>(holdsCategories_);
  return SUCCEEDED(copy->attachTarget(answer.target)) ? copy.handOut(collection) : E_FAIL;
}

// ---- Finding

bool CCollectionClient::announcesTrees() {
  if (serverVersion_ == kUnknown) {
    const ErrorSilencer oldServersDoNotKnowThis;
    int32_t version = 0;
    fetch(message::kGetVersion, {}, key::kVersion, &version);
    serverVersion_ = version;
  }
  return serverVersion_ >= message::kProtocolVersion;
}

template <class Find>
HRESULT CCollectionClient::findAndTell(const Find& find) {
  const uint32_t before = resets_;
  if (FAILED(find())) return E_FAIL;
  if (holdsCategories_) {
    if (!announcesTrees()) categoryTreeReset();
    return S_OK;
  }
  int32_t count = 0;
  if (FAILED(getCount(&count))) return E_FAIL;
  return before == resets_ ? collectionChanged(count) : S_OK;
}

HRESULT CCollectionClient::findAllInMasterCategory(const CXString* masterCategory) {
  return findAndTell([&] { return CCollectionLocal::findAllInMasterCategory(masterCategory); });
}

HRESULT CCollectionClient::findByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) {
  return findAndTell([&] { return CCollectionLocal::findByQueryInMasterCategory(query, masterCategory); });
}

HRESULT CCollectionClient::narrowByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) {
  return findAndTell([&] { return CCollectionLocal::narrowByQueryInMasterCategory(query, masterCategory); });
}

HRESULT CCollectionClient::extendByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) {
  return findAndTell([&] { return CCollectionLocal::extendByQueryInMasterCategory(query, masterCategory); });
}

HRESULT CCollectionClient::find(int32_t code, const Body& request) {
  const uint64_t asked = generation();
  int32_t count = 0;
  if (FAILED(fetch(code, request, key::kCount, &count))) return E_FAIL;
  keepCount(asked, count);
  return S_OK;
}

HRESULT CCollectionClient::find(int32_t code, IQuery* query, const CXString* masterCategory) {
  if (!query) return fail(AccessError::kBadArgument);
  const auto request = packs::save(query);
  if (request && masterCategory && !packs::put(request, key::kMasterCategory, *masterCategory)) return E_FAIL;
  return find(code, request);
}

HRESULT CCollectionClient::doFindAll(const CXString* masterCategory) {
  return find(message::kFindAll, packs::record(key::kAnnounces, true, key::kMasterCategory,
                                               masterCategory ? *masterCategory : CXString()));
}

HRESULT CCollectionClient::doFindByQuery(IQuery* query, const CXString* masterCategory) {
  return find(message::kFind, query, masterCategory);
}

HRESULT CCollectionClient::doNarrowByQuery(IQuery* query, const CXString* masterCategory) {
  return find(message::kNarrow, query, masterCategory);
}

HRESULT CCollectionClient::doExtendByQuery(IQuery* query, const CXString* masterCategory) {
  return find(message::kExtend, query, masterCategory);
}

HRESULT CCollectionClient::doGetCount(int32_t* count) { return fetch(message::kCount, {}, key::kCount, count); }

// ---- Order

HRESULT CCollectionClient::doEnableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) {
  return tell(message::kEnableSorting,
              packs::record(key::kExclusive, exclusive, key::kFields, arrayOf(fieldIDs, count)));
}

HRESULT CCollectionClient::doDisableSorting(const int32_t* fieldIDs, int32_t count) {
  // The empty list stands for all fields.
  if (fieldIDs && count <= 0) return requireTarget() ? S_OK : E_FAIL;
  return tell(message::kDisableSorting, packs::record(key::kFields, arrayOf(fieldIDs, count)));
}

HRESULT CCollectionClient::doGetSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted,
                                              int32_t* sortedCount) {
  if ((enabled && !enabledCount) || (sorted && !sortedCount)) return fail(RemoteError::kNotAListener);
  const Answer answer =
      ask(message::kGetSortingFields, packs::record(key::kEnabledCount, roomFor(enabled, enabledCount),
                                                    key::kSortedCount, roomFor(sorted, sortedCount)));
  return toResult(answer && takeFields(answer.pack, key::kEnabledCount, key::kEnabled, enabled, enabledCount) &&
                  takeFields(answer.pack, key::kSortedCount, key::kSorted, sorted, sortedCount));
}

HRESULT CCollectionClient::doSortByField(int32_t fieldID) {
  return tell(message::kSortByField, packs::record(key::kField, fieldID));
}

HRESULT CCollectionClient::doSetSortDirection(SortDirection direction) {
  return tell(message::kSetDirection, packs::record(key::kDirection, direction));
}

HRESULT CCollectionClient::doUnsort() { return tell(message::kUnsort); }

HRESULT CCollectionClient::doFreezeSortOrder() { return tell(message::kFreezeOrder); }

HRESULT CCollectionClient::doGetSortState(SortMode* mode, int32_t* fieldID, SortDirection* direction) {
  Sorting sorting;
  if (FAILED(fetch(message::kGetSorting, {}, key::kSortMode, &sorting.mode, key::kField, &sorting.field,
                   key::kDirection, &sorting.direction))) {
    return E_FAIL;
  }
  setOptional(mode, sorting.mode);
  setOptional(fieldID, sorting.field);
  setOptional(direction, sorting.direction);
  return S_OK;
}

HRESULT CCollectionClient::getSorting(SortMode* mode, int32_t* fieldID, SortDirection* direction) {
  Sorting sorting{.generation = generation()};
  std::unique_lock guard(sortingLock_);
  const bool isKnown = sorting_ && sorting_->generation == sorting.generation;
  if (isKnown) sorting = *sorting_;
  guard.unlock();

  if (!isKnown) {
    if (FAILED(doGetSortState(&sorting.mode, &sorting.field, &sorting.direction))) return E_FAIL;
    guard.lock();
    sorting_ = sorting;
  }
  setOptional(mode, sorting.mode);
  setOptional(fieldID, sorting.field);
  setOptional(direction, sorting.direction);
  return S_OK;
}

// ---- Positions

HRESULT CCollectionClient::getTableName(CXString* name) {
  return name ? fetch(message::kGetTableName, {}, key::kTableName, name) : fail(AccessError::kBadArgument);
}

HRESULT CCollectionClient::doGetCurrentPosition(int32_t* position) {
  return fetch(message::kGetPosition, {}, key::kPosition, position);
}

HRESULT CCollectionClient::doSetCurrentPosition(int32_t position) {
  return tell(message::kSetPosition, packs::record(key::kPosition, position));
}

HRESULT CCollectionClient::doContainsRecord(int32_t recordID, bool* found) {
  return fetch(message::kContains, packs::record(key::kRecordID, recordID), key::kFound, found);
}

HRESULT CCollectionClient::getRecordPosition(int32_t recordID, int32_t* position, bool* found) {
  int32_t place = kNoPosition;
  bool isHere = false;
  if (FAILED(fetch(message::kGetRecordPosition, packs::record(key::kRecordID, recordID), key::kPosition, &place,
                   key::kFound, &isHere))) {
    return E_FAIL;
  }
  setOptional(position, place);
  setOptional(found, isHere);
  return S_OK;
}

// ---- Members

HRESULT CCollectionClient::addRecord(int32_t recordID, int32_t* position, bool* added) {
  setOptional(position, kNoPosition);
  const Answer answer = ask(message::kAddRecord, packs::record(key::kRecordID, recordID));
  if (!answer) return afterChanging(E_FAIL);
  setOptional(position, packs::find<int32_t>(answer.pack, key::kIndex).value_or(kNoPosition));
  setOptional(added, packs::find<int32_t>(answer.pack, key::kHoldsRecord).value_or(0) != 0);
  return afterChanging(S_OK);
}

HRESULT CCollectionClient::changeMembers(int32_t code, const Body& request, int32_t* changedCount,
                                         IMessageSink* progress) {
  const Answer answer = ask(code, request, progress);
  const bool read = answer && (!changedCount || packs::read(answer.pack, key::kCount, changedCount));
  return afterChanging(toResult(read));
}

HRESULT CCollectionClient::addRecordsWithProgress(const int32_t* ids, int32_t count, int32_t* addedCount,
                                                  IProgress* progress) {
  CInterfacePtr<IMessageSink> reports;
  if (!remote::createProgressClient(progress, &reports)) return E_FAIL;
  return findAndTell([&] {
    return changeMembers(message::kAddRecords, packs::record(key::kRecordIDs, arrayOf(ids, count)), addedCount,
                         reports);
  });
}

HRESULT CCollectionClient::removeRecords(const int32_t* ids, int32_t count, int32_t* removedCount) {
  return changeMembers(message::kRemoveRecords, packs::record(key::kRecordIDs, arrayOf(ids, count)), removedCount);
}

HRESULT CCollectionClient::removeRecordsAt(int32_t start, int32_t count, int32_t* removedCount) {
  return changeMembers(message::kRemoveRange, packs::record(key::kPosition, start, key::kCount, count), removedCount);
}

HRESULT CCollectionClient::moveRecord(int32_t fromPosition, int32_t toPosition) {
  return afterReordering(
      tell(message::kMove, packs::record(key::kPosition, fromPosition, key::kTargetPosition, toPosition)));
}

HRESULT CCollectionClient::moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) {
  int32_t from = kNoPosition;
  const HRESULT result =
      fetch(message::kMoveByID, packs::record(key::kRecordID, recordID, key::kTargetPosition, toPosition),
            key::kEarlierPosition, &from);
  setOptional(fromPosition, from);
  return afterReordering(result);
}

// ---- Categories

HRESULT CCollectionClient::findOrCreateCategory(int32_t parentID, const CXString& name, int32_t* id, bool* created) {
  namespace item = category_key;
  const auto request = packs::record(item::kParentID, parentID, item::kName, name, item::kExisting, true);
  CInterfacePtr<IPack> reply;
  if (!request || FAILED(askForCategories(category_message::kAdd, request, reply.out()))) return E_FAIL;
  *created = !packs::has(reply, item::kExisting);
  return toResult(packs::read(reply, item::kID, id));
}

HRESULT CCollectionClient::findOrCreateFolderCategory(int32_t parentID, const CXString& folder, const CXString& name,
                                                      int32_t* id, bool* created) {
  namespace item = category_key;
  const auto request =
      packs::record(item::kParentID, parentID, item::kPath, folder, item::kName, name, item::kExisting, true);
  CInterfacePtr<IPack> reply;
  if (!request || FAILED(askForCategories(category_message::kAddFolder, request, reply.out()))) return E_FAIL;
  *created = !packs::has(reply, item::kExisting);
  return toResult(packs::read(reply, item::kID, id));
}

HRESULT CCollectionClient::askForCategories(int32_t code, IPack* request, IPack** reply) {
  if (code == category_message::kExport) return getCollectionCategories(1, reply);
  const Answer answer = ask(code, request ? Body(request) : Body());
  if (!answer) return E_FAIL;
  return reply ? answer.pack.handOut(reply) : S_OK;
}

HRESULT CCollectionClient::getCollectionCategories(int32_t kind, IPack** pack) {
  const Answer answer = ask(category_message::kExport, packs::record(key::kFiltered, kind != 0));
  return answer ? answer.pack.handOut(pack) : E_FAIL;
}

HRESULT CCollectionClient::makeMasterCategory(int32_t id) {
  return tell(category_message::kMakeMaster, packs::record(category_key::kID, id));
}

HRESULT CCollectionClient::findCategoryIDs(IQuery* query, int32_t flags, MemoryHandle** ids) {
  if (!query || !ids) return fail(AccessError::kBadArgument);
  *ids = nullptr;
  const auto request = packs::save(query);
  if (request && !packs::put(request, key::kFlags, flags)) return E_FAIL;
  std::vector<int32_t> found;
  if (FAILED(fetch(message::kFindCategories, request, key::kCategoryIDs, &found))) return E_FAIL;
  *ids = OwnedHandle::copyOf({reinterpret_cast<const uint8_t*>(found.data()), found.size() * sizeof(int32_t)}).detach();
  return toResult(*ids != nullptr);
}
