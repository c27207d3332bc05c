// The messages that the stub of a collection takes, all but those that read records.
#include "access/collections/remote/collection_server.h"

#include "access/collections/remote/collection_protocol.h"
#include "access/notify/listening.h"
#include "access/remote/category_protocol.h"
#include "access/remote/progress_link.h"
#include "access/remote/query_pack.h"
#include "access/remote/remote_error.h"
#include "base/memory/handle.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/database/filtered_collection.h"
#include "interfaces/fields/table_names.h"

namespace message = collection_message;
namespace key = collection_key;

namespace {

/// The records of the collection, once more for each order that it keeps ready.
std::optional<int64_t> countHeld(ICollection* collection) {
  int32_t size = 0;
  int32_t orders = 0;
  int32_t readyOrders = 0;
  if (FAILED(collection->getCount(&size)) ||
      FAILED(collection->getSortingFields(nullptr, &orders, nullptr, &readyOrders))) {
    return std::nullopt;
  }
  // 1000 records with 2 enabled orders count as 1000 * (1 + 2) = 3000. The 64-bit one widens the
  // product, which could overflow 32 bits in a large collection with many orders.
  return size * (int64_t{1} + orders);
}

}  // namespace

// Ties each message code to its handler. The handlers marked kPack read request.pack without
// testing it for null; findAll is not marked, so it has to test the pack itself before reading. A
// new handler that reads its pack needs the mark or such a test.
std::span<const CCollectionServer::Message> CCollectionServer::messages() const {
  using enum Takes;
  using Self = CCollectionServer;
  using Plain = ICollection;
  using InMaster = ICollection2;
  // Static because the returned span points into the table and outlives this call.
  static constexpr Message kMessages[] = {
      {message::kRegistration, &Self::registerClient, kPack},
      {message::kGetVersion, &Self::getVersion},
      {message::kClone, &Self::clone},
      {message::kClose, &Self::closeOnRequest},

      {message::kFindAll, &Self::findAll},
      {message::kFind, &Self::findByQuery<&Plain::findByQuery, &InMaster::findByQueryInMasterCategory>, kPack},
      {message::kNarrow, &Self::findByQuery<&Plain::narrowByQuery, &InMaster::narrowByQueryInMasterCategory>, kPack},
      {message::kExtend, &Self::findByQuery<&Plain::extendByQuery, &InMaster::extendByQueryInMasterCategory>, kPack},
      {message::kFindCategories, &Self::findCategories, kPack},
      {message::kCount, &Self::count},

      {message::kEnableSorting, &Self::enableSorting, kPack},
      {message::kDisableSorting, &Self::disableSorting, kPack},
      {message::kGetSortingFields, &Self::getSortingFields, kPack},
      {message::kSortByField, &Self::sortByField, kPack},
      {message::kSetDirection, &Self::setDirection, kPack},
      {message::kUnsort, &Self::unsort},
      {message::kFreezeOrder, &Self::freezeOrder},
      {message::kGetSorting, &Self::getSorting},

      {message::kGetTableName, &Self::getTableName},
      {message::kGetPosition, &Self::getPosition},
      {message::kSetPosition, &Self::setPosition, kPack},
      {message::kGetRecord, &Self::getRecord, kPack},
      {message::kGetCurrentRecord, &Self::stepAndRead<&Plain::getCurrentRecord>, kPack},
      {message::kGetNextRecord, &Self::stepAndRead<&Plain::nextRecord>, kPack},
      {message::kGetPreviousRecord, &Self::stepAndRead<&Plain::previousRecord>, kPack},
      {message::kContains, &Self::contains, kPack},
      {message::kGetRecordPosition, &Self::getRecordPosition, kPack},
      {message::kGetIDs, &Self::getIDs, kPack},
      {message::kGetIDRange, &Self::getIDRange, kPack},
      {message::kPrefetch, &Self::prefetch, kPack},

      {message::kAddRecord, &Self::addRecord, kPack},
      {message::kAddRecords, &Self::addRecords, kPack},
      {message::kRemoveRecords, &Self::removeRecords, kPack},
      {message::kRemoveRange, &Self::removeRange, kPack},
      {message::kMove, &Self::move, kPack},
      {message::kMoveByID, &Self::moveByID, kPack},

      {category_message::kExport, &Self::exportCategories, kPack},
      {category_message::kAdd, &Self::changeCategories<category_message::kAdd>, kPack},
      {category_message::kAddRelated, &Self::changeCategories<category_message::kAddRelated>, kPack},
      {category_message::kAddNumbered, &Self::changeCategories<category_message::kAddNumbered>, kPack},
      {category_message::kAddFolder, &Self::changeCategories<category_message::kAddFolder>, kPack},
      {category_message::kAddURI, &Self::changeCategories<category_message::kAddURI>, kPack},
      {category_message::kDelete, &Self::changeCategories<category_message::kDelete>, kPack},
      {category_message::kMove, &Self::changeCategories<category_message::kMove>, kPack},
      {category_message::kMakeOrdinary, &Self::changeCategories<category_message::kMakeOrdinary>, kPack},
      {category_message::kMakeRelated, &Self::changeCategories<category_message::kMakeRelated>, kPack},
      {category_message::kMakeNumbered, &Self::changeCategories<category_message::kMakeNumbered>, kPack},
      {category_message::kMakeFolder, &Self::changeCategories<category_message::kMakeFolder>, kPack},
      {category_message::kMakeURI, &Self::changeCategories<category_message::kMakeURI>, kPack},
      {category_message::kMakeMaster, &Self::changeCategories<category_message::kMakeMaster>, kPack},
      {category_message::kRename, &Self::changeCategories<category_message::kRename>, kPack},
  };
  return kMessages;
}

// ---- Life

HRESULT CCollectionServer::initialize(const PartContext& context) {
  // Has to come before setBaseObject, which takes the user, the catalog and the table name from
  // this context.
  context_ = context;
  return S_OK;
}

// Brings the collection's permission filter in line with the user's present rights. The user must
// first be admitted again by the catalog; a refusal fails the call before anything is changed.
// Without a catalog or a user there is nothing to follow, which counts as success.
HRESULT CCollectionServer::followRights(IUserInfo* user) {
  if (!context_.catalog || !user) return S_OK;
  if (FAILED(context_.catalog->admit(user))) return E_FAIL;
  const auto rights = remote::presentRights(user);
  // Held from the comparison to the storing of the new rights, so that two calls can't interleave
  // and clone can't copy the context halfway through a change.
  const std::scoped_lock guard(rightsLock_);
  if (rights == context_.rights) return S_OK;
  const auto filtered = served().as<IFilteredCollection>();
  CInterfacePtr<IQuery> filter;
  if (FAILED(context_.catalog->getUserFilter(user, context_.tableName, filter.out())) ||
      (filtered && FAILED(filtered->setPermissionQuery(filter)))) {
    return E_FAIL;
  }
  // Stored last: if fetching or setting the filter failed, the old rights remain, the comparison
  // above still finds a difference, and the next call tries again.
  context_.rights = rights;
  return S_OK;
}

// Reaches the stubs that setBaseObject put on the catalog's idle list, which are those of category
// collections. No client waits for an answer here, so errors are silenced and only the result
// tells of a failure.
HRESULT CCollectionServer::onIdle(bool* /*moreWork*/) {
  const ErrorSilencer whoIsRefusedLosesTheCatalog;
  return followRights(context_.user);
}

bool CCollectionServer::holdsCategories() const { return context_.tableName == table_name::kCategories; }

// Takes the collection to serve, once in the life of the stub. The interfaces are checked first,
// then the allowance is charged, and only then is the object handed to the base class and listened
// to, so a collection that exceeds the user's allowance is never served.
HRESULT CCollectionServer::setBaseObject(IUnknown* object) {
  if (!object) return fail(AccessError::kBadArgument);
  const auto collection = queryInterface<ICollection>(object);
  if (!collection || !queryInterface<IUpdateSource>(object)) return fail(RemoteError::kMissingInterface);
  // The exchange tests and sets the flag in one step, so of two calls only one gets on. The flag
  // stays set when a later step fails; such a stub can't be given another object and has to be
  // replaced.
  if (wasServing_.exchange(true)) return fail(RemoteError::kAlreadyRegistered);
  const auto held = countHeld(collection);
  if (!held || !heldRecords_.set(context_.user, *held)) return E_FAIL;
  if (FAILED(Stub::setBaseObject(object)) ||
      !listening::start<INotifyClosing, INotifyCollectionRecords, INotifyCollectionSorting, INotifyDBCategories>(
          object, this)) {
    return E_FAIL;
  }
  if (context_.catalog && holdsCategories()) {
    // closed() takes the listener off again. If it ran before this addition, it found nothing to
    // remove and the listener would stay on the list, hence the second look at served() after
    // adding.
    context_.catalog->idleParts().addListener(this);
    if (!served()) stopIdling();  // The catalog may have closed meanwhile.
  }
  return S_OK;
}

void CCollectionServer::stopIdling() {
  if (context_.catalog) context_.catalog->idleParts().removeListener(static_cast<INotifyIdle*>(this));
}

HRESULT CCollectionServer::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                                         IMessageSink** newSink) {
  // closed() leaves this flag set, so the test turns away messages that come before setBaseObject,
  // not those that come after closing.
  if (!wasServing_) return fail(AccessError::kNoTarget);
  return Stub::handleMessage(user, code, request, sender, reply, newSink);
}

// Undoes setBaseObject. Listening ends before the collection is closed, so that its closing notice
// doesn't come back to this stub, and the allowance is given back last. The collection may be
// closed already, which is why errors are silenced and the result of close() is ignored.
void CCollectionServer::closed(ICollection* collection) {
  const ErrorSilencer mayHaveClosedByItself;
  stopIdling();
  listening::stop<INotifyClosing, INotifyCollectionRecords, INotifyCollectionSorting, INotifyDBCategories>(collection,
                                                                                                           this);
  collection->close();
  heldRecords_.clear();
}

HRESULT CCollectionServer::closeOnRequest(const Request&) {
  close();
  return S_OK;
}

HRESULT CCollectionServer::registerClient(const Request& request) {
  return clients_.handleRegistration(request.pack, request.user, request.sender, request.reply);
}

HRESULT CCollectionServer::getVersion(const Request& request) {
  return packs::record(key::kVersion, message::kProtocolVersion).handOut(request.reply);
}

// Gives the copy a stub of its own, which goes back to the client as the new sink. The copy is
// charged to the user's allowance like any other collection, since setBaseObject counts it, so
// cloning can fail for a collection that was itself within bounds.
HRESULT CCollectionServer::clone(const Request& request) {
  CInterfacePtr<ICollection> copy;
  if (FAILED(request.object->clone(copy.out()))) return E_FAIL;
  const auto stub = makeObject<CCollectionServer>();
  PartContext context;
  {
    // followRights writes the rights under this lock. It is held for the copying alone and
    // released before the new stub is set up.
    const std::scoped_lock guard(rightsLock_);
    context = context_;
  }
  // The new stub shares catalog, user, table and rights with this one, but not the owner target.
  context.ownerTarget = nullptr;
  if (SUCCEEDED(stub->initialize(context)) && SUCCEEDED(stub->setBaseObject(copy)))
    return stub.handOut(request.newSink);
  // No client has received the copy at this point, so nobody else would close it.
  copy->close();
  return E_FAIL;
}

// Without a catalog there is no database to hand out, so findCategories, which relies on this,
// fails as well.
HRESULT CCollectionServer::getDatabase(IDatabase** database) {
  return context_.catalog ? context_.catalog->getDatabase(database) : HRESULT{fail(AccessError::kNoTarget)};
}

HRESULT CCollectionServer::getCollection(ICollection** collection) {
  const auto serving = served();
  return serving ? serving.handOut(collection) : HRESULT{fail(AccessError::kNoTarget)};
}

// ---- Finding

HRESULT CCollectionServer::count(const Request& request) {
  // Also the last step of findAll and findByQuery, whose clients thus get the new number of
  // records in the answer to the find itself.
  int32_t count = 0;
  return SUCCEEDED(request.object->getCount(&count)) ? packs::record(key::kCount, count).handOut(request.reply)
                                                     : E_FAIL;
}

// Runs a query for all records of the table through the catalog, which leaves those that the user
// may see. Success with a null `ids` means that the catalog gave no list, so callers must tell
// this apart from an empty list.
HRESULT CCollectionServer::getVisibleRecords(IIDList** ids) const {
  *ids = nullptr;
  const auto all = newQuery(context_.tableName);
  CInterfacePtr<IUnsortedIDList> visible;
  if (!context_.catalog || !all || FAILED(all->setQueryType(QueryType::kAllRecords)) ||
      FAILED(context_.catalog->findVisibleRecords(context_.user, all, visible.out()))) {
    return E_FAIL;
  }
  const auto found = visible ? id_lists::read(visible) : std::nullopt;
  // Without `found` there are two cases: no list at all is a success, a list that couldn't be read
  // is a failure.
  return found ? newIDList(*found).handOut(ids) : toResult(!visible);
}

// Without a catalog the query stays as it is, and the call succeeds.
HRESULT CCollectionServer::limitQuery(IUserInfo* user, IQuery* query) {
  return context_.catalog ? context_.catalog->limitQuery(user, query) : S_OK;
}

// Counts the collection anew and charges the result to the user. Handlers call it after a change,
// because only then is the size known. An overrun is not rolled back to the earlier content: the
// collection is emptied, its sorting is dropped and the request fails, so the client has to expect
// an empty collection after such an error.
HRESULT CCollectionServer::keepWithinAllowance(IUserInfo* user) {
  const auto collection = served();
  if (!collection) return fail(AccessError::kNoTarget);
  const auto held = countHeld(collection);
  if (!held) return E_FAIL;
  if (heldRecords_.set(user, *held)) return S_OK;
  // The charge is dropped along with the records. An empty collection would count as 0 * (1 +
  // orders) = 0 anyway, however many orders it keeps.
  heldRecords_.clear();
  const auto nothing = newQuery(context_.tableName);
  if (nothing && SUCCEEDED(nothing->setQueryType(QueryType::kNoRecords))) collection->findByQuery(nothing);
  collection->disableSorting(nullptr, 0);
  return E_FAIL;
}

// Works without a pack, in which case no master category applies and nothing is announced.
HRESULT CCollectionServer::findAll(const Request& request) {
  CXString master;
  const auto finder = request.object.as<ICollection3>();
  if (!finder) return fail(RemoteError::kMissingInterface);
  if (request.pack && !packs::readIfPresent(request.pack, key::kMasterCategory, &master)) return E_FAIL;
  // Only the presence of the key counts; its value is not read.
  const bool announces = request.pack && packs::has(request.pack, key::kAnnounces);
  const bool found = SUCCEEDED(finder->findAllInMasterCategoryEx(master.isEmpty() ? nullptr : &master, announces));
  // The allowance is checked before counting, because an overrun empties the collection and must
  // end in an error rather than in a count.
  return found && SUCCEEDED(keepWithinAllowance(request.user)) ? count(request) : E_FAIL;
}

// One body for finding, narrowing and extending, which differ only in the two member functions
// given as template arguments. The second is used when the request names a master category and the
// collection offers ICollection2, the first otherwise.
template <auto find, auto findInMaster>
HRESULT CCollectionServer::findByQuery(const Request& request) {
  const auto query = remote::loadQuery(request.pack, context_.catalog, request.user);
  CXString master;
  if (!query || !packs::readIfPresent(request.pack, key::kMasterCategory, &master)) return E_FAIL;

  // Set for the length of this call when the collection holds categories, and put back on every
  // return. For other tables the current value is assigned to itself, so nothing changes.
  const ScopedValue choosing(choosing_, holdsCategories() ? this : choosing_);
  const auto limited = master.isEmpty() ? nullptr : request.object.template as<ICollection2>();
  const HRESULT result =
      limited ? (limited.get()->*findInMaster)(query, &master) : (request.object.get()->*find)(query);
  return SUCCEEDED(result) && SUCCEEDED(keepWithinAllowance(request.user)) ? count(request) : E_FAIL;
}

// Asks the database rather than the served collection, which stays unchanged; therefore no
// allowance check follows.
HRESULT CCollectionServer::findCategories(const Request& request) {
  CInterfacePtr<IDatabase> database;
  const auto query = remote::loadQuery(request.pack, context_.catalog, request.user);
  const auto flags = packs::get<int32_t>(request.pack, key::kFlags);
  if (!query || !flags || FAILED(getDatabase(database.out()))) return E_FAIL;
  const auto finder = database.as<IDBCategories3>();
  if (!finder) return fail(RemoteError::kMissingInterface);

  OwnedHandle found;
  if (FAILED(finder->findQueryCategories(query, *flags, found.out()))) return E_FAIL;
  const auto ids = handleItems<int32_t>(found.get());
  // The database's answer is narrowed to the categories that this user may see. If that fails, the
  // request fails too, instead of handing out the unfiltered ids.
  const auto visible = visibleCategories(request.user, {ids.begin(), ids.end()});
  return visible ? packs::record(key::kCategoryIDs, *visible).handOut(request.reply) : E_FAIL;
}

HRESULT CCollectionServer::exportCategories(const Request& request) {
  const auto categories = request.object.as<IEnterpriseCollection>();
  const auto filtered = packs::get<bool>(request.pack, key::kFiltered);
  if (!categories) return fail(RemoteError::kMissingInterface);
  // The collection writes its answer straight into the reply, so no pack is built here. A request
  // without the filter flag fails rather than assuming a value.
  return filtered ? categories->getCollectionCategories(*filtered, request.reply) : E_FAIL;
}

// ---- Order

HRESULT CCollectionServer::enableSorting(const Request& request) {
  // Each further order adds the whole number of records to the charge: with 1000 records and 2
  // orders, a third raises it from 3000 to 4000. Hence the allowance check after enabling.
  std::vector<int32_t> fields;
  bool exclusive = false;
  if (!packs::read(request.pack, key::kFields, &fields, key::kExclusive, &exclusive)) return E_FAIL;
  return SUCCEEDED(request.object->enableSorting(fields.data(), static_cast<int32_t>(fields.size()), exclusive))
             ? keepWithinAllowance(request.user)
             : E_FAIL;
}

HRESULT CCollectionServer::disableSorting(const Request& request) {
  std::vector<int32_t> fields;
  if (!packs::read(request.pack, key::kFields, &fields)) return E_FAIL;
  // An empty list is passed as null explicitly, because data() of an empty vector may or may not
  // be null. The recount afterwards lets the charge fall with the number of orders.
  return SUCCEEDED(request.object->disableSorting(fields.empty() ? nullptr : fields.data(),
                                                  static_cast<int32_t>(fields.size())))
             ? keepWithinAllowance(request.user)
             : E_FAIL;
}

// Asks the collection twice: first with null lists for the numbers alone, then with lists of a
// suitable size for the fields.
HRESULT CCollectionServer::getSortingFields(const Request& request) {
  const auto roomForEnabled = request.number(key::kEnabledCount, -1);
  const auto roomForSorted = request.number(key::kSortedCount, -1);
  int32_t enabledCount = 0;
  int32_t sortedCount = 0;
  if (!roomForEnabled || !roomForSorted ||
      FAILED(request.object->getSortingFields(nullptr, &enabledCount, nullptr, &sortedCount))) {
    return E_FAIL;
  }
  // The client's room is cut to what exists, so a huge number can't cause a huge allocation. With
  // 5 enabled fields, a room of 2 gives 2, a room of 10 gives 5, and -1 gives 0, that is, no list.
  std::vector<int32_t> enabled(std::clamp(*roomForEnabled, 0, enabledCount));
  std::vector<int32_t> sorted(std::clamp(*roomForSorted, 0, sortedCount));
  auto enabledRoom = static_cast<int32_t>(enabled.size());
  auto sortedRoom = static_cast<int32_t>(sorted.size());
  if (FAILED(request.object->getSortingFields(enabled.data(), &enabledRoom, sorted.data(), &sortedRoom))) return E_FAIL;

  // The full numbers go back, not the lengths of the lists: with room for 2 of 5 fields the answer
  // says 5, which tells the client how much room to ask for.
  const auto answer = packs::record(key::kEnabledCount, enabledCount, key::kSortedCount, sortedCount);
  // An empty list is left out of the answer, so the client must take a missing key as no fields,
  // not as an error.
  const bool complete = answer && (enabled.empty() || packs::put(answer, key::kEnabled, enabled)) &&
                        (sorted.empty() || packs::put(answer, key::kSorted, sorted));
  return complete ? answer.handOut(request.reply) : E_FAIL;
}

HRESULT CCollectionServer::sortByField(const Request& request) {
  const auto field = packs::get<int32_t>(request.pack, key::kField);
  // Sorting can leave one more order for countHeld to count, so the allowance is checked here as
  // well.
  return field && SUCCEEDED(request.object->sortByField(*field)) ? keepWithinAllowance(request.user) : E_FAIL;
}

HRESULT CCollectionServer::setDirection(const Request& request) {
  // Read within the bounds 0 and 1, because the cast below would accept other numbers without
  // complaint.
  const auto direction = request.number(key::kDirection, 0, 1);
  return direction ? request.object->setSortDirection(static_cast<SortDirection>(*direction)) : E_FAIL;
}

HRESULT CCollectionServer::getSorting(const Request& request) {
  SortMode mode{};
  int32_t field = 0;
  SortDirection direction{};
  if (FAILED(request.object->getSorting(&mode, &field, &direction))) return E_FAIL;
  return packs::record(key::kSortMode, mode, key::kField, field, key::kDirection, direction).handOut(request.reply);
}

// ---- Positions and members

HRESULT CCollectionServer::getTableName(const Request& request) {
  CXString name;
  return SUCCEEDED(request.object->getTableName(&name)) ? packs::record(key::kTableName, name).handOut(request.reply)
                                                        : E_FAIL;
}

HRESULT CCollectionServer::getPosition(const Request& request) {
  int32_t position = 0;
  return SUCCEEDED(request.object->getPosition(&position))
             ? packs::record(key::kPosition, position).handOut(request.reply)
             : E_FAIL;
}

HRESULT CCollectionServer::setPosition(const Request& request) {
  const auto position = packs::get<int32_t>(request.pack, key::kPosition);
  // The position belongs to the collection, not to the request, so later messages that step to the
  // next or previous record go on from here.
  return position ? request.object->setPosition(*position) : E_FAIL;
}

HRESULT CCollectionServer::contains(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, key::kRecordID);
  // A record that is not in the collection is no failure: the request succeeds and the answer
  // holds false.
  bool found = false;
  return id && SUCCEEDED(request.object->containsRecord(*id, &found))
             ? packs::record(key::kFound, found).handOut(request.reply)
             : E_FAIL;
}

HRESULT CCollectionServer::getRecordPosition(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, key::kRecordID);
  // Both values are sent even if the record is missing. The position may then be just this 0,
  // which is also a valid first position, so the client has to look at the found flag first.
  int32_t position = 0;
  bool found = false;
  return id && SUCCEEDED(request.object->getRecordPosition(*id, &position, &found))
             ? packs::record(key::kPosition, position, key::kFound, found).handOut(request.reply)
             : E_FAIL;
}

HRESULT CCollectionServer::addRecord(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, key::kRecordID);
  int32_t position = ICollection::kNoPosition;
  bool added = false;
  // The record is added before the check. If it exceeds the allowance, the whole collection is
  // emptied and the client gets an error instead of a position.
  return id && SUCCEEDED(request.object->addRecord(*id, &position, &added)) &&
                 SUCCEEDED(keepWithinAllowance(request.user))
             ? packs::record(key::kIndex, position, key::kHoldsRecord, int32_t{added}).handOut(request.reply)
             : E_FAIL;
}

HRESULT CCollectionServer::addRecords(const Request& request) {
  CInterfacePtr<IProgress> progress;
  std::vector<int32_t> ids;
  int32_t added = 0;
  // The order of this chain matters: the progress link to the sender must exist before the adding
  // starts, since it is used during it, and the allowance can be checked only when all records are
  // in.
  if (!remote::createProgressServer(request.sender, &progress) || !packs::read(request.pack, key::kRecordIDs, &ids) ||
      FAILED(request.object->addRecordsWithProgress(ids.data(), static_cast<int32_t>(ids.size()), &added, progress)) ||
      FAILED(keepWithinAllowance(request.user))) {
    return E_FAIL;
  }
  // The number that the collection reports as added, which need not be the number of ids sent.
  return packs::record(key::kCount, added).handOut(request.reply);
}

HRESULT CCollectionServer::removeRecords(const Request& request) {
  std::vector<int32_t> ids;
  int32_t removed = 0;
  // Fewer records can't exceed the allowance, so unlike after adding there is no check.
  if (!packs::read(request.pack, key::kRecordIDs, &ids) ||
      FAILED(request.object->removeRecords(ids.data(), static_cast<int32_t>(ids.size()), &removed))) {
    return E_FAIL;
  }
  return packs::record(key::kCount, removed).handOut(request.reply);
}

HRESULT CCollectionServer::removeRange(const Request& request) {
  const auto first = request.number(key::kPosition, 0);
  const auto count = request.number(key::kCount, 0);
  int32_t removed = 0;
  // The same key has two meanings: in the request the number of records to remove, in the answer
  // the number that was removed.
  return first && count && SUCCEEDED(request.object->removeRecordsAt(*first, *count, &removed))
             ? packs::record(key::kCount, removed).handOut(request.reply)
             : E_FAIL;
}

HRESULT CCollectionServer::move(const Request& request) {
  int32_t from = 0;
  int32_t to = 0;
  // Changes only the order of the records, so there is no allowance check, and the result alone is
  // the answer.
  return packs::read(request.pack, key::kPosition, &from, key::kTargetPosition, &to)
             ? request.object->moveRecord(from, to)
             : E_FAIL;
}

HRESULT CCollectionServer::moveByID(const Request& request) {
  int32_t id = 0;
  int32_t from = 0;
  int32_t to = 0;
  // The client names the record by its id and may not know where it was, so the position before
  // the move is returned. Note that the collection takes the target before the place for the
  // earlier position.
  return packs::read(request.pack, key::kRecordID, &id, key::kTargetPosition, &to) &&
                 SUCCEEDED(request.object->moveRecordByID(id, to, &from))
             ? packs::record(key::kEarlierPosition, from).handOut(request.reply)
             : E_FAIL;
}
